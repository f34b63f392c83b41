// Subscriptions to the state of BFD sessions.
#pragma once
#include "include/rsvp_type_bfd.h"

struct RSVP_BFD_SUBS_ARG_S { // what the actions get
    RSVP_NBR_S *nbr;
    uint32_t failure; // the code of a refusal
    uint32_t state;   // RSVP_BFD_STATE_ in a confirmation
};

uint32_t RSVP_BFD_InitStateSubsFsm(RSVP_LOCAL_DATA_S *local);

// Does nothing while fault detection is not ready: the batch makes up for it.
void RSVP_BFD_SubsState(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// RSVP_LIFE_UNEXPECTED when there is no subscription to withdraw.
uint32_t RSVP_BFD_UnSubsState(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// For a session whose neighbour has gone. The second one says so in the log.
uint32_t RSVP_BFD_UnSubsWithoutNbr(uint32_t destination, uint32_t source, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_ContextMiss(uint32_t destination, uint32_t source, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// Fault detection has gone, and the unanswered requests with its channel. Confirmed subscriptions stand.
void RSVP_BFD_OnGfdDown(RSVP_LOCAL_DATA_S *local);

// Acknowledgements that have been verified. One that does not fit the subscription's state is dropped.
uint32_t RSVP_BFD_SubsCallback(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_UnSubsCallback(const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsSuccessed(RSVP_NBR_S *nbr, uint32_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsFailed(RSVP_NBR_S *nbr, uint32_t failure, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_UnSubsSuccessed(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_ProcSubsFsmStateMismatch(uint32_t state, uint32_t input, void *arg, RSVP_LOCAL_DATA_S *local);

// Actions of the life cycle; 'arg' is an RSVP_BFD_SUBS_ARG_S.
uint32_t RSVP_BFD_SubsFsmActSubscribe(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsFsmActUnSubscribe(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsFsmActSubsSucc(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsFsmActUnSubsSucc(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsFsmActCreateInterupt(void *arg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_SubsFsmActDeleteInterupt(void *arg, RSVP_LOCAL_DATA_S *local);

// Subscribes to every session that nobody watches yet. A batch that is under way begins anew.
uint32_t RSVP_BFD_BatchSubs(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CreateBatchSubsJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_BkgdBatchSubs(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
