#include "basic/interface/rsvp_bas_data_if.h"

#include <utility>

#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/interface/rsvp_bas_offif.h"
#include "basic/maintain/rsvp_bas_fm_conflict.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/bfd/rsvp_cor_bfd_cfghandler.h"
#include "core/bypass/rsvp_cor_frr_timer.h"
#include "core/capture/rsvp_cor_trksrc_ability.h"
#include "core/interface/rsvp_cor_if_addr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_order.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_slot.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1005, "rsvp_bas_data_if"};

// Entries

uint32_t RSVP_InitIfEntry(RSVP_IFENTRY_S *ifEntry, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    ifEntry->IfIndex = ifIndex;
    ifEntry->ownerPid = RSVP_NONE;
    ifEntry->ccIfIndex = RSVP_NO_IF;
    ifEntry->ifmVer = local->interface.ifmVersion;
    ifEntry->BatchUpdateVer = local->backup.BatchUpdateVer;
    RSVP_LIST_INIT(ifEntry->addrList, listNode);
    if (ifIndex == RSVP_DEFAULT_IF) {
        ifEntry->IfMtu = RSVP_NONE;
        ifEntry->MplsMtu = RSVP_NONE;
    }

    ifEntry->uiBfdSupport = 1;
    ifEntry->uiBfdCap = RSVP_BFD_CfgUpdateIfBfdCap(ifEntry->uiBfdCapCfg, ifEntry->uiBfdSupport, local);
    RSVP_BFD_SetBfdParamWithDefaultValue(&ifEntry->stBfdCfgParam, local);
    RSVP_BFD_UpdateActualBfdParamForIf(ifEntry, local);
    local->model.IfCount++;
    RSVP_TRACE(RSVP_DBG_EVENT, "Init if bfd data, cap=%u, cap cfg=%u, support = %u.", ifEntry->uiBfdCap,
               ifEntry->uiBfdCapCfg, ifEntry->uiBfdSupport);
    return RSVP_OK;
}

// An LSP that came in here may live on its detour while the interface has no entry.
static void KeepUpLspCount(const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t count = ifEntry->statInfo ? ifEntry->statInfo->upLspCount : 0;
    RSVP_OFFLINE_IF_S *offLine = nullptr;
    if (count != 0 && RSVP_CreateOrUpdateOffLineIf(ifEntry->IfIndex, ifEntry->MainIpAddr, &offLine, local) == RSVP_OK)
        offLine->upLspCount = count;
}

static void ResumeUpLspCount(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OFFLINE_IF_S *offLine = RSVP_TreeFind(local->interface.offIfTree, ifIndex);
    if (!offLine || offLine->upLspCount == 0)
        return;
    if (RSVP_IFENTRY_STAT_INFO_S *counts = RSVP_GetIfentryStatInfoByIfIndex(ifIndex, local))
        counts->upLspCount = std::exchange(offLine->upLspCount, 0);
}

uint32_t RSVP_CreateIfEntry(uint32_t ifIndex, RSVP_IFENTRY_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, local}))
        return RSVP_ERR;
    *out = RSVP_TreeFind(local->interface.ifTree, ifIndex);
    if (*out)
        return RSVP_EXISTS;

    auto *ifEntry = RSVP_New<RSVP_IFENTRY_S>(RSVP_MEM_SIGNAL, local);
    if (!ifEntry)
        return RSVP_NO_MEMORY;
    RSVP_InitIfEntry(ifEntry, ifIndex, local);
    RSVP_TreeInsert(local->interface.ifTree, ifEntry);
    ResumeUpLspCount(ifIndex, local);
    *out = ifEntry;
    return RSVP_OK;
}

RSVP_IFENTRY_S *RSVP_FindIfEntry(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? nullptr : RSVP_TreeFind(local->interface.ifTree, ifIndex);
}

RSVP_IFENTRY_STAT_INFO_S *RSVP_GetIfentryStatInfoByIfIndex(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return nullptr;
    RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, ifIndex);
    if (!ifEntry)
        return nullptr;
    if (!ifEntry->statInfo)
        ifEntry->statInfo = RSVP_New<RSVP_IFENTRY_STAT_INFO_S>(RSVP_MEM_SIGNAL, local);
    return ifEntry->statInfo;
}

