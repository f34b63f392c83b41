// A GMPLS TE link is an interface entry on which RSVP is enabled without any configuration. What its changes mean for
// LSPs is done by RSVP_BkgdProcGmplsIfJob.
#include "core/interface/rsvp_cor_if_gmpls.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/config/rsvp_cor_cfg_db.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/interface/rsvp_cor_if.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1078, "rsvp_cor_if_gmpls"};

// Neighbours across TE links

uint32_t RSVP_CreateTelinkNbr(const RSVP_NBR_KEY_S *key, const RSVP_IFENTRY_S *ifEntry, RSVP_TELINK_NBR_S **out,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, ifEntry, out, local}))
        return RSVP_ERR;
    *out = nullptr;
    auto *nbr = RSVP_New<RSVP_TELINK_NBR_S>(RSVP_MEM_SIGNAL, local);
    if (!nbr)
        return RSVP_NO_MEMORY;
    nbr->teLinkId = key->localAddr;
    nbr->nbrAddr = key->nbrAddr;
    nbr->ifIndex = ifEntry->IfIndex;
    nbr->nodeId = ifEntry->LmpPeerAddr;
    RSVP_TREE_INIT(nbr->upPsbTree, RSVP_CompareUint64, psbSerial, nbrSideNode);
    RSVP_TREE_INIT(nbr->downPsbTree, RSVP_CompareUint64, psbSerial, nbrSideNode);
    if (RSVP_TreeInsert(local->model.telinkNbrTree, nbr)) {
        RSVP_Free(&nbr, local);
        return RSVP_ASSERT("TE link 0x%x has a neighbour already", key->localAddr);
    }
    RSVP_IfmBlackBox(local, "%sProc if add link nbr, inc if ver to %u,ifIdx=%u,NodeId=0x%x,NbrIp=0x%x,LocalIp=0x%x.",
                     local->interface.isVerifying != 0 ? "[VERIFY][IFM]" : "", ifEntry->ifmVer, nbr->ifIndex,
                     nbr->nodeId, nbr->nbrAddr, nbr->teLinkId);
    *out = nbr;
    return RSVP_OK;
}

uint32_t RSVP_IsEmptyTelinkNbr(const RSVP_TELINK_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return 1;
    return !RSVP_IsSlave(local) && RSVP_TreeIsEmpty(nbr->upPsbTree) && RSVP_TreeIsEmpty(nbr->downPsbTree);
}

uint32_t RSVP_DeleteTelinkNbr(RSVP_TELINK_NBR_S **nbrRef, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbrRef, local}) || RSVP_AnyNull({*nbrRef}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATHTEAR, "RSVP: Delete Telink Nbr(NbrAddr=%u)!", (*nbrRef)->nbrAddr);
    RSVP_TreeRemove(local->model.telinkNbrTree, *nbrRef);
    RSVP_Free(nbrRef, local);
    return RSVP_OK;
}

// Identifiers

uint32_t RSVP_DelTeLinkID(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, record, local}))
        return RSVP_ERR;
    RSVP_OweGmplsChange(ifEntry, local);
    RSVP_TELINK_NBR_S *nbr = RSVP_TreeFind(local->model.telinkNbrTree, record->address);
    if (nbr && RSVP_IsEmptyTelinkNbr(nbr, local) == 1)
        RSVP_DeleteTelinkNbr(&nbr, local);
    RSVP_ListRemove(ifEntry->addrList, record);
    RSVP_DeleteAddr(record, local);
    return RSVP_OK;
}

static uint32_t AddTeLinkId(RSVP_IFENTRY_S *ifEntry, uint32_t teLinkId, uint32_t nbrAddr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ADDR_S *record = RSVP_TreeFind(local->interface.teLinkTree, teLinkId);
    if (!record) {
        record = RSVP_NewAddr(teLinkId, 0, ifEntry->IfIndex, local);
        if (!record)
            return RSVP_NO_MEMORY;
        RSVP_TreeInsert(local->interface.teLinkTree, record);
    } else if (RSVP_IFENTRY_S *former = RSVP_FindIfEntry(record->ifIndex, local)) {
        RSVP_ListRemove(former->addrList, record);
    }
    record->ifIndex = ifEntry->IfIndex;
    RSVP_ListPushFront(ifEntry->addrList, record);

    const RSVP_NBR_KEY_S key{teLinkId, nbrAddr};
    RSVP_TELINK_NBR_S *nbr = RSVP_TreeFind(local->model.telinkNbrTree, teLinkId);
    if (!nbr && RSVP_CreateTelinkNbr(&key, ifEntry, &nbr, local) != RSVP_OK)
        RSVP_ASSERT("no neighbour for TE link 0x%x", teLinkId);
    return RSVP_OK;
}

