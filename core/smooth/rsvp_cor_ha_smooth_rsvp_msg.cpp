// Reads the control messages of the other instances and drives the smoothing machines with them. The side that will
// send a batch restarts the sequence that it sends, the receiver the one that it expects.
#include "core/smooth/rsvp_cor_ha_smooth_rsvp_msg.h"

#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "basic/distributed/rsvp_bas_mmgr_rsvpdi.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_instance.h"

static constexpr RSVP_SOURCE_S kSource{1156, "rsvp_cor_ha_smooth_rsvp_msg"};

static constexpr uint32_t kAccepted = 1;      // return code
static constexpr uint32_t kAfterDisorder = 0; // mode of APPMMGR_ResetSeqType

namespace
{
struct CONTROL_MSG_S {
    const uint8_t *msg;
    uint32_t pid;              // of the sender; 0 when the message does not name it
    RSVP_DI_RSVP_CB_S *sender; // null when it is not known
    bool isResponse;
    RSVP_PEER_TLV_S content; // the second TLV
};
using TAKE = uint32_t (*)(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local);
} // namespace

static CONTROL_MSG_S Open(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    CONTROL_MSG_S in{.msg = msg};
    if (RSVP_AnyNull({msg, local}))
        return in;
    RSVP_PEER_MSG_HEAD_S head{};
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    RSVP_PEER_TLV_S named{};
    if (!RSVP_NextPeerTlv(tlvs, &named) || named.type != RSVP_DI_TLV_INSTANCE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The type[%u] of instance TLV is error.\n", named.type);
        return in;
    }
    RSVP_DI_INSTANCE_ID_S id{};
    RSVP_HA_DecInsId(&named, &id, local);
    RSVP_NextPeerTlv(tlvs, &in.content);
    in.isResponse = (head.flags & RSVP_PEER_FLAG_RESPONSE) != 0;
    in.pid = id.pid;
    in.sender = RSVP_HA_GetRsvpDiCb(id.pid, local);
    return in;
}

static uint32_t CountRefusal(uint32_t ret, RSVP_DI_RSVP_CB_S *sender)
{
    if (ret != RSVP_OK)
        RSVP_CountUp(sender->msgCnt.decodeFail);
    return ret;
}

static uint32_t Take(const CONTROL_MSG_S &in, TAKE request, TAKE response, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(in.sender->msgCnt.received);
    uint32_t ret = RSVP_CheckDiRsvpStatus(in.sender, local);
    if (ret == RSVP_OK)
        ret = in.isResponse ? response(in, local) : request(in, local);
    return CountRefusal(ret, in.sender);
}

// Registration

uint32_t RSVP_HA_ProcRsvpDiRegister(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid == 0)
        return RSVP_ERR;
    if (!in.sender)
        return RSVP_FAIL("Get di instance failed");
    // One whose coming has not been reported yet repeats its request.
    if (!in.sender->inst || in.sender->status != RSVP_PEER_AVAILABLE)
        return CountRefusal(RSVP_FAIL("Get di instance failed"), in.sender);
    RSVP_CountUp(in.sender->msgCnt.received);
    if (in.isResponse && RSVP_VerifyDiTransNumMsg(RSVP_DI_REGISTER, in.sender, msg, local) != RSVP_OK)
        return CountRefusal(RSVP_ERR, in.sender);

    APPMMGR_ResetInstance(in.sender->inst, local);
    APPMMGR_SetPeerStatus(in.sender->inst, MMGR_PEER_UP, local);
    if (!in.isResponse)
        RSVP_HA_SendRsvpDiRegisterAckMsgTommgr(in.sender, msg, local);
    RSVP_HA_RunRsvpDiComponentFsm(RSVP_CMPT_EV_REGISTERED, in.sender, local);
    return RSVP_OK;
}

// Requests for a batch

static uint32_t TakeSmoothRequest(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_SendRsvpDiSmoothRequestAckMsgTommgr(in.sender, in.msg, kAccepted, local);
    APPMMGR_ResetSeqType(in.sender->inst, RSVP_DI_SEQ_BATCH_SENT, RSVP_SEQ_RESTART, local);
    RSVP_HA_RunRsvpDiActiveSmoothFsm(RSVP_ACTSMOOTH_EV_REQUEST, in.sender, local);
    return RSVP_OK;
}

