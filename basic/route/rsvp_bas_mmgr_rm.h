// The reliable channel to the route manager.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_RM_APPLY_SERVICE = 0xC0000;
uint32_t RSVP_RM4CreateReliabilityInstance(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendCtrlMsgToRM4(uint32_t operation, RSVP_LOCAL_DATA_S *local);
