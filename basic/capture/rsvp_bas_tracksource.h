// Neighbours that track source remembers something of: whether they can receive a trace, and whether they have refused
// the object that says so. They are forgotten some 40 minutes after the last state that they share with this router.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_CompareNbrForPktTrkSrc(const RSVP_NBR_KEY_S *a, const RSVP_NBR_KEY_S *b);
RSVP_TRKSRC_PEER_S *RSVP_GetTrkSrcPeer(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);
RSVP_TRKSRC_PEER_S *RSVP_CreateTrkSrcPeer(const RSVP_NBR_KEY_S *key, uint32_t hasAbility, uint32_t isIncompatible,
                                          RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteTrkSrcPeer(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyPktTrkSrcPeerTree(RSVP_LOCAL_DATA_S *local);

// What a Path or a PathErr has told. Both reach the standby.
void RSVP_UpdateNbrTrackSourceAbility(const RSVP_NBR_KEY_S *key, uint32_t hasAbility, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateNbrPrivateNbrInfoUncompatibility(const RSVP_NBR_KEY_S *key, uint32_t isIncompatible,
                                                 RSVP_LOCAL_DATA_S *local);

// Aging: a scan after every 60th pulse.
void RSVP_ProcTrkSrcPeerAging(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateAgingPktTrkSrcPeerJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgProcScanAgingPktTrkSrcPeer(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAgingPktTrkSrcAbility(RSVP_TRKSRC_PEER_S *peer, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAgingPktTrkSrcPeer(RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local);
