// The channel to the IPv4 route manager, and its senders. Every request is a message of its own and is repeated until
// it is answered; a newer request for a destination replaces an older one. There is no keep-alive.
#include "basic/route/rsvp_bas_mmgr_rm.h"

#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/route/rsvp_bas_encdec_rmi.h"
#include "include/rsvp_log.h"
#include "include/rsvp_order.h"

static constexpr RSVP_SOURCE_S kSource{1031, "rsvp_bas_mmgr_rm"};

// clang-format off
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation            seq  rules                             whole message             further part
    {RSVP_RM_APPLY_SERVICE, 1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, RSVP_EncRMApplyServMsg},
    {RSVP_RM_SUBSCRIBE,     1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, RSVP_EncRMSubscribeMsg,   RSVP_EncRMSubscribeTlv},
    {RSVP_RM_UNSUBSCRIBE,   1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, RSVP_EncRMUnsubscribeMsg},
    {RSVP_RM_UPDATE_ACK,    1,   RSVP_OP_RESPONSE,                 RSVP_EncRMUpdateRspMsg},
};
// clang-format on
static constexpr RSVP_CHANNEL_PAIR_S kPairs[] = {{RSVP_RM_SUBSCRIBE, RSVP_RM_UNSUBSCRIBE},
                                                 {RSVP_RM_UNSUBSCRIBE, RSVP_RM_SUBSCRIBE}};
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "RM", .ops = kOps, .pairs = kPairs};

RSVP_CHANNEL_MERGE(RSVP_RMIMergeCallBack, kChannel)
RSVP_CHANNEL_PACK_PART(RSVP_RMITlvPackCallBack, kChannel)
RSVP_CHANNEL_JOINS(RSVP_RMIIsNeedTlvPack, kChannel)
RSVP_CHANNEL_RESEND(RSVP_RMIIsNeedResend, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_RMIGetSeqTypeByOperType, kChannel)
RSVP_CHANNEL_IS_RESPONSE(RSVP_RMIIsRspMsg, kChannel)
RSVP_CHANNEL_PRINT_TEST(RSVP_RmiMmgrPrintTestInfo, kChannel)

// What this channel has no use for
RSVP_CHANNEL_CALLBACK(void, RSVP_RMIMmgrMsgFreeproc, (MmgrInst *, uint32_t, void *, RSVP_LOCAL_DATA_S *), {})
RSVP_CHANNEL_CALLBACK(void, RSVP_RMIUserdataPrint, (MmgrInst *, uint32_t, const void *, RSVP_LOCAL_DATA_S *), {})
RSVP_CHANNEL_CALLBACK(void, RSVP_RMIProcFlowCtrl, (MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *), {})
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_RMISendKeepAliveMsg, (MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *),
                      { return RSVP_OK; })
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_RMIProcSnErrorCallBack, (MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *),
                      { return RSVP_OK; })

static const RSVP_RMI_USERDATA_S *AsEntry(const void *data)
{
    return static_cast<const RSVP_RMI_USERDATA_S *>(data);
}

int32_t RSVP_RMICompareCallBack(MmgrInst *, const void *a, const void *b)
{
    if (RSVP_AnyNull({a, b}))
        return 0;
    int32_t order = RSVP_Order(AsEntry(a)->keyKind, AsEntry(b)->keyKind);
    return order != 0 ? order : RSVP_Order(AsEntry(a)->route.destination, AsEntry(b)->route.destination);
}

uint32_t RSVP_RMIGetRspTransNo(MmgrInst *, uint32_t op, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({data, number}))
        return RSVP_ERR;
    if (op == RSVP_RM_UPDATE_ACK)
        *number = AsEntry(data)->route.transNo;
    return RSVP_OK;
}

uint32_t RSVP_RMIMsgPackCallBack(MmgrInst *, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                                 uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_FindChannelOp(kChannel, op))
        return RSVP_ChannelPack(kChannel, {op, data, number, buffer, size, length}, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "Unknown rmi opertype %u", op);
    return MMGR_NONE;
}

