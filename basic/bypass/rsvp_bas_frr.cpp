// Creation and deletion of a PSB's fast-reroute records. Whatever goes is unlinked by its own links and returns its
// binding identifiers. rsvp_bas_frr_commit moves a binding from one record to the next.
#include "basic/bypass/rsvp_bas_frr.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "basic/bypass/rsvp_bas_frr_branch.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/bypass/rsvp_cor_frr_p2mp.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_send.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_maintain.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1129, "rsvp_bas_frr"};

// The binding

bool RSVP_IsBoundTo(const RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S &bypassKey)
{
    return RSVP_IsBound(psb) && RSVP_Compare_Sessions(&psb->frrInfo->bypassKey, &bypassKey) == 0;
}

void RSVP_FreeFrrInfo(RSVP_FRR_INFO_S **frrRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *frr = *frrRef;
    if (!frr)
        return;
    AVL3_Unlink(&frr->protIfNode);
    AVL3_Unlink(&frr->boundNode);
    AVL3_Unlink(&frr->holderNode);
    RSVP_Free(&frr->route, local);
    RSVP_Free(&frr->trace, local);
    RSVP_Free(frrRef, local);
}

uint32_t RSVP_CreateAndInitFrrInfo(RSVP_FRR_INFO_S **frrRef, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({frrRef, local}))
        return RSVP_ERR;
    auto *frr = RSVP_New<RSVP_FRR_INFO_S>(RSVP_MEM_FRR, local);
    if (!frr) {
        RSVP_TRACE(RSVP_DBG_FRR, "Malloc failed while create FRR Info!");
        return RSVP_ERR;
    }
    frr->plrOutIfIndex = RSVP_NONE;
    frr->mpInIfIndex = RSVP_NONE;

    if (RSVP_FRR_INFO_S *old = *frrRef; old && old->psb && old->psb->frrInfo == old)
        RSVP_DropBindingId(old->psb, local);
    else if (old)
        RSVP_ReleaseFrrBindingId(&old->bindingId, local);
    RSVP_FreeFrrInfo(frrRef, local);
    *frrRef = frr;
    return RSVP_OK;
}

uint32_t RSVP_EnsureFrrInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!psb->frrInfo && RSVP_CreateAndInitFrrInfo(&psb->frrInfo, local) != RSVP_OK)
        return RSVP_ERR;
    psb->frrInfo->psb = psb;
    return RSVP_OK;
}

void RSVP_SetProtectType(RSVP_PSB_S *psb, uint32_t type, RSVP_LOCAL_DATA_S *local)
{
    const auto wanted = static_cast<uint8_t>(type);
    if (std::exchange(psb->frrInfo->protectType, wanted) != wanted)
        RSVP_HA_RealBkpUpdateLsp(psb, local);
}

void RSVP_ErasePlrInfo(RSVP_PSB_S *psb, bool isResvKept, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !psb->frrInfo)
        return;
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    if (outBranch)
        RSVP_UpdateOutBranchFrrInfo(psb, RSVP_OUTBRANCH_PSB_REMOVED, local);
    frr->bindSeqHigh = 0;
    frr->bindSeqLow = 0;
    frr->protectType = 0;
    frr->bypassMtu = 0;
    if (std::exchange(psb->RROFlag, 0) != 0) {
        RSVP_SendPathMsg(psb, local);
        if (!isResvKept)
            RSVP_SendS2LResvMsg(psb, local);
    }
    if (outBranch && (outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_BINDED) == 0)
        outBranch->BindingId = 0;

    AVL3_Unlink(&frr->boundNode);
    RSVP_Free(&frr->route, local);
    frr->plrSender = {};
    frr->plrOutIfAddr = 0;
    frr->plrOutIfIndex = RSVP_NONE;
    frr->mergePoint = 0;
    frr->mergePointLabel = 0;
    frr->mergePointKind = 0;
    frr->p2mpMergePoint = 0;
    frr->bypassKey = {};
    frr->bypassFtid = 0;
    frr->bindingId = 0;
    frr->isXcPending = false;
}

// The PLR's end of the bypass

