// What the BFD component sends. It has no entry in the deployment: it is known as the sender of its collect. Then come
// its answers about single sessions (rsvp_cor_bfd_sessionm), its notifies, and its side of the smoothing
// (rsvp_cor_bfd_smooth).
#include "scheduler/rsvp_sch_bfdi.h"

#include "basic/bfd/rsvp_bas_data_bfd.h"
#include "basic/bfd/rsvp_bas_encdec_bfdi.h"
#include "basic/bfd/rsvp_bas_mmgr_bfdi.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/peers/rsvp_bas_mmgr_ssp.h"
#include "core/bfd/rsvp_cor_bfd_cfghandler.h"
#include "core/bfd/rsvp_cor_bfd_sessionm.h"
#include "core/bfd/rsvp_cor_bfd_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1126, "rsvp_sch_bfdi"};

// Attachment

static uint32_t AskSupervisor(uint32_t request, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ReliableSendCtrlMsgToSsp(request, RSVP_SSP_OWN, 0, local->RsvpCid, local->bfd.uiBfdCid, local);
}

// The component is back under another identifier, which the channel to the old one would never reach.
static void ForgetComponent(RSVP_LOCAL_DATA_S *local)
{
    AskSupervisor(RSVP_SSP_UNSUBSCRIBE, local);
    APPMMGR_DestroyInstance(&local->bfd.bfdInst, local);
    local->bfd.uiBfdPeerStatus = RSVP_PEER_UNAVAILABLE;
    local->bfd.uiBfdReady = RSVP_BFD_PEER_DOWN;
}

uint32_t RSVP_ProcBfdCollect(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_LOCAL_BFD_S &bfd = local->bfd;
    if (bfd.bfdInst && bfd.uiBfdCid != local->frame.peerMsgSender)
        ForgetComponent(local);
    bfd.uiBfdCid = local->frame.peerMsgSender;
    if (uint32_t ret = RSVP_CreateBfdiMmgrInst(local); ret != RSVP_OK)
        return ret;
    APPMMGR_SetPeerStatus(bfd.bfdInst, MMGR_PEER_UP, local);
    bfd.uiBfdPeerStatus = RSVP_PEER_AVAILABLE;
    bfd.uiBfdReady = RSVP_BFD_PEER_UP;
    if (uint32_t ret = AskSupervisor(RSVP_SSP_SUBSCRIBE, local); ret != RSVP_OK)
        return ret;
    RSVP_ResetBfdSmoothing(local);
    return RSVP_SendBfdiAckMsgWithOper(RSVP_BFDI_OP_COLLECT_ACK, RSVP_PeerMsgHead(msg).number, local);
}

// Answers about sessions

static uint32_t RefuseEmpty(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ALARM, "there is no content when decode bfdi add ack msg");
    return RSVP_ERR;
}

static uint32_t RefuseLength(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("found msg length error when decode bfdi smooth add ack msg");
}

static uint32_t SkipUnknown(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "meet unknown tlv[%d] when decode bfdi add ack msg", tlv.type);
    return RSVP_OK;
}

uint32_t RSVP_ProcBfdSessionAckTlv(const RSVP_PEER_MSG_HEAD_S &head, const RSVP_PEER_TLV_S &tlv,
                                   RSVP_BFD_SESSION_HANDLER handler, RSVP_LOCAL_DATA_S *local)
{
    if (tlv.type != RSVP_BFDI_TLV_SESSION)
        return SkipUnknown(tlv, local);
    RSVP_BFD_IPV4_SESSION_S session{};
    RSVP_DecTlvBfdDetectIpv4(tlv, &session, local);
    const uint32_t op = RSVP_GetBfdiOperForVerifyAck(head.type, tlv.type);
    uint32_t ret = RSVP_VerifyBfdiSessionAckMsg(local->bfd.bfdInst, &session, head.number, op, local);
    return ret == RSVP_OK ? handler(&session, local) : ret;
}

uint32_t RSVP_ProcBfdSessionAck(const uint8_t *msg, RSVP_BFD_SESSION_HANDLER handler, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}) || !handler)
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    if (RSVP_Left(tlvs) == 0)
        return RefuseEmpty(local);
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv);) {
        if (uint32_t ret = RSVP_ProcBfdSessionAckTlv(head, tlv, handler, local); ret != RSVP_OK)
            return ret;
    }
    return tlvs.ok ? RSVP_OK : RefuseLength(local);
}

