#include "core/backup/rsvp_cor_ha_apply_psb.h"

#include <utility>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_psb.h"
#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifslot.h"
#include "basic/interface/rsvp_bas_offif.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_count.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_temib.h"
#include "core/backup/rsvp_cor_ha_apply_branch.h"
#include "core/backup/rsvp_cor_ha_apply_lsp.h"
#include "core/bypass/rsvp_cor_frr_p2mp.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"
#include "platform/ids.h"

static constexpr RSVP_SOURCE_S kSource{1220, "rsvp_cor_ha_apply_psb"};

uint32_t RSVP_HA_GetS2LLspKey4UpdatePsb(const RSVP_SESSION_KEY_S &session, const RSVP_HA_PSB_INFO_S &info,
                                        RSVP_S2L_LEAF_KEY_S *key)
{
    const bool isP2mp = session.cType == RSVP_SESSION_P2MP;
    const uint32_t sender = info.psb->leafKey.sender;
    *key = {.cType = session.cType,
            .flags = session.flags,
            .tunnelId = session.tunnelId,
            .lspId = info.lsp.lspId,
            .destination = session.destination,
            .sender = sender != 0 ? sender : info.lsp.senderAddr,
            .tunnelExtId = session.tunnelExtId,
            .subLsp = {.leafDest = session.destination}};
    if (isP2mp)
        key->subLsp = info.psb->leafKey.subLsp;
    return isP2mp && !info.hasSubLspKey ? RSVP_ERR : RSVP_OK;
}

// What follows from the rest

void RSVP_HA_Update_Psb_LspInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsSentByPlr(psb->leafKey.tunnelExtId, psb->leafKey.sender))
        psb->isOverBypass = RSVP_CREATED_BY_PLR;
    psb->hasRecvEro = 1;
    psb->resvSendTtl = 255;
    if (!RSVP_IsGmpls(psb))
        return;
    if (const RSVP_IFENTRY_S *teLink = RSVP_FindIfEntry(psb->OutIfIndex, local))
        psb->gmplsOutIfId = teLink->MainIpAddr;
}

// An LSP on its detour may have lost the interface on which it came. The offline record counts it until that is back.
static void EnsureInIfCounts(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OFFLINE_IF_S *offLine = nullptr;
    if (!RSVP_FindIfEntry(psb->InIfIndex, local))
        RSVP_CreateOrUpdateOffLineIf(psb->InIfIndex, psb->InIfAddr, &offLine, local);
}

void RSVP_HA_FillStableInfoInPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_Update_Psb_LspInfo(psb, local);
    EnsureInIfCounts(psb, local);
    RSVP_CountPsb(psb, local);
    if ((psb->PsbReserveState & RSVP_PSB_LABEL) != 0) // not where only detours pass
        RSVP_CountUpPsb(psb, local);
    RSVP_ProcLspThresAlarm(local);
    RSVP_ProcLspTotalAlarm(local);
}

void RSVP_HA_FillLspAttributesInfoInPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (psb->resvLspAttr && (psb->resvLspAttr->attrFlags & RSVP_ATTR_FLAG_ENTROPY_LABEL) == 0)
        RSVP_FreeLspAttr(&psb->resvLspAttr, local);
}

uint32_t RSVP_HA_FillOptionalInfoInPsb(RSVP_PSB_S *psb, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    const bool isNeeded = (psb->PsbReserveState & RSVP_PSB_LABEL) != 0; // where only detours pass, they have their own
    if (!psb->sessionAttr && isNeeded)
        psb->sessionAttr = RSVP_CreateSessionAttr(0, local);
    if (!psb->sessionAttr && isNeeded)
        return RSVP_NO_MEMORY;
    RSVP_HA_FillLspAttributesInfoInPsb(psb, local);
    return psb->frrInfo ? RSVP_HA_UpdatePsbFrrInfo(psb, info, local) : RSVP_OK;
}

// Protection

void RSVP_HA_UpdateAddPsbToNewByp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S &key = psb->frrInfo->bypassKey;
    if (key.destination == 0)
        return;
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(key, local);
    if (!bypass) {
        RSVP_TRACE(RSVP_DBG_FRR, "No proper Bypass Tunnel CB(dest:0x%x, tunnel id:%d, Src:0x%x) exists\r\n",
                   key.destination, key.tunnelId, key.tunnelExtId);
        return;
    }
    RSVP_BYPASS_PROT_IF_INFO_S *protIf = RSVP_TreeFind(bypass->protIfTree, psb->OutIfIndex);
    if (!protIf)
        return;
    RSVP_AddPsbToByProtIf(psb, protIf, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Insert Psb onto New Bypass_Prot_If!\r\n");
}

void RSVP_HA_DropBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->frrInfo}))
        return;
    AVL3_Unlink(&psb->frrInfo->holderNode);
    RSVP_DropBindingId(psb, local);
    psb->RROFlag = 0; // first, or the neighbours would be told
    RSVP_ErasePlrInfo(psb, true, local);
}

