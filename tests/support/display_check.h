// Displays in batches of any size. A new display is a row in the test of its feature:
//
//     const DisplayCase kRows[] = {{"sessions"}, {"route", {{2, 5}}}}; // the operator's name, the conditions
//     ExpectSameInAnyBatch(lab["B"], kRows);
#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "lab/operator.h"

struct DisplayCase {
    std::string_view display;
    std::vector<OperatorCondition> conditions = {};
};

// Each shows something, and the same in batches of 0, 1, 2, 7 and all records, with a limit of one and of thousands of
// elements for a dispatch, and when responses take only a few records.
void ExpectSameInAnyBatch(LabRouter &router, std::span<const DisplayCase> rows);
