#include "scheduler/rsvp_bas_timer_start.h"

#include <cstring>

#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_table.h"
#include "include/rsvp_time.h"
#include "platform/host.h"
#include "platform/timer.h"
#include "scheduler/rsvp_bas_timer.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer"};

enum KIND_E : uint8_t {
    ONCE,
    PERIOD,
};
enum AGAIN_E : uint8_t { // what a start does while the timer runs
    KEEP,
    REFRESH, // the same timer, with the whole interval before it
    REPLACE, // a new timer with the new parameter; the old one goes on when there is none to be had
};

static constexpr RSVP_MEM_AREA kNoParam = RSVP_MEM_AREAS;
static constexpr const char *kByCaller = ""; // the operation that starts the timer reports it

struct ROW_S {
    uint32_t ms; // 0: given at each start
    KIND_E kind;
    AGAIN_E again;
    uint32_t option;      // for the timer service
    RSVP_MEM_AREA area;   // from which the parameter is allocated
    const char *noMemory; // log texts; null: asserted
    const char *refused;
};

// clang-format off
static constexpr RSVP_ROW_AT_S<ROW_S> kRows[] = {
    //                               ms         kind    again    option area             no memory, refused
    {RSVP_TIMER_SOFT_STATE_REFRESH, {86400000,  PERIOD, KEEP,    2, kNoParam,        nullptr,
        "RSVP_SREFR: RSVP create global soft state refresh timer failed(TimeInterval = 86400000)."}},
    {RSVP_TIMER_QUERY_NODE_ID,      {60000,     PERIOD, REFRESH, 0, RSVP_MEM_TIMER,  "malloc memory fail.",
        "Query NodeId timer create failed.\r\n"}},
    {RSVP_TIMER_RECALL_BINDING,     {0,         ONCE,   KEEP,    2, RSVP_MEM_FRR,
        "[RSVP]: Failed to create recall binding timer for memory shortage.", kByCaller}},
    {RSVP_TIMER_GLOBAL_REFRESH,     {0,         PERIOD, REFRESH, 0, kNoParam,        nullptr, kByCaller}},
    {RSVP_TIMER_FRR,                {0,         ONCE,   REFRESH, 2, kNoParam,        nullptr, "Create FRR timer failed."}},
    {RSVP_TIMER_GLOBAL_PULSE,       {0,         PERIOD, KEEP,    4, kNoParam,        nullptr, nullptr}},
    {RSVP_TIMER_SOCKET_CREATE,      {10000,     ONCE,   KEEP,    2, RSVP_MEM_TIMER,  "malloc memory failed.",
        "creat socket delay timer failed."}},
    {RSVP_TIMER_RM_APPLY,           {1000,      ONCE,   KEEP,    2, kNoParam,        nullptr,
        "Fail to create RM apply service timer\r\n"}},
    {RSVP_TIMER_SOFT_PREEMPT,       {0,         ONCE,   KEEP,    2, RSVP_MEM_ACTION,
        "Malloc mem for soft-preemption timer fail.", "Create soft-preemption timer fail."}},
    {RSVP_TIMER_SOCKET_REGISTER,    {2000,      ONCE,   KEEP,    2, kNoParam,        nullptr,
        "Failed to create socket register timer."}},
    {RSVP_TIMER_CLEAN_BFD_NBR,      {60000,     ONCE,   KEEP,    2, RSVP_MEM_SIGNAL, "malloc memory fail.",
        "Bfd For Rsvp timer create failed.\r\n"}},
    {RSVP_TIMER_LOG_STATISTIC,      {1800000,   PERIOD, KEEP,    0, kNoParam,        nullptr,
        "RSVP fail to create Log statistic timer."}},
    {RSVP_TIMER_PROMPT_PRIMARY,     {0,         ONCE,   REFRESH, 2, kNoParam,        nullptr, nullptr}},
    {RSVP_TIMER_TOKEN_EXCEED,       {600000,    ONCE,   KEEP,    2, kNoParam,        nullptr,
        "token exceed timer create failed.\r\n"}},
    {RSVP_TIMER_RRO_CALC,           {60000,     ONCE,   REPLACE, 2, RSVP_MEM_SIGNAL, "RRO path timer malloc failed", nullptr}},
    {RSVP_TIMER_ORLU_ABILITY,       {1000,      ONCE,   REPLACE, 0, RSVP_MEM_TIMER,  nullptr, nullptr}},
    {RSVP_TIMER_DEL_FIX_DIX_PEER,   {180000,    ONCE,   REPLACE, 0, kNoParam,        nullptr, nullptr}},
    {RSVP_TIMER_HEALTH_LOG,         {600000,    ONCE,   KEEP,    2, RSVP_MEM_LOG,    nullptr, nullptr}},
    {RSVP_TIMER_INET_SESSION_DELETE,{2000,      ONCE,   KEEP,    2, RSVP_MEM_SIGNAL, "malloc memory fail.", nullptr}},
    {RSVP_TIMER_SCAN_DIX_PEER,      {60000,     ONCE,   KEEP,    0, kNoParam,        nullptr, nullptr}},
    {RSVP_TIMER_BYPASS_UPGRADE,     {0,         ONCE,   KEEP,    2, RSVP_MEM_TIMER,  nullptr, nullptr}},
    {RSVP_TIMER_BYPASS_UPGRADE_RATE,{1000,      ONCE,   KEEP,    2, kNoParam,        nullptr, nullptr}},
    {RSVP_TIMER_BYPASS_ATTR_IF,     {3000,      ONCE,   KEEP,    2, RSVP_MEM_FRR,    nullptr, nullptr}},
    {RSVP_TIMER_BLACK_GAP,          {30000,     ONCE,   KEEP,    2, kNoParam,        nullptr, nullptr}},
    {RSVP_TIMER_HEALTH_FLOW_LOG,    {20000,     ONCE,   KEEP,    2, RSVP_MEM_TIMER,  nullptr, nullptr}},
    {RSVP_TIMER_HEALTH_FLOW_SAMPLE, {600000,    ONCE,   KEEP,    2, RSVP_MEM_TIMER,  nullptr, nullptr}},
};
// clang-format on
static constexpr std::array<ROW_S, RSVP_TIMER_SLOTS> kTimers = RSVP_BuildTable<RSVP_TIMER_SLOTS>(kRows);

