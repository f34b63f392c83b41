// The walks of hello, graceful restart and graceful shutdown: over the neighbours, and over the PSBs of one of them.
#pragma once
#include <algorithm>

#include "basic/model/rsvp_bas_data_psb.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_walk.h"

// RSVP_WalkSlice over the interface neighbours, with the position in the job.
template <class Body>
uint32_t RSVP_WalkNbrSlice(RSVP_JOB_CB_S *job, uint32_t limit, Body body, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_KEY_S next{job->resumeLocalAddr, job->resumeNbrAddr};
    const uint32_t ret = RSVP_WalkSlice(local->model.nbrTree, next, limit, body, local);
    job->resumeLocalAddr = next.localAddr;
    job->resumeNbrAddr = next.nbrAddr;
    return ret;
}

// What one slice or tick may do. A PSB that is skipped costs a microsecond, and a million of them would hold the
// thread.
struct RSVP_PSB_BUDGET_S {
    static constexpr uint32_t kFewVisits = 500;
    uint32_t limit; // of PSBs acted on
    uint32_t acted;
    uint32_t visited;

    bool IsSpent() const { return acted >= limit || visited >= std::max(limit, kFewVisits); }
};

using RSVP_NBR_PSB_TREE = RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, uint64_t>;

// One slice over one side of a neighbour, from 'resume' on, which is cleared at the end of the tree. body(psb, node)
// returns whether it acted; it may delete any PSB as long as the caller holds the neighbour.
template <class Body>
uint32_t RSVP_WalkNbrPsbs(RSVP_NBR_PSB_TREE &tree, uint64_t &resume, RSVP_PSB_BUDGET_S &budget,
                          RSVP_LOCAL_DATA_S *local, Body body)
{
    if (budget.IsSpent() && RSVP_TreeFindOrNext(tree, resume))
        return RSVP_BKGD_CONTINUE;
    auto visit = [&](RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *) -> uint32_t {
        budget.visited++;
        if (RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&node->psbKey, local))
            budget.acted += body(psb, node) ? 1 : 0;
        else
            RSVP_ASSERT("a neighbour node without its PSB");
        return budget.IsSpent();
    };
    const uint32_t ret = RSVP_WalkSlice(tree, resume, 1, visit, local);
    if (ret == RSVP_BKGD_COMPLETE)
        resume = {};
    return ret;
}
