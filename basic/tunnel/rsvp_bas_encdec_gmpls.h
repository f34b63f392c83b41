// The GMPLS TLVs exchanged with the tunnel manager.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

// Into a Path. The local label and the admin status also go into a Resv.
uint32_t RSVP_DecTlvGmplsLabelRequest(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsProtection(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsPolicy(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsPolicyAuthAttri(const RSVP_PEER_TLV_S &tlv, RSVP_POLICY_DATA_S *policy,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsLocalLabel(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsRemoteLabel(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsAdminStatus(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsNotifyRequest(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvGmplsSuggestLabel(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// Each writes a whole TLV.
void RSVP_EncTlvGmplsLabelRequest(RSVP_WRITER_S &out, const RSVP_LABEL_REQUEST_S &request);
void RSVP_EncTlvGmplsProtection(RSVP_WRITER_S &out, const RSVP_PROTECTION_S &protection);
void RSVP_EncTlvGmplsUpstreamLabel(RSVP_WRITER_S &out, uint32_t label);
void RSVP_EncTlvGmplsAdminStatus(RSVP_WRITER_S &out, uint32_t adminStatus);
void RSVP_EncTlvGmplsSuggestLabel(RSVP_WRITER_S &out, uint32_t label);