uint32_t RSVP_GetIfEntryByAddr(uint32_t address, RSVP_IFENTRY_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, local}))
        return RSVP_ERR;
    const RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, address);
    *out = addr ? RSVP_FindIfEntry(addr->ifIndex, local) : nullptr;
    return *out ? RSVP_OK : RSVP_ERR;
}

bool RSVP_IsLocalAddr(uint32_t address, const RSVP_LOCAL_DATA_S *local)
{
    if (address == local->LsrId)
        return address != 0;
    const RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, address);
    return addr && addr->socket.closingFlag == 0;
}

// The main tasks of an interface are owed together, the end of P2MP by itself.
static uint32_t OwedJobs(uint32_t tasks)
{
    return uint32_t{(tasks & RSVP_IF_TASKS_MAIN) != 0} + uint32_t{(tasks & RSVP_IF_TASK_P2MP_DISABLE) != 0};
}

void RSVP_ChangeIfTasks(RSVP_IFENTRY_S *ifEntry, uint32_t set, uint32_t clear, RSVP_LOCAL_DATA_S *local)
{
    uint32_t owed = OwedJobs(ifEntry->IfFlag);
    ifEntry->IfFlag = (ifEntry->IfFlag & ~clear) | set;
    if (RSVP_IsMaster(local))
        return;
    for (; owed < OwedJobs(ifEntry->IfFlag); owed++)
        RSVP_CountUp(local->peers.HaIfBatchTaskCnt);
    for (; owed > OwedJobs(ifEntry->IfFlag); owed--)
        RSVP_CountDown(local->peers.HaIfBatchTaskCnt);
}

// Addresses

RSVP_ADDR_S *RSVP_NewAddr(uint32_t address, uint32_t prefixLen, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    auto *addr = RSVP_New<RSVP_ADDR_S>(RSVP_MEM_SIGNAL, local);
    if (!addr)
        return nullptr;
    addr->address = address;
    addr->prefixLen = prefixLen;
    addr->ifIndex = ifIndex;
    addr->conflictIfIndex = RSVP_NO_IF;
    addr->ifmVer = local->interface.ifmVersion;
    RSVP_InitSocketCb(&addr->socket, address, address);
    return addr;
}

void RSVP_DeleteAddr(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({addr, local}))
        return;
    if (RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(addr->ifIndex, local))
        RSVP_ListRemove(ifEntry->addrList, addr);
    RSVP_FreeAll(addr->socket.waitSessList, local);
    RSVP_DelAllSocketPathforSocketCb(&addr->socket, local);
    RSVP_StopTimer(&addr->socket.delayCreateTimer, local);
    RSVP_StopTimer(&addr->conflictTimer, local);
    RSVP_TreeRemove(local->socket.sockIdTree, &addr->socket);
    bool isTeLink = RSVP_TreeFind(local->interface.teLinkTree, addr->address) == addr;
    if (!isTeLink)
        RSVP_Cancel_Conflict_Alarm_RealTime(addr->address, local);
    RSVP_TreeRemove(isTeLink ? local->interface.teLinkTree : local->interface.addrTree, addr);
    RSVP_TRACE(RSVP_DBG_SOCKET, "rsvp dele addr (0x%x)", addr->address);
    RSVP_Free(&addr, local);
}

// The LSR-ID keeps its socket when its interface goes.
static void MoveToDefaultEntry(RSVP_ADDR_S *addr, RSVP_IFENTRY_S *defaultEntry, RSVP_LOCAL_DATA_S *local)
{
    addr->ifIndex = RSVP_DEFAULT_IF;
    RSVP_ListPushFront(defaultEntry->addrList, addr);
    if (!RSVP_IsMaster(local))
        return;
    if (local->socket.sockCmptState > RSVP_SOCK_CMPT_REGISTERING)
        RSVP_RunMasterSocketFsm(&addr->socket, RSVP_MSOCK_EV_OPEN, local);
    RSVP_HA_RealBkpUpdateIFEntry(defaultEntry, local);
}

static void ReleaseAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    bool isTeLink = ifEntry->ucIfPhyType == RSVP_IF_TE_LINK;
    if (!isTeLink && addr->socket.sockState != RSVP_MSOCK_CLOSED) {
        if (RSVP_IsMaster(local))
            RSVP_CloseSocketWithNotice(&addr->socket, local); // its end disposes of the address
        return;
    }
    if (isTeLink || addr->address != local->LsrId || ifEntry->IfIndex == RSVP_DEFAULT_IF)
        RSVP_DeleteAddr(addr, local);
}

