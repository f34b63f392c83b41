// Black box, generic debug access, statistics and last records of caches.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitBlackBoxInfo(RSVP_LOCAL_DATA_S *local);
void RSVP_DeInitBlackBoxInfo(RSVP_LOCAL_DATA_S *local);
void RSVP_InitGenDebugLib(RSVP_LOCAL_DATA_S *local);
void RSVP_DeinitGenDebugLib(RSVP_LOCAL_DATA_S *local);
void RSVP_InitFlowStat(RSVP_LOCAL_DATA_S *local);
void RSVP_FreeCacheLastRecord(RSVP_LOCAL_DATA_S *local);
