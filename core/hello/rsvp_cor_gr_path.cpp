// A restarted next hop gets each Path again with the label that it had given (RFC 3473 9.5.3), until its Resv comes.
// A restarted previous hop gets a RecoveryPath for each LSP if it asks for them (RFC 5063 4.5), until its Path comes.
// One timer for each side goes over the neighbour's PSBs, pass after pass, until a pass finds nothing to send.
//
// The job that goes before the downstream timer runs with sending held back: it only renews the path send caches.
#include "core/hello/rsvp_cor_gr_path.h"

#include <algorithm>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/hello/rsvp_bas_gr.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_tool.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "core/detour/rsvp_cor_detour_resv.h"
#include "core/hello/rsvp_cor_gr_job.h"
#include "core/hello/rsvp_cor_gr_recovery.h"
#include "core/hello/rsvp_cor_gr_walk.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_send.h"
#include "scheduler/rsvp_bas_job.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1064, "rsvp_cor_gr_path"};

// One PSB

static uint8_t RoleOf(const RSVP_PSB_NBR_NODE_S *node)
{
    return node ? node->FrrRole : uint8_t{RSVP_ROLE_MAIN};
}

void RSVP_SendPathToDownStreamForGr(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if ((RoleOf(downNode) & RSVP_ROLE_MAIN_XC) != 0) {
        RSVP_SendPathMsgToNm(psb, local);
        RSVP_SendDetourPathMsg(psb, nullptr, downNode, local);
    } else if ((RoleOf(downNode) & RSVP_ROLE_DETOUR_XC) != 0) {
        RSVP_SendDetourPathMsg(psb, RSVP_GetUpStreamNbrNodeByDownStream(psb, downNode, local), downNode, local);
    } else {
        RSVP_SendPathMsgToNm(psb, local);
    }
}

void RSVP_SendResvToUpStreamForGr(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if ((RoleOf(upNode) & RSVP_ROLE_MAIN_XC) != 0) {
        if (!RSVP_IsFedByDetour(psb))
            RSVP_SendResvMsgToNm(psb, local);
        RSVP_SendS2LDetourResvMsg(psb, upNode, nullptr, local);
    } else if ((RoleOf(upNode) & RSVP_ROLE_DETOUR_XC) != 0) {
        RSVP_SendS2LDetourResvMsg(psb, upNode, RSVP_GetDownStreamNbrNodeByUpStream(psb, upNode, local), local);
    } else if (RSVP_IsFullyConnected(psb)) { // otherwise there is no label to tell yet
        RSVP_SendResvMsgToNm(psb, local);
    }
}

// Only the hello between the LSR-IDs knows of the restart, and its aging would not look at this PSB: one message is all
// that it gets. The standby has to know, or a new master would leave the LSP out when it announces all others.
static void TakeVersionIfToldOnce(uint8_t &version, RSVP_PSB_S *psb, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (nbr->gr.state != RSVP_GR_NORMAL || RSVP_IsFrrInUse(psb))
        return;
    version = nbr->gr.version;
    RSVP_HA_RealBkpUpdateLsp(psb, local);
}

static bool NeedsGrPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr)
{
    return RSVP_IsPsbConnectSuccess(psb) && RSVP_DownGrVer(psb, node) != nbr->gr.version;
}

static void SendGrPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    psb->recoveryLabel = RSVP_IsBypassInUse(psb) ? psb->frrInfo->mergePointLabel : psb->LabelFromDownStream;
    RSVP_MarkObject(psb->pathObjects, RSVP_HAS_RECOVERY_LABEL, (nbr->gr.actionFlags & RSVP_GR_FLAG_NO_RESTART) == 0);
    RSVP_SendPathToDownStreamForGr(psb, node, local);
    RSVP_ClearObject(psb->pathObjects, RSVP_HAS_RECOVERY_LABEL);
}

static bool PaceGrPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (!NeedsGrPath(psb, node, nbr))
        return false;
    SendGrPath(psb, node, nbr, local);
    return true;
}

static bool PaceRecoveryPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr,
                             RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsFullyConnected(psb) || RSVP_UpGrVer(psb, node) == nbr->gr.version)
        return false;
    TakeVersionIfToldOnce(RSVP_UpGrVer(psb, node), psb, nbr, local);
    RSVP_SndRecoveryPathTransMsg(psb, local); // one that fails is tried again in the next pass
    return true;
}

// The two sides

