// The reliable channel to the socket service.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_SocketJobCb(const RSVP_JOB_CB_S *a, const RSVP_JOB_CB_S *b);

uint32_t RSVP_CreateMmgrSockInstance(RSVP_LOCAL_DATA_S *local);
