// TE links for GMPLS (RFC 3945 4): each is an interface of its own at both ends, beside the link that carries the
// RSVP packets as its control channel. The TE link beside link m has the identifiers 172.16.m.1 and 172.16.m.2.
//
//     AddTeLinks(lab);
//     Lsp lsp = lab["A"].tem.Create({.to = "C", .gmpls = GmplsSpec{}});
//     TeLinkOf(lab, "B", "C").teLink->state = 0; // down, as B sees it
//     lab.world.network.Changed();
#pragma once
#include <string_view>

#include "platform/sim/topology.h"

class Lab;

enum class ControlChannel { OnTheLink, Routed };

// One beside every link; the routers know them when it returns.
void AddTeLinks(Lab &lab, ControlChannel control = ControlChannel::OnTheLink);
Interface &TeLinkOf(Lab &lab, std::string_view from, std::string_view to); // one that is not there ends the program
Interface *TeLinkBetween(const Node &from, const Node &to);                // null: none
Interface *TeLinkBeside(const Interface &linkEnd);                         // at this end of the link; null: none
const Interface *FarEnd(Lab &lab, const Interface &near);                  // null: it is no TE link, or leads nowhere
