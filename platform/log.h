// Debug output, event and diagnostic logs, alarms, packet trace.
// A format takes %u %d %x %s with the usual widths, and these: %_T_4 and %_ipv4 take a pointer to an address in host
// order, %_VSID takes the virtual-router identifier and prints nothing. Values carry their kind, so a wrong format can
// not read wild memory; values that are missing or left over are marked in the record.
#pragma once
#include "platform/types.h"

// One argument of a log call. Texts are pointed to for the time of the call.
struct LogValue {
    enum Kind : uint8_t { NUMBER, TEXT, ADDRESS };

    uint64_t number;
    const char *text;
    Kind kind;

    LogValue() : number(0), text(nullptr), kind(NUMBER) {}
    LogValue(int value) : LogValue(static_cast<unsigned>(value)) {}
    LogValue(unsigned value) : number(value), text(nullptr), kind(NUMBER) {}
    LogValue(long value) : LogValue(static_cast<unsigned long>(value)) {}
    LogValue(unsigned long value) : number(value), text(nullptr), kind(NUMBER) {}
    LogValue(const char *value) : number(0), text(value), kind(TEXT) {}
    LogValue(const uint32_t *address) : number(address ? *address : 0), text(nullptr), kind(ADDRESS) {}
};

enum class LogKind : uint8_t { DEBUG, EVENT, DIAG, SYSTEM, ALARM_RAISED, ALARM_CLEARED };

struct LogSite {
    LogKind kind;
    uint32_t cid; // 0: the component that is running
    uint32_t id;  // of the event or item; the level of a system log
    const char *format;
};
void ZIB_WriteLog(const LogSite &site, const LogValue *values, size_t count);

struct AlarmSite {
    uint32_t cid;
    uint32_t state; // 1 raise, 2 clear
    uint32_t clearType;
    uint32_t severity;
    const void *time; // Systime of the event
    uint32_t code;
    const char *format;
};
void ZIB_WriteAlarm(const AlarmSite &site, const LogValue *values, size_t count);

// The condition and the mark are for the filters of a terminal, which the sink does not need.
template <class... A>
void SSP_Debug(uint32_t cid, uint32_t item, const char *, uint32_t, const char *format, const A &...args)
{
    const LogValue values[] = {LogValue(args)..., LogValue()};
    ZIB_WriteLog({LogKind::DEBUG, cid, item, format}, values, sizeof...(A));
}

template <class... A> void SSP_EventLog(uint32_t cid, uint32_t id, const char *format, const A &...args)
{
    const LogValue values[] = {LogValue(args)..., LogValue()};
    ZIB_WriteLog({LogKind::EVENT, cid, id, format}, values, sizeof...(A));
}

template <class... A> void SSP_DiagLog(uint32_t cid, uint32_t id, const char *format, const A &...args)
{
    const LogValue values[] = {LogValue(args)..., LogValue()};
    ZIB_WriteLog({LogKind::DIAG, cid, id, format}, values, sizeof...(A));
}

template <class... A> void ZIB_syslog(uint32_t level, const char *format, const A &...args)
{
    const LogValue values[] = {LogValue(args)..., LogValue()};
    ZIB_WriteLog({LogKind::SYSTEM, 0, level, format}, values, sizeof...(A));
}

template <class... A>
void FM_Alarm(uint32_t cid, uint32_t state, uint32_t clearType, uint32_t severity, const void *time, uint32_t code,
              uint32_t, uint32_t, const char *format, const A &...args)
{
    const LogValue values[] = {LogValue(args)..., LogValue()};
    ZIB_WriteAlarm({cid, state, clearType, severity, time, code, format}, values, sizeof...(A));
}

struct RSVP_PKT_TRACE_REC_S { // host order
    uint32_t cid;
    uint32_t sockPid;
    uint32_t sequence;
    uint8_t six;       // 6
    uint8_t direction; // 1 received, 2 sent
    uint16_t zero;
    uint32_t status;
};
static_assert(sizeof(RSVP_PKT_TRACE_REC_S) == 20);
uint32_t SSP_ProtocolPacketTrace(uint32_t handle, const RSVP_PKT_TRACE_REC_S *record, uint32_t len, const void *packet);
