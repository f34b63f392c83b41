// The RecoveryPath message.
#pragma once
#include "include/rsvp_fwd.h"

// Forms one for the PSB and hands it to the neighbour side. Nothing is tried again here.
uint32_t RSVP_SndRecoveryPathTransMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// On success the message's RRO is the PSB's: take it out before the message is freed.
uint32_t RSVP_FormRecoveryPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// The ERO as the previous hop may have sent it: this router's hops, then those that are left.
uint32_t RSVP_AddEroInPathMsg(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
