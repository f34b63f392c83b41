// The channel to fault detection, and its senders. Every request is a message of its own and is repeated until it is
// answered; a newer request for a session replaces an older one. The peer's own requests are answered by their echo.
#include "basic/bfd/rsvp_bas_mmgr_gfdi.h"

#include "basic/bfd/rsvp_bas_encdec_gfdi.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1123, "rsvp_bas_mmgr_gfdi"};

// clang-format off
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation                     seq  rules                             whole message             further part
    {RSVP_GFDI_OP_REGISTER,          1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, RSVP_PackGfdiMsgRegister},
    {RSVP_GFDI_OP_SUBSCRIBE,         1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, RSVP_PackGfdiMsgSubs,     RSVP_PackGfdiTlvSubs},
    {RSVP_GFDI_OP_UNSUBSCRIBE,       1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, RSVP_PackGfdiMsgSubs,     RSVP_PackGfdiTlvSubs},
    {RSVP_GFDI_OP_NOTIFY_ACK,        1,   RSVP_OP_RESPONSE,                 RSVP_PackGfdiMsgNotify},
    {RSVP_GFDI_OP_INFO_COMPLETE_ACK, 1,   RSVP_OP_RESPONSE,                 RSVP_PackGfdiMsgInfoComplete},
};
// clang-format on
static constexpr RSVP_CHANNEL_PAIR_S kPairs[] = {{RSVP_GFDI_OP_SUBSCRIBE, RSVP_GFDI_OP_UNSUBSCRIBE},
                                                 {RSVP_GFDI_OP_UNSUBSCRIBE, RSVP_GFDI_OP_SUBSCRIBE}};
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "GFD", .ops = kOps, .pairs = kPairs};

RSVP_CHANNEL_PACK_PART(RSVP_MmgrGfdiPackTlv, kChannel)
RSVP_CHANNEL_JOINS(RSVP_MmgrGfdiIsNeedPackTlv, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_MmgrGfdiGetSeqType, kChannel)
RSVP_CHANNEL_IS_RESPONSE(RSVP_MmgrGfdiIsRsp, kChannel)
RSVP_CHANNEL_PRINT_TEST(RSVP_GfdiMmgrPrintTestInfo, kChannel)
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_GfdiMsgExceedResendCountProc,
                      (MmgrInst * inst, uint32_t, uint32_t, const void *data, RSVP_LOCAL_DATA_S *local),
                      { return APPMMGR_GetResendTimesByUserData(inst, data, local); })

// What this channel has no use for
RSVP_CHANNEL_CALLBACK(void, RSVP_MmgrGfdiPrintUserData, (MmgrInst *, uint32_t, const void *, RSVP_LOCAL_DATA_S *), {})
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_MmgrGfdiSendKeepalive, (MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *),
                      { return RSVP_OK; })
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_MmgrGfdiSendSnErr, (MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *),
                      { return RSVP_OK; })

int32_t RSVP_MmgrGfdiCompare(MmgrInst *, const void *a, const void *b)
{
    return RSVP_CompareBfdEntries<RSVP_GFD_SESSION_S>(a, b, RSVP_GFDI_KIND_SESSION);
}

uint32_t RSVP_MmgrGfdiMsgMerge(MmgrInst *, uint32_t newOp, const void *, uint32_t oldOp, const void *,
                               RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_ChannelMerge(kChannel, newOp, oldOp);
    RSVP_TRACE(RSVP_DBG_ERROR, "The msg need to be %s, ret = %d, cur oper = 0x%x, prev oper = 0x%x.",
               ret == MMGR_MERGE ? "merger" : "unmerged", ret, newOp, oldOp);
    return ret;
}

uint32_t RSVP_MmgrGfdiGetSn(MmgrInst *, uint32_t, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({data, number}))
        return RSVP_ERR;
    *number = RSVP_BfdEchoNumber(data);
    return RSVP_OK;
}

uint32_t RSVP_MmgrGfdiPackMsg(MmgrInst *, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                              uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, buffer, length, local}))
        return RSVP_ERR;
    const RSVP_CHANNEL_OP_S *row = RSVP_FindChannelOp(kChannel, op);
    uint32_t ret = row ? row->pack({op, data, number, buffer, size, length}, local) : RSVP_CALLBACK_NO;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP pack gfdi msg %s, msg type = %u, ret = %d.", ret == RSVP_OK ? "success" : "failed",
               RSVP_OpMsgType(op), ret);
    return ret;
}

uint32_t RSVP_MmgrGfdiIsNeedResend(MmgrInst *, uint32_t op, void *, uint32_t *intervalMs, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_ChannelResend(kChannel, op, intervalMs);
    RSVP_TRACE(RSVP_DBG_EVENT, "This gfdi msg %s need to be resend, msg type = %d, ret = %d.",
               ret == RSVP_CALLBACK_NO ? "do not" : "", RSVP_OpMsgType(op), ret);
    return ret;
}

