#include "basic/backup/rsvp_bas_mmgr_hai.h"

#include <compare>
#include <tuple>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "core/backup/rsvp_cor_ha_bbackup.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/backup/rsvp_cor_ha_notify.h"
#include "core/backup/rsvp_cor_ha_rbackup.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "platform/log.h"
#include "platform/text.h"

static constexpr RSVP_SOURCE_S kSource{1023, "rsvp_bas_mmgr_hai"};

// Operations

static bool HasMore(const void *entry)
{
    return static_cast<const RSVP_HA_BATCH_CTX_S *>(entry)->hasMore != 0;
}

static void EndBatch(RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_RunNsrFsm(RSVP_NSR_EV_BATCH_DONE, local);
}

// clang-format off
static constexpr uint32_t kRequest = RSVP_OP_RESEND | RSVP_OP_REPLACE;
#define WITH_ANSWER(type, encoder, answerEncoder) \
    {type,                   RSVP_HAI_SEQ_CONTROL, kRequest,         encoder}, \
    {RSVP_HaiAnswerOp(type), 0,                    RSVP_OP_RESPONSE, answerEncoder}
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation               sequence type         rules             whole message                 further part
    {RSVP_HAI_UPDATE,          RSVP_HAI_SEQ_UPDATE,  0,                RSVP_HA_EncHaiRealUpdataMsg,  RSVP_HA_EncHaiUpdataTLV},
    {RSVP_HAI_NULL,            RSVP_HAI_SEQ_UPDATE,  RSVP_OP_MARKED,   RSVP_HA_EncControlMsg},
    {RSVP_HAI_BATCH,           RSVP_HAI_SEQ_BATCH,   0,                RSVP_HA_EncHaiBatchUpdataMsg, nullptr, 0, HasMore, EndBatch},

    WITH_ANSWER(RSVP_HAI_BATCH_BEGIN, RSVP_HA_EncControlMsg,        RSVP_HA_EncControlMsg),
    WITH_ANSWER(RSVP_HAI_BATCH_END,   RSVP_HA_EncBatchEndMsg,       RSVP_HA_EncControlMsg),
    WITH_ANSWER(RSVP_HAI_TASK_BEGIN,  RSVP_HA_EncBatchTaskBeginMsg, RSVP_HA_EncBatchTaskEndMsg),
    WITH_ANSWER(RSVP_HAI_TASK_END,    RSVP_HA_EncBatchTaskEndMsg,   RSVP_HA_EncBatchTaskEndMsg),
    WITH_ANSWER(RSVP_HAI_VERIFY,      RSVP_HA_EncControlMsg,        RSVP_HA_EncVerifyRequestAck),

    {RSVP_HAI_OP_SOCKET_CLOSE,                 RSVP_HAI_SEQ_CONTROL, kRequest,         RSVP_HA_EncNotifySocketCloseMsg},
    {RSVP_HAI_OP_SOCKET_CLOSE | MMGR_RESPONSE, 0,                    RSVP_OP_RESPONSE, RSVP_HA_EncNotifySocketCloseMsg},
    {RSVP_HAI_OP_DISORDER,                     RSVP_HAI_SEQ_CONTROL, kRequest,         RSVP_HA_EncNotifyMsg},
    {RSVP_HAI_OP_DISORDER_ACK,                 0,                    RSVP_OP_RESPONSE, RSVP_HA_EncNotifyMsg},

    // received
    {RSVP_HaiAnswerOp(RSVP_HAI_UPDATE), RSVP_HAI_SEQ_UPDATE_RECEIVED},
    {RSVP_HaiAnswerOp(RSVP_HAI_NULL),   RSVP_HAI_SEQ_UPDATE_RECEIVED, RSVP_OP_MARKED},
    {RSVP_HaiAnswerOp(RSVP_HAI_BATCH),  RSVP_HAI_SEQ_BATCH_RECEIVED},
    {RSVP_HAI_OP_BATCH_NUMBER,          RSVP_HAI_SEQ_BATCH_RECEIVED,  RSVP_OP_MARKED},
};
#undef WITH_ANSWER

// Begin and end of one task replace each other: repeated out of turn, a begin would mark a task that is over.
static constexpr RSVP_CHANNEL_PAIR_S kPairs[] = {
    {RSVP_HAI_TASK_END,   RSVP_HAI_TASK_BEGIN},
    {RSVP_HAI_TASK_BEGIN, RSVP_HAI_TASK_END},
};
// clang-format on
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "RSVP SLAVE", .ops = kOps, .pairs = kPairs, .joinMask = 0xFFFFFFFF};

