// On the standby: values of the whole instance, and the sessions on its white list of path sources.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PEER_TLV_S;

uint32_t RSVP_HA_RcvRealGlobalDataBackupMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
// Whether all P2MP LSPs are still to be torn. That P2MP is on, this copy knows from its own configuration.
uint32_t RSVP_HA_RcvRealBkpUpdateP2mpTe(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvBackupPathWl(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvBackupPathWlDel(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
