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

// One slice of each kind, in the order in which the job serves them: RSVP_BKGD_COMPLETE or RSVP_BKGD_CONTINUE
uint32_t RSVP_HA_SlaveAgingNodeIdNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingLsp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingBypass(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingSocket(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingIfEntry(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingSocketPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SlaveAgingSocketPathForOneSock(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_KEY_S *resume,
                                                uint32_t *count, RSVP_LOCAL_DATA_S *local);
