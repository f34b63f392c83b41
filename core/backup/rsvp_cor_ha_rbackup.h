// The TLVs of single objects on their way to the standby copy. The features call the triggers in rsvp_cor_ha_rbackup_*;
// what is written here is what the object is when its message leaves.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_fwd.h"

// For the channel: a message of one entry, and the TLV of a further one.
uint32_t RSVP_HA_EncHaiRealUpdataMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncHaiUpdataTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// The last P2MP LSP is gone after P2MP was switched off.
void RSVP_HA_RealBkpUpdateP2mpTe(RSVP_LOCAL_DATA_S *local);
void RSVP_HA_SendUpdateGlobalRfrshToSlaveTommgr(RSVP_LOCAL_DATA_S *local);

// A bypass tunnel was made or changed, or is about to be deleted.
void RSVP_HA_RealBkpUpdateBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_RealBkpDelBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// Whether an update of this bypass is to be sent now.
bool RSVP_HA_NeedRealBkpBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
