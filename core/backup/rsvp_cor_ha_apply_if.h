// On the standby: interfaces and local addresses as the master has them. Ordinary interfaces come with this copy's own
// configuration; the master only tells their state. TE links are made here.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HA_IFADDR_S;
struct RSVP_HA_IFENTRY_S;
struct RSVP_PEER_TLV_S;

uint32_t RSVP_HA_RcvRealBackupIfEntry(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateIfEntry(const RSVP_HA_IFENTRY_S &read, RSVP_LOCAL_DATA_S *local);
// The master has it no more. Only this copy's own configuration can keep it.
void RSVP_HA_FreeIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// From now on the interface has the addresses that were read, and no others.
uint32_t RSVP_HA_UpdateIfAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_HA_IFENTRY_S &read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_InsertHaAddrToLocal(const RSVP_HA_IFADDR_S &read, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcHaAddrDel(RSVP_ADDR_S *addr, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

// The numbers that go on with the signed packets of an address
uint32_t RSVP_HA_RcvRealBkpUpdateAddr(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
