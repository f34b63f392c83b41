#include "lab/stand_in.h"

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/registry.h"

static constexpr uint8_t kAnswerFlag = 0x80;

// clang-format off
static constexpr StandInRequest kTunnelRequests[] = {
    {1, 0, "request", false}, // the peer's own: an LSP is wanted, or no longer
    {2, 12, "path report", false},
    {2, 13, "path error", false},
    {2, 14, "path tear", false},
    {2, 15, "resv report", false},
    {2, 16, "resv error", false},
    {2, 17, "resv tear", false},
    {2, 18, "confirm", false},
    {2, 47, "notify", false},
    {3, 0, "bind", false},
    {4, 0, "unbind", false},
    {5, 0, "tunnel information", false}, // the peer's own
    {6, 0, nullptr, false}, // keep-alive
    {7, 0, "notify event", false},
    {8, 0, "register", true},
    {9, 0, "smooth", false},
    {10, 0, "batch begin", false},
    {11, 0, "batch end", false},
    {12, 0, "batch", false},
    {13, 0, "verify", false},
    {18, 0, "frr state", false},
    {19, 0, "diagnosis", false},
};
static constexpr StandInRequest kLabelRequests[] = {
    {2, 0, "register", true},
    {3, 0, "reserve", false},
    {4, 0, "connect", false},
    {5, 0, "release", false},
    {6, 0, "frr", false},
    {7, 0, "preempt", false}, // the peer's own, as are smooth and batch request
    {9, 0, "update", false},
    {10, 0, "delete", false},
    {11, 0, "smooth", false},
    {12, 0, "batch request", false},
    {13, 0, "batch begin", false},
    {14, 0, "batch end", false},
    {15, 0, "batch", false},
    {19, 0, "notify event", false},
    {20, 0, nullptr, false}, // keep-alive
};
static constexpr StandInRequest kPathRequests[] = {
    {1, 0, "route", false},
    {2, 0, "hop", false},
    {13, 0, "cancel route", false},
};
static constexpr StandInRequest kRouteRequests[] = {
    {12, 0, "register", true},
    {14, 0, "subscribe", false},
    {15, 0, "unsubscribe", false},
    {19, 0, "route update", false}, // the peer's own
};
static constexpr StandInRequest kFaultRequests[] = {
    {1, 0, "register", true},
    {2, 0, "subscribe", false},
    {3, 0, "unsubscribe", false},
    {4, 0, "state", false}, // the peer's own, as is the next
    {6, 0, "information complete", false},
};
constinit const StandInKind kTunnelManager   = {"tem",   23, 0x0312, 12, kTunnelRequests};
constinit const StandInKind kLabelController = {"lsc",   24, 0x0303, 12, kLabelRequests};
constinit const StandInKind kPathComputation = {"cspf",  30, 0x0316, 12, kPathRequests};
constinit const StandInKind kRouteManager    = {"rm",   113, 0x0300, 20, kRouteRequests};
constinit const StandInKind kFaultDetection  = {"gfd",  116, 0x030B,  8, kFaultRequests};
// clang-format on

StandIn::StandIn(SimRouter &home, const StandInKind &peer, Note noted)
    : kind(peer), note(std::move(noted)),
      component(home.Add({.onMessage = [this](const uint8_t *msg) { Receive(msg); }}))
{
    home.config.Places().AddPeer(kind.componentType, component.Pid());
}

const StandInRequest *StandIn::Find(const Bytes &message) const
{
    const uint16_t tlv = message.size() >= kind.headSize + 4 ? LoadBe16(&message[kind.headSize]) : 0;
    for (const StandInRequest &request : kind.requests)
        if (request.type == message[3] && (request.firstTlv == 0 || request.firstTlv == tlv))
            return &request;
    return nullptr;
}

void StandIn::NoteRequest(const Bytes &message)
{
    const StandInRequest *request = Find(message);
    if (!request)
        note("message " + std::to_string(message[3]));
    else if (request->name)
        note(request->name);
}

// A run of messages, each with its own length in front.
void StandIn::Receive(const uint8_t *payload)
{
    const auto *sender = Registry::Find<Component>(IdKind::Cid, DMS_MsgSendCidGet(payload));
    const uint8_t *end = payload + DMS_MsgLenGet(payload);
    if (!sender)
        return;
    while (payload + kind.headSize <= end) {
        const size_t length = LoadBe16(payload);
        if (length < kind.headSize || payload + length > end) {
            note("damaged message");
            return;
        }
        Take(sender->Pid(), Bytes(payload, payload + length));
        payload += length;
    }
}

void StandIn::Take(uint32_t pid, const Bytes &message)
{
    if ((message[2] & kAnswerFlag) != 0)
        return;
    NoteRequest(message);
    requests.push_back(message);

    const auto own = answers.find(message[3]);
    const StandInRequest *request = Find(message);
    if (own != answers.end()) {
        for (const Bytes &answer : own->second(message))
            Send(pid, answer);
    } else if (request && request->isAccepted) {
        Send(pid, Accept(message));
    }
}

Bytes StandIn::Accept(const Bytes &request) const
{
    Bytes answer(request.begin(), request.begin() + static_cast<std::ptrdiff_t>(kind.headSize));
    StoreBe16(&answer[0], static_cast<uint16_t>(kind.headSize));
    answer[2] = kAnswerFlag;
    return answer;
}

void StandIn::Send(uint32_t pid, const Bytes &message)
{
    if ((message[2] & kAnswerFlag) == 0)
        NoteRequest(message);
    (void)component.Send(pid, kind.channel, message);
}
