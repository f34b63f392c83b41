// The label switching controller of a lab router: hands out labels and keeps the forwarding table that the instances'
// requests build. Lab::Trace follows labels through these tables. Every request may come twice and gets the same
// answer. A request for an LSP that another instance has is answered with that one's identifier.
#pragma once
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

#include "lab/lsp.h"
#include "lab/stand_in.h"

inline constexpr uint32_t kExplicitNull = 0;
inline constexpr uint32_t kImplicitNull = 3;

struct InSegment {
    uint32_t ifIndex;
    uint32_t previousHop;
    uint32_t label;
    uint32_t batch; // of a tree: the last one that has named it, as below
};
struct BypassBinding {
    Lsp tunnel; // without its LSP id
    uint32_t mergeLabel;
    bool isInUse;
};
struct OutSegment {
    uint32_t ifIndex;
    uint32_t nextHop;
    uint32_t label;
    uint32_t mtu;
    std::optional<BypassBinding> bypass;
    uint32_t batch; // as above
};
struct CrossConnect {
    std::vector<InSegment> ins;         // several only in a tree that arrives from several previous hops
    std::vector<OutSegment> outs;       // several only in a tree
    std::optional<InSegment> reverseIn; // of a bidirectional LSP
    std::optional<OutSegment> reverseOut;
    std::optional<OutSegment> detour; // one-to-one backup at its PLR
    bool isOnDetour;
    bool isEgress; // or a bud
    bool isShared; // shared explicit style
    uint8_t setupPriority;
    uint8_t holdPriority;
    uint8_t switching; // of a GMPLS LSP
    uint8_t classType;
    uint32_t kbits;
    uint32_t owner; // the instance that has the LSP
    uint32_t batch; // that instance's last one that has named it
};

class LabelController : public StandIn
{
  public:
    enum Type : uint8_t {
        kRegister = 2,
        kReserve = 3,
        kConnect = 4,
        kRelease = 5,
        kFastReroute = 6,
        kPreempt = 7,
        kUpdate = 9,
        kDeleteLeaf = 10,
        kSmooth = 11,
        kVerify = 12,
        kBatchBegin = 13,
        kBatchEnd = 14,
        kBatch = 15,
        kNotify = 19,
        kKeepAlive = 20,
    };
    struct Key {
        Lsp lsp;
        uint32_t index;       // 0: the LSP itself; otherwise a detour that passes through
        uint32_t tunnelExtId; // differs from the sender for a PLR's LSP, and for what a stranger makes up
        auto operator<=>(const Key &) const = default;
    };
    using Table = std::map<Key, CrossConnect>;

    LabelController(const StandInHome &place, uint32_t firstLabel);

    // Reserve or connect requests. 2: no bandwidth; 3: wait, and ask again; 10: the LSP ends; 14 and 34: no such label;
    // 66: preempted; 67: a fault of the system; 72: busy, ask again soon.
    void RefuseNext(Type type, uint16_t result, size_t times = 1);
    void RefuseNoMore() { refusals.clear(); }
    void Preempt(const Lsp &lsp);
    void Preempt(const Lsp &tree, uint32_t ifIndex); // its leaves behind that interface

    // Labelled packets of the LSP are dropped here. The instance traces them upstream, where its neighbours ask their
    // own label controllers.
    void ReportDrop(const Lsp &lsp);

    std::function<void()> onServed; // after each message of the instance

    const Table &CrossConnects() const { return table; }
    const CrossConnect *Find(const Lsp &lsp) const;
    const Table::value_type *Lookup(uint32_t label) const;
    uint64_t Booked(uint32_t ifIndex) const; // kbit/s; the shared-explicit LSPs of a session count once
    size_t LeafCount(const Lsp &tree) const; // of those that are up through this router or end at it
    bool IsSmoothing() const { return !smoothing.empty(); }
    void Forget(uint32_t instance); // it has left the router: its LSPs go
    std::string Dump() const;       // a line for each cross-connect

    // For a router without an instance: what it forwards, with labels of its own choice; no value: the LSP has gone.
    void Set(const Lsp &lsp, const std::optional<CrossConnect> &xc);

  private:
    struct Leaves { // each with the batch that stood when it was named last
        std::map<uint32_t, uint32_t> own;
        std::map<uint32_t, uint32_t> beyond;
    };

    void Serve(const Bytes &request) override;
    void Registered() override;

    Table::iterator FindOwn(const Tlv &request); // of the instance that asks
    uint32_t OtherOwner(const Lsp &lsp) const;   // 0: none
    bool IsWithoutLabel(const Key &key, const Tlv &request) const;
    bool NamesTakenLabel(const Tlv &request) const;
    Fields Reply(Type type, const Tlv &request);
    Fields Connect(const Tlv &request, Table::value_type &entry);
    void Release(const Tlv &request);
    void Update(const Tlv &request);
    void AddLeaf(Table::value_type &entry, uint8_t role, uint32_t leaf);
    void DeleteLeaf(const Tlv &request);
    void Protect(const Tlv &request);
    void Restate(const Tlv &request);
    void EndLsp(const Lsp &lsp, std::span<const OutSegment> outs);
    void FollowTrace(const Tlv &trace);
    void EndBatch();
    void ForgetOldSegments(Table::value_type &entry);

    uint32_t NewLabel();
    uint32_t SetIn(Table::value_type &entry, const Tlv &segment); // returns its label
    void RemoveIn(Table::value_type &entry, const Tlv &segment);
    void TakeLabel(uint32_t label, const Key &key);
    void FreeLabel(uint32_t label, const Key &key);
    Table::iterator Erase(Table::iterator entry);

    Table table;
    std::unordered_map<uint32_t, Key> byLabel;
    std::map<Lsp, Leaves> leaves;
    std::set<uint32_t> freed; // handed out again first
    const uint32_t ownLabels; // the first of them; on a TE link the neighbour may choose one of its own
    uint32_t nextLabel;
    std::map<Type, std::deque<uint16_t>> refusals;
    std::map<uint32_t, uint32_t> batches; // by instance
    std::set<uint32_t> smoothing;         // instances
    uint32_t lastPreemption = 0;
};
