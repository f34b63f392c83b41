// GMPLS TE links, which the interface manager reports by their physical type, and their LMP peers (RFC 4204).
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_IFM_ITEM_S;

// One item. The link lives from its first item with a value until neither its state nor its identifier nor its peer is
// known any more.
uint32_t RSVP_UpdateGmplsTeLink(uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
// Null for an item without a value, and without memory.
RSVP_IFENTRY_S *RSVP_ProcCreateGmplsTeLink(uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DelTeLink(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local); // a job removes the LSPs, then the entry

// The identifier of the link, 0 for none. It is the main address of the entry, and has a record in the TE-link tree.
uint32_t RSVP_ProcTeLinkID(RSVP_IFENTRY_S *ifEntry, uint32_t teLinkId, uint32_t nbrAddr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DelTeLinkID(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *record, RSVP_LOCAL_DATA_S *local);

// The neighbour across the link; the local address of 'key' is the link's identifier.
uint32_t RSVP_CreateTelinkNbr(const RSVP_NBR_KEY_S *key, const RSVP_IFENTRY_S *ifEntry, RSVP_TELINK_NBR_S **out,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsEmptyTelinkNbr(const RSVP_TELINK_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // never on the standby
uint32_t RSVP_DeleteTelinkNbr(RSVP_TELINK_NBR_S **nbrRef, RSVP_LOCAL_DATA_S *local);

// The LMP peer, 0 for none, is a node-id neighbour so that Hellos run with it. The second form also starts the job that
// looks at the LSPs of the link.
bool RSVP_IsLmpPeer(uint32_t peerAddr, const RSVP_LOCAL_DATA_S *local); // of any link
void RSVP_SetLmpPeer(RSVP_IFENTRY_S *ifEntry, uint32_t peerAddr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLmpPeer(RSVP_IFENTRY_S *ifEntry, uint32_t peerAddr, RSVP_LOCAL_DATA_S *local);
// From the configuration database. A failure leaves 'address' as it is.
uint32_t RSVP_GetLmpPeerAddrByNameId(uint32_t nameId, uint32_t *address, RSVP_LOCAL_DATA_S *local);
