// Messages from the other instances.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PEER_TLV_S;

uint32_t RSVP_ProcRsvpDiMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRsvpDiTransMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRsvpDiNotifyMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRsvpDiRemoveCacheMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Hands each TLV of a message to 'handle', after the one that names the sender. A refused TLV is counted, and the
// others are still handled; a sender that is not registered ends the message. The result is that of the last TLV.
using RSVP_DI_TLV_HANDLER = uint32_t(const RSVP_PEER_TLV_S *tlv, RSVP_DI_RSVP_CB_S *sender, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HandleDiTlvs(const uint8_t *msg, RSVP_DI_TLV_HANDLER *handle, RSVP_LOCAL_DATA_S *local);
RSVP_DI_TLV_HANDLER RSVP_ProcRsvpDiNotifySubMsg, RSVP_ProcRsvpDiRemoveCacheSubMsg;

uint32_t RSVP_ProcTimeOutMsg(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcNotifyRspMsg(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRemoveCacheMsg(const RSVP_PEER_TLV_S *tlv, const RSVP_DI_RSVP_CB_S *sender, RSVP_LOCAL_DATA_S *local);

// The TLVs nested in the first two. They also name the leaves that are meant; the others are skipped.
struct RSVP_DI_LEAVES_S;
struct RSVP_DI_CACHE_NOTE_S;
using RSVP_DI_NESTED_HANDLER = uint32_t(const RSVP_PEER_TLV_S *nested, RSVP_DI_CACHE_NOTE_S *note,
                                        RSVP_DI_LEAVES_S *leaves, RSVP_LOCAL_DATA_S *local);
RSVP_DI_NESTED_HANDLER RSVP_ProcTimeOutSubMsg, RSVP_ProcNotifyRspSubMsg;
