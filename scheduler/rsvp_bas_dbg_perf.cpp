// Time stamps for convergence measurements. Each line begins with the time of day and the instance.
#include "scheduler/rsvp_bas_dbg_perf.h"

#include <cstdarg>
#include <cstdio>

#include "include/rsvp_local.h"
#include "platform/calendar.h"
#include "platform/log.h"

void RSVP_PerfLog(RSVP_LOCAL_DATA_S *local, const char *format, ...)
{
    if (local->frame.RsvpPerfFlag != 1)
        return;
    Systime now{};
    QOD_SystimeGet(&now);
    if (QOD_SystimeYear(&now) == 0)
        return;

    char text[256];
    va_list args;
    va_start(args, format);
    vsnprintf(text, sizeof(text), format, args);
    va_end(args);
    constexpr uint32_t kInfoLevel = 6;
    ZIB_syslog(kInfoLevel, "[%02u:%02u:%02u:%03u]:perf-test [%4s-0x%08x]%s", now.bytes[4], now.bytes[5], now.bytes[6],
               QOD_SystimeMilliseconds(&now), "RSVP", local->RsvpPid, text);
}

void RSVP_PerfLogLsp(const char *event, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PerfLog(local, "%s IngressAddr: 0x%x, EgressAddr: 0x%x, TunnelID: %u, LspID: %u", event, key.sender,
                 key.destination, key.tunnelId, key.lspId);
}