// Notifies

// Only a refused add raises the flag.
uint32_t RSVP_OnBfdFullFlag(uint32_t isFull, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (isFull != 0)
        return RSVP_OK;
    local->bfd.uiBfdFullFlag = 0;
    local->bfd.uiGlobalBfdCap = RSVP_BFD_FullReleaseUpdateGlobalBfdCap(local);
    return RSVP_BFD_ContinueCreateSuspendedSession(local);
}

// Each batch is numbered from 1.
static uint32_t BeginBatchAnew(uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = APPMMGR_ResetSeqType(local->bfd.bfdInst, RSVP_BFDI_SEQ_BATCH, RSVP_SEQ_RESTART, local);
    RSVP_RunBfdActiveSmoothFsm(input, local);
    return ret;
}

uint32_t RSVP_OnBfdMisorder(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : BeginBatchAnew(RSVP_ACTSMOOTH_EV_BATCH_MISORDER, local);
}

uint32_t RSVP_OnBfdBatchUpdFail(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return RSVP_ERR;
    RSVP_NBR_S *nbr = RSVP_GetNbr(&session->source, &session->destination, local);
    if (!nbr)
        return RSVP_OK;
    if (RSVP_BFD_IsSessionCreated(nbr, local))
        RSVP_BFD_StatisticsDelSession(nbr, local);
    nbr->uiBfdSessState = RSVP_LIFE_IDLE;
    RSVP_BFD_BufferSuspendedSession(&nbr->key, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcBfdNotifyBatchFail(const RSVP_PEER_TLV_S &refused, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_READER_S tlvs = refused.value;
    for (RSVP_PEER_TLV_S tlv; RSVP_Left(tlvs) > RSVP_PEER_TLV_HEAD_SIZE && RSVP_NextPeerTlv(tlvs, &tlv);) {
        if (tlv.type != RSVP_BFDI_TLV_SESSION) {
            RSVP_TRACE(RSVP_DBG_ERROR, "meet unknown l2 tlv[%d] when decode bfdi notify batch err tlv", tlv.type);
            continue;
        }
        RSVP_BFD_IPV4_SESSION_S session{};
        RSVP_DecTlvBfdNotifyBatchUpdFail(tlv, &session, local);
        RSVP_OnBfdBatchUpdFail(&session, local);
    }
    return tlvs.ok ? RSVP_OK : RefuseLength(local);
}

// Reads the first TLV into 'tlv' and acts on it.
static uint32_t TakeNotify(RSVP_READER_S tlvs, RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_Left(tlvs) == 0)
        return RefuseEmpty(local);
    if (!RSVP_NextPeerTlv(tlvs, tlv))
        return RefuseLength(local);
    uint32_t isFull = 0;
    switch (tlv->type) {
    case RSVP_BFDI_TLV_FULL:
        RSVP_DecTlvBfdNotifyFull(*tlv, &isFull, local);
        return RSVP_OnBfdFullFlag(isFull, local);
    case RSVP_BFDI_TLV_MISORDER:
        return RSVP_OnBfdMisorder(local);
    case RSVP_BFDI_TLV_REFUSED:
        return RSVP_ProcBfdNotifyBatchFail(*tlv, local);
    case RSVP_BFDI_TLV_CANCEL:
        return RSVP_CancelSmoothToBfd(local);
    default:
        return SkipUnknown(*tlv, local);
    }
}

uint32_t RSVP_ProcBfdNotify(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_PEER_TLV_S tlv{};
    uint32_t ret = TakeNotify(RSVP_OpenPeerMsg(msg, &head), &tlv, local);
    RSVP_SendBfdiAckMsgWithReceivedMsgBody(msg, RSVP_BFDI_OP_NOTIFY_ACK + tlv.type, local);
    return ret;
}

// Smoothing

static uint32_t GrantBatch(const uint8_t *msg, const char *name, uint32_t responseOp, uint32_t input,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const uint32_t number = RSVP_PeerMsgHead(msg).number;
    RSVP_TRACE(RSVP_DBG_EVENT, "Bfd %s Request Received, trans num %d.", name, number);
    RSVP_SendBfdiAckMsgWithOper(responseOp, number, local);
    BeginBatchAnew(input, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcBfdSmoothReq(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return GrantBatch(msg, "Smooth", RSVP_BFDI_OP_SMOOTH_ACK, RSVP_ACTSMOOTH_EV_REQUEST, local);
}

uint32_t RSVP_ProcBfdVerifyReq(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return GrantBatch(msg, "Verify", RSVP_BFDI_OP_VERIFY_ACK, RSVP_ACTSMOOTH_EV_VERIFY_REQUEST, local);
}

static bool Answers(const uint8_t *msg, uint32_t op, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_VerifyBfdiCtrlAckMsg(local->bfd.bfdInst, RSVP_PeerMsgHead(msg).number, op, local) == RSVP_OK;
}

uint32_t RSVP_ProcBfdSmoothBeginAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Process batch update begin ack msg from bfd.");
    if (!Answers(msg, RSVP_BFDI_OP_BATCH_BEGIN, local))
        return RSVP_ERR;
    return RSVP_RunBfdActiveSmoothFsm(RSVP_ACTSMOOTH_EV_BEGIN_ACK, local);
}

uint32_t RSVP_ProcBfdSmoothEndAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kNoCode = 11;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Process batch update end ack msg from bfd.");
    uint32_t code = kNoCode;
    if (RSVP_DecMsgBfdSmoothEndAck(msg, &code, local) != RSVP_OK)
        return RSVP_FAIL("decode bfdi smooth end ack msg failed");
    if (!Answers(msg, RSVP_BFDI_OP_BATCH_END, local))
        return RSVP_ERR;
    if (code != RSVP_OK) // the smoothing ends all the same
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP recv BFD smooth end ack err[retcode: %u]", code);
    RSVP_RunBfdActiveSmoothFsm(RSVP_ACTSMOOTH_EV_END_ACK, local);
    QOD_GetCpuTick(&local->bfd.bfdSmoothEndTick);
    RSVP_CompleteSmoothing(local);
    return RSVP_OK;
}

// Dispatch

static uint32_t ProcAddAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ProcBfdSessionAck(msg, RSVP_BFD_SessionCreateCallback, local);
}

