// Packets and control messages from the pipe of the socket service.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_PipeRecv(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPipeMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
