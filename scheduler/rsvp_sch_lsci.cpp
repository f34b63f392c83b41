// What the label switching controller (LSC) sends: the answer to the registration, answers that continue the
// traffic-control actions of core/lsp, preemptions, requests for smoothing, and the DS-TE settings that it distributes.
// Its notify events are in rsvp_sch_lsci_notify.
#include "scheduler/rsvp_sch_lsci.h"

#include <iterator>

#include "basic/label/rsvp_bas_encdec_lsci.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "core/config/rsvp_cor_dste.h"
#include "core/config/rsvp_cor_dste_cfg.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/lsp/rsvp_cor_lsp_preempt.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "core/smooth/rsvp_cor_ha_smooth_lsc.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"
#include "platform/channel.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "scheduler/rsvp_sch_lsci_notify.h"

static constexpr RSVP_SOURCE_S kSource{1104, "rsvp_sch_lsci"};

// The callers return this result as their own, so a message whose bytes run out before its fields
// do ends as a failure and RSVP_ProcLscMsg counts it in decodeFail.
static uint32_t RefuseLength(uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("Invalid packet length(= %u), failed to decode LSC message.", length);
}

// Registration

static constexpr RSVP_TIMER_DEF_S kRegisterTimer{.slot = RSVP_TIMER_LSC_REGISTER,
                                                 .ms = 500,
                                                 .refused =
                                                     "Failed to create resend register timer(TimeInterval = 2000).",
                                                 .source = &kSource};

uint32_t RSVP_StartLscRegisterTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timer, local}))
        return RSVP_ERR;
    // A non-zero id means that the timer runs. Starting another over it would overwrite the id,
    // and the first one could no longer be stopped.
    if (*timer != 0)
        return RSVP_ASSERT("the register timer runs");
    return RSVP_StartTimer(timer, kRegisterTimer, local);
}

uint32_t RSVP_ProcResendRegisterTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // The timer has expired, so its id is cleared before anything else; a stale id would make
    // RSVP_StartLscRegisterTimer refuse the next start.
    local->label.registerTimer = 0;
    // Without an instance there is nobody to register with, and the expiry ends here without
    // arming the timer again.
    if (local->peers.lsc.inst)
        RSVP_RegisterToLsc(local);
    return RSVP_OK;
}

// Completes the registration in two stages: the transaction number proves that this answers our
// request, then the body is decoded. The component state machine runs only when both succeed, and
// until it has moved to registered RSVP_ProcLscMsg lets no other type through.
void RSVP_ProcLscRegisterMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP_HA]: Process register MSG from LSC.");
    RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    if ((head.flags & RSVP_PEER_FLAG_RESPONSE) == 0)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP]: Received register response from LSC.");
    // No PSB is passed because a registration belongs to none. An answer with another number
    // leaves the peer, the timer and the state untouched, so the pending resend still takes place.
    if (RSVP_VerificationLsciTrans(RSVP_LSC_REGISTER, nullptr, head.number, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Recv error register [transnum: %d] ack from LSC.", head.number);
        return;
    }

    APPMMGR_ResetInstance(local->peers.lsc.inst, local);
    APPMMGR_SetPeerStatus(local->peers.lsc.inst, MMGR_PEER_UP, local);
    // The timer is stopped before the body is decoded. If decoding then fails, the start below
    // needs the id to be zero, or it would be refused and no further attempt would follow.
    RSVP_StopTimer(&local->label.registerTimer, local);
    if (RSVP_DecLscRegisterRspMsg(msg, local) != RSVP_OK) {
        RSVP_StartLscRegisterTimer(&local->label.registerTimer, local);
        return;
    }
    local->lsp.intakeWhileLscDown = 0;
    RSVP_HA_RunLscComponentFsm(RSVP_CMPT_EV_REGISTERED, local);
}

// Answers to reservations and connections

