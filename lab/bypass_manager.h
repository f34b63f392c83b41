// The bypass tunnels of a lab router's tunnel manager (RFC 4090 3.2). It signals them, announces them to the instance,
// answers its bind requests, and creates the automatic ones that it asks for. While a bypass is up, the socket service
// carries the RSVP packets that name its FTID along its hops.
//
//     lab["B"].tem.bypasses.Create({.to = "C", .via = "E", .protects = "C"});
//     Lsp lsp = lab["A"].tem.Create(Protected({.to = "D", .via = "B-C"}));
//     lab.RunFor(1s);
//     EXPECT_EQ(lab["B"].tem.bypasses.BoundTo(lsp), std::vector<uint16_t>{100});
#pragma once
#include <map>
#include <optional>

#include "lab/lsp.h"
#include "lab/stand_in.h"

class TunnelManager;
struct LspSpec;
struct TunnelReport;

struct Affinities {
    uint32_t includeAny = 0;
    uint32_t includeAll = 0;
    uint32_t excludeAny = 0;
    bool operator==(const Affinities &) const = default;
};

struct FastReroute { // RFC 4090 4.1
    enum Method : uint8_t { kOneToOne = 0x01, kFacility = 0x02 };
    uint8_t methods = kFacility;
    uint8_t setupPriority = 7;
    uint8_t holdPriority = 7;
    uint8_t hopLimit = 32;
    Affinities affinities = {};
    uint32_t kbits = 0;
};

// The same LSP asking for local protection, by SESSION_ATTRIBUTE alone or with a FAST_REROUTE object as well. Its
// ingress may use path computation and automatic bypasses.
LspSpec Protected(LspSpec spec, const std::optional<FastReroute> &object = {});

struct BypassSpec {
    std::string to;       // the merge point
    std::string via;      // the routers between, "E-F"
    std::string protects; // the links to these neighbours, "C" or "C-G"
    uint16_t tunnel = 100;
    uint32_t kbits = 0;            // that it can protect; 0: it offers no bandwidth protection
    uint32_t capacity = 1'000'000; // LSPs
    Affinities affinities = {};
};

struct BypassTunnel {
    struct Attributes {
        uint8_t setupPriority = 7;
        uint8_t holdPriority = 7;
        uint8_t hopLimit = 32;
        Affinities affinities = {};
        uint32_t kbits = 0;
        bool operator==(const Attributes &) const = default;
    };
    Lsp lsp; // the newest one
    uint32_t ftid;
    std::vector<uint32_t> protectedIfs;
    Attributes attributes;
    uint32_t capacity;
    uint32_t mtu = 1500;
    bool isAutomatic = false;
    bool hasInterfaceAttributes = false; // an automatic one that follows the configuration of its interface
    std::vector<uint32_t> excluded = {}; // by the request for an automatic one

    std::vector<Hop> way = {};        // of 'lsp'
    std::optional<Lsp> carrying = {}; // the LSP that is up
    Bytes recordedRoute = {};         // of that one
    uint32_t boundCount = 0;
    uint64_t boundKbits = 0;
};

class BypassManager
{
  public:
    enum Code : uint32_t { kBound = 0, kRefused = 1, kLimitReached = 3 };
    struct Binding {
        Lsp lsp;
        uint16_t tunnel; // of the bypass
        uint32_t kbits;
        bool isInUse;
        bool isStale; // the instance's batch has not named it yet
    };
    static constexpr uint16_t kFirstAutomatic = 32768; // tunnel id

    BypassManager(TunnelManager &owner, const StandInHome &place) : tem(owner), home(place) {}

    Lsp Create(const BypassSpec &spec);
    void Resignal(uint16_t tunnel, const std::string &via);                        // make-before-break; the FTID stays
    void Change(uint16_t tunnel, const std::function<void(BypassTunnel &)> &edit); // and announce it again
    void Delete(uint16_t tunnel);

    void RefuseNext(Code code, size_t times = 1) { refusals.insert(refusals.end(), times, code); } // bind request
    void LimitAutomatic(size_t count); // raising the limit tells the instance that it may ask again

    const std::map<uint16_t, BypassTunnel> &Tunnels() const { return tunnels; }
    using BindingKey = std::pair<uint32_t, uint32_t>; // instance and binding id
    const std::map<BindingKey, Binding> &Bindings() const { return bindings; }
    std::vector<uint16_t> BoundTo(const Lsp &lsp) const; // the bypasses that hold an id for it

    // For the tunnel manager.
    void TakeReport(const TunnelReport &report);                    // a Resv report, or a failure
    Fields Bind(const std::vector<Tlv> &requests, uint32_t number); // returns the answers
    void Unbind(uint32_t bindingId);
    void MarkInUse(uint32_t bindingId);
    std::vector<Fields> Restate() const; // the announcement of each bypass, for a batch
    void BeginBatch();                   // of the instance: at its end the bindings that it has not named are gone
    void TakeRestated(const Tlv &tlv);
    void EndBatch();

  private:
    enum State : uint8_t { kUp = 0x02, kDown = 0x04, kResources = 0x08 };

    Lsp Signal(BypassTunnel &bypass, uint16_t id);
    void CameUp(BypassTunnel &bypass, const TunnelReport &report);
    void WentDown(BypassTunnel &bypass);
    static Fields Announcement(const BypassTunnel &bypass, State state);
    void Announce(const BypassTunnel &bypass, State state); // to every instance
    BindingKey KeyOf(uint32_t bindingId) const;             // with the instance that speaks

    Fields BindOne(const Tlv &request, uint32_t number);
    Code Choose(const Tlv &request, uint32_t kbits, BypassTunnel **out);
    Code ChooseAutomatic(const Tlv &request, uint32_t kbits, BypassTunnel **out);
    size_t AutomaticCount() const;

    TunnelManager &tem;
    const StandInHome &home;
    std::map<uint16_t, BypassTunnel> tunnels;
    std::map<BindingKey, Binding> bindings;
    std::deque<Code> refusals;
    size_t automaticLimit = SIZE_MAX;
    bool hasToldOfLimit = false;
    uint16_t nextAutomatic = kFirstAutomatic;
    uint32_t lastFtid = 7000;
};
