// Automatic bypass tunnels.
#pragma once
#include "include/rsvp_fwd.h"

// Of one interface, or of all that follow the global setting when the index is RSVP_NO_IF.
uint32_t RSVP_ProcAutoFrrEnable(uint32_t ifIndex, uint32_t kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAutoFrrDisable(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
