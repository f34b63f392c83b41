#include "platform/calendar.h"

#include <chrono>

#include "platform/bytes.h"
#include "platform/sim/loop.h"

using namespace std::chrono;

// Without a loop time stands still where every loop begins.
static Loop::Time Uptime()
{
    const Loop *loop = Loop::Active();
    return loop ? loop->Now() : Loop::kFirstUptime;
}

static Loop::Time SinceEpoch()
{
    const Loop *loop = Loop::Active();
    return loop ? loop->SinceEpoch() : Loop::kFirstDate;
}

void QOD_GetCpuTick(CpuTick *out)
{
    auto ticks = static_cast<uint64_t>(Uptime().count());
    *out = {static_cast<uint32_t>(ticks), static_cast<uint32_t>(ticks >> 32)};
}

uint64_t QOD_CpuTick2Ms(CpuTick tick)
{
    return (uint64_t{tick.high} << 32 | tick.low) / 1000;
}

uint64_t QOD_TickGet()
{
    return static_cast<uint64_t>(Uptime().count()) / 1000;
}

uint32_t QOD_Tick2Sec(uint64_t tick)
{
    return static_cast<uint32_t>(tick / 1000);
}

uint32_t QOD_SecondNow(uint32_t *ms)
{
    uint64_t tick = QOD_TickGet();
    if (ms)
        *ms = static_cast<uint32_t>(tick % 1000);
    return QOD_Tick2Sec(tick);
}

void ZIB_GetUptimeSec(uint32_t *high, uint32_t *low)
{
    uint64_t seconds = QOD_TickGet() / 1000;
    if (high)
        *high = static_cast<uint32_t>(seconds >> 32);
    if (low)
        *low = static_cast<uint32_t>(seconds);
}

void ZIB_GetSystemTime(uint32_t *sec, uint32_t *usec)
{
    auto now = static_cast<uint64_t>(SinceEpoch().count());
    if (sec)
        *sec = static_cast<uint32_t>(now / 1'000'000);
    if (usec)
        *usec = static_cast<uint32_t>(now % 1'000'000);
}

// --- Calendar time as it stands in records ---

static void Fill(Systime *out, sys_time<milliseconds> time)
{
    auto day = floor<days>(time);
    year_month_day date(day);
    hh_mm_ss clock(time - day);
    *out = {};
    StoreBe16(out->bytes, static_cast<uint16_t>(static_cast<int>(date.year())));
    out->bytes[2] = static_cast<uint8_t>(static_cast<unsigned>(date.month()));
    out->bytes[3] = static_cast<uint8_t>(static_cast<unsigned>(date.day()));
    out->bytes[4] = static_cast<uint8_t>(clock.hours().count());
    out->bytes[5] = static_cast<uint8_t>(clock.minutes().count());
    out->bytes[6] = static_cast<uint8_t>(clock.seconds().count());
    StoreBe32(out->bytes + 8, static_cast<uint32_t>(clock.subseconds().count()));
}

// Milliseconds since 1970; false for a time that is no date or lies before.
static bool Read(const Systime *time, uint64_t *out)
{
    if (!time)
        return false;
    const uint8_t *at = time->bytes;
    year_month_day date{year{LoadBe16(at)}, month{at[2]}, day{at[3]}};
    uint32_t ms = LoadBe32(at + 8);
    if (!date.ok() || date.year() < year{1970} || at[4] > 23 || at[5] > 59 || at[6] > 59 || ms > 999)
        return false;
    auto since = sys_days{date}.time_since_epoch() + hours{at[4]} + minutes{at[5]} + seconds{at[6]} + milliseconds{ms};
    *out = static_cast<uint64_t>(duration_cast<milliseconds>(since).count());
    return true;
}

uint16_t QOD_SystimeYear(const Systime *time)
{
    return LoadBe16(time->bytes);
}

uint32_t QOD_SystimeMilliseconds(const Systime *time)
{
    return LoadBe32(time->bytes + 8);
}

void ZIB_GMT_SystimeGet(Systime *out)
{
    Fill(out, sys_time<milliseconds>(duration_cast<milliseconds>(SinceEpoch())));
}

void QOD_SystimeGet(Systime *out)
{
    ZIB_GMT_SystimeGet(out);
}

void ZIB_Second2GMT(uint32_t sec, Systime *out)
{
    Fill(out, sys_time<milliseconds>(seconds{sec}));
}

uint64_t QOD_MsSince1970()
{
    return static_cast<uint64_t>(SinceEpoch().count()) / 1000;
}

void QOD_Ms2GMT(uint64_t ms, Systime *out)
{
    *out = {};
    if (ms != 0)
        Fill(out, sys_time<milliseconds>(milliseconds{ms}));
}

uint32_t QOD_SystimeSecSince1970(const Systime *time)
{
    uint64_t ms = 0;
    return Read(time, &ms) ? static_cast<uint32_t>(ms / 1000) : 0;
}

uint32_t QOD_SystimeMsSince1970(const Systime *time, uint32_t *high, uint32_t *low)
{
    uint64_t ms = 0;
    if (!high || !low || !Read(time, &ms))
        return ZIB_ERR;
    *high = static_cast<uint32_t>(ms >> 32);
    *low = static_cast<uint32_t>(ms);
    return ZIB_OK;
}

uint32_t QOD_SystimeRelSecCal(const Systime *from, const Systime *to)
{
    uint64_t begin = 0;
    uint64_t end = 0;
    if (!Read(from, &begin) || !Read(to, &end) || end < begin)
        return 0;
    return static_cast<uint32_t>((end - begin) / 1000);
}

uint32_t QOD_SystimeCompare(const Systime *a, const Systime *b)
{
    uint64_t first = 0;
    uint64_t second = 0;
    if (!Read(a, &first) || !Read(b, &second))
        return 2;
    return first >= second ? 0 : 1;
}