static uint32_t SetField(RSVP_PSB_S *psb, uint32_t RSVP_FRR_INFO_S::*field, const uint32_t *value,
                         const RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, value, local}))
        return RSVP_ERR;
    if (psb->frrInfo)
        psb->frrInfo->*field = *value;
    return RSVP_OK;
}

static uint32_t GetField(const RSVP_PSB_S *psb, uint32_t RSVP_FRR_INFO_S::*field, uint32_t *value,
                         const RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, value, local}))
        return RSVP_ERR;
    *value = psb->frrInfo ? psb->frrInfo->*field : 0;
    return RSVP_OK;
}

uint32_t RSVP_SetPlrSenderTemplateAddr(RSVP_PSB_S *psb, const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, address, local}))
        return RSVP_ERR;
    if (psb->frrInfo)
        psb->frrInfo->plrSender.sender = *address;
    return RSVP_OK;
}

uint32_t RSVP_SetPlrOutIfAddr(RSVP_PSB_S *psb, const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    return SetField(psb, &RSVP_FRR_INFO_S::plrOutIfAddr, address, local);
}

uint32_t RSVP_SetPlrNextHopAddr(RSVP_PSB_S *psb, const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    return SetField(psb, &RSVP_FRR_INFO_S::plrNextHopAddr, address, local);
}

uint32_t RSVP_SetPlrOutIfIndex(RSVP_PSB_S *psb, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    return SetField(psb, &RSVP_FRR_INFO_S::plrOutIfIndex, &ifIndex, local);
}

uint32_t RSVP_GetPlrOutIfAddr(const RSVP_PSB_S *psb, uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    return GetField(psb, &RSVP_FRR_INFO_S::plrOutIfAddr, address, local);
}

uint32_t RSVP_GetPlrNextHopAddr(const RSVP_PSB_S *psb, uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    return GetField(psb, &RSVP_FRR_INFO_S::plrNextHopAddr, address, local);
}

// The binding under way

void RSVP_DeleteUpdateFrrInfo(RSVP_TEMP_BIND_INFO_S *bind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bind, local}) || !bind->update)
        return;
    RSVP_ReleaseFrrBindingId(&bind->update->bindingId, local);
    RSVP_FreeFrrInfo(&bind->update, local);
}

void RSVP_FreeTempBindInfo(RSVP_TEMP_BIND_INFO_S **bindRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TEMP_BIND_INFO_S *bind = std::exchange(*bindRef, nullptr);
    RSVP_StopTimer(&bind->recallTimer, local);
    RSVP_ClearBypassInfo(&bind->main, local);
    for (RSVP_BYPASS_INFO_S &slot : bind->upgrade)
        RSVP_ClearBypassInfo(&slot, local);
    RSVP_DeleteUpdateFrrInfo(bind, local);
    RSVP_Free(&bind->checkResult, local);
    RSVP_Free(&bind->reorderedRoute, local);
    RSVP_Free(&bind, local);
}

uint32_t RSVP_CreateAndInitTempBindInfo(RSVP_TEMP_BIND_INFO_S **bindRef, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bindRef, local}))
        return RSVP_ERR;
    if (*bindRef) {
        RSVP_ASSERT("a second binding under way for one PSB");
        RSVP_FreeTempBindInfo(bindRef, local);
    }
    *bindRef = RSVP_New<RSVP_TEMP_BIND_INFO_S>(RSVP_MEM_FRR, local);
    if (*bindRef)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "Malloc bypass info failed!");
    return RSVP_NO_MEMORY;
}

void RSVP_DeleteTempBindInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !psb->tempBind)
        return;
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_ATTEMPT_DELETED, 0, local);
    RSVP_FreeTempBindInfo(&psb->tempBind, local);
}

bool RSVP_HasOpenRequest(const RSVP_TEMP_BIND_INFO_S *bind)
{
    auto isOpen = [](const RSVP_BYPASS_INFO_S &slot) { return slot.bindingId != 0 || slot.state == RSVP_SLOT_WAITING; };
    return bind->main.bindingId != 0 || std::any_of(std::begin(bind->upgrade), std::end(bind->upgrade), isOpen);
}

