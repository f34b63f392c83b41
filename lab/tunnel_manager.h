// The tunnel manager of a lab router: asks for the LSPs that a scenario wants, keeps what the instance reports of them,
// and tells it all of them again whenever it asks for smoothing. Of several instances it asks the first one for trees,
// and each in turn for other tunnels, whatever interface they leave by.
#pragma once
#include <map>
#include <optional>
#include <set>

#include "lab/bypass_manager.h"
#include "lab/lsp.h"
#include "lab/stand_in.h"

struct RouteHop {
    uint32_t address;
    bool isLoose;
};

// A bidirectional LSP over TE links (RFC 3473); see lab/te_link.h.
struct GmplsSpec {
    static constexpr uint32_t kAnyLabel = 0xFFFFFFFF; // the label controller chooses
    uint8_t switching = 125;                          // DCSC; 30 is EVPL
    uint32_t localLabel = kAnyLabel;                  // on the first link
    uint32_t remoteLabel = kAnyLabel;                 // at the far end
    std::optional<uint32_t> adminStatus;              // only in a request that is repeated for an LSP that is up
    bool asksForNotify = false;
};

struct LspSpec {
    enum Flags : uint8_t { // of SESSION_ATTRIBUTE (RFC 3209 4.7.1, RFC 4090 4.3, RFC 5712)
        kLocalProtection = 0x01,
        kLabelRecording = 0x02,
        kSharedExplicit = 0x04,
        kBandwidthProtection = 0x08,
        kNodeProtection = 0x10,
        kSoftPreemption = 0x40,
    };
    std::string to;  // a router's name or an address
    std::string via; // the routers between, "B-C", as strict hops; empty: the shortest way at this moment
    uint16_t tunnel = 1;
    uint16_t id = 1;
    uint32_t kbits = 0;
    uint8_t classType = 0;
    uint8_t setupPriority = 7;
    uint8_t holdPriority = 7;
    uint8_t flags = kSharedExplicit;
    bool recordsRoute = false;
    std::string name = "lab";
    std::optional<std::vector<RouteHop>> route; // in place of 'via'; without hops: no ERO
    Bytes more;                                 // further sub-TLVs of the request
    std::optional<GmplsSpec> gmpls;
    std::map<uint8_t, uint32_t> otherClasses; // kbit/s of further class types
};

struct LeafSpec {
    std::string to;  // as in LspSpec, and so is the rest
    std::string via; // the route names both ends of each link, since nobody else finds the way for a leaf
    std::optional<std::vector<RouteHop>> route;
    Bytes more;
};

struct TunnelReport {
    enum Kind : uint16_t { Path = 12, PathErr, PathTear, Resv, ResvErr, ResvTear, Confirm, Notify = 47 };
    Kind kind;
    Lsp lsp;
    uint32_t errorNode; // these of the reports that tell of an error
    uint8_t code;
    uint16_t value;
    uint32_t downAt; // LSR-ID; with the next of PathErr and ResvTear
    uint32_t downReason;
    Bytes bytes;   // the whole value of its TLV
    uint32_t leaf; // of a tree; otherwise the destination

    std::optional<Tlv> Find(uint16_t tlvType) const;      // behind the fixed part
    std::optional<uint32_t> Word(uint16_t tlvType) const; // the first of that TLV
    std::string Text() const;                             // "PathErr 24/5 from 2.2.2.2"
    uint16_t SubGroup() const;                            // of a tree
    Tlv RecordedRoute() const;                            // of a Resv report; empty when it has none
};

// Why an LSP of this ingress failed, as some router on its path has found out.
struct RootCause {
    struct Capture { // what the socket service has recorded of its packets
        uint32_t result;
        uint32_t stayTime;
        uint32_t error;
        uint32_t subError;
        uint32_t component;
        uint32_t recentError;
        Bytes times;
    };
    struct State {
        uint32_t router;
        uint8_t role;
        uint8_t state;
    };
    uint32_t kind;
    uint32_t router; // that has found it
    uint32_t address;
    uint32_t extra;
    bool isFlap; // the LSP was up; otherwise it was being set up
    uint8_t adapterType;
    uint8_t modifyType;
    Lsp lsp;
    Bytes time;
    std::optional<Capture> capture;
    std::optional<State> state;
    std::vector<uint32_t> hops;

    std::string Text() const; // "05080007 flap tunnel 1 at 3.3.3.3: 10.0.3.1"
};

