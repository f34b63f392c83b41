// The records that join bypass tunnels and protected interfaces. What the tunnel manager's reports do with them stands
// in core/bypass/rsvp_cor_frr_bypass; the records of the LSPs in them belong to their PSBs (rsvp_bas_frr).
#include "basic/bypass/rsvp_bas_bypass.h"

#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_job.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1001, "rsvp_bas_bypass"};

// Bypass tunnels

uint32_t RSVP_InitBypassTunnel(const RSVP_SESSION_KEY_S *key, RSVP_BYPASS_TUNNEL_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, out, local}))
        return RSVP_ERR;
    auto *bypass = RSVP_New<RSVP_BYPASS_TUNNEL_S>(RSVP_MEM_FRR, local);
    if (!bypass) {
        RSVP_TRACE(RSVP_DBG_FRR, "Failed to allocate memory.");
        return RSVP_ERR;
    }
    RSVP_TREE_INIT(bypass->protIfTree, RSVP_CompareUint32, ifIndex, treeNode);
    bypass->key = *key;
    bypass->state = RSVP_BYPASS_CREATED;
    bypass->temSmoothVer = local->smooth.temPassive.version;
    bypass->backupVer = local->backup.BatchUpdateVer;
    if (RSVP_TreeInsert(local->bypass.bypassTree, bypass)) {
        RSVP_TRACE(RSVP_DBG_FRR, "Add Bypass Tunnl(dest addr:0x%x, tunnel id:%d) to Global BypassTunnl Tree failed!",
                   key->destination, key->tunnelId);
        RSVP_Free(&bypass, local);
        return RSVP_ERR;
    }
    *out = bypass;
    return RSVP_OK;
}

// The node of a bypass for one interface

uint32_t RSVP_CreateBypassProtIf(uint32_t ifIndex, RSVP_BYPASS_PROT_IF_INFO_S **out, RSVP_BYPASS_TUNNEL_S *bypass,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, bypass, local}))
        return RSVP_ERR;
    auto *node = RSVP_New<RSVP_BYPASS_PROT_IF_INFO_S>(RSVP_MEM_FRR, local);
    if (!node) {
        RSVP_TRACE(RSVP_DBG_FRR, "MemAlloc Failed.");
        return RSVP_NO_MEMORY;
    }
    node->ifIndex = ifIndex;
    RSVP_TREE_INIT(node->boundTree, RSVP_CompareS2LLeafKey, leafKey, boundNode);
    RSVP_LIST_INIT(node->slotList, slotNode);
    if (RSVP_TreeInsert(bypass->protIfTree, node)) {
        RSVP_TRACE(RSVP_DBG_FRR, "Insert Bypass_Prot_If(Ifindex:%d) into Bypass Tunnel Failed.", ifIndex);
        RSVP_Free(&node, local);
        return RSVP_ERR;
    }
    *out = node;
    RSVP_HA_RealBkpUpdateBypassTunnl(bypass, local); // before the LSPs that are bound through it
    return RSVP_OK;
}

void RSVP_DeleteBypassProtIf(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_BYPASS_PROT_IF_INFO_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, node, local}))
        return;
    while (RSVP_FRR_INFO_S *frr = RSVP_TreeFirst(node->boundTree))
        RSVP_TreeRemove(node->boundTree, frr);
    while (RSVP_BYPASS_INFO_S *slot = RSVP_ListFirst(node->slotList)) {
        RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&slot->leafKey, local);
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_SLOT_NODE_DELETED, bypass->key.tunnelId, local);
        RSVP_ClearBypassInfo(slot, local);
        if (psb && RSVP_IsMaster(local))
            RSVP_RetryBindingLater(psb, local);
    }
    RSVP_TreeRemove(bypass->protIfTree, node);
    if (RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(node->ifIndex, local); protIf && RSVP_IsMaster(local))
        RSVP_StartBypassChgJob(protIf, local);
    RSVP_Free(&node, local);
    RSVP_HA_RealBkpUpdateBypassTunnl(bypass, local);
}

