#include "core/capture/rsvp_cor_trksrc_ability.h"

#include "basic/capture/rsvp_bas_tracksource.h"
#include "basic/capture/rsvp_bas_tracksource_codec.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/config/rsvp_cor_cfg.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "core/path/rsvp_cor_path_send.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_trksrc.h"
#include "include/rsvp_walk.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1227, "rsvp_cor_trksrc_ability"};

static bool IsSwitchedOn(const RSVP_LOCAL_DATA_S *local)
{
    return local->capture.trkSrcSwitch == 1;
}

// This router's own ability

static uint32_t Announce(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &downKey, uint32_t ifIndex, RSVP_COMM_MSG_S *msg,
                         RSVP_LOCAL_DATA_S *local)
{
    if (!IsSwitchedOn(local) || RSVP_IsGmpls(psb) || RSVP_ORLU_CmdIsOpen(local) != 1)
        return RSVP_OK;
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry || ifEntry->helloEnable != 1)
        return RSVP_OK;
    const RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, downKey);
    if (peer && peer->isIncompatible != 0)
        return RSVP_OK;
    RSVP_MarkPresent(msg, RSVP_HAS_NEIGHBOUR_INFO);
    msg->path.trackSourceAbility = RSVP_TRKSRC_ABLE;
    return RSVP_OK;
}

uint32_t RSVP_FormPktTrkSrcAbilityInPathMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, msg, local}))
        return RSVP_ERR;
    if (RSVP_IsFacilityProtected(psb) && RSVP_IsPlrInUse(psb)) // the bypass hides the next hop
        return RSVP_OK;
    const RSVP_PSB_SIDE_S side = RSVP_DownstreamNbrSide(psb);
    return Announce(psb, side.nbrKey, side.ifIndex, msg, local);
}

uint32_t RSVP_FormPktTrkSrcAbilityInDetourPathMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg,
                                                  const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, msg, downNode, local}))
        return RSVP_ERR;
    return Announce(psb, downNode->nbrKey, downNode->IfIndex, msg, local);
}

// That of the upstream neighbour

static uint8_t AbilityIn(const RSVP_COMM_MSG_S *msg)
{
    return RSVP_IsPresent(msg, RSVP_HAS_NEIGHBOUR_INFO) && msg->path.trackSourceAbility == RSVP_TRKSRC_ABLE;
}

void RSVP_FillTrackSourceAbilityInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, bool isNewPsb,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}) || (RSVP_IsFacilityProtected(psb) && RSVP_IsMpInUse(psb)))
        return;
    const uint8_t ability = AbilityIn(msg);
    if (ability == psb->trackSource && !isNewPsb)
        return;
    RSVP_TRACE(RSVP_DBG_PATH, "[TRACK SOURCE]Path %s TrackSourceAbility", ability != 0 ? "set" : "clear");
    psb->trackSource = ability;
    const RSVP_NBR_KEY_S upKey{psb->InIfAddr, psb->PrevHopAddr};
    RSVP_UpdateNbrTrackSourceAbility(&upKey, ability, local);
}

void RSVP_FillTrackSourceAbilityInDetour(const RSVP_COMM_MSG_S *msg, RSVP_PSB_NBR_NODE_S *upNode,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, upNode, local}) || RSVP_AnyNull({upNode->upDetour}))
        return;
    const uint8_t ability = AbilityIn(msg);
    if (ability == upNode->upDetour->trackSource)
        return;
    RSVP_TRACE(RSVP_DBG_PATH, "[TRACK SOURCE]Detour path %s TrackSourceAbility", ability != 0 ? "set" : "clear");
    upNode->upDetour->trackSource = ability;
    RSVP_UpdateNbrTrackSourceAbility(&upNode->nbrKey, ability, local);
}

// Sending Paths again

static uint32_t ResendPath(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return !RSVP_IsEgress(psb) && RSVP_IsFullyConnected(psb) ? RSVP_SendPathMsgToNm(psb, local) : RSVP_OK;
}

static void ResendDetour(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsInMainXc(downNode))
        RSVP_SendDetourPathMsg(psb, nullptr, downNode, local); // it begins here
    else
        RSVP_ResendDetourPath(psb, downNode, local);
}

