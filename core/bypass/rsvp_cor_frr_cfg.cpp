// Settings of facility backup. Each change is stored and starts the job that brings the bindings in line with it. The
// instance's mode of automatic bypasses has a protected-interface record of its own, under RSVP_NO_IF, by which it
// takes its turn in the queues of those jobs.
#include "core/bypass/rsvp_cor_frr_cfg.h"

#include <algorithm>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "core/bypass/rsvp_cor_frr_job.h"
#include "core/bypass/rsvp_cor_frr_sweep.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_frr.h"

static constexpr RSVP_SOURCE_S kSource{1056, "rsvp_cor_frr_cfg"};

static void StoreMode(RSVP_PROT_IF_INFO_S *protIf, uint8_t mode, RSVP_LOCAL_DATA_S *local)
{
    protIf->autoType = mode;
    if (protIf->ifIndex == RSVP_NO_IF)
        local->bypass.GlobalAutoType = mode;
}

uint32_t RSVP_ProcAutoFrrEnable(uint32_t ifIndex, uint32_t kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const auto mode = static_cast<uint8_t>(kind);
    RSVP_TRACE(RSVP_DBG_FRR, "\nauto frr enable Ifindex=%d autoType=%d\n", ifIndex, mode);
    RSVP_PROT_IF_INFO_S *protIf = nullptr;
    if (RSVP_CreateProtIfInfo(ifIndex, &protIf, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Create Prot-if(ifindex = 0x%x) failed.", ifIndex);
        return RSVP_ERR;
    }
    if (mode != RSVP_AUTO_FRR_GLOBAL || local->bypass.GlobalAutoType != RSVP_AUTO_FRR_OFF)
        RSVP_StartBypassChgJob(protIf, local);
    else if (uint32_t ret = RSVP_CreateDelAutoFrrJob(ifIndex, local))
        return ret;
    StoreMode(protIf, mode, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcAutoFrrDisable(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "\ndisable auto frr, Ifindex=%d\n", ifIndex);
    RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(ifIndex, local);
    if (!protIf) {
        RSVP_TRACE(RSVP_DBG_FRR, "Del Auto If(ifindex = 0x%x) is not exist.", ifIndex);
        return RSVP_OK;
    }
    uint32_t ret = RSVP_CreateDelAutoFrrJob(ifIndex, local);
    if (ret == RSVP_OK)
        StoreMode(protIf, RSVP_AUTO_FRR_OFF, local);
    return ret;
}

uint32_t RSVP_CfgGlobalAutoFrr(uint32_t mode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (mode == RSVP_AUTO_FRR_OFF) {
        RSVP_TRACE(RSVP_DBG_FRR, "Disable global autofrr.");
        return RSVP_ProcAutoFrrDisable(RSVP_NO_IF, local);
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Enable global autofrr.");
    return RSVP_ProcAutoFrrEnable(RSVP_NO_IF, mode, local);
}

uint32_t RSVP_CfgP2mpAutoFrr(uint32_t isOn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const uint8_t value = isOn == 1;
    if (value == local->bypass.p2mpAutoFrr)
        return RSVP_OK;
    local->bypass.p2mpAutoFrr = value;
    return value != 0 ? RSVP_CreateBypassUpgradeJob(nullptr, local) : RSVP_CreateDelP2mpAutoFrrJob(local);
}

uint32_t RSVP_ProcFrrTimerWeight(uint32_t weight, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->bypass.frrTimerWeight = std::max(weight, 1U);
    if (RSVP_IsSlave(local))
        RSVP_TRACE(RSVP_DBG_TIMER, "Slave no need start frr upgrade timer.");
    return RSVP_OK;
}

uint32_t RSVP_ProcUpgradeBypass(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP upgrade bypass.\n");
    uint32_t ret = RSVP_CreateBypassUpgradeJob(nullptr, local);
    if (ret != RSVP_EXISTS)
        return ret;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP upgrade bypass job exist.\n");
    return RSVP_OK;
}