static bool HasWholeBinding(const RSVP_PSB_S *psb, uint32_t bindingId)
{
    const RSVP_FRR_INFO_S &binding = *psb->frrInfo;
    const auto *route = binding.route;
    return AVL3_IsLinked(&binding.boundNode) && bindingId != 0 && psb->RROFlag != 0 &&
           binding.mergePointLabel != RSVP_NONE && route && route->count != 0 &&
           route->entries[0].address == binding.mergePoint;
}

// The new master selects a bypass in its place. What is on its bypass has no other way.
static uint32_t DropHalfBinding(RSVP_PSB_S *psb, uint32_t *bindingId, RSVP_LOCAL_DATA_S *local)
{
    const bool hasNone = !RSVP_IsBound(psb) && *bindingId == 0;
    if (HasWholeBinding(psb, *bindingId) || (hasNone && RSVP_IsOneToOneProtected(psb)))
        return RSVP_OK;
    if (RSVP_IsBypassInUse(psb))
        return RSVP_FAIL("LSP is on a bypass tunnel that is not there");
    *bindingId = 0;
    RSVP_HA_DropBinding(psb, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdatePsbFrrInfo(RSVP_PSB_S *psb, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Slave Update PSB FRR Info!\r\n");
    RSVP_HA_UpdateAddPsbToNewByp(psb, local);
    if (const uint32_t ret = DropHalfBinding(psb, &info->bindingId, local); ret != RSVP_OK)
        return ret;
    if (RSVP_IsFacilityProtected(psb)) // a new master would end the protection of any other LSP that wants a bypass
        RSVP_RenewDesiredProtection(psb, local);
    const uint8_t method = RSVP_BackupMethod(psb->lsp);
    const bool isWanted =
        method == RSVP_FRR_FACILITY || (RSVP_DesiresLocalProtection(psb) && method != RSVP_FRR_ONE_TO_ONE);
    if (RSVP_IsEgress(psb) || !isWanted)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "LSP is not protected completely! (senderAddr = 0x%x, DestAddr = 0x%x, TunnelId = %d, LspID = %d)",
               psb->leafKey.sender, psb->leafKey.destination, psb->leafKey.tunnelId, psb->leafKey.lspId);
    return RSVP_AddPsbToProtIf(psb, local);
}

// The PSB

void RSVP_HA_ReserveResvSubGroupId(uint32_t *id, RSVP_LOCAL_DATA_S *local)
{
    if (*id != 0 && GRESM_SpecifyAllocOneResID(local->frame.resvSubGroupPool, *id) != GRESM_RESERVED)
        *id = 0;
}

static uint32_t LinkLeaf(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, const RSVP_HA_PSB_INFO_S &info, uint16_t outSubGroupId,
                         RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_HA_UpdateBranch(lsp, psb, info, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "HA update branch fail.");
        return ret;
    }
    ret = RSVP_AddPsbInLeaf(lsp, psb, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "HA update leaf fail.");
        return ret;
    }
    ret = RSVP_HA_UpdateSubgroup(lsp, psb, outSubGroupId, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "HA update subgroup fail.");
    return ret;
}

uint32_t RSVP_HA_UpdatePsb(RSVP_PSB_S **out, RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, lsp, info, local}) || RSVP_AnyNull({lsp->session, info->psb}))
        return RSVP_ERR;
    *out = nullptr;
    RSVP_S2L_LEAF_KEY_S key;
    if (RSVP_HA_GetS2LLspKey4UpdatePsb(lsp->session->key, *info, &key) != RSVP_OK)
        return RSVP_FAIL("Invalid pointer: pstSubLspKey");
    if (RSVP_GetPsb(lsp, &key.subLsp, local))
        RSVP_HA_DelP2PLsp(&key, local);

    RSVP_PSB_S *psb = info->psb;
    psb->leafKey = key;
    if (const uint32_t ret = RSVP_AddPsbToLspNode(lsp, psb, local); ret != RSVP_OK)
        return ret;
    info->psb = nullptr;
    *out = psb;
    RSVP_HA_ReserveResvSubGroupId(&psb->resvSubGroupId, local);
    const uint16_t outSubGroupId = std::exchange(psb->outSubGroupId, uint16_t{0});
    RSVP_HA_FillStableInfoInPsb(psb, local);
    RSVP_HA_IncPsbCntOnIngress(psb, local);
    RSVP_IncPsbCount4InIfSlot(psb, local);
    RSVP_IncPsbCount4OutIfSlot(psb, local);
    if (const uint32_t ret = RSVP_HA_FillOptionalInfoInPsb(psb, info, local); ret != RSVP_OK)
        return ret;
    if (RSVP_IsP2mp(psb))
        if (const uint32_t ret = LinkLeaf(lsp, psb, *info, outSubGroupId, local); ret != RSVP_OK)
            return ret;
    RSVP_TEMIB_CreateTunnelTable(psb, local);
    psb->agingState = 1;
    psb->backupVer = local->backup.BatchUpdateVer;
    return RSVP_OK;
}

void RSVP_SlaveDeleteSrvPriPsbNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    for (const RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree)
        if (RSVP_NBR_S *nbr = RSVP_GetNbr(&node.nbrKey.localAddr, &node.nbrKey.nbrAddr, local))
            RSVP_DeleteSrvPriPsbNode(psb, nbr, local);
}
