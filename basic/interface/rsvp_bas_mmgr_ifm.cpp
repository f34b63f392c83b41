// Requests to the interface manager wait here as small entries; rsvp_bas_encdec_ifmi turns them into messages, and
// scheduler/rsvp_sch_ifmi reads the answers.
#include "basic/interface/rsvp_bas_mmgr_ifm.h"

#include "basic/interface/rsvp_bas_encdec_ifmi.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"

// Each request is an RSVP_IFM_USERDATA_S, either the registration or a key of type and value,
// which Request hands to the channel in local->peers.ifm.inst. RSVP_HA_CreateMmgrIfmInstance sets
// that channel up and gives it the callbacks, which order the entries, pack them and say which may
// share a message. When an answer comes, RSVP_VerificationIfmMsg rebuilds the entry that was
// queued for it and has the channel look for its match. Requests by address or physical type also
// depend on ifmRegistered, those by interface index do not.
static constexpr RSVP_SOURCE_S kSource{1032, "rsvp_bas_mmgr_ifm"};

static constexpr uint32_t kRules = RSVP_OP_RESEND | RSVP_OP_REPLACE;
// clang-format off
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation          seq  rules   whole message                   further key
    {IFM_MSG_SUBSCRIBE,   1,   kRules, RSVP_EncIfmSubscribeOrQueryMsg, RSVP_EncIfmSubscribeMsgTlv},
    {IFM_MSG_UNSUBSCRIBE, 1,   kRules, RSVP_EncIfmUnSubscribeMsg,      RSVP_EncIfmUnSubscribeMsgTlv},
    {IFM_MSG_QUERY,       1,   kRules, RSVP_EncIfmSubscribeOrQueryMsg},
    {IFM_MSG_REGISTER,    1,   kRules, RSVP_EncIfmRegisterMsg},
};
// clang-format on
static constexpr RSVP_CHANNEL_PAIR_S kPairs[] = {{IFM_MSG_UNSUBSCRIBE, IFM_MSG_SUBSCRIBE}};
// Query and registration leave out the last column of kOps, so they have no encoder for a further
// key. The one pair sets an unsubscription against a subscription.
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "IFM", .ops = kOps, .pairs = kPairs, .joinMask = UINT32_MAX};

static const RSVP_IFM_USERDATA_S &EntryOf(const void *data)
{
    return *static_cast<const RSVP_IFM_USERDATA_S *>(data);
}

// These five macros define the named callbacks from kChannel. How an operation merges, repeats or
// is numbered is therefore changed in the tables above, not in a function body.
RSVP_CHANNEL_MERGE(RSVP_IfmiMergeCallback, kChannel)
RSVP_CHANNEL_RESEND(RSVP_IfmiMsgIsNeedResendCallback, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_IfmiGetMsgSeqTypeCallback, kChannel)
RSVP_CHANNEL_IS_RESPONSE(RSVP_IfmiMsgIsRspMsgCallback, kChannel)
RSVP_CHANNEL_PRINT_TEST(RSVP_IfmiMmgrPrintTestInfo, kChannel)

int32_t RSVP_IfmiMmgrCompare(MmgrInst *, const void *a, const void *b)
{
    // A null entry compares as equal, since the result has no value to spare for an error.
    if (RSVP_AnyNull({a, b}))
        return 0;
    const RSVP_IFM_USERDATA_S &first = EntryOf(a);
    const RSVP_IFM_USERDATA_S &second = EntryOf(b);
    // The key plays no part once either entry is a registration, so two registrations are equal
    // whatever their keys hold. This lets Confirm match one without knowing a key.
    if (first.isRegister || second.isRegister)
        return RSVP_Order(first.isRegister, second.isRegister);
    // The type goes before the value because values of different types may coincide: interface
    // index 7 and physical type 7 are two requests.
    if (first.key.type != second.key.type)
        return RSVP_Order(first.key.type, second.key.type);
    return RSVP_Order(first.key.value, second.key.value);
}

uint32_t RSVP_IfmiPackMsgCallback(MmgrInst *inst, uint32_t operation, void *data, uint32_t number, uint8_t *buffer,
                                  uint32_t size, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({inst, buffer, length, local}))
        return RSVP_ERR;
    // Number, size and start of the buffer are put into the shared interface data before
    // RSVP_ChannelPack runs, so that code called from there with only 'local' can reach them. They
    // describe the message packed last.
    local->interface.TlvRsvpIfmiTrans = number;
    local->interface.IfmTotalLen = size;
    local->interface.ifmPackStart = buffer;
    uint32_t ret = RSVP_ChannelPack(kChannel, {operation, data, number, buffer, size, length}, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Packed ifm msg[oper=%u, ret=%u].", operation, ret);
    return ret;
}

