// An LSP that runs over its detour, and its way back.
#pragma once
#include "include/rsvp_fwd.h"

// A Resv came on the protected path; its reservation is connected again.
uint32_t RSVP_ProResvMsgWhenDetourFrrInUse(const RSVP_FILTER_SPEC_NODE_S *filter, RSVP_PSB_S *psb,
                                           RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcPsbUpWhenDetourFrrInUse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
