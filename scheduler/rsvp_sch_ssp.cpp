#include "scheduler/rsvp_sch_ssp.h"

#include "basic/distributed/rsvp_bas_dix.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/peers/rsvp_bas_mmgr_ssp.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/peers/rsvp_cor_ha.h"
#include "core/peers/rsvp_cor_ha_role.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "core/peers/rsvp_cor_ha_timer.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_wire.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/maintenance.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1106, "rsvp_sch_ssp"};

// clang-format off
static constexpr struct {
    uint32_t msgType;
    const char *name;
    uint32_t (*handler)(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
} g_astRsvpSspMsgNameTable[] = {
    {HAF_START_WORK,     "start work",        RSVP_StartWorkProcess},
    {HAF_PARTNER_STATUS, "receive subscribe", RSVP_HA_ProcPartnerCmpntStatus},
    {HAF_NEW_BACKUP,     "new backup",        RSVP_HA_ProcSspNewBackupMsg},
    {HAF_BACKUP_GONE,    "backup gone",       RSVP_HA_ProcSspBackupGoneMsg},
    {HAF_PROMPT_PRIMARY, "prompt primary",    RSVP_HA_ProcSspPromptPrimaryMsg},
    {HAF_STOP_PRIMARY,   "stop primary",      RSVP_HA_ProcSspStopPrimaryMsg},
    {HAF_STOP_WORK,      "stop work",         RSVP_StopWorkProcess},
};
// clang-format on

void RSVP_GetSspHaMsgNameByMsgType(uint32_t msgType, char *name, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({name, local}))
        return;
    const char *found = "unknown msg";
    for (const auto &row : g_astRsvpSspMsgNameTable)
        if (row.msgType == msgType)
            found = row.name;
    snprintf_truncated_s(name, size, "%s", found);
}

uint8_t RSVP_SspMsgType(const uint8_t *msg)
{
    RSVP_READER_S io{msg, msg + DMS_MsgLenGet(msg), true};
    uint16_t length = 0;
    uint8_t type = 0;
    WIRE_U16(length);
    WIRE_SKIP(1); // flags
    WIRE_U8(type);
    WIRE_SKIP(4); // number
    return io.ok && length <= DMS_MsgLenGet(msg) ? type : 0;
}

uint32_t RSVP_ProcSspHaMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    uint32_t msgType = RSVP_SspMsgType(msg);
    RSVP_TRACE(RSVP_DBG_EVENT, "Receive ssp ha msg (MsgType=%u).", msgType);
    char name[32];
    RSVP_GetSspHaMsgNameByMsgType(msgType, name, sizeof(name), local);
    SSP_EventLog(local->RsvpCid, 0x906002A, "%s%x%s", "RSVP", local->RsvpCid, name);

    uint32_t ret = RSVP_OK;
    bool isKnown = false;
    for (const auto &row : g_astRsvpSspMsgNameTable) {
        if (row.msgType != msgType)
            continue;
        isKnown = true;
        ret = row.handler(msg, local);
    }
    if (!isKnown) {
        RSVP_EventLogRcvErrMsg(1, DMS_MsgSendCidGet(msg), local);
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown ssp msg type, (MsgType=%u).", msgType);
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Process ssp ha msg (MsgType=%u) %s.", msgType, ret == RSVP_OK ? "success" : "failed");
    return ret;
}

// Roles

// A copy that is stopping, or has stopped, lacks what a role needs until its next start of work.
static bool IsStopped(RSVP_LOCAL_DATA_S *local)
{
    return local->RsvpWorkMode == RSVP_ROLE_NOT_WORKING || RSVP_IsStoppingWork(local);
}

static void AnswerOrder(uint32_t msgType, uint32_t ret, RSVP_LOCAL_DATA_S *local)
{
    uint32_t value = ret == RSVP_OK ? RSVP_OK : RSVP_SSP_FAILED;
    RSVP_ReliableSendCtrlMsgToSsp(msgType, RSVP_SSP_ANSWER, value, local->RsvpCid, 0, local);
}

