// What the instances of a lab print of the packets that they send and receive, object by object. They print nothing
// until they are told to.
#pragma once
#include <string>
#include <vector>

class Lab;
struct LabRouter;

void StartPrinting(const LabRouter &router);

struct LabPrint {
    std::vector<std::string> packets; // as lines
    std::vector<std::string> errors;  // what it complained of
};
LabPrint PrintOf(const Lab &lab, const std::string &router); // since the log was last cleared

// The objects of the packets in short: each with its fields in one line, which may go on in indented ones. Of an object
// that the printer does not know, the bytes.
std::vector<std::string> ObjectsOf(const LabPrint &print);