class TunnelManager : public StandIn
{
  public:
    enum Type : uint8_t {
        kRequest = 1,
        kReport = 2,
        kBind = 3,
        kUnbind = 4,
        kTunnelInfo = 5,
        kKeepAlive = 6,
        kNotify = 7,
        kRegister = 8,
        kSmooth = 9,
        kBatchBegin = 10,
        kBatchEnd = 11,
        kBatch = 12,
        kVerify = 13,
        kFrrState = 18,
        kDiagnosis = 19,
    };
    // After a ResvTear, or a PathErr that is no mere notice. With Retry it also makes up for the reports and requests
    // that a restart has cost: what a batch leaves out has failed, and what is reported up and not wanted is deleted.
    enum class OnFailure { Delete, Retry, Keep };

    explicit TunnelManager(const StandInHome &place);

    // Again for the same LSP, the request is repeated with these values. Other bandwidth ends it: that takes a new id.
    Lsp Create(const LspSpec &spec);
    void Delete(const Lsp &lsp);
    // Tunnels from spec.tunnel on, of which at most 'window' are being set up at a time.
    std::vector<Lsp> CreateMany(const LspSpec &spec, size_t count, size_t window = 1000);
    // Make-before-break (RFC 3209 2.5): the next LSP of the tunnel, which it returns; the old one goes when that is up.
    Lsp Move(const Lsp &lsp, const std::string &via = "");
    void DeleteAll();
    // The set-up of each protected LSP or leaf that is not up has taken too long, and fails. An instance never takes
    // the Resv of an LSP that is repaired already, as it may be in the routers that have missed the last PathTear.
    void TimeOutProtected();
    void Forget(const Lsp &lsp);                                                // without a word to the instance
    void Request(ByteView tlvs, Type type = kRequest);                          // any other, with the next number
    uint32_t InstanceOf(const Lsp &lsp) const;                                  // that is asked for it
    static Fields KeyOf(const Lsp &lsp);                                        // as requests begin
    static Lsp LspIn(const Tlv &tlv);                                           // whose value begins with such a key
    std::vector<Hop> WayTo(uint32_t destination, const std::string &via) const; // empty: there is none

    // Trees (RFC 4875); see EnableTrees. 'spec.to' is the P2MP ID as an address, by default the tunnel's number.
    // Delete prunes every leaf, and 'onFailure' acts on single leaves. UpCount and WantedCount leave trees out.
    Lsp CreateTree(const LspSpec &spec, const std::vector<LeafSpec> &leaves); // each in a sub-group of its own
    // One request for one sub-group, a new one by default; returns its id. Naming an old one replaces its leaves.
    uint16_t Graft(const Lsp &tree, const std::vector<LeafSpec> &leaves, uint16_t subGroup = 0);
    void Prune(const Lsp &tree, const std::string &leaf) { Prune(tree, AddressOf(leaf)); }
    bool IsUp(const Lsp &tree, const std::string &leaf) const;
    size_t LeavesUp(const Lsp &tree) const;

    OnFailure onFailure = OnFailure::Delete;
    Loop::Time retryAfter = std::chrono::seconds(5);
    bool movesRepaired = false; // an LSP that has been repaired locally is moved to the shortest way
    std::function<void(const TunnelReport &)> onReport;
    std::function<void(const RootCause &)> onCause;
    bool answersGmplsPaths = true; // with a request for the Resv, which the egress of such an LSP waits for
    BypassManager bypasses{*this, home};

    bool IsUp(const Lsp &lsp) const; // as reported, of a tree for all its leaves; Lab::Trace is the proof
    size_t UpCount() const { return upCount; }
    size_t WantedCount() const { return wanted.size(); }
    std::vector<Lsp> WantedLsps() const;                 // with trees and bypasses
    std::set<uint32_t> LeavesOf(const Lsp &tree) const;  // that are wanted
    size_t FailureCount() const { return failureCount; } // of the reports that have told of one
    size_t EgressCount() const { return ending.size(); } // of the LSPs and leaves that end here
    std::string LastError(const Lsp &lsp) const;         // "PathErr 24/5"; empty: none
    const std::vector<TunnelReport> &Reports() const { return reports; }
    const std::vector<RootCause> &Causes() const { return causes; }
    std::string TakeCauses();                                  // their texts, a line each; those so far are forgotten
    std::vector<uint32_t> RecordedRoute(const Lsp &lsp) const; // the addresses of its last Resv report
    std::string RecordedProtection(const Lsp &lsp) const;      // "10.0.2.1 0x09": those with flags of RFC 4090 4.4
    size_t Restated() const;                                   // LSPs in the last batch of each instance
    bool IsSmoothing() const;

