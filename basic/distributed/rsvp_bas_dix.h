// Diagnosis messages to and from remote routers.
#pragma once
#include "include/rsvp_fwd.h"

// Withdraws the service that a remote router was offered.
uint32_t RSVP_DelDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DestroyMsgSendListInPeer(RSVP_DIX_PEER_S *peer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
int32_t RSVP_Compare_DixPeer(const RSVP_DIX_PEER_KEY_S *a, const RSVP_DIX_PEER_KEY_S *b);

// Tells the ingress why the LSP went down, as the block has recorded it.
uint32_t RSVP_SendDixRootCauseForDownReason(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
