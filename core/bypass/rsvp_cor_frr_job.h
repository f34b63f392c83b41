// Background jobs that carry the change of one bypass tunnel, or of one protected interface, to its LSPs. Each serves a
// queue in RSVP_LOCAL_BYPASS_S and ends when that is empty. A creator returns RSVP_OK also when its job runs already.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // results of the step that a job takes for one bypass or interface
    RSVP_FRR_STEP_DONE = 1,
    RSVP_FRR_STEP_MORE = 2, // the slice is used up
};

inline constexpr uint32_t RSVP_FRR_MOST_VISITS = 1024; // LSPs per slice, those that need nothing included

// Queues the bypass. Its LSPs are unbound on the interfaces that are marked for it.
uint32_t RSVP_CreateBypassUnBindJob(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// An automatic bypass has come up: the same job binds the LSPs that wait for it.
uint32_t RSVP_CreateBypassBindJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcUnBind(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Bound LSPs signal the new MTU of their bypass.
uint32_t RSVP_CreateBypassMtuChgJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcBypMtuChg(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgProcMtuChgInBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Bound LSPs follow the new route or affinities of their bypass, and select again.
uint32_t RSVP_CreateBypassAttributeChgJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcBypAttributeChg(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgProcAttriChgInBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// The bypasses of the interface have changed: its LSPs look for a better one. Nothing on the slave. In the job's block
// 'ifIndex' is the interface in work and 'resumeLeaf' the next LSP there, all zero for the first.
void RSVP_StartBypassChgJob(RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local);
// No job is made during a smoothing.
uint32_t RSVP_CreateFindBypassJob(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgFindBypass(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// The interfaces that follow the global mode of automatic bypasses.
uint32_t RSVP_BkdgFindBypassGlobal(RSVP_JOB_CB_S *job, uint32_t *count, RSVP_LOCAL_DATA_S *local);
