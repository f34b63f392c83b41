// Addresses of interfaces, as the interface manager reports them.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_Ipaddrs(const uint32_t *a, const uint32_t *b);
uint32_t RSVP_DelIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);

enum : uint32_t {
    RSVP_IF_EV_ENABLE = 1,
    RSVP_IF_EV_DISABLE = 4,
    RSVP_IF_EV_INFO = 5,
    RSVP_IF_EV_UNSUBSCRIBED = 7,
};
// The subscription of one interface at the interface manager.
uint32_t RSVP_IfFsm(uint32_t event, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
