// Enabling makes the entry, binds it, opens its sockets and subscribes to it. Disabling leaves most of that to a job
// (rsvp_cor_if_job).
#include "core/interface/rsvp_cor_if_enable.h"

#include <algorithm>
#include <utility>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/peers/rsvp_bas_cm_restore.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/detour/rsvp_cor_detour_job.h"
#include "core/hello/rsvp_cor_hello_cfg.h"
#include "core/interface/rsvp_cor_if.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

// Switches RSVP and the TE link of an interface on and off, and moves an interface from one owning
// process to another. Each function first changes the entry, which holds all the state, and then
// drives sockets, state machine or jobs from it. Socket work is left to the master; a standby only
// keeps the fields up to date. A change of owner on an enabled interface may have to wait for the
// disable job, and RSVP_FinishIfMove then completes it.
static constexpr RSVP_SOURCE_S kSource{1078, "rsvp_cor_if_enable"};

// An MPLS MTU of 0 means none is set. With IfMtu 1500 and MplsMtu 1600 the result is 1600 if
// MtuIndependent is set and 1500 otherwise, so by default the MPLS MTU can only lower the value.
uint32_t RSVP_EffectiveMtu(const RSVP_IFENTRY_S *ifEntry, const RSVP_LOCAL_DATA_S *local)
{
    if (ifEntry->MplsMtu == 0)
        return ifEntry->IfMtu;
    return local->interface.MtuIndependent != 0 ? ifEntry->MplsMtu : std::min(ifEntry->IfMtu, ifEntry->MplsMtu);
}

// RSVP

uint32_t RSVP_EnableRsvpProtocol(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = nullptr;
    uint32_t ret = RSVP_CreateIfEntry(ifIndex, &ifEntry, local);
    if (ret != RSVP_OK && ret != RSVP_EXISTS)
        return RSVP_FAIL("Failed to create IfEntry when enable rsvp on interface(IfIndex = 0x%x).", ifIndex);
    // Stamped before the early return, so that an interface which is enabled already still counts
    // as configured in the current round.
    ifEntry->rsvpCfgVer = local->peers.CfgSmoothVer;
    if (ifEntry->rsvpEnable == 1)
        return ret;
    ifEntry->rsvpEnable = 1;
    uint32_t ownerPid = RSVP_HA_CMFGetRsvpPidByIf(ifIndex, local);
    if (ownerPid != RSVP_NO_PID && ifEntry->nextOwnerPid == 0) // otherwise the former one still has to let go
        ifEntry->ownerPid = ownerPid;
    // A standby stops here, with the entry marked as enabled but no sockets opened.
    if (!RSVP_IsMaster(local))
        return ret;
    RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local); // it may still be bound, which the standby has forgotten
    RSVP_BindIfToSocket(ifEntry, local);
    RSVP_CreateSocketInIfEntry(ifEntry, local);
    RSVP_IfFsm(RSVP_IF_EV_ENABLE, ifEntry, local);
    RSVP_CreateAllDeoutrLspJob(local);
    return ret;
}

// Brings up the interface after ownerPid has changed. The new owner is not compared with this
// process here, so the functions called see the entry as it is.
static void OpenAsOwner(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsMaster(local)) {
        RSVP_BindIfToSocket(ifEntry, local);
        RSVP_CreateSocketInIfEntry(ifEntry, local);
    }
    if (ifEntry->rsvpEnable != 0)
        RSVP_IfFsm(RSVP_IF_EV_ENABLE, ifEntry, local);
    // Applies the stored Hello setting again, because ChangeOwner clears helloEnable when the
    // interface leaves this process.
    RSVP_ProcCfgIfHello(ifEntry->IfIndex, ifEntry->helloCfg, local);
}

static void ChangeOwner(RSVP_IFENTRY_S *ifEntry, uint32_t ownerPid, RSVP_LOCAL_DATA_S *local)
{
    // Worked out before ownerPid is overwritten. With RsvpPid 5, a change from 5 to 7 gives true;
    // 7 to 5 and 5 to 5 give false and close nothing.
    const bool wasOwn = ifEntry->ownerPid == local->RsvpPid && ownerPid != local->RsvpPid;
    ifEntry->ownerPid = ownerPid;
    if (wasOwn) {
        ifEntry->helloEnable = 0;
        if (RSVP_IsMaster(local)) {
            // The sockets are closed before the interface is unbound. A standby has only the
            // recorded state to reset.
            RSVP_CloseSocketsInIfEntry(ifEntry, local);
            RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_UNBIND, local);
        } else {
            ifEntry->sockBindState = RSVP_BINDSOCK_UNBOUND;
        }
    }
    OpenAsOwner(ifEntry, local);
}

