// Diagnosis messages to and from remote routers.
#pragma once
#include "include/rsvp_fwd.h"

// Withdraws the service that a remote router was offered.
uint32_t RSVP_DelDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DestroyMsgSendListInPeer(RSVP_DIX_PEER_S *peer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
int32_t RSVP_Compare_DixPeer(const RSVP_DIX_PEER_KEY_S *a, const RSVP_DIX_PEER_KEY_S *b);

// Tells the ingress why the LSP went down, as the block has recorded it.
uint32_t RSVP_SendDixRootCauseForDownReason(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The record names a component of type 2047, or nothing is done.
uint32_t RSVP_ProcDixPidAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
// The service that this router offers under its LSR-ID while it is ingress of an LSP.
void RSVP_TryAddFixDixPeer(uint32_t lsrId, RSVP_LOCAL_DATA_S *local);
void RSVP_TryDelFixDixPeer(uint32_t lsrId, RSVP_LOCAL_DATA_S *local);
void RSVP_RefreshOrluAbilityWhenSlave2Master(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLsrIDChanged(uint32_t oldLsrId, uint32_t newLsrId, RSVP_LOCAL_DATA_S *local);

// Diagnosis was switched on (1) or off (0).
void RSVP_ProcOrluAbilityChange(uint32_t ability, RSVP_LOCAL_DATA_S *local);
// Sends an encoded root cause to the ingress; 'data' stays the caller's.
uint32_t RSVP_SendDiagInfoToPeer(const RSVP_DIX_PEER_KEY_S *peer, const RSVP_S2L_LEAF_KEY_S *key, const uint8_t *data,
                                 uint32_t length, RSVP_LOCAL_DATA_S *local);
