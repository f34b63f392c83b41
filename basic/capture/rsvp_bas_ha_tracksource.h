// Track-source peers in the standby copy.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"

void RSVP_HA_EncTlv_BackupTrkSrcPeer(RSVP_WRITER_S &out, const RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_BackupDelTrkSrcPeer(RSVP_WRITER_S &out, const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// On the standby
uint32_t RSVP_HA_RcvBackupTrkSrcPeer(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvBackupDelTrkSrcPeer(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
// Drops what the last batch has not confirmed, 300 peers at a time. Null when all have been visited; otherwise where to
// go on.
const RSVP_TRKSRC_PEER_S *RSVP_HA_SlaveAgingTrkSrcPeer(const RSVP_NBR_KEY_S *resume, RSVP_LOCAL_DATA_S *local);

// A peer was made or changed, or is about to be deleted.
uint32_t RSVP_HA_SendUpdateTrkSrcPeerToSlave(const RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendDeleteTrkSrcPeerToSlave(const RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local);
