// The timers of detours. Each interval has a random part, so that the LSPs of one failure do not all come back at once.
#include "core/detour/rsvp_cor_detour_timer.h"

#include <algorithm>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_tool.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour.h"
#include "core/detour/rsvp_cor_detour_loss.h"
#include "core/detour/rsvp_cor_detour_tear.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_path_update.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_timer_slot.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "scheduler/rsvp_bas_timer_start.h"

// Limits how long the set-up of a detour may take, spaces the attempts that follow, and removes a
// downstream node that has been replaced. The ids of the report and retry timers lie in the main
// cross-connect, where zero means not running. A handler therefore clears its id before it acts,
// or the next start would take the timer for a running one. Both handlers receive the PSB itself
// as a raw pointer, so these timers have to be stopped before it goes; the handler for a replaced
// node gets keys and looks its objects up again.
static constexpr RSVP_SOURCE_S kSource{1184, "rsvp_cor_detour_timer"};

#define RETRY_REFUSED RSVP_PLR_TIMER_FMT " fail to create PLR Retran timer\r\n"

// The order of the tests matters: 'mainXc' is read only once the PSB is known to be in a session.
static bool HasMainXc(const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local)
{
    return !RSVP_AnyNull({local}) && RSVP_IsInSession(psb) && !RSVP_AnyNull({psb->mainXc});
}

// The set-up

static constexpr RSVP_TIMER_DEF_S kReportTimer{.slot = RSVP_TIMER_PLR_REPORT, .ms = 60000, .refused = RSVP_CALLER_LOGS};

void RSVP_StartDetourPLRReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kPsbsPerStep = 5000;
    if (!HasMainXc(psb, local))
        return;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP start PLR report timer.");
    TimerId *timer = &psb->mainXc->plrReportTimer;
    if (*timer != 0) {
        RSVP_ASSERT("the PLR report timer runs already");
        return;
    }
    // The wait grows by one base interval for each full 5000 PSBs, since a loaded node needs
    // longer to set its detours up. With 12000 PSBs 'steps' is 12000 / 5000 + 1 = 3, which gives
    // 180000 ms plus a random part of up to 30000 ms.
    uint32_t steps = (local->model.PsbCount + local->model.p2mpPsbCount) / kPsbsPerStep + 1;
    uint32_t ms = steps * kReportTimer.ms + RSVP_Random(kReportTimer.ms / 2);
    if (RSVP_StartRecordTimer(timer, kReportTimer, {ms}, psb, local) == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_TIMER, RSVP_PLR_TIMER_FMT " create PLR Report timer.", RSVP_PLR_TIMER_ARGS(psb->leafKey));
    else
        RSVP_TRACE(RSVP_DBG_ERROR, RETRY_REFUSED, RSVP_PLR_TIMER_ARGS(psb->leafKey));
}

// Unlike the start, this does not ask for a session, so it also works for a PSB that has left its
// own. RSVP_DeleteMainXc relies on it before it frees the record that holds the id.
uint32_t RSVP_StopPLRReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    return RSVP_StopRecordTimer(&psb->mainXc->plrReportTimer, local);
}

uint32_t RSVP_ProcPLRReportTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    auto *psb = static_cast<RSVP_PSB_S *>(param);
    if (!HasMainXc(psb, local))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "PLR report detour setting up lsp timeout for %dms!" RSVP_PLR_EXPIRY_FMT,
               kReportTimer.ms, RSVP_PLR_EXPIRY_ARGS(psb->leafKey));
    RSVP_RecordLspLastError(RSVP_LASTERR_DETOUR_LSP_TIME_OUT, psb->InIfIndex, &psb->leafKey,
                            "PLR report detour setting up lsp timeout", local);
    // Cleared before the state machine runs, because a start from there would otherwise hit the
    // assertion in RSVP_StartDetourPLRReportTimer.
    psb->mainXc->plrReportTimer = 0;
    RSVP_DetourFsm(psb, RSVP_DETOUR_IN_TIMEOUT, local);
    return RSVP_OK;
}

// The next attempt

static constexpr RSVP_TIMER_DEF_S kRetryTimer{.slot = RSVP_TIMER_DETOUR_RETRY, .refused = RSVP_CALLER_LOGS};
// Both the ceiling of the back-off and the fixed base of the wait after a failed set-up.
static constexpr uint32_t kLongestRetryMs = 32000;

// For 'baseMs' to twice that. RSVP_EXISTS when it runs.
static uint32_t StartRetry(RSVP_PSB_S *psb, uint32_t baseMs, RSVP_LOCAL_DATA_S *local)
{
    TimerId *timer = &psb->mainXc->retryTimer;
    // The retry and the re-setup share this id, so whichever starts first wins and the other
    // leaves its wait unchanged.
    if (*timer == 0)
        return RSVP_StartRecordTimer(timer, kRetryTimer, {baseMs + RSVP_Random(baseMs)}, psb, local);
    RSVP_TRACE(RSVP_DBG_TIMER, RSVP_PLR_TIMER_FMT " PLR Retran timer is already started.",
               RSVP_PLR_TIMER_ARGS(psb->leafKey));
    return RSVP_EXISTS;
}

