#include "core/interface/rsvp_cor_if_cfg.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifslot.h"
#include "core/bypass/rsvp_cor_frr_auto.h"
#include "core/config/rsvp_cor_cfg.h"
#include "core/config/rsvp_cor_cfg_bfd.h"
#include "core/hello/rsvp_cor_gshut.h"
#include "core/hello/rsvp_cor_hello.h"
#include "core/interface/rsvp_cor_if_enable.h"
#include "core/interface/rsvp_cor_if_gmpls.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "core/reliable/rsvp_cor_auth_record.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "platform/bytes.h"
#include "platform/config.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1079, "rsvp_cor_if_cfg"};

static bool IsSet(uint32_t operation)
{
    return operation == CMF_OP_CREATE || operation == CMF_OP_SET || operation == CMF_OP_REFRESH;
}

// RSVP on an interface

namespace
{
enum : uint32_t { // places in the record
    IF_HELLO = 8,
    IF_AUTH = 12,
    IF_KEYCHAIN = 465,
    IF_RESV_MSG_ID_REUSE = 487,
    IF_BFD_SUPPORT = 492,
    IF_GSHUT = 494,
    IF_SLOT = 495,
};
}

// RSVP_ERR when RSVP cannot be enabled; else the result of the keys.
static uint32_t SetIfConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ifIndex = LoadBe32(record);
    if (RSVP_EnableRsvpProtocol(ifIndex, local) == RSVP_ERR)
        return RSVP_ERR;
    RSVP_SetIfBfdSupport(ifIndex, record[IF_BFD_SUPPORT], local);
    RSVP_ProcCfgIfHello(ifIndex, LoadBe32(record + IF_HELLO), local);
    uint32_t ret = RSVP_ProcIfAuth(record, operation, local);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        return RSVP_OK;
    ifEntry->resvMsgIdReuse = static_cast<uint8_t>(LoadBe32(record + IF_RESV_MSG_ID_REUSE));
    RSVP_CfgGshutOnInterface(ifEntry, record[IF_GSHUT], local);
    const uint32_t slotId = LoadBe32(record + IF_SLOT);
    RSVP_GetOrCreateIfSlot(slotId, local);
    ifEntry->slotId = slotId;
    return ret;
}

uint32_t RSVP_ProcIfConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc if config, usOpCode = %d\n", operation);
    uint32_t ret = RSVP_OK;
    if (IsSet(operation))
        ret = SetIfConfig(record, operation, local);
    else if (operation == CMF_OP_DELETE)
        RSVP_DisableRsvp(LoadBe32(record), local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Unexpected operation type while processing interface config.(OperType = %u)",
                   operation);
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP]: Start to process interface config(Operation = %u).", operation);
    RSVP_CfgIfBfdSet(record, operation, local);
    return ret;
}

uint32_t RSVP_ProcIfAuth(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    const uint32_t ifIndex = LoadBe32(record);
    const RSVP_AUTH_REC_S keys(record + IF_AUTH);
    uint32_t ret = RSVP_OK;
    if (keys.hasKeychain == 0)
        RSVP_UndoConfigKeychainOnIf(ifIndex, local);
    else
        ret = RSVP_ConfigKeychainOnIf(operation, ifIndex, LoadBe16(record + IF_KEYCHAIN), local);
    RSVP_CfgAuthenticationOnInterface(ifIndex, &keys.auth, keys.hasKey != 0 || keys.hasKeychain != 0, local);
    return ret;
}

// TE link

struct TE_LINK_RECORD_S {
    uint32_t ifIndex;
    uint32_t autoFrrOper; // 1: on
    uint32_t autoFrrType;
    uint32_t p2mpForward;
    uint32_t p2mpConfigured;
    uint8_t isTeEnabled;
};
static TE_LINK_RECORD_S ReadTeLink(const uint8_t *record)
{
    return {LoadBe32(record),      LoadBe32(record + 4),  LoadBe32(record + 8),
            LoadBe32(record + 12), LoadBe32(record + 16), record[20]};
}

uint32_t RSVP_CfgTeLinkOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    const uint32_t ifIndex = LoadBe32(record);
    RSVP_TRACE(RSVP_DBG_EVENT, "Get CLASSID_DAMVIEW_RSVPVENABLETE msg[usOpCode=%d], [ifIndex=%u].\r\n", operation,
               ifIndex);
    if (IsSet(operation))
        RSVP_ProcCreateOrSetTELINK(record, local);
    else if (operation == CMF_OP_DELETE)
        RSVP_ProcDeleteTELINK(ifIndex, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Incorrect operation(OpCode = %u).\n", operation);
    return RSVP_OK;
}

