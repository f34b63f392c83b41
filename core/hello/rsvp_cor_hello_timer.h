// When a Hello is sent: the timer of each peer, and what is withheld.
#pragma once
#include "include/rsvp_fwd.h"

// The record for a Hello that may go; owned by the caller. Null when it is withheld: a neighbour that no LSP crosses is
// not asked.
RSVP_COMM_MSG_S *RSVP_CheckAndMallocHelloMsg(const uint32_t *localAddr, const uint32_t *nbrAddr,
                                             const RSVP_NBR_HELLO_INFO_S *hello, uint32_t cType,
                                             RSVP_LOCAL_DATA_S *local);

// Periodic, by the hello interval. Refused while one runs.
uint32_t RSVP_StartHelloTimer(const uint32_t *localAddr, const uint32_t *nbrAddr, TimerId *timer,
                              RSVP_LOCAL_DATA_S *local);
void RSVP_StopHelloTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);