  private:
    struct Wanted {
        Bytes request; // the value of its create TLV
        bool isUp;
        bool isSettled;   // has been up, or has failed
        bool isWithdrawn; // until it is tried again; reports that have crossed its deletion do not count
    };

    struct Leaf {
        uint16_t subGroup;
        Bytes request; // the value of its leaf TLV
        bool isUp;
        bool isWithdrawn; // as for an LSP
    };
    struct Tree {
        Fields attributes; // the key and the sub-TLVs that all leaves share
        std::map<uint32_t, Leaf> leaves;
        std::map<uint16_t, std::set<uint32_t>> subGroups;
        uint16_t lastSubGroup;
        size_t upCount;
    };

    using End = std::pair<Lsp, uint32_t>; // with the leaf
    struct Smoothing {                    // with one instance
        std::set<Lsp> restatedEnds;       // by the batch under way
        std::set<End> unconfirmed;        // up before that batch, and not named since
        size_t restated = 0;
        uint32_t lastRequest = 0;
        bool isTelling = false;
        bool isBeingTold = false;
    };

    void Serve(const Bytes &request) override;
    void Registered() override;

    uint32_t AddressOf(const std::string &name) const;
    static Fields RouteTlv(const std::vector<RouteHop> &hops); // empty without hops
    std::vector<RouteHop> RouteOf(const LspSpec &spec, uint32_t destination) const;
    Lsp LspOf(const LspSpec &spec) const;
    Fields CreateRequest(const LspSpec &spec, const Lsp &lsp) const;
    void Want(const Lsp &lsp, Bytes request);
    void Settle(Wanted &lsp, bool isUp);
    void Drop(const Lsp &lsp);
    void SendDelete(const Lsp &lsp);
    void FillWindow();
    void TakeReport(const Tlv &tlv);
    void TakeCause(const Tlv &tlv);
    void SettleLsp(const TunnelReport &report, bool isUp);
    void Fail(const Lsp &lsp);
    void Retry(const Lsp &lsp);
    void FailUnreported(const Lsp &lsp, uint32_t leaf);
    void DeleteUnwanted(const TunnelReport &report);
    void BeginBatch();
    void TakeRestated(const Tlv &tlv);
    void EndBatch();
    void FollowRepair(const TunnelReport &report);
    std::vector<Tlv> LastRecordedHops(const Lsp &lsp) const;
    void SendBatch();

    // In tunnel_manager_gmpls.cpp
    std::vector<RouteHop> TeLinkRoute(const LspSpec &spec, uint32_t destination) const;
    Fields GmplsTlvs(const GmplsSpec &spec) const;
    void AnswerGmplsPath(const TunnelReport &report);

    // In tunnel_manager_tree.cpp
    Fields LeafRequest(const LeafSpec &spec) const;
    Fields SubGroupRequest(const Tree &tree, uint16_t subGroup) const;
    void SendSubGroup(Tree &tree, uint16_t subGroup);
    static void DropLeaf(Tree &tree, uint32_t leaf);
    void SendPrune(const Lsp &tree, uint16_t subGroup, uint32_t leaf);
    void Prune(const Lsp &tree, uint32_t leaf);
    void DeleteTree(const Lsp &tree);
    void CheckLeaf(const TunnelReport &report) const;
    void SettleLeaf(const TunnelReport &report, bool isUp);

    std::map<Lsp, Wanted> wanted;
    std::deque<std::pair<Lsp, Bytes>> waiting; // for room in the window
    std::map<Lsp, Tree> trees;
    std::map<End, uint32_t> ending; // and the instance that has it
    std::map<uint32_t, Smoothing> smoothing;
    std::set<Lsp> forgotten;
    std::set<uint16_t> ofFirstInstance; // detours have to meet their LSP, and GMPLS speaks to the LSR ID
    std::map<Lsp, std::string> errors;
    std::set<Lsp> replacing; // LSPs that take the place of the one before them
    std::vector<TunnelReport> reports;
    std::vector<RootCause> causes;
    size_t upCount = 0;
    size_t failureCount = 0;
    size_t unsettled = 0;
    size_t windowSize = 0;
};
