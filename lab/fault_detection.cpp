#include "lab/fault_detection.h"

#include <algorithm>

static constexpr uint16_t kTlvSession = 3; // the key at 4

// clang-format off
static constexpr StandInRequest kRequests[] = {
    {FaultDetection::kRegister,            0, "register", StandInRequest::Registers},
    {FaultDetection::kSubscribe,           0, "subscribe"},
    {FaultDetection::kUnsubscribe,         0, "unsubscribe"},
    {FaultDetection::kState,               0, "state"}, // the peer's own, as is the next
    {FaultDetection::kInformationComplete, 0, "information complete"},
};
// clang-format on
static constexpr StandInKind kKind = {"gfd", 116, 0x030B, 8, kRequests};

Fields BfdKey::WithResult(uint32_t result) const
{
    return Fields().U32(result).U32(neighbour).U32(local).U32(ifIndex).Zeros(8);
}

FaultDetection::FaultDetection(const StandInHome &place) : StandIn(place, kKind) {}

Fields FaultDetection::SessionTlv(const BfdKey &session, uint32_t state, uint32_t result)
{
    return Fields().Tlv(kTlvSession, session.WithResult(result).U32(state).Zeros(12));
}

void FaultDetection::Registered()
{
    Ask(kInformationComplete);
    for (const auto &[subscription, state] : told)
        if (subscription.first == Partner())
            TellChange(subscription.second);
    if (known.erase(Partner()) == 0 && onNewInstance)
        onNewInstance(Partner());
}

void FaultDetection::Serve(const Bytes &request)
{
    Fields answer;
    for (const Tlv &tlv : TlvsOf(request)) {
        const BfdKey session = BfdKey::In(tlv, 4);
        if (TypeOf(request) == kSubscribe) {
            answer.Add(SessionTlv(session, told[{Partner(), session}] = StateOf(session)));
        } else if (TypeOf(request) == kUnsubscribe) {
            told.erase({Partner(), session});
            answer.Tlv(tlv);
        }
    }
    if (!answer.bytes.empty())
        Send(Accept(request, answer));
}

void FaultDetection::Report(const BfdKey &session, State state)
{
    Ask(kState, SessionTlv(session, state));
}

void FaultDetection::TellChange(const BfdKey &session)
{
    const auto subscription = told.find({Partner(), session});
    if (!IsRegistered() || subscription == told.end() || subscription->second == StateOf(session))
        return;
    subscription->second = StateOf(session);
    Report(session, subscription->second);
}

void FaultDetection::Set(const BfdKey &session, State state)
{
    if (state == kUp)
        up.insert(session);
    else
        up.erase(session);
    WithEach([&] { TellChange(session); });
}

bool FaultDetection::IsSubscribed(const BfdKey &session) const
{
    return std::ranges::any_of(told, [&](const auto &each) { return each.first.second == session; });
}

void FaultDetection::KeepOnly(const std::function<bool(const BfdKey &)> &exists)
{
    for (const BfdKey &session : std::set(up))
        if (!exists(session))
            Set(session, kDown);
}
