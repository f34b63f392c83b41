// Configuration of BFD and of P2MP on interfaces.
#pragma once
#include "include/rsvp_fwd.h"

// From the global record and from that of an interface, for every operation on them.
void RSVP_CfgGlobalBfdSet(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_CfgIfBfdSet(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcIfBfdCfgCreateOrSet(const uint8_t *record, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteIfBfdCfg(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local); // it inherits the global settings again

// P2MP LSPs may use the interface while it can forward them and 'isBlocked' is 0. When that ends, a job removes them.
uint32_t RSVP_CfgOnIfP2mpAbility(RSVP_IFENTRY_S *ifEntry, uint32_t canForward, uint32_t isBlocked,
                                 RSVP_LOCAL_DATA_S *local);
