// Alarms: what is raised now, and how often it was.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_HistoryAlarmDestroy(RSVP_LOCAL_DATA_S *local);
