// BFD settings, globally and per interface, and what is in force.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_BFD_SetBfdParamWithDefaultValue(RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_UpdateActualBfdParamForIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// RSVP_BFD_ALLOWED or RSVP_BFD_NOT_ALLOWED
uint32_t RSVP_BFD_CfgUpdateIfBfdCap(uint32_t configured, uint32_t support, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_OnBfdCfgEvent(const RSVP_BFD_CFG_EVENT_S *event, RSVP_LOCAL_DATA_S *local);
// -1 when none is set.
int32_t RSVP_BFD_GetActualBfdTosExp(const RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
// 1 when the neighbour may have a BFD session.
uint32_t RSVP_BFD_JudgeNbrCanCreateBfdSession(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