// Callbacks

template <class Entry> static const Entry &As(const void *entry)
{
    return *static_cast<const Entry *>(entry);
}
static int32_t Sign(std::strong_ordering order)
{
    return order < 0 ? -1 : order > 0;
}

int32_t RSVP_HaiMmgrCompare(MmgrInst *, const void *a, const void *b)
{
    if (RSVP_AnyNull({a, b}))
        return -1;
    const auto &left = As<RSVP_HAI_OBJECT_S>(a);
    const auto &right = As<RSVP_HAI_OBJECT_S>(b);
    if (left.kind != right.kind)
        return left.kind < right.kind ? -1 : 1;
    switch (left.kind) {
    case RSVP_HAI_KEY_OBJECT:
        if (left.tlvType != right.tlvType)
            return left.tlvType < right.tlvType ? -1 : 1;
        return std::memcmp(left.key, right.key, sizeof(left.key));
    case RSVP_HAI_KEY_TASK:
        return std::memcmp(&As<RSVP_HAI_TASK_S>(a).task, &As<RSVP_HAI_TASK_S>(b).task, sizeof(RSVP_HA_BATCH_TASK_S));
    case RSVP_HAI_KEY_SOCKET_CLOSE: {
        const auto &close = As<RSVP_HAI_CONTROL_S>(a);
        const auto &other = As<RSVP_HAI_CONTROL_S>(b);
        return Sign(std::tie(close.code, close.value) <=> std::tie(other.code, other.value));
    }
    default: // one kind of control message, one batch
        return 0;
    }
}

uint32_t RSVP_HaiMsgGetMsgSn(MmgrInst *, uint32_t op, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, number, local}))
        return RSVP_ERR;
    if (RSVP_ChannelIsResponse(kChannel, op) != RSVP_OK)
        return RSVP_CALLBACK_NO;
    *number = As<RSVP_HAI_CONTROL_S>(data).transNo; // at the same place in a task
    return RSVP_OK;
}
static_assert(offsetof(RSVP_HAI_TASK_S, transNo) == offsetof(RSVP_HAI_CONTROL_S, transNo));

uint32_t RSVP_HaiMsgIsNeedResendCallback(MmgrInst *, uint32_t op, void *data, uint32_t *intervalMs,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({data, intervalMs, local}))
        return RSVP_ERR;
    if (op != RSVP_HAI_BATCH)
        return RSVP_ChannelResend(kChannel, op, intervalMs);
    return RSVP_HA_GoOnWithBatch(static_cast<RSVP_HA_BATCH_CTX_S *>(data), local);
}

static void *NewControl(const RSVP_HAI_CONTROL_S &control, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_NewSendEntry(local->backup.haiInst, control, local);
}

// The null message shows the standby that the last update got lost.
uint32_t RSVP_HaiMmgrKeekliveProc(MmgrInst *inst, uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({inst, local}))
        return RSVP_ERR;
    RSVP_HAI_CONTROL_S record{.kind = RSVP_HAI_KEY_CONTROL};
    if (APPMMGR_GetUserData(inst, RSVP_HAI_NULL, &record, local)) // the partner is congested
        return RSVP_OK;
    return RSVP_SendOnChannel(inst, RSVP_HAI_NULL, record, local);
}

void RSVP_HaiMmgrPrint(MmgrInst *, uint32_t op, const void *, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVPHAI uiOper:%d\n", op);
}

static void PrintTest(const char *self, const char *peer, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    SSP_EventLog(local->RsvpCid, 0x0906002E, "%s%s%x%s%x%s%u%s", self, self, 0, peer, value, "Mmgr Test info", 0,
                 "NULL");
}
void RSVP_HaiMmgrPrintTestInfo(MmgrInst *, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        PrintTest("RSVP", "RSVP SLAVE", value, local);
}
void RSVP_HaiSlaveMmgrPrintTestInfo(MmgrInst *, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        PrintTest("RSVP SLAVE", "RSVP", value, local);
}

