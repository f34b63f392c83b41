// Timers as features use them. All run on the instance's one timer instance; scheduler/rsvp_sch_timer hands their
// expiries to the feature. What a second start does stands in the definition of each timer.
#pragma once
#include "include/rsvp_fwd.h"

// Timers of the instance
uint32_t RSVP_StartGlobalRefreshTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartSoftStateRefreshTimer(RSVP_LOCAL_DATA_S *local); // daily; nothing on the slave
void RSVP_StopSoftStateRefreshTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_StartGlobalPulseTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BeginTokenExceedPeriod(RSVP_LOCAL_DATA_S *local);        // while it lasts, the ingress takes no new LSP
void RSVP_StartTokenExceedTimer(RSVP_LOCAL_DATA_S *local);             // when the former master was in one
void RSVP_StartPromtPrimaryGlobalDelayTimer(RSVP_LOCAL_DATA_S *local); // while it runs, a new LSP delays its Resv
uint32_t RSVP_CreateBlackGapTimer(RSVP_LOCAL_DATA_S *local);           // while it runs, hello is patient
uint32_t RSVP_CreateRmApplyServiceTimer(RSVP_LOCAL_DATA_S *local);
// Registers with the socket service again after 2 seconds.
uint32_t RSVP_StartSocketRegisterTimer(RSVP_LOCAL_DATA_S *local);

// Timers of path state blocks
uint32_t RSVP_StartIngressReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_StopIngressReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartSoftPreemptTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_StopSoftPreemptTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_StopGshutDelTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// How long before a time-out packet capture is warned: one and a half refresh periods.
uint64_t RSVP_PreWarningMs(uint32_t refreshMs);

// Timers of caches, neighbours, sockets and other records
uint32_t RSVP_StopCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateQueryNodeIdTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_StopGrTimersOnNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateBfdForRsvpCleanTimer(RSVP_BFD_TEMP_NBR_S *temp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartSocketDelayCreateTimer(RSVP_SOCKET_CB_S *socket, uint32_t sockHandle, RSVP_LOCAL_DATA_S *local);
void RSVP_StopSocketDelayCreateTimer(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateRROReorderTimer(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateDelayDeleteInetSessionTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteDelayDeleteInetSessionTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteSessionCarDelayTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local);

// Timers of the diagnosis block; nothing starts without it. The first tells all LSPs from the block's key on whether
// diagnosis is possible.
uint32_t RSVP_StartOrluAbilityRefreshTimer(uint32_t ability, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_StopOrluAbilityRefreshTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartDelFixDixPeerTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_StopDelFixDixPeerTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartScanDixPeerTimer(RSVP_LOCAL_DATA_S *local);

// Expiries
uint32_t RSVP_ProcPreCapPktIngressReportTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGlogalProptPriDelayTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBlackGapTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSocketRegisterTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcQueryTEDBVersionTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCleanBfdNbrTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSocketDelayCreateTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDelayDeleteInetSessionTimer(void *param, RSVP_LOCAL_DATA_S *local);