uint32_t RSVP_AddNewProtIfToBypass(uint32_t ifIndex, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return RSVP_ERR;
    RSVP_PROT_IF_INFO_S *protIf = nullptr;
    if (RSVP_CreateProtIfInfo(ifIndex, &protIf, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Create Protected IfInfo(IfIndex:%d) Failed.", ifIndex);
        return RSVP_ERR;
    }
    if (RSVP_AddBypassToProtIf(bypass, protIf, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Add Bypass Tunnl(dest addr:0x%x,tunnel id:%d) to Bypass List Failed.",
                   bypass->key.destination, bypass->key.tunnelId);
        RSVP_DeleteProtIfIfUnused(protIf, local);
        return RSVP_ERR;
    }
    RSVP_BYPASS_PROT_IF_INFO_S *node = nullptr;
    if (uint32_t ret = RSVP_CreateBypassProtIf(ifIndex, &node, bypass, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Create Bypass protect if info(Ifindex:%d) Failed.", ifIndex);
        RSVP_CountUp(local->bypass.count.bypassIfFail);
        if (ret == RSVP_NO_MEMORY) // only its nodes tell a bypass which lists it has to leave
            RSVP_DeleteBypassNodeFromProtIf(bypass, ifIndex, local);
        return RSVP_ERR;
    }
    if (RSVP_IsMaster(local))
        RSVP_StartBypassChgJob(protIf, local);
    return RSVP_OK;
}

void RSVP_SetAllBypListUnbind(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    for (RSVP_BYPASS_PROT_IF_INFO_S &node : bypass->protIfTree)
        RSVP_MarkBypassProtIf(&node,
                              node.state == RSVP_BYPASS_IF_DELETE ? RSVP_BYPASS_IF_DELETE : RSVP_BYPASS_IF_UNBIND);
}

void RSVP_RemovePsbFromBypProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !psb->frrInfo || !AVL3_IsLinked(&psb->frrInfo->boundNode))
        return;
    AVL3_Unlink(&psb->frrInfo->boundNode);
    if (!RSVP_IsPlrInUse(psb) && RSVP_IsMaster(local))
        return;

    // The node had only been kept for the LSPs in use, or until the standby heard that they are unbound. A bypass that
    // is down, or has yet to be confirmed by the tunnel manager, is left to the job that removes it.
    RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(psb->frrInfo->bypassKey, local);
    if (!bypass || (bypass->state & RSVP_BYPASS_DOWN) != 0 || bypass->temSmoothVer != local->smooth.temPassive.version)
        return;
    RSVP_BYPASS_PROT_IF_INFO_S *node = RSVP_TreeFind(bypass->protIfTree, psb->OutIfIndex);
    if (!node || node->state != RSVP_BYPASS_IF_DELETE || !RSVP_TreeIsEmpty(node->boundTree))
        return;
    RSVP_DeleteBypassNodeFromProtIf(bypass, node->ifIndex, local);
    RSVP_DeleteBypassProtIf(bypass, node, local);
}

// Protected interfaces

void RSVP_GetProtIfInfo(uint32_t ifIndex, RSVP_PROT_IF_INFO_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({out, local}))
        *out = RSVP_FindProtIf(ifIndex, local);
}

uint32_t RSVP_CreateProtIfInfo(uint32_t ifIndex, RSVP_PROT_IF_INFO_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, local}))
        return RSVP_ERR;
    *out = RSVP_FindProtIf(ifIndex, local);
    if (*out)
        return RSVP_OK;

    auto *protIf = RSVP_New<RSVP_PROT_IF_INFO_S>(RSVP_MEM_FRR, local);
    if (!protIf) {
        RSVP_TRACE(RSVP_DBG_FRR, "Memory Alloc Failed.");
        return RSVP_NO_MEMORY;
    }
    protIf->ifIndex = ifIndex;
    RSVP_TREE_INIT(protIf->psbTree, RSVP_CompareS2LLeafKey, leafKey, protIfNode);
    RSVP_LIST_INIT(protIf->bypassList, listNode);
    if (const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local))
        protIf->autoType = ifEntry->autoFrrType;
    RSVP_TreeInsert(local->bypass.protIfTree, protIf);
    *out = protIf;
    return RSVP_OK;
}

static void DeleteListEntry(RSVP_PROT_IF_INFO_S *protIf, RSVP_PROT_IF_BYPASS_S *entry, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ListRemove(protIf->bypassList, entry);
    RSVP_Free(&entry, local);
}

void RSVP_DeleteProtIfInfo(RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({protIf, local}))
        return;
    for (RSVP_PROT_IF_BYPASS_S &entry : protIf->bypassList)
        DeleteListEntry(protIf, &entry, local);
    while (RSVP_FRR_INFO_S *frr = RSVP_TreeFirst(protIf->psbTree))
        RSVP_TreeRemove(protIf->psbTree, frr);
    AVL3_Unlink(&protIf->findBypassNode);
    AVL3_Unlink(&protIf->deleteAutoNode);
    AVL3_Unlink(&protIf->treeNode);
    RSVP_Free(&protIf, local);
}

