// ResvTear messages on the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcResvTearMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransResvTearMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
