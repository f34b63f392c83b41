// What the verdict must not take for a fault.
#include <gtest/gtest.h>

#include "lab/configure.h"
#include "lab/lab.h"
#include "lab/trace.h"
#include "platform/host.h"
#include "tests/random/verdict.h"
#include "tests/support/instances.h"
#include "tests/support/other_router.h"
#include "tests/support/standby_copy.h"

using namespace std::chrono_literals;

// B has gone over to its own detour. That of A still merges at E, and leads on through X, which runs no instance.
TEST(Verdict, LetsARouterOfAnotherMakeHoldWhatADetourNeeds)
{
    Lab lab("A-B-E-X-C A-E B-C", {.isAtWork = false});
    ConfigureAll(lab, GlobalConfig{.detour = true});
    const OtherRouter x(lab, "X");
    lab.Start();
    const FastReroute wish{.methods = FastReroute::kOneToOne};
    const Lsp lsp = lab["A"].tem.Create(Protected({.to = "C", .via = "B-E-X"}, wish));
    lab.RunFor(10s);
    lab.Between("B", "E").Down();
    lab.RunFor(10s);
    EXPECT_EQ(lab.Trace(lsp), "A > B 2000 > C 5000");
    EXPECT_EQ(TraceBackup(lab, lab["A"], lsp), "A > E 3000 > X 4001 > C 5000");
    EXPECT_EQ(FaultsAfterQuietSpell(lab, 30s, [] {}), "");
}

// B's first instance starts while the link to A passes to it. The former owner tells it of A's Path, and loses that
// with its master. A's next Path comes to the first instance. When A is silent, nothing times the tree there.
TEST(Verdict, LetsATreeAwaitItsPathAtTheNewOwnerOfAnInterface)
{
    for (const bool isSilent : {false, true}) {
        SCOPED_TRACE(isSilent);
        Lab lab("A-B-C", {.hasStandby = true, .instances = {"B: A"}});
        EnableTrees(lab);
        lab["A"].tem.CreateTree({}, {{.to = "C"}});
        lab.Settle();
        LabRouter &b = lab["B"];
        b.first.Destroy();
        b.standby->Destroy();
        PassInterface(b, 2, 0);
        lab.RunFor(50ms);
        b.sim.supervisor.Start(b.first, b.standby);
        lab.RunFor(20ms);
        b.sim.supervisor.SwitchOver(b.instances[1].Pid());
        if (isSilent)
            lab.Between("A", "B").OnPacket([](const PacketEvent &) { return kDrop; });
        lab.RunFor(10s);
        EXPECT_EQ(BrokenRules(lab), "");
        lab.RunFor(3min);
        EXPECT_EQ(BrokenRules(lab).find("without a lifetime") != std::string::npos, isSilent);
    }
}

// In B, each tear passes from the instance with the link to A to the one with the LSPs that have detours, and waits
// while that is busy. When the second tear waits, the first one has come through, or is stuck.
TEST(Verdict, GivesEachTearTimeToPassBetweenInstances)
{
    for (const bool isStuck : {false, true}) {
        SCOPED_TRACE(isStuck);
        Lab lab("A-B-C", {.instances = {"B: A"}, .isAtWork = false});
        ConfigureAll(lab, GlobalConfig{.detour = true});
        lab.Start();
        const FastReroute wish{.methods = FastReroute::kOneToOne};
        const Lsp first = lab["A"].tem.Create(Protected({.to = "C", .tunnel = 1}, wish));
        const Lsp second = lab["A"].tem.Create(Protected({.to = "C", .tunnel = 2}, wish));
        lab.RunFor(10s);
        const auto limit = [&lab](uint32_t messages) { lab["B"].first.SetMessageLimit(messages); };
        limit(0);
        lab["A"].tem.Delete(first);
        lab.RunFor(1500us);
        lab["A"].tem.Delete(second);
        if (!isStuck) {
            lab.world.loop.After(200us, [&] { limit(Component::kNoLimit); });
            lab.world.loop.After(800us, [&] { limit(0); });
        }
        EXPECT_EQ(BrokenRules(lab),
                  isStuck ? "B: tunnel 1 lsp 1 has path state without a lifetime from 10.0.1.1 at 10.0.1.2\n" : "");
    }
}

// The standby hears of a new LSP some microseconds after it has come up, or never.
TEST(Verdict, GivesAnUpdateTimeToReachTheStandby)
{
    for (const bool isLost : {false, true}) {
        SCOPED_TRACE(isLost);
        Lab lab("A-B", {.hasStandby = true});
        LabRouter &a = lab["A"];
        lab.world.loop.Tap([&](const uint8_t *msg) { return !isLost || DMS_MsgRecvCidGet(msg) != a.standby->Cid(); });
        a.tem.Create({.to = "B"});
        EXPECT_TRUE(lab.RunUntil([&] { return !CompareCopies(a).empty(); }, 1s));
        EXPECT_EQ(DifferencesOfCopies(lab).empty(), !isLost);
        lab.world.loop.Tap(nullptr);
    }
}
