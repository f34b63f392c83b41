// Each handler reads its record and hands every setting to the feature that owns it.
#include "core/interface/rsvp_cor_if_cfg.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifslot.h"
#include "core/bypass/rsvp_cor_frr_cfg.h"
#include "core/bypass/rsvp_cor_frr_timer.h"
#include "core/config/rsvp_cor_cfg_bfd.h"
#include "core/config/rsvp_cor_cfg_db.h"
#include "core/hello/rsvp_cor_gshut.h"
#include "core/hello/rsvp_cor_hello_cfg.h"
#include "core/interface/rsvp_cor_if_enable.h"
#include "core/interface/rsvp_cor_if_gmpls.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "core/reliable/rsvp_cor_auth_record.h"
#include "include/rsvp_config_record.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

// Decodes the raw configuration records of an interface and applies them according to the
// operation code. What the handlers share is the interface entry, found by ifIndex: setting RSVP
// or the TE link can create it, while automatic FRR, bypass attributes and the LMP peer need it to
// exist. The set paths therefore enable first and apply the dependent settings afterwards. An
// operation that a handler does not support changes none of its own settings and still gives
// RSVP_OK.
static constexpr RSVP_SOURCE_S kSource{1079, "rsvp_cor_if_cfg"};

// A refresh is applied like a set, so handlers that use this test must cope with a record that
// they have already applied. The bypass attributes do not use it and ignore a refresh.
static bool IsSet(uint32_t operation)
{
    return RSVP_IsCreateOrSet(operation) || operation == CMF_OP_REFRESH;
}

// RSVP on an interface

RSVP_IF_CFG_REC_S RSVP_ReadIfCfg(const uint8_t *bytes)
{
    // The reads below follow the layout of the record, each one advancing the reader. Changing
    // their order or dropping a skip would shift every later field.
    RSVP_IF_CFG_REC_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_INTERFACE_LEN);
    WIRE_U32(record.ifIndex);
    WIRE_SKIP(4);
    WIRE_U32(record.hello);
    // Points into the caller's bytes, so the result must not be used after the record is gone.
    record.keys = RSVP_Take(io, RSVP_AUTH_REC_SIZE);
    WIRE_SKIP(4);
    WIRE_U16(record.keychainId);
    WIRE_U32(record.bfd);
    WIRE_U32(record.bfdParam.uiInterval0);
    WIRE_U32(record.bfdParam.uiInterval1);
    WIRE_U32(record.bfdParam.uiMultiplier);
    WIRE_SKIP(4);
    WIRE_U32(record.resvMsgIdReuse);
    WIRE_U8(record.bfdParam.ucProcessPst);
    WIRE_U8(record.bfdSupport);
    WIRE_U8(record.bfdParam.uiTosExp);
    WIRE_U8(record.gracefulShutdown);
    WIRE_U32(record.slotId);
    return record;
}

// RSVP_ERR when RSVP cannot be enabled; else the result of the keys.
static uint32_t SetIfConfig(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IF_CFG_REC_S record = RSVP_ReadIfCfg(bytes);
    // Comes first because the settings below look up the entry that this creates. Only RSVP_ERR
    // stops here; RSVP_EXISTS, the answer for an interface that already had an entry, is a
    // success.
    if (RSVP_EnableRsvpProtocol(record.ifIndex, local) == RSVP_ERR)
        return RSVP_ERR;
    RSVP_SetIfBfdSupport(record.ifIndex, record.bfdSupport, local);
    RSVP_ProcCfgIfHello(record.ifIndex, record.hello, local);
    // Takes the raw bytes and decodes them again. Its result is kept to the end, so a keychain
    // that fails does not prevent the settings that follow.
    const uint32_t ret = RSVP_ProcIfAuth(bytes, operation, local);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(record.ifIndex, local);
    if (!ifEntry)
        return RSVP_OK;
    ifEntry->resvMsgIdReuse = record.resvMsgIdReuse;
    RSVP_CfgGshutOnInterface(ifEntry, record.gracefulShutdown, local);
    // The slot is looked up or made before the entry refers to it by number.
    RSVP_GetOrCreateIfSlot(record.slotId, local);
    ifEntry->slotId = record.slotId;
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
        RSVP_DisableRsvp(RSVP_ReadIfCfg(record).ifIndex, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Unexpected operation type while processing interface config.(OperType = %u)",
                   operation);
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP]: Start to process interface config(Operation = %u).", operation);
    // Runs for every operation, after RSVP itself has been set or disabled and also when that
    // failed. The function returns the earlier result, not that of BFD.
    RSVP_CfgIfBfdSet(record, operation, local);
    return ret;
}

