// A loopback has an interface entry (rsvp_bas_data_if) while its main address is a host address of the public network.
// Its subscription has the states of an interface's (rsvp_cor_if).
#include "core/interface/rsvp_cor_loopback.h"

#include "basic/backup/rsvp_bas_ha_loopback.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/interface/rsvp_bas_mmgr_ifm.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "core/interface/rsvp_cor_if.h"
#include "core/interface/rsvp_cor_if_addr.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_perr.h"
#include "include/rsvp_count.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1239, "rsvp_cor_loopback"};

static constexpr uint8_t kHostPrefixLen = 32;

// Records

uint32_t RSVP_CreateLoopback(uint32_t ifIndex, RSVP_LOOPBACK_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[Create LOOPBACK]:(ifIndex = %u).", ifIndex);
    *out = RSVP_TreeFind(local->interface.loopbackTree, ifIndex);
    if (*out) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[LOOPBACK can find]:(ifIndex = %u,subscrState = %u).", ifIndex,
                   (*out)->subscrState);
        (*out)->isConfigured = 1;
        return RSVP_OK;
    }
    auto *loopback = RSVP_New<RSVP_LOOPBACK_S>(RSVP_MEM_SIGNAL, local);
    if (!loopback)
        return RSVP_FAIL("[RSVP_LOOPBACK]: Failed to allocate memory.");
    loopback->ifIndex = ifIndex;
    loopback->isConfigured = 1;
    loopback->ifmVer = local->interface.ifmVersion;
    RSVP_TreeInsert(local->interface.loopbackTree, loopback);
    *out = loopback;
    return RSVP_OK;
}

RSVP_LOOPBACK_S *RSVP_GetLoopback(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return nullptr;
    RSVP_TRACE(RSVP_DBG_EVENT, "[Get LOOPBACK]:(ifIndex = %u).", ifIndex);
    return RSVP_TreeFind(local->interface.loopbackTree, ifIndex);
}

uint32_t RSVP_DeleteLoopback(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[Delete LOOPBACK]:(ifIndex = %u).", loopback->ifIndex);
    if (loopback->subscrState != RSVP_IF_SUB_NONE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need to delete loopback now.");
        return RSVP_OK;
    }
    RSVP_DeleteLoopbackIfEntry(loopback->ifIndex, local);
    RSVP_TreeRemove(local->interface.loopbackTree, loopback);
    RSVP_Free(&loopback, local);
    return RSVP_OK;
}

// The subscription

static void EnterState(uint8_t state, RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    loopback->subscrState = state;
    RSVP_TRACE(RSVP_DBG_EVENT, "Loopback(ifIndex=0x%x) subscribe state is %d", loopback->ifIndex, state);
}

void RSVP_ProcLoopbackCreate(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}) || loopback->subscrState != RSVP_IF_SUB_NONE ||
        RSVP_SendIfmSubscribeIfInfoTommgr(loopback->ifIndex, local) != RSVP_OK)
        return;
    loopback->infoMask = 0;
    loopback->ifmVer = local->interface.ifmVersion;
    EnterState(RSVP_IF_SUB_SUBSCRIBING, loopback, local);
}

void RSVP_ProcLoopbackDelete(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}))
        return;
    loopback->isConfigured = 0;
    if (local->interface.ifmRegistered != 1) // subscriptions have ended with the registration
        loopback->subscrState = RSVP_IF_SUB_NONE;
    if (loopback->subscrState == RSVP_IF_SUB_NONE)
        RSVP_DeleteLoopback(loopback, local);
    else if (loopback->subscrState != RSVP_IF_SUB_UNSUBSCRIBING &&
             RSVP_SendIfmUnSubscribeIfInfoTommgr(loopback->ifIndex, local) == RSVP_OK)
        EnterState(RSVP_IF_SUB_UNSUBSCRIBING, loopback, local);
}

void RSVP_ProcLoopbackNotify(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}) || loopback->subscrState != RSVP_IF_SUB_SUBSCRIBING ||
        loopback->infoMask != RSVP_IF_INFO_ALL)
        return;
    loopback->subscrState = RSVP_IF_SUB_FULL;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set Loopback(ifIndex=0x%x) state to full", loopback->ifIndex);
}

// The loopback may have been configured again meanwhile.
void RSVP_ProcLoopbackUnsubsribeAck(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}))
        return;
    if (loopback->subscrState != RSVP_IF_SUB_UNSUBSCRIBING) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Receive un-subscribe ack for Loopback in invalid state: if-index = %u, state = %u",
                   loopback->ifIndex, loopback->subscrState);
        return;
    }
    loopback->subscrState = RSVP_IF_SUB_NONE;
    if (loopback->isConfigured == 1 && RSVP_SendIfmSubscribeIfInfoTommgr(loopback->ifIndex, local) == RSVP_OK)
        EnterState(RSVP_IF_SUB_SUBSCRIBING, loopback, local);
}

// Without the registration only a deletion acts: the smoothing that follows would bring the loopback back.
void RSVP_LoopbackFsm(uint32_t event, RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}) || (local->interface.ifmRegistered != 1 && event != RSVP_LOOPBACK_EV_DELETE))
        return;
    switch (event) {
    case RSVP_LOOPBACK_EV_CREATE:
        return RSVP_ProcLoopbackCreate(loopback, local);
    case RSVP_LOOPBACK_EV_DELETE:
        return RSVP_ProcLoopbackDelete(loopback, local);
    case RSVP_LOOPBACK_EV_NOTIFY:
        return RSVP_ProcLoopbackNotify(loopback, local);
    case RSVP_LOOPBACK_EV_UNSUBSCRIBED:
        return RSVP_ProcLoopbackUnsubsribeAck(loopback, local);
    default:
        return;
    }
}

