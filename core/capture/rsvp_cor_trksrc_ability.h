// Who can receive a trace. A router tells it downstream in its Paths (see rsvp_bas_tracksource_codec), as long as
// diagnosis is on and there are Hellos on that link, since these carry the traces. A neighbour that refuses the object
// gets Paths without it.
#pragma once
#include "include/rsvp_fwd.h"

// This router's own ability, in a Path that is being formed.
uint32_t RSVP_FormPktTrkSrcAbilityInPathMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormPktTrkSrcAbilityInDetourPathMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg,
                                                  const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);

// That of the upstream neighbour, from its Path.
void RSVP_FillTrackSourceAbilityInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, bool isNewPsb,
                                      RSVP_LOCAL_DATA_S *local);
void RSVP_FillTrackSourceAbilityInDetour(const RSVP_COMM_MSG_S *msg, RSVP_PSB_NBR_NODE_S *upNode,
                                         RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_TRKSRC_ERR_TAKEN = 10; // the PathErr refused that object and needs no further handling
uint32_t RSVP_ProcPrivateObjPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// What this router can do has changed: Paths go out again. 'sendsPath' 0: the caller sends that of the LSP itself.
uint32_t RSVP_ProcLocalTrkSrcAbilityChangeForPsb(RSVP_PSB_S *psb, uint32_t sendsPath, RSVP_LOCAL_DATA_S *local);
// The same for all LSPs that leave by an interface whose Hellos were switched on or off: 300 a second.
uint32_t RSVP_StartTrkSrcAbilityRefreshTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_StopTrcSrcAbilityRefreshTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcTrkSrcAbilityChangeForIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProTrkSrcAbilityRefreshTimer(void *param, RSVP_LOCAL_DATA_S *local);
