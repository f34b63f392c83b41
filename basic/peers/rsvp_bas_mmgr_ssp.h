// The reliable channel to the system supervisor: answers to its orders, and subscriptions to the status of partners.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/supervisor.h"

struct MmgrInst;

enum : uint32_t { // messages of the instance's own, beside the answers to orders and HAF_BACKUP_READY
    RSVP_SSP_SUBSCRIBE = 14,
    RSVP_SSP_UNSUBSCRIBE = 15,
    RSVP_SSP_MAX_TYPE = 163,
};
enum : uint32_t { // acknowledgement flag
    RSVP_SSP_OWN = 0,
    RSVP_SSP_ANSWER = 7,
};
inline constexpr uint32_t RSVP_SSP_FAILED = 0xFFFFFFFF; // value of an answer; success is 0

struct RSVP_SSP_CTRL_MSG_S { // what waits in the channel
    uint32_t uiBusinessType; // 2 for subscriptions, otherwise 1
    uint32_t uiCompCid;      // in whose name the message goes
    uint32_t uiRetCode;
    uint32_t uiTargetId; // partner of a subscription
    uint32_t uiMsgSn;
};

uint32_t RSVP_CreateSspMmgrInst(RSVP_LOCAL_DATA_S *local);
// 'result' goes with an answer, 'targetId' with a subscription. A message that the channel refuses is counted.
uint32_t RSVP_ReliableSendCtrlMsgToSsp(uint32_t msgType, uint32_t ackFlag, uint32_t result, uint32_t cid,
                                       uint32_t targetId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReliableSendSspMsg(uint32_t operation, const void *body, uint32_t length, uint32_t control,
                                 RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel with a rule of their own
int32_t RSVP_SspCompareMsgCallBack(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_SspProcMsgMergeCallBack(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp,
                                      const void *oldData, RSVP_LOCAL_DATA_S *local);
void RSVP_SspProcMsgFreeCallBack(MmgrInst *inst, uint32_t operation, void *data, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SspGetMsgSnCallBack(MmgrInst *inst, uint32_t operation, const void *data, uint32_t *number,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SspPackMsgCallBack(MmgrInst *inst, uint32_t operation, void *data, uint32_t number, uint8_t *buffer,
                                 uint32_t size, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SspSendKeepaliveMsgCallBack(MmgrInst *inst, uint32_t timerType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SspSendSnErrorMsgCallBack(MmgrInst *inst, uint32_t type, uint32_t number, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SspIsRspMsgCallBack(MmgrInst *inst, uint32_t operation, const void *data, RSVP_LOCAL_DATA_S *local);
void RSVP_SspPrintUserDataInfoCallBack(MmgrInst *inst, uint32_t operation, const void *data, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SspMsgExceedResendCountProc(MmgrInst *inst, uint32_t operation, uint32_t count, const void *data,
                                          RSVP_LOCAL_DATA_S *local);
