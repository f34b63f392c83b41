// BFD settings, globally and per interface, and what is in force.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_BFD_OnBfdCfgEvent(const RSVP_BFD_CFG_EVENT_S *event, RSVP_LOCAL_DATA_S *local);
// 'configured' is an RSVP_BFD_CFG_ value. An interface keeps its configured parameters when 'param' is null.
uint32_t RSVP_BFD_ProcGlobalBfdCfg(uint32_t configured, const RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_ProcIfBfdCfg(RSVP_IFENTRY_S *ifEntry, uint32_t configured, const RSVP_BFD_PARAM_S *param,
                               RSVP_LOCAL_DATA_S *local);

// A change reaches the interfaces, and the neighbours of one interface, in jobs. One that is under way begins anew.
uint32_t RSVP_BFD_CreateGlobalBfdCapChangeJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CreateIfBfdCapChangeJob(const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_BkgdProcGlobalBfdCapChangeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_BkgdProcIfBfdCapChangeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// The capability in force: RSVP_BFD_ALLOWED or RSVP_BFD_NOT_ALLOWED.
uint32_t RSVP_BFD_CfgUpdateGlobalBfdCap(uint32_t configured, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_CfgUpdateIfBfdCap(uint32_t configured, uint32_t support, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_FullReleaseUpdateGlobalBfdCap(RSVP_LOCAL_DATA_S *local); // when the BFD component has room again

void RSVP_BFD_SetBfdParamWithDefaultValue(RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_IsDefaultBfdParam(const RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_UpdateActualBfdParamForIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// Null when the neighbour's interface has gone.
const RSVP_BFD_PARAM_S *RSVP_BFD_GetActualBfdParamForNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// -1 when none is set.
int32_t RSVP_BFD_GetActualBfdTosExp(const RSVP_BFD_PARAM_S *param, RSVP_LOCAL_DATA_S *local);

// 1 when the neighbour may have a BFD session; the second looks at this capability in place of its interface.
uint32_t RSVP_BFD_JudgeNbrCanCreateBfdSession(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_JudgeNbrCanCreateBfdSessWithBfdCap(const RSVP_NBR_S *nbr, uint32_t capability,
                                                     RSVP_LOCAL_DATA_S *local);
