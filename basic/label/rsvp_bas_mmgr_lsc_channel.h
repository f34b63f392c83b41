// The reliable channel to the label switching controller.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/channel.h"

// One that exists stays, and is marked up again.
uint32_t RSVP_CreateMmgrLscInstance(RSVP_LOCAL_DATA_S *local);
void RSVP_SetMmgrLscInstParam(RSVP_MMGR_INST_PARAM_S *param, const RSVP_LOCAL_DATA_S *local);

// The callbacks that no row of the table can express
int32_t RSVP_LsciMmgrCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_MergeCallBack(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                            RSVP_LOCAL_DATA_S *local);
void RSVP_LsciMmgrMsgFreeproc(MmgrInst *inst, uint32_t op, void *data, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MsgGetMsgSnCallBack(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PackMsgCallBack(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                              uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MsgIsNeedResendCallBack(MmgrInst *inst, uint32_t op, void *data, uint32_t *intervalMs,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_LsciMmgrKeekliveProc(MmgrInst *inst, uint32_t timerType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_LsciSendSnError(MmgrInst *inst, uint32_t seqType, uint32_t number, RSVP_LOCAL_DATA_S *local);
void RSVP_LsciMmgrPrint(MmgrInst *inst, uint32_t op, const void *data, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_LsciMsgExceedResendCountProc(MmgrInst *inst, uint32_t op, uint32_t count, const void *data,
                                           RSVP_LOCAL_DATA_S *local);
void RSVP_MmgrLscFlowCtrl(MmgrInst *inst, uint32_t state, RSVP_LOCAL_DATA_S *local);
