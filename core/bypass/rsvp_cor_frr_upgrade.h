// Better protection by automatic bypass tunnels. A priority is a set of RSVP_PROTECT_ bits without RSVP_PROTECT_MANUAL;
// those that are being asked for stand in the upgrade slots of the PSB's RSVP_TEMP_BIND_INFO_S.
#pragma once
#include "include/rsvp_fwd.h"

// 1 when the LSP could use an automatic bypass of this priority.
uint32_t RSVP_IsValidFrrPriority(const RSVP_PSB_S *psb, uint8_t priority, RSVP_LOCAL_DATA_S *local);
// Asks path computation for a path for each priority above the present protection. RSVP_OK: the attempt goes on with
// the answers. RSVP_ERR: nothing is outstanding, and the caller ends the attempt.
uint32_t RSVP_ProcAutoFrrUpgrade(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAutoUpgradePreCalcResult(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                           RSVP_LOCAL_DATA_S *local);
// Asks the tunnel manager for a bypass for each slot that has a path.
uint32_t RSVP_SendTemCreateAutoUpgradeMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Each cancels the path queries of the upgrade slots and gives up the bypasses that they have asked for: those that are
// no better than the binding, those that the LSP cannot use any more, or all. The first two need a bound PSB.
void RSVP_ClearLowPriReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_ClearInvalidPriReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_ClearAllReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