uint32_t RSVP_HA_ProcSspStopPrimaryMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_OK;
    if (RSVP_IsSlave(local))
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: I am slave already now, return (Ret=%u)", ret);
    else if (IsStopped(local))
        ret = RSVP_FAIL("RSVP_HA: Stop work is doing now, return (Ret=%u)", RSVP_ERR);
    else
        ret = RSVP_HA_Master2Slave(local);
    AnswerOrder(HAF_STOP_PRIMARY, ret, local);
    return ret;
}

static uint32_t BecomeMaster(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsMaster(local)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: I am master already, no need to prompt primary.");
        return RSVP_OK;
    }
    if (local->peers.HaStopPrimaryFlag != 0) { // the state of the last time is still being deleted
        SSP_EventLog(local->RsvpCid, 0x906002B, "%s%x", "RSVP", local->RsvpCid);
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Stop primary is doing now, return (Ret=%u)", RSVP_ERR);
        return RSVP_ERR;
    }
    if (IsStopped(local))
        return RSVP_FAIL("RSVP_HA: Stop work is doing now, return (Ret=%u)", RSVP_ERR);
    uint32_t ret = RSVP_HA_Slave2Master(msg, local);
    PM_HAStateNotify(static_cast<uint16_t>(local->RsvpWorkMode), local->maintain.pmLib);
    return ret;
}

uint32_t RSVP_HA_ProcSspPromptPrimaryMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Process prompt primary msg from SEM.");
    uint32_t ret = BecomeMaster(msg, local);
    AnswerOrder(HAF_PROMPT_PRIMARY, ret, local);
    RSVP_TryAddFixDixPeer(local->LsrId, local);
    return ret;
}

// Backup copy

static void CountNewBackup(RSVP_LOCAL_DATA_S *local)
{
    uint32_t &count = local->peers.newBackupCount;
    RSVP_CountUp(count);
    if (count < 2)
        return;
    char text[64];
    snprintf_truncated_s(text, sizeof(text), "Bakcup restart %u times", count);
    RSVP_RecordLastError(RSVP_LASTERR_BACKUP_RESTART_ABNORMAL, text, RSVP_NO_IF, local);
}

// The channel leads to one copy: another one in its place gets its own.
static void SetPartner(uint32_t partnerCid, RSVP_LOCAL_DATA_S *local)
{
    if (partnerCid != local->peers.HaPartnerCid && RSVP_HA_IsSlaveAvailable(local) != 0)
        RSVP_HA_RunNsrFsm(RSVP_NSR_EV_BACKUP_GONE, local);
    local->peers.HaPartnerCid = partnerCid;
}

static uint32_t BeginBackup(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_ChkSmoothAndVerificationIsOver(local) != 0) {
        RSVP_HA_RunNsrFsm(RSVP_NSR_EV_NEW_BACKUP, local);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Can not send batch-backup begin to slave for smooth is on.");
    local->backup.isBatchDeferred = 1;
    return RSVP_HA_StartBatchBackupTimer(&local->backup.batchStartTimer, local);
}

uint32_t RSVP_HA_ProcSspNewBackupMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    enum : uint32_t { LAST_CAUSE_WITH_BATCH = 2, CAUSE_WITHOUT_BATCH = 3 };
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Process new backup msg from SEM now.");
    CountNewBackup(local);
    if (!RSVP_IsMaster(local))
        return RSVP_ERR;
    HAF_SendNewBackupAck(msg);
    uint32_t partnerCid = RSVP_NO_PARTNER;
    if (HAF_GetBackupCompCid(msg, &partnerCid) != ZIB_OK)
        return RSVP_ERR;
    SetPartner(partnerCid, local);
    QOD_GetCpuTick(&local->peers.newBackupTick);

    uint32_t cause = CAUSE_WITHOUT_BATCH;
    if (HAF_GetNewBackupCause(msg, &cause) != ZIB_OK)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "RSVP_HA: Sended new backup msg ack to SEM, and new backup msg's cause is (BeBackupCause=%u)", cause);
    if (cause <= LAST_CAUSE_WITH_BATCH)
        return BeginBackup(local);
    return cause == CAUSE_WITHOUT_BATCH ? RSVP_OK : RSVP_FAIL("RSVP_HA: Invalid BackupCause: %u", cause);
}

