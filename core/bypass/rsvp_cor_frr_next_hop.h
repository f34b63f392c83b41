// An automatic bypass does not protect a node that has itself switched the LSP to a bypass.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"

// 1 when the RRO shows "local protection in use" at an address of the next hop. 'rro' may be null.
uint32_t RSVP_IsNextHopFrrSwitch(const RSVP_CHECK_RESULT_S *hops, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
// '*out' is the PSB that the answer names, when there is one; RSVP_OK when it is up and protected.
uint32_t RSVP_CheckIfValidQueryLsrIDRsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PSB_S **out, RSVP_LOCAL_DATA_S *local);
// Path computation tells whose the hops of an LSP with node protection are.
void RSVP_ProcAutoFrrForNextHopFrrSwitch(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
