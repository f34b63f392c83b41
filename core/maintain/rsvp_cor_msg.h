// Records of the error and tear messages of each session.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitMsgRecord(RSVP_LOCAL_DATA_S *local);
void RSVP_DeinitMsgRecord(RSVP_LOCAL_DATA_S *local);
