// Intake from the configuration framework. A change is a list of atoms, each a class, an operation and a record. They
// are applied in their order by the handlers that also take the stored records at start of work (rsvp_bas_cm_restore),
// and answered together. The response reports no failure: the framework has stored the records already.
#include "scheduler/rsvp_sch_appcfgi.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "basic/display/rsvp_bas_ha_tstb.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/peers/rsvp_bas_cm_restore.h"
#include "core/config/rsvp_cor_cfg.h"
#include "core/config/rsvp_cor_cfg_feature.h"
#include "core/config/rsvp_cor_cfg_global.h"
#include "core/config/rsvp_cor_cfg_lsrid.h"
#include "core/config/rsvp_cor_cfg_trace.h"
#include "core/config/rsvp_cor_dste_cfg.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/interface/rsvp_cor_if_cfg.h"
#include "core/peers/rsvp_cor_ha_timer.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "include/rsvp_config_class.h"
#include "include/rsvp_config_record.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/maintenance.h"
#include "scheduler/rsvp_sch_cm.h"

static constexpr RSVP_SOURCE_S kSource{1096, "rsvp_sch_appcfgi"};

// Classes

enum RESULT : uint8_t { IGNORED, COUNTS }; // whether the handler's result becomes the atom's
struct CLASS_ROW_S {
    uint32_t classId;
    uint16_t length;
    RESULT result;
    RSVP_CFG_HANDLER handler;
};

// clang-format off
static constexpr CLASS_ROW_S kClasses[] = {
    {RSVP_CFG_P2MP_TE,            RSVP_CFG_P2MP_TE_LEN,         IGNORED, RSVP_CfgP2mpTeSet},
    {RSVP_CFG_TE_SITE,            RSVP_CFG_TE_SITE_LEN,         COUNTS,  RSVP_CfgDamViewRsvpVMplsTeSite},
    {RSVP_CFG_TE_LINK,            RSVP_CFG_TE_LINK_LEN,         IGNORED, RSVP_CfgTeLinkOnInterface},
    {RSVP_CFG_DSTE_MODEL,         RSVP_CFG_DSTE_MODEL_LEN,      IGNORED, RSVP_CfgDsTeBcModel},
    {RSVP_CFG_DSTE_CLASS_MAP,     RSVP_CFG_DSTE_CLASS_MAP_LEN,  IGNORED, RSVP_CfgDsTeClassMapping},
    {RSVP_CFG_GLOBAL,             RSVP_CFG_GLOBAL_LEN,          IGNORED, RSVP_ProcGlobalConfigFromCmd},
    {RSVP_CFG_INTERFACE,          RSVP_CFG_INTERFACE_LEN,       IGNORED, RSVP_ProcIfConfig},
    {RSVP_CFG_PEER,               RSVP_CFG_PEER_LEN,            COUNTS,  RSVP_ProcNbrConfig},
    {RSVP_CFG_NODE_ID_NBR,        RSVP_CFG_NODE_ID_NBR_LEN,     COUNTS,  RSVP_ProcCfgNodeIdNbr},
    {RSVP_CFG_PEER_KEYCHAIN,      RSVP_CFG_PEER_KEYCHAIN_LEN,   COUNTS,  RSVP_CfgKeychainOnPeer},
    {RSVP_CFG_IF_PACKET_TRACE,    RSVP_CFG_PACKET_TRACE_LEN,    IGNORED, RSVP_TriggerIfPktTrace},
    {RSVP_CFG_IP_PACKET_TRACE,    RSVP_CFG_PACKET_TRACE_LEN,    IGNORED, RSVP_TriggerIpPktTrace},
    {RSVP_CFG_CSPF,               RSVP_CFG_CSPF_LEN,            IGNORED, RSVP_ProcCfgCsfpEnable},
    {RSVP_CFG_LMP_PEER,           RSVP_CFG_LMP_PEER_LEN,        IGNORED, RSVP_ProcCfgLmpPeer},
    {RSVP_CFG_LABEL_ADVERTISE,    RSVP_CFG_LABEL_ADVERTISE_LEN, COUNTS,  RSVP_CfgDamLabelAdvertiseFromCmd},
    {RSVP_CFG_LSP_THRESHOLD,      RSVP_CFG_LSP_THRESHOLD_LEN,   COUNTS,  RSVP_ProcMplsThresholdUpdate},
    {RSVP_CFG_DEPLOY_BY_LR,       RSVP_CFG_DEPLOY_LEN,          IGNORED, RSVP_ProcDeployByLrPidTable},
    {RSVP_CFG_DEPLOY_BY_LOCATION, RSVP_CFG_DEPLOY_LEN,          IGNORED, RSVP_ProcDeployByLocPidTable},
    {RSVP_CFG_PEER_PID,           RSVP_CFG_PEER_PID_LEN,        IGNORED, RSVP_ProcPidTable},
    {RSVP_CFG_PID_BY_IF,          RSVP_CFG_DEPLOY_LEN,          IGNORED, RSVP_ProcPidByIfNotifyMsgFromCmd},
    {RSVP_CFG_VERIFY_SWITCH,      RSVP_CFG_VERIFY_SWITCH_LEN,   COUNTS,  RSVP_ProcSysVrfcUpdate},
    {RSVP_CFG_VERIFY_PERIOD,      RSVP_CFG_VERIFY_PERIOD_LEN,   IGNORED, RSVP_ProcPeriodVerifyCfg},
    {RSVP_CFG_MICRO_CAR,          RSVP_CFG_MICRO_CAR_LEN,       COUNTS,  RSVP_ProcMicroCarCapability},
};
static constexpr CLASS_ROW_S kDefaultClasses[] = {
    {RSVP_CFG_IF_BYPASS_ATTR,     RSVP_CFG_IF_BYPASS_ATTR_LEN,  COUNTS,  RSVP_ProcBypassAttrOnInterface},
    {RSVP_CFG_MPLS_DEFAULT,       RSVP_CFG_MPLS_DEFAULT_LEN,    COUNTS,  RSVP_ProcMplsCommDefaultCfg},
    {RSVP_CFG_ORLU_GLOBAL,        RSVP_CFG_ORLU_GLOBAL_LEN,     COUNTS,  RSVP_ProcOrluGlobalSwitch},
    {RSVP_CFG_SESSION_CAR,        RSVP_CFG_SESSION_CAR_LEN,     COUNTS,  RSVP_ProcSessionCarDefaultValue},
    {RSVP_CFG_LOOPBACK,           RSVP_CFG_LOOPBACK_LEN,        COUNTS,  RSVP_ProcLoopbackConfig},
    {RSVP_CFG_ORLU_APP,           RSVP_CFG_ORLU_APP_LEN,        COUNTS,  RSVP_ProcOrluAppRecord},
};
// clang-format on

