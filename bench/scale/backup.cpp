// What the standby copy costs a router with N LSPs: its first batch, verifications of all that it holds, and ten
// minutes in which it takes nothing while every LSP changes ten times. Then the same for the leaves of one large tree.
#include "basic/model/rsvp_bas_data_walk.h"
#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "include/rsvp_local.h"
#include "lab/configure.h"
#include "platform/host.h"
#include "platform/sim/memory.h"

using namespace std::chrono_literals;

namespace
{
struct Traffic { // from the master to the standby
    double messages;
    double bytes;
};

class BackupMeter
{
  public:
    explicit BackupMeter(Transit &measured)
        : transit(measured), master(measured.router.Master()), standby(*measured.router.standby)
    {
        transit.lab.world.loop.Tap([this](const uint8_t *message) {
            constexpr uint8_t kBackupPartner = 50; // sub-interface
            if (DMS_ZIB_MSG_GET_SUB_INTF(message) == kBackupPartner && DMS_MsgRecvCidGet(message) == standby.Cid()) {
                traffic.messages++;
                traffic.bytes += DMS_MsgLenGet(message);
            }
            return true;
        });
    }
    ~BackupMeter() { transit.lab.world.loop.Tap(nullptr); }

    // Until the standby has its copy, and has aged what was not in it.
    void Measure(const std::string &name, const std::function<void()> &begin)
    {
        traffic = {};
        DispatchMeter sending(master);
        DispatchMeter applying(standby);
        const Loop::Time start = transit.lab.world.loop.Now();
        Nanoseconds applied{};
        const Nanoseconds sent = sending.Of([&] {
            applied = applying.Of([&] {
                begin();
                transit.lab.RunUntil([this] { return master.Local()->backup.nsrState == RSVP_NSR_PROTECT; }, 10h);
            });
        });
        const Loop::Time taken = transit.lab.world.loop.Now() - start;
        PrintFigure((name + "_messages").c_str(), traffic.messages);
        PrintFigure((name + "_megabytes").c_str(), traffic.bytes / 1e6, 1);
        PrintFigure((name + "_master_ms").c_str(), sent / 1ms);
        PrintFigure((name + "_standby_ms").c_str(), applied / 1ms);
        PrintFigure((name + "_seconds").c_str(), std::chrono::duration<double>(taken).count(), 1);
        PrintFigure((name + "_longest_dispatch_us_of_the_master").c_str(), Longest(sending.TakeLong()) / 1us);
        PrintFigure((name + "_longest_dispatch_us_of_the_standby").c_str(), Longest(applying.TakeLong()) / 1us);
    }

