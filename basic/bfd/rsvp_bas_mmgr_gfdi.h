// The reliable channel to fault detection.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CreateGfdiMmgrInst(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendGfdiRegisterMsg(RSVP_LOCAL_DATA_S *local);
