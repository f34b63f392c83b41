// Configuration of interfaces and TE links.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcIfConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgTeLinkOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCfgLmpPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
