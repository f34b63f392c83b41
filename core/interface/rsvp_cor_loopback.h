// Loopbacks of the configuration, followed at the interface manager so that their addresses count as local ones.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_IFM_ITEM_S;

// Marks a loopback that exists as configured again.
uint32_t RSVP_CreateLoopback(uint32_t ifIndex, RSVP_LOOPBACK_S **out, RSVP_LOCAL_DATA_S *local);
RSVP_LOOPBACK_S *RSVP_GetLoopback(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// Frees it with its interface entry, unless it is still subscribed to. RSVP_OK in both cases.
uint32_t RSVP_DeleteLoopback(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);

enum : uint32_t {
    RSVP_LOOPBACK_EV_CREATE = 1,
    RSVP_LOOPBACK_EV_DELETE = 2, // may free the loopback
    RSVP_LOOPBACK_EV_NOTIFY = 3,
    RSVP_LOOPBACK_EV_UNSUBSCRIBED = 4,
};
// The subscription, and what it does on each event.
void RSVP_LoopbackFsm(uint32_t event, RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLoopbackCreate(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLoopbackDelete(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLoopbackNotify(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLoopbackUnsubsribeAck(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);

// One item. The first form asks RSVP_AdmitIfmItem before, a verification calls the second; the rest are their steps.
uint32_t RSVP_ProcLoopbackUpdate(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLoopback(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateLoopbackByIfType(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
void RSVP_ParseLoopbackAddr(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLoopbackVrf(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);

// The number of loopback addresses among the leading local hops of an ERO; 'first' gets the first of them.
uint32_t RSVP_GetLoopbackEroInfo(const RSVP_ERO_INFO_S *ero, uint32_t *first, RSVP_LOCAL_DATA_S *local);
// RSVP_ERR after a PathErr 24/5 when a loopback address is among the leading local hops of the ERO and this router is
// not the egress. 'ero' may be null.
uint32_t RSVP_ProcEroLoopbackAddress(RSVP_PSB_S *psb, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local);
