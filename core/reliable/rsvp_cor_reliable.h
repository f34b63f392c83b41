// Reliable delivery: acknowledgements and retransmission.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_RetransTreeDestroy(RSVP_LOCAL_DATA_S *local);
