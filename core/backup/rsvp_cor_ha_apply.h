// On the standby: what a message of the master carries, object by object.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PEER_TLV_S;

// An update in real time or one of a batch: the whole message, whose length the receive dispatch has checked. An object
// that cannot be read costs no other one. When memory runs out, the rest of the message is given up, and the batch that
// is under way ages nothing: what was not refreshed may well be there.
uint32_t RSVP_HA_ProcRealBackupMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// The objects that are seldom told of
uint32_t RSVP_HA_ProcRealBackupMsgExt(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
