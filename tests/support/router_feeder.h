// Plays a script against a router that has an LSP up in each role: packets from its neighbours, messages from its peer
// components, and the ordinary events between them. Fed by the fuzz target and, with the scripts that it left in
// tests/corpus/scripts/, by the tests.
#pragma once
#include <string>
#include <vector>

#include "lab/tlv.h"

struct ScriptStep {
    enum Kind : uint8_t {
        kPacket,  // 'bytes' arrive from the neighbour 'which'
        kMessage, // the peer 'which' sends 'bytes'; an answer waits, and replaces the peer's next one of its type
        kEvent,   // 'which' happens
        kKindCount,
    };
    Kind kind;
    uint8_t which; // taken modulo the number there are
    Bytes bytes = {};
};

struct Script {
    enum Switch : uint8_t {
        kHello = 0x01,
        kSummaryRefresh = 0x02,
        kDsTe = 0x04,
        kDebug = 0x08,
        kCspf = 0x10, // with automatic bypasses, and detours
        kBfd = 0x20,
        kTree = 0x40,
        kGmpls = 0x80,
    };
    uint8_t switches; // how the routers are configured
    std::vector<ScriptStep> steps;
};

// The switches, then for each step its kind, 'which', a 16-bit length and the bytes. Any bytes are a script.
Script ReadScript(ByteView bytes);
Bytes WriteScript(const Script &script);

// What went wrong, a line each; empty when nothing did.
std::string PlayScript(const Script &script);

// For each packet and message that the router gets while it comes up and during each event, a script that has it.
std::vector<Script> RecordScripts(uint8_t switches);
