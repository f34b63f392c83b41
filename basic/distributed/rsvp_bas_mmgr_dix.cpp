#include "basic/distributed/rsvp_bas_mmgr_dix.h"

#include <algorithm>

#include "basic/distributed/rsvp_bas_dix.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_orlu.h"
#include "platform/dix.h"
#include "scheduler/rsvp_sch_cm.h"

static constexpr RSVP_SOURCE_S kSource{1142, "rsvp_bas_mmgr_dix"};

static const RSVP_DIX_SEND_ENTRY_S *EntryOf(const void *data)
{
    return static_cast<const RSVP_DIX_SEND_ENTRY_S *>(data);
}

// Calls of the exchange. What is withdrawn may have gone here already.

static uint32_t Advertise(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_PEER_KEY_S key{EntryOf(msg.data)->localAddr, EntryOf(msg.data)->peerAddr};
    RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(&key, local);
    if (!peer)
        return MMGR_NONE;
    const DIX_PEER_S to{key.localAddr, key.peerAddr, 0};
    peer->addTransNo = msg.number; // first: the answer may come within the call
    return DIXLIB_AdvertiseServiceOnPeer(local->distributed.dixLib, DIX_SERVICE_RSVP, &to);
}

static uint32_t Withdraw(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_PEER_KEY_S key{EntryOf(msg.data)->localAddr, EntryOf(msg.data)->peerAddr};
    if (RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(&key, local))
        peer->delTransNo = msg.number;
    const DIX_PEER_S to{key.localAddr, key.peerAddr, 0};
    return DIXLIB_WithdrawServiceOnPeer(local->distributed.dixLib, DIX_SERVICE_RSVP, &to);
}

static uint32_t SendData(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_SEND_ENTRY_S *entry = EntryOf(msg.data);
    const DIX_PEER_S to{entry->localAddr, entry->peerAddr, 0};
    return DIXLIB_SendDataThroughPeer(local->distributed.dixLib, DIX_SERVICE_RSVP, &to, entry->data, entry->dataLength);
}

// clang-format off
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation          seq  rules                             whole message
    {RSVP_DIX_ADVERTISE,  1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, Advertise},
    {RSVP_DIX_WITHDRAW,   1,   RSVP_OP_RESEND | RSVP_OP_REPLACE, Withdraw},
    {RSVP_DIX_SEND_DATA,  1,   0,                                SendData},
};
// clang-format on
static constexpr RSVP_CHANNEL_PAIR_S kPairs[] = {{RSVP_DIX_ADVERTISE, RSVP_DIX_WITHDRAW},
                                                 {RSVP_DIX_WITHDRAW, RSVP_DIX_ADVERTISE}};
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "DIX", .ops = kOps, .pairs = kPairs};

RSVP_CHANNEL_MERGE(RSVP_MsgUniteForDix, kChannel)
RSVP_CHANNEL_PACK_PART(RSVP_TlvPackForDix, kChannel)
RSVP_CHANNEL_JOINS(RSVP_IsNeedTlvPackForDix, kChannel)
RSVP_CHANNEL_RESEND(RSVP_IsNeedResendForDix, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_GetSeqTypeByOperTypeForDix, kChannel)
RSVP_CHANNEL_IS_RESPONSE(RSVP_IsRspMsgForDix, kChannel)
RSVP_CHANNEL_PRINT_TEST(RSVP_DixiMmgrPrintTestInfo, kChannel)

// What this channel has no use for
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_GetRspTransNoForDix,
                      (MmgrInst *, uint32_t, const void *, uint32_t *, RSVP_LOCAL_DATA_S *), { return RSVP_OK; })
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_SendKeepAliveForDix, (MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *),
                      { return RSVP_OK; })
RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_SendNotifyEventMsgForDix, (MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *),
                      { return RSVP_OK; })
RSVP_CHANNEL_CALLBACK(void, RSVP_DixiUserdataPrint, (MmgrInst *, uint32_t, const void *, RSVP_LOCAL_DATA_S *), {})

