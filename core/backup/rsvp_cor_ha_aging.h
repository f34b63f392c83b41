// On the standby: deletes what the last batch did not refresh. Most objects are only marked the first time, and go when
// another batch leaves them out too. LSPs, node-identifier neighbours and interfaces go at once; neighbours stay until
// the master deletes them.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_addr.h"

// RSVP_OK when it runs. Nothing is aged after a batch that was not applied whole.
uint32_t RSVP_HA_StartSlaveAging(RSVP_LOCAL_DATA_S *local);
void RSVP_HA_CancelSlaveAgingJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_IsBkgdProcSlaveAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local); // what is left for it

// One slice of each kind, in the order in which the job serves them: RSVP_BKGD_COMPLETE or RSVP_BKGD_CONTINUE. What was
// aged is reported with the last slice.
uint32_t RSVP_BkgdProcSlaveNodeIdNbrAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveLspAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveBypassAgind(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveNbrAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveSocketAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveIfAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveTrackDropSourceAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSlaveSocketPathAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Their walks
uint32_t RSVP_HA_SlaveAgingNodeIdNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingLsp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingBypass(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingIfEntry(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingSocketPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingSocketPathForOneSock(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_KEY_S *resume,
                                                uint32_t *count, RSVP_LOCAL_DATA_S *local);

// One object: nothing happens when it is fresh. The first answers what that costs of a slice.
uint32_t RSVP_ProcAgingPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcAgingBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
