// Uptime and calendar time, all read from the loop's clock.
#pragma once
#include "platform/types.h"

struct CpuTick { // microseconds of uptime
    uint32_t low;
    uint32_t high;
};
void QOD_GetCpuTick(CpuTick *out);
uint64_t QOD_CpuTick2Ms(CpuTick tick);
uint64_t QOD_TickGet(); // milliseconds of uptime
uint32_t QOD_Tick2Sec(uint64_t tick);
uint32_t QOD_SecondNow(uint32_t *ms = nullptr); // with the milliseconds within the second
void ZIB_GetUptimeSec(uint32_t *high, uint32_t *low);
void ZIB_GetSystemTime(uint32_t *sec, uint32_t *usec); // since 1970

// Copied as it stands into messages and display records, so it is stored big-endian: year (2), month, day, hour,
// minute, second, one zero byte, milliseconds (4).
struct Systime {
    uint8_t bytes[12];
};
uint16_t QOD_SystimeYear(const Systime *time);
uint32_t QOD_SystimeMilliseconds(const Systime *time); // within the second

void ZIB_GMT_SystimeGet(Systime *out);
void QOD_SystimeGet(Systime *out);
void ZIB_Second2GMT(uint32_t sec, Systime *out);
uint64_t QOD_MsSince1970();                 // for records that are stamped often and shown seldom
void QOD_Ms2GMT(uint64_t ms, Systime *out); // no date for 0
uint32_t QOD_SystimeSecSince1970(const Systime *time);
uint32_t QOD_SystimeMsSince1970(const Systime *time, uint32_t *high, uint32_t *low); // 10000 for no date
uint32_t QOD_SystimeRelSecCal(const Systime *from, const Systime *to);               // 0 when 'to' is earlier
uint32_t QOD_SystimeCompare(const Systime *a, const Systime *b); // 0 a is b or later, 1 earlier, 2 one is no date
