// What a hot patch replaces: the hooks, called when it comes and goes, and spare functions for what it brings. Each has
// to stay a function of its own, apart from its callers.
#include "basic/maintain/rsvp_bas_patch.h"

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1253, "rsvp_bas_patch"};

uint32_t RSVP_PAT_WillBePatchedFuncWhenPatchActive(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP patched Active handle , uiRet = %u \n", 0U);
    return RSVP_OK;
}

uint32_t RSVP_PAT_WillBePatchedFuncWhenPatchDeactive(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP patched Deactive handle , uiRet = %u \n", 0U);
    return RSVP_OK;
}

#define REPEAT_10(M) M(1) M(2) M(3) M(4) M(5) M(6) M(7) M(8) M(9) M(10)
#define REPEAT_24(M) REPEAT_10(M) M(11) M(12) M(13) M(14) M(15) M(16) M(17) M(18) M(19) M(20) M(21) M(22) M(23) M(24)
#define REPEAT_32(M) REPEAT_24(M) M(25) M(26) M(27) M(28) M(29) M(30) M(31) M(32)

// Nobody but a patch calls them, so they are declared here alone.
#define SPARE(name, ...)                                                                                               \
    uint32_t name(__VA_ARGS__);                                                                                        \
    uint32_t name(__VA_ARGS__)

#define HOOKS(n)                                                                                                       \
    SPARE(RSVP_PAT_WillBePatchedFuncWhenPatchActive##n, RSVP_LOCAL_DATA_S *local)                                      \
    {                                                                                                                  \
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP patched Active handle , uiRet = %d \n", RSVP_OK);                             \
        return RSVP_OK;                                                                                                \
    }                                                                                                                  \
    SPARE(RSVP_PAT_WillBePatchedFuncWhenPatchDeactive##n, RSVP_LOCAL_DATA_S *local)                                    \
    {                                                                                                                  \
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP patched Deactive handle , uiRet = %d \n", RSVP_OK);                           \
        return RSVP_OK;                                                                                                \
    }
REPEAT_10(HOOKS)

#define JOB(n)                                                                                                         \
    SPARE(RSVP_ProcLmtPatchJob##n, void *job, RSVP_LOCAL_DATA_S *local)                                                \
    {                                                                                                                  \
        return RSVP_AnyNull({job, local}) ? uint32_t{RSVP_ERR} : RSVP_OK;                                              \
    }
REPEAT_32(JOB)

void RSVP_MarkSpareExpiry(RSVP_LOCAL_DATA_S *local)
{
    local->lsp.spareWords[0] = 0;
    local->lsp.spareWords[1] = 1;
}

#define ONCE_TIMER(n)                                                                                                  \
    SPARE(RSVP_CreateLmtOnceTimer##n, void *param, RSVP_LOCAL_DATA_S *local)                                           \
    {                                                                                                                  \
        return RSVP_AnyNull({param, local}) ? uint32_t{RSVP_ERR} : RSVP_OK;                                            \
    }                                                                                                                  \
    SPARE(RSVP_ProcLmtOnceTimer##n, void *param, RSVP_LOCAL_DATA_S *local)                                             \
    {                                                                                                                  \
        if (RSVP_AnyNull({local}))                                                                                     \
            return RSVP_ERR;                                                                                           \
        if (param)                                                                                                     \
            RSVP_MarkSpareExpiry(local);                                                                               \
        RSVP_Free(&param, local);                                                                                      \
        local->lsp.spareOnceTimers[n - 1] = 0;                                                                         \
        return RSVP_OK;                                                                                                \
    }
REPEAT_24(ONCE_TIMER)

// The parameter of a period timer is freed with the timer.
#define PERIOD_TIMER(n)                                                                                                \
    void RSVP_StartLmtPeriodTimer##n(RSVP_LOCAL_DATA_S *local);                                                        \
    void RSVP_StartLmtPeriodTimer##n(RSVP_LOCAL_DATA_S *local)                                                         \
    {                                                                                                                  \
        if (!RSVP_AnyNull({local}) && local->lsp.sparePeriodTimers[n - 1] != 0)                                        \
            RSVP_TRACE(RSVP_DBG_TIMER, "timer already exists.");                                                       \
    }                                                                                                                  \
    SPARE(RSVP_ProcLmtPeriodTimer##n, void *param, RSVP_LOCAL_DATA_S *local)                                           \
    {                                                                                                                  \
        if (RSVP_AnyNull({local}))                                                                                     \
            return RSVP_ERR;                                                                                           \
        if (param)                                                                                                     \
            RSVP_MarkSpareExpiry(local);                                                                               \
        RSVP_StopTimer(&local->lsp.sparePeriodTimers[n - 1], local);                                                   \
        return RSVP_OK;                                                                                                \
    }
REPEAT_24(PERIOD_TIMER)
