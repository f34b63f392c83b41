// PathErr, ResvErr, PathTear and ResvTear.
#pragma once
#include "include/rsvp_fwd.h"

// Encoders for error and teardown messages; the four take the parameters of RSVP_EncodePathMsg in
// the same order, so one function pointer type fits all five.
uint32_t RSVP_EncodePathErrMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeResvErrMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodePathTearMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeResvTearMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
