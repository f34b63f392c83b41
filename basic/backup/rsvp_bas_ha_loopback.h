// Loopback addresses in the standby copy. The loopbacks themselves are configured there, too.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"

// After a change. Null when the loopback has gone: nothing is sent then.
uint32_t RSVP_HA_RealBkpUpdateLoopback(const RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_BackupLoopback(RSVP_WRITER_S &out, const RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
// On the standby
uint32_t RSVP_HA_RcvBackupLoopback(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