void RSVP_HaiSlaveMmgrSendMsgFailInfo(MmgrInst *, uint32_t, const void *data, uint32_t result, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kSendFailed = 0x91DD43E8;
    if (RSVP_AnyNull({data, local}) || local->peers.HaCommState != RSVP_HA_COMM_BATCH)
        return;
    char text[128];
    snprintf_truncated_s(text, sizeof(text),
                         "Failed to send the message in the batch backup state,the transNumber is %u, the return value "
                         "is %u ",
                         As<RSVP_HAI_CONTROL_S>(data).transNo, result);
    SSP_DiagLog(local->RsvpCid, kSendFailed, "%s", text);
}

RSVP_CHANNEL_MERGE(RSVP_HaiMerge, kChannel)
RSVP_CHANNEL_PACK(RSVP_HaiPackMsgCallback, kChannel)
RSVP_CHANNEL_PACK_PART(RSVP_HaiPackTlvCallback, kChannel)
RSVP_CHANNEL_JOINS(RSVP_HaiGetIsNeedPackTlvCallback, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_HaiGetMsgSeqTypeCallback, kChannel)
RSVP_CHANNEL_IS_RESPONSE(RSVP_HaiMsgIsRspMsgRecall, kChannel)

static constexpr MmgrCallbacks Callbacks(bool isMaster)
{
    return {.compare = RSVP_HaiMmgrCompare,
            .merge = RSVP_HaiMerge,
            .responseNumber = RSVP_HaiMsgGetMsgSn,
            .packMessage = RSVP_HaiPackMsgCallback,
            .packTlv = RSVP_HaiPackTlvCallback,
            .joins = RSVP_HaiGetIsNeedPackTlvCallback,
            .resend = RSVP_HaiMsgIsNeedResendCallback,
            .sequenceType = RSVP_HaiGetMsgSeqTypeCallback,
            .keepalive = RSVP_HaiMmgrKeekliveProc,
            .sequenceError = RSVP_HaiSendSnError,
            .isResponse = RSVP_HaiMsgIsRspMsgRecall,
            .print = RSVP_HaiMmgrPrint,
            .printTest = isMaster ? RSVP_HaiMmgrPrintTestInfo : RSVP_HaiSlaveMmgrPrintTestInfo,
            .sendFailed = isMaster ? nullptr : RSVP_HaiSlaveMmgrSendMsgFailInfo};
}

uint32_t RSVP_HA_CreateMmgrHaiMasterInstance(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    return RSVP_CreateChannel(RSVP_CHANNEL_HAI_MASTER, local->peers.HaPartnerCid, Callbacks(true),
                              &local->backup.haiInst, local);
}

uint32_t RSVP_HA_CreateMmgrHaiSlaveInstance(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    return RSVP_CreateChannel(RSVP_CHANNEL_HAI_SLAVE, local->peers.HaPartnerCid, Callbacks(false),
                              &local->backup.haiInst, local);
}

bool RSVP_HA_IsRealBackupNeeded(const RSVP_LOCAL_DATA_S *local)
{
    return local->backup.nsrState >= RSVP_NSR_BATCH || local->backup.isVerifying != 0;
}

// Objects

static uint32_t Queue(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local)
{
    MmgrInst *inst = local->backup.haiInst;
    return inst ? RSVP_SendOnChannel(inst, RSVP_HAI_UPDATE, object, local) : RSVP_OK; // no standby
}

uint32_t RSVP_HA_QueueObject(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HAI_OBJECT_S key = object;
    MmgrInst *inst = local->backup.haiInst;
    return APPMMGR_GetUserData(inst, RSVP_HAI_UPDATE, &key, local) ? RSVP_OK : Queue(object, local);
}

uint32_t RSVP_HA_QueueObjectLast(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_DropObject(object, local);
    return Queue(object, local);
}

void RSVP_HA_DropObject(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local)
{
    if (MmgrInst *inst = local->backup.haiInst)
        RSVP_WithdrawFromChannel(inst, RSVP_HAI_UPDATE, RSVP_NewSendEntry(inst, object, local), local);
}

// Control messages