static uint32_t ProcDeleteAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ProcBfdSessionAck(msg, RSVP_BFD_SessionDeleteCallback, local);
}

// clang-format off
static constexpr struct {
    uint8_t type;
    const char *name;
    uint32_t (*handler)(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
} kMessages[] = {
    {RSVP_BFDI_COLLECT,        "collect",         RSVP_ProcBfdCollect},
    {RSVP_BFDI_ADD,            "add ack",         ProcAddAck},
    {RSVP_BFDI_DELETE,         "delete ack",      ProcDeleteAck},
    {RSVP_BFDI_NOTIFY,         "notify",          RSVP_ProcBfdNotify},
    {RSVP_BFDI_SMOOTH_REQUEST, "smth request",    RSVP_ProcBfdSmoothReq},
    {RSVP_BFDI_VERIFY_REQUEST, "verify request",  RSVP_ProcBfdVerifyReq},
    {RSVP_BFDI_BATCH_BEGIN,    "batch begin ack", RSVP_ProcBfdSmoothBeginAck},
    {RSVP_BFDI_BATCH_END,      "batch end ack",   RSVP_ProcBfdSmoothEndAck},
};
// clang-format on

uint32_t RSVP_DispatchBfdMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    const bool hasHead = RSVP_OpenPeerMsg(msg, &head).ok;
    if (local->bfd.uiBfdPeerStatus != RSVP_PEER_AVAILABLE && head.type != RSVP_BFDI_COLLECT) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The peer comm. state is unavailable when proc bfdi msg.");
        return RSVP_OK;
    }
    for (const auto &row : kMessages) {
        if (!hasHead || row.type != head.type)
            continue;
        RSVP_TRACE(RSVP_DBG_EVENT, "Recv bfdi %s msg.", row.name);
        return row.handler(msg, local);
    }
    RSVP_EventLogRcvErrMsg(RSVP_BAD_PEER_MSG, local->frame.peerMsgSender, local);
    return RSVP_ERR;
}
