// Peer components of the signalling instance as they look from outside. A stand-in notes every request that it gets,
// accepts registrations, and leaves the rest to the scenario. It reads and writes its bytes by the wire layouts,
// by hand: with the component's own codecs a mistake would cancel out.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "platform/sim/world.h"

struct StandInRequest {
    uint8_t type;      // of the message
    uint16_t firstTlv; // 0: whichever
    const char *name;  // in the ladder; null: left out
    bool isAccepted;   // the stand-in answers with the head of the request
};
struct StandInKind {
    const char *name;
    uint32_t componentType; // in the deployment
    uint16_t channel;       // interface << 8 | sub-interface
    size_t headSize;        // of its messages; TLVs follow
    std::span<const StandInRequest> requests;
};
extern const StandInKind kTunnelManager;   // "tem"
extern const StandInKind kLabelController; // "lsc"
extern const StandInKind kPathComputation; // "cspf"
extern const StandInKind kRouteManager;    // "rm"
extern const StandInKind kFaultDetection;  // "gfd"

class StandIn
{
  public:
    using Note = std::function<void(const std::string &request)>;
    StandIn(SimRouter &home, const StandInKind &peer, Note noted); // which is told every request, by its name
    StandIn(const StandIn &) = delete;
    StandIn &operator=(const StandIn &) = delete;

    // How this type of request is answered from now on: with the messages that 'answer' gives for it, in their order.
    using Answer = std::function<std::vector<Bytes>(const Bytes &request)>;
    void OnRequest(uint8_t type, Answer answer) { answers[type] = std::move(answer); }
    // The head of the request, marked as its answer.
    Bytes Accept(const Bytes &request) const;

    // A message of the peer's own to the instance with this PID. One that is no answer is noted.
    void Send(uint32_t pid, const Bytes &message);

    uint32_t Pid() const { return component.Pid(); }
    Component &GetComponent() const { return component; }
    const std::vector<Bytes> &Requests() const { return requests; } // all that came, answers left out

  private:
    void Receive(const uint8_t *payload);
    void Take(uint32_t pid, const Bytes &message);
    const StandInRequest *Find(const Bytes &message) const;
    void NoteRequest(const Bytes &message);

    const StandInKind &kind;
    Note note;
    Component &component;
    std::map<uint8_t, Answer> answers;
    std::vector<Bytes> requests;
};
