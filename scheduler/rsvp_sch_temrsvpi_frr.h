// What facility backup learns from the tunnel manager, and the tunnel manager's batch update.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// Answers to bind requests. One counts only for a request that waits for it.
struct RSVP_TEM_BIND_RSP_S {
    uint32_t transNo; // of the request
    RSVP_P2P_LSP_KEY_S lspKey;
    RSVP_SESSION_KEY_S bypassKey;
    uint16_t requestTlvType;
    uint32_t returnCode;
    uint32_t bindingId;
};
uint32_t RSVP_ProcTemFrrRequestMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemBindResp(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyTransMsgForFrrRspMsg(const RSVP_TEM_BIND_RSP_S &answer, RSVP_LOCAL_DATA_S *local);

// Bypass tunnels that came, changed or went.
uint32_t RSVP_ProcTemTunnelInfoMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemBypassInfo(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);

// All its bypass tunnels and ingress LSPs. The first TLV that fails ends the message.
uint32_t RSVP_ProcTemBatchUpdateMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemBatchUpdateBypass(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
