// Switches of features for the whole instance: path computation, P2MP TE, the MPLS TE site with its fast-reroute
// settings, the MPLS defaults, loopbacks, and the micro-isolation CAR. The handlers take live and stored records alike.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcCfgCsfpEnable(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_P2MP_JOB_OWED = 2; // P2mpTeJobFlag
uint32_t RSVP_CfgP2mpTeSet(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// Tears all P2MP LSPs in the background, unless P2MP TE is enabled. RSVP_EXISTS while that is under way.
uint32_t RSVP_CreateP2mpTeJob(RSVP_LOCAL_DATA_S *local);

// Deleting it resets all LSPs.
uint32_t RSVP_CfgDamViewRsvpVMplsTeSite(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSrlgUpdate(uint32_t mode, RSVP_LOCAL_DATA_S *local); // an unknown mode changes nothing
void RSVP_ProcMplsPathSelectionCfg(uint8_t selection, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcMplsCommDefaultCfg(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SaveMplsDefRecord(const uint8_t *record, RSVP_LOCAL_DATA_S *local);

// Ignored while the capacity values allow no loopbacks.
uint32_t RSVP_ProcLoopbackConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcMicroCarCapability(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// Brings the sockets in line with the capability, from the first one again when the job runs already.
inline constexpr uint32_t RSVP_MICRO_CAR_NO_SOCKET = 8;
uint32_t RSVP_CreateMicroCarJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcMicroCarCapabilityJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
