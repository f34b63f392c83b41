/*
 * Holds the peers in a tree and moves each through its states as the exchange answers.
 * RSVP_AddDixPeer sends a request and enters the peer as ADDING; later reports, spread by
 * RSVP_ProcDixPeerServiceState, make it ADDED and AVAILABLE, and the answer to a withdrawal frees
 * it. A scan timer withdraws overdue ordinary peers and asks again for the fixed one, while a
 * second timer delays the withdrawal of the fixed peer. Tree, timers and scan position are shared
 * through the diagnosis block.
 */
#include "basic/distributed/rsvp_bas_dix.h"

#include "basic/distributed/rsvp_bas_dix_send.h"
#include "basic/distributed/rsvp_bas_mmgr_dix.h"
#include "core/config/rsvp_cor_cfg.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_orlu.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1143, "rsvp_bas_dix"};

// Orders by local address first, then by peer address. ScanPeers depends on a stable order to
// resume from a stored key.
int32_t RSVP_Compare_DixPeer(const RSVP_DIX_PEER_KEY_S *a, const RSVP_DIX_PEER_KEY_S *b)
{
    return RSVP_OrderBy(a, b, &RSVP_DIX_PEER_KEY_S::localAddr, &RSVP_DIX_PEER_KEY_S::peerAddr);
}

static bool IsExchangeThere(const RSVP_LOCAL_DATA_S *local)
{
    return local->peers.dix.status == RSVP_PEER_AVAILABLE && local->peers.dix.inst;
}

// Peers

RSVP_DIX_PEER_S *RSVP_GetDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}) || !local->distributed.orlu)
        return nullptr;
    return RSVP_TreeFind(local->distributed.orlu->dixPeerTree, *key);
}

RSVP_DIX_PEER_S *RSVP_AddDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}) || !local->distributed.orlu)
        return nullptr;
    // A peer in any state counts as present, even one that is DELETING, so no second request goes
    // out until the old peer has been freed.
    if (RSVP_DIX_PEER_S *present = RSVP_GetDixPeer(key, local))
        return present;
    RSVP_StartScanDixPeerTimer(local); // also tries again what fails now
    auto *peer = RSVP_New<RSVP_DIX_PEER_S>(RSVP_MEM_BUFFER, local);
    if (RSVP_AnyNull({peer}))
        return nullptr;
    peer->key = *key;
    // Decided once, at creation: a peer address equal to our own LSR ID makes the peer FIXED,
    // which exempts it from the overdue check and from withdrawal after delivery.
    peer->type = key->peerAddr == local->LsrId ? RSVP_DIXPEER_FIXED : RSVP_DIXPEER_ORDINARY;
    RSVP_LIST_INIT(peer->pendingList, listNode);
    if (RSVP_SendAddPeerToDix(key, local) != RSVP_OK) {
        // The peer is not in the tree yet, so it is freed directly; Forget would try to remove it
        // from there.
        RSVP_Free(&peer, local);
        return nullptr;
    }
    peer->state = RSVP_DIXPEER_ADDING;
    RSVP_TreeInsert(local->distributed.orlu->dixPeerTree, peer);
    return peer;
}

// Only asks for the withdrawal. The peer stays in the tree until RSVP_ProcDelDixPeerAck, so
// pointers to it outlive this call, which ScanPeers needs to step on. An absent peer counts as
// success.
uint32_t RSVP_DelDixPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(key, local);
    if (!peer) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "dix peer not exist: LocalAddr[%x]PeerAddr[%x]", key->localAddr, key->peerAddr);
        return RSVP_OK;
    }
    if (peer->state != RSVP_DIXPEER_DELETING && RSVP_SendDeletePeerToDix(key, local) == RSVP_OK)
        peer->state = RSVP_DIXPEER_DELETING; // otherwise the scan tries again
    return RSVP_OK;
}

// Drops the messages still waiting at the peer, then unlinks and frees it. The caller's own
// pointer is dangling afterwards.
static void Forget(RSVP_DIX_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DestroyMsgSendListInPeer(peer, local);
    RSVP_TreeRemove(local->distributed.orlu->dixPeerTree, peer);
    RSVP_Free(&peer, local);
}

