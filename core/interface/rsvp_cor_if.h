// Addresses of interfaces, as the interface manager reports them.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_Ipaddrs(const uint32_t *a, const uint32_t *b);
uint32_t RSVP_DelIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);
