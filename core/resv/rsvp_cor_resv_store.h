// What a PSB keeps of its last Resv. Each function sets 'isChanged' when something differs, and never clears it.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_FillResvInfoInPsb(RSVP_COMM_MSG_S *msg, const RSVP_FLOW_DESC_NODE_S *flow,
                                RSVP_FILTER_SPEC_NODE_S *filter, RSVP_S2L_FLOW_NODE_S *s2l, RSVP_PSB_S *psb,
                                bool *isChanged, RSVP_LOCAL_DATA_S *local);
// Takes a changed RRO over from the message.
uint32_t RSVP_UpdateResvRRO(RSVP_S2L_FLOW_NODE_S *s2l, RSVP_PSB_S *psb, bool *isChanged, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateResvConf(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, bool *isChanged, RSVP_LOCAL_DATA_S *local);
// Sends the Resv upstream, changed or not. RSVP_ERR for anything but a connected P2MP PSB.
uint32_t RSVP_UpdateP2mpResvAdminStatus(RSVP_PSB_S *psb, const RSVP_S2L_FLOW_NODE_S *s2l, bool *isChanged,
                                        RSVP_LOCAL_DATA_S *local);

// RSVP_OK when both have the same hops, or both are null.
uint32_t RSVP_CompareLocalRroWithMsg(const RSVP_RRO_INFO_S *received, const RSVP_RRO_INFO_S *stored,
                                     RSVP_LOCAL_DATA_S *local);
// Asks path computation whether an automatic bypass still avoids the next node of a changed route.
void RSVP_QueryLsrIDForCheckNpInuse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