// A request for a peer replaces the one before it, whichever of the two it was. Data is never equal to other data.
RSVP_CHANNEL_CALLBACK(int32_t, RSVP_DixUserdataCompare, (MmgrInst *, const void *first, const void *second), {
    using Entry = RSVP_DIX_SEND_ENTRY_S;
    if (RSVP_AnyNull({first, second}))
        return 1;
    const Entry *a = EntryOf(first);
    const Entry *b = EntryOf(second);
    if (a->oper != RSVP_DIX_SEND_DATA && b->oper != RSVP_DIX_SEND_DATA)
        return RSVP_OrderBy(a, b, &Entry::localAddr, &Entry::peerAddr);
    return a->oper != b->oper ? RSVP_Order(a->oper, b->oper) : 1;
})

RSVP_CHANNEL_CALLBACK(void, RSVP_DixMmgrMsgFreeproc, (MmgrInst *, uint32_t, void *data, RSVP_LOCAL_DATA_S *local), {
    if (!RSVP_AnyNull({data}))
        RSVP_Free(&static_cast<RSVP_DIX_SEND_ENTRY_S *>(data)->data, local);
})

RSVP_CHANNEL_CALLBACK(uint32_t, RSVP_MsgPackForDix,
                      (MmgrInst *, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                       uint16_t *length, RSVP_LOCAL_DATA_S *local),
                      {
                          if (RSVP_FindChannelOp(kChannel, op))
                              return RSVP_ChannelPack(kChannel, {op, data, number, buffer, size, length}, local);
                          RSVP_TRACE(RSVP_DBG_ERROR, "Unknown dix opertype %u", op);
                          return RSVP_OK;
                      })

static constexpr MmgrCallbacks kCallbacks = {
    .compare = RSVP_DixUserdataCompare,
    .merge = RSVP_MsgUniteForDix,
    .free = RSVP_DixMmgrMsgFreeproc,
    .responseNumber = RSVP_GetRspTransNoForDix,
    .packMessage = RSVP_MsgPackForDix,
    .packTlv = RSVP_TlvPackForDix,
    .joins = RSVP_IsNeedTlvPackForDix,
    .resend = RSVP_IsNeedResendForDix,
    .sequenceType = RSVP_GetSeqTypeByOperTypeForDix,
    .keepalive = RSVP_SendKeepAliveForDix,
    .sequenceError = RSVP_SendNotifyEventMsgForDix,
    .isResponse = RSVP_IsRspMsgForDix,
    .print = RSVP_DixiUserdataPrint,
    .printTest = RSVP_DixiMmgrPrintTestInfo,
};

// The component appears and goes

uint32_t RSVP_CreateDixReliabilityInstance(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_PEER_S &dix = local->peers.dix;
    if (dix.inst) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Reliability instance for dix has been exist(DIX.Pid = %d).\r\n", dix.pid);
        return RSVP_OK;
    }
    if (RSVP_CreateChannel(RSVP_CHANNEL_DIX, dix.pid, kCallbacks, &dix.inst, local) != RSVP_OK)
        return RSVP_FAIL("Create mmgr instance for dix fail(DIX.Pid = %d).", dix.pid);
    return RSVP_OK;
}

uint32_t RSVP_ProcDixPidAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    if (record->type != RSVP_COMP_DIX)
        return RSVP_OK;
    RSVP_PEER_S &dix = local->peers.dix;
    const uint32_t oldPid = dix.pid;
    if (oldPid != record->pid && dix.inst) // the channel is bound to the old one
        RSVP_ProcDixDelete(record, local);
    dix.pid = record->pid;
    if (!dix.inst)
        RSVP_CreateDixReliabilityInstance(local);
    if (oldPid != RSVP_NO_PID && oldPid != record->pid)
        RSVP_HA_SubscribeCompStatus(RSVP_COMP_DIX, oldPid, RSVP_UNSUBSCRIBE, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_DIX, record->pid, RSVP_SUBSCRIBE, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcDixDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    if (record->type != RSVP_COMP_DIX)
        return RSVP_OK;
    RSVP_PEER_S &dix = local->peers.dix;
    const uint32_t oldPid = dix.pid;
    if (dix.inst)
        APPMMGR_DestroyInstance(&dix.inst, local);
    RSVP_ForgetDixPeers(local);
    dix.status = RSVP_PEER_UNAVAILABLE;
    QOD_GetCpuTick(&dix.statusTick);
    dix.pid = RSVP_NO_PID;
    RSVP_TRACE(RSVP_DBG_EVENT, "Component %s detected that the state of Component %s was changed from %s to %s.",
               "RSVP", "DIX", "AVAILABLE", "UNAVAILABLE");
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_DIX, oldPid, RSVP_UNSUBSCRIBE, local);
    return RSVP_OK;
}

