// One peer at each tick. The same timer triggers the job scheduler when no job message has come since the last tick.
#include "scheduler/rsvp_bas_timer_flow.h"

#include <iterator>

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_timer_slot.h"
#include "include/rsvp_type_instance.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/job.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer_flow"};

static constexpr uint32_t kFlowReleaseMs = 30000;

static constexpr RSVP_TIMER_DEF_S kFlowReleaseTimer{.slot = RSVP_TIMER_FLOW_RELEASE,
                                                    .ms = kFlowReleaseMs,
                                                    .isPeriodic = true,
                                                    .option = RSVP_TIMER_OPTION_NONE,
                                                    .refused = "RSVP fail to create Flow release timer."};

uint32_t RSVP_StartFlowReleaseTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->frame.flowReleaseTimer != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Flow release timer existed!\r\n");
        return RSVP_ERR;
    }
    if (RSVP_StartTimer(&local->frame.flowReleaseTimer, kFlowReleaseTimer, local) != RSVP_OK)
        return RSVP_ASSERT("no flow release timer");
    return RSVP_OK;
}

uint32_t RSVP_ProcJobTrigFlowRelTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if ((local->frame.JobFlag & 1) == 0)
        ZIB_JOB_TriggerSchedule(local->frame.jobLib); // no self-message since the last tick
    local->frame.JobFlag &= 0xFE;
    RSVP_ProcFlowReleaseTimer(local);
    return RSVP_OK;
}

uint32_t RSVP_APPMMGR_ProcessFlowctrlRelease(MmgrInst *inst, RSVP_LOCAL_DATA_S *local)
{
    return inst ? APPMMGR_ProcessFlowctrlRelease(inst, local) : RSVP_OK;
}

static void ReleaseInstances(RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        RSVP_APPMMGR_ProcessFlowctrlRelease(instance.inst, local);
}

void RSVP_ProcFlowReleaseTimer(RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kInstances = 3; // the one step that is not a single peer
    if (RSVP_AnyNull({local}))
        return;
    const RSVP_LOCAL_PEERS_S &peers = local->peers;
    MmgrInst *const cycle[] = {
        peers.tem.inst, peers.lsc.inst, peers.cspf.inst,       nullptr,       local->socket.sockMmgrInst,
        peers.sspInst,  peers.ifm.inst, local->backup.haiInst, peers.rm.inst, local->bfd.bfdInst,
        peers.gfd.inst,
    };
    uint32_t &step = local->frame.FlowReleaseProcCnt;
    if (step == kInstances)
        ReleaseInstances(local);
    else if (step < std::size(cycle))
        RSVP_APPMMGR_ProcessFlowctrlRelease(cycle[step], local);
    step = step + 1 < std::size(cycle) ? step + 1 : 0;
}
