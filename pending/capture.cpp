// Neutral answers in place of packet capture and track source.
#include "basic/capture/rsvp_bas_tracksource.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_DestroyPktTrkSrcPeerTree(RSVP_LOCAL_DATA_S *) {}

RSVP_PENDING void RSVP_StopTrcSrcAbilityRefreshTimer(RSVP_IFENTRY_S *, RSVP_LOCAL_DATA_S *) {}
