// What a decoder made of its input, in words.
#pragma once
#include <string>

#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/maintain/rsvp_bas_names.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_type_maintain.h"

// The number for a class that no test calls by name.
inline std::string ClassName(uint32_t classNum)
{
#define CLASS(name)                                                                                                    \
    {                                                                                                                  \
        RSVP_CLASS_##name, #name                                                                                       \
    }
    static constexpr RSVP_NUMBER_NAME_S kClasses[] = {
        CLASS(SESSION),
        CLASS(HOP),
        CLASS(TIME_VALUES),
        CLASS(ERROR_SPEC),
        CLASS(STYLE),
        CLASS(FLOWSPEC),
        CLASS(FILTER_SPEC),
        CLASS(SENDER_TEMPLATE),
        CLASS(SENDER_TSPEC),
        CLASS(ADSPEC),
        CLASS(RESV_CONFIRM),
        CLASS(LABEL),
        CLASS(LABEL_REQUEST),
        CLASS(ERO),
        CLASS(RRO),
        CLASS(MESSAGE_ID_LIST),
        CLASS(UPSTREAM_LABEL),
        CLASS(PROTECTION),
        CLASS(S2L_SUB_LSP),
        CLASS(CHALLENGE),
        CLASS(CLASSTYPE),
        CLASS(FAST_REROUTE),
        CLASS(SESSION_ATTRIBUTE),
    };
#undef CLASS
    const char *name = RSVP_NameOf(kClasses, classNum, nullptr);
    return name ? name : std::to_string(classNum);
}

// "drop" is the refusal of a whole message, "fail" any other failure.
inline std::string Outcome(uint32_t result)
{
    static constexpr RSVP_NUMBER_NAME_S kResults[] = {
        {RSVP_OK, "ok"}, {RSVP_MSG_REFUSED, "drop"}, {RSVP_NO_MEMORY, "no memory"}, {RSVP_ERR, "fail"}};
    const char *name = RSVP_NameOf(kResults, result, nullptr);
    return name ? name : std::to_string(result);
}

// The error that the sender is told: "answer 24/6", or by class and C-Type "unknown-ctype(HOP 2)".
inline std::string Answer(const RSVP_DECODE_CTX_S &ctx)
{
    std::string object = "(" + ClassName(ctx.errorValue >> 8) + " " + std::to_string(ctx.errorValue & 0xFF) + ")";
    if (!ctx.isAnswered)
        return "no answer";
    if (ctx.errorCode == RSVP_ERR_UNKNOWN_CLASS)
        return "unknown-class" + object;
    if (ctx.errorCode == RSVP_ERR_UNKNOWN_CTYPE)
        return "unknown-ctype" + object;
    return "answer " + std::to_string(ctx.errorCode) + "/" + std::to_string(ctx.errorValue);
}
inline std::string Outcome(uint32_t result, const RSVP_DECODE_CTX_S &ctx)
{
    return ctx.isAnswered ? Outcome(result) + ", " + Answer(ctx) : Outcome(result);
}

// Of the neighbour side's pass and the core's: "drop", or "ok | drop" where they differ.
inline std::string OfBothPasses(const std::string &first, const std::string &second)
{
    return first == second ? first : first + " | " + second;
}

// From here to Recorded() a packet of this type is in hand, as while the intake works on one.
inline void StartRecording(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kPacket[RSVP_IP_HEAD + RSVP_COMMON_HEAD] = {0x45};
    local->codec.rcvPacket = {.length = sizeof(kPacket), .packet = kPacket, .msgType = static_cast<uint8_t>(msgType)};
}
// The kinds of fault under which it was kept for the operator, in their order; "-" for none.
inline std::string Recorded(RSVP_LOCAL_DATA_S *local)
{
    std::string kinds;
    for (const RSVP_ERR_PKT_NODE_S &record : local->maintain.errPktList)
        kinds += (kinds.empty() ? "" : " ") + std::string(g_RsvpPktErrTypeMap[record.kind].name);
    local->codec.rcvPacket = {};
    RSVP_FreeMaintainRecords(local);
    return kinds.empty() ? "-" : kinds;
}