uint32_t RSVP_ProcTeLinkID(RSVP_IFENTRY_S *ifEntry, uint32_t teLinkId, uint32_t nbrAddr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    for (RSVP_ADDR_S &record : ifEntry->addrList) {
        // An interface with RSVP configured on it has its IPv4 addresses in the same list.
        const uint32_t id = record.address;
        if (id == teLinkId || RSVP_TreeFind(local->interface.teLinkTree, id) != &record)
            continue;
        if (RSVP_DelTeLinkID(ifEntry, &record, local) != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_ERROR, "Del Ip Addr failed ! IpAddr = 0x%x.", id);
    }
    if (uint32_t ret = teLinkId != 0 ? AddTeLinkId(ifEntry, teLinkId, nbrAddr, local) : RSVP_OK)
        return ret;
    ifEntry->MainIpAddr = teLinkId;
    ifEntry->infoMask |= RSVP_IF_INFO_ADDR;
    return RSVP_OK;
}

// LMP peers

bool RSVP_IsLmpPeer(uint32_t peerAddr, const RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        if (ifEntry.LmpPeerAddr == peerAddr)
            return true;
    return false;
}

// The neighbour stays while another TE link, a Hello session of some instance or the configuration needs it.
static void ReleaseLmpPeer(uint32_t peerAddr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NODEID_NBR_S *nbr = RSVP_TreeFind(local->hello.nodeIdNbrTree, peerAddr);
    if (!nbr) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "[RSVP]: Failed to get lmp peer based neighbour (address = 0x%x) while trying to delete it.",
                   peerAddr);
        return;
    }
    if (RSVP_IsLmpPeer(peerAddr, local))
        return;
    nbr->isLmpPeer = 0;
    RSVP_DeleteNodeIdNbrIfUnused(nbr, local);
}

static void HoldLmpPeer(const RSVP_IFENTRY_S *ifEntry, uint32_t peerAddr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NODEID_NBR_S *peer = nullptr;
    const uint32_t ret = RSVP_GetOrCreateNodeIdNbr(&peerAddr, &peer, local);
    if (ret != RSVP_OK && ret != RSVP_EXISTS) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP]: Failed to create lmp peer based neighbour (address = 0x%x, errcode = %u).",
                   peerAddr, ret);
        return;
    }
    peer->isLmpPeer = 1;
    peer->cfgVer = local->peers.CfgSmoothVer;
    const uint32_t noLocalAddr = 0;
    if (RSVP_NBR_S *nbr = RSVP_GetNbr(&noLocalAddr, &peerAddr, local))
        nbr->lmpPeerAddr = peerAddr;
    RSVP_IfmItemBlackBox(local, "Proc if add link nbr, if ver=%u,ifIdx=%u,lmp peer addr = 0x%x.", ifEntry->ifmVer,
                         ifEntry->IfIndex, peerAddr);
}

void RSVP_SetLmpPeer(RSVP_IFENTRY_S *ifEntry, uint32_t peerAddr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}) || ifEntry->LmpPeerAddr == peerAddr)
        return;
    const uint32_t oldPeerAddr = ifEntry->LmpPeerAddr;
    ifEntry->LmpPeerAddr = peerAddr;
    if (oldPeerAddr != 0)
        ReleaseLmpPeer(oldPeerAddr, local);
    if (peerAddr != 0)
        HoldLmpPeer(ifEntry, peerAddr, local);
}

uint32_t RSVP_ProcLmpPeer(RSVP_IFENTRY_S *ifEntry, uint32_t peerAddr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    if (ifEntry->LmpPeerAddr == peerAddr)
        return RSVP_OK;
    RSVP_SetLmpPeer(ifEntry, peerAddr, local);
    return RSVP_CreateGmplsIfJob(ifEntry, RSVP_JOB_GMPLS_IF_DOWN, local);
}

