// The Path of a GMPLS LSP (RFC 3473): its ERO over TE links, and the objects that only it carries.
#pragma once
#include "include/rsvp_fwd.h"

// Ingress: the label that the label controller chose goes into the label subobjects of the ERO.
uint32_t RSVP_UpdateGmplsPsbEroLabel(uint32_t label, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// RSVP_OK, RSVP_ERO_BAD_SUBOBJECT or RSVP_ERR. 'ero' stays with the message.
uint32_t RSVP_FillGmplsEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_ERO_INFO_S *ero, RSVP_PSB_S *psb,
                                RSVP_LOCAL_DATA_S *local);
void RSVP_AddGmplsInfoInPathMsg(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
