// The reliable channel to the BFD component.
#pragma once
#include "basic/bfd/rsvp_bas_mmgr_bfd_entry.h"
#include "include/rsvp_type_bfd.h"

enum : uint32_t {
    RSVP_BFDI_KIND_BATCH = 3,   // an RSVP_BFDI_CURSOR_S
    RSVP_BFDI_KIND_SESSION = 4, // an RSVP_BFD_IPV4_SESSION_S
};

uint32_t RSVP_CreateBfdiMmgrInst(RSVP_LOCAL_DATA_S *local); // to uiBfdCid; one that exists stays
void RSVP_SetBfdInstMsgParam(RSVP_MMGR_INST_PARAM_S *param, RSVP_LOCAL_DATA_S *local);

// While the component is not ready, only the response to its collect passes. Nobody tries again: the next batch names
// every session.
uint32_t RSVP_ReliableSendBfdiMsg(uint32_t op, const RSVP_BFD_ENTRY_S &content, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendBfdAddIpv4SessionMsg(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendBfdDelIpv4SessionMsg(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendBfdiCtrlMsgWithOper(uint32_t op, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendBfdiAckMsgWithOper(uint32_t op, uint32_t number, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendBfdiAckMsgWithReceivedMsgBody(const uint8_t *msg, uint32_t op, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_GetBfdiOperForVerifyAck(uint8_t msgType, uint16_t tlvType); // of the request that this answers
// RSVP_OK when such a request waited; it is not repeated any more.
uint32_t RSVP_VerifyBfdiSessionAckMsg(MmgrInst *inst, const RSVP_BFD_IPV4_SESSION_S *session, uint32_t number,
                                      uint32_t op, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyBfdiCtrlAckMsg(MmgrInst *inst, uint32_t number, uint32_t op, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelBfdiSessionMsg(const RSVP_BFD_IPV4_SESSION_S *session, uint32_t op, RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel with a rule of their own
int32_t RSVP_MmgrBfdiCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_MmgrBfdiMsgMerge(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrBfdiGetSn(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrBfdiPackMsg(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                              uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrBfdiIsNeedResend(MmgrInst *inst, uint32_t op, void *data, uint32_t *intervalMs,
                                   RSVP_LOCAL_DATA_S *local);