uint32_t RSVP_RMIMsgExceedResendCountProc(MmgrInst *inst, uint32_t, uint32_t, const void *data,
                                          RSVP_LOCAL_DATA_S *local)
{
    return APPMMGR_GetResendTimesByUserData(inst, data, local);
}

static constexpr MmgrCallbacks kCallbacks = {
    .compare = RSVP_RMICompareCallBack,
    .merge = RSVP_RMIMergeCallBack,
    .free = RSVP_RMIMmgrMsgFreeproc,
    .responseNumber = RSVP_RMIGetRspTransNo,
    .packMessage = RSVP_RMIMsgPackCallBack,
    .packTlv = RSVP_RMITlvPackCallBack,
    .joins = RSVP_RMIIsNeedTlvPack,
    .resend = RSVP_RMIIsNeedResend,
    .sequenceType = RSVP_RMIGetSeqTypeByOperType,
    .keepalive = RSVP_RMISendKeepAliveMsg,
    .sequenceError = RSVP_RMIProcSnErrorCallBack,
    .isResponse = RSVP_RMIIsRspMsg,
    .print = RSVP_RMIUserdataPrint,
    .resendExceeded = RSVP_RMIMsgExceedResendCountProc,
    .flowControl = RSVP_RMIProcFlowCtrl,
    .printTest = RSVP_RmiMmgrPrintTestInfo,
};

uint32_t RSVP_RM4CreateReliabilityInstance(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_PEER_S &rm = local->peers.rm;
    if (rm.inst) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Reliability instance for RM_IPV4 has been exist(RM_IPV4.Pid = %d).\r\n", rm.pid);
        return RSVP_OK;
    }
    if (RSVP_CreateChannel(RSVP_CHANNEL_RM, rm.pid, kCallbacks, &rm.inst, local) != RSVP_OK)
        return RSVP_FAIL("Create mmgr instance for RM_IPV4 fail(RM_IPV4.Pid = %d).", rm.pid);
    return RSVP_OK;
}

static uint32_t Send(uint32_t operation, const RSVP_RMI_USERDATA_S &entry, const char *what, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const RSVP_PEER_S &rm = local->peers.rm;
    RSVP_TRACE(RSVP_DBG_EVENT, "Send RM4 msg %u, the tlv type %u, the msg ack flag %u.", RSVP_OpMsgType(operation),
               RSVP_OpTlvType(operation), (operation & MMGR_RESPONSE) != 0 ? 7u : 0u);
    if (!rm.inst)
        return RSVP_FAIL("RM4 mmgr instance is null.");
    if (rm.status != RSVP_PEER_AVAILABLE)
        return RSVP_FAIL("RM4 is not available, could not send %s!\r\n", what);

    uint32_t ret = RSVP_SendOnChannel(rm.inst, operation, entry, local);
    if (ret == RSVP_NO_MEMORY)
        return RSVP_FAIL("Alloc user data mem for rsvp msg fail.");
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("App mmgr send msg fail, error code : %u.", ret);
}

uint32_t RSVP_SendCtrlMsgToRM4(uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    return Send(operation, {RSVP_RMI_KEY_CONTROL}, "apply service", local);
}

uint32_t RSVP_SendSubscribeRouteMsgToRM4(const RSVP_RMI_ROUTE_S &route, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    return Send(operation, {RSVP_RMI_KEY_ROUTE, route}, "subscribe route", local);
}

uint32_t RSVP_VerifyRmMsgTransactionNum(const RSVP_RMI_USERDATA_S &key, uint32_t transNo, uint32_t operation,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    MmgrInst *inst = local->peers.rm.inst;
    auto *probe = static_cast<RSVP_RMI_USERDATA_S *>(inst ? RSVP_AllocSendEntry(inst, sizeof(key), local) : nullptr);
    if (!probe)
        return RSVP_FAIL("alloc mmgr send entry fail");
    *probe = key;
    if (uint32_t ret = APPMMGR_VerifyTransMsg(inst, operation, transNo, probe, local); ret != RSVP_OK)
        return RSVP_FAIL("Reliability process rm response failed(ErrCode = %u, OperType = %u, TransNum = %u).", ret,
                         operation, transNo);
    return RSVP_OK;
}
