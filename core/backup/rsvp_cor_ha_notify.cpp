#include "core/backup/rsvp_cor_ha_notify.h"

#include <utility>

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/socket/rsvp_bas_socket_switch.h"
#include "core/backup/rsvp_cor_ha_aging.h"
#include "core/backup/rsvp_cor_ha_bbackup.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/log.h"

static constexpr RSVP_SOURCE_S kSource{1225, "rsvp_cor_ha_notify"};

uint32_t RSVP_HaiSendSnError(MmgrInst *inst, uint32_t type, uint32_t number, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kSequenceError = 0x09060020;
    if (RSVP_AnyNull({inst, local}))
        return RSVP_ERR;
    uint32_t current = 0;
    APPMMGR_GetCurrSN(inst, type, &current, local);
    SSP_EventLog(local->RsvpCid, kSequenceError, "%u%u%u", current, number, APPMMGR_GetPeerIdFromInstance(inst, local));

    const RSVP_HAI_CONTROL_S notice{.kind = RSVP_HAI_KEY_CONTROL,
                                    .code = type == RSVP_HAI_SEQ_UPDATE_RECEIVED ? RSVP_HA_DISORDER_UPDATE
                                                                                 : RSVP_HA_DISORDER_BATCH,
                                    .value = number};
    if (RSVP_SendOnChannel(inst, RSVP_HAI_OP_DISORDER, notice, local) != RSVP_OK)
        return RSVP_FAIL("Alloc use data failed for ha notify event msg.");
    return RSVP_OK;
}

uint32_t RSVP_HA_CancelAllBatchBackupMsg(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    for (uint8_t msgType : {RSVP_HAI_VERIFY, RSVP_HAI_BATCH_BEGIN, RSVP_HAI_BATCH_END})
        if (RSVP_HA_CancelControlMsg(msgType, local) == RSVP_ERR)
            return RSVP_ERR;
    return RSVP_HA_CancelBatchBackup(local);
}

// Both numberings begin anew after a lost update; after a lost batch message that of the updates goes on.
static void ResetNumbers(uint16_t event, uint32_t updates, uint32_t batch, RSVP_LOCAL_DATA_S *local)
{
    if (event != RSVP_HA_DISORDER_BATCH)
        APPMMGR_ResetSeqType(local->backup.haiInst, updates, 1, local);
    APPMMGR_ResetSeqType(local->backup.haiInst, batch, 1, local);
}

uint32_t RSVP_SendHaiNotifyEventAck(uint32_t transNo, const RSVP_HA_DISORDER_S *event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({event, local}))
        return RSVP_ERR;
    const RSVP_HAI_CONTROL_S answer{
        .kind = RSVP_HAI_KEY_CONTROL, .transNo = transNo, .code = event->event, .value = event->number};
    if (RSVP_SendOnChannel(local->backup.haiInst, RSVP_HAI_OP_DISORDER_ACK, answer, local) != RSVP_OK)
        return RSVP_FAIL("Alloc use data failed for ha notify event msg.");
    return RSVP_OK;
}

// On the master. What is queued still leaves under its old number, and is refused; the new batch holds it.
uint32_t RSVP_PrimaryProcHaiTlvNotifyEvent(uint32_t transNo, const RSVP_HA_DISORDER_S *event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({event, local}))
        return RSVP_ERR;
    // Where each message comes twice, both copies would do nothing else. Without an answer the standby reports again.
    const uint32_t now = QOD_SecondNow();
    if (std::exchange(local->backup.restartSecond, now) == now)
        return RSVP_OK;
    if (RSVP_SendHaiNotifyEventAck(transNo, event, local) != RSVP_OK)
        return RSVP_FAIL("RSVP send notify event ack failed for sn:%u", event->number); // the standby reports again
    RSVP_HA_CancelAllBatchBackupMsg(local);
    ResetNumbers(event->event, RSVP_HAI_SEQ_UPDATE, RSVP_HAI_SEQ_BATCH, local);
    return RSVP_HA_RestartBatchBackup("notify", local);
}

// On the standby
uint32_t RSVP_BackupProcHaiTlvNotifyEventAck(uint32_t transNo, const RSVP_HA_DISORDER_S *event,
                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({event, local}))
        return RSVP_ERR;
    MmgrInst *inst = local->backup.haiInst;
    const RSVP_HAI_CONTROL_S notice{.kind = RSVP_HAI_KEY_CONTROL, .code = event->event, .value = event->number};
    void *probe = RSVP_NewSendEntry(inst, notice, local);
    if (!probe) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Alloc use data failed for ha notify event msg.");
        return RSVP_OK;
    }
    if (APPMMGR_VerifyTransMsg(inst, RSVP_HAI_OP_DISORDER, transNo, probe, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Verify HAI notify event msg failed, tranNum:%u, seqNum:%u, msgType:%u.", transNo,
                   event->number, event->event);
        return RSVP_OK;
    }
    local->peers.HaCommState = RSVP_HA_COMM_NORMAL;
    RSVP_HA_CancelSlaveAgingJob(local);
    ResetNumbers(event->event, RSVP_HAI_SEQ_UPDATE_RECEIVED, RSVP_HAI_SEQ_BATCH_RECEIVED, local);
    return RSVP_OK;
}

// Only the standby judges numbers, so only the master can be told, and only the standby be answered.
static uint32_t ProcDisorder(const RSVP_PEER_MSG_HEAD_S &head, const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    bool isAnswer = (head.flags & RSVP_PEER_FLAG_RESPONSE) != 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc notify sequence disorder %smsg", isAnswer ? "ack " : "");
    if (isAnswer ? !RSVP_IsSlave(local) : !RSVP_IsMaster(local))
        return RSVP_FAIL("sequence disorder message for the other role, work mode:%u", local->RsvpWorkMode);
    RSVP_HA_DISORDER_S event{};
    RSVP_HA_DecTlvHaiNotifyEvent(&tlv, &event, local);
    return isAnswer ? RSVP_BackupProcHaiTlvNotifyEventAck(head.number, &event, local)
                    : RSVP_PrimaryProcHaiTlvNotifyEvent(head.number, &event, local);
}

static uint32_t ProcNotify(const uint8_t *msg, uint32_t (*procSocketClose)(const uint8_t *, RSVP_LOCAL_DATA_S *),
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    RSVP_PEER_TLV_S tlv{};
    RSVP_NextPeerTlv(tlvs, &tlv);
    switch (tlv.type) {
    case RSVP_HAI_TLV_DISORDER:
        ProcDisorder(head, tlv, local);
        break;
    case RSVP_HAI_TLV_SOCKET_CLOSE:
        RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc notify socket close %smsg",
                   (head.flags & RSVP_PEER_FLAG_RESPONSE) != 0 ? "ack " : "");
        procSocketClose(msg, local);
        break;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "[Unknown TLV type:%d]", tlv.type);
        RSVP_CountUp(local->backup.unknownNotices);
    }
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcNotifyEvent(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return ProcNotify(msg, RSVP_HA_ProcSocketCloseMsg, local);
}

uint32_t RSVP_HA_ProcNotifyEventAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    return ProcNotify(msg, RSVP_HA_ProcSocketCloseAckMsg, local);
}
