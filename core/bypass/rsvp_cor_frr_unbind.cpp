// An LSP that runs over its bypass has no other way: unbinding it deletes it, so the jobs leave it on a bypass that is
// still up. Any other LSP loses its backup cross-connect, tells its neighbours, and stays among the LSPs of its
// interface, where the next search for a bypass finds it. The jobs themselves are in rsvp_cor_frr_job and _sweep.
#include "core/bypass/rsvp_cor_frr_unbind.h"

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_branch.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/bypass/rsvp_cor_frr_ack.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_bypass.h"
#include "core/bypass/rsvp_cor_frr_job.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/lsp/rsvp_cor_lsp_frr.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1133, "rsvp_cor_frr_unbind"};

// One PSB

void RSVP_NotifyLscUnbindPsb(bool isLast, RSVP_PSB_S *psb, RSVP_PSB_S *heir, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    if (isLast) {
        RSVP_SendFrrXcRequest(psb, RSVP_LSC_FRR_UNBIND, local);
    } else if (heir && heir->frrInfo && heir->frrInfo->bindingId != heir->outBranch->BindingId) {
        if (!RSVP_GetPsbNbrNodeFromDownStreamNbrPsb(heir, local))
            RSVP_ASSERT("assert-info:f=%u,b=%u,pk=%u-%u-%u:%u,rk=%u-%u-%u:%u.", heir->FastRerouteInUseFlag,
                        heir->frrInfo->bindingId, RSVP_LSP_ID_ARGS(psb->leafKey), RSVP_LSP_ID_ARGS(heir->leafKey));
        RSVP_SendFrrXcRequest(heir, RSVP_LSC_FRR_UPDATE, local);
        heir->outBranch->BindingId = heir->frrInfo->bindingId;
        RSVP_HA_RealBkpUpdateLsp(heir, local);
    }
}

static void LeaveBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RemovePsbFromBypProtIf(psb, local);
    RSVP_DropBindingId(psb, local);
    RSVP_SendBypassBindingEventLog(psb, RSVP_EVENT_BYPASS_UNBOUND, local);
}

static uint32_t DeleteRepairedLsp(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = *psbRef;
    *psbRef = nullptr;
    RSVP_RecordLspLastError(RSVP_LASTERR_FRR_INUSE_UNBIND, psb->InIfIndex, &psb->leafKey, "unbind by psb", local);
    RSVP_EventLogRcdLspLastERR(RSVP_LSP_EVENT_FRR_INUSE_UNBIND, psb->InIfIndex, &psb->leafKey, 0, nullptr, local);
    return RSVP_DeleteLspFor(psb, RSVP_LASTERR_FRR_INUSE_UNBIND, psb->OutIfAddr, local);
}

uint32_t RSVP_UnbindByPsb(RSVP_PSB_S **psbRef, bool isResvKept, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psbRef, local}) || !RSVP_IsInSession(*psbRef) || RSVP_AnyNull({(*psbRef)->frrInfo}))
        return RSVP_ERR;
    RSVP_PSB_S *psb = *psbRef;
    RSVP_FRR_NOTE(RSVP_FRR_EV_UNBIND, 0, "Unbind by psb!(session=0x%x:%d, senderT=0x%x:%d.)", RSVP_FRR_LSP_ARGS(psb));
    RSVP_PSB_S *same = nullptr;
    RSVP_PSB_S *other = nullptr;
    if (psb->outBranch)
        RSVP_GetBindedPsb(psb, &same, &other, local);
    LeaveBypass(psb, local);
    if (RSVP_IsBypassInUse(psb))
        return DeleteRepairedLsp(psbRef, local);

    psb->frrInfo->recallCount = 0;
    RSVP_AddPsbToProtIf(psb, local);
    RSVP_NotifyLscUnbindPsb(!same && !other, psb, same ? same : other, local);
    RSVP_ErasePlrInfo(psb, isResvKept, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}

void RSVP_DeleteFrrInfoForPsbDelete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb) || RSVP_IsEgress(psb))
        return;
    if (!psb->frrInfo) {
        RSVP_TRACE(RSVP_DBG_FRR,
                   "No frr_info, quit when remove frr bind (dest: 0x%x, src: 0x%x, tunnel id:%d, lsp id:%d).",
                   RSVP_LSP_ID_ARGS(psb->leafKey));
        return;
    }
    if (RSVP_IsBound(psb))
        LeaveBypass(psb, local);
    RSVP_DeleteTempBindInfo(psb, local);
    if (!RSVP_FindProtIf(psb->OutIfIndex, local))
        RSVP_TRACE(RSVP_DBG_FRR, "Prot if info is null IfIdx = 0x%x.", psb->OutIfIndex);
    RSVP_RemovePsbFromProtIf(psb, local);
}

