// What the standby copy costs a router with N LSPs: its first batch, a verification of all that it holds, and ten
// minutes in which it takes nothing while every LSP changes ten times.
#include "basic/model/rsvp_bas_data_walk.h"
#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "include/rsvp_local.h"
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

uint32_t MeasureBackup(uint32_t lspCount)
{
    hasStandby = true;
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
        meter.Measure("verification", [&] {
            const Component::Scope scope(master);
            RSVP_HA_RunNsrFsm(RSVP_NSR_EV_VERIFY, master.Local());
        });
    }
    transit.RunFor(60s);
    const uint32_t missing = lspCount - countHeld();
    MeasureSlowStandby(transit);
    return std::max(missing, lspCount - countHeld());
}