void RSVP_SetIfOwner(RSVP_IFENTRY_S *ifEntry, uint32_t ownerPid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return;
    // A first owner, or the same one again, is no move and takes effect at once.
    const bool isMoved = ifEntry->ownerPid != RSVP_NO_PID && ifEntry->ownerPid != ownerPid;
    // A newer decision replaces a move that is still waiting; 0 means that none is.
    ifEntry->nextOwnerPid = 0;
    if (isMoved && ifEntry->rsvpEnable != 0) {
        RSVP_OweIfDisable(ifEntry, local);
        // A standby may hear that it has ended before it hears this.
        if ((ifEntry->IfFlag & RSVP_IF_TASK_DISABLE) != 0) {
            // For a move from 5 to 7 the entry keeps owner 5 while the disable task is pending and
            // notes 7 here. Without a pending task the change is made right away.
            ifEntry->nextOwnerPid = ownerPid;
            return;
        }
    }
    ChangeOwner(ifEntry, ownerPid, local);
}

void RSVP_FinishIfMove(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    // The exchange clears the pending owner before ChangeOwner runs, so a second call finds
    // nothing to do.
    if (!RSVP_AnyNull({ifEntry, local}) && ifEntry->nextOwnerPid != 0)
        ChangeOwner(ifEntry, std::exchange(ifEntry->nextOwnerPid, 0), local);
}

uint32_t RSVP_DisableRsvp(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        return RSVP_ERR;
    if (ifEntry->rsvpEnable == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp is already disabled on IfEntry(IfIndex = 0x%x).", ifIndex);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Undo rsvp in if or mpls, recovery alarm");
    RSVP_DelAlarmForIfHelloDisable(ifEntry, local);
    RSVP_DelAuthAlarmForDelCfg(ifEntry, local);
    // On a GMPLS TE link rsvpEnable stays 1, so disabling again does not take the early return
    // above but goes through all the steps once more.
    if (ifEntry->isGmplsTeLink != 1)
        ifEntry->rsvpEnable = 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp disable, IfIndex = 0x%x", ifIndex);
    ifEntry->helloEnable = 0;
    RSVP_UndoConfigKeychainOnIf(ifIndex, local);

    if (uint32_t ret = RSVP_OweIfDisable(ifEntry, local))
        return RSVP_FAIL("can not create undo job for if-index: %u(ErrCode = %u).", ifIndex, ret);
    // The backup gets the entry with its flags already changed. A standby has no socket to unbind
    // and just resets the state.
    if (RSVP_IsMaster(local))
        RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
    else
        ifEntry->sockBindState = RSVP_BINDSOCK_UNBOUND;
    return RSVP_OK;
}

// TE link

uint32_t RSVP_EnableTeLink(uint32_t ifIndex, uint32_t mplsMtu, uint8_t mplsTeEnable, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP Enable TELINK, [ifIndex=%u].", ifIndex);
    RSVP_IFENTRY_S *ifEntry = nullptr;
    uint32_t ret = RSVP_CreateIfEntry(ifIndex, &ifEntry, local);
    if (ret != RSVP_OK && ret != RSVP_EXISTS)
        return RSVP_ERR;
    ifEntry->teLinkCfgVer = local->peers.CfgSmoothVer;
    // Must be read before MplsMtu changes. With IfMtu 1500 and MplsMtu going from 0 to 1400, the
    // old value passed on below is 1500, against a new one of 1400.
    const uint32_t oldMtu = RSVP_EffectiveMtu(ifEntry, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Old interface MTU is %u", oldMtu);
    ifEntry->MplsMtu = mplsMtu;
    ifEntry->mplsTeEnable = mplsTeEnable;
    // Set even when mplsTeEnable is 0: the link exists, with TE on it switched off.
    ifEntry->teLinkEnable = 1;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set MPLS MTU to %u, Ifindex is %u", mplsMtu, ifIndex);
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    RSVP_IfFsm(RSVP_IF_EV_ENABLE, ifEntry, local);
    return RSVP_OweIfMtuChange(ifEntry, oldMtu, local);
}

uint32_t RSVP_DisableTeLink(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP Disable TELINK, [ifIndex:%u].", ifIndex);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        return RSVP_ERR;
    if (ifEntry->teLinkEnable == 0)
        return RSVP_OK;
    // Only this flag is cleared; MplsMtu and mplsTeEnable keep their values.
    ifEntry->teLinkEnable = 0;
    uint32_t ret = RSVP_OweIfDisable(ifEntry, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_ASSERT("no job to disable interface %u: %u", ifIndex, ret);
}

uint32_t RSVP_SetIfBfdSupport(uint32_t ifIndex, uint32_t support, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "Failed to update if bfd support config for the interface(ifIndex = %u) not existed.", ifIndex);
        return RSVP_ERR;
    }
    // Any value other than 1 is stored as 0. The entry must exist, which is why the configuration
    // enables RSVP first.
    ifEntry->uiBfdSupport = support == 1;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set if bfd support with DB, support = %u.", ifEntry->uiBfdSupport);
    return RSVP_OK;
}
