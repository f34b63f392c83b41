// What fault detection sends: the answers to the registration and to subscriptions (rsvp_cor_bfd_subsm), the states of
// BFD sessions (rsvp_cor_bfd_statehandler), and the word that it is ready for subscriptions.
#include "scheduler/rsvp_sch_gfdi.h"

#include "basic/bfd/rsvp_bas_encdec_gfdi.h"
#include "basic/bfd/rsvp_bas_mmgr_gfdi.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "core/bfd/rsvp_cor_bfd_statehandler.h"
#include "core/bfd/rsvp_cor_bfd_subsm.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1127, "rsvp_sch_gfdi"};

uint32_t RSVP_ProcGfdRegisterAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // An answer nobody waits for must not move the state machine, so the event depends on the
    // check.
    uint32_t ret = RSVP_VerifyGfdiRegisterAckMsg(local->peers.gfd.inst, RSVP_GFDI_OP_REGISTER, local);
    if (ret == RSVP_OK)
        RSVP_HA_RunGfdComponentFsm(RSVP_CMPT_EV_REGISTERED, local);
    return ret;
}

// The sessions before a failure, or before a damaged TLV, stay handled.
static uint32_t ForEachSession(const uint8_t *msg, auto handle, RSVP_LOCAL_DATA_S *local)
{
    RSVP_GFDI_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenGfdiMsg(msg, &head);
    // A message without any TLV is an error here, unlike one whose TLVs are all of unknown type,
    // which passes.
    if (RSVP_Left(tlvs) == 0) {
        RSVP_TRACE(RSVP_DBG_ALARM, "there is no content when decode Gfdi add ack msg");
        return RSVP_ERR;
    }
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv);) {
        // Skipped rather than refused, so the sessions after it are still handled.
        if (tlv.type != RSVP_GFDI_TLV_SESSION) {
            RSVP_TRACE(RSVP_DBG_ERROR, "meet unknown tlv[%d] when decode gfdi subs ack msg", tlv.type);
            continue;
        }
        // Cleared anew for each TLV, so nothing is carried over from the session before.
        RSVP_GFD_SESSION_S session{};
        RSVP_DecTlvGfdIpv4(tlv, &session, local);
        if (uint32_t ret = handle(&session, local); ret != RSVP_OK)
            return ret;
    }
    // The loop ends in the same way at the end of the message and at a damaged TLV; only the
    // reader's state tells them apart.
    return tlvs.ok ? RSVP_OK : RSVP_FAIL("found msg length error when decode gfdi smooth add ack msg");
}

uint32_t RSVP_ProcGfdSubsAck(const uint8_t *msg, RSVP_GFD_SESSION_HANDLER handler, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}) || !handler)
        return RSVP_ERR;
    const RSVP_GFDI_HEAD_S head = RSVP_GfdiMsgHead(msg);
    // Operation and number come from the header and hold for all sessions of the message.
    const uint32_t op = RSVP_PeerOp(head.type, RSVP_GFDI_TLV_SESSION);
    // Each session is matched on its own before the handler sees it. If the second of three
    // answers no request, the first stays handled and the third is not looked at.
    const auto verifyAndHandle = [&](const RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *) {
        uint32_t ret = RSVP_VerifyGfdiSubsAckMsg(local->peers.gfd.inst, session, head.number, op, local);
        return ret == RSVP_OK ? handler(session, local) : ret;
    };
    return ForEachSession(msg, verifyAndHandle, local);
}

uint32_t RSVP_ProcGfdNotify(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    // A notify answers no request, so its sessions go to the state handler without a check.
    return RSVP_AnyNull({msg, local}) ? RSVP_ERR : ForEachSession(msg, RSVP_BFD_OnIpv4BfdStateEvent, local);
}

uint32_t RSVP_ProcGfdInfoComplete(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    // Acknowledged first: if that fails, GfdReady stays as it was and no subscriptions are sent.
    uint32_t ret = RSVP_SendGfdiAckMsgWithReceivedMsgBody(msg, RSVP_GFDI_OP_INFO_COMPLETE_ACK, local);
    if (ret != RSVP_OK)
        return ret;
    // Set before the batch of subscriptions starts, which this message is the signal for.
    local->bfd.GfdReady = 1;
    return RSVP_BFD_BatchSubs(local);
}

uint32_t RSVP_DispatchGfdMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // Dropped with success and without an acknowledgement.
    if (local->peers.gfd.status != RSVP_PEER_AVAILABLE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The peer comm. state is unavailable when proc Gfdi msg.");
        return RSVP_OK;
    }
    RSVP_GFDI_HEAD_S head;
    // When the header cannot be read, its type is not used and 0 takes its place.
    const bool hasHead = RSVP_OpenGfdiMsg(msg, &head).ok;
    switch (hasHead ? head.type : 0) {
    case RSVP_GFDI_REGISTER:
        RSVP_TRACE(RSVP_DBG_EVENT, "Recv gfdi register ack msg.");
        return RSVP_ProcGfdRegisterAck(msg, local);
    case RSVP_GFDI_SUBSCRIBE:
        RSVP_TRACE(RSVP_DBG_EVENT, "Recv gfdi subs ack msg.");
        return RSVP_ProcGfdSubsAck(msg, RSVP_BFD_SubsCallback, local);
    case RSVP_GFDI_UNSUBSCRIBE:
        RSVP_TRACE(RSVP_DBG_EVENT, "Recv gfdi unsubs ack msg.");
        // The same walk as for a subscribe; the callback makes the difference, while the operation
        // follows from the header.
        return RSVP_ProcGfdSubsAck(msg, RSVP_BFD_UnSubsCallback, local);
    case RSVP_GFDI_NOTIFY:
        RSVP_TRACE(RSVP_DBG_EVENT, "Recv gfdi notify msg.");
        RSVP_ProcGfdNotify(msg, local); // a damaged one is acknowledged too, or it would be repeated for ever
        return RSVP_SendGfdiAckMsgWithReceivedMsgBody(msg, RSVP_GFDI_OP_NOTIFY_ACK, local);
    case RSVP_GFDI_INFO_COMPLETE:
        RSVP_TRACE(RSVP_DBG_EVENT, "Recv gfdi info complete msg.");
        return RSVP_ProcGfdInfoComplete(msg, local);
    default:
        RSVP_EventLogRcvErrMsg(RSVP_BAD_PEER_MSG, local->frame.peerMsgSender, local);
        return RSVP_ERR;
    }
}
