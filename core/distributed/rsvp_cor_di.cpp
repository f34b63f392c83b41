// State for another instance: a message for its core or its neighbour side, and what the two sides tell each other of
// their caches. All of it is queued on the channel and sent once. When it is lost, the receiver asks for everything.
#include "core/distributed/rsvp_cor_di.h"

#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_instance.h"

static constexpr RSVP_SOURCE_S kSource{1114, "rsvp_cor_di"};

// Null unless it is registered and has its channel.
static MmgrInst *ChannelTo(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local);
    return instance && RSVP_CheckDiRsvpStatus(instance, local) == RSVP_OK ? instance->inst : nullptr;
}

static uint32_t SendTo(uint32_t pid, uint32_t op, const auto &entry, RSVP_LOCAL_DATA_S *local)
{
    MmgrInst *inst = ChannelTo(pid, local);
    if (!inst)
        return RSVP_ERR;
    const uint32_t ret = RSVP_SendOnChannel(inst, op, entry, local);
    if (ret == RSVP_NO_MEMORY)
        RSVP_TRACE(RSVP_DBG_ERROR, "%scall RSVP_AllocSendEntry fail\n", op == RSVP_DI_TIMEOUT ? "[SendTimeOut]" : "");
    return ret == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_SendRemoveCacheTommgr(uint32_t type, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr,
                                    const RSVP_RESV_SEND_KEY_S *resvSendKey, uint32_t nmPid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, resvSendKey, local}))
        return RSVP_ERR;
    RSVP_DI_CACHE_NOTE_S note{.kind = type, .lsp = *key, .hop = {0, hopAddr}};
    if (type == RSVP_CACHE_RESV_SEND)
        note.resvSendKey = *resvSendKey;
    return SendTo(nmPid, RSVP_DI_REMOVE_CACHE, note, local);
}

uint32_t RSVP_SendNotifyProtoTommgr(const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t kind, uint32_t nmPid,
                                    uint32_t cacheCounter, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    const RSVP_DI_CACHE_NOTE_S note{.kind = kind, .lsp = *key, .hop = {0, hopAddr}, .counter = cacheCounter};
    return SendTo(nmPid, RSVP_DI_ANSWER, note, local);
}

uint32_t RSVP_SendTimeOutTommgr(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_NBR_KEY_S *nbrKey,
                                uint32_t corePid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, nbrKey, local}))
        return RSVP_ERR;
    return SendTo(corePid, RSVP_DI_TIMEOUT, RSVP_DI_CACHE_NOTE_S{.kind = kind, .lsp = *key, .hop = *nbrKey}, local);
}

uint32_t RSVP_SendGrActionNotifyMsgTommgr(const RSVP_GR_ACTION_NOTIFY_S *notify, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({notify, local}))
        return RSVP_ERR;
    return SendTo(pid, RSVP_DI_GR_ACTION, RSVP_DI_GR_ENTRY_S{.notify = *notify}, local);
}

// Trans messages

// 'write' puts the TLV into the entry of 'size' bytes.
static uint32_t SendTrans(MmgrInst *inst, size_t size, auto write, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kLongestEntry = UINT16_MAX - RSVP_DI_HEADS_SIZE;
    const uint32_t pid = APPMMGR_GetPeerIdFromInstance(inst, local);
    if (size > kLongestEntry)
        return RSVP_FAIL("Send RSVPDI Trans Msg to Other RSVP Instance(RsvpPid = %u) falied(ErrCode = %u).", pid,
                         RSVP_NO_ROOM);
    auto *entry = static_cast<uint8_t *>(RSVP_AllocSendEntry(inst, static_cast<uint32_t>(size), local));
    if (!entry)
        return RSVP_FAIL("call RSVP_AllocSendEntry fail\n");
    RSVP_WRITER_S out{entry + RSVP_DI_TRANS_KEY_SIZE, entry + size, true};
    write(out);
    const uint32_t op = local->smooth.SendDiSmooth != 0 ? RSVP_DI_BATCH : RSVP_DI_TRANS;
    const uint32_t ret = APPMMGR_Send(inst, op, entry, 0, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Send RSVPDI Trans Msg to Other RSVP Instance(RsvpPid = %u) falied(ErrCode = %u).",
                   pid, ret);
    return RSVP_OK;
}

uint32_t RSVP_SendNmTransMsgTommgr(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({trans, local}))
        return RSVP_ERR;
    MmgrInst *inst = ChannelTo(trans->corePid, local);
    if (!inst) {
        RSVP_CountUp(local->distributed.transSendFail);
        return RSVP_ERR;
    }
    return SendTrans(
        inst, RSVP_SizeOfNmToCoreTrans(*trans), [&](auto &out) { RSVP_EncNmToCoreTrans(out, *trans); }, local);
}

uint32_t RSVP_GetCoreToNmTransMsgLen(uint32_t *size, const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({size, trans, local}))
        return RSVP_ERR;
    *size = static_cast<uint32_t>(RSVP_SizeOfCoreToNmTrans(*trans, local));
    return RSVP_OK;
}

uint32_t RSVP_SendCoreTransMsgTommgr(const RSVP_DI_TRANS_MSG_S *trans, uint32_t nmPid, RSVP_LOCAL_DATA_S *local)
{
    uint32_t size = 0;
    if (RSVP_GetCoreToNmTransMsgLen(&size, trans, local) != RSVP_OK)
        return RSVP_ERR;
    MmgrInst *inst = ChannelTo(nmPid, local);
    if (!inst)
        return RSVP_FAIL("dest rsvp instance [0x%x] is invalid.\n", nmPid);
    return SendTrans(
        inst, size, [&](auto &out) { RSVP_EncCoreToNmTrans(out, *trans, local); }, local);
}
