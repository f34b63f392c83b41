// The LSR-ID loses its standing as a local address and the LSPs that end at it, an interface its addresses, a loopback
// its interface entry.
#include "core/interface/rsvp_cor_if_aging.h"

#include <algorithm>
#include <utility>

#include "basic/backup/rsvp_bas_ha_loopback.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_dsync.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/model/rsvp_bas_data_walk.h"
#include "core/interface/rsvp_cor_if_addr.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_walk.h"
#include "platform/maintenance.h"
#include "scheduler/rsvp_bas_job.h"

// Removes local addresses, loopbacks and LSPs that the interface manager no longer confirms, as a
// background job that works in slices. Each call of RSVP_IFM_BkgdProcVerifyAged takes up the step
// stored in the job: the LSR-ID, then the interface addresses, then the loopbacks. The job also
// holds the positions at which the walks resume, so an interrupted step goes on where it stopped.
// The steps compare the version stamp of a record with ifmVersion, and the counts in verifyCount
// go to the statistics after the last step.
static constexpr RSVP_SOURCE_S kSource{1204, "rsvp_cor_if_aging"};

// The budget of one call, in records looked at rather than records deleted.
static constexpr uint32_t kPerSlice = 200;

// The value 2 is no step. A job that carries it, or any other unlisted value, is ended by
// RSVP_IFM_BkgdProcVerifyAged without doing anything.
uint32_t RSVP_IsNeedProcSubType(uint32_t step, RSVP_LOCAL_DATA_S *)
{
    return step == RSVP_IFM_AGING_LSR_ID || step == RSVP_IFM_AGING_INTERFACES || step == RSVP_IFM_AGING_LOOPBACKS;
}

// Marks a record that this verification missed; true when the one before had missed it too.
static bool IsAged(uint32_t stamp, uint8_t *mark, const RSVP_LOCAL_DATA_S *local)
{
    // The mark is touched only when the stamp is stale. With ifmVersion 8, stamp 7 and mark 0 the
    // result is false and the mark becomes 1; the next stale check finds that 1 and returns true.
    // A matching stamp does not reset the mark here.
    return stamp != local->interface.ifmVersion && std::exchange(*mark, 1) != 0;
}

// Returns 1 whether or not the LSP matched or its deletion worked, so that every LSP visited
// counts towards the slice and one failure does not stop the walk.
static uint32_t DeleteIfEndingAtLsrId(RSVP_PSB_S *psb, void *, RSVP_LOCAL_DATA_S *local)
{
    if (psb->leafKey.subLsp.leafDest != local->LsrId)
        return 1;
    RSVP_ASSERT("an LSP ends at the LSR-ID, which is no local address any more");
    RSVP_IfmBlackBox(local, "[VERIFY]<INFO>[IFMLIB]LsrId aged, lsrId = 0x%x.\r\n", local->LsrId);
    if (RSVP_DeleteLsp(&psb, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "[VERIFY]<ERR>[IFMLIB]Verify aged lsrid state, delete lsp failed.");
    return 1;
}

void RSVP_IFM_ProcessAgingLsrId(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return;
    RSVP_LOCAL_INTERFACE_S &own = local->interface;
    // Kept in the job because the walk may take several calls. After the first one isLsrIdLocal is
    // already 0, so the test below could not succeed again and the remaining LSPs would be left.
    uint32_t &hasAged = job->param[0];
    RSVP_TRACE(RSVP_DBG_EVENT, "[VERIFY]<INFO>[IFMLIB]Verify aged lsrid state = %u.", own.lsrIdAgingState);
    // IsAged stands before the test of isLsrIdLocal, so a missed LSR-ID is marked even if it is
    // not local at the moment.
    if (hasAged == 0 && IsAged(own.lsrIdVer, &own.lsrIdAgingState, local) && local->path.isLsrIdLocal == 1) {
        hasAged = 1;
        own.verifyCount.lsrIdAged = 1;
        local->path.isLsrIdLocal = 0;
        RSVP_TRACE(RSVP_DBG_EVENT, "LSRID Is None-Local Address!");
    }
    const bool isDeleting = hasAged != 0 && local->path.isLsrIdLocal == 0; // unless it has been reported again
    if (!isDeleting ||
        RSVP_WalkPsbSlice(&job->resumeLeaf, kPerSlice, DeleteIfEndingAtLsrId, nullptr, local) == RSVP_BKGD_COMPLETE)
        job->step = RSVP_IFM_AGING_INTERFACES;
}

uint32_t RSVP_IFM_ProcessAgingIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}) || !RSVP_IsOrdinaryIf(ifEntry))
        return 0;
    // Taken before the loop, because deletions may shorten the list while the caller needs the
    // number of addresses examined.
    const uint32_t count = RSVP_ListSize(ifEntry->addrList);
    for (RSVP_ADDR_S &addr : ifEntry->addrList) {
        if (!IsAged(addr.ifmVer, &addr.agingState, local))
            continue;
        // Copied for the log below, since RSVP_DelIpAddr may free the record.
        const uint32_t address = addr.address;
        RSVP_DelIpAddr(ifEntry, &addr, local);
        RSVP_CountUp(local->interface.verifyCount.agedAddr);
        RSVP_IfmBlackBox(local, "[VERIFY]<INFO>[IFMLIB]Ipaddr aged, ifIndex = %u, ipAddr = 0x%x.\r\n", ifEntry->IfIndex,
                         address);
    }
    return count;
}