static const CLASS_ROW_S *FindClass(std::span<const CLASS_ROW_S> rows, uint32_t classId)
{
    const auto row = std::ranges::find(rows, classId, &CLASS_ROW_S::classId);
    return row != rows.end() ? &*row : nullptr;
}

static uint32_t Apply(const CLASS_ROW_S &row, const uint8_t *record, uint32_t length, uint32_t operation,
                      RSVP_LOCAL_DATA_S *local)
{
    if (length < row.length)
        return RSVP_FAIL("Record of class 0x%x has %u bytes instead of %u.", row.classId, length, row.length);
    const uint32_t ret = row.handler(record, operation, local);
    return row.result == COUNTS ? ret : RSVP_OK;
}

uint32_t RSVP_ProcSmpCfgCmdForDefault(uint32_t classId, const uint8_t *record, uint32_t length, uint32_t operation,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    const CLASS_ROW_S *row = FindClass(kDefaultClasses, classId);
    if (!row)
        return RSVP_FAIL("Unkown Class-Id [Id:0x%x] of smp cfg cmd.\r\n", classId);
    return Apply(*row, record, length, operation, local);
}

// Atoms

uint32_t RSVP_CfgBatchDelete(const void *atom, uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({atom, local}))
        return RSVP_ERR;
    uint32_t classId = 0;
    if (uint32_t ret = CMF_GetClassId(atom, &classId))
        return ret;
    if (classId == RSVP_CFG_TE_LINK)
        return RSVP_DelAllTElink(local);
    return classId == RSVP_CFG_INTERFACE ? RSVP_DelAllRsvpIfConfig(local) : RSVP_OK;
}

static uint32_t ApplyAtom(const void *atom, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    uint32_t classId = 0;
    if (uint32_t ret = CMF_GetClassId(atom, &classId))
        return ret;
    if (PM_IsPmClass(classId) != 0)
        PM_ParsePmAtomBlock(atom, local->maintain.pmLib);
    const void *data = nullptr;
    if (uint32_t ret = CMF_GetRecData(atom, &data); ret != ZIB_OK || !data)
        return ret;

    const auto *record = static_cast<const uint8_t *>(data);
    if (const CLASS_ROW_S *row = FindClass(kClasses, classId))
        return Apply(*row, record, CMF_GetRecLen(atom), operation, local);
    RSVP_ProcSmpCfgCmdForDefault(classId, record, CMF_GetRecLen(atom), operation, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcSmpCfgCmd(const void *atom, uint16_t *operation, uint16_t *sequence, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({atom, operation, sequence, local}))
        return RSVP_ERR;
    if (uint32_t ret = CMF_GetAtomOpCode(atom, operation))
        return ret;
    if (uint32_t ret = CMF_GetAtomSeq(atom, sequence))
        return ret;
    if (local->RsvpWorkMode == RSVP_ROLE_NOT_WORKING) // it reads the database when it starts work
        return RSVP_OK;
    if (*operation == CMF_OP_DELETE_ALL)
        return RSVP_CfgBatchDelete(atom, *operation, local);
    return ApplyAtom(atom, *operation, local);
}

// Messages

// Returns the result of the framework's last call.
static uint32_t ApplyAtoms(uint8_t *request, CMF_RSP **response, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_OK;
    for (uint32_t left = CMF_GetBlockNum(request); left != 0; left--) {
        void *atom = nullptr;
        ret = CMF_GetNextAtom(request, &atom);
        if (ret != ZIB_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "ERROR: Failed To Get Atom when proc smp cfg msg[ErrCode:%u].", ret);
            continue;
        }
        if (!atom)
            break;
        uint16_t operation = 0;
        uint16_t sequence = 0;
        RSVP_ProcSmpCfgCmd(atom, &operation, &sequence, local);
        ret = CMF_AddOpInfoArea(response, operation, RSVP_OK, sequence);
        if (ret != ZIB_OK)
            RSVP_TRACE(RSVP_DBG_ERROR, "Add Info To SMP Response Msg Atom is failed[ErrCode:%u].", ret);
    }
    return ret;
}