namespace
{
struct SIDE_S {
    RSVP_NBR_PSB_TREE RSVP_NBR_S::*psbs;
    uint32_t RSVP_NBR_S::*psbCount;
    TimerId RSVP_NBR_GR_INFO_S::*timer;
    uint8_t RSVP_NBR_GR_INFO_S::*passes; // 1 from the start of the job to the end of the first pass
    bool (*send)(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
    uint32_t jobKind;
    RSVP_JOB_DEF_S jobDef;
    RSVP_TIMER_DEF_S timerDef;
};

struct PACING_S { // the parameter of a pacing timer
    RSVP_NBR_KEY_S nbrKey;
    RSVP_GR_PACE_S pace;
    bool hasTicked;
    uint32_t sentInPass;
    uint64_t resume;
};
} // namespace

static constexpr SIDE_S kDownstream{.psbs = &RSVP_NBR_S::downPsbTree,
                                    .psbCount = &RSVP_NBR_S::downPsbNum,
                                    .timer = &RSVP_NBR_GR_INFO_S::grPathTimer,
                                    .passes = &RSVP_NBR_GR_INFO_S::grPathPasses,
                                    .send = PaceGrPath,
                                    .jobKind = RSVP_JOB_SEND_GR_PATH,
                                    .jobDef = {.jobType = RSVP_JOBTYPE_LOWER,
                                               .tree = RSVP_JOBTREE_NBR,
                                               .noMemory = "Failed to allocate memory!",
                                               .refused = "Failed to create GrPath job.",
                                               .source = &kSource},
                                    .timerDef = {.slot = RSVP_TIMER_SEND_GR_PATH,
                                                 .isPeriodic = true,
                                                 .area = RSVP_MEM_HELLO,
                                                 .noMemory = "Fails to alloc GR Path memory.",
                                                 .refused = "Fails to create send gr path timer.",
                                                 .source = &kSource}};
static constexpr SIDE_S kUpstream{.psbs = &RSVP_NBR_S::upPsbTree,
                                  .psbCount = &RSVP_NBR_S::upPsbNum,
                                  .timer = &RSVP_NBR_GR_INFO_S::recoveryPathTimer,
                                  .passes = &RSVP_NBR_GR_INFO_S::recoveryPathPasses,
                                  .send = PaceRecoveryPath,
                                  .jobKind = RSVP_JOB_SEND_RECOVERY_PATH,
                                  .jobDef = {.jobType = RSVP_JOBTYPE_LOWER,
                                             .tree = RSVP_JOBTREE_NBR,
                                             .noMemory = "Failed to allocate memory.",
                                             .refused = "Failed to create RecoveryPath job.",
                                             .source = &kSource},
                                  .timerDef = {.slot = RSVP_TIMER_SEND_RECOVERY_PATH,
                                               .isPeriodic = true,
                                               .area = RSVP_MEM_HELLO,
                                               .noMemory = "Fails to alloc send recovery path memory.",
                                               .refused = "Fails to create send recovery path timer.",
                                               .source = &kSource}};

// Pacing

static constexpr uint32_t kTickStepMs = 100;
static constexpr uint32_t kShortestTickMs = 200;

// To a multiple of 100; a tie goes to the odd one.
static uint32_t RoundTick(uint32_t ms)
{
    const uint32_t rest = ms % kShortestTickMs;
    return ms - rest + (rest < 50 ? 0 : rest <= 150 ? kTickStepMs : kShortestTickMs);
}

RSVP_GR_PACE_S RSVP_GrPaceFor(uint32_t recoveryMs, uint32_t psbCount, const RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLongestGapMs = 20000;
    const uint64_t recovery = std::max(recoveryMs, RSVP_GR_LEAST_RECOVERY_MS);
    const uint64_t messages = uint64_t{3} * std::max(psbCount, 1u); // in the whole recovery time
    const auto gapMs = static_cast<uint32_t>(recovery / messages);
    if (gapMs > kLongestGapMs)
        return {16000 + RSVP_Random(80) * kTickStepMs, 1};
    const uint32_t tickMs = std::max(RoundTick(gapMs), kShortestTickMs);
    const uint64_t perTick = (2 * messages * tickMs + recovery) / (2 * recovery); // rounded
    return {tickMs, static_cast<uint32_t>(std::clamp<uint64_t>(perTick, 1, local->hello.grMsgPerTick))};
}

// A pass that stayed pending would keep the neighbour's version from every new PSB.
static void StopPacing(const SIDE_S &side, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (nbr->gr.*side.timer != 0)
        RSVP_StopTimer(&(nbr->gr.*side.timer), local);
    nbr->gr.*side.passes = 0;
}

static uint32_t StartPacing(const SIDE_S &side, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    TimerId *timer = &(nbr->gr.*side.timer);
    if (*timer != 0)
        return RSVP_ASSERT("the pacing timer runs");
    uint32_t ret = RSVP_OK;
    if (!RSVP_TreeIsEmpty(nbr->*side.psbs)) {
        const PACING_S pacing{nbr->key, RSVP_GrPaceFor(nbr->gr.peerRecoveryTime, nbr->*side.psbCount, local)};
        const uint32_t firstMs = kShortestTickMs + RSVP_Random(78) * kTickStepMs; // not all helpers at once
        ret = RSVP_StartTimer(timer, side.timerDef, {firstMs}, pacing, local);
    }
    if (*timer == 0)
        StopPacing(side, nbr, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_NO_MEMORY;
}

static uint32_t Tick(const SIDE_S &side, void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto *pacing = static_cast<PACING_S *>(param);
    RSVP_NBR_S *nbr = RSVP_GetNbr(&pacing->nbrKey.localAddr, &pacing->nbrKey.nbrAddr, local);
    if (!nbr)
        return RSVP_OK;
    if (!pacing->hasTicked && !RSVP_TreeIsEmpty(nbr->*side.psbs)) {
        pacing->hasTicked = true;
        return APPTMR_RefreshTimer(local->frame.timerInst, nbr->gr.*side.timer, pacing->pace.tickMs);
    }

    RSVP_PSB_BUDGET_S budget{.limit = pacing->pace.perTick + 1};
    const uint32_t ret =
        RSVP_WalkNbrPsbs(nbr->*side.psbs, pacing->resume, budget, local,
                         [&](RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node) { return side.send(psb, node, nbr, local); });
    pacing->sentInPass += budget.acted;
    if (ret == RSVP_BKGD_CONTINUE)
        return RSVP_OK;

    nbr->gr.*side.passes = 0;
    if (&side == &kDownstream)
        RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR_Path]: Send %d Gr path msgs in one timer.", pacing->sentInPass);
    if (pacing->sentInPass == 0)
        StopPacing(side, nbr, local);
    else
        pacing->sentInPass = 0;
    return RSVP_OK;
}

uint32_t RSVP_StartSendGrPathTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    return StartPacing(kDownstream, nbr, local);
}

