// Each report lists all addresses of the interface. The LSR-ID is never one of them on the first instance: its record
// belongs to the default entry (rsvp_cor_cfg_lsrid).
#include "core/interface/rsvp_cor_if_addr.h"

#include <algorithm>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/interface/rsvp_bas_offif.h"
#include "basic/maintain/rsvp_bas_fm_conflict.h"
#include "basic/model/rsvp_bas_data_walk.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/reliable/rsvp_cor_auth.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1078, "rsvp_cor_if_addr"};

static constexpr uint16_t kMainFlags = RSVP_IFM_ADDR_MAIN | RSVP_IFM_ADDR_NO_SOCKET;

int32_t RSVP_Compare_Ipaddrs(const uint32_t *a, const uint32_t *b)
{
    return RSVP_Order(*a, *b);
}

static void WireAddr(auto &io, auto &entry)
{
    WIRE_U32(entry.address);
    WIRE_U8(entry.prefixLen);
    WIRE_SKIP(1);
    WIRE_U16(entry.flags);
    WIRE_SKIP(4);
}

static size_t AddrSize()
{
    RSVP_SIZER_S sizer{};
    const RSVP_IFM_ADDR_S any{};
    WireAddr(sizer, any);
    return sizer.size;
}

uint32_t RSVP_IfmAddrCount(const RSVP_IFM_ITEM_S *item)
{
    return static_cast<uint32_t>(item->length / AddrSize());
}

RSVP_IFM_ADDR_S RSVP_IfmAddr(const RSVP_IFM_ITEM_S *item, uint32_t index)
{
    RSVP_READER_S in{item->value, item->value + item->length, true};
    RSVP_Pass(in, index * AddrSize());
    RSVP_IFM_ADDR_S entry{};
    WireAddr(in, entry);
    return entry;
}

static void SetMainAddr(RSVP_IFENTRY_S *ifEntry, uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    ifEntry->MainIpAddr = address;
    RSVP_OFFLINE_IF_S *offLine = nullptr;
    RSVP_CreateOrUpdateOffLineIf(ifEntry->IfIndex, address, &offLine, local);
}

static void MarkReported(RSVP_ADDR_S *addr, const RSVP_LOCAL_DATA_S *local)
{
    addr->agingState = 0;
    addr->ifmVer = local->interface.ifmVersion;
}

static void OpenSocket(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsMaster(local) && local->socket.sockCmptState > RSVP_SOCK_CMPT_REGISTERING)
        RSVP_RunMasterSocketFsm(&addr->socket, RSVP_MSOCK_EV_OPEN, local);
}

// Removal

void RSVP_RemoveMainIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return;
    SetMainAddr(ifEntry, 0, local);
    if (uint32_t ret = RSVP_OweIfDown(ifEntry, local))
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to create shut down job(ifindex = %u, ErrCode = %u).", ifEntry->IfIndex,
                   ret);
    if (ifEntry->isGmplsTeLink == 1)
        RSVP_OweGmplsChange(ifEntry, local);
}

static uint32_t ReturnToDefaultEntry(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFENTRY_S *defaultEntry = RSVP_FindIfEntry(RSVP_DEFAULT_IF, local);
    if (!defaultEntry)
        return RSVP_ASSERT("no default entry");
    addr->ifIndex = RSVP_DEFAULT_IF;
    RSVP_ListPushFront(defaultEntry->addrList, addr);
    RSVP_InitAddrSendAuthInfo(addr, local); // the LSR-ID goes on sending
    OpenSocket(addr, local);
    return RSVP_OK;
}

uint32_t RSVP_DelIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, addr, local}))
        return RSVP_ERR;
    if (RSVP_TreeFind(local->interface.teLinkTree, addr->address) == addr) // the id of a TE link is no address
        return RSVP_OK;
    RSVP_ListRemove(ifEntry->addrList, addr);
    if (addr->address == ifEntry->MainIpAddr)
        RSVP_RemoveMainIpAddr(ifEntry, local);
    const bool isLsrId = addr->address == local->LsrId;
    if (!isLsrId && RSVP_IsMaster(local))
        RSVP_StartVisitAllPsb(RSVP_PsbOpAdapter_DeleteLspWithDest, &addr->address, sizeof(addr->address), local);
    addr->authSeqHigh = addr->authSeqLow = 0;
    std::ranges::fill(addr->authKeyId, 0);

    if (isLsrId && RSVP_IsFirstInstance(local))
        return ReturnToDefaultEntry(addr, local);
    if (addr->socket.sockState != RSVP_MSOCK_CLOSED) {
        if (RSVP_IsMaster(local)) // the standby waits for the master's notice
            RSVP_CloseSocketWithNotice(&addr->socket, local);
    } else if (!isLsrId) {
        RSVP_DeleteAddr(addr, local);
    }
    return RSVP_OK;
}

