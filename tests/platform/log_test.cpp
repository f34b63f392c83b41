// The log sink: formats, records and alarms.
#include <gtest/gtest.h>

#include "platform/sim/host.h"
#include "platform/sim/log.h"

// Checks how log lines are rendered, how long records are kept and when alarms count as active.
// RenderLog is called directly with a table of formats, while the other tests log through the
// platform functions and then ask a LogSink, created beforehand, for its records, alarms and
// counts. The router and its component give the records their origin.
TEST(Log, RendersEachFormatWithItsValues)
{
    const uint32_t address = 0x0A000102;
    const char *none = nullptr;
    // Address formats take a pointer and print what it points to. "%_VSID" uses up a value but
    // prints nothing, so "text" and 9 give "text" without a mismatch.
    static const struct {
        const char *format;
        std::vector<LogValue> values;
        const char *text;
        // True when values and format differ in number or kind, or when the format is unknown. A
        // text is rendered all the same.
        bool isMismatched;
    } kCases[] = {
        {"%u and %d", {7U, -7}, "7 and -7", false},
        {"%s%u%_T_4", {"PSB", 3U, &address}, "PSB 3 10.0.1.2", false},
        {"%_ipv4.", {&address}, "10.0.1.2.", false},
        {"[%02u:%03u]", {5U, 7U}, "[05:007]", false},
        {"0x%x 0x%08x", {255U, 255U}, "0xff 0x000000ff", false},
        {"%-4s|%4s|%.2s", {"ab", "ab", "abc"}, "ab  |  ab|ab", false},
        {"%05d", {-42}, "-0042", false},
        {"%s%_VSID", {"text", 9U}, "text", false},
        {"100%%", {}, "100%", false},
        {"%s", {none}, "NULL", false},
        {"%u%u", {1U}, "1 <missing>", true},
        {"%u", {1U, 2U, 3U}, "1 <2 more>", true},
        {"%s", {5U}, "5", true},
        {"%u", {"text"}, "text", true},
        {"%q", {}, "%q", true},
        {"%", {}, "%", true},
    };
    for (const auto &row : kCases) {
        SCOPED_TRACE(row.format);
        bool isMismatched = false;
        EXPECT_EQ(RenderLog(row.format, row.values, &isMismatched), row.text);
        EXPECT_EQ(isMismatched, row.isMismatched);
    }
}

TEST(Log, KeepsTheNewestRecordsWithTheirValues)
{
    Loop loop;
    LogSink sink;
    Router router(loop, "A");
    const Component &component = router.Add({});
    const uint32_t address = 1;
    SSP_EventLog(component.Cid(), 0x906002A, "%s%x%_T_4", "RSVP", component.Cid(), &address);
    const LogRecord *record = sink.Last(0x906002A);
    ASSERT_NE(record, nullptr);
    EXPECT_EQ(record->router, "A");
    // The sink keeps contents, not pointers: the text is copied, numbers are widened to 64 bits
    // and the address appears as its value 1.
    EXPECT_EQ(record->values, (std::vector<LogField>{std::string("RSVP"), uint64_t{component.Cid()}, uint64_t{1}}));

    // As many further lines as the sink keeps push the first record out.
    for (size_t i = 0; i < LogSink::kKept; i++)
        ZIB_syslog(6, "line");
    EXPECT_EQ(sink.Records().size(), LogSink::kKept);
    EXPECT_EQ(sink.Last(0x906002A), nullptr);
}

TEST(Log, AnAlarmStaysUntilItIsCleared)
{
    Loop loop;
    LogSink sink;
    Router router(loop, "A");
    const uint32_t cid = router.Add({}).Cid();
    // State 1 raises an alarm and 2 clears it. The other arguments are fixed, so alarms differ
    // only in code and values.
    const auto alarm = [cid](uint32_t state, uint32_t code, const char *format, auto... values) {
        FM_Alarm(cid, state, 255, 2, nullptr, code, 0, 0, format, values...);
    };
    const uint32_t first = 1;
    const uint32_t second = 2;
    // The values tell alarms of one code apart: addresses 1 and 2 make two alarms, and raising 1
    // again adds none.
    alarm(1, 0x0906206B, "%_T_4", &first);
    alarm(1, 0x0906206B, "%_T_4", &second);
    alarm(1, 0x0906206B, "%_T_4", &first); // announced again
    EXPECT_EQ(sink.Alarms("A", 0x0906206B).size(), 2u);
    alarm(2, 0x0906206B, "%_T_4", &first);
    ASSERT_EQ(sink.Alarms("A", 0x0906206B).size(), 1u);
    EXPECT_EQ(sink.Alarms("A", 0x0906206B)[0].text, "0.0.0.2");

    // The number of LSPs changes between raise and clear.
    alarm(1, 0x09022008, "%u%u%u%u", 5, 900, 80, 1000);
    // 900 has become 700, and the clear must still find the alarm that was raised.
    alarm(2, 0x09022008, "%u%u%u%u", 5, 700, 80, 1000);
    EXPECT_TRUE(sink.Alarms("A", 0x09022008).empty());
    alarm(2, 0x09022008, "%u%u%u%u", 5, 700, 80, 1000); // only logged
    // One raise and two clears were logged, although no alarm is left.
    EXPECT_EQ(sink.Count(0x09022008), 3u);
}
