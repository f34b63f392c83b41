// An LSP that could be protected better asks for automatic bypass tunnels in two rounds: path computation is asked
// whether there is a path for each better priority, and when all answers are in, the tunnel manager for a bypass along
// those that were found. rsvp_cor_frr_auto takes the tunnel manager's answers.
#include "core/bypass/rsvp_cor_frr_upgrade.h"

#include <algorithm>
#include <iterator>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_route.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/cspf/rsvp_bas_cspf.h"
#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"
#include "core/bypass/rsvp_cor_frr_algorithm_cspf.h"
#include "core/bypass/rsvp_cor_frr_auto.h"
#include "core/bypass/rsvp_cor_frr_check.h"
#include "core/bypass/rsvp_cor_frr_next_hop.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1132, "rsvp_cor_frr_upgrade"};

static constexpr uint8_t kBestPriority = RSVP_PROTECT_SRLG | RSVP_PROTECT_BANDWIDTH | RSVP_PROTECT_NODE;

#define SUB_LSP_FMT "[Sessionid=%u, LspId=%u, S2lDest=0x%x]"
#define SUB_LSP_ARGS(key) (key).tunnelId, (key).lspId, (key).subLsp.leafDest

static RSVP_BYPASS_INFO_S &SlotOf(RSVP_PSB_S *psb, uint8_t priority)
{
    return psb->tempBind->upgrade[RSVP_TransPriorToUpgradeIndex(priority)];
}

// Which priorities the LSP can use. Each of these returns the reason against one, or null.

static const char *AgainstSrlg(bool isAsked, const RSVP_LOCAL_DATA_S *local)
{
    if (!isAsked && local->bypass.srlgMode == RSVP_SRLG_STRICT)
        return "Strict SRLG protection enabled, can't use non-SRLG protection.";
    if (isAsked && local->bypass.srlgMode == RSVP_SRLG_NONE)
        return "Non-SRLG protection enabled, can't use SRLG protection.";
    return nullptr;
}

static const char *AgainstBandwidth(bool isAsked, const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *outIf,
                                    RSVP_LOCAL_DATA_S *local)
{
    const bool isDesired = RSVP_DesiresBandwidthProtection(psb);
    if (!isAsked && isDesired && !outIf->frrAttr)
        return "Bw protection desired, can't use auto non-bw protection.";
    if (isAsked && !(isDesired && RSVP_CheckBwProtectWhenBypAttEnable(psb, local)))
        return "Bw protection not desired, can't use auto bw protection.";
    return nullptr;
}

static const char *AgainstNodeProtection(const RSVP_PSB_S *psb, uint8_t mode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsP2mp(psb))
        return "p2mp can't use node protection.";
    if (mode == RSVP_AUTO_FRR_LINK)
        return "Auto link protection enabled, can't use node protection.";
    if (RSVP_IsPenultimateHop(psb))
        return "Penult node, can't use node protection.";
    const RSVP_CHECK_RESULT_S *hops = psb->tempBind ? psb->tempBind->checkResult : nullptr;
    if (hops && psb->resvRro && RSVP_IsNextHopFrrSwitch(hops, psb->resvRro, local))
        return "Next hop frr switched, can't use auto node protection.";
    return nullptr;
}

static bool IsRefused(const char *reason, RSVP_LOCAL_DATA_S *local)
{
    if (reason)
        RSVP_TRACE(RSVP_DBG_FRR, "%s", reason);
    return reason != nullptr;
}

// Only an LSP whose next hop is the egress may make do with link protection there.
static bool IsNodeProtectionDemanded(const RSVP_PSB_S *psb, uint8_t mode)
{
    return mode == RSVP_AUTO_FRR_NODE && !RSVP_IsPenultimateHop(psb);
}

uint32_t RSVP_IsValidFrrPriority(const RSVP_PSB_S *psb, uint8_t priority, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    const RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (priority > kBestPriority || !outIf) {
        RSVP_ASSERT("priority %u on interface %u", priority, psb->OutIfIndex);
        return 0;
    }
    if (IsRefused(AgainstSrlg((priority & RSVP_PROTECT_SRLG) != 0, local), local) ||
        IsRefused(AgainstBandwidth((priority & RSVP_PROTECT_BANDWIDTH) != 0, psb, outIf, local), local))
        return 0;
    const RSVP_PROT_IF_INFO_S *protIf = RSVP_ProtIfOfPsb(psb, local);
    if (!protIf)
        return 0;
    const uint8_t mode = RSVP_AutoFrrMode(protIf, local);
    if ((priority & RSVP_PROTECT_NODE) == 0)
        return !IsNodeProtectionDemanded(psb, mode);
    return !IsRefused(AgainstNodeProtection(psb, mode, local), local);
}