  private:
    Transit &transit;
    Component &master;
    Component &standby;
    Traffic traffic{};
};

void Verify(Component &master)
{
    const Component::Scope scope(master);
    RSVP_HA_RunNsrFsm(RSVP_NSR_EV_VERIFY, master.Local());
}

// After a verification the standby looks at all that it holds. Ten of them must not cost it memory.
void MeasureAging(Transit &transit)
{
    constexpr int kVerifications = 10;
    Component &standby = *transit.router.standby;
    const auto before = static_cast<double>(AllocatedBytes(standby.Cid()));
    DispatchMeter aging(standby);
    const Nanoseconds aged = aging.Of([&] { transit.RunFor(60s); });
    PrintFigure("aging_ms", aged / 1ms);
    PrintFigure("aging_longest_dispatch_us", Longest(aging.TakeLong()) / 1us);
    for (int i = 1; i < kVerifications; i++) {
        Verify(transit.router.Master());
        transit.lab.RunUntil([&] { return standby.Local()->peers.HaCommState == RSVP_HA_COMM_STALE; }, 10h);
        transit.RunFor(60s);
    }
    const auto after = static_cast<double>(AllocatedBytes(standby.Cid()));
    PrintFigure("standby_bytes_per_lsp", before / static_cast<double>(transit.shuffled.size()));
    PrintFigure("standby_growth_bytes_after_ten_verifications", after - before);
}

// One tree that passes the router to so many leaves.
uint32_t MeasureTree(uint32_t leafCount)
{
    constexpr uint32_t kPerRequest = 50;
    Lab lab("A-B-C", {.hasStandby = true, .isRecorded = false});
    EnableTrees(lab);
    for (uint32_t i = 0; i < leafCount; i++)
        lab["C"].sim.node.Find(2)->addresses.push_back({0x14000001 + i, 32});
    lab.world.network.Changed();
    lab.RunFor(10s);
    lab["A"].tem.onFailure = TunnelManager::OnFailure::Retry;
    const Lsp tree = lab["A"].tem.CreateTree({}, {{"C"}});
    std::vector<LeafSpec> leaves;
    for (uint32_t i = 1; i < leafCount; i++) {
        leaves.push_back({AddressText(0x14000001 + i)});
        if (leaves.size() < kPerRequest && i + 1 < leafCount)
            continue;
        lab["A"].tem.Graft(tree, std::exchange(leaves, {}));
        lab.RunFor(1s);
    }
    lab.RunFor(60s);

    LabRouter &router = lab["B"];
    Component &standby = *router.standby;
    DispatchMeter applying(standby);
    const Nanoseconds first = applying.Of([&] {
        router.sim.supervisor.RestartSlave(router.first.Pid());
        lab.Settle();
    });
    const Nanoseconds repeated = applying.Of([&] {
        Verify(router.Master());
        lab.RunUntil([&] { return standby.Local()->peers.HaCommState == RSVP_HA_COMM_STALE; }, 10h);
        lab.RunFor(60s);
    });
    const auto held = static_cast<uint32_t>(router.lsc.LeafCount(tree));
    PrintFigure("tree_leaves", held);
    PrintFigure("tree_us_per_leaf", first / 1us / held, 1);
    PrintFigure("tree_us_per_leaf_again", repeated / 1us / held, 1);
    PrintFigure("tree_longest_dispatch_us_of_the_standby", Longest(applying.TakeLong()) / 1us);
    return held - standby.Local()->model.totalPsbCount;
}

// Half of the LSPs are torn down and set up again in each round, the others change.
void MeasureSlowStandby(Transit &transit)
{
    constexpr int kRounds = 10;
    Component &master = transit.router.Master();
    const Numbers all = transit.shuffled;
    const Numbers half = all.first(all.size() / 2);
    const auto before = static_cast<double>(AllocatedBytes(master.Cid()));
    transit.router.standby->SetMessageLimit(0);
    for (int round = 1; round <= kRounds; round++) {
        transit.TearDown(half);
        transit.SetUp(half);
        {
            const Component::Scope scope(master);
            RSVP_LOCAL_DATA_S *local = master.Local();
            for (RSVP_SESSIONENTRY_S &session : local->model.sessionTree)
                RSVP_ForEachPsb(&session, local, [=](RSVP_PSB_S *psb) { RSVP_HA_RealBkpUpdateLsp(psb, local); });
        }
        const double extra = static_cast<double>(AllocatedBytes(master.Cid())) - before;
        if (round == 1 || round == kRounds)
            PrintFigure(("slow_standby_bytes_per_lsp_after_" + std::to_string(round)).c_str(),
                        extra / static_cast<double>(all.size()), 1);
        transit.RunFor(60s);
    }
    transit.router.standby->SetMessageLimit(Component::kNoLimit);
    transit.RunFor(60s);
}
} // namespace

static uint32_t MeasureLsps(uint32_t lspCount)
{
    Transit transit(lspCount);
    transit.SetUp(transit.shuffled);
    Component &master = transit.router.Master();
    const auto countHeld = [&] { return transit.router.standby->Local()->model.totalPsbCount; };
    {
        BackupMeter meter(transit);
        meter.Measure("batch", [&] {
            transit.router.sim.supervisor.RestartSlave(master.Pid());
            transit.lab.RunUntil([&] { return master.Local()->backup.nsrState == RSVP_NSR_BATCH; }, 10s);
        });
        transit.RunFor(60s);
        meter.Measure("verification", [&] { Verify(master); });
    }
    MeasureAging(transit);
    const uint32_t missing = lspCount - countHeld();
    MeasureSlowStandby(transit);
    return std::max(missing, lspCount - countHeld());
}

uint32_t MeasureBackup(uint32_t lspCount)
{
    hasStandby = true;
    const uint32_t lost = MeasureLsps(lspCount); // two labs at a time would share their identifiers
    return lost + MeasureTree(std::min(lspCount, 10'000u));
}
