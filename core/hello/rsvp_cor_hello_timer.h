// When a Hello is sent: the timer of each peer, the loss of a peer, and what is withheld.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

struct RSVP_HELLO_PEER_S;

struct RSVP_HELLO_TIMER_PARAM_S {
    RSVP_NBR_KEY_S key;
    uint32_t periodMs;
};

// Periodic, by the hello interval. Refused while one runs.
uint32_t RSVP_StartHelloTimer(const uint32_t *localAddr, const uint32_t *nbrAddr, TimerId *timer,
                              RSVP_LOCAL_DATA_S *local);
void RSVP_StopHelloTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessHelloTimerOut(void *param, RSVP_LOCAL_DATA_S *local);
// Lets the period follow the configured interval and the load.
void RSVP_SetHelloTimerValue(RSVP_HELLO_TIMER_PARAM_S *param, const RSVP_NBR_HELLO_INFO_S *hello,
                             RSVP_LOCAL_DATA_S *local);
void RSVP_CheckAndProcHelloLost(const RSVP_HELLO_PEER_S &peer, RSVP_LOCAL_DATA_S *local);
extern const char *const g_apcRsvpLogGrCapability[];
extern const char *const g_apcRsvpLogNoHelpReason[];

// A neighbour that no LSP crosses is not asked until its session is up.
bool RSVP_IsNeedSendHello(const uint32_t *localAddr, const uint32_t *nbrAddr, const RSVP_NBR_HELLO_INFO_S *hello,
                          uint32_t cType, RSVP_LOCAL_DATA_S *local);
// The record for a Hello that may go; owned by the caller. Null when it is withheld.
RSVP_COMM_MSG_S *RSVP_CheckAndMallocHelloMsg(const uint32_t *localAddr, const uint32_t *nbrAddr,
                                             const RSVP_NBR_HELLO_INFO_S *hello, uint32_t cType,
                                             RSVP_LOCAL_DATA_S *local);

// One pass of Hellos over every peer that is up, once the sockets have changed to this copy.
uint32_t RSVP_CreateHelloRefreshJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcRefreshHello(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
void RSVP_WalkNbrTreeSendHelloMsg(const RSVP_NBR_HELLO_INFO_S *hello,
                                  RSVP_LOCAL_DATA_S *local); // its step for one peer
