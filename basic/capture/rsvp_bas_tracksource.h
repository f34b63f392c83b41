// Track source: peers that can trace labelled packets upstream.
#pragma once
#include "include/rsvp_object.h"

void RSVP_DestroyPktTrkSrcPeerTree(RSVP_LOCAL_DATA_S *local);

void RSVP_StopTrcSrcAbilityRefreshTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareNbrForPktTrkSrc(const RSVP_NBR_KEY_S *a, const RSVP_NBR_KEY_S *b);

// Writes the neighbour-information object of a Path or Hello when the record is marked with it.
uint32_t RSVP_EncNbrInfoTrkSrcObjProc(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local);

// The neighbour-information object of a received Path or Hello. A bad one never refuses the message.
uint32_t RSVP_DecNbrInfoTrkSrcObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// At every pulse: forgets the peers that have not been heard for long.
void RSVP_ProcTrkSrcPeerAging(RSVP_LOCAL_DATA_S *local);
