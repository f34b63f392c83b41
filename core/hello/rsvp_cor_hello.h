// Hello sessions (RFC 3209 5): the peers, their state, and what a received Hello does to it.
#pragma once
#include <cstddef>

#include "include/rsvp_fwd.h"
#include "include/rsvp_type_nbr.h"

// A hello peer is a neighbour at an interface or, towards the LSR-ID of this router, one that is known by its own.
enum : uint32_t {               // kind of a hello peer
    RSVP_HELLO_NBR = 0,         // an RSVP_NBR_S
    RSVP_HELLO_NODE_ID_NBR = 1, // an RSVP_NODEID_NBR_S
};
void *RSVP_GetHelloNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t *kind, RSVP_LOCAL_DATA_S *local);

// A peer of either kind, with the records that both have. False, and all pointers null, when there is none.
struct RSVP_HELLO_PEER_S {
    RSVP_NBR_KEY_S key;
    RSVP_NBR_S *nbr; // one of these two
    RSVP_NODEID_NBR_S *nodeIdNbr;
    RSVP_NBR_HELLO_INFO_S *hello;
    RSVP_NBR_GR_INFO_S *gr;
    RSVP_HELLO_HISTORY_S *history;

    explicit operator bool() const { return hello != nullptr; }
};
RSVP_HELLO_PEER_S RSVP_FindHelloPeer(RSVP_NBR_KEY_S key, RSVP_LOCAL_DATA_S *local);
void RSVP_BackUpHelloPeer(const RSVP_HELLO_PEER_S &peer, RSVP_LOCAL_DATA_S *local);
// 'mode' is an RSVP_HELLO_SEND_.
uint32_t RSVP_SendHelloToPeer(const RSVP_HELLO_PEER_S &peer, uint32_t mode, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsHelloEnable(const RSVP_HELLO_PEER_S &peer, RSVP_LOCAL_DATA_S *local);
// The Src_Instance for a peer; it differs from one start of this router to the next.
uint32_t RSVP_HelloInstanceFor(uint32_t peerAddr, const RSVP_LOCAL_DATA_S *local);
// Whether more Hellos in a row were missed, or wrong, than the operator allows.
bool RSVP_IsAboveLostCount(uint8_t count, const RSVP_LOCAL_DATA_S *local);

// The only way in which a session changes its state.
uint32_t RSVP_SetHelloState(const uint32_t *localAddr, const uint32_t *nbrAddr, RSVP_NBR_HELLO_INFO_S *hello,
                            uint8_t state, RSVP_LOCAL_DATA_S *local);
// 'isQuiet': the peer exists by configuration.
bool RSVP_IsNeedSendNbrChgLog(uint8_t oldState, uint8_t newState, bool isQuiet, const RSVP_LOCAL_DATA_S *local);

// The last three Hellos received and the last three expiries, for the operator
using RSVP_HELLO_TIMES = decltype(RSVP_HELLO_HISTORY_S::received);
void RSVP_AdjustTime(RSVP_HELLO_TIMES &times); // adds the present moment
void RSVP_UpdateRecHelloPktTime(const RSVP_HELLO_PEER_S &peer);
void RSVP_UpdateTimeOutTime(const RSVP_HELLO_PEER_S &peer);
void RSVP_FillTimeOutOrRecPktTime(const RSVP_HELLO_TIMES &times, char *text, size_t size);
void RSVP_GetTimeOutOrRecPktTime(const RSVP_HELLO_PEER_S &peer, char *received, char *timedOut, size_t size);

// Receiving
uint32_t RSVP_NmProcHelloMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessHelloMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local); // a valid one
// True when the Hello differs from what is known of the peer.
bool RSVP_PreProcHelloMsg(const RSVP_COMM_MSG_S *msg, const RSVP_NBR_HELLO_INFO_S *hello, const RSVP_NBR_GR_INFO_S *gr,
                          RSVP_LOCAL_DATA_S *local);
// Adds RSVP_GR_EVENT_ bits to 'events'.
uint32_t RSVP_UpdateHelloInstance(RSVP_NBR_GR_INFO_S *gr, RSVP_NBR_HELLO_INFO_S *hello, const RSVP_COMM_MSG_S *msg,
                                  uint16_t *events, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateLastHelloIpttlForIntfNbr(const RSVP_COMM_MSG_S *msg, const RSVP_HELLO_PEER_S &peer,
                                         RSVP_LOCAL_DATA_S *local);
// A received Path or Resv, new or refreshed, is a sign of life of the neighbour of its cache.
uint32_t RSVP_ImplicitHelloRefresh(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