// Deletion

static bool IsNeeded(const RSVP_IFENTRY_S *ifEntry)
{
    return ifEntry->rsvpEnable != 0 || ifEntry->teLinkEnable != 0 || ifEntry->isGmplsTeLink == 1 ||
           ifEntry->subscrState != RSVP_IF_SUB_NONE || (ifEntry->IfFlag & RSVP_IF_TASKS_MAIN) != 0 ||
           ifEntry->sockBindState != RSVP_BINDSOCK_UNBOUND;
}

void RSVP_FreeIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return;
    for (RSVP_ADDR_S &addr : ifEntry->addrList) // what could not be deleted is on its own from now on
        RSVP_ListRemove(ifEntry->addrList, &addr);
    RSVP_ChangeIfTasks(ifEntry, 0, ifEntry->IfFlag, local);
    RSVP_ReleaseCfgAuth(&ifEntry->pstCfgAutu, local);
    RSVP_Free(&ifEntry->frrAttr, local);
    RSVP_StopRsvpFrrAttrTimer(ifEntry, local);
    RSVP_StopTrcSrcAbilityRefreshTimer(ifEntry, local);

    KeepUpLspCount(ifEntry, local);
    RSVP_Free(&ifEntry->statInfo, local);
    RSVP_TreeRemove(local->interface.ifTree, ifEntry);
    RSVP_Free(&ifEntry, local);
    RSVP_CountDown(local->model.IfCount);
}

static void FreeBothCopies(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsMaster(local)) {
        ifEntry->IfFlag = RSVP_IF_FREED;
        RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
    }
    RSVP_FreeIfEntry(ifEntry, local);
}

uint32_t RSVP_DeleteIfEntryByPointer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (RSVP_AnyNull({ifEntry}))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "Delete IfEntry(IfIndex = 0x%x).", ifEntry->IfIndex);
    if (IsNeeded(ifEntry)) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "No need to delete IfEntry now.(RSVP is %s, TE is %s, Subscribe state = %u, IfFlag = %u, "
                   "socketState=%u)",
                   ifEntry->rsvpEnable ? "enable" : "disable", ifEntry->teLinkEnable ? "enable" : "disable",
                   ifEntry->subscrState, ifEntry->IfFlag, ifEntry->sockBindState);
        return RSVP_OK;
    }

    RSVP_IFENTRY_S *defaultEntry = RSVP_FindIfEntry(RSVP_DEFAULT_IF, local);
    for (RSVP_ADDR_S &addr : ifEntry->addrList) {
        bool isMoving = addr.address == local->LsrId && RSVP_IsFirstInstance(local) && ifEntry != defaultEntry &&
                        ifEntry->ucIfPhyType != RSVP_IF_TE_LINK;
        if (isMoving && !defaultEntry) {
            RSVP_ASSERT("no default entry");
            return RSVP_OK;
        }
        RSVP_ListRemove(ifEntry->addrList, &addr);
        if (isMoving)
            MoveToDefaultEntry(&addr, defaultEntry, local);
        else
            ReleaseAddr(ifEntry, &addr, local);
    }
    FreeBothCopies(ifEntry, local);
    return RSVP_OK;
}

// Loopbacks

static bool IsUsableAddress(const RSVP_IFM_ADDR_S *record)
{
    uint32_t net = record->address >> 24;
    return net != 0 && net != 127 && net < 224 && (record->flags & RSVP_IFM_ADDR_REFUSED) == 0;
}

uint32_t RSVP_ProcLoopbackIfEntry(uint32_t ifIndex, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    if (!IsUsableAddress(record))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = nullptr;
    uint32_t ret = RSVP_CreateIfEntry(ifIndex, &ifEntry, local);
    if (ret != RSVP_OK && ret != RSVP_EXISTS)
        return ret;
    const bool isLentOut =
        RSVP_ListSize(ifEntry->addrList) == 0 && record->address != local->LsrId; // to a former LSR-ID
    if (ifEntry->MainIpAddr == record->address && !isLentOut)
        return RSVP_OK;
    ret = RSVP_UpdateLoopbackIfEntry(ifEntry, record, local);
    if (ret == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT, "[loopback]UpdateLoopbackIfEntry, ifIndex:%u", ifIndex);
    return ret;
}

