#include "basic/peers/rsvp_bas_mmgr_ssp.h"

#include <cstring>

#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_result.h"

static constexpr RSVP_SOURCE_S kSource{1035, "rsvp_bas_mmgr_ssp"};

enum : uint32_t { BUSINESS_STATE = 1, BUSINESS_SUBSCRIPTION = 2 };

static constexpr uint32_t Own(uint32_t msgType)
{
    return msgType << 16;
}
static constexpr uint32_t Answer(uint32_t msgType)
{
    return Own(msgType) | MMGR_RESPONSE;
}
static uint32_t TypeOf(uint32_t operation)
{
    return (operation & ~MMGR_RESPONSE) >> 16;
}

static const RSVP_SSP_CTRL_MSG_S *BodyOf(const void *data)
{
    return static_cast<const RSVP_SSP_CTRL_MSG_S *>(data);
}

// The supervisor takes calls, not messages: each row hands its request over itself.
template <auto Report> static uint32_t Tell(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *)
{
    return Report(BodyOf(msg.data)->uiCompCid, BodyOf(msg.data)->uiRetCode);
}
template <auto Change> static uint32_t Subscription(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *)
{
    static constexpr HAF_SUBS_S kHow = {2, 0};
    return Change(BodyOf(msg.data)->uiCompCid, &kHow, 1, &BodyOf(msg.data)->uiTargetId);
}

// clang-format off
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation                 seq  rules             handed over as
    {Answer(HAF_START_WORK),     1,   RSVP_OP_RESPONSE, Tell<HAF_SendStartWorkRsp>},
    {Answer(HAF_PROMPT_PRIMARY), 1,   RSVP_OP_RESPONSE, Tell<HAF_SendPromptPrimaryRsp>},
    {Answer(HAF_STOP_PRIMARY),   1,   RSVP_OP_RESPONSE, Tell<HAF_SendStopPrimaryRsp>},
    {Answer(HAF_STOP_WORK),      1,   RSVP_OP_RESPONSE, Tell<HAF_SendStopWorkRsp>},
    {Own(HAF_BACKUP_READY),      1,   0,                Tell<HAF_SendBackupReady>},
    {Own(RSVP_SSP_SUBSCRIBE),    1,   RSVP_OP_REPLACE,  Subscription<HAF_Subscribe>},
    {Own(RSVP_SSP_UNSUBSCRIBE),  1,   RSVP_OP_REPLACE,  Subscription<HAF_UnSubscribe>},
};
// clang-format on
static constexpr RSVP_CHANNEL_PAIR_S kPairs[] = {{Own(RSVP_SSP_UNSUBSCRIBE), Own(RSVP_SSP_SUBSCRIBE)}};
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "SSP", .ops = kOps, .pairs = kPairs};

RSVP_CHANNEL_PACK_PART(RSVP_SspPackTlvCallBack, kChannel)
RSVP_CHANNEL_JOINS(RSVP_SspIsNeedPackTlvCallBack, kChannel)
RSVP_CHANNEL_RESEND(RSVP_SspIsNeedResendCallBack, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_SspGetMsgSeqTypeCallBack, kChannel)
RSVP_CHANNEL_PRINT_TEST(RSVP_SspMmgrPrintTestInfo, kChannel)

// Subscriptions of one partner are the same thing. Reports of state never are: each must reach the supervisor.
int32_t RSVP_SspCompareMsgCallBack(MmgrInst *, const void *a, const void *b)
{
    if (RSVP_AnyNull({a, b}))
        return 1;
    uint32_t business = BodyOf(a)->uiBusinessType;
    if (business != BodyOf(b)->uiBusinessType)
        return RSVP_Order(business, BodyOf(b)->uiBusinessType);
    return business == BUSINESS_SUBSCRIPTION ? RSVP_Order(BodyOf(a)->uiTargetId, BodyOf(b)->uiTargetId) : 1;
}

uint32_t RSVP_SspProcMsgMergeCallBack(MmgrInst *, uint32_t newOp, const void *, uint32_t oldOp, const void *,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || RSVP_ChannelMerge(kChannel, newOp, oldOp) != MMGR_MERGE)
        return MMGR_KEEP_BOTH;
    if (newOp == oldOp)
        RSVP_TRACE(RSVP_DBG_EVENT, "Ssp msg merge for itself, oper = %u.", newOp);
    else
        RSVP_TRACE(RSVP_DBG_EVENT, "Ssp %u msg merge %u msg.", newOp, oldOp);
    return MMGR_MERGE;
}

void RSVP_SspProcMsgFreeCallBack(MmgrInst *, uint32_t, void *, RSVP_LOCAL_DATA_S *) {}

uint32_t RSVP_SspGetMsgSnCallBack(MmgrInst *, uint32_t operation, const void *data, uint32_t *number,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, number, local}))
        return RSVP_ERR;
    *number = BodyOf(data)->uiMsgSn;
    RSVP_TRACE(RSVP_DBG_EVENT, "Ssp Get Msg sn:%u, oper:%u.", *number, operation);
    return RSVP_OK;
}

