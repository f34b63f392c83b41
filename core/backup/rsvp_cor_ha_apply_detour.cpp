#include "core/backup/rsvp_cor_ha_apply_detour.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_lsp.h"
#include "basic/bfd/rsvp_bas_data_bfd.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_apply_psb.h"
#include "core/detour/rsvp_cor_detour_xc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1196, "rsvp_cor_ha_apply_detour"};

// Cross-connects

static constexpr uint8_t kLastStateBeforeUp = 2; // of the detour that begins here

uint32_t RSVP_HA_UpdateMainXc(const RSVP_HA_MAIN_XC_S &read, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    const uint32_t ret = RSVP_CreateAndInitMainXcInfo(&psb->mainXc, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR,
                   "RSVP_HA:Create MainXc Info Failed(ErrCode = %u)(dest addr:0x%x, src addr:0x%x, tunnel id:%d, lsp "
                   "id:%d).",
                   ret, RSVP_LSP_ID_ARGS(psb->leafKey));
        return ret;
    }
    RSVP_MAIN_XC_INFO_S *mainXc = psb->mainXc;
    mainXc->downKey = read.downKey;
    mainXc->DetourState = read.DetourState;
    mainXc->ResvState = read.DetourState > kLastStateBeforeUp;
    mainXc->DetourUpgradeProtectType = read.DetourUpgradeProtectType;
    if (read.nameLength == 0)
        return RSVP_OK;
    mainXc->name = RSVP_NewArray<char>(RSVP_MEM_SIGNAL, size_t{read.nameLength} + 1, local);
    if (!mainXc->name)
        return RSVP_NO_MEMORY;
    std::memcpy(mainXc->name, read.name, read.nameLength);
    mainXc->nameLength = read.nameLength;
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdateDetourXc(const RSVP_HA_DETOUR_XC_S &read, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || read.XcIndex == 0 || read.XcIndex > UINT16_MAX)
        return RSVP_ERR;
    RSVP_DETOUR_XC_S *xc = RSVP_GetDetourXc(psb, read.XcIndex, local);
    if (!xc) {
        xc = RSVP_New<RSVP_DETOUR_XC_S>(RSVP_MEM_DETOUR, local);
        if (!xc) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Memory shortage.");
            return RSVP_NO_MEMORY;
        }
        RSVP_TREE_INIT(xc->upstreamTree, RSVP_CompareNbr, nbrKey, xcNode);
        xc->XcIndex = read.XcIndex;
        RSVP_AddDetourXcInPsb(psb, xc, local);
    }
    xc->LabelToUpStream = read.LabelToUpStream;
    xc->downKey = read.downKey;
    xc->toBeDelKey = read.toBeDelKey;
    xc->upKey = read.upKey;
    xc->ucResvState = read.LabelToUpStream != RSVP_NONE;
    psb->lastXcIndex = std::max(psb->lastXcIndex, static_cast<uint16_t>(read.XcIndex));
    return RSVP_OK;
}

// Neighbour nodes

// An LSP that is under way over a bypass does not make its hop a neighbour on the link.
static RSVP_NBR_S *GetNbr(const RSVP_NBR_KEY_S &key, uint32_t ifIndex, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_S *nbr = nullptr;
    if (RSVP_GetOrCreateNbr(&key.localAddr, &key.nbrAddr, ifIndex, &nbr, local) != RSVP_OK || !nbr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP_HA: Failed to create nbr(LocalAddr = 0x%x, NbrAddr = 0x%x).]", key.localAddr,
                   key.nbrAddr);
        return nullptr;
    }
    if (nbr->ucLspNbrFlag == 0 && !RSVP_IsFrrInUse(psb)) {
        nbr->ucLspNbrFlag = 1;
        if (RSVP_BFD_IsBfdNbr(nbr, local))
            RSVP_BFD_StatisticsAddBfdNbr(nbr, local);
    }
    return nbr;
}

// The node takes over what was read, and joins its cross-connects afterwards.
static void TakeFields(RSVP_PSB_NBR_NODE_S *node, const RSVP_PSB_NBR_NODE_S &read)
{
    node->FrrRole = read.FrrRole;
    node->ResvState = read.ResvState;
    node->IsMainXCIndex = read.IsMainXCIndex == 1;
    node->DetourXCIndex = read.DetourXCIndex;
}

