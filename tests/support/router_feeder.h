// Plays a script against a router that has an LSP up in each role: packets from its neighbours, messages from the other
// components of the router, and the ordinary events between them. Fed by the fuzz target and, with the scripts that it
// left in tests/corpus/scripts/, by the tests.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "lab/tlv.h"

struct ScriptStep {
    enum Kind : uint8_t {
        kPacket,   // 'bytes' arrive from the neighbour 'which'
        kMessage,  // the component 'which' sends 'bytes'; a peer's answer waits, and replaces its next one of that type
        kEvent,    // 'which' happens
        kDamage,   // a message of the component 'which' comes damaged: how many it sends before, then u16 place, u8
                   // change
        kRequest,  // an operator asks for a display to its end, or acts: 'which' is the family of the class; then the
                   // class in it, operation, batch; then u16 size and bytes of position and conditions, and the
                   // record (see AskFor)
        kShortage, // of the copy 'which' one allocation fails: u8, how many succeed before
        kKindCount,
    };
    enum : uint8_t {     // flags in 'which' of a packet
        kForged = 0x20,  // signed, but with another digest
        kSigned = 0x40,  // with the neighbour's key, where the link has one
        kBundled = 0x80, // in a Bundle
    };
    enum : uint8_t {
        kOwnNumber = 0x80, // flag in 'which' of a message: it comes with its number, not with that which is awaited
    };
    // Of another component of the router. A shortage, too, is worth an assertion.
    bool IsNonsense() const { return kind == kMessage || kind == kDamage || kind == kShortage; }

    Kind kind;
    uint8_t which; // taken modulo the number there are
    Bytes bytes = {};
};

extern const ScriptStep kRenewal; // brings back the links, and the LSPs that are not up

struct Script {
    uint8_t setting; // how the routers are configured; modulo kScriptSettings
    std::vector<ScriptStep> steps;
};
extern const uint8_t kScriptSettings;

// The setting, then for each step its kind, 'which', a 16-bit length and the bytes. Any bytes are a script.
Script ReadScript(ByteView bytes);
Bytes WriteScript(const Script &script);

struct TriedRouter;

// The routers, with their LSPs up. One at a time.
class ScriptStage
{
  public:
    explicit ScriptStage(uint8_t setting);
    ~ScriptStage();

    // Both return what went wrong, a line each; empty when nothing did.
    std::string Play(const std::vector<ScriptStep> &steps);
    std::string End();     // the routers are gone afterwards
    bool IsIntact() const; // each of its LSPs is still up, if on a bypass

  private:
    std::unique_ptr<TriedRouter> tried;
    bool areOthersSane = true;
};
std::string PlayScript(const Script &script);

// Of an ordinary day: for each kind of packet and message that the router gets, for each event and for each display one
// that has it.
std::vector<Script> RecordScripts();
