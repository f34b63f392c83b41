// Remote routers that diagnosis information is exchanged with. The remote peer exchange carries data to a router once
// the service of this component has been advertised there. Ordinary peers are made when there is something to tell an
// ingress, and go as soon as it is told. The fixed peer is this router itself: while that exists, others can reach it.
// All of them live in the diagnosis block, without which nothing is done.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_DixPeer(const RSVP_DIX_PEER_KEY_S *a, const RSVP_DIX_PEER_KEY_S *b);
RSVP_DIX_PEER_S *RSVP_GetDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// Finds or creates. Null when the exchange takes no request.
RSVP_DIX_PEER_S *RSVP_AddDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// Withdraws the service; the peer goes with the answer.
uint32_t RSVP_DelDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// The exchange has gone, and with it all that it was asked for.
void RSVP_ForgetDixPeers(RSVP_LOCAL_DATA_S *local);

// The fixed peer, while this router is master and ingress of an LSP, and diagnosis is on. It goes 3 minutes after the
// last of these LSPs.
void RSVP_TryAddFixDixPeer(uint32_t lsrId, RSVP_LOCAL_DATA_S *local);
void RSVP_TryDelFixDixPeer(uint32_t lsrId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLsrIDChanged(uint32_t oldLsrId, uint32_t newLsrId, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what the exchange reports of a peer
    RSVP_DIXEV_ADDED = 1,
    RSVP_DIXEV_ADD_REFUSED = 2,
    RSVP_DIXEV_DELETED = 3,
    RSVP_DIXEV_AVAILABLE = 4,
    RSVP_DIXEV_UNAVAILABLE = 5,
};
uint32_t RSVP_ProcDixPeerServiceState(const RSVP_DIX_PEER_KEY_S *key, uint32_t event, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAddDixPeerAck(const RSVP_DIX_PEER_KEY_S *key, uint32_t event, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDelDixPeerAck(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixServiceAvail(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDixServiceUnAvail(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// Expiries
uint32_t RSVP_ProDelFixDixPeerTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProScanDixPeerTimer(void *param, RSVP_LOCAL_DATA_S *local);
