// Packets from the pipe of the socket service.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_PipeRecv(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local);