uint32_t RSVP_HA_ProcSspBackupGoneMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Process backup gone msg from SEM.");
    if (!RSVP_IsMaster(local))
        return RSVP_FAIL("RSVP_HA: Now role is not master, and return (Ret=%u).", RSVP_ERR);
    local->peers.HaPartnerCid = RSVP_NO_PARTNER;
    local->backup.isBatchDeferred = 0; // or it would begin with nobody there
    RSVP_StopTimer(&local->backup.batchStartTimer, local);
    if (RSVP_HA_IsSlaveAvailable(local) != 1)
        return RSVP_FAIL("RSVP_HA: Now backup had not processed start work msg, and return (Ret=%u).", RSVP_ERR);
    uint32_t ret = RSVP_HA_RunNsrFsm(RSVP_NSR_EV_BACKUP_GONE, local);
    HAF_SendBackupGoneAck(msg);
    return ret;
}

// Partner components

uint32_t RSVP_HA_ProcPartnerCmpntStatus(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Receive partner's subscribe notify msg from SEM.\r\n");
    HAF_PartnerStatusAck(msg);
    HAF_PARTNER_S partner = {};
    uint32_t ret = HAF_GetPartnerInfo(msg, &partner);
    if (ret != ZIB_OK)
        return RSVP_FAIL("RSVP_HA: Get a subbscribee's info failed, (HaRetCode=%u).", ret);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Receive subscirbee's (Pid=%u) subscirbe notify msg.", partner.id);
    RSVP_TraceInfoToBuf(local, "RSVP_HA: Receive subscirbee's (Pid=%u) subscirbe notify msg.", partner.id);
    if (!RSVP_IsMaster(local) && partner.id != local->socket.sockSvcCid) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Only Master Rsvp should Process partner Status except SOCKET.");
        return RSVP_OK;
    }
    uint32_t isHandled = 0;
    ret = RSVP_HA_ProcStatus(&partner, &isHandled, local);
    RSVP_HA_TryProcDixPID(&partner, &isHandled, &ret, local);
    if (isHandled == 0)
        ret = RSVP_HA_ProcRsvpDiStatus(partner.id, &partner, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Process partner's compent (Pid=%u) status %s", partner.id,
               ret == RSVP_OK ? "success." : "failed!");
    return ret;
}

uint32_t RSVP_HA_ProcStatus(const HAF_PARTNER_S *partner, uint32_t *isHandled, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, isHandled, local}))
        return RSVP_ERR;
    const RSVP_LOCAL_PEERS_S &peers = local->peers;
    const struct {
        uint32_t id;
        uint32_t (*handler)(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
    } partners[] = {
        {peers.tem.pid, RSVP_HA_ProcTemStatus},
        {peers.ifm.pid, RSVP_HA_ProcIfmStatus},
        {local->socket.sockSvcCid, RSVP_HA_ProcSocketStatus},
        {peers.cspf.pid, RSVP_HA_ProcCspfStatus},
        {peers.lsc.pid, RSVP_HA_ProcLscStatus},
        {peers.gfd.pid, RSVP_HA_ProcGfdStatus},
        {peers.rm.pid, RSVP_HA_ProcRM4Status},
        {local->bfd.uiBfdCid, RSVP_HA_ProcBfdStatus},
    };
    uint32_t ret = RSVP_OK;
    for (const auto &row : partners) {
        if (row.id != partner->id)
            continue;
        ret = row.handler(partner, local);
        *isHandled = 1;
    }
    return ret;
}

void RSVP_HA_TryProcDixPID(const HAF_PARTNER_S *partner, uint32_t *isHandled, uint32_t *result,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, isHandled, result, local}) || partner->id != local->peers.dix.pid)
        return;
    *result = RSVP_HA_ProcDixStatus(partner, local);
    *isHandled = 1;
}
