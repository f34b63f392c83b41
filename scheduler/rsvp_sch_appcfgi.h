// Settings, queries and actions of the configuration framework.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcSmpMsg(uint32_t senderCid, const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// A copy of a request that is to be answered later, or null. The caller frees it with DMS_MsgFree.
uint8_t *RSVP_CopyRecvSMPMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
