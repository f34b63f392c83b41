// Explicit and excluded routes in a create request. A new route replaces and frees the one in its place; a failure
// leaves that one.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

// Every ERO begins with this router's LSR-ID.
uint32_t RSVP_DecTlvEroHop(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_INFO_S **ero, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddEroHopInMsg(RSVP_ERO_INFO_S **ero, RSVP_READER_S hops, uint32_t hopSize, uint32_t count,
                             RSVP_LOCAL_DATA_S *local);

// The generalized form: each hop is a TLV.
uint32_t RSVP_DecTlvGenEro(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_INFO_S **ero, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetGenEroNum(RSVP_READER_S hops); // 0 unless they fill the value exactly
void RSVP_DecTlvEroIpAddr(const RSVP_READER_S &hop, RSVP_ERO_ENTRY_S &entry);
void RSVP_DecTlvEroLabel(const RSVP_READER_S &hop, RSVP_ERO_ENTRY_S &entry);
void RSVP_DecTlvEroPathKey(const RSVP_READER_S &hop, RSVP_ERO_ENTRY_S &entry);

uint32_t RSVP_DecTlvXroHop(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddXroHopInMsg(RSVP_XRO_INFO_S **xro, RSVP_READER_S hops, uint32_t hopSize, uint32_t count,
                             RSVP_LOCAL_DATA_S *local);
