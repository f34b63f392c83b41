// Interfaces and local addresses on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RealBkpUpdateIFEntry(const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RealBkpUpdateAddr(const RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);