// The first round: is there a path?

static void AskForPath(RSVP_PSB_S *psb, uint8_t priority, uint8_t mode, RSVP_LOCAL_DATA_S *local)
{
    RSVP_BYPASS_INFO_S &slot = SlotOf(psb, priority);
    RSVP_ClearBypassInfo(&slot, local);
    slot.priority = priority;
    slot.state = RSVP_SLOT_IDLE;
    if (IsNodeProtectionDemanded(psb, mode))
        psb->tempBind->flags |= RSVP_BIND_AS_DESIRED;
    if (RSVP_FillExcludePathForAutoFrrUpgrade(psb->tempBind, &slot, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Failed to fill exclude path for auto frr.");
        return;
    }
    slot.state = RSVP_SLOT_WAITING;
    RSVP_TriggerCspfPreCalcForAutoFrrUpgrade(psb, priority, local);
    if (slot.state != RSVP_SLOT_WAITING) {
        RSVP_TRACE(RSVP_DBG_FRR, "Send query auto frr query msg to CSPF failed(ErrCode = %u).", RSVP_ERR);
        return;
    }
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_PATH_ASKED, priority, local);
    RSVP_TRACE(RSVP_DBG_FRR, "Success send query auto frr query msg to CSPF (Priority = %d).", priority);
}

// Two priorities share a slot. When both are valid the lower one takes it over, and only its answer counts.
static void TryPriority(RSVP_PSB_S *psb, uint8_t priority, uint8_t mode, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP proc current priority is %d", priority);
    RSVP_BYPASS_INFO_S &slot = SlotOf(psb, priority);
    const bool isValid = RSVP_IsValidFrrPriority(psb, priority, local) != 0;
    if (isValid && slot.bindingId == 0) {
        AskForPath(psb, priority, mode, local);
    } else if (isValid) {
        RSVP_TRACE(RSVP_DBG_FRR, "FRR priority upgrade bypass is exist (bindingId = %d)", slot.bindingId);
    } else if (slot.bindingId != 0 && slot.priority == priority) {
        RSVP_ClearBypassInfo(&slot, local);
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_PRIORITY_DROPPED, priority, local);
    }
}

