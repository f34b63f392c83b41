/*
 * Drives the capture socket that several packet captures share, from the start request to its
 * removal. Inputs reach RSVP_RefreshCapSockStatus, which moves ucCapState and has start and stop
 * requests sent; captures join through RSVP_AddCapPktEntryToCapSock. Deleting and restarting wait
 * for the end of the outermost RSVP_CAPTURE_SCOPE_S, whose destructor settles the sockets until a
 * pass changes nothing. The nesting count lives in the orlu data, so the scopes of nested calls
 * share it.
 */
#include "basic/capture/rsvp_bas_pktcap_sock.h"

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1149, "rsvp_bas_pktcap_sock"};

static bool IsOn(const RSVP_CAP_PKT_ENTRY_S &capture, const RSVP_CAP_SOCK_ENTRY_S &capSock)
{
    return RSVP_Compare_CapPktSockKey(&capture.stCapSockKey, &capSock.stKey) == 0;
}

// The first in key order; null when there is none.
static RSVP_CAP_PKT_ENTRY_S *FindEntryOn(const RSVP_CAP_SOCK_ENTRY_S &capSock, uint8_t state, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_CAP_PKT_ENTRY_S &capture : local->distributed.orlu->capPktTree)
        if (capture.ucCapState == state && IsOn(capture, capSock))
            return &capture;
    return nullptr;
}

uint32_t RSVP_CapSockStartCapPkt(RSVP_CAP_SOCK_ENTRY_S *capSock, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capSock, local}) || !local->distributed.orlu)
        return RSVP_ERR;
    const RSVP_CAP_PKT_ENTRY_S *first = FindEntryOn(*capSock, RSVP_CAPPKT_CAPTURING, local);
    if (!first)
        return RSVP_OK;
    // Set before anything is sent or reported: RSVP_CAP_SOCK_STARTED is taken in this state alone.
    // For the send direction the socket thus goes from idle to capturing within this call, without
    // a request to the service.
    capSock->ucCapState = RSVP_CAPSTATE_START_REQUESTED;
    capSock->uiFilterSrc = first->uiFilterSrc;
    capSock->uiFilterDst = first->uiFilterDst;
    if (capSock->stKey.ucDirection == RSVP_CAPDIR_SEND) // the neighbour side marks the packets itself
        return RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_STARTED, local);
    return RSVP_SendSockDetectOptMsgToSock(capSock, local);
}

static void Stop(RSVP_CAP_SOCK_ENTRY_S *capSock, RSVP_LOCAL_DATA_S *local)
{
    if (capSock->ucCapState == RSVP_CAPSTATE_STOP_REQUESTED || capSock->ucCapState == RSVP_CAPSTATE_STOPPED ||
        capSock->ucCapState == RSVP_CAPSTATE_START_FAILED)
        return;
    // Changed before the request goes out, so that a failure reported during the call is not
    // overwritten, and a second stop sends nothing.
    capSock->ucCapState = RSVP_CAPSTATE_STOP_REQUESTED;
    RSVP_SendSockDetectOptMsgToSock(capSock, local);
}

uint32_t RSVP_RefreshCapSockStatus(RSVP_CAP_SOCK_ENTRY_S *capSock, uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capSock, local}))
        return RSVP_ERR;
    // When this is the outermost scope, its end may delete capSock on return; the return value is
    // worked out before that.
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP refresh cap sock status: CapSockKey: Dire[%u]SockId[%u]Input[%u]",
               capSock->stKey.ucDirection, capSock->stKey.uiSockId, input);
    uint8_t &state = capSock->ucCapState;
    switch (input) {
    case RSVP_CAP_SOCK_ENTRY_ADDED:
        return state == RSVP_CAPSTATE_IDLE ? RSVP_CapSockStartCapPkt(capSock, local) : RSVP_OK;
    case RSVP_CAP_SOCK_ENTRY_STOPPED:
        Stop(capSock, local);
        return RSVP_OK;
    case RSVP_CAP_SOCK_STARTED:
        // An answer that comes in any other state is late and changes nothing.
        if (state == RSVP_CAPSTATE_START_REQUESTED) {
            state = RSVP_CAPSTATE_CAPTURING;
            capSock->uiStartSn = 0;
        }
        return RSVP_OK;
    case RSVP_CAP_SOCK_START_FAILED:
        if (state == RSVP_CAPSTATE_START_REQUESTED) {
            state = RSVP_CAPSTATE_START_FAILED;
            capSock->uiStartSn = 0;
        }
        return RSVP_OK;
    case RSVP_CAP_SOCK_STOPPED:
    case RSVP_CAP_SOCK_STOP_NOT_SENT:
        // A failed start has to stay visible until Settle sees it. Turned into stopped, it would
        // be started again instead of being deleted with its captures.
        if (state != RSVP_CAPSTATE_START_FAILED) {
            state = RSVP_CAPSTATE_STOPPED;
            capSock->uiStopSn = 0;
        }
        return RSVP_OK;
    case RSVP_CAP_SOCK_ENTRY_LEFT: // the end of the scope decides
    case RSVP_CAP_SOCK_NOTHING:
        return RSVP_OK;
    default:
        return RSVP_ASSERT("input %u for a capture socket", input);
    }
}

