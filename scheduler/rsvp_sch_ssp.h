// Orders of the system supervisor.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcSspHaMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