// Requests

uint32_t RSVP_InitDixSendEntry(RSVP_DIX_SEND_ENTRY_S *entry, uint32_t oper, const RSVP_DIX_SEND_ENTRY_S *wanted,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entry, wanted, local}))
        return RSVP_ERR;
    *entry = {.oper = oper, .localAddr = wanted->localAddr, .peerAddr = wanted->peerAddr};
    if (oper != RSVP_DIX_SEND_DATA)
        return RSVP_OK;
    entry->data = RSVP_NewArray<uint8_t>(RSVP_MEM_MMGR, wanted->dataLength, local);
    if (!entry->data)
        return RSVP_FAIL("Memory shortage.");
    std::copy_n(wanted->data, wanted->dataLength, entry->data);
    entry->dataLength = wanted->dataLength;
    return RSVP_OK;
}

uint32_t RSVP_SendMsgToDix(uint32_t oper, const RSVP_DIX_SEND_ENTRY_S *wanted, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({wanted, local}))
        return RSVP_ERR;
    RSVP_DIX_SEND_ENTRY_S filled;
    MmgrInst *inst = local->peers.dix.inst;
    if (!inst || RSVP_InitDixSendEntry(&filled, oper, wanted, local) != RSVP_OK)
        return RSVP_FAIL("Alloc send dixi entry failed");
    if (RSVP_SendOnChannel(inst, oper, filled, local) == RSVP_NO_MEMORY) {
        RSVP_Free(&filled.data, local);
        return RSVP_FAIL("Alloc send dixi entry failed");
    }
    return RSVP_OK;
}

uint32_t RSVP_SendAddPeerToDix(const RSVP_DIX_PEER_KEY_S *peer, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_SEND_ENTRY_S wanted{.localAddr = peer->localAddr, .peerAddr = peer->peerAddr};
    return RSVP_SendMsgToDix(RSVP_DIX_ADVERTISE, &wanted, local);
}

uint32_t RSVP_SendDeletePeerToDix(const RSVP_DIX_PEER_KEY_S *peer, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_SEND_ENTRY_S wanted{.localAddr = peer->localAddr, .peerAddr = peer->peerAddr};
    return RSVP_SendMsgToDix(RSVP_DIX_WITHDRAW, &wanted, local);
}

uint32_t RSVP_SendDiagInfoToDix(const RSVP_DIX_PEER_KEY_S *peer, const uint8_t *data, uint32_t length,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, data, local}))
        return RSVP_ERR;
    RSVP_DIX_SEND_ENTRY_S wanted{.localAddr = peer->localAddr, .peerAddr = peer->peerAddr, .dataLength = length};
    wanted.data = const_cast<uint8_t *>(data); // only read
    return RSVP_SendMsgToDix(RSVP_DIX_SEND_DATA, &wanted, local);
}

uint32_t RSVP_TakeDixAnswer(uint32_t oper, const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_SEND_ENTRY_S wanted{.oper = oper, .localAddr = key->localAddr, .peerAddr = key->peerAddr};
    MmgrInst *inst = local->peers.dix.inst;
    RSVP_DIX_SEND_ENTRY_S *probe = RSVP_NewSendEntry(inst, wanted, local);
    if (!probe)
        return RSVP_FAIL("Alloc send entry failed.");
    const RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(key, local);
    if (!peer) // withdrawn with the diagnosis block: no number is known any more
        return APPMMGR_VerifyMsg(inst, oper, probe, local);
    const uint32_t number = oper == RSVP_DIX_ADVERTISE ? peer->addTransNo : peer->delTransNo;
    const uint32_t ret = APPMMGR_VerifyTransMsg(inst, oper, number, probe, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("dixi Verify failed. Oper = 0x%x, Sn = 0x%x.", oper, number);
}
