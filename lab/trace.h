// Follows a packet through the label controllers' tables and over the links: the one proof that an LSP is up.
#pragma once
#include <set>
#include <string>

#include "lab/lsp.h"

class Lab;
class Link;
struct LabRouter;

// Each router with the labels that the packet brings, the outer one first, or where and why it is lost:
//     A > B 2000 > C 3                      implicit null
//     A > B 2000 > E 5000/3000 > C 3/3000   through a bypass
//     A > B 2000 (> C 3000) (> D 4000)      a tree; '*' marks a bud
//     A > B 2000 | link down
std::string TraceLsp(Lab &lab, const Lsp &lsp);

// The same once every PLR has switched that has one of these links as its next hop: the way that protection promises.
std::string TraceRepaired(Lab &lab, const Lsp &lsp, const std::set<const Link *> &lost);

// The same, while these links lose the packet and nobody goes around them.
std::string TraceWithout(Lab &lab, const Lsp &lsp, const std::set<const Link *> &links);

// The same from a PLR on, as if it had switched to its bypass or detour. Empty when it has nothing to switch to.
std::string TraceBackup(Lab &lab, LabRouter &plr, const Lsp &lsp);

// The reverse direction of a bidirectional LSP: "C > B 2000 > A 1000".
std::string TraceLspBack(Lab &lab, const Lsp &lsp);