// Addresses that are reported again

uint32_t RSVP_UpdIpAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, const RSVP_IFM_ADDR_S *reported,
                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, addr, reported, local}))
        return RSVP_ERR;
    if (addr->address != ifEntry->MainIpAddr || (reported->flags & kMainFlags) != 0)
        return RSVP_OK;
    RSVP_ListRemove(ifEntry->addrList, addr); // it stays a local address, with its socket
    RSVP_RemoveMainIpAddr(ifEntry, local);
    return RSVP_OK;
}

uint32_t RSVP_UpdateIfAddrList(RSVP_IFENTRY_S *ifEntry, std::span<RSVP_IFM_ADDR_S> reported, RSVP_ADDR_S *addr,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, addr, local}))
        return RSVP_ERR;
    const uint32_t address = addr->address;
    const auto match = std::ranges::find_if(reported, [addr](const RSVP_IFM_ADDR_S &entry) {
        return entry.address == addr->address && entry.prefixLen == addr->prefixLen;
    });
    const bool isFound = match != reported.end();
    if (isFound) {
        RSVP_IfmItemBlackBox(local, "Proc if update addr, ifEntry version=%u, ifIndex=%u, addr=0x%x.", ifEntry->ifmVer,
                             ifEntry->IfIndex, address);
        MarkReported(addr, local);
        match->address = 0;
    }
    const uint32_t ret = isFound ? RSVP_UpdIpAddr(ifEntry, addr, &*match, local) : RSVP_DelIpAddr(ifEntry, addr, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Proc Ip Addr failed ! findAddrFlag = %u, IpAddr = 0x%x.", isFound, address);
    return ret;
}

// New addresses

static uint32_t RefuseLsrId(const RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (!addr)
        return RSVP_ASSERT("the LSR-ID has no address record");
    addr->conflictIfIndex = ifEntry->IfIndex;
    RSVP_HA_RealBkpUpdateAddr(addr, local);
    RSVP_RecordLastError(RSVP_LASTERR_LSRIDADDR_CONFILICT, "Type:conflict with LSRID", RSVP_NO_IF, local);
    return RSVP_ERR;
}

// The record may still be there from another interface, or while its socket closes. Null without memory.
static RSVP_ADDR_S *TakeAddr(RSVP_IFENTRY_S *ifEntry, RSVP_ADDR_S *addr, const RSVP_IFM_ADDR_S *reported,
                             RSVP_LOCAL_DATA_S *local)
{
    if (!addr) {
        addr = RSVP_NewAddr(reported->address, reported->prefixLen, ifEntry->IfIndex, local);
        if (!addr)
            return nullptr;
        RSVP_TreeInsert(local->interface.addrTree, addr);
    } else if (RSVP_IFENTRY_S *former = RSVP_FindIfEntry(addr->ifIndex, local)) {
        RSVP_ListRemove(former->addrList, addr);
        if (former != ifEntry && former->MainIpAddr == addr->address) // its own report will not find the address
            RSVP_RemoveMainIpAddr(former, local);
    }
    addr->conflictIfIndex = RSVP_NO_IF;
    addr->prefixLen = reported->prefixLen;
    addr->ifIndex = ifEntry->IfIndex;
    RSVP_ListPushFront(ifEntry->addrList, addr);
    return addr;
}

