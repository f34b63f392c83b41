// The PathErr or ResvErr with which the neighbour side refuses a packet by itself. It is written object by object into
// the instance's packet buffer.
#pragma once
#include "include/rsvp_local.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_key.h"

struct RSVP_NM_ANSWER_S {
    RSVP_SESSION_KEY_S session;
    RSVP_SENDER_TEMPLATE_KEY_S sender;
    RSVP_ERROR_SPEC_S error;
    uint16_t length; // of the objects written so far
};

// RSVP_NmAppend(&answer, RSVP_EncSessionObjProc, session, local)
uint32_t RSVP_NmAppend(RSVP_NM_ANSWER_S *answer, auto encode, const auto &object, RSVP_LOCAL_DATA_S *local)
{
    uint8_t *place = local->frame.packetBuffer + RSVP_IP_HEAD + RSVP_COMMON_HEAD + answer->length;
    return encode(&object, place, &answer->length, local);
}

// Writes both headers, records the message and sends it out of the interface by which 'refused' came.
uint32_t RSVP_NmSendAnswer(const RSVP_NM_ANSWER_S &answer, uint8_t msgType, const RSVP_PKT_INFO_S *refused,
                           uint32_t destination, RSVP_LOCAL_DATA_S *local);
