// The reliable channel to another instance of the router, and the requests and responses that control it. State goes
// there by core/distributed/rsvp_cor_di.h.
#pragma once
#include "include/rsvp_fwd.h"

struct MmgrInst;

uint32_t RSVP_HA_CreateMmgrRsvpDiInstance(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);

// All but the registration needs a registered instance; see RSVP_CheckDiRsvpStatus.
using RSVP_DI_REQUEST = uint32_t(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
RSVP_DI_REQUEST RSVP_HA_SendRsvpDiRegisterMsgTommgr, RSVP_HA_SendRsvpDiSmoothRequestMsgTommgr,
    RSVP_HA_SendRsvpDiVerificationRequestMsgTommgr, RSVP_HA_SendRsvpDiBatchUpdateBeginMsgTommgr,
    RSVP_HA_SendRsvpDiBatchUpdateEndMsgTommgr;

// 'request' is the message that is answered. A return code of 0 refuses it.
using RSVP_DI_RESPONSE = uint32_t(const RSVP_DI_RSVP_CB_S *instance, const uint8_t *request, RSVP_LOCAL_DATA_S *local);
RSVP_DI_RESPONSE RSVP_HA_SendRsvpDiRegisterAckMsgTommgr, RSVP_HA_SendRsvpDiBatchUpdateBeginAckMsgTommgr,
    RSVP_HA_SendRsvpDiBatchUpdateEndAckMsgTommgr;
using RSVP_DI_VERDICT = uint32_t(const RSVP_DI_RSVP_CB_S *instance, const uint8_t *request, uint32_t retCode,
                                 RSVP_LOCAL_DATA_S *local);
RSVP_DI_VERDICT RSVP_HA_SendRsvpDiSmoothRequestAckMsgTommgr, RSVP_HA_SendRsvpDiVerificationRequestAckMsgTommgr;
uint32_t RSVP_HA_SendRsvpDiNotifyAckMsgTommgr(const RSVP_DI_RSVP_CB_S *instance, const uint8_t *notify,
                                              uint32_t isOfBatch, RSVP_LOCAL_DATA_S *local);

// RSVP_OK when 'response' answers a request of this operation that waits; it is not repeated any more.
uint32_t RSVP_VerifyDiTransNumMsg(uint32_t requestOp, const RSVP_DI_RSVP_CB_S *instance, const uint8_t *response,
                                  RSVP_LOCAL_DATA_S *local);
// RSVP_OK when a message of a registered instance comes in its turn.
uint32_t RSVP_VerifyDiSeqMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// Takes back the begin and the end of a batch that nobody needs any more.
void RSVP_ClearRsvpDiSmoothCtlMsg(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel with a rule of their own
int32_t RSVP_DiMmgrCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_DiMergeCallback(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DiMsgGetMsgSnCallback(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DiPackMsgCallback(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *buffer,
                                uint32_t size, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DiMsgGetIsNeedPackTlvCallback(MmgrInst *inst, const void *data, uint32_t op, const void *candidate,
                                            uint32_t candidateOp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DiMmgrKeekliveProc(MmgrInst *inst, uint32_t timerType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DiSendSnErrorCallback(MmgrInst *inst, uint32_t type, uint32_t number, RSVP_LOCAL_DATA_S *local);
