#include "core/path/rsvp_cor_path_reeval.h"

#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "basic/model/rsvp_bas_tool.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/path/rsvp_cor_path_cspf.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/path/rsvp_cor_perr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_timer_slot.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_route.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1243, "rsvp_cor_path_reeval"};

#define TUNNEL_FMT "(TunnelID=%u, IngressAddr=0x%x, EgressAddr=0x%x, LspId=%u)"
#define TUNNEL_ARGS(key) (key).tunnelId, (key).sender, (key).destination, (key).lspId

bool RSVP_IsReEvalAsked(const RSVP_PSB_S *psb)
{
    return psb->sessionAttr && (psb->sessionAttr->flags & RSVP_ATTR_REEVALUATION) != 0;
}

// Transit

void RSVP_SavePsbReEvalEroInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    RSVP_Free(&psb->reEvalEro, local);
    if (!psb->ero || psb->ero->count == 0)
        return;
    psb->reEvalEro = RSVP_CopyEro(psb->ero, psb->ero->count, local);
    if (!psb->reEvalEro)
        RSVP_TRACE(RSVP_DBG_ERROR, "malloc for reevaluate eroinfo failed, use NULL to calc\r\n" RSVP_PSB_FMT,
                   RSVP_PSB_ARGS(psb));
}

uint32_t RSVP_CheckPreferPathForInterAreaReopt(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb,
                                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, psb, local}))
        return RSVP_ERR;
    uint32_t outIfAddr = psb->OutIfAddr; // the LSP stays on its route, whatever interface the answer names
    RSVP_ERO_INFO_S *computed = nullptr;
    RSVP_ROUTE_EXIT_S exit;
    uint32_t ret = RSVP_GetEroInfoFromCspfEro(answer, psb, &computed, &exit, local);
    psb->OutIfAddr = outIfAddr;
    bool isPreferable = ret == RSVP_OK && RSVP_CheckEroChange(psb->ero, computed, computed->count, local);
    RSVP_Free(&computed, local);
    if (isPreferable) {
        RSVP_RecordLspDownReason(psb, RSVP_LASTERR_RESERVED_63, 0, local);
        RSVP_SendPathErrMsgByPsb(psb, RSVP_ERR_NOTIFY, RSVP_NOTIFY_PREFERABLE_PATH, 0, local);
        return RSVP_OK;
    }
    RSVP_SendPathMsg(psb, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "send path to downstream when ero no changed! ");
    return ret;
}

// Ingress

static constexpr RSVP_TIMER_DEF_S kResetTimer{.slot = RSVP_TIMER_RE_EVAL_RESET,
                                              .ifRunning = RSVP_TIMER_REFRESH,
                                              .noMemory = "ReEvaluation Reset Timer malloc memory fail.",
                                              .refused = RSVP_CALLER_LOGS,
                                              .source = &kSource};

static RSVP_TIMER_MS_S DrawInterval()
{
    constexpr uint32_t kShortestMs = 30000;
    return {kShortestMs + RSVP_Random(kShortestMs)};
}

uint32_t RSVP_StartReEvalResetTimerForPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (psb->reEvalTimer != 0)
        RSVP_TRACE(RSVP_DBG_TIMER, "ReEvaluation Reset Timer timer exists, will restart.");
    const RSVP_TIMER_MS_S interval = DrawInterval();
    RSVP_TRACE(RSVP_DBG_ERROR, "Start ReEvaluation Reset timer(%u milli sec) for psb " TUNNEL_FMT ".", interval.ms,
               TUNNEL_ARGS(psb->leafKey));
    if (RSVP_StartTimer(&psb->reEvalTimer, kResetTimer, interval, psb->leafKey, local) != RSVP_OK)
        return RSVP_FAIL("Create ReEvaluation Reset timer for psb failed." TUNNEL_FMT ".", TUNNEL_ARGS(psb->leafKey));
    return RSVP_OK;
}

uint32_t RSVP_RefreshReEvalResetTimerForPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (psb->reEvalTimer == 0)
        return RSVP_ASSERT("no reset timer runs");
    const RSVP_TIMER_MS_S interval = DrawInterval();
    RSVP_TRACE(RSVP_DBG_TIMER, "refresh re-evaluate reset timer(%u milli sec) for psb " TUNNEL_FMT ".", interval.ms,
               TUNNEL_ARGS(psb->leafKey));
    return RSVP_StartTimer(&psb->reEvalTimer, kResetTimer, interval, psb->leafKey, local);
}

static void EndRequest(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    psb->sessionAttr->flags &= static_cast<uint8_t>(~RSVP_ATTR_REEVALUATION);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
}

uint32_t RSVP_IngressProcUpdateWithReEvalFlag(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->sessionAttr}))
        return RSVP_ERR;
    if (psb->reEvalTimer != 0) {
        RSVP_RefreshReEvalResetTimerForPsb(psb, local);
        return RSVP_OK;
    }
    if (RSVP_StartReEvalResetTimerForPsb(psb, local) == RSVP_OK)
        return RSVP_OK;
    EndRequest(psb, local); // nothing else would
    return RSVP_FAIL("RSVP start re-evaluate reset timer for psb" TUNNEL_FMT " failed.", TUNNEL_ARGS(psb->leafKey));
}

uint32_t RSVP_ProcReEvalResetTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP is processing ReEvaluation Flag Reset callback");
    const auto key = RSVP_TakeTimerParam<RSVP_S2L_LEAF_KEY_S>(param, local);
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&key, local);
    if (!psb)
        return RSVP_FAIL("Can't find the psb." TUNNEL_FMT ".", TUNNEL_ARGS(key));
    psb->reEvalTimer = 0;
    if (!RSVP_IsReEvalAsked(psb))
        return RSVP_OK;
    EndRequest(psb, local);
    RSVP_SendPathMsg(psb, local);
    RSVP_TRACE(RSVP_DBG_TIMER, "The psb reset the re-evaluate flag" TUNNEL_FMT " .", TUNNEL_ARGS(key));
    return RSVP_OK;
}