uint32_t RSVP_ProcAutoFrrUpgrade(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    constexpr int32_t kUnprotected = -1;
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    const RSVP_FRR_INFO_S *frr = psb->frrInfo;
    const RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(psb->OutIfIndex, local);
    if (RSVP_AnyNull({psb->tempBind, frr, protIf}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:rsvp proc auto frr upgrade. Psb" SUB_LSP_FMT, SUB_LSP_ARGS(psb->leafKey));
    RSVP_LogProtectType(frr->protectType, local);
    const int32_t present = frr->bindingId != 0 && !RSVP_IsBindingVoid(frr) ? frr->protectType : kUnprotected;
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_UPGRADE_PASS, static_cast<uint32_t>(present), local);

    for (int32_t priority = kBestPriority; priority > present; priority -= RSVP_PROTECT_NODE)
        TryPriority(psb, static_cast<uint8_t>(priority), RSVP_AutoFrrMode(protIf, local), local);
    return RSVP_HasOpenRequest(psb->tempBind) ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_ProcAutoUpgradePreCalcResult(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, answer, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:rsvp proc auto frr PreCalcResult. Lsp" SUB_LSP_FMT, SUB_LSP_ARGS(*key));
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(key, local);
    if (!psb) {
        RSVP_TRACE(RSVP_DBG_FRR, "Failed to get psb from cspf PreCalcResult msg!");
        return RSVP_ERR;
    }
    if (!psb->tempBind) {
        RSVP_TRACE(RSVP_DBG_FRR, "Auto bypass info is not exists in psb.");
        return RSVP_OK;
    }

    const uint8_t priority = answer->protectType;
    RSVP_BYPASS_INFO_S &slot = SlotOf(psb, priority);
    const bool isAwaited = slot.priority == priority && slot.state == RSVP_SLOT_WAITING;
    if (isAwaited) {
        const bool isFound = answer->result == RSVP_CSPF_FOUND;
        slot.state = isFound ? RSVP_SLOT_FOUND : RSVP_SLOT_NO_PATH;
        RSVP_FRR_NOTE(isFound ? RSVP_FRR_EV_PATH_FOUND : RSVP_FRR_EV_NO_PATH, priority,
                      "Auto frr priority is %d, cspf calc result is %s", priority, isFound ? "success" : "failed");
    }
    uint32_t ret = RSVP_OK;
    if (RSVP_IsNeedNotifyTemCreateAutoMsg(psb->tempBind, local))
        ret = RSVP_SendTemCreateAutoUpgradeMsg(psb, local);
    if (isAwaited)
        RSVP_SettleAutoAttempt(psb, local);
    return ret;
}

// The second round: a bypass along it

static uint32_t AskForBypass(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S &slot, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_GetIndex(&slot.bindingId, RSVP_ID_TYPE_FRR_BIND, local) != RSVP_OK)
        return RSVP_ERR;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_TRACE(RSVP_DBG_FRR,
               "Alloc new binding id for auto frr. (Path Session: 0x%x:%d, LSP ID: 0x%x:%d, S2lDest: 0x%x, bindingId: "
               "%d, ProtectType: %d)",
               key.destination, key.tunnelId, key.sender, key.lspId, key.subLsp.leafDest, slot.bindingId,
               slot.priority);
    slot.protectType = slot.priority;
    uint32_t ret = RSVP_ReliableSendTemBindEvent(psb, slot.bindingId, local);
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_AUTO_ASKED, slot.priority, local);
    if (ret == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Request bypass bind to tem send failed.(Priority=%d)", slot.priority);
    RSVP_ClearBypassInfo(&slot, local);
    return RSVP_ERR;
}

uint32_t RSVP_SendTemCreateAutoUpgradeMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->tempBind}))
        return RSVP_ERR;
    auto &slots = psb->tempBind->upgrade;
    for (auto slot = std::rbegin(slots); slot != std::rend(slots); ++slot) {
        if (slot->state != RSVP_SLOT_FOUND || slot->bindingId != 0) {
            RSVP_TRACE(RSVP_DBG_FRR, "RSVP not send tem auto frr bind msg(Priority=%d,CspfResult=%d,BindingId=%d)",
                       slot->priority, slot->state, slot->bindingId);
            continue;
        }
        if ((slot->priority & RSVP_PROTECT_SRLG) != 0) // the same kind without SRLG protection is not needed then
            SlotOf(psb, slot->priority & RSVP_PROTECT_NODE).state = RSVP_SLOT_IDLE;
        if (AskForBypass(psb, *slot, local) != RSVP_OK)
            return RSVP_ERR;
    }
    return RSVP_OK;
}

// Giving up

template <class IsUnwanted>
static void ClearSlots(RSVP_PSB_S *psb, RSVP_FRR_EVENT event, IsUnwanted isUnwanted, RSVP_LOCAL_DATA_S *local)
{
    if (!psb->tempBind || RSVP_AnyNull({psb->frrInfo}))
        return;
    for (RSVP_BYPASS_INFO_S &slot : psb->tempBind->upgrade) {
        if (slot.bindingId == 0) {
            slot.state = RSVP_SLOT_CLEARED;
        } else if (isUnwanted(slot)) {
            RSVP_AddFrrTraceInfo(psb, event, slot.bypassKey.tunnelId, local);
            RSVP_ClearBypassInfo(&slot, local);
        }
    }
}

void RSVP_ClearLowPriReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !RSVP_IsBound(psb))
        return;
    auto isNoBetter = [&](const RSVP_BYPASS_INFO_S &slot) {
        if (RSVP_CompareBypassAttrWithBinded(slot.protectType, psb, local) == 1)
            return false;
        RSVP_TRACE(RSVP_DBG_FRR, "New bypass is better than refered[%d], clear refered one.",
                   RSVP_TransPriorToUpgradeIndex(slot.priority));
        return true;
    };
    ClearSlots(psb, RSVP_FRR_EV_SLOT_NO_BETTER, isNoBetter, local);
}

void RSVP_ClearInvalidPriReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !RSVP_IsBound(psb))
        return;
    auto isInvalid = [&](const RSVP_BYPASS_INFO_S &slot) {
        if (RSVP_IsValidFrrPriority(psb, slot.priority, local))
            return false;
        RSVP_TRACE(RSVP_DBG_FRR, "Clear invalid refered bypass(%d).", slot.priority);
        return true;
    };
    ClearSlots(psb, RSVP_FRR_EV_SLOT_INVALID, isInvalid, local);
}

void RSVP_ClearAllReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    auto isAny = [](const RSVP_BYPASS_INFO_S &) { return true; };
    if (!RSVP_AnyNull({psb, local}))
        ClearSlots(psb, RSVP_FRR_EV_SLOT_CLEARED, isAny, local);
}
