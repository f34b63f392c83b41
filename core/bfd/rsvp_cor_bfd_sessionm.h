// BFD sessions of neighbours.
#pragma once
#include "include/rsvp_type_bfd.h"

// A neighbour's session in the log: both addresses, local one first; and a request, with its interface.
#define RSVP_BFD_NBR_FMT "[src 0x%x, dst 0x%x]"
#define RSVP_BFD_NBR_ARGS(nbr) (nbr)->key.localAddr, (nbr)->key.nbrAddr
#define RSVP_BFD_REQUEST_FMT "[dst 0x%x, src 0x%x, %d]"
#define RSVP_BFD_REQUEST_ARGS(session) (session).destination, (session).source, (session).ifIndex

struct RSVP_BFD_SESSION_ARG_S { // what the actions get
    RSVP_NBR_S *nbr;
    uint32_t reason; // of a refusal: the code of the BFD component
};

uint32_t RSVP_BFD_InitSessionFsm(RSVP_LOCAL_DATA_S *local);
// The neighbour's session as a request names it, without parameters.
RSVP_BFD_IPV4_SESSION_S RSVP_BFD_SessionOf(const RSVP_NBR_S *nbr, const RSVP_LOCAL_DATA_S *local);

// Requests. RSVP_LIFE_UNEXPECTED when there is nothing to do in the session's state.
uint32_t RSVP_BFD_CreateSession(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CreateOrUpdateSession(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_DeleteSession(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_IsSessionCreated(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // also while it is being updated

// Acknowledgements that have been verified. One that does not fit the session's state is dropped.
uint32_t RSVP_BFD_SessionCreateCallback(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessionDeleteCallback(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CreateSessionSuccessed(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CreateSessionFailed(RSVP_NBR_S *nbr, uint32_t code, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_DeleteSessionSuccessed(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_ProcSessionFsmStateMismatch(uint32_t state, uint32_t input, void *arg, RSVP_LOCAL_DATA_S *local);

// Actions of the life cycle; 'arg' is an RSVP_BFD_SESSION_ARG_S.
uint32_t RSVP_BFD_SessFsmActCreateSession(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActDeleteSession(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActCreateSucc(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActUpdateSucc(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActDeleteSucc(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActCreateFail(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActCreateInterupt(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SessFsmActDeleteInterupt(void *arg, RSVP_LOCAL_DATA_S *local);

// Sessions that were refused in a batch. One job asks for the newest 128 again; the others wait for the next.
uint32_t RSVP_BFD_ContinueCreateSuspendedSession(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CreateSuspendSessionJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_BkgdCreateSuspendedSession(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_ReCreateSuspendedSession(const RSVP_BFD_SUSPEND_SESSION_S *entry, RSVP_LOCAL_DATA_S *local);
