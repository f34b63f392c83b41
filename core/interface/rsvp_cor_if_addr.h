// The IPv4 addresses of an interface, as the interface manager reports them. A main address gets a socket; LSPs go with
// the main address of their interface, and with the address at which they end.
#pragma once
#include <span>

#include "include/rsvp_fwd.h"

struct RSVP_IFM_ITEM_S;

int32_t RSVP_Compare_Ipaddrs(const uint32_t *a, const uint32_t *b);

// The entries of an item of addresses.
uint32_t RSVP_IfmAddrCount(const RSVP_IFM_ITEM_S *item);
RSVP_IFM_ADDR_S RSVP_IfmAddr(const RSVP_IFM_ITEM_S *item, uint32_t index);

// Makes the stored addresses agree with the item. The result is that of the last address added, or else of the last
// one compared.
uint32_t RSVP_ParseIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);

// Its steps. The first deletes 'addr' or else clears the address of the reported entry that matches it.
uint32_t RSVP_UpdateIfAddrList(RSVP_IFENTRY_S *ifEntry, std::span<RSVP_IFM_ADDR_S> reported, RSVP_ADDR_S *addr,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, const RSVP_IFM_ADDR_S *reported,
                        RSVP_LOCAL_DATA_S *local);
// RSVP_ERR also for an address that is stored but gets no socket.
uint32_t RSVP_AddIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *reported, RSVP_LOCAL_DATA_S *local);
// Frees the record, or leaves that to the end of its socket.
uint32_t RSVP_DelIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);
void RSVP_RemoveMainIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