static constexpr MmgrCallbacks kCallbacks = {
    .compare = RSVP_MmgrGfdiCompare,
    .merge = RSVP_MmgrGfdiMsgMerge,
    .responseNumber = RSVP_MmgrGfdiGetSn,
    .packMessage = RSVP_MmgrGfdiPackMsg,
    .packTlv = RSVP_MmgrGfdiPackTlv,
    .joins = RSVP_MmgrGfdiIsNeedPackTlv,
    .resend = RSVP_MmgrGfdiIsNeedResend,
    .sequenceType = RSVP_MmgrGfdiGetSeqType,
    .keepalive = RSVP_MmgrGfdiSendKeepalive,
    .sequenceError = RSVP_MmgrGfdiSendSnErr,
    .isResponse = RSVP_MmgrGfdiIsRsp,
    .print = RSVP_MmgrGfdiPrintUserData,
    .resendExceeded = RSVP_GfdiMsgExceedResendCountProc,
    .printTest = RSVP_GfdiMmgrPrintTestInfo,
};

uint32_t RSVP_CreateGfdiMmgrInst(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_PEER_S &gfd = local->peers.gfd;
    if (RSVP_CreateChannel(RSVP_CHANNEL_GFD, gfd.pid, kCallbacks, &gfd.inst, local) != RSVP_OK)
        return RSVP_FAIL("App mmgr create instance fail.");
    return RSVP_OK;
}

// Sending

uint32_t RSVP_ReliableSendGfdiMsg(uint32_t op, const RSVP_BFD_ENTRY_S &content, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const RSVP_PEER_S &gfd = local->peers.gfd;
    RSVP_TRACE(RSVP_DBG_EVENT, "reliable send gfdi msg %u, the tlv type %u, the msg ack flag %u.", RSVP_OpMsgType(op),
               RSVP_OpTlvType(op), (op & MMGR_RESPONSE) != 0 ? 7u : 0u);
    if (!gfd.inst)
        return RSVP_FAIL("gfdi mmgr instance is null.");
    if (gfd.cmptState != RSVP_CMPT_REGISTERED && op != RSVP_GFDI_OP_REGISTER)
        return RSVP_ERR;
    return RSVP_QueueBfdEntry(gfd.inst, op, content, local);
}

uint32_t RSVP_SendGfdiRegisterMsg(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ReliableSendGfdiMsg(RSVP_GFDI_OP_REGISTER, {RSVP_BFD_KIND_CONTROL}, local);
}

uint32_t RSVP_SendGfdiSubsIpv4SessionMsg(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session}))
        return RSVP_ERR;
    return RSVP_ReliableSendGfdiMsg(RSVP_GFDI_OP_SUBSCRIBE, {RSVP_GFDI_KIND_SESSION, *session}, local);
}

uint32_t RSVP_SendGfdiUnSubsIpv4SessionMsg(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session}))
        return RSVP_ERR;
    return RSVP_ReliableSendGfdiMsg(RSVP_GFDI_OP_UNSUBSCRIBE, {RSVP_GFDI_KIND_SESSION, *session}, local);
}

uint32_t RSVP_SendGfdiAckMsgWithReceivedMsgBody(const uint8_t *msg, uint32_t op, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({msg}) ? RSVP_ERR : RSVP_ReliableSendGfdiMsg(op, RSVP_BfdEchoOf(msg), local);
}

// Answers and withdrawals

uint32_t RSVP_VerifyGfdiRegisterAckMsg(MmgrInst *inst, uint32_t op, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    void *probe = RSVP_NewBfdEntry(inst, {RSVP_BFD_KIND_CONTROL}, local);
    uint32_t ret = probe ? APPMMGR_VerifyMsg(inst, op, probe, local) : RSVP_ERR;
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Verify gfd ctrl ack msg failed, msg type %u, tlv type %u.", RSVP_OpMsgType(op),
                   RSVP_OpTlvType(op));
    return ret;
}

uint32_t RSVP_VerifyGfdiSubsAckMsg(MmgrInst *inst, const RSVP_GFD_SESSION_S *session, uint32_t number, uint32_t op,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_VerifyBfdEntry(inst, op, number, {RSVP_GFDI_KIND_SESSION, *session}, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Verify gfd ack msg failed, msg type %u, tlv type %u, sn got %u.",
                   RSVP_OpMsgType(op), RSVP_OpTlvType(op), number);
    return ret;
}

uint32_t RSVP_CancelGfdiSubsMsg(const RSVP_GFD_SESSION_S *session, uint32_t op, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_CancelBfdEntry(local->peers.gfd.inst, op, {RSVP_GFDI_KIND_SESSION, *session}, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Cancel gfd subs/unsubs msg failed, msg type %u, tlv type %u.", RSVP_OpMsgType(op),
                   RSVP_OpTlvType(op));
    return ret;
}