void RSVP_ProcUpdateProtTypeWhenFrrInuse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb) || RSVP_AnyNull({psb->frrInfo}))
        return;
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_BypassToFollow(psb, local);
    if (!bypass)
        return;
    if (double left = bypass->frrBandwidth.bandwidth[0]; left < 0 && !RSVP_IsZeroBandwidth(left)) {
        RSVP_SetProtectType(psb, psb->frrInfo->protectType & ~RSVP_PROTECT_BANDWIDTH, local);
        RSVP_TRACE(RSVP_DBG_FRR, "Bypass bandwidth is negative, change to no bw protectiont.\r\n");
    }
}

// The marked nodes of a bypass

static constexpr uint32_t kUnbindSlice = 32;

static void KeepInUse(RSVP_PSB_S *psb, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_NOTE(RSVP_FRR_EV_KEPT_IN_USE, 0, "Bypass Not Down and Plr Inuse, No need to unbind it.");
    RSVP_ProcBypassRroUpdateWhenFrrBind(psb, count, local);
    RSVP_ProcUpdateProtTypeWhenFrrInuse(psb, local);
}

// False when the slice is used up. The node may go with its last LSP, and is therefore found anew for each.
static bool UnbindLsps(RSVP_BYPASS_TUNNEL_S *bypass, uint32_t ifIndex, bool isUp, uint32_t *count,
                       RSVP_LOCAL_DATA_S *local)
{
    for (uint32_t visited = 0; RSVP_BYPASS_PROT_IF_INFO_S *node = RSVP_TreeFind(bypass->protIfTree, ifIndex);
         visited++) {
        if (visited != 0 && (*count >= kUnbindSlice || visited >= RSVP_FRR_MOST_VISITS))
            return false;
        if (!isUp)
            node->unbindResume = {};
        RSVP_FRR_INFO_S *frr = RSVP_TreeFindOrNext(node->boundTree, node->unbindResume);
        if (!frr)
            break;
        RSVP_PSB_S *psb = frr->psb;
        if (!isUp || !RSVP_IsPlrInUse(psb)) {
            RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_UNBIND_BY_JOB, 0, local);
            RSVP_UnbindByPsb(&psb, /*isResvKept=*/false, local);
            ++*count;
            continue;
        }
        KeepInUse(psb, count, local);
        const RSVP_FRR_INFO_S *next = RSVP_TreeNext(node->boundTree, frr);
        if (!next)
            break;
        node->unbindResume = next->leafKey;
    }
    return true;
}

static void ClearWaitingSlot(RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&slot->leafKey, local);
    if (!RSVP_AnyNull({psb}) && psb->frrInfo) {
        psb->frrInfo->bindSeqHigh = 0;
        psb->frrInfo->bindSeqLow = 0;
    }
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_SLOT_UNBOUND, slot->bypassKey.tunnelId, local);
    RSVP_ClearBypassInfo(slot, local);
    if (psb)
        RSVP_RetryBindingLater(psb, local);
}

uint32_t RSVP_UnBindByBypassProtIf(RSVP_BYPASS_PROT_IF_INFO_S *node, uint32_t *count, uint16_t bypassState,
                                   RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, count, bypass, local}))
        return RSVP_ERR;
    const uint32_t ifIndex = node->ifIndex;
    if (!UnbindLsps(bypass, ifIndex, (bypassState & RSVP_BYPASS_UP) != 0, count, local))
        return RSVP_BKGD_CONTINUE;

    node = RSVP_TreeFind(bypass->protIfTree, ifIndex);
    if (node) {
        for (RSVP_BYPASS_INFO_S &slot : node->slotList) {
            ClearWaitingSlot(&slot, local);
            if (++*count >= kUnbindSlice)
                return RSVP_BKGD_CONTINUE;
        }
        node->unbindResume = {};
    }
    if (RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(ifIndex, local))
        RSVP_StartBypassChgJob(protIf, local);
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_RemoveFrrBind(RSVP_BYPASS_TUNNEL_S *bypass, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, count, local}))
        return RSVP_ERR;
    for (RSVP_BYPASS_PROT_IF_INFO_S &node : bypass->protIfTree) {
        if (node.state == RSVP_BYPASS_IF_NORMAL)
            continue;
        if (*count >= kUnbindSlice)
            return RSVP_BKGD_CONTINUE;
        const uint32_t ifIndex = node.ifIndex;
        if (RSVP_UnBindByBypassProtIf(&node, count, bypass->state, bypass, local) != RSVP_BKGD_COMPLETE)
            return RSVP_BKGD_CONTINUE;
        RSVP_UpdateBypassProtIfFlagWhenUnbindFinish(bypass, ifIndex, local);
    }
    return RSVP_BKGD_COMPLETE;
}

