// Neutral answers in place of fast reroute by facility backup.
#include "basic/bypass/rsvp_bas_frr.h"
#include "core/bypass/rsvp_cor_frr_bypass.h"
#include "core/bypass/rsvp_cor_frr_p2mp.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_DestroyBypassTunnlTree(RSVP_LOCAL_DATA_S *) {}

RSVP_PENDING void RSVP_DestroyProtIfTree(RSVP_LOCAL_DATA_S *) {}

RSVP_PENDING void RSVP_UpdateOutBranchFrrInfo(RSVP_PSB_S *, uint32_t, RSVP_LOCAL_DATA_S *) {}