static uint32_t TakeVerifyRequest(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    APPMMGR_ResetSeqType(in.sender->inst, RSVP_DI_SEQ_BATCH_SENT, RSVP_SEQ_RESTART, local);
    RSVP_HA_SendRsvpDiVerificationRequestAckMsgTommgr(in.sender, in.msg, kAccepted, local);
    RSVP_HA_RunRsvpDiActiveSmoothFsm(RSVP_ACTSMOOTH_EV_VERIFY_REQUEST, in.sender, local);
    return RSVP_OK;
}

// A refusal changes nothing: the sender will ask for its own registration or smoothing.
static uint32_t TakeVerdict(const CONTROL_MSG_S &in, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (in.content.type != RSVP_DI_TLV_RET_CODE)
        return RSVP_FAIL("The type[%u] of ret code is error.\n", in.content.type);
    uint8_t retCode = 0;
    RSVP_HA_DecRetCode(&in.content, &retCode, local);
    if (retCode == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[Rsvpdi smooth request is rejected(RetCode:%u)]", retCode);
        return RSVP_OK;
    }
    APPMMGR_ResetSeqType(in.sender->inst, RSVP_DI_SEQ_BATCH_RECEIVED, RSVP_SEQ_RESTART, local);
    RSVP_HA_RunRsvpDiPassiveSmoothFsm(event, in.sender, local);
    return RSVP_OK;
}

static uint32_t TakeSmoothAck(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_VerifyDiTransNumMsg(RSVP_DI_SMOOTH_REQUEST, in.sender, in.msg, local) != RSVP_OK)
        return RSVP_FAIL("Verify di smooth msg failed.(InstId:%u)]", in.pid);
    return TakeVerdict(in, RSVP_PASSMOOTH_EV_REQUEST_ACK, local);
}

static uint32_t TakeVerifyAck(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_VerifyDiTransNumMsg(RSVP_DI_VERIFY_REQUEST, in.sender, in.msg, local) != RSVP_OK)
        return RSVP_FAIL("Verify msg failed.(InstId:%u)]", in.pid);
    return TakeVerdict(in, RSVP_PASSMOOTH_EV_VERIFY_ACK, local);
}

uint32_t RSVP_HA_ProcRsvpDiSmoothRequest(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid != 0 && !in.sender)
        return RSVP_FAIL("Fail to get RSVPDI component CB!(PID = %u)", in.pid);
    return in.sender ? Take(in, TakeSmoothRequest, TakeSmoothAck, local) : RSVP_ERR;
}

uint32_t RSVP_HA_ProcRsvpDiVerificationRequest(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid != 0 && !in.sender)
        return RSVP_FAIL("Fail to get di component CB!(PID = %u)", in.pid);
    return in.sender ? Take(in, TakeVerifyRequest, TakeVerifyAck, local) : RSVP_ERR;
}

// Begin and end of a batch

static uint32_t TakeBatchBegin(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_SendRsvpDiBatchUpdateBeginAckMsgTommgr(in.sender, in.msg, local);
    RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_BATCH_BEGIN, in.sender, local);
    return RSVP_OK;
}

static uint32_t TakeBatchBeginAck(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ret = RSVP_VerifyDiTransNumMsg(RSVP_DI_BATCH_BEGIN, in.sender, in.msg, local);
    if (ret == RSVP_OK)
        RSVP_HA_RunRsvpDiActiveSmoothFsm(RSVP_ACTSMOOTH_EV_BEGIN_ACK, in.sender, local);
    return ret;
}

static uint32_t TakeBatchEnd(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    if (in.content.type != RSVP_DI_TLV_SEQUENCE)
        return RSVP_FAIL("The type[%u] of instance TLV is error.\n", in.content.type);
    uint32_t last = 0;
    RSVP_ReadPadded(in.content.value, [&last](auto &io) { WIRE_U32(last); });
    if (APPMMGR_VerifySeqMsg(in.sender->inst, RSVP_DI_BATCH_NUMBER, nullptr, last, local) != RSVP_OK)
        return RSVP_FAIL("Process sequence number fail in batch backup end.");
    RSVP_HA_SendRsvpDiBatchUpdateEndAckMsgTommgr(in.sender, in.msg, local);
    RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_BATCH_END, in.sender, local);
    return RSVP_CompleteSmoothing(local);
}

static uint32_t TakeBatchEndAck(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ret = RSVP_VerifyDiTransNumMsg(RSVP_DI_BATCH_END, in.sender, in.msg, local);
    if (ret != RSVP_OK)
        return ret;
    RSVP_HA_RunRsvpDiActiveSmoothFsm(RSVP_ACTSMOOTH_EV_END_ACK, in.sender, local);
    return RSVP_CompleteSmoothing(local);
}

