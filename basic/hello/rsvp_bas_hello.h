// Hello messages: encoded and decoded.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_EncHelloMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