uint32_t RSVP_StartSendRecoveryPathTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    return StartPacing(kUpstream, nbr, local);
}

uint32_t RSVP_ProcSendGrPathTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    return Tick(kDownstream, param, local);
}

uint32_t RSVP_ProcSendRecoveryPathTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    return Tick(kUpstream, param, local);
}

// Jobs

static uint32_t StartPass(const SIDE_S &side, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (RSVP_TreeIsEmpty(nbr->*side.psbs))
        return RSVP_OK;
    const uint32_t ret = RSVP_StartJob(side.jobDef, RSVP_JobOfNbr(side.jobKind, nbr), local);
    if (ret == RSVP_OK)
        nbr->gr.*side.passes = 1;
    return ret == RSVP_NO_MEMORY ? RSVP_ERR : ret;
}

static void CancelPass(const SIDE_S &side, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return;
    RSVP_CancelJobOfNbr(side.jobKind, nbr, local);
    StopPacing(side, nbr, local);
}

#define RUNNING_FMT " is already running(Ifindex = %u, LocalAddr = 0x%x, NbrAddr = 0x%x)"
#define RUNNING_ARGS(nbr) (nbr)->ifIndex, (nbr)->key.localAddr, (nbr)->key.nbrAddr

uint32_t RSVP_StartGrPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ret = StartPass(kDownstream, nbr, local);
    if (ret == RSVP_EXISTS)
        RSVP_TRACE(RSVP_DBG_GR, "Job RSVP_BKGD_SEND_GR_PATH" RUNNING_FMT, RUNNING_ARGS(nbr));
    return ret;
}

uint32_t RSVP_StartRecoveryPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ret = StartPass(kUpstream, nbr, local);
    if (ret == RSVP_EXISTS)
        RSVP_TRACE(RSVP_DBG_EVENT, "Job RSVP_BKGD_SEND_RECOVERY_PATH" RUNNING_FMT, RUNNING_ARGS(nbr));
    return ret;
}

void RSVP_CancelGrPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    CancelPass(kDownstream, nbr, local);
}

void RSVP_CancelRecoveryPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    CancelPass(kUpstream, nbr, local);
}

