// Agreement with the other instances of the router after a switchover.
#pragma once
#include "include/rsvp_fwd.h"

// Null when the instance is not known.
const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiActiveSmoothInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // versions of a block, by side of the LSP and of the agreement
    RSVP_DI_VER_PATH_ACTIVE = 1,
    RSVP_DI_VER_RESV_ACTIVE = 2,
    RSVP_DI_VER_PATH_PASSIVE = 3,
    RSVP_DI_VER_RESV_PASSIVE = 4,
};
uint32_t RSVP_HA_UpdateLspDiSmoothVer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *detourNode, uint32_t kind,
                                      RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_RunRsvpDiActiveSmoothFsm(uint32_t event, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunRsvpDiPassiveSmoothFsm(uint32_t event, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
// Neighbours of an instance that went down are cleaned up unless it comes back in time.
uint32_t RSVP_HA_StartRsvpDiCleanUpTimer(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelRsvpDiCleanUpTimer(uint32_t pid, RSVP_LOCAL_DATA_S *local);
// Between the two sides of this instance. 'isSwitchover' 0: a verification.
uint32_t RSVP_HA_StartRsvpDiInternalSmooth(uint32_t isSwitchover, RSVP_LOCAL_DATA_S *local);
// Everything learned through an instance that is no longer deployed.
void RSVP_HA_DelLspOfOneInstance(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelDelLspOfOneInstanceJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
// Shortens the timer that cleans up after another instance to what the refresh period asks for.
void RSVP_RefreshDiCheanUpTimer(uint32_t refreshMs, TimerId timer, RSVP_LOCAL_DATA_S *local);

// The same for the previous hop of the PSB or, when 'psb' is null, for the sender of 'msg'.
void RSVP_RefreshUpNbrDiCheanUpTimer(const RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_RefreshDownNbrDiCheanUpTimer(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // for its next hop

// Stamp a receive cache, and a send cache, with the smoothing version of its core instance.
uint32_t RSVP_HA_UpdateCacheDiActiveSmoothVer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateCacheDiPassiveSmoothVer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
