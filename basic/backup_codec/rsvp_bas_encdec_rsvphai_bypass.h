// Bypass tunnels on their way to the standby, with the interfaces that they protect.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"

struct RSVP_HA_BYPASS_S {
    RSVP_SESSION_KEY_S key;
    uint16_t state;
    uint16_t flags;
    RSVP_BYPASS_ATTR_S attr;
    uint32_t bindSeqHigh;
    uint32_t bindSeqLow;
    RSVP_FRR_BW_S frrBandwidth;
    RSVP_FRR_BW_S cfgBandwidth;
    RSVP_READER_S protIfs; // for RSVP_HA_NextProtIf
    uint32_t protIfSize;   // bytes of one of them, of which the first four are read
    RSVP_RRO_INFO_S *rro;  // owned by whoever reads the TLV; null when there was none
};
void RSVP_HA_EncTlv_BypassInfo(RSVP_WRITER_S &out, const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// RSVP_ERR, RSVP_NO_MEMORY or RSVP_HA_MALFORMED: nothing is left to free then.
uint32_t RSVP_HA_DecTlv_BackupBypass(const RSVP_PEER_TLV_S *tlv, RSVP_HA_BYPASS_S *bypass, RSVP_LOCAL_DATA_S *local);
// False at the end. The message must still be there.
bool RSVP_HA_NextProtIf(RSVP_HA_BYPASS_S &bypass, uint32_t *ifIndex);

void RSVP_HA_EncTlv_BypassDelete(RSVP_WRITER_S &out, const RSVP_SESSION_KEY_S &key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_BypassDelete(const RSVP_PEER_TLV_S *tlv, RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
