// The job that hands everything over again to one instance: another one, or the other side of this one.
#pragma once
#include "include/rsvp_fwd.h"

// 'isSwitchover' 0: a verification, which has time. RSVP_EXISTS: it goes on, with the version of now.
uint32_t RSVP_HA_CreateRsvpDiSmoothJob(uint32_t pid, uint32_t isSwitchover, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsRsvpDiSmoothJobRunning(uint32_t pid, RSVP_LOCAL_DATA_S *local);
void RSVP_CancelRsvpDiSmoothJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdRsvpDiSmooth(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Its phases, and its end.
uint32_t RSVP_HA_BkgdRsvpDiSmoothNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdRsvpDiSmoothSession(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdRsvpDiSmoothEnd(RSVP_JOB_CB_S *job, RSVP_DI_RSVP_CB_S *instance, uint32_t pid,
                                     RSVP_LOCAL_DATA_S *local);
// What one session has for instance 'pid' and 'version' has not seen yet: the messages of its LSPs, and the received
// ones in its caches. 'count' rises by each that is sent.
uint32_t RSVP_HA_RsvpDiSmoothLsp(RSVP_SESSIONENTRY_S *session, uint32_t pid, uint32_t *count, uint16_t version,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RsvpDiSmoothCache(RSVP_SESSIONENTRY_S *session, uint32_t pid, uint32_t *count, uint16_t version,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RsvpDiSmoothPsbTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