// Items

static void UpdateIfEntry(const RSVP_LOOPBACK_S *loopback, uint16_t addrFlags, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFM_ADDR_S addr{loopback->address, kHostPrefixLen, addrFlags};
    if (loopback->prefixLen == kHostPrefixLen && loopback->vrfIndex == 0)
        RSVP_ProcLoopbackIfEntry(loopback->ifIndex, &addr, local);
    else
        RSVP_DeleteLoopbackIfEntry(loopback->ifIndex, local);
}

void RSVP_ParseLoopbackAddr(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, item, local}))
        return;
    RSVP_NoteIfInfo(&loopback->infoMask, RSVP_IF_INFO_ADDR, local);
    const uint32_t count = RSVP_IfmAddrCount(item);
    RSVP_IFM_ADDR_S main{};
    for (uint32_t i = 0; i < count && (main.flags & RSVP_IFM_ADDR_MAIN) == 0; i++)
        main = RSVP_IfmAddr(item, i);
    if (count != 0 && (main.flags & RSVP_IFM_ADDR_MAIN) == 0)
        return;
    loopback->address = main.address;
    loopback->prefixLen = main.prefixLen;
    UpdateIfEntry(loopback, main.flags, local);
}

void RSVP_ProcLoopbackVrf(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, item, local}))
        return;
    const std::optional<uint32_t> vrfIndex = RSVP_IfmWord(item);
    if (!vrfIndex)
        return;
    RSVP_NoteIfInfo(&loopback->infoMask, RSVP_IF_INFO_VRF, local);
    loopback->vrfIndex = *vrfIndex;
    UpdateIfEntry(loopback, RSVP_IFM_ADDR_MAIN, local);
}

void RSVP_UpdateLoopbackByIfType(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, item, local}))
        return;
    switch (item->type) {
    case IFM_INFO_ADDRESSES:
        return RSVP_ParseLoopbackAddr(loopback, item, local);
    case IFM_INFO_VRF:
        return RSVP_ProcLoopbackVrf(loopback, item, local);
    case IFM_INFO_MTU:
        return RSVP_NoteIfInfo(&loopback->infoMask, RSVP_IF_INFO_MTU, local);
    case IFM_INFO_IPV4_STATE:
        return RSVP_NoteIfInfo(&loopback->infoMask, RSVP_IF_INFO_STATE, local);
    case IFM_INFO_PHY_STATE:
        return RSVP_NoteIfInfo(&loopback->infoMask, RSVP_IF_INFO_PHYSICAL, local);
    default:
        return RSVP_CountUnknownIfmItem(item, local);
    }
}

uint32_t RSVP_UpdateLoopback(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, item, local}))
        return RSVP_ERR;
    if (loopback->subscrState == RSVP_IF_SUB_UNSUBSCRIBING) {
        RSVP_CountUp(local->interface.itemCount.ignored);
        return RSVP_OK;
    }
    loopback->agingState = 0;
    loopback->ifmVer = local->interface.ifmVersion;
    RSVP_UpdateLoopbackByIfType(loopback, item, local);
    RSVP_LoopbackFsm(RSVP_LOOPBACK_EV_NOTIFY, loopback, local);
    RSVP_HA_RealBkpUpdateLoopback(loopback, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcLoopbackUpdate(RSVP_LOOPBACK_S *loopback, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, item, local}))
        return RSVP_ERR;
    if (!RSVP_AdmitIfmItem(&loopback->subscrState, &loopback->infoMask, local))
        return RSVP_OK;
    return RSVP_UpdateLoopback(loopback, item, local);
}

// Loopback addresses in an ERO

uint32_t RSVP_GetLoopbackEroInfo(const RSVP_ERO_INFO_S *ero, uint32_t *first, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kIgnoredBits = RSVP_SUBOBJ_LOOSE | 0x02;
    if (RSVP_AnyNull({ero, first, local}))
        return 0;
    uint32_t count = 0;
    for (const RSVP_ERO_ENTRY_S &hop : std::span(ero->entries, ero->count)) {
        if ((hop.type & ~kIgnoredBits) != RSVP_SUBOBJ_IPV4)
            return 0;
        if (!RSVP_IsLocalAddr(hop.address, local))
            break;
        RSVP_IFENTRY_S *ifEntry = nullptr;
        if (RSVP_GetIfEntryByAddr(hop.address, &ifEntry, local) != RSVP_OK || ifEntry->ucIfPhyType != RSVP_IF_LOOPBACK)
            continue;
        if (count++ == 0)
            *first = hop.address;
    }
    return count;
}

uint32_t RSVP_ProcEroLoopbackAddress(RSVP_PSB_S *psb, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    uint32_t address = 0;
    if (!ero || psb->LsrRole == RSVP_LSR_EGRESS || RSVP_GetLoopbackEroInfo(ero, &address, local) == 0)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Error:RSVP receive path ero msg with loopback address %u", address);
    RSVP_RecordLspLastError(RSVP_LASTERR_ERO_LOOPBACK, psb->InIfIndex, &psb->leafKey, nullptr, local);
    RSVP_RecordLspDownReason(psb, RSVP_LASTERR_ERO_LOOPBACK, address, local);
    RSVP_SendPathErrMsgByPsb(psb, RSVP_ERR_ROUTING, RSVP_ROUTING_NO_ROUTE, 0, local);
    return RSVP_ERR;
}
