// Path re-evaluation (RFC 4736): the request of the ingress, which a timer ends, and the answer of a transit router
// that computed a part of the route.
#pragma once
#include "include/rsvp_fwd.h"

bool RSVP_IsReEvalAsked(const RSVP_PSB_S *psb); // by its SESSION_ATTRIBUTE

// Transit
void RSVP_SavePsbReEvalEroInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Sends the Path on, or a PathErr when the answer is another route than the one in use.
uint32_t RSVP_CheckPreferPathForInterAreaReopt(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb,
                                               RSVP_LOCAL_DATA_S *local);

// Ingress
uint32_t RSVP_IngressProcUpdateWithReEvalFlag(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartReEvalResetTimerForPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RefreshReEvalResetTimerForPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcReEvalResetTimer(void *param, RSVP_LOCAL_DATA_S *local);
