#include "scheduler/rsvp_sch_rsvphai.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "core/backup/rsvp_cor_ha_apply.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/backup/rsvp_cor_ha_notify.h"
#include "core/backup/rsvp_cor_ha_standby.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1105, "rsvp_sch_rsvphai"};

static uint32_t CountDropped(uint32_t ret, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(RSVP_IsMaster(local) ? local->backup.masterDropped : local->backup.slaveDropped);
    return ret;
}

// Numbered messages, which only the standby gets

uint32_t RSVP_HA_ProcRsvpRealUpdataMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_VerifyHaiSeqMsg(msg, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[Backup RSVP process realbackup message Verify Seq failed[ErrCode:%u]!]\r\n", ret);
        return CountDropped(ret, local);
    }
    ret = RSVP_HA_ProcRealBackupMsg(msg, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "[Backup RSVP process realbackup message failed[ErrCode:%u]!]\r\n", ret);
    return ret;
}

uint32_t RSVP_HA_ProcRsvpBatchUpdataMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_VerifyHaiSeqMsg(msg, local);
    if (ret != RSVP_OK)
        return CountDropped(ret, local);
    ret = RSVP_HA_ProcRealBackupMsg(msg, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "[Backup RSVP process batchbackup message failed[ErrCode:%u]!]\r\n", ret);
    return ret;
}

uint32_t RSVP_HA_ProcRsvpNullMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_VerifyHaiSeqMsg(msg, local);
    if (ret == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Backup RSVP process null message failed(ErrCode:%u).\r\n", ret);
    return CountDropped(ret, local);
}

// Answers to a task: all that happens is that its request is over.
static uint32_t ProcTaskAck(const uint8_t *msg, const char *undecoded, const char *unknown, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsMaster(local)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Not master rsvp, discard message.");
        return RSVP_OK;
    }
    RSVP_HA_BATCH_TASK_S task{};
    uint32_t ret = RSVP_HA_DecBatchTaskMsg(msg, &task, nullptr, local);
    const char *refused = undecoded;
    if (ret == RSVP_OK) {
        ret = RSVP_VerificationHaiTransProcMsg(msg, &task, local);
        refused = unknown;
    }
    if (ret == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Fail to %s message(ErrCode = %u).", refused, ret);
    RSVP_CountUp(local->backup.taskAckRefused);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcBatchTaskBeginAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return ProcTaskAck(msg, "decode batch task", "verify batchtask begin", local);
}

uint32_t RSVP_HA_ProcBatchTaskEndAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return ProcTaskAck(msg, "decode BatchTask End Ack", "verify BatchTask End Ack", local);
}

// Answers that the protection waits for
static uint32_t ProcBatchAck(const uint8_t *msg, uint8_t msgType, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_VerificationHaiTransMsg(msg, local);
    if (ret != RSVP_OK)
        return ret;
    switch (msgType) {
    case RSVP_HAI_BATCH_BEGIN:
        return RSVP_HA_ProcBatchBackupBeginAck(local);
    case RSVP_HAI_BATCH_END:
        return RSVP_HA_ProcBatchBackupEndAck(local);
    default:
        return RSVP_HA_ProcVerifyRequestAck(msg, local);
    }
}

static uint32_t Dispatch(const uint8_t *msg, uint32_t senderCid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    bool isAnswer = (head.flags & RSVP_PEER_FLAG_RESPONSE) != 0;
    switch (head.type) {
    case RSVP_HAI_UPDATE:
        return RSVP_HA_ProcRsvpRealUpdataMsg(msg, local);
    case RSVP_HAI_BATCH:
        return RSVP_HA_ProcRsvpBatchUpdataMsg(msg, local);
    case RSVP_HAI_NULL:
        return RSVP_HA_ProcRsvpNullMsg(msg, local);
    case RSVP_HAI_BATCH_BEGIN:
        return isAnswer ? ProcBatchAck(msg, head.type, local) : RSVP_HA_ProcBatchBackupBegin(msg, senderCid, local);
    case RSVP_HAI_BATCH_END:
        return isAnswer ? ProcBatchAck(msg, head.type, local) : RSVP_HA_ProcBatchBackupEnd(msg, local);
    case RSVP_HAI_VERIFY:
        return isAnswer ? ProcBatchAck(msg, head.type, local) : RSVP_HA_ProcVerifyRequest(msg, local);
    case RSVP_HAI_TASK_BEGIN:
        return isAnswer ? RSVP_HA_ProcBatchTaskBeginAck(msg, local) : RSVP_HA_ProcBatchTaskBegin(msg, local);
    case RSVP_HAI_TASK_END:
        return isAnswer ? RSVP_HA_ProcBatchTaskEndAck(msg, local) : RSVP_HA_ProcBatchTaskEnd(msg, local);
    case RSVP_HAI_NOTIFY:
        return isAnswer ? RSVP_HA_ProcNotifyEventAck(msg, local) : RSVP_HA_ProcNotifyEvent(msg, local);
    default:
        RSVP_EventLogRcvErrMsg(1, senderCid, local);
        return RSVP_FAIL("RSVP_HA: Unknown type, (MsgType=%d)\r\n", head.type);
    }
}

uint32_t RSVP_HA_ProcRsvpHAIMsg(const uint8_t *msg, uint32_t senderCid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    bool isAnswer = (head.flags & RSVP_PEER_FLAG_RESPONSE) != 0;
    // The begin of a batch opens the standby's channel.
    bool canOpen = RSVP_IsSlave(local) && head.type == RSVP_HAI_BATCH_BEGIN && !isAnswer;
    if (!local->backup.haiInst && !canOpen) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Receive RSVP_HAI msg,But the instance is null\r\n");
        return CountDropped(RSVP_ERR, local);
    }
    uint32_t ret = Dispatch(msg, senderCid, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Process RSVP_HAI_MSG %s, type is (MsgType=%u), ack flag is %u.",
               ret == RSVP_OK ? "success" : "failed", head.type, head.flags & RSVP_PEER_FLAG_RESPONSE);
    return ret;
}