static RSVP_TC_ACTION_S *FindAction(const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SESSION_KEY_S sessionKey = RSVP_SessionOfLeafKey(key);
    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&sessionKey, local);
    // A missing session and a missing action have separate counters, so that the two causes can be
    // told apart afterwards.
    if (!session) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Get session(dest addr = 0x%x, tunnel id = %d, tunnel ext-id = 0x%x) failedwhile process lsc "
                   "reserve response!\r\n",
                   key.destination, key.tunnelId, key.tunnelExtId);
        RSVP_CountUp(local->label.answerWithoutSession);
        return nullptr;
    }
    // The tree is searched with the whole leaf key, so sender, LSP id and leaf must all agree.
    if (RSVP_TC_ACTION_S *action = RSVP_TreeFind(session->actionTree, key))
        return action;

    // From here on the result is already nullptr. The LSP is looked up just to explain the miss:
    // it may exist under the same id with a different sender address.
    const RSVP_LSP_NODE_S *lsp = RSVP_GetLspNode(session, key.lspId, local);
    if (lsp && lsp->senderAddr != key.sender)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Lsc reserve response msg with invalid sendertemplate(src addr:0x%x, lsp id:%d) != (src addr:0x%x, "
                   "lsp id:%d).",
                   key.sender, key.lspId, lsp->senderAddr, lsp->lspId);
    RSVP_TRACE(RSVP_DBG_PATH, "No tc action exsited while process lsc reserve response!\r\n");
    RSVP_CountUp(local->label.answerWithoutAction);
    return nullptr;
}

// The action's type tells which request it has sent, whatever the type of the message.
static bool IsAwaited(const RSVP_TC_ACTION_S *action, uint32_t transNo, RSVP_LOCAL_DATA_S *local)
{
    // The reserve type is compared as a whole but connect is tested as a bit, so a connect action
    // may carry further bits in its type and still match.
    if (action->type != RSVP_TC_RESERVE && (action->type & RSVP_TC_CONNECT) == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "No Reserve or Connect Request Tcaction!");
        return false;
    }
    // An action that has not been started can only meet the answer to an earlier PSB of its key.
    uint32_t operation = action->type == RSVP_TC_RESERVE ? RSVP_LSC_RESERVE : RSVP_LSC_CONNECT;
    // For an action that is not blocked, MMGR_NONE takes the place of a verification result. The
    // answer then goes down the same path as a wrong number: traced with its code, counted and
    // skipped.
    uint32_t ret = action->isBlocked ? RSVP_VerificationLsciTrans(operation, action->psb, transNo, local) : MMGR_NONE;
    if (ret == RSVP_OK)
        return true;
    RSVP_TRACE(RSVP_DBG_ERROR, "Verification lsc msg failed(OperType = %u, TransNum = %u, ErrCode = %u)", operation,
               transNo, ret);
    RSVP_CountUp(local->label.answerNotVerified);
    return false;
}

// RSVP_ERR only for a fault of our own.
static uint32_t ProcAnswer(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LSCI_RESERVE_RSP_S answer{};
    RSVP_S2L_LEAF_KEY_S key{};
    // A TLV that does not decode counts as handled, so that the loop in RSVP_ProcLscReserveRspMsg
    // goes on to the answers behind it.
    if (RSVP_DecLscReserveRspMsg(tlv, &answer, &key, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_PATH, "No Reserve or Connect Rsp msg!");
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_PATH, "Decode lsc reserve or Connect rsp msg!\r\n"); // the LSP is known now
    RSVP_TC_ACTION_S *action = FindAction(key, local);
    if (!action)
        return RSVP_OK;
    const RSVP_PSB_S *psb = action->psb;
    if (!psb)
        return RSVP_ASSERT("an action without its PSB");
    if (!IsAwaited(action, answer.transNo, local))
        return RSVP_OK;

    // The branches and the role are taken from the PSB at the moment of the answer, so the action
    // continues with the present values and not with those from when the request was sent.
    action->inBranch = psb->inBranch;
    action->outBranch = psb->outBranch;
    action->lsrRole = static_cast<uint8_t>(psb->LsrRole);
    // The answer lives in this stack frame, so the pointer is good only until this function
    // returns. An action that kept it while waiting for something else would later read dead
    // memory.
    action->lscAnswer = &answer;
    RSVP_TcContinue(action, local); // takes the answer out of an action that waits on
    return RSVP_OK;
}

// Serves reserve and connect answers alike, since IsAwaited derives the operation from the action.
// One message may carry several answers; a skipped one does not stop the loop, but RSVP_ERR from
// ProcAnswer leaves the remaining TLVs unread.
uint32_t RSVP_ProcLscReserveRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    if (!tlvs.ok)
        return RefuseLength(head.length, local);
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv);)
        if (ProcAnswer(tlv, local) != RSVP_OK)
            return RSVP_ERR;
    return RSVP_OK;
}

