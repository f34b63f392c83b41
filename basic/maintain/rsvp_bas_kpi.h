// Performance metrics.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_InitPmLib(RSVP_LOCAL_DATA_S *local);
void RSVP_PmLibDeInit(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_KpiRegister(RSVP_LOCAL_DATA_S *local);
