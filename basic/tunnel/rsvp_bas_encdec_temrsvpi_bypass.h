// What the tunnel manager tells of its bypass tunnels, and its answers to bind requests.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_type_frr.h"

enum : uint32_t { // notifyFlags of a reported bypass
    RSVP_BYPASS_NOTIFY_UP = 0x02,
    RSVP_BYPASS_NOTIFY_DELETE = 0x04,
    RSVP_BYPASS_NOTIFY_UPDATE = 0x08,
};
// One bypass tunnel as reported. Whoever keeps the RRO takes the pointer and clears it here.
struct RSVP_TEM_BYPASS_INFO_S {
    RSVP_SESSION_KEY_S key;
    RSVP_BYPASS_ATTR_S attr;
    RSVP_FRR_BW_S frrBandwidth;
    RSVP_FRR_BW_S cfgBandwidth;
    uint32_t protIfCount;
    uint32_t *protIfs;    // owned; indexes of the protected interfaces
    RSVP_RRO_INFO_S *rro; // owned; null when none was reported
};

struct RSVP_TEM_BIND_ACK_S {
    uint32_t returnCode;
    uint32_t isBound; // 1 unless the return code has bit 0x02
    RSVP_SESSION_KEY_S session;
    RSVP_SENDER_TEMPLATE_KEY_S sender;
    RSVP_SESSION_KEY_S bypassKey;
    uint32_t bindingId;
};

// What a failure leaves in 'info' is the caller's to free, as after a success.
uint32_t RSVP_DecTlvBypassInfo(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info, RSVP_LOCAL_DATA_S *local);

// Its sub-TLVs. One that runs past the end of the bypass TLV comes with a value that is not ok.
uint32_t RSVP_DecTlvFrrDsteBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvFrrBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvFrrCfgBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvRroHop(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info, RSVP_LOCAL_DATA_S *local);
// The entries behind the count; not ok when the sub-TLV is refused.
RSVP_READER_S RSVP_DecTlvProtIntfCheck(const RSVP_PEER_TLV_S &tlv, uint32_t *count, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvProtIntf(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvBypassInfoExt(const RSVP_PEER_TLV_S &tlv, RSVP_TEM_BYPASS_INFO_S *info, RSVP_LOCAL_DATA_S *local);
