// What fault detection reports of the neighbours' BFD sessions.
#pragma once
#include "include/rsvp_type_bfd.h"

// There is one protector: a second registration changes nothing.
uint32_t RSVP_BFD_RegisterNbrProtector(RSVP_BFD_PROTECTOR protector, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_NotifyProtectorsNbrBfdDown(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

// Tells the standby whether the session is up.
void RSVP_BFD_SetState(RSVP_NBR_S *nbr, uint32_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_OnIpv4BfdStateEvent(const RSVP_GFD_SESSION_S *report, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_ProcNbrMissWhenRecvBfdState(const RSVP_GFD_SESSION_S *report, RSVP_LOCAL_DATA_S *local);
