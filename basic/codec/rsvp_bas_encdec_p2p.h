// SESSION and SENDER_TEMPLATE of point-to-point LSPs.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_P2P_EncSessionObjProc(const RSVP_SESSION_KEY_S *session, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2P_EncSenderTemplateObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place, uint16_t *length,
                                           RSVP_LOCAL_DATA_S *local);
