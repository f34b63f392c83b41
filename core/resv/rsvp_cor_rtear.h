// ResvTear in the core: a received one split into its S2L sub-LSPs, and the one that a PSB sends upstream.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CoreProcResvTearMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// To the previous hop, whose resv send cache goes too; at the ingress, to the tunnel manager. 'received' is the
// ResvTear that is passed on, or null. 'transType' is RSVP_TRANS_RESVTEAR.
uint32_t RSVP_SendResvTearMsg(RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *received, uint16_t transType,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendResvTearToNm(RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *received, uint16_t transType,
                               RSVP_LOCAL_DATA_S *local);
// Fills a prepared record, with the unknown objects of 'received'.
uint32_t RSVP_FormResvTearMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, const RSVP_COMM_MSG_S *received,
                              RSVP_LOCAL_DATA_S *local);