// Slots

RSVP_BYPASS_INFO_S *RSVP_GetBypassInfoByBindingId(RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return nullptr;
    if (bindingId == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "Binding ID is ZERO.");
        return nullptr;
    }
    if (!psb->tempBind) {
        RSVP_TRACE(RSVP_DBG_FRR, "Binding info is NULL.");
        return nullptr;
    }
    if (psb->tempBind->main.bindingId == bindingId)
        return &psb->tempBind->main;
    for (RSVP_BYPASS_INFO_S &slot : psb->tempBind->upgrade)
        if (slot.bindingId == bindingId)
            return &slot;
    return nullptr;
}

RSVP_BYPASS_INFO_S *RSVP_GetAutoBypassInfoBySessionKey(RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S *bypassKey,
                                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, bypassKey, local}) || !psb->tempBind || bypassKey->tunnelId == 0)
        return nullptr;
    for (RSVP_BYPASS_INFO_S &slot : psb->tempBind->upgrade)
        if (RSVP_Compare_Sessions(&slot.bypassKey, bypassKey) == 0)
            return &slot;
    return nullptr;
}

void RSVP_LinkSlot(RSVP_BYPASS_INFO_S *slot, const RSVP_PSB_S *psb, RSVP_BYPASS_PROT_IF_INFO_S *node)
{
    if (slot->waitsAt)
        return;
    slot->leafKey = psb->leafKey;
    slot->waitsAt = node;
    RSVP_ListPushBack(node->slotList, slot);
}

void RSVP_UnlinkSlot(RSVP_BYPASS_INFO_S *slot)
{
    if (RSVP_BYPASS_PROT_IF_INFO_S *node = std::exchange(slot->waitsAt, nullptr))
        RSVP_ListRemove(node->slotList, slot);
}

void RSVP_ClearBypassInfo(RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({slot, local}))
        return;
    uint32_t bindingId = slot->bindingId;
    RSVP_UnlinkSlot(slot);
    *slot = {.leafKey = slot->leafKey, .state = RSVP_SLOT_CLEARED};
    RSVP_ReleaseFrrBindingId(&bindingId, local);
}

// Binding identifiers

uint32_t RSVP_GetIndex(uint32_t *bindingId, uint32_t idType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bindingId, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Get frr bind id!");
    const uint32_t answer = GRESM_AllocOneResID(local->frame.bindIdPool, bindingId);
    if (answer == GRESM_ALLOCATED)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "Get gresm frr bind id failed!(retCode = %d)", answer);
    RSVP_EventLogAllocIdErr(RSVP_EVENTLOG_ID_POOL, idType, answer, local);
    return RSVP_ERR;
}

uint32_t RSVP_SpecifyOneIndex(uint32_t id, IdPool *pool, const char *kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({kind, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Specify frr bind id(BindId = 0x%x).", id);
    if (id == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "No need to specify zero frr bind id.");
        return RSVP_OK;
    }
    const uint32_t answer = GRESM_SpecifyAllocOneResID(pool, id);
    if (answer == GRESM_RESERVED)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "Specify gresm frr bind id failed!(retCode = %d)", answer);
    RSVP_SendIdPoolEventLog(kind, answer, local);
    return RSVP_ERR;
}

void RSVP_ReleaseFrrBindingId(uint32_t *bindingId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bindingId, local}) || *bindingId == 0)
        return;
    const uint32_t id = std::exchange(*bindingId, 0); // first: the channel looks at the slots when it drops a request
    RSVP_ReliableSendTemUnBindEvent(id, local);
    GRESM_FreeOneResID(local->frame.bindIdPool, id);
}

void RSVP_DropBindingId(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *sharer = nullptr;
    if (psb->frrInfo->bindingId != 0 && psb->outBranch)
        RSVP_GetOtherNeedFrrUpgradePsb(psb, &sharer, local);
    if (sharer)
        psb->frrInfo->bindingId = 0;
    else
        RSVP_ReleaseFrrBindingId(&psb->frrInfo->bindingId, local);
}
