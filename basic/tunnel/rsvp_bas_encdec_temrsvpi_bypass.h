// What the tunnel manager tells of its bypass tunnels.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "core/bypass/rsvp_cor_frr_bypass.h"

// What a failure leaves in 'report' is the caller's to free, as after a success.
uint32_t RSVP_DecTlvBypassInfo(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local);

// Its sub-TLVs. One that runs past the end of the bypass TLV comes with a value that is not ok.
uint32_t RSVP_DecTlvFrrDsteBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvFrrBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvFrrCfgBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvRroHop(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvProtIntfCheck(const RSVP_PEER_TLV_S &tlv, uint32_t *count, RSVP_READER_S *entries,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvProtIntf(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvBypassInfoExt(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local);

// How every message names a bypass tunnel.
void RSVP_WireTemBypassSession(auto &io, auto &session)
{
    WIRE_U8(session.cType);
    WIRE_SKIP(1);
    WIRE_U16(session.tunnelId);
    WIRE_U32(session.destination);
    WIRE_U32(session.tunnelExtId);
}
