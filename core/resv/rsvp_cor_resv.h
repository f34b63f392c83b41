// Resv: what the core makes of a received one, and what it sends upstream.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

// Smallest MTU of the connected blocks on the block's out-branch; 0 when there is none.
uint32_t RSVP_GetOutBranchMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Renews the stored Resv of the neighbour side without sending a new one.
uint32_t RSVP_SendResvCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// This router's own hops of a recorded route; 'entries' has room for 6, 'count' tells how many are in use.
uint32_t RSVP_AddOutIfRroMsgs(RSVP_PSB_S *psb, RSVP_OBJECT_SET_S *objects, RSVP_RRO_ENTRY_S *entries, uint32_t *count,
                              uint32_t isDetour, RSVP_PSB_NBR_NODE_S *detourNode, RSVP_LOCAL_DATA_S *local);
void RSVP_ConstructResvRroByRroPolicy(RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, uint32_t *count,
                                      RSVP_PSB_NBR_NODE_S *detourNode, uint32_t isDetour, RSVP_LOCAL_DATA_S *local);
// The same without the block itself, which is about to leave.
uint32_t RSVP_GetOutBranchMtuAfterDelPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// What is recorded of this router, from the global record; and whether entropy labels are understood. LSPs follow in
// the background.
uint32_t RSVP_ProcRroPolicyCfg(const uint8_t *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcEntropyLabelCapCfg(uint32_t capability, RSVP_LOCAL_DATA_S *local);
