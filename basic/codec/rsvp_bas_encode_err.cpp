#include "basic/codec/rsvp_bas_encode_err.h"

#include "basic/codec/rsvp_bas_encdec_p2mp.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/codec/rsvp_bas_encode_obj.h"
#include "basic/codec/rsvp_bas_encode_resv.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1020, "rsvp_bas_encode_err"};

// A record without a reason for the failure sends none.
static uint32_t EncodeDownReason(const RSVP_DOWN_REASON_S &reason, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local)
{
    return reason.lsrId != 0 ? RSVP_EncDownReasonObject(&reason, place, length, local) : RSVP_OK;
}

uint32_t RSVP_EncodePathErrMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    const RSVP_PATHERR_PART_S &pathErr = msg->pathErr;
    if (msg->head.sendTtl == 0)
        return RSVP_FAIL("rsvp msg ttl is zero.");

    auto next = [&] { return packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD + *length; };
    if (RSVP_EncSessionObjProc(&pathErr.session, next(), length, local) != RSVP_OK ||
        RSVP_EncErrorSpecObjProc(&pathErr.errorSpec, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_EncKeptObjects(msg, next(), length, local) != RSVP_OK)
        return RSVP_FAIL("Encode Unknown Object Fail");
    if (RSVP_EncSenderTemplateObjProc(&pathErr.senderTemplate, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_SENDER_TSPEC))
        (void)RSVP_EncSenderTspecObjProc(&pathErr.senderTspec, next(), length, local);
    if (RSVP_IsPresent(msg, RSVP_HAS_LABEL_SET))
        (void)RSVP_EncLabelSetObjProc(pathErr.labelSets, next(), length, local);
    if (pathErr.session.cType == RSVP_SESSION_P2MP &&
        RSVP_P2MP_EncSubLspDescriptorList(&pathErr.s2lList, next(), length, local) != RSVP_OK)
        return RSVP_ERR;

    const RSVP_DOWN_REASON_S &reason = pathErr.downReason;
    RSVP_TRACE(RSVP_DBG_ERROR,
               "Send message down reason flag: %u.\r\nEncode Path Err Down reason: \r\n LsrId: 0x%x, IfIpAddr: 0x%x, "
               "DownReason: 0x%x, DownReasonMask: %u.",
               local->config.sendDownReason, reason.lsrId, reason.ifAddr, reason.code,
               RSVP_IsPresent(msg, RSVP_HAS_DOWN_REASON));
    if (EncodeDownReason(reason, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    uint32_t result = RSVP_FinishPacket(msg, packet, length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("rsvp encode msg hdr faild when encode PathErrMsg [uiRet = %u]!\r\n", result);
    return RSVP_OK;
}

// What a ResvErr says of the reservation that failed: its first flow descriptor with its first sender.
static uint32_t EncodeFailedReservation(const RSVP_COMM_MSG_S *msg, uint8_t *objects, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local)
{
    auto next = [&] { return objects + *length; };
    const RSVP_FLOW_DESC_NODE_S *flow = RSVP_ListFirst(msg->resv.flowList);
    if (!flow)
        return RSVP_ASSERT("no flow descriptor");
    uint32_t result = RSVP_EncFlowSpecObjProc(&flow->flowSpec, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("encode resverr msg flowspec object Fail(ErrCode = %d).\r\n", result);

    const RSVP_FILTER_SPEC_NODE_S *filter = RSVP_ListFirst(flow->filterList);
    if (!filter)
        return RSVP_ASSERT("flow descriptor without a sender");
    result = RSVP_EncFilterspecObjProc(&filter->filterSpec, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("encode resverr msg filterspec object Fail(ErrCode = %d).\r\n", result);
    result = RSVP_EncKeptObjects(msg, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Encode UNKNOWN OBJ failed(ErrCode = %d).\r\n", result);
    if (msg->resv.session.cType != RSVP_SESSION_P2MP)
        return RSVP_OK;
    result = RSVP_P2MP_EncSubLspFlowDescriptorList(&filter->s2lList, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("encode resverr msg flow descriptor Fail(ErrCode = %d).\r\n", result);
    return RSVP_OK;
}

uint32_t RSVP_EncodeResvErrMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}) || msg->head.msgType != RSVP_MSG_RESVERR)
        return RSVP_ERR;
    RSVP_ClearObject(msg->mask, RSVP_HAS_INTEGRITY); // decided anew whenever the packet is sent
    if (msg->head.sendTtl == 0)
        return RSVP_ERR;
    if ((msg->mask.words[0] & RSVP_RESVERR_MANDATORY) != RSVP_RESVERR_MANDATORY)
        return RSVP_FAIL("Mandatory obj lost in ResvErr msg(ObjMask = %d).\r\n",
                         static_cast<int32_t>(msg->mask.words[0]));

    const RSVP_RESV_PART_S &resv = msg->resv;
    uint8_t *objects = packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD;
    auto next = [&] { return objects + *length; };
    uint32_t result = RSVP_EncSessionObjProc(&resv.session, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("RSVP_EncSessionObjProc Fail(ErrCode = %d).\r\n", result);
    result = RSVP_EncRsvpHopObjProc(&resv.hop, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("RSVP_EncRsvpHopObjProc Fail(ErrCode = %d).\r\n", result);
    result = RSVP_EncErrorSpecObjProc(&resv.errorSpec, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("RSVP_EncErrorSpecObjProc Fail(ErrCode = %d).\r\n", result);
    (void)RSVP_EncStyleObjProc(&resv.style, next(), length, local);
    if (EncodeFailedReservation(msg, objects, length, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_FinishPacket(msg, packet, length, local);
}

uint32_t RSVP_EncodePathTearMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    const RSVP_PATHTEAR_PART_S &tear = msg->pathTear;
    bool hasAlert = (tear.session.flags & RSVP_SESSION_GMPLS) == 0;
    uint32_t ipHead = hasAlert ? RSVP_IP_HEAD_ALERT : RSVP_IP_HEAD;

    auto next = [&] { return packet + ipHead + RSVP_COMMON_HEAD + *length; };
    if (RSVP_EncSessionObjProc(&tear.session, next(), length, local) != RSVP_OK ||
        RSVP_EncRsvpHopObjProc(&tear.hop, next(), length, local) != RSVP_OK ||
        RSVP_EncSenderTemplateObjProc(&tear.senderTemplate, next(), length, local) != RSVP_OK ||
        RSVP_EncSenderTspecObjProc(&tear.senderTspec, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_EncRsvpDiagnoseInfoObjProc(msg, next(), length, local);
    uint32_t result = RSVP_EncKeptObjects(msg, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Encode UNKNOWN OBJ failed(ErrCode = %d).\r\n", result);
    if (tear.session.cType == RSVP_SESSION_P2MP &&
        RSVP_P2MP_EncSubLspDescriptorList(&tear.s2lList, next(), length, local) != RSVP_OK)
        return RSVP_ERR;

    if (RSVP_FinishMessage(msg, packet, ipHead, length, local) != RSVP_OK)
        return RSVP_ERR;
    if (hasAlert)
        RSVP_EncapIpAlertHdr(packet, *length, msg->srcAddr, msg->dstAddr, msg->ipTtl, local);
    else
        RSVP_EncapCommonIpHdr(packet, *length, msg->srcAddr, msg->dstAddr, msg->ipTtl, local);
    return RSVP_OK;
}

uint32_t RSVP_EncodeResvTearMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}) || msg->head.sendTtl == 0)
        return RSVP_ERR;
    const RSVP_RESVTEAR_PART_S &tear = msg->resvTear;
    uint32_t result = RSVP_CheckStyle(msg, tear.style.style, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Check style(style = %d) failed(ErrCode = %d).\r\n", tear.style.style, result);

    auto next = [&] { return packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD + *length; };
    result = RSVP_EncSessionObjProc(&tear.session, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Encode session OBJ(dest addr = 0x%x, tunnel id = %d) failed(ErrCode = %d).\r\n",
                         tear.session.destination, tear.session.tunnelId, result);
    result = RSVP_EncRsvpHopObjProc(&tear.hop, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Encode HOP OBJ(Hop addr = 0x%x, Lih = %u) failed(ErrCode = %d).\r\n", tear.hop.address,
                         tear.hop.lih, result);
    result = RSVP_EncKeptObjects(msg, next(), length, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Encode UNKNOWN OBJ failed(ErrCode = %d).\r\n", result);

    const RSVP_DOWN_REASON_S &reason = tear.downReason;
    RSVP_TRACE(RSVP_DBG_ERROR,
               "Send message down reason flag: %u.\r\nResv Tear Down reason: \r\n LsrId: 0x%x, IfIpAddr: 0x%x, "
               "DownReason: 0x%x, DownReasonMask: %u.",
               local->config.sendDownReason, reason.lsrId, reason.ifAddr, reason.code,
               RSVP_IsPresent(msg, RSVP_HAS_DOWN_REASON));
    if (EncodeDownReason(reason, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    (void)RSVP_EncStyleObjProc(&tear.style, next(), length, local);

    uint8_t *place = next();
    uint16_t savedLength = *length;
    uint32_t room = RSVP_OBJECTS_MAX - *length;
    result = RSVP_EncFlowDescForResv(msg, &place, length, &savedLength, RSVP_MSG_RESVTEAR, room, local);
    if (result != RSVP_OK)
        return RSVP_FAIL("Encode FLOW DESC OBJ failed(ErrCode = %d).\r\n", result);
    result = RSVP_FinishPacket(msg, packet, length, local);
    return result == RSVP_OK ? RSVP_OK : RSVP_FAIL("Encode Rsvp header failed(ErrCode = %d).\r\n", result);
}
