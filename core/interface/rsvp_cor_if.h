// The subscription of an interface at the interface manager, and what its items of information mean for the entry.
// Addresses are in rsvp_cor_if_addr, the work on LSPs that follows a change in rsvp_cor_if_job.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_IFM_ITEM_S;

enum : uint32_t {
    RSVP_IF_EV_ENABLE = 1,
    RSVP_IF_EV_DISABLE = 4,
    RSVP_IF_EV_INFO = 5,
    RSVP_IF_EV_UNSUBSCRIBED = 7,
};
// Does nothing until the manager has accepted the registration; the smoothing after it makes up for that.
void RSVP_IfFsm(uint32_t event, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

// The manager has ended a subscription. The first may free the loopback or interface entry.
uint32_t RSVP_UnsubsIfInfoByIfIdxCallback(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UnsubsIfInfoByIpAddrCallback(uint32_t address, RSVP_LOCAL_DATA_S *local);

// Whether an item is applied to the interface or loopback that has this subscription. While the loss of messages is
// simulated, a dropped item completes the subscription.
bool RSVP_AdmitIfmItem(uint8_t *subscrState, uint8_t *infoMask, RSVP_LOCAL_DATA_S *local);

// One item. The first form asks RSVP_AdmitIfmItem before, a verification calls the second.
uint32_t RSVP_ProcIfUpdate(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateIf(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
// What follows every item: a failure is counted, anything else is told to the subscription and to the standby. Returns
// 'result'.
uint32_t RSVP_FinishIfUpdate(RSVP_IFENTRY_S *ifEntry, uint32_t result, RSVP_LOCAL_DATA_S *local);
void RSVP_CountUnknownIfmItem(const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);

// By type of information. States are 0 (down) or 1; on the standby the work that follows is only marked as owed.
uint32_t RSVP_ProcIfState(RSVP_IFENTRY_S *ifEntry, uint8_t state, RSVP_LOCAL_DATA_S *local); // RSVP_EXISTS: unchanged
uint32_t RSVP_ProcIfPhyState(RSVP_IFENTRY_S *ifEntry, uint8_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfMtu(RSVP_IFENTRY_S *ifEntry, uint32_t mtu, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfVrf(RSVP_IFENTRY_S *ifEntry, uint32_t vrfIndex, RSVP_LOCAL_DATA_S *local);
