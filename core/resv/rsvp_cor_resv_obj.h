// The objects of a PSB in a message that it sends upstream. Each function marks in 'objects' what it adds; after a
// failure, what was added goes when the message is freed.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_msg.h"

// One flow descriptor with one filter spec and one S2L sub-LSP.
uint32_t RSVP_AddResvMsgFlowDesc(RSVP_PSB_S *psb, RSVP_OBJECT_SET_S *objects,
                                 RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddResvMsgLspAttributesObj(RSVP_PSB_S *psb, RSVP_OBJECT_SET_S *objects, RSVP_LSP_ATTR_INFO_S *out,
                                         RSVP_LOCAL_DATA_S *local);
// Appends copies to the message's unknown objects.
uint32_t RSVP_AddResvMsgUnknownObj(const RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList, RSVP_OBJECT_SET_S *objects,
                                   RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