uint32_t RSVP_IFM_ProcessAgingLoopback(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}) || loopback->ifIndex == RSVP_NO_IF)
        return 0;
    if (!IsAged(loopback->ifmVer, &loopback->agingState, local))
        return 1;
    RSVP_DeleteLoopbackIfEntry(loopback->ifIndex, local);
    // Cleared before the backup call, so that the emptied record is what gets passed on. The
    // ifIndex stays, and the log still uses it.
    loopback->address = loopback->prefixLen = loopback->vrfIndex = 0;
    const uint32_t ret = RSVP_HA_RealBkpUpdateLoopback(loopback, local);
    RSVP_IfmBlackBox(local, "[VERIFY]<INFO>[IFMLIB]Loopback aged, ifIndex = %u. ret = %u\r\n", loopback->ifIndex, ret);
    return 1;
}

void RSVP_IFM_LibIntfAgingOver(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    // The counters are only read here. Rows with a count of 0 are handed on as well.
    const RSVP_IFM_VERIFY_COUNT_S &found = local->interface.verifyCount;
    // clang-format off
    const struct {
        uint32_t dataType;
        uint32_t kind;
        uint32_t count;
    } rows[] = {
        {RSVP_DSYNC_LSR_ID,      DS_UPDATED, found.lsrIdUpdated},
        {RSVP_DSYNC_LSR_ID,      DS_REMOVED, found.lsrIdAged},
        {RSVP_DSYNC_IF_STATE,    DS_UPDATED, found.stateChanged},
        {RSVP_DSYNC_IF_MTU,      DS_UPDATED, found.mtuChanged},
        {RSVP_DSYNC_IF_ADDR,     DS_ADDED,   found.firstAddr},
        {RSVP_DSYNC_IF_ADDR,     DS_UPDATED, found.addedAddr},
        {RSVP_DSYNC_IF_ADDR,     DS_REMOVED, found.agedAddr},
        {RSVP_DSYNC_TE_LINK,     DS_UPDATED, found.teLink[0]},
        {RSVP_DSYNC_TE_LINK + 1, DS_ADDED,   found.teLink[1]},
        {RSVP_DSYNC_TE_LINK + 2, DS_ADDED,   found.teLink[2]},
        {RSVP_DSYNC_TE_LINK + 3, DS_UPDATED, found.teLink[3]},
    };
    // clang-format on
    for (const auto &row : rows)
        RSVP_DSYNC_AddDataStatistics({row.dataType}, row.kind, row.count, local);
}

static constexpr RSVP_JOB_DEF_S kAgingJob{.jobType = RSVP_JOBTYPE_SLOW_LOWER};

// The job starts at the LSR-ID, whatever the kind; later steps are reached only through job->step.
uint32_t RSVP_CreateIfmVerifyAgedJob(uint32_t kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[VERIFICATION]<INFO>[IFMLIB]Create ifm verification aged job. Type %d\r\n", kind);
    return RSVP_StartJob(kAgingJob, {.kind = kind, .step = RSVP_IFM_AGING_LSR_ID}, local);
}

uint32_t RSVP_IFM_BkgdProcVerifyAged(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[VERIFY]<INFO>[IFMLIB]Verify aged proc, type = %u.", job->step);
    if (RSVP_IsNeedProcSubType(job->step, local) == 0)
        return RSVP_BKGD_COMPLETE;
    // This step uses a call of its own. Even when it has just finished, the job continues, and the
    // next call finds the step already moved on.
    if (job->step == RSVP_IFM_AGING_LSR_ID) {
        RSVP_IFM_ProcessAgingLsrId(job, local);
        return RSVP_BKGD_CONTINUE;
    }

    uint32_t left = kPerSlice; // both steps share the slice
    if (job->step == RSVP_IFM_AGING_INTERFACES) {
        const auto age = [&left](RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *instance) {
            const uint32_t count = RSVP_IFM_ProcessAgingIfEntry(ifEntry, instance);
            // The minimum keeps the unsigned budget from wrapping: an interface with 250 addresses
            // takes 200 down to 0. If the interfaces used 150 in this call, the loopbacks get 50.
            left -= std::min(left, count);
            return count;
        };
        if (RSVP_WalkSlice(local->interface.ifTree, job->resumeIndex, kPerSlice, age, local) == RSVP_BKGD_CONTINUE)
            return RSVP_BKGD_CONTINUE;
        job->step = RSVP_IFM_AGING_LOOPBACKS;
        // The position belonged to the interface tree; the loopback tree has to be walked from its
        // start.
        job->resumeIndex = 0;
    }
    if (RSVP_WalkSlice(local->interface.loopbackTree, job->resumeIndex, left, RSVP_IFM_ProcessAgingLoopback, local) ==
        RSVP_BKGD_CONTINUE)
        return RSVP_BKGD_CONTINUE;
    // Reached only when both walks are complete, so the state does not become idle while records
    // are still to be checked.
    local->interface.verifyState = RSVP_IFM_VERIFY_IDLE;
    RSVP_IFM_LibIntfAgingOver(local);
    return RSVP_BKGD_COMPLETE;
}
