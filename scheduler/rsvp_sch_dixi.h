// Takes the messages of the remote peer exchange: answers, the state of peers, and data from other routers.
#pragma once
#include "include/rsvp_fwd.h"

struct DIX_MSG_S;

// The length of 'msg' has been checked.
uint32_t RSVP_ProcDixMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Whether it answers a request that waits. What is no answer passes, and so does a refusal.
uint32_t RSVP_VerifyRecvDixMsg(const DIX_MSG_S *parsed, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyAddPeerDixMsg(const DIX_MSG_S *parsed, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyDelPeerDixMsg(const DIX_MSG_S *parsed, RSVP_LOCAL_DATA_S *local);
// Peer events
uint32_t RSVP_ProcAddDixPeerMsg(const DIX_MSG_S *parsed, const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixServiceStateMsg(const uint8_t *msg, const DIX_MSG_S *parsed, const RSVP_DIX_PEER_KEY_S *key,
                                     RSVP_LOCAL_DATA_S *local);
