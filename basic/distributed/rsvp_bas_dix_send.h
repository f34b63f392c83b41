// Carries root causes to the ingress of their LSP and takes those that other routers send here. While the ingress
// cannot be reached yet, they wait at its peer. Few messages pass in either direction, however many LSPs fail at a
// time.
#pragma once
#include "include/rsvp_fwd.h"

// Sends an encoded root cause to the ingress; 'cause' stays the caller's.
uint32_t RSVP_SendDiagInfoToPeer(const RSVP_DIX_PEER_KEY_S *key, const RSVP_S2L_LEAF_KEY_S *lspKey,
                                 const uint8_t *cause, uint32_t length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CanSendDiagInfo(uint32_t length, RSVP_LOCAL_DATA_S *local); // 1 or 0
uint32_t RSVP_SendDixMsgLimit(RSVP_LOCAL_DATA_S *local);                  // 1: no further batch in this minute
uint32_t RSVP_ReceiveDixMsgLimit(RSVP_LOCAL_DATA_S *local);               // 1: the message is dropped

// What waits at a peer
uint32_t RSVP_AddDiagInfoToMsgList(RSVP_DIX_PEER_S *peer, const RSVP_S2L_LEAF_KEY_S *lspKey, const uint8_t *cause,
                                   uint32_t length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddDiagInfoLimit(const RSVP_DIX_PEER_S *peer, uint32_t length, RSVP_LOCAL_DATA_S *local); // 1: no room
uint32_t RSVP_GetTotalMsgLengthInMsgList(const RSVP_DIX_PEER_S *peer);
uint32_t RSVP_SendAllDiagInfoToPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendCurrentDiagInfoMsg(const RSVP_DIX_PEER_KEY_S *key, const uint8_t *batch, uint32_t length,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckDiagInfoMsgEntry(const RSVP_DIAG_INFO_MSG_ENTRY_S *entry);
void RSVP_FreeDiagInfoMsgEntry(RSVP_DIX_PEER_S *peer, RSVP_DIAG_INFO_MSG_ENTRY_S **entry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DestroyMsgSendListInPeer(RSVP_DIX_PEER_S *peer, RSVP_LOCAL_DATA_S *local);

// Data of another router: reports each root cause to the tunnel manager. RSVP_ERR when something was refused.
uint32_t RSVP_ProcDixPeerDataMsg(const uint8_t *data, uint32_t length, RSVP_LOCAL_DATA_S *local);

// Converts a root cause into a report to the tunnel manager, whose parts the caller frees. A failure leaves none.
uint32_t RSVP_FillDiagMsgPara(const RSVP_ROOT_CAUSE_S *cause, RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local);
// And reports it.
uint32_t RSVP_ReportRootCause(const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
