// The channel to another instance of the router.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_CreateMmgrRsvpDiInstance(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendRsvpDiRegisterMsgTommgr(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