// An automatic bypass that is no longer wanted

// True, and noted in the run, for a P2P LSP that is to keep the bypass.
static bool StaysAsP2p(const RSVP_S2L_LEAF_KEY_S &key, RSVP_AUTO_UNBIND_S *run)
{
    if (!run->isOnlyP2mp || key.cType == RSVP_SESSION_P2MP)
        return false;
    run->isAllClear = false;
    run->hasNoP2p = false;
    return true;
}

uint32_t RSVP_UnbindBypassPsbFromProtTree(RSVP_BYPASS_PROT_IF_INFO_S *node, RSVP_AUTO_UNBIND_S *run,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, run, local}))
        return RSVP_ERR;
    RSVP_FRR_INFO_S *next = RSVP_TreeFirst(node->boundTree);
    if (next && StaysAsP2p(next->leafKey, run)) { // they sort first, and every slice would visit them all again
        RSVP_TRACE(RSVP_DBG_FRR, "Not p2mp lsp, No need to unbind it.");
        next = RSVP_TreeFindOrNext(node->boundTree, RSVP_S2L_LEAF_KEY_S{.cType = RSVP_SESSION_P2MP});
    }
    while (next) {
        RSVP_PSB_S *psb = next->psb;
        next = RSVP_TreeNext(node->boundTree, next);
        if (!psb)
            continue;
        if (RSVP_IsPlrInUse(psb)) {
            run->isAllClear = false;
            RSVP_TRACE(RSVP_DBG_FRR, "Bypass Not Down and Plr Inuse, No need to unbind it.");
            continue;
        }
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_UNBIND_AUTO_OFF, 0, local);
        RSVP_UnbindByPsb(&psb, /*isResvKept=*/false, local);
        if (++run->count >= local->bypass.unbindPerRun)
            return RSVP_FRR_STEP_MORE;
    }
    return RSVP_OK;
}

uint32_t RSVP_ClearBypassInfoAfterUnbind(RSVP_BYPASS_TUNNEL_S *bypass, uint32_t ifIndex, RSVP_AUTO_UNBIND_S *run,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, run, local}))
        return RSVP_ERR;
    RSVP_BYPASS_PROT_IF_INFO_S *node = RSVP_TreeFind(bypass->protIfTree, ifIndex);
    if (!node)
        return RSVP_OK;
    for (RSVP_BYPASS_INFO_S &slot : node->slotList) {
        if (StaysAsP2p(slot.leafKey, run))
            continue;
        RSVP_AddFrrTraceInfo(RSVP_GetPsbByLeafKey(&slot.leafKey, local), RSVP_FRR_EV_SLOT_AUTO_OFF,
                             bypass->key.tunnelId, local);
        RSVP_ClearBypassInfo(&slot, local);
        if (++run->count >= local->bypass.unbindPerRun)
            return RSVP_FRR_STEP_MORE;
    }
    return RSVP_OK;
}

uint32_t RSVP_ProcAutoBypassUnbind(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_AUTO_UNBIND_S *run, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, run, local}))
        return RSVP_ERR;
    run->isAllClear = true;
    run->hasNoP2p = true;
    for (RSVP_BYPASS_PROT_IF_INFO_S &node : bypass->protIfTree) {
        const uint32_t ifIndex = node.ifIndex;
        if (RSVP_UnbindBypassPsbFromProtTree(&node, run, local) == RSVP_FRR_STEP_MORE ||
            RSVP_ClearBypassInfoAfterUnbind(bypass, ifIndex, run, local) == RSVP_FRR_STEP_MORE)
            return RSVP_FRR_STEP_MORE;
    }
    return RSVP_FRR_STEP_DONE;
}
