// Configuration: the global settings.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ORLU_CmdIsOpen(RSVP_LOCAL_DATA_S *local); // 1 while diagnosis is on
