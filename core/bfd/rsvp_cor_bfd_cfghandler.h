// BFD settings, global and by interface.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_BFD_SetBfdParamWithDefaultValue(RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
