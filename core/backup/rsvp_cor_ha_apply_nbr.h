// On the standby: the neighbours that the master has, with the state of their Hello sessions, of their restarts and of
// their signed packets. A new master goes on from there, and the neighbours see no restart.
#pragma once
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_nbr.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_tree.h"
#include "include/rsvp_type_key.h"

struct RSVP_HA_NBR_S;
struct RSVP_PEER_TLV_S;

uint32_t RSVP_HA_RcvRealBackUpNbrMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvRealBackupDelNbrMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);

// What names an interface is a neighbour there. What does not is known by its node identifier, towards the LSR-ID.
uint32_t RSVP_HA_UpdateNbr(const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcUpdateIfNbr(const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcUpdateNodeIdNbr(const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateHelloInfo(RSVP_NBR_HELLO_INFO_S *hello, const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local);
// The timers of a restart begin anew.
uint32_t RSVP_HA_UpdateGrInfo(RSVP_NBR_GR_INFO_S *gr, const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateRecvAuthInfo(RSVP_NBR_S *nbr, const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_DelNbr(const RSVP_HA_NBR_KEY_S &key, RSVP_LOCAL_DATA_S *local);
// The PSBs stay, without this hop.
void RSVP_DeleteAllUpOrDownStreamNbr(RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, uint64_t> &nodes, bool isUpstream,
                                     RSVP_LOCAL_DATA_S *local);
