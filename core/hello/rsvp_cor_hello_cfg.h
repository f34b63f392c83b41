// The operator's settings of hello and graceful restart.
#pragma once
#include "include/rsvp_fwd.h"

// The interval is in seconds, of which the low 8 bits count.
uint32_t RSVP_CfgGlobalHello(uint32_t isEnabled, uint32_t lostCount, uint32_t interval, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCfgIfHello(uint32_t ifIndex, uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcIfHelloEnable(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// The sessions end at their next expiry.
void RSVP_ProcIfHelloDisable(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

// Times in seconds. Graceful restart is also the switch of the Hellos between LSR-IDs.
uint32_t RSVP_CfgGlobalGr(uint32_t isEnabled, uint32_t recoveryTime, uint32_t restartTime, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGrSupportEnable(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGrSupportDisable(RSVP_LOCAL_DATA_S *local);
