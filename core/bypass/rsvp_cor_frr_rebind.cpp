// Each slice walks the LSPs of one protected interface and starts attempts (rsvp_cor_frr_bind), which delete no LSP.
// The jobs that call them are in rsvp_cor_frr_job and rsvp_cor_frr_sweep.
#include "core/bypass/rsvp_cor_frr_rebind.h"

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_branch.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/bypass/rsvp_cor_frr_algorithm_cspf.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_job.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"

static constexpr RSVP_SOURCE_S kSource{1133, "rsvp_cor_frr_rebind"};

#define LSP_FMT "IngressAddr: 0x%x, EgressAddr: 0x%x, TunnelID: %u, LspID: %u."
#define LSP_ARGS(key) (key).sender, (key).destination, (key).tunnelId, (key).lspId

// Visits the LSPs from the job's place on, while '*count' is not above 'most'. Returns the next one, or null at the
// end.
static const RSVP_FRR_INFO_S *WalkLsps(const RSVP_JOB_CB_S *job, const RSVP_PROT_IF_INFO_S *protIf,
                                       const uint32_t *count, uint32_t most, auto visit, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *frr = RSVP_TreeFindOrNext(protIf->psbTree, job->resumeLeaf);
    for (uint32_t visited = 0; frr && *count <= most && visited < RSVP_FRR_MOST_VISITS; visited++) {
        RSVP_PSB_S *psb = frr->psb;
        frr = RSVP_TreeNext(protIf->psbTree, frr);
        if (psb)
            visit(psb);
        else
            RSVP_CountUp(local->bypass.count.noPsb);
    }
    return frr;
}

// A bypass has come or become better

// The first PSB of an out-branch that a search meets decides for all: they start when the branch has finished its last
// binding, and otherwise the branch remembers to start them itself.
static bool IsTurnOfBranch(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    if (outBranch->procedVersion == local->bypass.ProcedVersion) {
        if (outBranch->upgradeVersion != local->bypass.FrrUpgVersion)
            return false;
        RSVP_TRACE(RSVP_DBG_FRR, "Need upgrade.");
        return true;
    }
    outBranch->procedVersion = local->bypass.ProcedVersion;
    if (RSVP_IsP2mp(psb) && !RSVP_IsLastTimeBindOrUpgradeFinish(outBranch, local)) {
        outBranch->ucFrrState |= RSVP_OUTBRANCH_FRR_NEED_UPGRADE;
        RSVP_TRACE(RSVP_DBG_FRR, "Last time bind or upgrade has not finished, set reupgrade flag.");
        return false;
    }
    outBranch->upgradeVersion = local->bypass.FrrUpgVersion;
    RSVP_TRACE(RSVP_DBG_FRR, "Last time bind or upgrade finish, need upgrade.");
    return true;
}

void RSVP_ProcBypassBindingUpgrade4ProtIf(RSVP_PSB_S *psb, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, count, local}) || RSVP_AnyNull({psb->outBranch}))
        return;
    ++*count;
    if (!IsTurnOfBranch(psb, local))
        return;
    RSVP_FRR_NOTE(RSVP_FRR_EV_FOUND_BY_JOB, 0, "Do frr binding process for protected if.");
    if (RSVP_StartFrrBinding(psb, local) == RSVP_OK)
        return;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP process bypass binding fail.");
    // The rest of this branch is skipped, and no other branch.
    psb->outBranch->upgradeVersion = static_cast<uint16_t>(local->bypass.FrrUpgVersion - 1);
}

static bool CanBeBetterProtected(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsFullyConnected(psb) &&
           (psb->frrInfo->protectType | RSVP_CalcNoCareAttr(psb, local)) != RSVP_PROTECT_ALL;
}

uint32_t RSVP_FindBypassInProtIf(RSVP_JOB_CB_S *job, RSVP_PROT_IF_INFO_S *protIf, uint32_t *count,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, protIf, count, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Find bypass tunnel for protected if 0x%x, auto frr flag is 0x%x.", protIf->ifIndex,
               protIf->autoType);
    auto seekBypass = [&](RSVP_PSB_S *psb) {
        if (CanBeBetterProtected(psb, local))
            RSVP_ProcBypassBindingUpgrade4ProtIf(psb, count, local);
    };
    const RSVP_FRR_INFO_S *next = WalkLsps(job, protIf, count, local->bypass.findPerRun, seekBypass, local);
    job->ifIndex = protIf->ifIndex;
    job->resumeLeaf = next ? next->leafKey : RSVP_S2L_LEAF_KEY_S{};
    return next ? RSVP_FRR_STEP_MORE : RSVP_FRR_STEP_DONE;
}

