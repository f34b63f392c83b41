// Resv and ResvConf, and the flow descriptor that Resv and ResvTear share.
#pragma once
#include "include/rsvp_type_msg.h"

uint32_t RSVP_EncodeResvMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);

// Built from a PSB instead of a record, whenever a reservation asks to be confirmed.
uint32_t RSVP_EncResvConfMsg(const uint32_t *receiver, const RSVP_PSB_S *psb, uint8_t *packet, uint16_t *length,
                             RSVP_LOCAL_DATA_S *local);

// Whether a Resv or ResvTear holds what its style needs.
uint32_t RSVP_CheckStyle(const RSVP_COMM_MSG_S *msg, uint8_t style, RSVP_LOCAL_DATA_S *local);

// One flow descriptor with one sender: the first of each. 'place' and 'savedLength' follow the running length.
uint32_t RSVP_EncFlowDescForResv(RSVP_COMM_MSG_S *msg, uint8_t **place, uint16_t *length, uint16_t *savedLength,
                                 uint32_t msgType, uint32_t room, RSVP_LOCAL_DATA_S *local);

// The attribute flags alone, or the object as it was received when the record holds its body.
uint32_t RSVP_EncLspAttributesObjects(const RSVP_LSP_ATTR_INFO_S *attributes, uint8_t *place, uint32_t room,
                                      uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncAttributesTlvsObjProc(const RSVP_LSP_ATTR_INFO_S *attributes, uint8_t *place, uint32_t room,
                                       uint16_t *length, RSVP_LOCAL_DATA_S *local);
