// Aging of what an instance has not named in its smoothing: send caches, references to node-identifier neighbours, and
// the white list of path sources.
#pragma once
#include "include/rsvp_fwd.h"

// Send caches. RSVP_EXISTS leaves the running job alone.
uint32_t RSVP_HA_CreateRsvpDiAgingJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelDiAgingJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsRsvpDiAgingJobRunning(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdRsvpDiAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// Asks for the second aging of what the last one has only marked: nobody else does, and if the tear was lost, it would
// be refreshed for ever.
void RSVP_VerifyMarkedCaches(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
// The end of the aging, and of the smoothing with the instance.
void RSVP_FinishRsvpDiAging(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
// Aging spares a cache that a restarted neighbour has not got back yet. Once it has, the core is asked for it again.
void RSVP_AgeAfterRestart(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Both return how many caches of the session are removed; 'statistics' may be null.
using RSVP_AGE_SENT = uint32_t(uint32_t pid, RSVP_SESSIONENTRY_S *session, uint16_t version,
                               RSVP_DI_RSVP_CB_S *instance, RSVP_DI_PARTNER_STAT_S *statistics,
                               RSVP_LOCAL_DATA_S *local);
RSVP_AGE_SENT RSVP_HA_RsvpDiAgingSessionSndPathCache;
RSVP_AGE_SENT RSVP_HA_RsvpDiAgingSessionSndResvCache;
// 0 spares it: the LSP of this instance is up.
uint32_t RSVP_HA_CheckIsDiCacheNeedAging(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// The last cache that was removed, for the event log at the end. 'kind' is RSVP_CACHE_PATH_SEND or
// RSVP_CACHE_RESV_SEND.
void RSVP_FillAgingCacheInfo(RSVP_DI_AGED_CACHE_INFO_S *info, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordLatestAgingCacheInfo(uint32_t kind, uint32_t removed, const RSVP_DI_AGED_CACHE_INFO_S *info,
                                     RSVP_DI_PARTNER_STAT_S *statistics, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_RsvpDiFillAgingLogCacheInfo(char *text, uint32_t size, uint32_t kind, RSVP_DI_PARTNER_STAT_S *statistics,
                                         RSVP_LOCAL_DATA_S *local); // and frees the record
void RSVP_HA_RsvpDiRecordCacheAgingLog(const RSVP_DI_RSVP_CB_S *instance, RSVP_DI_PARTNER_STAT_S *statistics,
                                       RSVP_LOCAL_DATA_S *local);

// Node-identifier neighbours of the first instance that 'pid' has not reported again.
uint32_t RSVP_HA_RsvpDiAgingNodeIdNbr(uint32_t pid, RSVP_LOCAL_DATA_S *local);

// Sessions on the white list that no Path has renewed since the switchover. Nothing before every other instance has
// ended its smoothing.
uint32_t RSVP_HA_IsOtherRsvpDiSmoothEnd(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_TryStartPathWlAgingJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdProcPathWlAgingJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