void RSVP_StartDetourRetryTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!HasMainXc(psb, local))
        return;
    const uint32_t baseMs = psb->mainXc->ReCalcInterval;
    if (uint32_t ret = StartRetry(psb, baseMs, local); ret == RSVP_OK) {
        // Doubles only after a successful start; a refused or already running timer leaves the
        // interval as it was. From 500 ms the bases run 500, 1000, 2000 and so on up to 32000,
        // where they stay, and the random part stretches the first wait to between 500 and 1000
        // ms.
        psb->mainXc->ReCalcInterval = std::min(2 * baseMs, kLongestRetryMs);
        RSVP_TRACE(RSVP_DBG_TIMER, RSVP_PLR_TIMER_FMT " create PLR Retran timer, Timeinterval:%d ms.",
                   RSVP_PLR_TIMER_ARGS(psb->leafKey), baseMs);
    } else if (ret != RSVP_EXISTS) {
        RSVP_TRACE(RSVP_DBG_ERROR, RETRY_REFUSED, RSVP_PLR_TIMER_ARGS(psb->leafKey));
    }
}

// Waits from the longest base at once and does not touch 'ReCalcInterval', so a later
// RSVP_StartDetourRetryTimer carries on from where the back-off stood.
void RSVP_StartDetourReSetupTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!HasMainXc(psb, local))
        return;
    if (uint32_t ret = StartRetry(psb, kLongestRetryMs, local); ret == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_TIMER, RSVP_PLR_TIMER_FMT " create PLR Resetup timer.", RSVP_PLR_TIMER_ARGS(psb->leafKey));
    else if (ret != RSVP_EXISTS)
        RSVP_TRACE(RSVP_DBG_ERROR, RSVP_PLR_TIMER_FMT " fail to create PLR Resetup timer\r\n",
                   RSVP_PLR_TIMER_ARGS(psb->leafKey));
}

uint32_t RSVP_StopDetourRetryTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    // Reset even if no timer runs, so that the next failure starts from the short wait again.
    psb->mainXc->ReCalcInterval = RSVP_DETOUR_FIRST_RETRY_MS;
    return RSVP_StopRecordTimer(&psb->mainXc->retryTimer, local);
}

uint32_t RSVP_ProcDetourRetryTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    auto *psb = static_cast<RSVP_PSB_S *>(param);
    if (!HasMainXc(psb, local))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "PLR retry detour set up detour lsp timeout" RSVP_PLR_EXPIRY_FMT,
               RSVP_PLR_EXPIRY_ARGS(psb->leafKey));
    // The id goes first because the new attempt may need this timer again. 'ReCalcInterval' is
    // kept, which is what makes repeated failures back off.
    psb->mainXc->retryTimer = 0;
    if (RSVP_ReviewBackupMethod(psb, local))
        RSVP_ProFrrDetour(psb, local); // the switch and the SRLG mode hold for this attempt as for the first
    return RSVP_OK;
}

// A replaced node

static uint32_t ReportGone(const char *what, const RSVP_TOBEDEL_TIMER_PARAM_S &held, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("lsp(destAdr:0x%x, srcAdr:0x%x, tunlId:%d, lspId:%d, NbrAddr:0x%x) fail to get %s when process "
                     "ToBeDel timer\r\n",
                     RSVP_LSP_ID_ARGS(held.psbKey), held.nbrKey.nbrAddr, what);
}

uint32_t RSVP_ProcDetourToBeDelTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    // The parameter names the PSB and the node by key, not by pointer, since either may have gone
    // while the timer ran. Each is looked up again, and a missing one ends the work with a logged
    // failure.
    const auto held = RSVP_TakeTimerParam<RSVP_TOBEDEL_TIMER_PARAM_S>(param, local);
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&held.psbKey, local);
    if (!psb)
        return ReportGone("psb", held, local);
    RSVP_PSB_NBR_NODE_S *node = RSVP_DownNodeOf(psb, held.nbrKey);
    if (!node || !node->downDetour)
        return ReportGone("nbrnode", held, local);
    // The id has to be cleared before the two cases part, as the node lives on in the first of
    // them.
    node->downDetour->toBeDelTimer = 0;

    if (RSVP_IsInMainXc(node)) { // the detour that begins here goes on using it
        RSVP_ProDeleteDownStreamNbrNodeFormDetourXc(psb, RSVP_DetourXcOf(psb, node), node, local);
        RSVP_HA_RealBkpUpdateLsp(psb, local);
        return RSVP_OK;
    }
    // The tear is built from the node and its upstream partner, so it must go out before the node
    // is deleted.
    RSVP_SendDetourPathTearMsg(nullptr, psb, RSVP_GetUpStreamNbrNodeByDownStream(psb, node, local), node, local);
    // Takes the address of 'psb', so the pointer must not be used after this call.
    RSVP_ProDownStreamNbrDelete(nullptr, &psb, node, local);
    return RSVP_OK;
}
