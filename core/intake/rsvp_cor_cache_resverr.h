// ResvErr messages on the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcResverrMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransResvErrMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
