// The flow descriptors, from the first FLOWSPEC to the end of a Resv, ResvErr, ResvTear or ResvConf: each FLOWSPEC
// begins a descriptor, each FILTER_SPEC a sender of the last descriptor, and what follows belongs to the last sender.
// Nodes hang on the message as soon as they are made and stay there when their object is refused.
#pragma once
#include "basic/codec/rsvp_bas_decode_walk.h"

struct RSVP_FLOWDESC_DEC_STATE_S {
    uint32_t msgType;
    uint32_t flowSpecCount;
    uint32_t currentFilterCount;       // after the last FLOWSPEC
    uint32_t filterCount;              // refused ones too
    uint32_t labelCount;               // refused ones too
    RSVP_FILTER_SPEC_NODE_S *sender;   // to which the objects belong; null until the FLOWSPEC has one
    const RSVP_SESSION_KEY_S *session; // of the message
    RSVP_COMM_MSG_S *msg;
};

// 'objects' and 'length' reach from the first object of the list to the end of the message.
uint32_t RSVP_DecodeFlowDesc(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg, uint32_t msgType,
                             RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

using RSVP_FLOWDESC_HANDLER = uint32_t(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                       RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                       RSVP_LOCAL_DATA_S *local);
extern const RSVP_OBJ_TABLE_S<RSVP_FLOWDESC_HANDLER> g_RsvpDecodeFlowSpecTable;

RSVP_FLOWDESC_HANDLER RSVP_DecodeNullClass; // passes it over
RSVP_FLOWDESC_HANDLER RSVP_DecodeFlowSpecClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeFilterSpecClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeLabelClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeLspAttributesClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeRRClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeP2mpS2lSubLspClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeP2mpSrroClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeGmplsAdminStatusClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeResvConfirmClass;
RSVP_FLOWDESC_HANDLER RSVP_DecodeFlowSpecUnkonwnClass; // classes without a row

// The last flow descriptor. A ResvTear may leave out the FLOWSPEC and gets a descriptor without one.
uint32_t RSVP_GetLastFlowDecNode(uint32_t msgType, RSVP_FLOW_DESC_NODE_S **flow,
                                 RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local);
// A new sender with its first leaf, for the caller to link.
uint32_t RSVP_GetFilterSpecNode(RSVP_FILTER_SPEC_NODE_S **filter, RSVP_S2L_FLOW_NODE_S **leaf,
                                RSVP_LOCAL_DATA_S *local);
