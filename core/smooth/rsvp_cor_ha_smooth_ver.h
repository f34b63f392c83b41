// Smooth versions: which instance stands on the other side of a cache or an LSP, and in which smoothing with it the
// state was last exchanged. They are compared for equality only.
#pragma once
#include "include/rsvp_fwd.h"

// RSVP_NO_PID for an interface that is not known.
uint32_t RSVP_HA_GetRsvpDiPidByIfIndex(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// Stamp a receive cache, and a send cache, with the smoothing version of its core instance.
uint32_t RSVP_HA_UpdateCacheDiActiveSmoothVer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateCacheDiPassiveSmoothVer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // versions of a PSB
    RSVP_DI_VER_PATH_ACTIVE = 1,
    RSVP_DI_VER_RESV_ACTIVE = 2,
    RSVP_DI_VER_PATH_PASSIVE = 3,
    RSVP_DI_VER_RESV_PASSIVE = 4,
};
// 'detourNode' is the hop of a detour's message, null for the LSP's own.
uint32_t RSVP_HA_UpdateLspDiSmoothVer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *detourNode, uint32_t kind,
                                      RSVP_LOCAL_DATA_S *local);
using RSVP_STAMP_PSB = uint32_t(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode, RSVP_LOCAL_DATA_S *local);
RSVP_STAMP_PSB RSVP_HA_UpdatePsbActiveSmthVer;  // its Path was sent
RSVP_STAMP_PSB RSVP_HA_UpdateRsbActiveSmthVer;  // its Resv was sent
RSVP_STAMP_PSB RSVP_HA_UpdatePsbPassiveSmthVer; // its Path was received
RSVP_STAMP_PSB RSVP_HA_UpdateRsbPassiveSmthVer; // its Resv was received

// The neighbour has signalled the LSP. With one-to-one backup the versions above do not tell which hop did.
void RSVP_HA_RenewHop(RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);

// The instance that carries the messages of the LSP itself on one side.
uint32_t RSVP_OwnerOfDownstream(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_OwnerOfUpstream(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// 0 when the neighbour has restarted since the state was learnt: graceful restart decides on it then.
enum : uint32_t {
    RSVP_GR_VER_DOWNSTREAM = 1,
    RSVP_GR_VER_UPSTREAM = 2,
};
uint32_t RSVP_CheckLspGrVer(const RSVP_PSB_S *psb, uint32_t side, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckCacheGrVer(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