uint32_t RSVP_ProcIfAuth(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    const RSVP_IF_CFG_REC_S record = RSVP_ReadIfCfg(bytes);
    const RSVP_AUTH_REC_S keys(record.keys);
    uint32_t ret = RSVP_OK;
    // A record without a keychain removes one configured before, so the record describes the whole
    // state and not a change to it.
    if (keys.hasKeychain == 0)
        RSVP_UndoConfigKeychainOnIf(record.ifIndex, local);
    else
        ret = RSVP_ConfigKeychainOnIf(operation, record.ifIndex, record.keychainId, local);
    // Either kind of key turns authentication on: hasKey 0 with hasKeychain 1 passes true, and
    // only two zeros pass false. This happens even if the keychain call failed, and the result
    // covers the keychain alone.
    RSVP_CfgAuthenticationOnInterface(record.ifIndex, &keys.auth, keys.hasKey != 0 || keys.hasKeychain != 0, local);
    return ret;
}

// Goes over all interfaces but the default entry. Results for single interfaces are dropped, so
// one that fails does not stop the rest.
uint32_t RSVP_DelAllRsvpIfConfig(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    for (const RSVP_IFENTRY_S &ifEntry : local->interface.ifTree) {
        if (ifEntry.IfIndex == RSVP_DEFAULT_IF)
            continue;
        RSVP_DeleteIfBfdCfg(ifEntry.IfIndex, local);
        RSVP_DisableRsvp(ifEntry.IfIndex, local);
    }
    return RSVP_OK;
}

// TE link

struct TE_LINK_RECORD_S {
    // The fields stand in the order in which ReadTeLink takes them from the record.
    uint32_t ifIndex;
    uint32_t autoFrrOper; // 1: on
    uint32_t autoFrrType;
    uint32_t p2mpForward;
    uint32_t p2mpConfigured;
    uint8_t isTeEnabled;
};
static TE_LINK_RECORD_S ReadTeLink(const uint8_t *bytes)
{
    TE_LINK_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_TE_LINK_LEN);
    WIRE_U32(record.ifIndex);
    WIRE_U32(record.autoFrrOper);
    WIRE_U32(record.autoFrrType);
    WIRE_U32(record.p2mpForward);
    WIRE_U32(record.p2mpConfigured);
    WIRE_U8(record.isTeEnabled);
    return record;
}

uint32_t RSVP_CfgTeLinkOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    // Decoded here for the trace and the deletion only; the set path gets the raw record and reads
    // it again.
    const uint32_t ifIndex = ReadTeLink(record).ifIndex;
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
    // Only the value 1 counts as enabled. A 0 still sets up the TE link and updates its
    // parameters, but with MPLS TE off.
    return RSVP_EnableIfMplsTeOrUpdateParam(record, link.isTeEnabled == 1, local);
}

