// The reliable channel to fault detection.
#pragma once
#include "basic/bfd/rsvp_bas_mmgr_bfd_entry.h"
#include "include/rsvp_type_bfd.h"

inline constexpr uint32_t RSVP_GFDI_KIND_SESSION = 3; // an RSVP_GFD_SESSION_S

uint32_t RSVP_CreateGfdiMmgrInst(RSVP_LOCAL_DATA_S *local);

// Until the registration has been acknowledged, everything else is refused.
uint32_t RSVP_ReliableSendGfdiMsg(uint32_t op, const RSVP_BFD_ENTRY_S &content, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendGfdiRegisterMsg(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendGfdiSubsIpv4SessionMsg(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendGfdiUnSubsIpv4SessionMsg(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendGfdiAckMsgWithReceivedMsgBody(const uint8_t *msg, uint32_t op, RSVP_LOCAL_DATA_S *local);

// RSVP_OK when such a request waited; it is not repeated any more.
uint32_t RSVP_VerifyGfdiRegisterAckMsg(MmgrInst *inst, uint32_t op, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyGfdiSubsAckMsg(MmgrInst *inst, const RSVP_GFD_SESSION_S *session, uint32_t number, uint32_t op,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelGfdiSubsMsg(const RSVP_GFD_SESSION_S *session, uint32_t op, RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel with a rule of their own
int32_t RSVP_MmgrGfdiCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_MmgrGfdiMsgMerge(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrGfdiGetSn(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrGfdiPackMsg(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                              uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrGfdiIsNeedResend(MmgrInst *inst, uint32_t op, void *data, uint32_t *intervalMs,
                                   RSVP_LOCAL_DATA_S *local);
