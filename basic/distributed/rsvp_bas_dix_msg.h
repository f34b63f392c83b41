// Diagnosis information as routers send it to each other: records of a type, a length and a value, nested.
//
//   component type, 32 bits
//   [digest]                  over the whole message with this record all zero; see rsvp_bas_dix_auth
//   sender                    LSR-ID
//   data
//     LSP                     32-byte leaf key, then one root cause; repeated
//       root cause
//         basic [path] [capture], or the hops of an LSP that was torn before it came up
#pragma once
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_orlu.h"

inline constexpr uint32_t RSVP_DIX_RECORD_HEAD = 8; // type and length, 32 bits each; the length leaves them out
inline constexpr uint32_t RSVP_DIX_LSP_HEAD = RSVP_DIX_RECORD_HEAD + sizeof(RSVP_S2L_LEAF_KEY_S);
inline constexpr uint32_t RSVP_DIX_MAX_DATA = 1024; // LSP records of one message

enum : uint32_t {
    RSVP_DIXREC_DIGEST = 1,
    RSVP_DIXREC_SENDER = 2,
    RSVP_DIXREC_DATA = 3,
    RSVP_DIXREC_LSP = 4,
    RSVP_DIXREC_ROOT_CAUSE = 5,
    RSVP_DIXREC_BASIC = 6,
    RSVP_DIXREC_PATH = 7,
    RSVP_DIXREC_RRO = 8,
    RSVP_DIXREC_CAPTURE = 9,
};

struct RSVP_DIX_RRO_HEAD_S { // the hops follow
    Systime time;
    uint32_t state;
    uint32_t hopCount;
    uint32_t lsrId;
};

void RSVP_WireBasicCause(auto &io, auto &cause)
{
    WIRE_U32(cause.kind);
    WIRE_U8(cause.adapterType);
    WIRE_U8(cause.modifyType);
    WIRE_U8(cause.isFlap);
    WIRE_SKIP(1);
    WIRE_U32(cause.lsrId);
    WIRE_BYTES(cause.time.bytes);
    WIRE_U32(cause.address);
    WIRE_U32(cause.extraCode);
}
void RSVP_WireCaptureResult(auto &io, auto &capture)
{
    WIRE_U32(capture.result);
    WIRE_U32(capture.stayTime);
    WIRE_U32(capture.sockError);
    WIRE_U32(capture.sockSubError);
    WIRE_U32(capture.sockComponent);
    WIRE_U32(capture.recentErrPkt);
    for (auto &time : capture.times)
        WIRE_BYTES(time.bytes);
}
void RSVP_WireRroHead(auto &io, auto &head)
{
    WIRE_BYTES(head.time.bytes);
    WIRE_U32(head.state);
    WIRE_U32(head.hopCount);
    WIRE_U32(head.lsrId);
}
