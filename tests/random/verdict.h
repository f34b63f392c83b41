// What must hold in a network, whatever has happened to it. Each function returns a line for each fault.
#pragma once
#include <functional>
#include <map>
#include <string>

#include "lab/lab.h"

using Explanation = std::function<bool(const RootCause &cause)>; // why an ingress was rightly told of a failure
inline bool HasNoExplanation(const RootCause &)
{
    return false;
}

// At any time: the model checker is content, and neither an instance nor a peer has reported anything.
std::string BrokenRules(Lab &lab);

// What a standby holds otherwise than its master.
std::string DifferencesOfCopies(Lab &lab);

// LSPs that may send what their bypass does not carry.
std::string LspsTooLargeForTheirBypass(Lab &lab);

inline constexpr Loop::Time kLongestHealing = std::chrono::minutes(30); // lost tears cost a lifetime at each hop

// Runs the clock. Within a time that soft state allows for, every wanted LSP and each backup that it has is up by its
// labels, and nothing is held for any other; and then it stays so, without an error, a tear or a diagnosis, for longer
// than a lifetime. 'operate' is called in each refresh period.
std::string FaultsAfterQuietSpell(Lab &lab, Loop::Time refresh, const std::function<void()> &operate,
                                  const Explanation &isExplained = HasNoExplanation,
                                  Loop::Time longestHealing = kLongestHealing);

// Runs the clock. None of these LSPs may leave its way meanwhile, not for a moment, nor be told to have failed without
// an explanation.
using LspWays = std::map<Lsp, std::string>; // by their traces
std::string FaultsOfBystanders(Lab &lab, const LspWays &bystanders, Loop::Time duration,
                               const Explanation &isExplained = HasNoExplanation);
LspWays WaysOfAll(Lab &lab);                                  // of the wanted LSPs
std::string LspsThatAreDown(Lab &lab, const LspWays &traces); // or do not reach each of their leaves
bool IsOnTrace(const LabRouter &router, const std::string &trace);

// Runs the clock after everything has been deleted: nothing is left.
std::string FaultsAtTheEnd(Lab &lab);
