// Debugging one LSP of a router with N LSPs, of which four in five go and come again: as many lines as if it were the
// only one of them, and after the undo none. The others keep the neighbours, which have lines of their own.
#include <vector>

#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_config_class.h"
#include "include/rsvp_log.h"

static constexpr uint32_t kOne = 42; // the number of the LSP

static void Debug(Transit &transit, bool isOn)
{
    const Lsp lsp = LspOf(kOne);
    Bytes record =
        BeWords({RSVP_DBG_PATH, isOn ? 0u : 1u, lsp.sender, lsp.destination, uint32_t{lsp.tunnel} << 16 | lsp.id, 0});
    record.push_back(1); // the tunnel counts
    (void)ConfigClient(transit.router.sim.config).Act(RSVP_ACTION_DEBUG_SWITCH, record);
}

static size_t CountLines(Transit &transit, Numbers numbers)
{
    constexpr uint32_t kPathItem = 0x09040107;
    transit.lab.world.log.Clear();
    transit.TearDown(numbers);
    transit.SetUp(numbers);
    return transit.lab.world.log.Count(kPathItem);
}

uint32_t MeasureDebug(uint32_t lspCount)
{
    Transit transit(lspCount);
    transit.lab.world.log.mostRecords = SIZE_MAX;
    transit.SetUp(transit.shuffled);
    Debug(transit, true);
    std::vector<uint32_t> most = transit.shuffled;
    std::erase_if(most, [](uint32_t number) { return number % 5 == 0; });
    const size_t alone = CountLines(transit, std::array{kOne});
    const size_t amongMany = CountLines(transit, most);
    Debug(transit, false);
    const size_t afterwards = CountLines(transit, most);
    PrintFigure("debug lines of one LSP", static_cast<double>(alone));
    PrintFigure("among many", static_cast<double>(amongMany));
    PrintFigure("after the undo", static_cast<double>(afterwards));
    return alone == 0 || amongMany != alone || afterwards != 0 ? 1 : 0;
}