// Preemption

uint32_t RSVP_ProcLscPreemptMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_LSC_COMM_MSG_S decoded{};
    if (RSVP_DecLscMsg(msg, &decoded, local) != RSVP_OK) // both lists are empty
        return RSVP_FAIL("decode preempt msg fail.");
    for (const RSVP_LSCI_PREEMPTED_S &entry : decoded.p2pPreempted)
        RSVP_ProcLscP2pPreemptMsg(&entry.lsp, local);
    // These entries also pass the outgoing interface, because a point-to-multipoint LSP can leave
    // through several and the LSP key alone does not tell which is meant.
    for (const RSVP_LSCI_PREEMPTED_S &entry : decoded.p2mpPreempted)
        RSVP_ProcLscP2mpPreemptMsg(entry.outIfIndex, &entry.lsp, local);
    // The entries above are references into the lists of 'decoded', so the lists may be released
    // only after both loops.
    RSVP_FREELscCommMsg(&decoded, local);
    return RSVP_OK;
}

// Smoothing and verification

static void StartBatch(const uint8_t *msg, uint32_t request, uint16_t result, RSVP_LOCAL_DATA_S *local)
{
    // While the LSC is not ready the request gets no response at all, neither an acceptance nor a
    // refusal.
    if (!RSVP_IsLscReady(local))
        return;
    // The response repeats the number of the request, which lets the sender match the two, and it
    // goes out before the batch that the request sets off.
    RSVP_SendLscRspMsgTommgr(request, result, RSVP_PeerMsgHead(msg).number, local);
    RSVP_HA_ProcLscBatchUpdateRequest(msg, request, local);
}

void RSVP_ProcLscSmoothRequest(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    // The result that means acceptance depends on the request: 0 for smoothing here, 1 for the
    // batch request in Dispatch.
    constexpr uint16_t kSmoothAccepted = 0;
    if (RSVP_AnyNull({msg, local}))
        return;
    if ((RSVP_PeerMsgHead(msg).flags & RSVP_PEER_FLAG_RESPONSE) != 0)
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP should not receive SmoothReq_Rsp Msg from LSC.");
    else
        StartBatch(msg, RSVP_LSC_SMOOTH_REQUEST, kSmoothAccepted, local);
}

static uint32_t ProcBatchAck(const uint8_t *msg, const RSVP_PEER_MSG_HEAD_S &head, RSVP_LOCAL_DATA_S *local)
{
    bool isBegin = head.type == RSVP_LSCI_MSG_BATCH_BEGIN;
    uint32_t operation = isBegin ? RSVP_LSC_BATCH_BEGIN : RSVP_LSC_BATCH_END;
    // The number is verified first, so an acknowledgement that nobody waits for cannot move the
    // batch on. Its error code is returned as it is and raises decodeFail in RSVP_ProcLscMsg.
    if (uint32_t ret = RSVP_VerificationLsciTrans(operation, nullptr, head.number, local); ret != RSVP_OK)
        return ret;
    return isBegin ? RSVP_HA_ProcBatchUpdateToLscBeginAck(msg, local) : RSVP_HA_ProcBatchUpdateToLscEndAck(msg, local);
}

// DS-TE (RFC 4124): each setting is the value of the message's one TLV

static uint32_t ProcBcModel(RSVP_READER_S io, const RSVP_PEER_MSG_HEAD_S &head, RSVP_LOCAL_DATA_S *local)
{
    uint32_t model = 0;
    // The WIRE_ macros name no reader and work on the parameter 'io', which must therefore keep
    // its name. The TLV's own type is not looked at, since the message type has already told what
    // the value means.
    WIRE_SKIP(RSVP_PEER_TLV_HEAD_SIZE);
    WIRE_U32(model);
    if (!io.ok)
        return RefuseLength(head.length, local);
    RSVP_CfgClassTypeBCModel(model, local);
    return RSVP_OK;
}