static void AddPairs(RSVP_PSB_NBR_NODE_S *node, const RSVP_HA_PSB_NBR_NODE_S *read, RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_HA_DETOUR_PAIR_S &elem : read->pairList)
        RSVP_DB_AddDetourInfoInNbrNode(&elem.pair, node, local);
}

void RSVP_HA_FillUpstreamPsbNbrNodeInfo(RSVP_PSB_NBR_NODE_S *node, RSVP_HA_PSB_NBR_NODE_S *read,
                                        RSVP_LOCAL_DATA_S *local)
{
    TakeFields(node, read->node);
    node->upDetour = std::exchange(read->node.upDetour, nullptr);
    if (!node->upDetour)
        return;
    RSVP_HA_ReserveResvSubGroupId(&node->upDetour->resvSubGroupId, local);
    AddPairs(node, read, local);
}

void RSVP_HA_FillDownstreamPsbNbrNodeInfo(RSVP_PSB_NBR_NODE_S *node, RSVP_HA_PSB_NBR_NODE_S *read,
                                          RSVP_LOCAL_DATA_S *local)
{
    TakeFields(node, read->node);
    node->downDetour = std::exchange(read->node.downDetour, nullptr);
    if (node->downDetour)
        AddPairs(node, read, local);
}

// Joining sets the key of the upstream node that speaks for all; the master may have chosen another one.
static uint32_t JoinCrossConnects(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    if ((node->FrrRole & RSVP_ROLE_DETOUR_XC) != 0)
        RSVP_SetObject(psb->pathObjects, RSVP_HAS_DETOUR);
    if (node->upDetour && node->upDetour->sessionAttr)
        RSVP_SetObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE);
    if (RSVP_IsInMainXc(node))
        RSVP_AddUpStreamNbrInMainXc(psb->mainXc, node, local);
    if (node->DetourXCIndex == 0)
        return RSVP_OK;
    RSVP_DETOUR_XC_S *xc = RSVP_GetDetourXc(psb, node->DetourXCIndex, local);
    const RSVP_NBR_KEY_S upKey = xc->upKey;
    const uint32_t ret = RSVP_AddUpStreamNbrInDetourXc(xc, node, local);
    xc->upKey = upKey;
    return ret;
}

// The role and the indexes name the same cross-connects, which are there. Upstream a node may wait for the detour's.
static bool HasItsCrossConnects(const RSVP_PSB_NBR_NODE_S &node, const RSVP_PSB_S *psb)
{
    const bool isUp = (node.FrrRole & RSVP_ROLE_UPSTREAM) != 0;
    const bool isInMain = node.IsMainXCIndex == 1;
    if (isInMain != RSVP_IsInMainXc(&node) || (isInMain && !psb->mainXc) ||
        (isInMain && !isUp && !RSVP_IsNodeOf(&node, psb->mainXc->downKey)))
        return false;
    if (node.DetourXCIndex == 0)
        return !RSVP_IsInDetourXc(&node) || (isUp && (node.ResvState != 1 || isInMain));
    const RSVP_DETOUR_XC_S *xc = RSVP_IsInDetourXc(&node) ? RSVP_DetourXcOf(psb, &node) : nullptr;
    return xc && (isUp || RSVP_IsNodeOf(&node, xc->downKey) || RSVP_IsNodeOf(&node, xc->toBeDelKey));
}

static uint32_t LinkUpstream(RSVP_HA_PSB_NBR_NODE_S *read, RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_GetPsbNbrNodeFromUpStreamNbr(psb, nbr, local) || RSVP_AddPsbInUpStreamNbr(psb, nbr, local) != RSVP_OK)
        return RSVP_FAIL("RSVP_HA: Failed to add upstream psb nbr failed!");
    RSVP_PSB_NBR_NODE_S *node = RSVP_GetPsbNbrNodeFromUpStreamNbr(psb, nbr, local);
    RSVP_HA_FillUpstreamPsbNbrNodeInfo(node, read, local);
    return JoinCrossConnects(psb, node, local);
}

