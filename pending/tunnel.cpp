// Neutral answers in place of the tunnel manager.
#include "basic/tunnel/rsvp_bas_temib.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_TEMIB_DestroyTunnelTableTree(RSVP_LOCAL_DATA_S *) {}