// Whether TE is enabled comes from the argument, not from the record, while the FRR and P2MP
// settings come from the record.
uint32_t RSVP_EnableIfMplsTeOrUpdateParam(const uint8_t *record, uint32_t isTeEnabled, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Enable MPLS TE or auto-frr change on interface.\r\n");
    const TE_LINK_RECORD_S link = ReadTeLink(record);
    // A 0 is stored as the MPLS MTU, and RSVP_EffectiveMtu then falls back to IfMtu.
    uint32_t mtu = 0; // when it cannot be read, that of the link counts
    RSVP_GetIfMtuFromDB(link.ifIndex, &mtu, local);
    // Creates the entry if need be. It must precede the two settings below, which do nothing
    // useful without one.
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
    // A link whose interface has no entry counts as deleted already, so repeating the deletion
    // succeeds.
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
    // Deleting the link puts automatic FRR back to RSVP_AUTO_FRR_GLOBAL, not to off. The 1 is
    // needed to reach the branch that stores a type; any other value would store
    // RSVP_AUTO_FRR_OFF.
    RSVP_CfgAutoFrrOnInterface(ifIndex, 1, RSVP_AUTO_FRR_GLOBAL, local);
    RSVP_DisableTeLink(ifIndex, local);
    return RSVP_OK;
}

uint32_t RSVP_DelAllTElink(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // Entries without a TE link are visited too: RSVP_DisableTeLink returns early for them, but
    // their automatic FRR type is still set to global.
    for (const RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        if (ifEntry.IfIndex != RSVP_DEFAULT_IF)
            RSVP_ProcDisableIfMplsTe(ifEntry.IfIndex, local);
    return RSVP_OK;
}

uint32_t RSVP_CfgAutoFrrOnInterface(uint32_t ifIndex, uint32_t isEnabled, uint8_t type, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        return RSVP_FAIL("IfEntry doesn't exist!\r\n");
    // Any value other than 1 means off, and the type argument is then ignored.
    if (isEnabled != 1) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Disable auto frr, IFIndex=0x%x\r\n", ifIndex);
        ifEntry->autoFrrType = RSVP_AUTO_FRR_OFF;
        return RSVP_ProcAutoFrrDisable(ifIndex, local);
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Enable auto frr, IFIndex=0x%x\r\n", ifIndex);
    // Nothing is done only if the interface follows the global setting before and after, and that
    // setting is off. If it is on, or the type is another one, enabling runs again even for the
    // same type.
    bool isUnchanged = type == RSVP_AUTO_FRR_GLOBAL && ifEntry->autoFrrType == RSVP_AUTO_FRR_GLOBAL &&
                       local->bypass.GlobalAutoType == RSVP_AUTO_FRR_OFF;
    if (isUnchanged)
        return RSVP_OK;
    // Stored before the call, so that the entry already shows the new type while enabling is
    // processed.
    ifEntry->autoFrrType = type;
    return RSVP_ProcAutoFrrEnable(ifIndex, type, local);
}

// Attributes of automatic bypass tunnels

struct BYPASS_ATTR_RECORD_S {
    uint32_t ifIndex;
    RSVP_FRR_ATTR_INFO_S attr;
};
static BYPASS_ATTR_RECORD_S ReadBypassAttr(const uint8_t *bytes)
{
    BYPASS_ATTR_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_IF_BYPASS_ATTR_LEN);
    // The ifIndex does not come first in this record: it follows 8 bytes that are not used here.
    WIRE_SKIP(8);
    WIRE_U32(record.ifIndex);
    WIRE_U8(record.attr.setupPriority);
    WIRE_U8(record.attr.holdPriority);
    WIRE_U8(record.attr.hopLimit);
    WIRE_U32(record.attr.bandwidth);
    WIRE_U32(record.attr.includeAll);
    WIRE_U32(record.attr.includeAny);
    WIRE_U32(record.attr.excludeAny);
    return record;
}