static uint32_t LinkDownstream(RSVP_HA_PSB_NBR_NODE_S *read, RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_NBR_NODE_S *node =
        RSVP_GetPsbNbrNodeFromDownStreamNbr(psb, nbr, local) ? nullptr : RSVP_AddPsbInDownStreamNbr(psb, nbr, local);
    if (!node)
        return RSVP_FAIL("RSVP_HA: Failed to add downstream psb nbr failed!");
    RSVP_HA_FillDownstreamPsbNbrNodeInfo(node, read, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdatePsbNbrNodeInfo(RSVP_HA_PSB_NBR_NODE_S *read, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({read, psb, local}))
        return RSVP_ERR;
    const bool isUp = (read->node.FrrRole & RSVP_ROLE_UPSTREAM) != 0;
    if (!isUp && (read->node.FrrRole & RSVP_ROLE_DOWNSTREAM) == 0)
        return RSVP_FAIL("RSVP_HA: Failed to update psb nbr node failed!");
    if (!HasItsCrossConnects(read->node, psb))
        return RSVP_FAIL("RSVP_HA: Failed to update detour xc failed!");
    RSVP_NBR_S *nbr = GetNbr(read->node.nbrKey, read->node.IfIndex, psb, local);
    if (!nbr)
        return RSVP_ERR;
    RSVP_REF_S held(nbr, local); // a new one goes again when it gets no PSB
    return isUp ? LinkUpstream(read, psb, nbr, local) : LinkDownstream(read, psb, nbr, local);
}

// Without any node the hops are those that the PSB itself names.
static uint32_t LinkOwnHops(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const struct {
        RSVP_PSB_SIDE_S side;
        uint8_t role;
    } hops[] = {{RSVP_UpstreamNbrSide(psb), RSVP_ROLE_UPSTREAM}, {RSVP_DownstreamNbrSide(psb), RSVP_ROLE_DOWNSTREAM}};
    for (const auto &hop : hops) {
        RSVP_HA_PSB_NBR_NODE_S read{};
        read.node.nbrKey = hop.side.nbrKey;
        read.node.IfIndex = hop.side.ifIndex;
        read.node.FrrRole = hop.role | RSVP_ROLE_MAIN;
        if (const uint32_t ret = RSVP_HA_UpdatePsbNbrNodeInfo(&read, psb, local); ret != RSVP_OK)
            return ret;
    }
    return RSVP_OK;
}

// Each cross-connect leads to hops that are there.
static bool HasNextHops(RSVP_PSB_S *psb)
{
    for (const RSVP_DETOUR_XC_S &xc : psb->detourXcTree)
        for (const RSVP_NBR_KEY_S *key : {&xc.downKey, &xc.toBeDelKey})
            if (key->nbrAddr != 0 && !RSVP_TreeFind(psb->stDownStreamNbrTree, *key))
                return false;
    return !psb->mainXc || psb->mainXc->downKey.nbrAddr == 0 || RSVP_IsInMainXc(RSVP_OwnDetourNode(psb));
}

uint32_t RSVP_HA_UpdateDetourAndPsbNbrNodeInfo(RSVP_HA_LSP_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, psb, local}))
        return RSVP_ERR;
    if (lsp->mainXc.isPresent) {
        if (const uint32_t ret = RSVP_HA_UpdateMainXc(lsp->mainXc, psb, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed to Update main xc failed!");
            return ret;
        }
    }
    for (const RSVP_HA_DETOUR_XC_S &xc : lsp->detourXcList)
        if (const uint32_t ret = RSVP_HA_UpdateDetourXc(xc, psb, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed to update detour xc failed!");
            return ret;
        }
    if (!RSVP_SListFirst(lsp->nbrNodeList))
        return LinkOwnHops(psb, local);
    for (RSVP_HA_PSB_NBR_NODE_S &node : lsp->nbrNodeList)
        if (const uint32_t ret = RSVP_HA_UpdatePsbNbrNodeInfo(&node, psb, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed to update psb nbr node failed!");
            return ret;
        }
    return HasNextHops(psb) ? RSVP_OK : RSVP_FAIL("RSVP_HA: Failed to update detour xc failed!");
}

static bool HasHopOfLsp(const RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, RSVP_NBR_KEY_S> &side)
{
    for (const RSVP_PSB_NBR_NODE_S &node : side)
        if ((node.FrrRole & (RSVP_ROLE_MAIN | RSVP_ROLE_MAIN_XC)) != 0)
            return true;
    return false;
}

uint32_t RSVP_HA_IsNeedUpdateBranch(const RSVP_PSB_S *psb)
{
    return psb && (HasHopOfLsp(psb->upNbrTree) || HasHopOfLsp(psb->stDownStreamNbrTree));
}
