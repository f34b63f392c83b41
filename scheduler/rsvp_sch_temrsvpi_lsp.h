// LSP requests of the tunnel manager: each becomes an RSVP message on the queue of its session.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcTemRequestMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemCreateMsg(const RSVP_PEER_TLV_S &tlv, bool isBatch, RSVP_LOCAL_DATA_S *local);
void RSVP_FillOrluDiagnoseInfo(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemDeleteMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
// Fills 'msg' as a PathTear or ResvTear; '*sessionKey' then points to its SESSION.
uint32_t RSVP_CreateTearFromTemMsg(RSVP_COMM_MSG_S *msg, const RSVP_PEER_TLV_S &tlv, RSVP_SESSION_KEY_S **sessionKey,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemResvMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemPathErrMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);

// The egress queues a Resv for itself. That of a GMPLS LSP waits for the tunnel manager's request.
uint32_t RSVP_FormAndProcTemResvMsg(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The bypass of the LSP that the TLV names has gone: the LSP is bound anew.
uint32_t RSVP_ProcTemAbnormalDeletion(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
