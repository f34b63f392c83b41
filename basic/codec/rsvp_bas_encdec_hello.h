// HELLO (RFC 3209), what graceful restart adds to it (RFC 3473), and the question for a neighbour's node identifier.
#pragma once
#include "include/rsvp_fwd.h"

// 'instances' are the source and the destination instance. C-Type 1 requests, 2 answers.
uint32_t RSVP_EncInstanceObjProc(const uint32_t *instances, uint32_t cType, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local);

// Marks and fills what a Hello carries for graceful restart; 'grState' is that of the neighbour.
void RSVP_AddObjForGrInHelloMsg(RSVP_COMM_MSG_S *msg, uint32_t grState, RSVP_LOCAL_DATA_S *local);

// Asks the path computation component for the node identifier of an address: 76 bytes, header and body.
void RSVP_EncQueryNodeIdMsg(uint8_t *buffer, uint32_t address, uint32_t serviceNumber, RSVP_LOCAL_DATA_S *local);
