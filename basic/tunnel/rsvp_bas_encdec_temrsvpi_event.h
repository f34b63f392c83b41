// The short messages to the tunnel manager: what happens to an LSP, and the channel's own messages. Each encoder reads
// the record that is declared above it from the send entry.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_pack.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_object.h"

struct RSVP_TEM_LSP_EVENT_S { // each event fills what it tells
    RSVP_S2L_LEAF_KEY_S leafKey;
    uint32_t confirmValue;
    RSVP_ERROR_SPEC_S error;
    RSVP_DOWN_REASON_S downReason; // PathErr, ResvTear
    uint32_t suggestedLabel;       // PathErr
    bool hasAdminStatus;           // Notify
    uint32_t adminStatus;
};
uint32_t RSVP_EncodeConnConfEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodePathErrEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeResvTearEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodePathTearEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeResvErrEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeNotifyMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);

struct RSVP_TEM_FRR_STATE_S {
    uint32_t bindingId;
    uint32_t state;
};
uint32_t RSVP_EncodeFrrState(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
void RSVP_WriteTemFrrState(RSVP_WRITER_S &io, const RSVP_TEM_FRR_STATE_S &record);

enum : uint32_t { // sub-kinds of a notify event
    RSVP_TEM_EVENT_MISORDER = 0,
    RSVP_TEM_EVENT_BATCH_MISORDER = 1,
    RSVP_TEM_EVENT_VERIFY = 2,
    RSVP_TEM_EVENT_REGISTER = 3,
};
struct RSVP_TEM_NOTIFY_EVENT_S {
    uint32_t subKind;
    uint32_t seqNo;   // misorder: the number that came
    uint32_t seqKind; // misorder: RSVP_TEM_BATCH_UPDATE, or any other for the real-time messages
    uint32_t transNo; // that is answered
};
void RSVP_WireTemMisorder(auto &io, auto &event)
{
    WIRE_U16(event.seqKind);
    WIRE_SKIP(2);
    WIRE_U32(event.seqNo);
}
uint32_t RSVP_EncodeSendTemNotifyEventMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

struct RSVP_TEM_CONTROL_S {
    uint32_t transNo; // that is answered
    uint32_t code;    // of the answer
};
uint32_t RSVP_EncodeSendTemCtrlMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncodeSendTemSeqNullMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local); // without a record