void RSVP_ForgetDixPeers(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return;
    // Takes the first peer afresh each time, because Forget frees the node that an iterator would
    // have to step on from.
    while (RSVP_DIX_PEER_S *peer = RSVP_TreeFirst(local->distributed.orlu->dixPeerTree))
        Forget(peer, local);
}

// What the exchange reports

uint32_t RSVP_ProcAddDixPeerAck(const RSVP_DIX_PEER_KEY_S *key, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(key, local);
    if (!peer)
        return RSVP_OK;
    // A refusal removes the peer in whatever state it is, together with the messages waiting for
    // it.
    if (event == RSVP_DIXEV_ADD_REFUSED) {
        Forget(peer, local);
    } else if (peer->state == RSVP_DIXPEER_ADDING) {
        // Reached only from ADDING. If a withdrawal was requested in the meantime, the late
        // confirmation must not turn DELETING back into ADDED.
        peer->state = RSVP_DIXPEER_ADDED;
        // The 120 seconds of IsOverdue count from here, not from the request.
        peer->addedTime = QOD_SecondNow();
    }
    return RSVP_OK;
}

// Frees the peer only if a withdrawal was requested; a deletion report in any other state changes
// nothing.
uint32_t RSVP_ProcDelDixPeerAck(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(key, local);
    if (peer && peer->state == RSVP_DIXPEER_DELETING)
        Forget(peer, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcDixServiceAvail(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(key, local);
    // Only an ADDED peer moves on, so a repeated report does not send the information again.
    if (!peer || peer->state != RSVP_DIXPEER_ADDED)
        return RSVP_OK;
    peer->state = RSVP_DIXPEER_AVAILABLE;
    RSVP_SendAllDiagInfoToPeer(key, local);
    // An ordinary peer has served its purpose once the information is sent. If this request fails,
    // the peer stays AVAILABLE and the scan picks it up as overdue.
    if (peer->type == RSVP_DIXPEER_ORDINARY)
        RSVP_DelDixPeer(key, local);
    return RSVP_OK;
}

// Applies to the fixed peer as well; the scan asks for it again once the deletion has been
// answered.
uint32_t RSVP_ProcDixServiceUnAvail(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_GetDixPeer(key, local) ? RSVP_DelDixPeer(key, local) : RSVP_OK;
}

uint32_t RSVP_ProcDixPeerServiceState(const RSVP_DIX_PEER_KEY_S *key, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    switch (event) {
    case RSVP_DIXEV_ADDED:
    case RSVP_DIXEV_ADD_REFUSED:
        return RSVP_ProcAddDixPeerAck(key, event, local);
    case RSVP_DIXEV_DELETED:
        return RSVP_ProcDelDixPeerAck(key, local);
    case RSVP_DIXEV_AVAILABLE:
        return RSVP_ProcDixServiceAvail(key, local);
    case RSVP_DIXEV_UNAVAILABLE:
        return RSVP_ProcDixServiceUnAvail(key, local);
    default:
        return RSVP_OK;
    }
}

// The fixed peer

void RSVP_TryAddFixDixPeer(uint32_t lsrId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu || lsrId == 0 || !RSVP_IsMaster(local) ||
        !IsExchangeThere(local) || local->model.ingressPsbCount == 0 || RSVP_ORLU_CmdIsOpen(local) != 1)
        return;
    // A withdrawal may still be pending from the time without ingress LSPs; it must not hit the
    // peer that is wanted again.
    RSVP_StopDelFixDixPeerTimer(local);
    const RSVP_DIX_PEER_KEY_S self{lsrId, lsrId};
    RSVP_AddDixPeer(&self, local);
}

// Starts the delay only. RSVP_ProDelFixDixPeerTimer decides when it expires.
void RSVP_TryDelFixDixPeer(uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}) && local->distributed.orlu && RSVP_IsMaster(local) && IsExchangeThere(local) &&
        local->model.ingressPsbCount == 0)
        RSVP_StartDelFixDixPeerTimer(local);
}

