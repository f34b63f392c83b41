// The channel to the remote peer exchange. It has no messages of its own: each request becomes a call of the exchange's
// client library. rsvp_sch_dixi takes what the exchange answers.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // operations
    RSVP_DIX_ADVERTISE = 1,
    RSVP_DIX_WITHDRAW = 2,
    RSVP_DIX_SEND_DATA = 3,
};
struct RSVP_DIX_SEND_ENTRY_S {
    uint32_t oper;
    uint32_t localAddr; // the peer's key
    uint32_t peerAddr;
    uint32_t dataLength;
    uint8_t *data; // owned
};

// The component appears and goes; records of other components are ignored.
uint32_t RSVP_ProcDixPidAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateDixReliabilityInstance(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_SendAddPeerToDix(const RSVP_DIX_PEER_KEY_S *peer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendDeletePeerToDix(const RSVP_DIX_PEER_KEY_S *peer, RSVP_LOCAL_DATA_S *local);
// Sends a copy of the data, once.
uint32_t RSVP_SendDiagInfoToDix(const RSVP_DIX_PEER_KEY_S *peer, const uint8_t *data, uint32_t length,
                                RSVP_LOCAL_DATA_S *local);
// Their common part. The template keeps its data; 'entry' gets a copy.
uint32_t RSVP_SendMsgToDix(uint32_t oper, const RSVP_DIX_SEND_ENTRY_S *wanted, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InitDixSendEntry(RSVP_DIX_SEND_ENTRY_S *entry, uint32_t oper, const RSVP_DIX_SEND_ENTRY_S *wanted,
                               RSVP_LOCAL_DATA_S *local);

// Takes the request off the channel that an answer belongs to; RSVP_ERR when there is none.
uint32_t RSVP_TakeDixAnswer(uint32_t oper, const RSVP_DIX_PEER_KEY_S *peer, RSVP_LOCAL_DATA_S *local);
