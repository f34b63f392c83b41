// What the standby copy costs a router with N LSPs: its first batch, verifications of all that it holds, and ten
// minutes in which it takes nothing while every LSP changes ten times. Then the same for the leaves of one large tree.
//
// Batches and verifications are measured in several equal runs, and each dispatch counts with its shortest time.
#include "basic/model/rsvp_bas_data_walk.h"
#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "bench/scale/tree.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "include/rsvp_local.h"
#include "platform/host.h"
#include "platform/sim/memory.h"

using namespace std::chrono_literals;

namespace
{
// Counts all runs, including the one whose lab is kept for the later measurements.
constexpr int kEqualRuns = 3;

struct Traffic { // from the master to the standby
    double messages;
    double bytes;
};

// 'taken' is read from the loop's clock, whereas 'sent' and 'applied' are processor time. A phase
// can therefore take a minute here and cost only milliseconds.
struct Phase {
    std::string name;
    Traffic traffic;
    Loop::Time taken;
    Nanoseconds sent; // processor time of the master
    Nanoseconds applied;
    DispatchMeter::Dispatches ofMaster;
    DispatchMeter::Dispatches ofStandby;
};

class BackupMeter
{
  public:
    // The router must have a standby, as it is dereferenced here. The members are initialised in
    // the order of their declaration, so 'standby' has to stay declared before 'applying', which
    // is built from it.
    explicit BackupMeter(Transit &measured)
        : transit(measured), standby(*measured.router.standby), sending(measured.router.Master()), applying(standby)
    {
        sending.NameHandlers();
        applying.NameHandlers();
        transit.lab.world.loop.Tap([this](const uint8_t *message) {
            constexpr uint8_t kBackupPartner = 50; // sub-interface
            // Only what is addressed to the standby counts; its answers to the master have another
            // receiver and are left out.
            if (DMS_ZIB_MSG_GET_SUB_INTF(message) == kBackupPartner && DMS_MsgRecvCidGet(message) == standby.Cid()) {
                traffic.messages++;
                traffic.bytes += DMS_MsgLenGet(message);
            }
            return true;
        });
    }
    // The tap holds 'this', so it has to go before the meter does.
    ~BackupMeter() { transit.lab.world.loop.Tap(nullptr); }

    Phase Measure(const std::string &name, const std::function<void()> &work)
    {
        traffic = {};
        const Loop::Time start = transit.lab.world.loop.Now();
        Nanoseconds applied{};
        // The two meters are nested so that the work runs once and is timed for both components.
        // The inner result leaves through 'applied', the outer one is returned.
        const Nanoseconds sent = sending.Of([&] { applied = applying.Of(work); });
        return {name,
                traffic,
                transit.lab.world.loop.Now() - start,
                sent,
                applied,
                sending.TakeLong(),
                applying.TakeLong()};
    }

