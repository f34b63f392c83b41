// ResvConf: the confirmation of a Resv, on its way down to the receiver that asked for it.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_SendResvConfMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Comes straight from the neighbour side, not through the session queue.
uint32_t RSVP_CoreProcResvConfMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
