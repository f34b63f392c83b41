// The reliable channel to the system supervisor.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CreateSspMmgrInst(RSVP_LOCAL_DATA_S *local);