  private:
    Transit &transit;
    Component &standby;
    DispatchMeter sending;
    DispatchMeter applying;
    Traffic traffic{};
};

void Print(const Phase &phase)
{
    const auto print = [&](const char *what, double value, int decimals = 0) {
        PrintFigure((phase.name + what).c_str(), value, decimals);
    };
    // The name of the phase and the suffix make up the name of the figure, such as batch_messages.
    print("_messages", phase.traffic.messages);
    print("_megabytes", phase.traffic.bytes / 1e6, 1);
    print("_master_ms", phase.sent / 1ms);
    print("_standby_ms", phase.applied / 1ms);
    print("_seconds", std::chrono::duration<double>(phase.taken).count(), 1);
}

// This only raises the event. The caller has to run the loop afterwards until the state it waits
// for is reached.
void Verify(Component &master)
{
    const Component::Scope scope(master);
    RSVP_HA_RunNsrFsm(RSVP_NSR_EV_VERIFY, master.Local());
}

void VerifyOwnState(Component &master)
{
    const Component::Scope scope(master);
    RSVP_HA_StartRsvpDiInternalSmooth(0, master.Local());
}

// With 1,000 LSPs set up and 998 held by the standby this gives 2. The subtraction is unsigned, so
// a surplus does not pass for zero either: one LSP too many gives 4,294,967,295.
uint32_t CountMissing(const Transit &transit)
{
    return static_cast<uint32_t>(transit.shuffled.size()) - transit.router.standby->Local()->model.totalPsbCount;
}

// A batch and a verification; after each the standby looks at all that it holds. Then the master verifies its own
// state.
std::vector<Phase> MeasureBatches(Transit &transit)
{
    Component &master = transit.router.Master();
    const auto finish = [&] {
        transit.lab.RunUntil([&] { return master.Local()->backup.nsrState == RSVP_NSR_PROTECT; }, 10h);
    };
    const auto age = [&] { transit.RunFor(60s); };
    BackupMeter meter(transit);
    // Every run adds the same phases in the same order, because KeepShorter pairs them by their
    // index.
    std::vector<Phase> phases;
    phases.push_back(meter.Measure("batch", [&] {
        transit.router.sim.supervisor.RestartSlave(master.Pid());
        // The wait for the batch to begin must come before finish(). The state may still be
        // RSVP_NSR_PROTECT from before the restart, and finish() would then return at once with
        // nothing measured.
        transit.lab.RunUntil([&] { return master.Local()->backup.nsrState == RSVP_NSR_BATCH; }, 10s);
        finish();
    }));
    phases.push_back(meter.Measure("aging_after_batch", age));
    phases.push_back(meter.Measure("verification", [&] {
        Verify(master);
        finish();
    }));
    phases.push_back(meter.Measure("aging", age));
    phases.push_back(meter.Measure("own_verification", [&] {
        VerifyOwnState(master);
        // There is no state to wait for here as in the other verification, so the phase is simply
        // given the 60 seconds of age().
        age();
    }));
    return phases;
}

// Ten verifications must not cost the standby memory.
void MeasureGrowth(Transit &transit)
{
    constexpr int kVerifications = 10;
    const Component &standby = *transit.router.standby;
    // MeasureBatches has run on this lab before, so the standby already holds its copy and the
    // first batch does not count as growth.
    const auto before = static_cast<double>(AllocatedBytes(standby.Cid()));
    for (int i = 0; i < kVerifications; i++) {
        Verify(transit.router.Master());
        transit.lab.RunUntil([&] { return standby.Local()->peers.HaCommState == RSVP_HA_COMM_STALE; }, 10h);
        transit.RunFor(60s);
    }
    const auto after = static_cast<double>(AllocatedBytes(standby.Cid()));
    PrintFigure("standby_bytes_per_lsp", before / static_cast<double>(transit.shuffled.size()));
    // Both values became double before the subtraction, so memory that shrank prints as a negative
    // number instead of wrapping round.
    PrintFigure("standby_growth_bytes_after_ten_verifications", after - before);
}

// Half of the LSPs are torn down and set up again in each round, the others change.
void MeasureSlowStandby(Transit &transit)
{
    constexpr int kRounds = 10;
    Component &master = transit.router.Master();
    const Numbers all = transit.shuffled;
    // A view into 'shuffled', not a copy. An odd count rounds down: of 1,001 LSPs, 500 are torn
    // down.
    const Numbers half = all.first(all.size() / 2);
    const auto before = static_cast<double>(AllocatedBytes(master.Cid()));
    transit.router.standby->SetMessageLimit(0);
    for (int round = 1; round <= kRounds; round++) {
        transit.TearDown(half);
        transit.SetUp(half);
        {
            // The scope ends with this block, before the loop runs again.
            const Component::Scope scope(master);
            RSVP_LOCAL_DATA_S *local = master.Local();
            for (RSVP_SESSIONENTRY_S &session : local->model.sessionTree)
                RSVP_ForEachPsb(&session, local, [=](RSVP_PSB_S *psb) { RSVP_HA_RealBkpUpdateLsp(psb, local); });
        }
        // Taken before the 60 seconds go by, so it includes what this round has just added.
        // Comparing round 1 with round 10 shows whether the cost grows with the number of changes
        // or only with that of the LSPs.
        const double extra = static_cast<double>(AllocatedBytes(master.Cid())) - before;
        if (round == 1 || round == kRounds)
            PrintFigure(("slow_standby_bytes_per_lsp_after_" + std::to_string(round)).c_str(),
                        extra / static_cast<double>(all.size()), 1);
        transit.RunFor(60s);
    }
    // The limit is lifted and the standby gets a minute to catch up, because the caller counts the
    // missing LSPs once more afterwards.
    transit.router.standby->SetMessageLimit(Component::kNoLimit);
    transit.RunFor(60s);
}

std::vector<Phase> MeasureBatchesOnce(uint32_t lspCount)
{
    Transit transit(lspCount);
    transit.SetUp(transit.shuffled);
    return MeasureBatches(transit);
}

// Only the dispatches are merged. Traffic and times stay those of the first run, and 'again' needs
// at least as many phases as 'phases'.
void KeepShorter(std::vector<Phase> &phases, const std::vector<Phase> &again)
{
    for (size_t i = 0; i < phases.size(); i++) {
        phases[i].ofMaster = ShorterOfBoth(phases[i].ofMaster, again[i].ofMaster);
        phases[i].ofStandby = ShorterOfBoth(phases[i].ofStandby, again[i].ofStandby);
    }
}

void PrintLongest(const std::string &what, const DispatchMeter::Dispatches &dispatches)
{
    PrintFigure(what.c_str(), Longest(dispatches) / 1us);
    PrintHistogram(dispatches);
}

uint32_t MeasureLsps(uint32_t lspCount)
{
    std::vector<Phase> phases = MeasureBatchesOnce(lspCount); // two labs at a time would share their identifiers
    std::ranges::for_each(phases, Print);
    // Starts at 2 because one run is done and another follows below: with kEqualRuns at 3 that
    // makes 1 + 1 + 1.
    for (int run = 2; run < kEqualRuns; run++)
        KeepShorter(phases, MeasureBatchesOnce(lspCount));
    // The last run keeps its lab, since MeasureGrowth and MeasureSlowStandby need a router and a
    // standby that are already filled.
    Transit transit(lspCount);
    transit.SetUp(transit.shuffled);
    KeepShorter(phases, MeasureBatches(transit));
    for (const Phase &phase : phases) {
        PrintLongest(phase.name + "_longest_dispatch_us_of_the_master", phase.ofMaster);
        PrintLongest(phase.name + "_longest_dispatch_us_of_the_standby", phase.ofStandby);
    }
    MeasureGrowth(transit);
    const uint32_t missing = CountMissing(transit);
    MeasureSlowStandby(transit);
    // The larger of the two counts, so that an LSP missing before the slow phase is still reported
    // if the standby regained it later, and one missing both times is not counted twice.
    return std::max(missing, CountMissing(transit));
}

struct TreeRun {
    double leaves;
    Nanoseconds first;    // the standby's time for a batch
    Nanoseconds repeated; // and for a verification
    DispatchMeter::Dispatches dispatches;
    uint32_t missing;
};

TreeRun MeasureTreeOnce(uint32_t leafCount)
{
    TreeNetwork network(leafCount);
    Lab &lab = network.lab;
    LabRouter &router = lab["B"];
    Component &standby = *router.standby;
    DispatchMeter applying(standby);
    applying.NameHandlers();
    const Nanoseconds first = applying.Of([&] {
        router.sim.supervisor.RestartSlave(router.first.Pid());
        lab.Settle();
    });
    const Nanoseconds repeated = applying.Of([&] {
        Verify(router.Master());
        lab.RunUntil([&] { return standby.Local()->peers.HaCommState == RSVP_HA_COMM_STALE; }, 10h);
        // This minute lies within the measured work, so 'repeated' includes what the standby does
        // after the verification as well.
        lab.RunFor(60s);
    });
    // The standby is expected to hold one PSB more than the leaves asked for: 1,001 for 1,000. The
    // divisor for the times per leaf is the count that the router itself reports.
    return {static_cast<double>(router.lsc.LeafCount(network.tree)), first, repeated, applying.TakeLong(),
            leafCount + 1 - standby.Local()->model.totalPsbCount};
}

uint32_t MeasureTree(uint32_t leafCount)
{
    TreeRun tree = MeasureTreeOnce(leafCount);
    // Starts at 1, as the first run is already in 'tree', which also supplies the times and the
    // missing count.
    for (int run = 1; run < kEqualRuns; run++)
        tree.dispatches = ShorterOfBoth(tree.dispatches, MeasureTreeOnce(leafCount).dispatches);
    PrintFigure("tree_leaves", tree.leaves);
    PrintFigure("tree_us_per_leaf", tree.first / 1us / tree.leaves, 1);
    PrintFigure("tree_us_per_leaf_again", tree.repeated / 1us / tree.leaves, 1);
    PrintLongest("tree_longest_dispatch_us_of_the_standby", tree.dispatches);
    return tree.missing;
}
} // namespace

uint32_t MeasureBackup(uint32_t lspCount)
{
    // Must be set before the first Transit or TreeNetwork is built, as the measurements
    // dereference the standby.
    hasStandby = true;
    const uint32_t lost = MeasureLsps(lspCount);
    // The tree is capped: 5,000 LSPs give 5,000 leaves, 100,000 give 10,000.
    return lost + MeasureTree(std::min(lspCount, 10'000u));
}
