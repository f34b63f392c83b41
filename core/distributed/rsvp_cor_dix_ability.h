// Tells the routers of every LSP whether its ingress takes root causes. That is part of the LSP's Path, so when
// diagnosis is switched on or off, and after a switchover, the ingress sends all its Paths again: 300 a second.
#pragma once
#include "include/rsvp_fwd.h"

// Diagnosis was switched on (1) or off (0).
void RSVP_ProcOrluAbilityChange(uint32_t ability, RSVP_LOCAL_DATA_S *local);
void RSVP_RefreshOrluAbilityWhenSlave2Master(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProOrluAbilityRefreshTimer(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcOrluAbilityRefresh(uint32_t ability, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
