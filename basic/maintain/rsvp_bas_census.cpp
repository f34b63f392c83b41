// Walks the sessions; rsvp_bas_kpi and rsvp_bas_maintain_stat say what each of them counts for.
#include "basic/maintain/rsvp_bas_census.h"

#include <span>

#include "basic/maintain/rsvp_bas_kpi.h"
#include "basic/maintain/rsvp_bas_maintain_stat.h"
#include "include/rsvp_count.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"

static constexpr uint32_t kSessionsPerSlice = 1000;
static constexpr uint32_t kRestingPulses = 150;

// What the count reads of the first PSB of each session, so that their cache misses overlap.
static void Fetch(std::span<RSVP_SESSIONENTRY_S *const> sessions)
{
    for (const RSVP_SESSIONENTRY_S *session : sessions) {
        const RSVP_LSP_NODE_S *lsp = RSVP_TreeFirst(session->lspTree);
        const RSVP_PSB_S *psb = lsp ? RSVP_TreeFirst(lsp->psbTree) : nullptr;
        if (!psb)
            continue;
        __builtin_prefetch(&psb->treeNode);
        __builtin_prefetch(&psb->outBranch);
        __builtin_prefetch(&psb->LsrRole);
        __builtin_prefetch(&psb->frrInfo);
    }
}

// Adds at most 'limit' sessions from this one on. Returns the next one, null after the last.
static RSVP_SESSIONENTRY_S *Count(RSVP_SESSIONENTRY_S *session, uint32_t limit, RSVP_LSP_COUNTS_S *counts,
                                  RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kBatchSize = 16;
    while (session && limit > 0) {
        RSVP_SESSIONENTRY_S *batch[kBatchSize];
        size_t size = 0;
        for (; session && limit > 0 && size < kBatchSize; limit--) {
            if (const RSVP_LSP_NODE_S *lsp = RSVP_TreeFirst(session->lspTree))
                __builtin_prefetch(&lsp->psbTree);
            batch[size++] = session;
            session = RSVP_TreeNext(local->model.sessionTree, session);
        }
        const std::span sessions(batch, size);
        Fetch(sessions);
        for (const RSVP_SESSIONENTRY_S *each : sessions) {
            RSVP_KPICalcLspNumFromSession(counts->kpi, RSVP_KPI_LSP_VALUES, each, local);
            RSVP_CountSessionForStatistics(each, &counts->p2p, local);
        }
    }
    return session;
}

void RSVP_ContinueCensus(RSVP_LOCAL_DATA_S *local)
{
    RSVP_CENSUS_S &census = local->maintain.census;
    if (RSVP_CountDown(census.restingPulses))
        return;
    RSVP_SESSIONENTRY_S *first = RSVP_TreeFindOrNext(local->model.sessionTree, census.resume);
    if (const RSVP_SESSIONENTRY_S *next = Count(first, kSessionsPerSlice, &census.soFar, local))
        census.resume = next->key;
    else
        census = {.last = census.soFar, .hasLast = true, .restingPulses = kRestingPulses};
}

RSVP_LSP_COUNTS_S RSVP_CountLsps(RSVP_LOCAL_DATA_S *local)
{
    const RSVP_CENSUS_S &census = local->maintain.census;
    const bool isLarge = local->model.SessionCount + local->model.p2mpSessionCount > kSessionsPerSlice;
    if (isLarge && census.hasLast && RSVP_IsMaster(local))
        return census.last;
    RSVP_LSP_COUNTS_S counts{};
    Count(RSVP_TreeFirst(local->model.sessionTree), UINT32_MAX, &counts, local);
    return counts;
}
