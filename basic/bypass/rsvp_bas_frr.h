// Records of fast reroute by facility backup.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyProtIfTree(RSVP_LOCAL_DATA_S *local);

// 1 when a hop of the recorded route uses its local protection. 'rro' may be null.
uint32_t RSVP_IsFrrInuseInRROHop(const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
