// Traces dropped labelled packets upstream. The label controller of the router that drops them names their label and
// interface; the neighbours there are asked in a Hello, and each hands the question to its own label controller, which
// finds the label with which they came to it. On the way every router logs what it knows of the LSP.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_CHANNEL_MSG_S;

// With the label controller: its notice of dropped packets, and its acknowledgement of ours. 'msg' begins with the
// header, whose length has been checked.
uint32_t RSVP_ProcLscMsgNotifyTrackSource(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecLsciMsgNotifyTrackSourceAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendTrackSourceToLSC(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);
// Writers for the rows of its channel: the whole message, and its TLV alone.
uint32_t RSVP_EncTrackSourceToLscMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTrackSourceToLscTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// 'isFromDownstream' 0: the packets were dropped here.
uint32_t RSVP_StartTrackSource(RSVP_TRKSRC_INFO_S *info, uint32_t isFromDownstream, RSVP_LOCAL_DATA_S *local);

// Towards upstream
uint32_t RSVP_SendLabelTrackSourceReqToUpStream(RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendLabelTrackSourceByOneNbr(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendTrackSourceReqHello(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);

// The request that a Hello has brought, once that Hello is accepted.
uint32_t RSVP_ProcLabelTrackSourceReqFromHello(RSVP_LOCAL_DATA_S *local);