static uint32_t Report(const char *text, RSVP_TIMER_SLOT slot, uint32_t result, RSVP_LOCAL_DATA_S *local)
{
    if (!text)
        ZIB_Assert(__FILE__, __LINE__, "timer %u not started: %u", slot, result);
    else if (text != kByCaller)
        RSVP_TRACE(RSVP_DBG_ERROR, "%s", text);
    return result;
}

uint32_t RSVP_StartTimerBlock(TimerId *timer, RSVP_TIMER_SLOT slot, RSVP_TIMER_MS_S interval, const void *param,
                              uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    const ROW_S &row = kTimers[slot];
    TimerInstance *inst = local->frame.timerInst;
    uint32_t ms = row.ms != 0 ? row.ms : interval.ms;
    if (*timer != 0 && row.again == KEEP)
        return RSVP_OK;
    if (*timer != 0 && row.again == REFRESH && APPTMR_RefreshTimer(inst, *timer, ms) == ZIB_OK)
        return RSVP_OK; // else it has expired unnoticed, and a new one takes its place

    void *block = nullptr;
    if (size != 0) {
        block = RSVP_AllocZeroed(row.area, size, local);
        if (!block)
            return Report(row.noMemory, slot, RSVP_NO_MEMORY, local);
        std::memcpy(block, param, size);
    }
    TimerId started = row.kind == PERIOD ? APPTMR_CreatePeriodTimer(inst, RSVP_PeriodMs(ms), slot, block, row.option)
                                         : APPTMR_CreateOnceTimer(inst, ms, slot, block, row.option);
    if (started == 0) {
        RSVP_Free(&block, local);
        return Report(row.refused, slot, RSVP_ERR, local);
    }
    if (*timer != 0)
        RSVP_StopTimer(timer, local);
    *timer = started;
    return RSVP_OK;
}
