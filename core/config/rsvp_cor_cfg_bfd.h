// Configuration of BFD and of P2MP on interfaces.
#pragma once
#include "include/rsvp_fwd.h"

// From the global record and from that of an interface, for every operation on them.
void RSVP_CfgGlobalBfdSet(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_CfgIfBfdSet(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgOnIfP2mpAbility(RSVP_IFENTRY_S *ifEntry, uint32_t forward, uint32_t configured,
                                 RSVP_LOCAL_DATA_S *local);