uint32_t RSVP_ProDelFixDixPeerTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (!local->distributed.orlu)
        return RSVP_OK;
    // The timer has expired, so its handle is cleared before any of the checks below can return.
    local->distributed.orlu->delFixPeerTimer = 0;
    // Checked again because an ingress LSP may have appeared, or the master role gone, during the
    // delay.
    if (!RSVP_IsMaster(local) || !IsExchangeThere(local) || local->model.ingressPsbCount != 0)
        return RSVP_OK;
    const RSVP_DIX_PEER_KEY_S self{local->LsrId, local->LsrId};
    return RSVP_DelDixPeer(&self, local);
}

uint32_t RSVP_ProcLsrIDChanged(uint32_t oldLsrId, uint32_t newLsrId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "Process LsrID Changed, Old LsrID[0x%x] New LsrID[0x%x]", oldLsrId, newLsrId);
    // An old ID of 0 never had a fixed peer, since RSVP_TryAddFixDixPeer refuses it. The peer for
    // the new ID is not made here.
    if (oldLsrId == newLsrId || oldLsrId == 0)
        return RSVP_OK;
    const RSVP_DIX_PEER_KEY_S former{oldLsrId, oldLsrId};
    return RSVP_DelDixPeer(&former, local);
}

// The scan

// The service never became available at an ordinary peer, or its withdrawal could not be asked for.
static bool IsOverdue(const RSVP_DIX_PEER_S &peer, uint32_t now)
{
    constexpr uint32_t kLongestWaitSec = 120;
    // A peer added at second 1000 is kept at 1120 and overdue at 1121. The state test leaves out
    // ADDING, whose waiting time has not begun, and DELETING, which is already on its way out.
    return peer.type != RSVP_DIXPEER_FIXED && now - peer.addedTime > kLongestWaitSec &&
           (peer.state == RSVP_DIXPEER_ADDED || peer.state == RSVP_DIXPEER_AVAILABLE);
}

// Each run begins with the peer that the one before ended with.
static void ScanPeers(RSVP_ORLU_INFO_S *orlu, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kPeersPerRun = 20;
    const uint32_t now = QOD_SecondNow();
    // The stored peer may have gone since the last run; the next one in order then takes its
    // place, or the first if none follows.
    RSVP_DIX_PEER_S *peer = RSVP_TreeFindOrNext(orlu->dixPeerTree, orlu->scanResume);
    if (!peer)
        peer = RSVP_TreeFirst(orlu->dixPeerTree);
    for (uint32_t count = 1; peer; count++, peer = RSVP_TreeNext(orlu->dixPeerTree, peer)) {
        if (IsOverdue(*peer, now)) {
            RSVP_TRACE(RSVP_DBG_PKTCAP, "dix peer(local:%x, remote:%x) in wait avail large than 120s, delete.",
                       peer->key.localAddr, peer->key.peerAddr);
            RSVP_DelDixPeer(&peer->key, local);
        }
        // With 45 peers, the runs cover 1 to 20, 20 to 39 and 39 to 45; the last one reaches the
        // end and resets the position.
        if (count == kPeersPerRun) {
            orlu->scanResume = peer->key;
            return;
        }
    }
    orlu->scanResume = {};
}

uint32_t RSVP_ProScanDixPeerTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    if (!orlu)
        return RSVP_OK;
    orlu->scanTimer = 0;
    if (!RSVP_IsMaster(local) || !IsExchangeThere(local))
        return RSVP_OK;
    RSVP_TryAddFixDixPeer(local->LsrId, local); // it may have been refused, or wanted again while it was withdrawn
    // With no peers left the timer is not restarted; RSVP_AddDixPeer starts it again. The attempt
    // above has to come first, so that a fixed peer just added keeps the scan going.
    if (RSVP_TreeIsEmpty(orlu->dixPeerTree))
        return RSVP_OK;
    ScanPeers(orlu, local);
    return RSVP_StartScanDixPeerTimer(local);
}
