// The intake of the answers of path computation: each is decoded, matched with its request, and handed to whoever
// asked.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"

// A message holds several answers. The result is that of the last one; those before a damaged TLV stay handled.
uint32_t RSVP_ProcCspfMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPackedCspfQueryRouteRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPackedCspfQueryHopInfoRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcQueryRouteRspMsg(const RSVP_PEER_TLV_S &container, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcQueryHopInfoRspMsg(const RSVP_PEER_TLV_S &container, RSVP_LOCAL_DATA_S *local);

void RSVP_ProcNodeIdQueryMsg(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
// Marks the neighbours with this address: path computation knows no LSR-ID for them.
void RSVP_ProcMsgWithoutNbrNodeId(uint32_t nbrAddr, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
