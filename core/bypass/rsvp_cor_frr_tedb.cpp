// A change of the TE database may allow better bypasses and detours. Its version is polled; the search begins when the
// database has stood still for three answers, or at the latest with the tenth after the change.
#include "core/bypass/rsvp_cor_frr_tedb.h"

#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "core/bypass/rsvp_cor_frr_sweep.h"
#include "core/bypass/rsvp_cor_frr_timer.h"
#include "core/detour/rsvp_cor_detour_job.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1136, "rsvp_cor_frr_tedb"};

uint32_t RSVP_ProcFrrTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP upgrade bypass timer.");
    local->bypass.frrTimer = 0;
    if (!RSVP_FindGlobalJob(RSVP_JOB_UPGRADE_BYPASS, local) && local->bypass.upgradeTimer == 0)
        RSVP_QueryTEDBVersion(local);
    RSVP_StartFrrUpgradeTimer(local);
    return RSVP_OK;
}

// Returns true when it is time for the upgrade.
static bool CountAnswer(RSVP_LOCAL_BYPASS_S &own, uint32_t version)
{
    constexpr uint32_t kQuietAnswers = 3;
    constexpr uint32_t kMostAnswers = 10;
    const bool isPending = own.isTedbChgPending != 0;
    if (isPending)
        RSVP_CountUp(own.WaitUpgrdTimes);
    if (version == own.TEDBVersion) {
        if (isPending)
            RSVP_CountUp(own.TedbNoChgTimes);
        return own.TedbNoChgTimes >= kQuietAnswers;
    }
    own.TEDBVersion = version;
    if (own.WaitUpgrdTimes >= kMostAnswers)
        return true;
    own.TedbNoChgTimes = 0;
    own.isTedbChgPending = 1;
    return false;
}

void RSVP_ProcQueryTEDBVersionResponseMsg(uint32_t version, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_LOCAL_BYPASS_S &own = local->bypass;
    RSVP_TRACE(RSVP_DBG_FRR, "Cspf response TEDB version(LocalVer: %u, NewVer: %u)", own.TEDBVersion, version);
    if (CountAnswer(own, version) && RSVP_CreateBypassUpgradeJob(nullptr, local) == RSVP_OK) {
        if (RSVP_CreateAllDeoutrLspJob(local) != RSVP_OK)
            return; // the change stays pending for the next answer
        own.BaseTEDBVersion = version;
        own.TedbNoChgTimes = 0;
        own.WaitUpgrdTimes = 0;
        own.isTedbChgPending = 0;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Refresh the Frr timer(%u, %u, %u, %u).", own.TedbNoChgTimes, own.isTedbChgPending,
               own.WaitUpgrdTimes, own.BaseTEDBVersion);
    RSVP_StartFrrUpgradeTimer(local);
}
