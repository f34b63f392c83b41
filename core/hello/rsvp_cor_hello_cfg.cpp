// Hello is switched per interface, graceful restart for the router. The standby only stores the settings: it learns
// what they do to the peers from the master's backup.
#include "core/hello/rsvp_cor_hello_cfg.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "core/backup/rsvp_cor_ha_rbackup_nbr.h"
#include "core/capture/rsvp_cor_trksrc_ability.h"
#include "core/hello/rsvp_cor_gr_fsm.h"
#include "core/hello/rsvp_cor_gr_job.h"
#include "core/hello/rsvp_cor_hello.h"
#include "include/rsvp_log.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1076, "rsvp_cor_hello_cfg"};

// Hello

uint32_t RSVP_CfgGlobalHello(uint32_t isEnabled, uint32_t lostCount, uint32_t interval, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_HELLO, "cfg global hello, hello enable = %d", isEnabled);
    local->hello.isHelloEnabled = isEnabled != 0;
    local->hello.helloLostCount = lostCount;
    local->hello.helloInterval = RSVP_SecToMs(static_cast<uint8_t>(interval));
    return RSVP_OK;
}

void RSVP_ProcIfHelloEnable(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return;
    ifEntry->helloEnable = 1;
    if (!RSVP_IsMaster(local))
        return;
    RSVP_StartTrkSrcAbilityRefreshTimer(ifEntry, local);
    for (RSVP_NBR_S &nbr : local->model.nbrTree) {
        if (nbr.ifIndex != ifEntry->IfIndex || nbr.hello.helloTimer != 0)
            continue;
        RSVP_SetHelloState(&nbr.key.localAddr, &nbr.key.nbrAddr, &nbr.hello, RSVP_HELLO_CONNECTING, local);
        RSVP_HA_RealBkpUpdateNbr(&nbr, local);
    }
}

void RSVP_ProcIfHelloDisable(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return;
    ifEntry->helloEnable = 0;
    if (!RSVP_IsMaster(local))
        return;
    RSVP_DelAlarmForIfHelloDisable(ifEntry, local);
    RSVP_ProcTrkSrcAbilityChangeForIf(ifEntry, local);
    if (!RSVP_IsGrSupported(local))
        return;
    for (const RSVP_NBR_S &nbr : local->model.nbrTree)
        if (nbr.ifIndex == ifEntry->IfIndex)
            RSVP_RunGrHelperFsm(nbr.key, RSVP_GR_IN_HELLO_DISABLED, local);
}

uint32_t RSVP_ProcCfgIfHello(uint32_t ifIndex, uint32_t isEnabled, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_HELLO,
                   "[RSVP_HELLO]: Failed to update hello config for the interface(ifIndex = %u) not existed.", ifIndex);
        return RSVP_ERR;
    }
    ifEntry->helloCfg = isEnabled == 1 ? 1 : 0;
    if (ifEntry->ownerPid != local->RsvpPid)
        return RSVP_OK;
    if (isEnabled == 1) {
        RSVP_TRACE(RSVP_DBG_HELLO, "Enable hello, IFIndex=0x%x\r\n", ifIndex);
        if (ifEntry->helloEnable == 0)
            RSVP_ProcIfHelloEnable(ifEntry, local);
    } else if (isEnabled == 0) {
        RSVP_TRACE(RSVP_DBG_HELLO, "Disable hello, IFIndex=0x%x\r\n", ifIndex);
        if (ifEntry->helloEnable != 0)
            RSVP_ProcIfHelloDisable(ifEntry, local);
    }
    return RSVP_OK;
}

// Graceful restart

static bool IsLeftToMaster(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsSlave(local))
        RSVP_TRACE(RSVP_DBG_GR, "No advance process for this is slave.");
    return RSVP_IsSlave(local);
}

uint32_t RSVP_ProcGrSupportEnable(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_GR, "GR support is enabled.");
    local->hello.GrSupport = RSVP_GR_SUPPORTED;
    if (IsLeftToMaster(local))
        return RSVP_OK;
    for (RSVP_NODEID_NBR_S &nbr : local->hello.nodeIdNbrTree) {
        if (nbr.hello.state != RSVP_HELLO_IDLE)
            continue;
        RSVP_SetHelloState(&local->LsrId, &nbr.nodeId, &nbr.hello, RSVP_HELLO_CONNECTING, local);
        RSVP_HA_RealBkpUpdateNodeIdNbr(&nbr, local);
    }
    for (RSVP_NBR_S &nbr : local->model.nbrTree)
        if (nbr.key.nbrAddr != 0)
            nbr.isNodeIdQueryWanted = 1;
    return RSVP_OK;
}

uint32_t RSVP_ProcGrSupportDisable(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_GR, "GR support is Disabled.");
    local->hello.GrSupport = 0;
    if (IsLeftToMaster(local))
        return RSVP_OK;
    for (const RSVP_NODEID_NBR_S &nbr : local->hello.nodeIdNbrTree)
        RSVP_RunGrHelperFsm({local->LsrId, nbr.nodeId}, RSVP_GR_IN_NO_GR, local);
    RSVP_CreateGrDisableJob(local);
    return RSVP_OK;
}

uint32_t RSVP_CfgGlobalGr(uint32_t isEnabled, uint32_t recoveryTime, uint32_t restartTime, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->hello.grRecoveryTime = RSVP_SecToMsOrZero(recoveryTime);
    local->hello.grRestartTime = RSVP_SecToMsOrZero(restartTime);
    if (isEnabled == 1 && !RSVP_IsGrSupported(local))
        return RSVP_ProcGrSupportEnable(local);
    if (isEnabled == 0 && RSVP_IsGrSupported(local))
        return RSVP_ProcGrSupportDisable(local);
    return RSVP_OK;
}