uint32_t RSVP_GetLmpPeerAddrByNameId(uint32_t nameId, uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({address, local}))
        return RSVP_ERR;
    const RSVP_DB_ROW_S row = RSVP_ReadDbRow(RSVP_DB_LMP_PEER, nameId);
    switch (row.outcome) {
    case RSVP_DB_NO_DATABASE:
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed to get DB while trying to restore config(ErrCode = %u).", row.code);
        break;
    case RSVP_DB_NO_SELECT:
        RSVP_TRACE(RSVP_DBG_EVENT, "CMF_DBBeginSelect Failed! RetCode = %d.", row.code);
        break;
    case RSVP_DB_NO_ROW:
        RSVP_TRACE(RSVP_DBG_EVENT, "Failed to Fetch Record.");
        break;
    case RSVP_DB_NO_FETCH:
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to fetch record(ErrCode = %u).", row.code);
        break;
    case RSVP_DB_FOUND:
        *address = row.value;
        break;
    }
    return row.code;
}

// Links

static void MarkAsTeLink(RSVP_IFENTRY_S *ifEntry, const RSVP_LOCAL_DATA_S *local)
{
    ifEntry->rsvpEnable = 1;
    ifEntry->isGmplsTeLink = 1;
    ifEntry->ownerPid = local->RsvpPid;
}

RSVP_IFENTRY_S *RSVP_ProcCreateGmplsTeLink(uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({item, local}))
        return nullptr;
    if (item->length == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Len=0, no need create Te-Link IfEntry (IfIndex = 0x%x).", ifIndex);
        return nullptr;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Create Te-Link IfEntry (IfIndex = 0x%x).", ifIndex);
    RSVP_IFENTRY_S *ifEntry = nullptr;
    const uint32_t ret = RSVP_CreateIfEntry(ifIndex, &ifEntry, local);
    if (ret != RSVP_OK && ret != RSVP_EXISTS) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to create Te-Link IfEntry (IfIndex = 0x%x).", ifIndex);
        return nullptr;
    }
    ifEntry->ucIfPhyType = RSVP_IF_TE_LINK;
    MarkAsTeLink(ifEntry, local);
    return ifEntry;
}

uint32_t RSVP_DelTeLink(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        return RSVP_ERR;
    ifEntry->isGmplsTeLink = 0;
    ifEntry->rsvpEnable = 0;
    ifEntry->teLinkEnable = 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "Delete Telink, IfIndex = 0x%x", ifIndex);
    RSVP_UndoConfigKeychainOnIf(ifIndex, local);
    RSVP_SetLmpPeer(ifEntry, 0, local);

    if (!RSVP_IsMaster(local)) {
        ifEntry->sockBindState = RSVP_BINDSOCK_UNBOUND;
        RSVP_ChangeIfTasks(ifEntry, RSVP_IF_TASK_GMPLS_CHANGE, 0, local);
        return RSVP_OK;
    }
    if ((ifEntry->IfFlag & RSVP_IF_TASK_DISABLE) == 0) {
        RSVP_ChangeIfTasks(ifEntry, RSVP_IF_TASK_GMPLS_CHANGE, 0, local);
        if (uint32_t ret = RSVP_ReplaceGmplsIfJob(ifEntry, RSVP_JOB_GMPLS_IF_DELETE, local))
            return RSVP_FAIL("can not create undo job for if-index: %u(ErrCode = %u).", ifIndex, ret);
    }
    RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
    return RSVP_OK;
}

// Items

// One of the three facts is no longer known. The link goes with the last of them.
static uint32_t ForgetFact(RSVP_IFENTRY_S *ifEntry, uint8_t fact, const char *name, RSVP_LOCAL_DATA_S *local)
{
    ifEntry->TeLinkFlag &= static_cast<uint8_t>(~fact);
    RSVP_TRACE(RSVP_DBG_EVENT, "Do not have infomation about Te-Link %s, TeLinkFlag: %x.", name, ifEntry->TeLinkFlag);
    if (fact == RSVP_TE_LINK_PEER_KNOWN)
        RSVP_ProcLmpPeer(ifEntry, 0, local);
    if (fact == RSVP_TE_LINK_ID_KNOWN)
        RSVP_ProcTeLinkID(ifEntry, 0, 0, local);
    if (ifEntry->TeLinkFlag == 0)
        return RSVP_DelTeLink(ifEntry->IfIndex, local);
    return fact == RSVP_TE_LINK_STATE_KNOWN ? RSVP_ERR : RSVP_OK;
}

