// One tree from A that branches at B to thousands of leaves: addresses of C, D and E, since 5,461 fit into a message
// about an interface.
#pragma once
#include <vector>

#include "lab/lab.h"

class TreeNetwork
{
  public:
    explicit TreeNetwork(uint32_t leafCount); // all leaves have been asked for when it returns, and had their time

    void Graft(const std::vector<LeafSpec> &leaves);

    Lab lab{"A-B-C B-D B-E", {.hasStandby = true, .isRecorded = false}};
    const std::vector<LeafSpec> leaves;
    Lsp tree{};
};
