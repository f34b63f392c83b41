// The intake of the messages of fault detection. Each 'msg' begins with the header, whose length the receive dispatch
// has held against what was delivered.
#pragma once
#include "include/rsvp_type_bfd.h"

using RSVP_GFD_SESSION_HANDLER = uint32_t (*)(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DispatchGfdMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGfdRegisterAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// Of a subscribe or an unsubscribe. The first session that answers no request ends the walk.
uint32_t RSVP_ProcGfdSubsAck(const uint8_t *msg, RSVP_GFD_SESSION_HANDLER handler, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGfdNotify(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGfdInfoComplete(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
