// Neutral answers in place of inspection.
#include "basic/maintain/rsvp_bas_maintain.h"

void RSVP_InitGenDebugLib(RSVP_LOCAL_DATA_S *) {}

void RSVP_DeinitGenDebugLib(RSVP_LOCAL_DATA_S *) {}