static uint32_t SendControl(uint8_t msgType, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_HAI_CONTROL_S kRecord{.kind = RSVP_HAI_KEY_CONTROL};
    return RSVP_SendOnChannel(local->backup.haiInst, msgType, kRecord, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_HA_SendBatchBackupBeginMsgTommgr(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (SendControl(RSVP_HAI_BATCH_BEGIN, local) != RSVP_OK)
        return RSVP_FAIL("send batch backup begin msg to mmgr failed");
    return RSVP_OK;
}

uint32_t RSVP_HA_BuildAndSendBatchEndMsgTommgr(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    uint32_t ret = SendControl(RSVP_HAI_BATCH_END, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Send batch end msg to mmgr is failed(retcode:%d)!", ret);
    return ret;
}

uint32_t RSVP_HA_SendVerifyRequestMsgTommgr(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : SendControl(RSVP_HAI_VERIFY, local);
}

static uint32_t SendTask(uint32_t op, const RSVP_HAI_TASK_S &entry, RSVP_LOCAL_DATA_S *local)
{
    if (!local->backup.haiInst)
        return RSVP_OK; // no standby
    return RSVP_SendOnChannel(local->backup.haiInst, op, entry, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_HA_SendBatchTaskBeginMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, const RSVP_HA_BATCH_TASK_DATA_S *data,
                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({task, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Reliable send hai batch task begin msg[ifindex %d, local ip 0x%x, peer ip 0x%x]",
               task->ifIndex, task->localAddr, task->nbrAddr);
    RSVP_HAI_TASK_S entry{.kind = RSVP_HAI_KEY_TASK, .task = *task};
    if (data)
        entry.data = *data;
    return SendTask(RSVP_HAI_TASK_BEGIN, entry, local);
}

uint32_t RSVP_HA_SendBatchTaskEndMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({task, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Reliable send hai batch task end msg[ifindex %d, local ip 0x%x, peer ip 0x%x]",
               task->ifIndex, task->localAddr, task->nbrAddr);
    return SendTask(RSVP_HAI_TASK_END, {.kind = RSVP_HAI_KEY_TASK, .task = *task}, local);
}

uint32_t RSVP_HA_CancelControlMsg(uint8_t msgType, RSVP_LOCAL_DATA_S *local)
{
    void *probe = NewControl({.kind = RSVP_HAI_KEY_CONTROL}, local);
    return RSVP_WithdrawFromChannel(local->backup.haiInst, msgType, probe, local);
}

// Answers

uint32_t RSVP_HA_SendControlAck(const uint8_t *msg, uint32_t returnCode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    const RSVP_HAI_CONTROL_S answer{.kind = RSVP_HAI_KEY_CONTROL, .transNo = head.number, .code = returnCode};
    return RSVP_SendOnChannel(local->backup.haiInst, RSVP_HaiAnswerOp(head.type), answer, local) == RSVP_OK ? RSVP_OK
                                                                                                            : RSVP_ERR;
}

uint32_t RSVP_HA_SendBatchTaskAck(const uint8_t *msg, const RSVP_HA_BATCH_TASK_S *task, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, task, local}))
        return RSVP_ERR;
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    return SendTask(RSVP_HaiAnswerOp(head.type), {.kind = RSVP_HAI_KEY_TASK, .transNo = head.number, .task = *task},
                    local);
}

// What was received

uint32_t RSVP_VerifyHaiSeqMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    return APPMMGR_VerifySeqMsg(local->backup.haiInst, RSVP_HaiAnswerOp(head.type), nullptr, head.number, local);
}

uint32_t RSVP_VerifyHaiBatchEnd(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t last = 0;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_HA_DecBatchEndMsg(msg, &last, local) != RSVP_OK)
        return RSVP_OK;
    return APPMMGR_VerifySeqMsg(local->backup.haiInst, RSVP_HAI_OP_BATCH_NUMBER, nullptr, last, local);
}

uint32_t RSVP_VerificationHaiTransMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    void *probe = NewControl({.kind = RSVP_HAI_KEY_CONTROL}, local);
    if (!probe)
        return RSVP_FAIL("Alloc verification hai message fail");
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    uint32_t ret = APPMMGR_VerifyTransMsg(local->backup.haiInst, head.type, head.number, probe, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Verify hai msg fail, errcode:%d", ret);
}

uint32_t RSVP_VerificationHaiTransProcMsg(const uint8_t *msg, const RSVP_HA_BATCH_TASK_S *task,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, task, local}))
        return RSVP_ERR;
    MmgrInst *inst = local->backup.haiInst;
    void *probe = RSVP_NewSendEntry(inst, RSVP_HAI_TASK_S{.kind = RSVP_HAI_KEY_TASK, .task = *task}, local);
    if (!probe)
        return RSVP_FAIL("allocate memory failed!\r\n");
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    uint32_t ret = APPMMGR_VerifyTransMsg(inst, head.type, head.number, probe, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Verify hai trans proc msg fail, errcode:%d\n", ret);
}
