/*
 * Turns messages of the remote peer exchange into events for the state machine of the peer
 * concerned, or hands their data on. RSVP_ProcDixMsg drops everything while the exchange is
 * unavailable, parses the message and has answers matched against waiting requests before any
 * event is raised. An answer that matches none thus changes no peer. Local and peer address
 * together form the key for both steps.
 */
#include "scheduler/rsvp_sch_dixi.h"

#include "basic/distributed/rsvp_bas_dix.h"
#include "basic/distributed/rsvp_bas_dix_send.h"
#include "basic/distributed/rsvp_bas_mmgr_dix.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_orlu.h"
#include "platform/dix.h"

static constexpr RSVP_SOURCE_S kSource{1141, "rsvp_sch_dixi"};

static constexpr uint32_t kHighestSuccess = 1; // value of the answer to an advertisement

uint32_t RSVP_VerifyAddPeerDixMsg(const DIX_MSG_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DIX_PEER_KEY_S key{parsed->local, parsed->peer};
    // Values 0 and 1 are success and settle the waiting request. A 2 leaves the request alone and
    // passes, and RSVP_ProcAddDixPeerMsg later turns it into RSVP_DIXEV_ADD_REFUSED.
    return parsed->value > kHighestSuccess ? RSVP_OK : RSVP_TakeDixAnswer(RSVP_DIX_ADVERTISE, &key, local);
}

uint32_t RSVP_VerifyDelPeerDixMsg(const DIX_MSG_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kDone = 0;
    constexpr uint32_t kNotThere = 2;
    const RSVP_DIX_PEER_KEY_S key{parsed->local, parsed->peer};
    // A peer that was not there is as good as withdrawn, so 0 and 2 both settle the request.
    const bool isAnswer = parsed->value == kDone || parsed->value == kNotThere;
    return isAnswer ? RSVP_TakeDixAnswer(RSVP_DIX_WITHDRAW, &key, local) : RSVP_OK;
}

uint32_t RSVP_VerifyRecvDixMsg(const DIX_MSG_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}))
        return RSVP_ERR;
    switch (parsed->type) {
    case DIX_MSG_ADVERTISED:
        return RSVP_VerifyAddPeerDixMsg(parsed, local);
    case DIX_MSG_WITHDRAWN:
        return RSVP_VerifyDelPeerDixMsg(parsed, local);
    default:
        return RSVP_OK;
    }
}

uint32_t RSVP_ProcAddDixPeerMsg(const DIX_MSG_S *parsed, const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ProcDixPeerServiceState(
        key, parsed->value > kHighestSuccess ? RSVP_DIXEV_ADD_REFUSED : RSVP_DIXEV_ADDED, local);
}

uint32_t RSVP_ProcDixServiceStateMsg(const uint8_t *msg, const DIX_MSG_S *parsed, const RSVP_DIX_PEER_KEY_S *key,
                                     RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kAvailable = 1;
    // Acknowledged before the state is looked at, so the sender gets its answer whatever the event
    // leads to.
    DIXLIB_SendNotifyServiceStateAck(local->distributed.dixLib, msg);
    // Any value other than 1 counts as unavailable.
    return RSVP_ProcDixPeerServiceState(
        key, parsed->value == kAvailable ? RSVP_DIXEV_AVAILABLE : RSVP_DIXEV_UNAVAILABLE, local);
}

uint32_t RSVP_ProcDixMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // Dropped with success, as this is no fault of the message.
    if (local->peers.dix.status != RSVP_PEER_AVAILABLE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "The dix state is unavailable when proc dix msg.");
        return RSVP_OK;
    }
    DIX_MSG_S parsed{};
    if (DIXLIB_ParseMsg(msg, &parsed) != 0) {
        RSVP_CountUp(local->distributed.dixDecodeFail);
        return RSVP_ERR;
    }
    if (uint32_t ret = RSVP_VerifyRecvDixMsg(&parsed, local); ret != RSVP_OK)
        return ret;
    const RSVP_DIX_PEER_KEY_S key{parsed.local, parsed.peer};
    switch (parsed.type) {
    case DIX_MSG_ADVERTISED:
        return RSVP_ProcAddDixPeerMsg(&parsed, &key, local);
    case DIX_MSG_WITHDRAWN:
        return RSVP_ProcDixPeerServiceState(&key, RSVP_DIXEV_DELETED, local);
    case DIX_MSG_PEER_STATE:
        return RSVP_ProcDixServiceStateMsg(msg, &parsed, &key, local);
    case DIX_MSG_DATA:
        // Here 'value' is no result code: it goes along with the data it belongs to.
        return RSVP_ProcDixPeerDataMsg(static_cast<const uint8_t *>(parsed.data), parsed.value, local);
    default:
        RSVP_EventLogRcvErrMsg(RSVP_BAD_PEER_MSG, local->frame.peerMsgSender, local);
        return RSVP_FAIL("RSVP not support msg = %d!", parsed.type);
    }
}