void RSVP_UpdateProtIfToBypassTree(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    for (const RSVP_BYPASS_PROT_IF_INFO_S &node : bypass->protIfTree)
        if (RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(node.ifIndex, local))
            RSVP_StartBypassChgJob(protIf, local);
}

// The bypass attributes of the interface have changed

uint32_t RSVP_UpdateLspFrrByFrrState(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->frrInfo, psb->outBranch}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Proc need or not to update frr status: frr in use.");
    if ((psb->frrInfo->protectType & RSVP_PROTECT_MANUAL) != 0) {
        RSVP_TRACE(RSVP_DBG_TIMER,
                   "BYPASS_ATTR:Update psb frr by frr state: manual protection, no need update." LSP_FMT,
                   LSP_ARGS(psb->leafKey));
        return RSVP_ERR;
    }
    if ((psb->outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_INUSE) != 0 && RSVP_IsBound(psb)) {
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Update psb frr by frr state:frr in use, no need update." LSP_FMT,
                   LSP_ARGS(psb->leafKey));
        return RSVP_ERR;
    }
    return RSVP_OK;
}

uint32_t RSVP_UpdateLspFrrByAttribute(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, ifEntry, local}) || RSVP_AnyNull({psb->frrInfo}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:BYPASS_ATTR:Proc need or not to update frr status: attribute.");
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(psb->frrInfo->bypassKey, local);
    if (!bypass) {
        RSVP_TRACE(RSVP_DBG_TIMER,
                   "BYPASS_ATTR:Proc need or not to update frr status,lsp have not bypass,need update.");
        return RSVP_OK;
    }
    if (ifEntry->frrAttr)
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "BYPASS_ATTR:Proc need or not to update frr status,IfEntry:BandWidth:0x%x," RSVP_FRR_ATTR_FMT,
                   RSVP_IF_ATTR_ARGS(ifEntry->frrAttr));
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:Proc need or not to update frr status,BandWidth:0x%x," RSVP_FRR_ATTR_FMT,
               RSVP_BYPASS_ATTR_ARGS(bypass));
    return ifEntry->frrAttr && RSVP_IsCreatedWith(bypass, *ifEntry->frrAttr) ? RSVP_ERR : RSVP_OK;
}

uint32_t RSVP_IsLspNeedUpdateFrr(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, ifEntry, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Proc need or not to update frr status.");
    if (!RSVP_IsFullyConnected(psb) || RSVP_UpdateLspFrrByFrrState(psb, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_UpdateLspFrrByAttribute(psb, ifEntry, local);
}

uint32_t RSVP_StartUpdateLspFrr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Start to update frr status." LSP_FMT, LSP_ARGS(psb->leafKey));
    if (RSVP_StartFrrBinding(psb, local) == RSVP_OK)
        return RSVP_OK;
    for (uint32_t category : {RSVP_DBG_FRR, RSVP_DBG_TIMER})
        RSVP_TRACE(category, "BYPASS_ATTR:Start to update frr status, RSVP process bypass binding fail.");
    return RSVP_OK;
}

uint32_t RSVP_FindJobProcRetAndSavePtr(RSVP_JOB_CB_S *job, const RSVP_PROT_IF_INFO_S *protIf,
                                       const RSVP_FRR_INFO_S *next, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, protIf, local}))
        return RSVP_ERR;
    job->ifIndex = protIf->ifIndex;
    if (!next)
        return RSVP_BKGD_COMPLETE;
    job->resumeLeaf = next->leafKey;
    RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Find and update frr status, Need continue deal with job,lsp key:" LSP_FMT,
               LSP_ARGS(next->leafKey));
    return RSVP_BKGD_CONTINUE;
}

uint32_t RSVP_FindLspAndUpdateFrr(RSVP_JOB_CB_S *job, RSVP_PROT_IF_INFO_S *protIf, const RSVP_IFENTRY_S *ifEntry,
                                  RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kQuotasPerSlice = 10;
    if (RSVP_AnyNull({job, protIf, ifEntry, local}))
        return RSVP_ERR;
    uint32_t started = 0;
    auto update = [&](RSVP_PSB_S *psb) {
        if (RSVP_IsLspNeedUpdateFrr(psb, ifEntry, local) != RSVP_OK)
            return;
        RSVP_StartUpdateLspFrr(psb, local);
        started++;
    };
    const uint32_t most = kQuotasPerSlice * local->bypass.findPerRun;
    const RSVP_FRR_INFO_S *next = WalkLsps(job, protIf, &started, most, update, local);
    if (next || started > most)
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Find and update frr status,have dealed with lsp number: 0x%x.",
                   started);
    return RSVP_FindJobProcRetAndSavePtr(job, protIf, next, local);
}