uint32_t RSVP_HA_ProcRsvpDiBatchUpdateBegin(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid != 0 && !in.sender)
        return RSVP_FAIL("Fail to get RSVPDI component CB!(PID=%u)", in.pid);
    return in.sender ? Take(in, TakeBatchBegin, TakeBatchBeginAck, local) : RSVP_ERR;
}

uint32_t RSVP_HA_ProcRsvpDiBatchUpdateEnd(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid != 0 && !in.sender)
        return RSVP_FAIL("[RSVP_HA_ProcRsvpDiBatchUpdateEnd]Fail to get RSVPDI component CB!(PID = %u)", in.pid);
    return in.sender ? Take(in, TakeBatchEnd, TakeBatchEndAck, local) : RSVP_ERR;
}

// Disorder

static bool IsDisorder(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    if (in.content.type == RSVP_DI_TLV_DISORDER)
        return true;
    RSVP_TRACE(RSVP_DBG_ERROR, "\r\nUnknown TLV type %d!\r\n", in.content.type);
    RSVP_CountUp(in.sender->msgCnt.unknownTlv);
    return false;
}

static bool IsOfBatch(const CONTROL_MSG_S &in)
{
    uint16_t isBatch = 0;
    RSVP_ReadPadded(in.content.value, [&isBatch](auto &io) { WIRE_U16(isBatch); });
    return isBatch != 0;
}

static void Restart(const CONTROL_MSG_S &in, std::initializer_list<uint32_t> sequences, RSVP_LOCAL_DATA_S *local)
{
    for (const uint32_t sequence : sequences)
        APPMMGR_ResetSeqType(in.sender->inst, sequence, kAfterDisorder, local);
}

static uint32_t TakeDisorder(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    if (!IsDisorder(in, local))
        return RSVP_ERR;
    const bool isBatch = IsOfBatch(in);
    RSVP_RecordLastError(RSVP_LASTERR_DI_MSG_MISORDER, isBatch ? "Type:batch send msg" : "Type:real send msg",
                         RSVP_NONE, local);
    RSVP_ClearRsvpDiSmoothCtlMsg(in.sender, local);
    RSVP_HA_SendRsvpDiNotifyAckMsgTommgr(in.sender, in.msg, isBatch, local);
    if (isBatch)
        Restart(in, {RSVP_DI_SEQ_BATCH_SENT}, local);
    else
        Restart(in, {RSVP_DI_SEQ_BATCH_SENT, RSVP_DI_SEQ_SENT}, local);
    RSVP_HA_RunRsvpDiActiveSmoothFsm(isBatch ? RSVP_ACTSMOOTH_EV_BATCH_MISORDER : RSVP_ACTSMOOTH_EV_MISORDER, in.sender,
                                     local);
    return RSVP_OK;
}

static uint32_t TakeDisorderAck(const CONTROL_MSG_S &in, RSVP_LOCAL_DATA_S *local)
{
    if (!IsDisorder(in, local))
        return RSVP_ERR;
    const bool isBatch = IsOfBatch(in);
    const uint32_t ret =
        RSVP_VerifyDiTransNumMsg(isBatch ? RSVP_DI_BATCH_DISORDER : RSVP_DI_DISORDER, in.sender, in.msg, local);
    if (ret != RSVP_OK)
        return ret;
    if (isBatch)
        Restart(in, {RSVP_DI_SEQ_BATCH_RECEIVED}, local);
    else
        Restart(in, {RSVP_DI_SEQ_BATCH_RECEIVED, RSVP_DI_SEQ_RECEIVED}, local);
    RSVP_HA_RunRsvpDiPassiveSmoothFsm(isBatch ? RSVP_PASSMOOTH_EV_BATCH_MISORDER_ACK : RSVP_PASSMOOTH_EV_MISORDER_ACK,
                                      in.sender, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcRsvpDiNotifyEvent(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid != 0 && !in.sender)
        return RSVP_FAIL("Get Di rsvp failed");
    return in.sender ? Take(in, TakeDisorder, TakeDisorderAck, local) : RSVP_OK;
}

uint32_t RSVP_HA_ProcRsvpDiNotifyEventAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    const CONTROL_MSG_S in = Open(msg, local);
    if (in.pid != 0 && !in.sender)
        return RSVP_FAIL("Get di rsvp failed");
    return in.sender ? Take(in, TakeDisorder, TakeDisorderAck, local) : RSVP_ERR;
}