static uint32_t SetBypassAttr(RSVP_IFENTRY_S *ifEntry, const RSVP_FRR_ATTR_INFO_S &attr, RSVP_LOCAL_DATA_S *local)
{
    // The entry owns one block, allocated at the first set and overwritten by later ones. If the
    // allocation fails the pointer stays null, which is also the state without attributes.
    if (!ifEntry->frrAttr)
        ifEntry->frrAttr = RSVP_New<RSVP_FRR_ATTR_INFO_S>(RSVP_MEM_FRR, local);
    if (!ifEntry->frrAttr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "BYPASS_ATTR:Malloc FRR ATTR INFO fail.");
        return RSVP_NO_MEMORY;
    }
    *ifEntry->frrAttr = attr;
    RSVP_TRACE(
        RSVP_DBG_EVENT,
        "BYPASS_ATTR:Create or update bypass attribute:BandWidth:0x%x,ExcludeAnyGroup:0x%x,HopLimit:%u,SetPrio:%u,"
        "HoldPrio:%u,IncludeAllGroup:0x%x,IncludeAnyGroup:0x%x",
        attr.bandwidth, attr.excludeAny, attr.hopLimit, attr.setupPriority, attr.holdPriority, attr.includeAll,
        attr.includeAny);
    return RSVP_OK;
}

uint32_t RSVP_ProcBypassAttrOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    const auto [ifIndex, attr] = ReadBypassAttr(record);
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:Proc bypass attribute on intface cfg, IfIndex: 0x%x", ifIndex);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    // Attributes do not create an entry. The record is dropped with RSVP_OK, so the caller does
    // not see a failure.
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_ERROR, "BYPASS_ATTR:Find IfEntry fail,IfIndex: 0x%x", ifIndex);
        return RSVP_OK;
    }
    if (RSVP_IsCreateOrSet(operation)) {
        // A failed allocation leaves before the timer below, since nothing has changed that the
        // LSPs would have to follow.
        if (uint32_t ret = SetBypassAttr(ifEntry, attr, local))
            return ret;
    } else if (operation == CMF_OP_DELETE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:Delete bypass attribute on interface.");
        // The pointer has to be null again afterwards, because SetBypassAttr allocates only when
        // it finds it null.
        RSVP_Free(&ifEntry->frrAttr, local);
    } else {
        return RSVP_OK;
    }
    // Reached after a set or a deletion only. It does not compare old and new values, so setting
    // the same attributes again calls it too.
    RSVP_BypassAttrOnInterfaceChgTimer(ifIndex, ifEntry, local);
    return RSVP_OK;
}

// LMP peer of a GMPLS TE link

static void ForgetLmpPeer(RSVP_IFENTRY_S *ifEntry, uint32_t nameId, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "Lmp Peer Addr deleted. IfIndex=%d, LmpNameId=%d\r\n", ifEntry->IfIndex, nameId);
    // If one of the GMPLS task flags is set already, no new job is requested. The peer is cleared
    // in either case.
    if ((ifEntry->IfFlag & RSVP_IF_TASKS_GMPLS) == 0)
        RSVP_ReplaceGmplsIfJob(ifEntry, RSVP_JOB_GMPLS_IF_PEER, local);
    // The address 0 stands for no peer.
    RSVP_SetLmpPeer(ifEntry, 0, local);
}

uint32_t RSVP_ProcCfgLmpPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    uint32_t ifIndex = 0;
    uint32_t nameId = 0;
    RSVP_READER_S io = RSVP_CfgReader(record, RSVP_CFG_LMP_PEER_LEN);
    WIRE_U32(ifIndex);
    WIRE_U32(nameId);

    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    // A peer applies only to a GMPLS TE link that exists already. For other interfaces the record
    // is dropped with RSVP_OK and is not remembered in the entry.
    if (!ifEntry || ifEntry->isGmplsTeLink != 1) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Can not GetIfentry or IfEntry has not enabled gmpls te-link.IfIndex = %d.\r\n",
                   ifIndex);
        return RSVP_OK;
    }
    // Deletion comes before the name is resolved, so it works even if the peer's name has no
    // address any more.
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
    // An address of 0 is treated like a failed lookup, because setting it would clear the peer. On
    // failure the entry keeps the peer it had.
    if (RSVP_GetLmpPeerAddrByNameId(nameId, &address, local) == RSVP_OK && address != 0)
        RSVP_SetLmpPeer(ifEntry, address, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get LmpPeer From DB! LmpPeerNameId = %d.\r\n", nameId);
    return RSVP_OK;
}