uint32_t RSVP_ProcCreateOrSetTELINK(const uint8_t *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    const TE_LINK_RECORD_S link = ReadTeLink(record);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP Proc Create Or Set TELINK, [ifIndex=%u, mplsTeEnable=%u]\r\n.", link.ifIndex,
               link.isTeEnabled);
    return RSVP_EnableIfMplsTeOrUpdateParam(record, link.isTeEnabled == 1, local);
}

uint32_t RSVP_EnableIfMplsTeOrUpdateParam(const uint8_t *record, uint32_t isTeEnabled, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Enable MPLS TE or auto-frr change on interface.\r\n");
    const TE_LINK_RECORD_S link = ReadTeLink(record);
    uint32_t mtu = RSVP_NONE;
    if (RSVP_GetIfMtuFromDB(link.ifIndex, &mtu, local) != RSVP_OK)
        mtu = RSVP_NONE;
    RSVP_EnableTeLink(link.ifIndex, mtu, isTeEnabled != 0, local);
    RSVP_CfgAutoFrrOnInterface(link.ifIndex, link.autoFrrOper, static_cast<uint8_t>(link.autoFrrType), local);
    if (RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(link.ifIndex, local))
        RSVP_CfgOnIfP2mpAbility(ifEntry, link.p2mpForward, link.p2mpConfigured, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcDeleteTELINK(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Delete TeLink on interface, [ifIndex=%u].\r\n", ifIndex);
    if (RSVP_FindIfEntry(ifIndex, local))
        return RSVP_ProcDisableIfMplsTe(ifIndex, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "There has no ifEntry, no need to proc.\r\n");
    return RSVP_OK;
}

uint32_t RSVP_ProcDisableIfMplsTe(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP proc disable mpls te on interface, [ifIndex=%u].\r\n", ifIndex);
    RSVP_CfgAutoFrrOnInterface(ifIndex, 1, RSVP_AUTO_FRR_GLOBAL, local);
    RSVP_DisableTeLink(ifIndex, local);
    return RSVP_OK;
}

uint32_t RSVP_CfgAutoFrrOnInterface(uint32_t ifIndex, uint32_t isEnabled, uint8_t type, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        return RSVP_FAIL("IfEntry doesn't exist!\r\n");
    if (isEnabled != 1) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Disable auto frr, IFIndex=0x%x\r\n", ifIndex);
        ifEntry->autoFrrType = RSVP_AUTO_FRR_OFF;
        return RSVP_ProcAutoFrrDisable(ifIndex, local);
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Enable auto frr, IFIndex=0x%x\r\n", ifIndex);
    bool isUnchanged = type == RSVP_AUTO_FRR_GLOBAL && ifEntry->autoFrrType == RSVP_AUTO_FRR_GLOBAL &&
                       local->bypass.GlobalAutoType == RSVP_AUTO_FRR_OFF;
    if (isUnchanged)
        return RSVP_OK;
    ifEntry->autoFrrType = type;
    return RSVP_ProcAutoFrrEnable(ifIndex, type, local);
}

// LMP peer of a GMPLS TE link

static void ForgetLmpPeer(RSVP_IFENTRY_S *ifEntry, uint32_t nameId, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "Lmp Peer Addr deleted. IfIndex=%d, LmpNameId=%d\r\n", ifEntry->IfIndex, nameId);
    if ((ifEntry->IfFlag & (RSVP_IF_TASK_GMPLS_CHANGE | RSVP_IF_TASK_GMPLS_DOWN)) == 0) {
        const RSVP_JOB_CB_S key{.kind = RSVP_JOB_GMPLS_IF_51, .ifIndex = ifEntry->IfIndex};
        RSVP_DelJobByKey(&key, RSVP_JOBTREE_IF, local);
        RSVP_CreateGmplsIfJob(ifEntry, RSVP_JOB_GMPLS_IF_51, local);
    }
    ifEntry->LmpPeerAddr = 0;
}

uint32_t RSVP_ProcCfgLmpPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    const uint32_t ifIndex = LoadBe32(record);
    const uint32_t nameId = LoadBe32(record + 4);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry || ifEntry->isGmplsTeLink != 1) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Can not GetIfentry or IfEntry has not enabled gmpls te-link.IfIndex = %d.\r\n",
                   ifIndex);
        return RSVP_OK;
    }
    if (operation == CMF_OP_DELETE) {
        ForgetLmpPeer(ifEntry, nameId, local);
        return RSVP_OK;
    }
    if (!IsSet(operation)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Unsupported operation:%d.\r\n", operation);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Enable Gmpls Te, IFIndex=0x%x\r\n", ifIndex);
    uint32_t address = 0;
    if (RSVP_GetLmpPeerAddrByNameId(nameId, &address, local) == RSVP_OK && address != 0)
        ifEntry->LmpPeerAddr = address;
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get LmpPeer From DB! LmpPeerNameId = %d.\r\n", nameId);
    return RSVP_OK;
}