uint32_t RSVP_UpdateLoopbackIfEntry(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, record, local}))
        return RSVP_ERR;
    ifEntry->IfMtu = RSVP_NONE;
    ifEntry->MplsMtu = RSVP_NONE;
    ifEntry->IfState = 1;
    ifEntry->subscrState = RSVP_IF_SUB_FULL;
    ifEntry->infoMask = RSVP_IF_INFO_ALL;
    ifEntry->ucIfPhyType = RSVP_IF_LOOPBACK;
    ifEntry->smoothVer = local->peers.CfgSmoothVer;
    uint32_t ret = RSVP_UpdateLoopbackIpAddr(ifEntry, record, local);
    if (ret == RSVP_OK && RSVP_IsMaster(local))
        RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
    return ret;
}

// Takes over a local address that another interface had.
static void MoveToLoopback(RSVP_ADDR_S *addr, RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IFENTRY_S *oldEntry = RSVP_FindIfEntry(addr->ifIndex, local)) {
        RSVP_ListRemove(oldEntry->addrList, addr);
        if (oldEntry != ifEntry && oldEntry->MainIpAddr == addr->address)
            RSVP_RemoveMainIpAddr(oldEntry, local);
    }
    addr->conflictIfIndex = RSVP_NO_IF;
    addr->prefixLen = record->prefixLen;
    addr->agingState = 0;
    addr->ifmVer = local->interface.ifmVersion;
    addr->ifIndex = ifEntry->IfIndex;
    RSVP_ListPushFront(ifEntry->addrList, addr);
    ifEntry->MainIpAddr = addr->address; // or the next report would delete and add it again
    if (addr->socket.sockState != RSVP_MSOCK_CLOSED)
        RSVP_CloseSocketWithNotice(&addr->socket, local);
}

uint32_t RSVP_UpdateLoopbackIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, record, local}))
        return RSVP_ERR;
    if (RSVP_ADDR_S *present = RSVP_ListFirst(ifEntry->addrList))
        RSVP_DelIpAddr(ifEntry, present, local);

    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, record->address);
    if (!addr)
        return RSVP_AddLoopbackIpAddr(ifEntry, record, local);
    if (RSVP_IsFirstInstance(local) && record->address == local->LsrId)
        addr->conflictIfIndex = ifEntry->IfIndex; // stays with the LSR-ID's socket
    else
        MoveToLoopback(addr, ifEntry, record, local);
    RSVP_HA_RealBkpUpdateAddr(addr, local);
    return RSVP_OK;
}

uint32_t RSVP_AddLoopbackIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, record, local}))
        return RSVP_ERR;
    if ((record->flags & (RSVP_IFM_ADDR_MAIN | RSVP_IFM_ADDR_NO_SOCKET)) == 0)
        return RSVP_ERR;
    RSVP_ADDR_S *addr = RSVP_NewAddr(record->address, record->prefixLen, ifEntry->IfIndex, local);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[loopback]malloc failed");
        return RSVP_NO_MEMORY;
    }
    if (RSVP_TreeInsert(local->interface.addrTree, addr)) {
        RSVP_Free(&addr, local);
        return RSVP_ASSERT("address exists");
    }
    ifEntry->MainIpAddr = addr->address;
    RSVP_ListPushFront(ifEntry->addrList, addr);
    RSVP_IfmItemBlackBox(local, "Proc if add addr, ifEntry version=%u, ifIndex=%u, addr=0x%x.\r\n", ifEntry->ifmVer,
                         ifEntry->IfIndex, addr->address);
    return RSVP_OK;
}

uint32_t RSVP_DeleteLoopbackIfEntry(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[loopback]ifEntry not found, ifIndex:%u", ifIndex);
        return RSVP_ERR;
    }
    if (RSVP_ADDR_S *addr = RSVP_ListFirst(ifEntry->addrList))
        RSVP_DelIpAddr(ifEntry, addr, local);
    FreeBothCopies(ifEntry, local);
    return RSVP_OK;
}

void RSVP_SetMaxMsgNumLimit(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    uint32_t used = 0;
    uint32_t total = 0;
    ZIB_GetSlotMemUse(&used, &total);
    local->lsp.maxQueuedMsg = total > 0x800000 ? 1024000 : 256000;
    RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp get slot memory, MemUse: %u, Memtotal: %u, MaxMsgLimit: %u", used, total,
               local->lsp.maxQueuedMsg);
}