uint32_t RSVP_IfmiPackTlvCallback(MmgrInst *inst, uint32_t operation, void *data, uint32_t number, uint8_t *position,
                                  uint32_t room, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({inst, position, length, local}))
        return RSVP_ERR;
    // This adds one more key to a message already begun, so 'position' and 'room' describe the
    // rest of the buffer, and the values stored by RSVP_IfmiPackMsgCallback stay as they are.
    uint32_t ret = RSVP_ChannelPackPart(kChannel, {operation, data, number, position, room, length}, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Packed ifm tlv[oper=%u, ret=%u].", operation, ret);
    return ret;
}

// A message asks for the same types of information for all its keys, so only interface indexes share one.
uint32_t RSVP_IfmiGetIsNeedPackTlvCallback(MmgrInst *, const void *data, uint32_t operation, const void *candidate,
                                           uint32_t candidateOp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, candidate, local}))
        return RSVP_ERR;
    // Both entries must be by interface index; an address next to an index already gives
    // RSVP_CALLBACK_NO. Only then do the two operations decide, by the rules of kChannel.
    if (EntryOf(data).key.type != IFM_KEY_IF_INDEX || EntryOf(candidate).key.type != IFM_KEY_IF_INDEX)
        return RSVP_CALLBACK_NO;
    return RSVP_ChannelJoins(kChannel, operation, candidateOp);
}

uint32_t RSVP_IfmiMsgGetMsgSnCallback(MmgrInst *, uint32_t operation, const void *data, uint32_t *number,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, number, local}))
        return RSVP_ERR;
    // Reaching this callback is unexpected, hence the assertion. 'number' is not written, although
    // the result is RSVP_OK.
    RSVP_ASSERT("operation %u is no response to the interface manager", operation);
    return RSVP_OK;
}

