// The BFD component of a lab router: keeps the sessions that the instance asks for, and tells fault detection their
// state. It sends no packets. A session is up from its creation; it goes down one detection time after its link does,
// or after Fail. When it goes away it forgets its sessions, whose state stands until the next batch has ended.
#pragma once
#include <map>
#include <set>

#include "lab/fault_detection.h"

class Bfd : public StandIn
{
  public:
    enum Type : uint8_t {
        kCollect = 1,
        kAdd = 2,
        kDelete = 3,
        kNotify = 4,
        kSmooth = 5,
        kVerify = 6,
        kBatchBegin = 7,
        kBatch = 8,
        kBatchEnd = 9,
    };
    enum Notice : uint16_t { kFull = 3, kMisorder = 4, kRefused = 5, kCancel = 7 };
    struct Session {
        uint32_t interval0; // ms; 0: ten
        uint32_t interval1;
        uint32_t multiplier;
        uint32_t tosExp;
    };

    Bfd(const StandInHome &place, FaultDetection &detection);

    void Announce();               // to an instance, and asks it for all sessions
    void Fail(uint32_t neighbour); // it no longer answers, although the link is up
    void Mend(uint32_t neighbour);
    bool HasFailed(uint32_t neighbour) const { return failed.contains(neighbour); }
    void SetCapacity(size_t limit); // of sessions; more room is told to the instance
    void Notify(Notice notice, ByteView value = {}) { Ask(kNotify, Fields().Tlv(notice, value)); }
    static Fields SessionTlv(const BfdKey &session, uint32_t result = 0);

    const std::map<BfdKey, Session> &Sessions() const { return sessions; }

  private:
    void Serve(const Bytes &request) override;
    void Gone() override;
    void Back() override;
    bool Add(const Tlv &request);
    void Drop(const BfdKey &key);
    void TakeBatch(const Bytes &message);
    void EndBatch(const Bytes &request);
    bool IsInOrder(const Bytes &message, uint32_t expected);
    FaultDetection::State StateOf(const BfdKey &key) const;
    void Detect();

    FaultDetection &gfd;
    std::map<BfdKey, Session> sessions;
    std::set<uint32_t> failed;
    size_t capacity = SIZE_MAX;
    bool isAway = false;

    struct Batch { // of one instance
        bool isUnderWay = false;
        uint32_t last = 0;
        Fields refused;
    };
    std::map<uint32_t, Batch> batches;
    std::map<uint32_t, std::set<BfdKey>> wanted; // by instance; two may ask for the same session
};
