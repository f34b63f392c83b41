#include "core/interface/rsvp_cor_if_enable.h"

#include <algorithm>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/peers/rsvp_bas_cm_restore.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/detour/rsvp_cor_detour.h"
#include "core/interface/rsvp_cor_if.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1078, "rsvp_cor_if_enable"};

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
    ifEntry->rsvpCfgVer = local->peers.CfgSmoothVer;
    if (ifEntry->rsvpEnable == 1)
        return ret;
    ifEntry->rsvpEnable = 1;
    uint32_t ownerPid = RSVP_HA_CMFGetRsvpPidByIf(ifIndex, local);
    if (ownerPid != RSVP_NO_PID)
        ifEntry->ownerPid = ownerPid;
    if (!RSVP_IsMaster(local))
        return ret;
    RSVP_BindIfToSocket(ifEntry, local);
    RSVP_CreateSocketInIfEntry(ifEntry, local);
    RSVP_IfFsm(RSVP_IF_EV_ENABLE, ifEntry, local);
    RSVP_CreateAllDeoutrLspJob(local);
    return ret;
}

// On the standby the work is only marked: the master tells when it is done.
static void MarkOwedOnStandby(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kCounted =
        RSVP_IF_TASK_DOWN | RSVP_IF_TASK_DISABLE | RSVP_IF_TASK_GMPLS_CHANGE | RSVP_IF_TASK_GMPLS_DOWN;
    if ((ifEntry->IfFlag & kCounted) == 0)
        RSVP_CountUp(local->peers.HaIfBatchTaskCnt);
}

static void MarkDisable(RSVP_IFENTRY_S *ifEntry)
{
    ifEntry->IfFlag &= ~uint32_t{RSVP_IF_TASK_DOWN | RSVP_IF_TASK_MTU}; // the disable does their work too
    ifEntry->IfFlag |= RSVP_IF_TASK_DISABLE;
}

static void DeleteOrdinaryJob(const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_JOB_CB_S key{.ifIndex = ifEntry->IfIndex};
    RSVP_DelJobByKey(&key, RSVP_JOBTREE_IF, local);
}

uint32_t RSVP_StartIfDisableJob(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    if ((ifEntry->IfFlag & RSVP_IF_TASK_DISABLE) != 0)
        return RSVP_OK;
    DeleteOrdinaryJob(ifEntry, local);
    MarkDisable(ifEntry);
    return RSVP_CreateIfStateJob(ifEntry, RSVP_JOB_DISABLE_TE_LINK, local);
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
    if (ifEntry->isGmplsTeLink != 1)
        ifEntry->rsvpEnable = 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp disable, IfIndex = 0x%x", ifIndex);
    ifEntry->helloEnable = 0;
    RSVP_UndoConfigKeychainOnIf(ifIndex, local);

    if (!RSVP_IsMaster(local)) {
        ifEntry->sockBindState = RSVP_BINDSOCK_UNBOUND;
        MarkOwedOnStandby(ifEntry, local);
        MarkDisable(ifEntry);
        return RSVP_OK;
    }
    uint32_t ret = RSVP_StartIfDisableJob(ifEntry, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("can not create undo job for if-index: %u(ErrCode = %u).", ifIndex, ret);
    RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
    return RSVP_OK;
}

// TE link

// LSPs learn of another MTU by a job, unless the interface is about to lose them anyway.
static uint32_t TellMtuChange(RSVP_IFENTRY_S *ifEntry, uint32_t oldMtu, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLosesLsps = RSVP_IF_TASK_DOWN | RSVP_IF_TASK_DISABLE;
    if ((ifEntry->IfFlag & kLosesLsps) != 0 || RSVP_EffectiveMtu(ifEntry, local) == oldMtu)
        return RSVP_OK;
    DeleteOrdinaryJob(ifEntry, local);
    if (RSVP_CreateMtuChangeJob(ifEntry, oldMtu, local) != RSVP_OK)
        return RSVP_ERR;
    if ((ifEntry->IfFlag & kLosesLsps) == 0)
        ifEntry->IfFlag |= RSVP_IF_TASK_MTU;
    return RSVP_OK;
}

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
    const uint32_t oldMtu = RSVP_EffectiveMtu(ifEntry, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Old interface MTU is %u", oldMtu);
    ifEntry->MplsMtu = mplsMtu;
    ifEntry->mplsTeEnable = mplsTeEnable;
    ifEntry->teLinkEnable = 1;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set MPLS MTU to %u, Ifindex is %u", mplsMtu, ifIndex);
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    RSVP_IfFsm(RSVP_IF_EV_ENABLE, ifEntry, local);
    return TellMtuChange(ifEntry, oldMtu, local);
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
    ifEntry->teLinkEnable = 0;
    if (!RSVP_IsMaster(local)) {
        MarkOwedOnStandby(ifEntry, local);
        MarkDisable(ifEntry);
        return RSVP_OK;
    }
    uint32_t ret = RSVP_StartIfDisableJob(ifEntry, local);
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
    ifEntry->uiBfdSupport = support == 1;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set if bfd support with DB, support = %u.", ifEntry->uiBfdSupport);
    return RSVP_OK;
}
