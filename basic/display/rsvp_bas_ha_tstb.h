// The front end of the displays and actions that the configuration framework asks for.
#pragma once
#include "include/rsvp_fwd.h"

// Each handles one request and sends its response.
uint32_t RSVP_ProcQueryRequestCmd(uint32_t senderCid, void *request, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcActionRequestCmd(uint32_t senderCid, void *request, RSVP_LOCAL_DATA_S *local);