void RSVP_DeleteProtIfIfUnused(RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_TreeIsEmpty(protIf->psbTree) && RSVP_ListSize(protIf->bypassList) == 0 && !RSVP_IsAutoFrrOn(protIf, local))
        RSVP_DeleteProtIfInfo(protIf, local);
}

void RSVP_DestroyProtIfTree(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    while (RSVP_PROT_IF_INFO_S *protIf = RSVP_TreeFirst(local->bypass.protIfTree))
        RSVP_DeleteProtIfInfo(protIf, local);
}

uint32_t RSVP_AddPsbToProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    if (RSVP_IsEgress(psb) || AVL3_IsLinked(&frr->protIfNode))
        return RSVP_OK;
    RSVP_PROT_IF_INFO_S *protIf = nullptr;
    if (uint32_t ret = RSVP_CreateProtIfInfo(psb->OutIfIndex, &protIf, local); ret != RSVP_OK)
        return ret;
    frr->leafKey = psb->leafKey;
    RSVP_TreeInsert(protIf->psbTree, frr);
    return RSVP_OK;
}

void RSVP_RemovePsbFromProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!AVL3_IsLinked(&psb->frrInfo->protIfNode))
        return;
    AVL3_Unlink(&psb->frrInfo->protIfNode);
    if (RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(psb->OutIfIndex, local))
        RSVP_DeleteProtIfIfUnused(protIf, local);
}

// The bypass list of an interface

static RSVP_PROT_IF_BYPASS_S *FindListEntry(const RSVP_PROT_IF_INFO_S *protIf, const RSVP_BYPASS_TUNNEL_S *bypass)
{
    for (RSVP_PROT_IF_BYPASS_S &entry : protIf->bypassList)
        if (RSVP_Compare_Sessions(&entry.bypass->key, &bypass->key) == 0)
            return &entry;
    return nullptr;
}

uint32_t RSVP_CheckBypassAlreadyInList(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PROT_IF_INFO_S *protIf,
                                       RSVP_LOCAL_DATA_S *local)
{
    return !RSVP_AnyNull({bypass, protIf, local}) && FindListEntry(protIf, bypass);
}

uint32_t RSVP_AddBypassToProtIf(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kAutoWithBandwidth = RSVP_BYPASS_AUTO | RSVP_BYPASS_BANDWIDTH;
    if (RSVP_AnyNull({bypass, protIf, local}))
        return RSVP_ERR;
    if (RSVP_CheckBypassAlreadyInList(bypass, protIf, local)) {
        RSVP_TRACE(RSVP_DBG_FRR, "the bypasstunnel node is already in bypasslist.");
        return RSVP_OK;
    }
    auto *entry = RSVP_New<RSVP_PROT_IF_BYPASS_S>(RSVP_MEM_FRR, local);
    if (!entry) {
        RSVP_TRACE(RSVP_DBG_FRR, "MemAlloc Failed.");
        return RSVP_NO_MEMORY;
    }
    entry->bypass = bypass;
    if ((bypass->flags & kAutoWithBandwidth) == kAutoWithBandwidth)
        RSVP_ListPushBack(protIf->bypassList, entry);
    else
        RSVP_ListPushFront(protIf->bypassList, entry);
    return RSVP_OK;
}

void RSVP_DeleteBypassNodeFromProtIf(const RSVP_BYPASS_TUNNEL_S *bypass, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(ifIndex, local);
    if (!protIf) {
        RSVP_TRACE(RSVP_DBG_FRR, "Can not find prot_if_info of index %d.", ifIndex);
        return;
    }
    if (RSVP_PROT_IF_BYPASS_S *entry = FindListEntry(protIf, bypass))
        DeleteListEntry(protIf, entry, local);
    RSVP_DeleteProtIfIfUnused(protIf, local);
}

void RSVP_RemoveBypassFromProtIfList(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    for (RSVP_BYPASS_PROT_IF_INFO_S &node : bypass->protIfTree) {
        RSVP_MarkBypassProtIf(&node, RSVP_BYPASS_IF_DELETE);
        RSVP_DeleteBypassNodeFromProtIf(bypass, node.ifIndex, local);
    }
}