bool RSVP_IsSendingGrPaths(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_JOB_CB_S key = RSVP_JobOfNbr(RSVP_JOB_SEND_GR_PATH, nbr);
    return nbr->gr.grPathTimer != 0 || RSVP_FindJob(&key, RSVP_JOBTREE_NBR, local);
}

uint32_t RSVP_SendGrPathMsgToNm(RSVP_NBR_S *nbr, uint64_t *resume, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, resume, local}))
        return RSVP_ERR;
    RSVP_PSB_BUDGET_S budget{.limit = local->hello.grPathPerRun};
    const uint32_t ret =
        RSVP_WalkNbrPsbs(nbr->downPsbTree, *resume, budget, local, [&](RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node) {
            if (!NeedsGrPath(psb, node, nbr))
                return false;
            TakeVersionIfToldOnce(RSVP_DownGrVer(psb, node), psb, nbr, local);
            SendGrPath(psb, node, nbr, local);
            return true;
        });
    RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR_Path]: Send %d Gr path msgs to nm in one timer.", budget.acted);
    return ret;
}

uint32_t RSVP_BkgdSendGrPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_ERR;
    RSVP_NBR_S *nbr = RSVP_GetNbr(&job->localAddr, &job->nbrAddr, local);
    if (!nbr)
        return RSVP_BKGD_COMPLETE;
    if (RSVP_SendGrPathMsgToNm(nbr, &job->resumePsb, local) == RSVP_BKGD_CONTINUE)
        return RSVP_BKGD_CONTINUE;
    nbr->gr.grPathPasses = 0;
    if (nbr->gr.grPathTimer == 0)
        RSVP_StartSendGrPathTimer(nbr, local);
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_BkgdSendRecoveryPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_ERR;
    RSVP_NBR_S *nbr = RSVP_GetNbr(&job->localAddr, &job->nbrAddr, local);
    if (!nbr)
        return RSVP_BKGD_COMPLETE;
    if (nbr->gr.recoveryPathTimer != 0)
        return RSVP_BKGD_CONTINUE;
    RSVP_StartSendRecoveryPathTimer(nbr, local);
    return RSVP_BKGD_COMPLETE;
}

// The neighbour signals an LSP again

#define RECOVERED_FMT " GR recovered(TunnelID=%d, IngressAddr=0x%x, EgressAddr=0x%x, LspID=%d)"
#define RECOVERED_ARGS(key) (key).tunnelId, (key).sender, (key).destination, (key).lspId

// Equal versions do not tell during a recovery: a PSB that is told only once has taken the version beforehand.
static bool IsAnswerOwed(uint8_t psbVersion, const RSVP_NBR_S *nbr)
{
    return psbVersion != nbr->gr.version || nbr->gr.action == RSVP_GR_ACTION_RECOVERING;
}

static void TakeResv(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_GR, "RSVP_UpdateLspGrVer(PsbGrver:%d, NbrGrVer:%d, peerip:%x)", RSVP_DownGrVer(psb, node),
               nbr->gr.version, nbr->key.nbrAddr);
    if (!IsAnswerOwed(RSVP_DownGrVer(psb, node), nbr))
        return;
    RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR]RSVP upstream" RECOVERED_FMT, RECOVERED_ARGS(psb->leafKey));
    RSVP_DownGrVer(psb, node) = nbr->gr.version;
    RSVP_SendPathToDownStreamForGr(psb, node, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
}

static void TakePath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (!IsAnswerOwed(RSVP_UpGrVer(psb, node), nbr))
        return;
    RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR]RSVP downstream" RECOVERED_FMT, RECOVERED_ARGS(psb->leafKey));
    RSVP_UpGrVer(psb, node) = nbr->gr.version;
    RSVP_SendResvToUpStreamForGr(psb, node, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
}

uint32_t RSVP_UpdateLspGrVer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, uint32_t direction, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (direction != RSVP_GR_BY_RESV && direction != RSVP_GR_BY_PATH)
        return RSVP_ASSERT("refreshed from direction %u", direction);
    const bool isResv = direction == RSVP_GR_BY_RESV;
    const RSVP_NBR_S *nbr = node     ? RSVP_GetNbr(&node->nbrKey.localAddr, &node->nbrKey.nbrAddr, local)
                            : isResv ? RSVP_GetNextHopNbrByPsb(psb, local)
                                     : RSVP_GetPrevHopNbrByPsb(psb, local);
    if (!nbr)
        return RSVP_ERR;
    if (isResv)
        TakeResv(psb, node, nbr, local);
    else
        TakePath(psb, node, nbr, local);
    return RSVP_OK;
}
