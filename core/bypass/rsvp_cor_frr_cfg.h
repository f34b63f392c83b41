// Settings of facility backup.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CfgGlobalAutoFrr(uint32_t mode, RSVP_LOCAL_DATA_S *local); // RSVP_AUTO_FRR_OFF, or the kind
uint32_t RSVP_CfgP2mpAutoFrr(uint32_t isOn, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcFrrTimerWeight(uint32_t weight, RSVP_LOCAL_DATA_S *local);
// The operator asks that all LSPs look for better protection.
uint32_t RSVP_ProcUpgradeBypass(RSVP_LOCAL_DATA_S *local);

// Automatic bypass tunnels of one interface, or of all that follow the global setting when the index is RSVP_NO_IF.
uint32_t RSVP_ProcAutoFrrEnable(uint32_t ifIndex, uint32_t kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAutoFrrDisable(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