static uint32_t ApplyState(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    const std::optional<uint32_t> state = RSVP_IfmWord(item);
    if (item->length == 0)
        return ForgetFact(ifEntry, RSVP_TE_LINK_STATE_KNOWN, "State", local);
    if (!state || *state > 1) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Unknown lmp state(%d) for interface(idx=0x%x)", state.value_or(0),
                   ifEntry->IfIndex);
        return RSVP_ERR;
    }
    ifEntry->TeLinkFlag |= RSVP_TE_LINK_STATE_KNOWN;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Te-Link state(%d) for interface(idx=0x%x)", *state, ifEntry->IfIndex);
    MarkAsTeLink(ifEntry, local);
    return RSVP_ProcIfPhyState(ifEntry, static_cast<uint8_t>(*state), local);
}

static uint32_t ApplyPeer(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    const std::optional<uint32_t> peerAddr = RSVP_IfmWord(item, 1);
    if (item->length == 0)
        return ForgetFact(ifEntry, RSVP_TE_LINK_PEER_KNOWN, "peer", local);
    if (!peerAddr)
        return RSVP_ERR;
    ifEntry->TeLinkFlag |= RSVP_TE_LINK_PEER_KNOWN;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Te-Link peer change(0x%x->0x%x) for interface(idx=0x%x)", ifEntry->LmpPeerAddr,
               *peerAddr, ifEntry->IfIndex);
    RSVP_ProcLmpPeer(ifEntry, *peerAddr, local);
    return RSVP_OK;
}

static uint32_t ApplyId(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    const std::optional<uint32_t> teLinkId = RSVP_IfmWord(item, 0);
    const std::optional<uint32_t> nbrAddr = RSVP_IfmWord(item, 1);
    if (item->length == 0)
        return ForgetFact(ifEntry, RSVP_TE_LINK_ID_KNOWN, "ID", local);
    if (!teLinkId || !nbrAddr)
        return RSVP_ERR;
    ifEntry->TeLinkFlag |= RSVP_TE_LINK_ID_KNOWN;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Te-Link ID change(0x%x->0x%x) for interface(idx=0x%x)", ifEntry->MainIpAddr,
               *teLinkId, ifEntry->IfIndex);
    return RSVP_ProcTeLinkID(ifEntry, *teLinkId, *nbrAddr, local);
}

static uint32_t ApplyControlChannel(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    const std::optional<uint32_t> ccIfIndex = RSVP_IfmWord(item);
    if (!ccIfIndex) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Do not have infomation about CC ifindex");
        ifEntry->ccIfIndex = RSVP_NO_IF;
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc CC if peer change(0x%x->0x%x) for interface(idx=0x%x)", ifEntry->ccIfIndex,
               *ccIfIndex, ifEntry->IfIndex);
    ifEntry->ccIfIndex = *ccIfIndex;
    RSVP_IfmItemBlackBox(local, "Proc if update link nbr, if ver=%u,ifIdx=%u,ccIfIndex=%u.", ifEntry->ifmVer,
                         ifEntry->IfIndex, *ccIfIndex);
    return RSVP_OK;
}

static uint32_t ApplyItem(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    switch (item->type) {
    case IFM_INFO_TE_LINK_STATE:
        return ApplyState(ifEntry, item, local);
    case IFM_INFO_TE_LINK_PEER:
        return ApplyPeer(ifEntry, item, local);
    case IFM_INFO_TE_LINK_ID:
        return ApplyId(ifEntry, item, local);
    case IFM_INFO_TE_CONTROL_IF:
        return ApplyControlChannel(ifEntry, item, local);
    default:
        RSVP_CountUnknownIfmItem(item, local);
        return RSVP_OK;
    }
}

uint32_t RSVP_UpdateGmplsTeLink(uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({item, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc gmpls te link update(IfIndex = 0x%x, Type=%d, Len=%d).", ifIndex, item->type,
               item->length);
    if (ifIndex == RSVP_NO_IF) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Null msg do not process.");
        return RSVP_OK;
    }
    // The configuration may have made the entry first; it does not know the physical type.
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry || ifEntry->ucIfPhyType != RSVP_IF_TE_LINK)
        ifEntry = RSVP_ProcCreateGmplsTeLink(ifIndex, item, local);
    if (!ifEntry)
        return RSVP_ERR;
    ifEntry->ifmVer = local->interface.ifmVersion;
    return RSVP_FinishIfUpdate(ifEntry, ApplyItem(ifEntry, item, local), local);
}