uint32_t RSVP_AddCapPktEntryToCapSock(RSVP_CAP_PKT_ENTRY_S *capture, const RSVP_CAP_SOCK_KEY_S *key,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capture, key, local}))
        return RSVP_ERR;
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(key, local);
    if (!capSock || capSock->ucCapState == RSVP_CAPSTATE_START_FAILED)
        return RSVP_ERR;
    // A socket filter of 0 accepts any capture, but not the other way round: with 0x0A000001 on
    // the socket, a capture with 0 is refused.
    if ((capSock->uiFilterSrc != 0 && capSock->uiFilterSrc != capture->uiFilterSrc) ||
        (capSock->uiFilterDst != 0 && capSock->uiFilterDst != capture->uiFilterDst)) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "filter don't match cap src[%x]dest[%x] sock src[%x]dest[%x].",
                   capture->uiFilterSrc, capture->uiFilterDst, capSock->uiFilterSrc, capSock->uiFilterDst);
        return RSVP_CAP_FILTER_DIFFERS;
    }
    // Must precede the refresh, which looks for captures by this key: an idle socket would
    // otherwise find none to start for.
    capture->stCapSockKey = *key;
    const uint32_t ret = RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_ENTRY_ADDED, local);
    if (ret == RSVP_OK && capSock->ucCapState != RSVP_CAPSTATE_START_FAILED)
        return RSVP_OK;
    // Taken back before the scope ends; after a failed start, Settle would otherwise find this
    // capture on the socket and delete it while the caller still works on it.
    capture->stCapSockKey = {};
    return RSVP_ERR;
}

// Clearing away

// The captures of a time-out entry belong together: without one of them nothing can be told.
static void DropEntriesOn(const RSVP_CAP_SOCK_ENTRY_S &capSock, RSVP_LOCAL_DATA_S *local)
{
    for (const uint8_t state : {RSVP_CAPPKT_CAPTURING, RSVP_CAPPKT_STOPPED}) {
        // Searched anew after each deletion, as a time-out entry can take further captures with it
        // and leave an iterator dangling.
        while (const RSVP_CAP_PKT_ENTRY_S *capture = FindEntryOn(capSock, state, local)) {
            if (capture->pstTimeOutEntry)
                RSVP_DeleteTimeOutEntry(&capture->pstTimeOutEntry->stKey, local);
            else
                RSVP_DeleteCapPktEntry(&capture->stKey, local);
        }
    }
}

// True when the tree of capture sockets has changed, or may have to.
static bool Settle(RSVP_CAP_SOCK_ENTRY_S *capSock, RSVP_LOCAL_DATA_S *local)
{
    const bool hasFailed = capSock->ucCapState == RSVP_CAPSTATE_START_FAILED;
    if (hasFailed)
        DropEntriesOn(*capSock, local);
    const bool hasStopped = FindEntryOn(*capSock, RSVP_CAPPKT_STOPPED, local) != nullptr;
    const bool hasCapturing = FindEntryOn(*capSock, RSVP_CAPPKT_CAPTURING, local) != nullptr;
    if (hasFailed || (!hasStopped && !hasCapturing)) {
        const RSVP_CAP_SOCK_KEY_S key = capSock->stKey;
        RSVP_DeleteCapSockEntry(&key, local);
        return true;
    }
    const bool isOver = capSock->ucCapState == RSVP_CAPSTATE_STOP_REQUESTED ||
                        capSock->ucCapState == RSVP_CAPSTATE_STOPPED || capSock->ucCapState == RSVP_CAPSTATE_IDLE;
    // Stopped captures still wait for the result. With one stopped and one capturing, the second
    // is served only once the first has been removed.
    if (!isOver || hasStopped)
        return false;
    RSVP_CapSockStartCapPkt(capSock, local);
    // A start that fails at once asks for another pass, which then deletes the socket.
    return capSock->ucCapState == RSVP_CAPSTATE_START_FAILED;
}

static bool SettleOne(RSVP_LOCAL_DATA_S *local)
{
    // Left after the first change, since the loop cannot go on over a tree that has lost an entry.
    for (RSVP_CAP_SOCK_ENTRY_S &capSock : local->distributed.orlu->capSockTree)
        if (Settle(&capSock, local))
            return true;
    return false;
}

RSVP_CAPTURE_SCOPE_S::RSVP_CAPTURE_SCOPE_S(RSVP_LOCAL_DATA_S *instance) : local(instance)
{
    if (local->distributed.orlu)
        local->distributed.orlu->captureDepth++;
}

RSVP_CAPTURE_SCOPE_S::~RSVP_CAPTURE_SCOPE_S()
{
    RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    if (!orlu)
        return;
    // The depth stays at 1 while settling, so a scope opened by a call from here counts 2 and does
    // not settle in turn.
    while (orlu->captureDepth == 1 && SettleOne(local)) { // still within the scope
    }
    orlu->captureDepth--;
}
