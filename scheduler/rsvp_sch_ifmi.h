// Messages of the interface manager. Each begins with its own length, which the receive dispatch has checked.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_IFM_ITEM_S;

enum RSVP_IFM_FLOW : uint32_t { // words of the flow statistics
    RSVP_FLOW_IFM_UNAVAILABLE = 247,
    RSVP_FLOW_IFM_UNKNOWN_MSG,
    RSVP_FLOW_IFM_BATCH_UNKNOWN_KEY,
    RSVP_FLOW_IFM_BATCH_NO_ENTRY,
    RSVP_FLOW_IFM_NO_ENTRY, // in a query response or real-time update, as the next
    RSVP_FLOW_IFM_UNKNOWN_KEY,
    RSVP_FLOW_IFM_ACK_FAILED,
    RSVP_FLOW_IFM_UNSUBSCRIBE_REQUEST,
    RSVP_FLOW_IFM_UNSUBSCRIBE_BAD,
};

uint32_t RSVP_ProcIfmMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// By type of message
uint32_t RSVP_ProcIfmRegisterAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfmBatchUpdate(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfmQueryResponse(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReplyRealUpdateAckToIfm(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfmRealUpdate(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfmUnsubscribeAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// One item for the loopback or else the interface of that index; RSVP_ERR when there is neither. The first form also
// confirms the request of that IFM_MSG_ operation once all information is there.
uint32_t RSVP_ProcIfmUpdateIfIdx(const RSVP_IFM_ITEM_S *item, uint32_t ifIndex, uint16_t keyType,
                                 RSVP_IFM_FLOW missCounter, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfmRealUpdateIfIndex(const RSVP_IFM_ITEM_S *item, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
