// Settings, queries and actions of the configuration framework.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcSmpMsg(uint32_t senderCid, const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
