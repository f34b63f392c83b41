// Path: what the core makes of a received one, and what it sends downstream.
#pragma once
#include "include/rsvp_fwd.h"

// Hands the block's Path to the neighbour side, which sends it.
uint32_t RSVP_SendPathMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
