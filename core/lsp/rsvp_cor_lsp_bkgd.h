// Background work on many LSPs at once.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcNbrBfdDown(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
