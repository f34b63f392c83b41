// Timers that pace fast reroute: when LSPs are moved to better bypass tunnels, when an unanswered binding is tried
// again, when changed attributes of an interface are applied.
#pragma once
#include "include/rsvp_fwd.h"

// Asks for the version of the TE database after an interval that backs off.
void RSVP_StartFrrUpgradeTimer(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_StartRecallBindingTimer(RSVP_PSB_S *psb, uint32_t baseMs, RSVP_LOCAL_DATA_S *local);
void RSVP_StopRecallBindingTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // the retries begin anew

// The upgrade goes on after 'ms', from the bypass 'resume' or, for null, from the first. A running timer is kept.
uint32_t RSVP_CreateBypassUpgradeTimer(const RSVP_SESSION_KEY_S *resume, uint32_t ms, RSVP_LOCAL_DATA_S *local);
void RSVP_StopBypassUpgradeTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBypassUpgradeTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Fewer upgrades per second when path computation does not answer within a second.
uint32_t RSVP_CreateBypassUpgradeRateTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_StopBypassUpgradeRateTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBypassUpgradeRateTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Changes of an interface's bypass attributes within 3 seconds are applied together.
uint32_t RSVP_BypassAttrOnInterfaceChgTimer(uint32_t ifIndex, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_StopRsvpFrrAttrTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBypassAttrOnInterfaceChgTimer(void *param, RSVP_LOCAL_DATA_S *local);