// This channel has no null messages, reports no order and never gives up.
uint32_t RSVP_IfmiMmgrKeekliveProc(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_IfmiSendSnError(MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_IfmiMsgExceedResendCountProc(MmgrInst *, uint32_t, uint32_t, const void *, RSVP_LOCAL_DATA_S *)
{
    // Returning without touching the entry means that running out of repetitions has no
    // consequence on this side.
    return RSVP_OK;
}

void RSVP_IfmiMmgrPrintCallback(MmgrInst *, uint32_t, const void *, RSVP_LOCAL_DATA_S *) {}

uint32_t RSVP_HA_CreateMmgrIfmInstance(RSVP_LOCAL_DATA_S *local)
{
    // The table is static, so it outlives this call and the channel may go on referring to it.
    static constexpr MmgrCallbacks kCallbacks = {
        .compare = RSVP_IfmiMmgrCompare,
        .merge = RSVP_IfmiMergeCallback,
        .responseNumber = RSVP_IfmiMsgGetMsgSnCallback,
        .packMessage = RSVP_IfmiPackMsgCallback,
        .packTlv = RSVP_IfmiPackTlvCallback,
        .joins = RSVP_IfmiGetIsNeedPackTlvCallback,
        .resend = RSVP_IfmiMsgIsNeedResendCallback,
        .sequenceType = RSVP_IfmiGetMsgSeqTypeCallback,
        .keepalive = RSVP_IfmiMmgrKeekliveProc,
        .sequenceError = RSVP_IfmiSendSnError,
        .isResponse = RSVP_IfmiMsgIsRspMsgCallback,
        .print = RSVP_IfmiMmgrPrintCallback,
        .resendExceeded = RSVP_IfmiMsgExceedResendCountProc,
        .printTest = RSVP_IfmiMmgrPrintTestInfo,
    };
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // The process identifier of the peer is read here, so it must be in local->peers.ifm before
    // the channel is created.
    return RSVP_CreateChannel(RSVP_CHANNEL_IFM, local->peers.ifm.pid, kCallbacks, &local->peers.ifm.inst, local);
}

// Requests

static uint32_t Request(uint32_t operation, const RSVP_IFM_USERDATA_S &entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // Any failure of the channel becomes RSVP_ERR, so callers cannot tell lack of memory from
    // other causes. The entries passed in are temporaries of the calling statement and end with
    // it.
    return RSVP_SendOnChannel(local->peers.ifm.inst, operation, entry, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

// The acknowledgement of the registration makes up for what is left out here.
static uint32_t RequestIfRegistered(uint32_t operation, RSVP_IFM_KEY_S key, RSVP_LOCAL_DATA_S *local)
{
    // Only the value 1 counts as registered. 'local' is read before Request can check it, which is
    // why the callers check it themselves.
    if (local->interface.ifmRegistered == 1)
        return Request(operation, {.key = key}, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Ifm not registered.");
    return RSVP_OK;
}

uint32_t RSVP_SendIfmRegisterTommgr(RSVP_LOCAL_DATA_S *local)
{
    // The key is left zero, since the comparison ignores it for a registration.
    return Request(IFM_MSG_REGISTER, {.isRegister = true}, local);
}

uint32_t RSVP_SendIfmSubscribeIfInfoTommgr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    // Requests by index go out without a look at ifmRegistered, so this one is handed to the
    // channel even before the registration is acknowledged.
    return Request(IFM_MSG_SUBSCRIBE, {.key = {IFM_KEY_IF_INDEX, ifIndex}}, local);
}

uint32_t RSVP_SendIfmUnSubscribeIfInfoTommgr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    return Request(IFM_MSG_UNSUBSCRIBE, {.key = {IFM_KEY_IF_INDEX, ifIndex}}, local);
}

uint32_t RSVP_QueryInterfaceInfo(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    return Request(IFM_MSG_QUERY, {.key = {IFM_KEY_IF_INDEX, ifIndex}}, local);
}

uint32_t RSVP_SubsIfInfoByIpAddr(uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Subs if info by addr[0x%x].", address);
    // RSVP_OK does not prove that anything was queued: before the registration the address is only
    // traced.
    return RequestIfRegistered(IFM_MSG_SUBSCRIBE, {IFM_KEY_ADDRESS, address}, local);
}

uint32_t RSVP_UnsubsIfInfoByIpAddr(uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Unsubs if info by addr[0x%x].", address);
    return RequestIfRegistered(IFM_MSG_UNSUBSCRIBE, {IFM_KEY_ADDRESS, address}, local);
}

uint32_t RSVP_SubsIfInfoByPhyType(uint32_t phyType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Subs if info by PhyType[0x%x].", phyType);
    return RequestIfRegistered(IFM_MSG_SUBSCRIBE, {IFM_KEY_PHY_TYPE, phyType}, local);
}

// Answers

static uint32_t Confirm(uint32_t operation, uint32_t key, uint16_t keyType, RSVP_LOCAL_DATA_S *local)
{
    MmgrInst *inst = local->peers.ifm.inst;
    // A missing channel and a failed allocation end in the same failure, because both leave the
    // probe null.
    void *probe = inst ? RSVP_AllocSendEntry(inst, sizeof(RSVP_IFM_USERDATA_S), local) : nullptr;
    if (!probe)
        return RSVP_FAIL("Verification Ifm Msg alloc send entry failed.");
    // Any type other than index or physical type is taken as an address. The request was queued
    // with IFM_KEY_ADDRESS, and since types are compared before values, an answer with another
    // address type would find no match without this.
    const bool isByAddress = keyType != IFM_KEY_IF_INDEX && keyType != IFM_KEY_PHY_TYPE;
    *static_cast<RSVP_IFM_USERDATA_S *>(probe) = {operation == IFM_MSG_REGISTER,
                                                  {isByAddress ? uint16_t{IFM_KEY_ADDRESS} : keyType, key}};
    // The probe has to equal the queued entry by RSVP_IfmiMmgrCompare. For an answer to a
    // subscription of index 7 it is {false, {IFM_KEY_IF_INDEX, 7}}, just what
    // RSVP_SendIfmSubscribeIfInfoTommgr built.
    if (uint32_t ret = APPMMGR_VerifyMsg(inst, operation, probe, local))
        return RSVP_FAIL("Verify ifmi fail, [IfKey:%u, KeyType:%u, Oper:%u, Ret:%u]\n", key, keyType, operation, ret);
    return RSVP_OK;
}

uint32_t RSVP_VerificationIfmMsg(uint32_t operation, uint32_t key, uint16_t keyType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (Confirm(operation, key, keyType, local) == RSVP_OK)
        return RSVP_OK;
    // The counter covers every failure of Confirm, a lack of memory or channel as well as an
    // answer that matches no request.
    RSVP_CountUp(local->interface.ifmVerifyFail);
    return RSVP_FAIL("Verify ifm register ack failed!");
}

uint32_t RSVP_ProcIfmKeepAlive(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // Without a channel there is no timer to put off, and the message still counts as handled.
    if (local->peers.ifm.inst)
        APPMMGR_RefreshOneResendTimer(local->peers.ifm.inst, local);
    return RSVP_OK;
}