uint32_t RSVP_ProcPrivateObjPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}))
        return RSVP_ERR;
    const RSVP_ERROR_SPEC_S &error = msg->pathErr.errorSpec;
    RSVP_TRACE(RSVP_DBG_PATHERR, "[TRACK SOURCE]PathErr process, errcode:%u, errvalue:%u. ", error.code, error.value);
    const bool isOurs = error.value >> 8 == RSVP_CLASS_NBR_INFO || (error.value & 0xFF) == RSVP_NBR_INFO_CTYPE;
    if (!IsSwitchedOn(local) || !isOurs ||
        (error.code != RSVP_ERR_UNKNOWN_CLASS && error.code != RSVP_ERR_UNKNOWN_CTYPE))
        return RSVP_OK;
    for (RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree) {
        const RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, node.nbrKey);
        if (node.nbrKey.nbrAddr != msg->srcAddr || (peer && peer->isIncompatible != 0))
            continue;
        RSVP_UpdateNbrPrivateNbrInfoUncompatibility(&node.nbrKey, 1, local);
        if (RSVP_IsDetourNode(&node))
            ResendDetour(psb, &node, local);
        else
            RSVP_SendPathMsgToNm(psb, local);
    }
    return RSVP_TRKSRC_ERR_TAKEN;
}

uint32_t RSVP_ProcLocalTrkSrcAbilityChangeForPsb(RSVP_PSB_S *psb, uint32_t sendsPath, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (!IsSwitchedOn(local))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_HELLO,
               "[TRACK SOURCE]refresh track source ability(session id = %u,ingressLsrId = 0x%x, egressLsrId = 0x%x, "
               "lspId = %u)",
               psb->leafKey.tunnelId, psb->leafKey.tunnelExtId, psb->leafKey.destination, psb->leafKey.lspId);
    if (sendsPath == 1)
        ResendPath(psb, local);
    for (RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree)
        if (RSVP_IsDetourNode(&node) && node.ResvState == 1)
            ResendDetour(psb, &node, local);
    return RSVP_OK;
}

// After a change at an interface

// Where the walk over the interface's neighbours and their LSPs goes on.
struct REFRESH_S {
    uint32_t ifIndex;
    RSVP_NBR_KEY_S nbrKey;
    uint64_t psbSerial;
};
static constexpr RSVP_TIMER_DEF_S kRefreshTimer{
    .slot = RSVP_TIMER_TRKSRC_ABILITY, .ms = 1000, .ifRunning = RSVP_TIMER_REPLACE};

uint32_t RSVP_StartTrkSrcAbilityRefreshTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    if (!IsSwitchedOn(local) || !RSVP_IsMaster(local))
        return RSVP_OK;
    return RSVP_StartTimer(&ifEntry->trcSrcAbilityTimer, kRefreshTimer, REFRESH_S{.ifIndex = ifEntry->IfIndex}, local);
}

void RSVP_StopTrcSrcAbilityRefreshTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({ifEntry, local}))
        RSVP_StopTimer(&ifEntry->trcSrcAbilityTimer, local);
}

void RSVP_ProcTrkSrcAbilityChangeForIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    RSVP_StartTrkSrcAbilityRefreshTimer(ifEntry, local);
}

static void RefreshNode(RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&node->psbKey, local);
    if (!psb)
        return;
    if (!RSVP_IsDetourNode(node)) {
        ResendPath(psb, local);
    } else if (node->ResvState == 1) {
        if (RSVP_IsInMainXc(node))
            RSVP_SendPathMsgToNm(psb, local);
        ResendDetour(psb, node, local);
    }
}

// True when some are left for the next run.
static bool RefreshSlice(REFRESH_S *at, RSVP_LOCAL_DATA_S *local)
{
    uint32_t left = 300;
    while (RSVP_NBR_S *nbr = RSVP_TreeFindOrNext(local->model.nbrTree, at->nbrKey)) {
        if (RSVP_CompareNbrForPktTrkSrc(&nbr->key, &at->nbrKey) != 0)
            *at = {at->ifIndex, nbr->key, 0};
        RSVP_PSB_NBR_NODE_S *node =
            nbr->ifIndex == at->ifIndex ? RSVP_TreeFindOrNext(nbr->downPsbTree, at->psbSerial) : nullptr;
        if (node) {
            if (left-- == 0)
                return true;
            at->psbSerial = node->psbSerial + 1;
            RefreshNode(node, local);
            continue;
        }
        const RSVP_NBR_S *next = RSVP_TreeNext(local->model.nbrTree, nbr);
        if (!next)
            return false;
        *at = {at->ifIndex, next->key, 0};
    }
    return false;
}

uint32_t RSVP_ProTrkSrcAbilityRefreshTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto at = RSVP_TakeTimerParam<REFRESH_S>(param, local);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(at.ifIndex, local);
    if (!ifEntry)
        return RSVP_OK;
    ifEntry->trcSrcAbilityTimer = 0;
    if (!IsSwitchedOn(local) || !RSVP_IsMaster(local) || !RefreshSlice(&at, local)) // it may have lost that role since
        return RSVP_OK;
    return RSVP_StartTimer(&ifEntry->trcSrcAbilityTimer, kRefreshTimer, at, local);
}
