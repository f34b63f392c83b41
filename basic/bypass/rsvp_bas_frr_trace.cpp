// Both records are allocated with their first entry. Without memory nothing is recorded, and nothing else changes.
#include "basic/bypass/rsvp_bas_frr_trace.h"

#include <cstdio>
#include <cstring>
#include <iterator>

#include "basic/bypass/rsvp_bas_frr.h"
#include "include/rsvp_local.h"
#include "include/rsvp_mem.h"
#include "platform/calendar.h"
#include "platform/log.h"

void RSVP_AddFrrTraceInfo(RSVP_PSB_S *psb, uint8_t event, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    if (!psb || !psb->frrInfo)
        return;
    RSVP_FRR_TRACE_S *&trace = psb->frrInfo->trace;
    if (!trace)
        trace = RSVP_New<RSVP_FRR_TRACE_S>(RSVP_MEM_FRR, local);
    if (!trace)
        return;
    const auto size = static_cast<uint32_t>(std::size(trace->entries));
    const uint32_t at = trace->next < size ? trace->next : 0;
    trace->entries[at] = {event, value};
    trace->next = (at + 1) % size;
}

// The table of changed bypasses

struct RSVP_BYPASS_SWITCH_LOG_S {
    uint64_t quietUntil; // milliseconds of uptime
    char text[1856];
};

// Appends when 'spare' characters stay free after it.
static bool Append(RSVP_BYPASS_SWITCH_LOG_S *log, const char *line, size_t spare)
{
    const size_t used = std::strlen(log->text);
    const size_t length = std::strlen(line);
    if (used + length + spare >= sizeof(log->text))
        return false;
    std::memcpy(log->text + used, line, length + 1);
    return true;
}

// 'line' may be empty.
static void AddLine(RSVP_BYPASS_SWITCH_LOG_S *log, const char *line, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kBypassSwitchLog = 0x9061072;
    constexpr uint64_t kQuietMs = 60000;
    constexpr size_t kRoomForDots = 7;
    const uint64_t now = QOD_TickGet();
    if (now < log->quietUntil) {
        if (line[0] != '\0' && !Append(log, line, kRoomForDots))
            Append(log, "...", kRoomForDots - std::strlen("..."));
        return;
    }
    const bool isAppended = Append(log, line, 0);
    if (log->text[0] == '\0')
        return;
    SSP_DiagLog(local->RsvpCid, kBypassSwitchLog, "%s%s",
                "Query-Hop-Info:\r\nBIND | CURT-PSB | BypassNum | Reason | Temp-Bypass | Crt-Bypass\r\n", log->text);
    log->quietUntil = now + kQuietMs;
    log->text[0] = '\0';
    if (!isAppended)
        Append(log, line, 0);
}

void RSVP_RecordDebugAutoFrrLogForBypassSwitch(const RSVP_PSB_S *psb, uint32_t reason, RSVP_BIND_ACTION action,
                                               uint32_t candidates, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_BYPASS_SWITCH_LOG_S *&log = local->bypass.frrDebugLog;
    char line[160] = "";
    if (action != RSVP_BIND_KEEP) {
        if (!psb || !psb->tempBind || !RSVP_IsBound(psb))
            return;
        const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
        const RSVP_SESSION_KEY_S &chosen = psb->tempBind->main.bypassKey;
        const RSVP_SESSION_KEY_S &bound = psb->frrInfo->bypassKey;
        std::snprintf(line, sizeof(line), "%s | 0x%x,0x%x,%u,%u | %u | %u | 0x%x:%u:0x%x | 0x%x:%u:0x%x\r\n",
                      action == RSVP_BIND_BIND ? "Y" : "N", key.sender, key.destination, key.tunnelId, key.lspId,
                      candidates, reason, RSVP_BYPASS_KEY_ARGS(chosen), RSVP_BYPASS_KEY_ARGS(bound));
        if (!log)
            log = RSVP_New<RSVP_BYPASS_SWITCH_LOG_S>(RSVP_MEM_FRR, local);
    }
    if (log)
        AddLine(log, line, local);
}
