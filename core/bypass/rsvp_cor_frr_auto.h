// Automatic bypass tunnels.
#pragma once
#include "include/rsvp_fwd.h"

// Of one interface, or of all that follow the global setting when the index is RSVP_NO_IF.
uint32_t RSVP_ProcAutoFrrEnable(uint32_t ifIndex, uint32_t kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAutoFrrDisable(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// Answers of path computation: is there a path for a better bypass, has the TE database changed, and whose are the next
// hops of an LSP with node protection?
uint32_t RSVP_ProcAutoUpgradePreCalcResult(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                           RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTEDBVersionResponseMsg(uint32_t version, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcAutoFrrForNextHopFrrSwitch(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