uint32_t RSVP_ProcSmpCfgMsg(uint32_t senderCid, uint8_t *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, local}))
        return RSVP_ERR;
    if (uint32_t type = CMF_GetTransType(request))
        return RSVP_FAIL("Unexpected transaction type(Type = %u).", type);
    CMF_RSP *response = nullptr;
    if (CMF_CreateMsg(request, CMF_RSP_KIND, &response) != ZIB_OK || !response)
        return RSVP_FAIL("ERROR: CMF create msg failed because return isn't OK or pRspMsg is null.");
    const uint32_t ret = ApplyAtoms(request, &response, local);
    CMF_SndRspMsg(request, response, senderCid, 0);
    return ret;
}

static uint32_t Refuse(uint32_t senderCid, RSVP_LOCAL_DATA_S *local)
{
    RSVP_EventLogRcvErrMsg(1, senderCid, local);
    return RSVP_ERR;
}

static uint32_t ConfigureJobs(uint32_t senderCid, const uint8_t *request, uint8_t type, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kOfMessageManager = 250;
    JobLib *jobs = type == kOfMessageManager ? APPMMGR_GetJobHandle(local->peers.mmgrLib) : local->frame.jobLib;
    if (!jobs) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Job Handle Null !!!");
        return RSVP_OK;
    }
    const uint32_t ret = ZIB_JOB_ProcCfgMsg(request, senderCid, jobs);
    if (ret != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Process Job Cmf Message fail !!!");
    return ret;
}

uint32_t RSVP_ProcAppCfgMsg(uint32_t senderCid, uint8_t *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, local}))
        return RSVP_ERR;
    uint16_t length = 0;
    uint8_t type = 0;
    RSVP_READER_S io{request, request + DMS_MsgLenGet(request), true};
    WIRE_U16(length);
    WIRE_SKIP(1);
    WIRE_U8(type);
    if (!io.ok)
        return Refuse(senderCid, local);

    RSVP_TRACE(RSVP_DBG_EVENT, "Receive SMP CFG Msg[msgType=%d]! My pid is 0x%x!", type, local->RsvpPid);
    if (ZIB_JOB_IsCfgMsg(request) == 1)
        return ConfigureJobs(senderCid, request, type, local);
    if (length < CMF_REQ_HEADER_SIZE || length > DMS_MsgLenGet(request)) // the framework trusts this length
        return Refuse(senderCid, local);
    switch (type) {
    case CMF_REQ_CONFIG:
        return RSVP_ProcSmpCfgMsg(senderCid, request, local);
    case CMF_REQ_ACTION:
        return RSVP_ProcActionRequestCmd(senderCid, request, local);
    case CMF_REQ_QUERY:
        return RSVP_ProcQueryRequestCmd(senderCid, request, local);
    default:
        return Refuse(senderCid, local);
    }
}

uint32_t RSVP_ProcSmpMsg(uint32_t senderCid, const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (DMS_ZIB_MSG_GET_SUB_INTF(msg) != 0)
        return Refuse(senderCid, local);
    return RSVP_ProcAppCfgMsg(senderCid, const_cast<uint8_t *>(msg), local); // the receive entry got it writable
}

uint8_t *RSVP_CopyRecvSMPMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kNoInterface = 255;
    if (RSVP_AnyNull({msg, local}))
        return nullptr;
    RSVP_TRACE(RSVP_DBG_ERROR, "Copy receive smp msg");
    const uint32_t length = DMS_MsgLenGet(msg);
    if (length == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get OrgMsg length.");
        return nullptr;
    }
    if (DMS_ZIB_MSG_GET_INTF(msg) == kNoInterface || DMS_ZIB_MSG_GET_SUB_INTF(msg) == kNoInterface)
        return nullptr;
    uint8_t *copy = ZIB_MsgAlloc_F(DMS_MsgSendCidGet(msg), length, __FILE__, __LINE__);
    if (!copy) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Copy receive smp msg, malloc fail.");
        return nullptr;
    }
    std::memcpy(copy, msg, length);
    DMS_MsgRecvCidSet(copy, DMS_MsgRecvCidGet(msg));
    DMS_MsgLenSet(copy, length);
    DMS_ZIB_MSG_SET_INTF(copy, DMS_ZIB_MSG_GET_INTF(msg));
    DMS_ZIB_MSG_SET_SUB_INTF(copy, DMS_ZIB_MSG_GET_SUB_INTF(msg));
    return copy;
}
