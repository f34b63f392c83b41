// Background jobs of facility backup that concern every protected LSP or interface.
#pragma once
#include "include/rsvp_fwd.h"

// Every protected LSP selects its bypass anew, from the session 'start' on; null: all. RSVP_EXISTS while the job runs.
// Nothing on the slave, which only copies the master's bindings.
uint32_t RSVP_CreateBypassUpgradeJob(const RSVP_SESSION_KEY_S *start, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgUpgradeAllBypass(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// Forgets the PSB's last selection, so that the next attempt is a whole one.
uint32_t RSVP_BkdgUpgradeProcPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Ends the search for bypasses and the upgrade, with its timers.
void RSVP_CancelFrrBindingJob(RSVP_LOCAL_DATA_S *local);

// Automatic bypass tunnels of an interface that are no longer wanted; all interfaces when the index is RSVP_NO_IF.
uint32_t RSVP_CreateDelAutoFrrJob(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgDelAutoFrr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// P2MP LSPs leave their automatic bypass tunnels.
uint32_t RSVP_CreateDelP2mpAutoFrrJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgDelP2mpAutoFrr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// RSVP_FRR_STEP_DONE, or RSVP_FRR_STEP_MORE when 'count' has reached the limit of a slice. The record may be deleted.
uint32_t RSVP_ProcIfDisableAuto(RSVP_PROT_IF_INFO_S *protIf, uint32_t *count, bool isP2mpOnly,
                                RSVP_LOCAL_DATA_S *local);
// The same for all interfaces from '*resumeIfIndex' on: RSVP_BKGD_COMPLETE or RSVP_FRR_STEP_MORE.
uint32_t RSVP_ProcGlobalDiableAuto(uint32_t *count, uint32_t *resumeIfIndex, bool isP2mpOnly, RSVP_LOCAL_DATA_S *local);

// Paths with fast reroute carry their bandwidth in another form from now on.
uint32_t RSVP_CreateFrrBwForCompatibleRefreshJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdFrrBwForCompatibleRefresh(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// The LSPs of an interface are held against its new bypass attributes. One job for each interface.
uint32_t RSVP_CreateBypassAttrOnInterfaceChgJob(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBypassAttrOnInterfaceChange(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
