// Control messages on the pipe of the socket service. Packets come by scheduler/rsvp_sch_pipe.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcPipeMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