static uint32_t ProcClassMapping(RSVP_READER_S io, const RSVP_PEER_MSG_HEAD_S &head, RSVP_LOCAL_DATA_S *local)
{
    uint32_t first = 0;
    uint32_t second = 0;
    WIRE_SKIP(RSVP_PEER_TLV_HEAD_SIZE);
    WIRE_U32(first);
    WIRE_U32(second);
    // Both words are read before the reader is checked, so the mapping is applied as a pair or not
    // at all. A message that ends after the first word changes nothing.
    if (!io.ok)
        return RefuseLength(head.length, local);
    RSVP_CfgClassTypeMapping(first, second, local);
    return RSVP_OK;
}

// Dispatch

static uint32_t Dispatch(const uint8_t *msg, const RSVP_PEER_MSG_HEAD_S &head, const RSVP_READER_S &tlvs,
                         RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kVerifyAccepted = 1;
    constexpr uint32_t kAbnormalMsg = 1;
    switch (head.type) {
    // The register handler returns nothing: when its body does not decode, it arms the resend
    // timer, and decodeFail stays as it is.
    case RSVP_LSCI_MSG_REGISTER:
        RSVP_ProcLscRegisterMsg(msg, local);
        return RSVP_OK;
    case RSVP_LSCI_MSG_RESERVE:
    case RSVP_LSCI_MSG_CONNECT:
        return RSVP_ProcLscReserveRspMsg(msg, local);
    case RSVP_LSCI_MSG_PREEMPT:
        return RSVP_ProcLscPreemptMsg(msg, local);
    case RSVP_LSCI_MSG_SMOOTH_REQUEST:
        RSVP_ProcLscSmoothRequest(msg, local);
        return RSVP_OK;
    case RSVP_LSCI_MSG_BATCH_REQUEST:
        StartBatch(msg, RSVP_LSC_BATCH_REQUEST, kVerifyAccepted, local);
        return RSVP_OK;
    case RSVP_LSCI_MSG_BATCH_BEGIN:
    case RSVP_LSCI_MSG_BATCH_END:
        return ProcBatchAck(msg, head, local);
    case RSVP_LSCI_MSG_NOTIFY:
        return RSVP_ProcNotifyEventMsg(msg, local);
    case LSCI_MSF_NULL:
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP]: Received LSCI_MSF_NULL  NO need verify.");
        return RSVP_OK;
    case RSVP_LSCI_MSG_BC_MODEL:
        return ProcBcModel(tlvs, head, local);
    case RSVP_LSCI_MSG_CLASS_MAPPING:
        return ProcClassMapping(tlvs, head, local);
    default:
        // An unknown type is entered in the event log with the sender's process id, and the
        // failure returned below raises decodeFail as well.
        RSVP_EventLogRcvErrMsg(kAbnormalMsg, local->peers.lsc.pid, local);
        return RSVP_FAIL("RSVP not support msg from lsc = %d!", head.type);
    }
}

// The entry for LSC messages. The component state decides first what may pass: nothing while it is
// down, only registration until it is registered, then everything. What is discarded for this
// reason returns RSVP_OK and so does not count as a decoding failure.
uint32_t RSVP_ProcLscMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_S &lsc = local->peers.lsc;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    if (lsc.cmptState == RSVP_CMPT_DOWN) {
        RSVP_TRACE(RSVP_DBG_ERROR, "component not ready, discard packet.");
        return RSVP_OK;
    }
    if (lsc.cmptState != RSVP_CMPT_REGISTERED && head.type != RSVP_LSCI_MSG_REGISTER) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The lsc components stat is not Ready when proc lsc msg.");
        return RSVP_OK;
    }

    // Types start at 1 and the array at 0, so type 1 is counted in slot 0 and the highest slot
    // belongs to the type equal to the array's size. A type outside this range is not counted here
    // but still reaches Dispatch. Messages of bad length are included, as the length is judged
    // afterwards.
    if (head.type >= 1 && head.type <= std::size(local->label.msgTypeCount))
        RSVP_CountUp(local->label.msgTypeCount[head.type - 1]);
    uint32_t ret = tlvs.ok ? Dispatch(msg, head, tlvs, local) : RefuseLength(head.length, local);
    // Besides decoding errors this covers every other failure that Dispatch returns, such as an
    // acknowledgement whose number did not match.
    if (ret != RSVP_OK)
        RSVP_CountUp(lsc.msgCnt.decodeFail);
    return ret;
}
