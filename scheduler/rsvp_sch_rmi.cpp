// What the IPv4 route manager sends: its answer to the application for its service, the results of subscriptions, and
// route updates. An answer counts only for a request that waits for it; core/route keeps the routes.
#include "scheduler/rsvp_sch_rmi.h"

#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/route/rsvp_bas_encdec_rmi.h"
#include "basic/route/rsvp_bas_mmgr_rm.h"
#include "core/route/rsvp_cor_route_subs.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1105, "rsvp_sch_rmi"};

// Returns a reader over the TLVs, which is not 'ok' when the message is shorter than its header.
static RSVP_READER_S OpenMsg(const uint8_t *msg, RSVP_RMI_MSG_HEAD_S *head)
{
    RSVP_READER_S io{msg, msg + sizeof(head->length), true};
    WIRE_U16(head->length);
    io = {msg, msg + head->length, true};
    RSVP_WireRmiHead(io, *head);
    return io;
}

uint32_t RSVP_ProcRMApplyServiceRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc RM4 apply service rsp.\r\n ");
    RSVP_RMI_MSG_HEAD_S head;
    if (!OpenMsg(msg, &head).ok)
        return RSVP_FAIL("msg len error %u", head.length);
    uint32_t ret = RSVP_VerifyRmMsgTransactionNum({RSVP_RMI_KEY_CONTROL}, head.transNo, RSVP_RM_APPLY_SERVICE, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Verify transaction number(%u) failed(ErrCode = %u).\r\n", head.transNo, ret);
    RSVP_ProcRMApplyService(head.result, local);
    return RSVP_OK;
}

static bool IsAwaited(const RSVP_RM_ROUTE_S &route, uint32_t transNo, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_VerifyRmMsgTransactionNum({RSVP_RMI_KEY_ROUTE, {route.key.destination}}, transNo, operation, local) ==
           RSVP_OK;
}

static void ProcRoute(RSVP_RM_ROUTE_S *route, bool hasResult, uint8_t msgType, uint32_t transNo,
                      RSVP_LOCAL_DATA_S *local)
{
    if (msgType == RSVP_RMI_MSG_SUBSCRIBE) { // the bare destination tells that there is no route
        if (IsAwaited(*route, transNo, RSVP_RM_SUBSCRIBE, local))
            RSVP_ProcRouteFromRM4(route, local);
    } else if (hasResult) {
        RSVP_ProcRouteFromRM4(route, local);
        if (msgType == RSVP_RMI_MSG_UPDATE)
            RSVP_SendSubscribeRouteMsgToRM4({route->key.destination, transNo}, RSVP_RM_UPDATE_ACK, local);
    } else if (IsAwaited(*route, transNo, RSVP_RM_UNSUBSCRIBE, local) && msgType != RSVP_RMI_MSG_UNSUBSCRIBE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Receive error msg from rm (TLV_RMI_SUBSCRIBE_ROUTE with msgtype:%d).", msgType);
    }
}

void RSVP_DispatchRMSubscribeTlv(const RSVP_PEER_TLV_S &tlv, uint8_t msgType, uint32_t transNo,
                                 RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "Receive RM msgType(%u), tlvType(%u), TransNum(%u).", msgType, tlv.type, transNo);
    RSVP_RM_ROUTE_S route{};
    RSVP_LIST_INIT(route.hopList, listNode);
    bool hasResult = tlv.type == TLV_RMI_SUBSCRIBE_RESULT;
    if (hasResult)
        RSVP_DecRMSubsResultTlv(&route, tlv.value, local);
    else if (tlv.type == TLV_RMI_SUBSCRIBE_ROUTE)
        RSVP_DecSubscribeRouteTlv(&route, tlv.value, local);

    if (route.key.prefixLen != 0 && !route.lacksHops) // what is not acknowledged comes again
        ProcRoute(&route, hasResult, msgType, transNo, local);
    RSVP_DestroyRouteSubsNextHopList(&route.hopList, local); // those that no subscription has taken
}

void RSVP_DispatchRMSubscribeMsg(RSVP_READER_S tlvs, uint8_t msgType, uint32_t transNo, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv);)
        RSVP_DispatchRMSubscribeTlv(tlv, msgType, transNo, local);
}

void RSVP_ProcRMSubscribeRouteRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc RM4 subscribe route rsp.\r\n ");
    RSVP_RMI_MSG_HEAD_S head;
    RSVP_READER_S tlvs = OpenMsg(msg, &head);
    if (tlvs.ok)
        RSVP_DispatchRMSubscribeMsg(tlvs, head.type, head.transNo, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "msg len error %u", head.length);
}

uint32_t RSVP_ProcRMMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kAbnormalMsg = 1;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_RM_MSG_CHECK_BYTEORDER_EQUAL_NET is %u.", 1u);
    if (local->peers.rm.status != RSVP_PEER_AVAILABLE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The RM4 state is unavailable when proc rmi msg.");
        return RSVP_OK;
    }
    RSVP_RMI_MSG_HEAD_S head;
    OpenMsg(msg, &head);
    switch (head.type) {
    case RSVP_RMI_MSG_APPLY_SERVICE:
        return RSVP_ProcRMApplyServiceRspMsg(msg, local);
    case RSVP_RMI_MSG_SUBSCRIBE:
    case RSVP_RMI_MSG_UNSUBSCRIBE:
    case RSVP_RMI_MSG_UPDATE:
        RSVP_ProcRMSubscribeRouteRspMsg(msg, local);
        return RSVP_OK;
    default:
        RSVP_EventLogRcvErrMsg(kAbnormalMsg, local->peers.rm.pid, local);
        return RSVP_ERR;
    }
}
