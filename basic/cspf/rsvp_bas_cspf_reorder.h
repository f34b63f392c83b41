// Display requests that wait for path computation to put an RRO in order. Each is kept for 60 seconds at most; when
// path computation cannot help, the display shows the RRO as it was recorded.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

// Keeps the request that stands in local->cspf.currRroReorder, whose copy is no longer the caller's afterwards, and
// asks. After a failure the request is either gone or left to its timer: the tree tells which, by psb->rroReorderKey.
uint32_t RSVP_TriggerCspfRROReorder(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SaveRROCalcInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The answer of path computation.
uint32_t RSVP_ProcRROReorderResult(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CopyRROReorderResult2Local(RSVP_RRO_REORDER_CB_S *request, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                         RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The hops of the answer, each with the flags and the label that 'recorded' has for it. 'result' has room for the hops
// and for all labels, and gets the count of what is written.
void RSVP_ComposeRROReorderByCspfandRro(RSVP_RRO_INFO_S *result, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                        const RSVP_RRO_ENTRY_S *recorded, uint32_t recordedCount,
                                        RSVP_LOCAL_DATA_S *local);

// Frees the result and forgets the rest, also the copy of the request.
void RSVP_InitRROReorderCB(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local);
// Stops the request's timer, takes it out of the tree and frees it.
void RSVP_RemoveRROReorderInfo(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local);
