// Walks the sessions; rsvp_bas_kpi and rsvp_bas_maintain_stat say what each of them counts for.
#include "basic/maintain/rsvp_bas_census.h"

#include "basic/maintain/rsvp_bas_kpi.h"
#include "basic/maintain/rsvp_bas_maintain_stat.h"
#include "include/rsvp_count.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_session.h"

static constexpr uint32_t kSessionsPerSlice = 2000;
static constexpr uint32_t kRestingPulses = 150;

// Adds at most 'limit' sessions from this one on. Returns the next one, null after the last.
static RSVP_SESSIONENTRY_S *Count(RSVP_SESSIONENTRY_S *session, uint32_t limit, RSVP_LSP_COUNTS_S *counts,
                                  RSVP_LOCAL_DATA_S *local)
{
    for (; session && limit > 0; session = RSVP_TreeNext(local->model.sessionTree, session), limit--) {
        RSVP_KPICalcLspNumFromSession(counts->kpi, RSVP_KPI_LSP_VALUES, session, local);
        RSVP_CountSessionForStatistics(session, &counts->p2p, local);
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