uint32_t RSVP_AddIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *reported, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, reported, local}))
        return RSVP_ERR;
    const uint32_t address = reported->address;
    if (!RSVP_IsUnicast(address) || (reported->flags & RSVP_IFM_ADDR_REFUSED) != 0)
        return RSVP_ERR;
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, address);
    if (address == local->LsrId && RSVP_IsFirstInstance(local))
        return RefuseLsrId(ifEntry, addr, local);

    addr = TakeAddr(ifEntry, addr, reported, local);
    if (!addr)
        return RSVP_NO_MEMORY;
    if ((reported->flags & kMainFlags) != 0) {
        const bool isBack = ifEntry->MainIpAddr != address;
        SetMainAddr(ifEntry, address, local);
        if (isBack && RSVP_IsMaster(local))
            RSVP_StartVisitAllPsb(RSVP_PsbOpAdapter_RefreshPathFrom, &addr->address, sizeof(addr->address), local);
    }
    RSVP_IfmItemBlackBox(local, "Proc if add addr, ifEntry version=%u, ifIndex=%u, addr=0x%x.", ifEntry->ifmVer,
                         ifEntry->IfIndex, address);
    MarkReported(addr, local);

    if ((reported->flags & RSVP_IFM_ADDR_MAIN) == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "0x%x is not main address, do not create socket for it.", address);
        return RSVP_ERR;
    }
    if (addr->authSeqHigh == 0)
        RSVP_InitAddrSendAuthInfo(addr, local);
    if (ifEntry->ownerPid == local->RsvpPid)
        OpenSocket(addr, local);
    return RSVP_OK;
}

// The whole item

static uint32_t AddReported(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *reported, bool isFirst,
                            RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFM_VERIFY_COUNT_S &found = local->interface.verifyCount;
    const uint32_t ret = RSVP_AddIpAddr(ifEntry, reported, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Add Ip Addr failed! IpAddr = 0x%x.", reported->address);
    else if (local->interface.isVerifying != 0)
        RSVP_CountUp(isFirst ? found.firstAddr : found.addedAddr);
    return ret;
}

// 'reported' is a copy of the item's entries.
static uint32_t Reconcile(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, std::span<RSVP_IFM_ADDR_S> reported,
                          RSVP_LOCAL_DATA_S *local)
{
    const bool wasEmpty = RSVP_ListSize(ifEntry->addrList) == 0;
    uint32_t ret = RSVP_OK;
    for (RSVP_ADDR_S &addr : ifEntry->addrList)
        ret = RSVP_UpdateIfAddrList(ifEntry, reported, &addr, local);

    for (uint32_t i = 0; i < reported.size(); i++) {
        // A secondary address that has become the main one is stored already, but has yet to take that place.
        const bool isNewMain = ifEntry->MainIpAddr == 0 && (reported[i].flags & kMainFlags) != 0;
        const RSVP_IFM_ADDR_S entry = isNewMain ? RSVP_IfmAddr(item, i) : reported[i];
        if (entry.address != 0)
            ret = AddReported(ifEntry, &entry, wasEmpty, local);
    }
    return ret;
}

uint32_t RSVP_ParseIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, item, local}))
        return RSVP_ERR;
    if (ifEntry->vrfIndex != 0) {
        RSVP_IfmItemBlackBox(local, "Proc if update addr, private net addr, version=%u, ifIndex=%u, vrf=0x%x, ignore!",
                             ifEntry->ifmVer, ifEntry->IfIndex, ifEntry->vrfIndex);
        RSVP_NoteIfInfo(&ifEntry->infoMask, RSVP_IF_INFO_ADDR, local);
        return RSVP_OK;
    }
    const uint32_t count = RSVP_IfmAddrCount(item);
    auto *reported = RSVP_NewArray<RSVP_IFM_ADDR_S>(RSVP_MEM_DECODE, count, local);
    if (count != 0 && !reported)
        return RSVP_NO_MEMORY;
    for (uint32_t i = 0; i < count; i++)
        reported[i] = RSVP_IfmAddr(item, i);

    const uint32_t oldMainAddr = ifEntry->MainIpAddr;
    const uint32_t ret = Reconcile(ifEntry, item, {reported, count}, local);
    RSVP_Free(&reported, local);
    RSVP_NoteIfInfo(&ifEntry->infoMask, RSVP_IF_INFO_ADDR, local);
    if (ifEntry->MainIpAddr != oldMainAddr)
        RSVP_Cancel_Conflict_Alarm_RealTime(oldMainAddr, local);
    return ret;
}