uint32_t RSVP_SspPackMsgCallBack(MmgrInst *, uint32_t operation, void *data, uint32_t number, uint8_t *buffer,
                                 uint32_t size, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, local}))
        return RSVP_ERR;
    if (!RSVP_FindChannelOp(kChannel, operation)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Unkown SSP MSG! [%u]", operation);
        return RSVP_OK;
    }
    if (RSVP_ChannelPack(kChannel, {operation, data, number, buffer, size, length}, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Send ssp msg %u fail.", TypeOf(operation));
    return MMGR_TOO_SHORT; // tried again later
}

uint32_t RSVP_SspSendKeepaliveMsgCallBack(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_SspSendSnErrorMsgCallBack(MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_SspIsRspMsgCallBack(MmgrInst *, uint32_t operation, const void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_ChannelIsResponse(kChannel, operation);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "It is not ssp rsp msg, oper:%u.", operation);
    return ret;
}

void RSVP_SspPrintUserDataInfoCallBack(MmgrInst *, uint32_t, const void *data, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, local}))
        return;
    const RSVP_SSP_CTRL_MSG_S &body = *BodyOf(data);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Trace msg user data(uiBusinessType %u, uiCompCid %u,uiRetCode %u, uiTargetId %u, uiMsgSn %u)",
               body.uiBusinessType, body.uiCompCid, body.uiRetCode, body.uiTargetId, body.uiMsgSn);
}

uint32_t RSVP_SspMsgExceedResendCountProc(MmgrInst *inst, uint32_t, uint32_t, const void *data,
                                          RSVP_LOCAL_DATA_S *local)
{
    return APPMMGR_GetResendTimesByUserData(inst, data, local);
}

uint32_t RSVP_CreateSspMmgrInst(RSVP_LOCAL_DATA_S *local)
{
    static constexpr MmgrCallbacks kCallbacks = {
        .compare = RSVP_SspCompareMsgCallBack,
        .merge = RSVP_SspProcMsgMergeCallBack,
        .free = RSVP_SspProcMsgFreeCallBack,
        .responseNumber = RSVP_SspGetMsgSnCallBack,
        .packMessage = RSVP_SspPackMsgCallBack,
        .packTlv = RSVP_SspPackTlvCallBack,
        .joins = RSVP_SspIsNeedPackTlvCallBack,
        .resend = RSVP_SspIsNeedResendCallBack,
        .sequenceType = RSVP_SspGetMsgSeqTypeCallBack,
        .keepalive = RSVP_SspSendKeepaliveMsgCallBack,
        .sequenceError = RSVP_SspSendSnErrorMsgCallBack,
        .isResponse = RSVP_SspIsRspMsgCallBack,
        .print = RSVP_SspPrintUserDataInfoCallBack,
        .resendExceeded = RSVP_SspMsgExceedResendCountProc,
        .printTest = RSVP_SspMmgrPrintTestInfo,
    };
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->peers.sspInst) {
        RSVP_TRACE(RSVP_DBG_EVENT, "SSP mmgr instance is already existent.");
        return RSVP_OK;
    }
    if (RSVP_CreateChannel(RSVP_CHANNEL_SSP, RSVP_NO_PID, kCallbacks, &local->peers.sspInst, local) != RSVP_OK)
        return RSVP_FAIL("Create ssp mmgr instance failed.");
    APPMMGR_SetPeerBuffFlag(local->peers.sspInst, 4, local);
    return RSVP_OK;
}

uint32_t RSVP_ReliableSendCtrlMsgToSsp(uint32_t msgType, uint32_t ackFlag, uint32_t result, uint32_t cid,
                                       uint32_t targetId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (msgType > RSVP_SSP_MAX_TYPE || (ackFlag != RSVP_SSP_OWN && ackFlag != RSVP_SSP_ANSWER))
        return RSVP_ASSERT("supervisor message %u, flag %u", msgType, ackFlag);
    RSVP_TRACE(RSVP_DBG_EVENT, "Reliable Send Ctrl Msg To Ssp, msg type %u, msg ack flag %u.", msgType, ackFlag);

    bool isSubscription = msgType == RSVP_SSP_SUBSCRIBE || msgType == RSVP_SSP_UNSUBSCRIBE;
    RSVP_SSP_CTRL_MSG_S body = {
        .uiBusinessType = isSubscription ? BUSINESS_SUBSCRIPTION : BUSINESS_STATE,
        .uiCompCid = cid,
        .uiRetCode = result,
        .uiTargetId = targetId,
    };
    uint32_t operation = ackFlag == RSVP_SSP_ANSWER ? Answer(msgType) : Own(msgType);
    uint32_t ret = RSVP_ReliableSendSspMsg(operation, &body, sizeof(body), 1, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Reliable Send Ssp Msg fail.");
        RSVP_CountUp(local->peers.sspSendFail);
    }
    return ret;
}

uint32_t RSVP_ReliableSendSspMsg(uint32_t operation, const void *body, uint32_t length, uint32_t control,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    MmgrInst *inst = local->peers.sspInst;
    if (!inst)
        return RSVP_FAIL("The ssp mmgr instance is null.");
    void *entry = RSVP_AllocSendEntry(inst, length, local);
    if (!entry)
        return RSVP_FAIL("Alloc user data mem for ssp msg fail.");
    if (body)
        std::memcpy(entry, body, length);
    APPMMGR_SetSendEntryFlags(inst, entry, 4, 0xFFFF, local);
    uint32_t ret = APPMMGR_Send(inst, operation, entry, control, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "App mmgr send ssp msg fail, error code : %u.", ret);
    return ret;
}
