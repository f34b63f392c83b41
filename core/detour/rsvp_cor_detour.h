// One-to-one backup: all detours of the router.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_CreateDisableDetourJob(RSVP_LOCAL_DATA_S *local);
