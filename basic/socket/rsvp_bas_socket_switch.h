// Sockets of master and standby: the master closes none before the standby has left it, and a new master takes them all
// over.
#pragma once
#include "include/rsvp_fwd.h"

// The master's notice on the standby, and its acknowledgement on the master; both begin with the head of a peer
// message.
uint32_t RSVP_HA_ProcSocketCloseMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSocketCloseAckMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// After a switchover
uint32_t RSVP_RecoverSocket(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateRecoverySocketJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBkgdRecoverSocketJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
void RSVP_SwitchSocketState(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local); // from its state on the standby
