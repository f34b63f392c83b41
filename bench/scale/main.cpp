// Measures one transit router with many LSPs. Only the figures of a release build mean anything.
//
//     rsvp_scale hold N      memory, and the longest dispatch, while N LSPs come, stay and go
//     rsvp_scale cost N      processor time of a refresh, a summary refresh and a set-up
//     rsvp_scale switch N    processor time to move N LSPs onto their bypass tunnel
//     rsvp_scale events N    the longest dispatch after each event that strikes a router with N LSPs
//     rsvp_scale takeover N  what the neighbours notice when the standby takes over N LSPs
//     rsvp_scale backup N    what a first batch, a verification, and a standby that takes nothing cost with N LSPs
//     rsvp_scale verify N    what an hour changes in which N LSPs are verified every minute, while some come and go
//     rsvp_scale displays N  the longest dispatch of each display, with N LSPs of which some come and go
//     rsvp_scale badday N    each display in batches of one record, while a link dies and bad packets come
//     rsvp_scale debug N     debug output for one LSP while all N come and go
//
// After N, the word "standby" protects the measured router. "backup" always does.
//
// It prints "name: value" lines, and fails when an LSP was lost or an assertion reported.
#include <charconv>
#include <cstdio>
#include <string_view>

#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_recv.h"

static constexpr uint32_t kMostLabels = 1'040'000; // they have 20 bits
static constexpr uint32_t kMostTunnels = 65'000;   // of one ingress

static constexpr struct {
    const char *name;
    uint32_t (*measure)(uint32_t lspCount);
    uint32_t mostLsps;
} kModes[] = {
    {"hold", MeasureHold, kMostLabels},         {"cost", MeasureCost, kMostLabels},
    {"switch", MeasureSwitch, kMostTunnels},    {"events", MeasureEvents, kMostLabels},
    {"takeover", MeasureTakeover, kMostLabels}, {"backup", MeasureBackup, kMostLabels},
    {"displays", MeasureDisplays, kMostLabels}, {"badday", MeasureBadDay, kMostLabels},
    {"debug", MeasureDebug, kMostLabels},       {"verify", MeasureVerify, kMostLabels},
};
bool hasStandby = false;

static bool isReported;

void PrintFigure(const char *name, double value, int decimals)
{
    ShowProgress(nullptr);
    std::printf("%s: %.*f\n", name, decimals, value);
    std::fflush(stdout);
}

static void Report(const std::string &report)
{
    ShowProgress(nullptr);
    std::fprintf(stderr, "%s\n", report.c_str());
    isReported = true;
}

// 0 when the text is no number.
static uint32_t ParseCount(std::string_view text)
{
    uint32_t count = 0;
    const bool isNumber = std::from_chars(text.begin(), text.end(), count).ptr == text.end();
    return isNumber ? count : 0;
}

int main(int argc, char **argv)
{
    Lab::product = {RSVP_Construct, RSVP_RecvProc};
    Lab::onReport = Report;
    hasStandby = argc == 4 && std::string_view(argv[3]) == "standby";
    const uint32_t lspCount = argc == 3 || hasStandby ? ParseCount(argv[2]) : 0;
    for (const auto &mode : kModes) {
        if (lspCount == 0 || lspCount > mode.mostLsps || std::string_view(argv[1]) != mode.name)
            continue;
        const uint32_t lost = mode.measure(lspCount);
        PrintFigure("lost", lost);
        return lost != 0 || isReported ? 1 : 0;
    }
    for (const auto &mode : kModes)
        std::fprintf(stderr, "usage: rsvp_scale %-8s N [standby]    with N from 1 to %u LSPs\n", mode.name,
                     mode.mostLsps);
    return 2;
}
