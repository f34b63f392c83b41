// Settings of facility backup.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CfgGlobalAutoFrr(uint32_t mode, RSVP_LOCAL_DATA_S *local); // RSVP_AUTO_FRR_OFF, or the kind
uint32_t RSVP_CfgP2mpAutoFrr(uint32_t isOn, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcFrrTimerWeight(uint32_t weight, RSVP_LOCAL_DATA_S *local);
