// The event loop and the component host.
#include "platform/sim/host.h"

#include <thread>

#include <gtest/gtest.h>

#include "platform/calendar.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/log.h"
#include "platform/sim/registry.h"

using namespace std::chrono_literals;

namespace
{
using Bytes = std::vector<uint8_t>;

// Copies just the payload, whose length comes from the message's envelope, so the result can be
// kept after the handler has returned.
Bytes Payload(const uint8_t *msg)
{
    return Bytes(msg, msg + DMS_MsgLenGet(msg));
}

// A component that keeps what it received.
struct Peer {
    // The handler holds this, so a Peer must not move and has to outlive deliveries. The lists are
    // built after the component, which works because a message never arrives inside a call.
    explicit Peer(Router &router, uint32_t pid = 0)
        : component(router.Add({.pid = pid, .onMessage = [this](const uint8_t *msg) {
                                    received.push_back(Payload(msg));
                                    receiveIds.push_back(DMS_MsgRecvIidGet(msg));
                                }}))
    {
    }
    Component &component;
    std::vector<Bytes> received{};
    std::vector<uint32_t> receiveIds{};
};
} // namespace

// Two components on two routers play ball; each throws back after a time of its own choice.
static std::string PlayForAnHour(uint64_t seed)
{
    // The seed drives loop.Random, the only source of chance in the game.
    Loop loop(Clock::Simulated, seed);
    Router routers[] = {{loop, "A"}, {loop, "B"}};
    std::string trace;
    uint32_t throws = 0;
    Component *players[2];
    for (uint32_t i = 0; i < 2; i++)
        players[i] = &routers[i].Add({.onMessage = [&, i](const uint8_t *msg) {
            trace += std::to_string(i) + "@" + std::to_string(QOD_TickGet()) + " ";
            throws++;
            Bytes ball = Payload(msg);
            // The ball is copied because the message is gone when the wake-up comes. Delays of 0
            // to 99 ms average 49.5 ms, which gives roughly 72,000 throws in an hour, well above
            // the 60,000 checked below.
            loop.After(
                std::chrono::milliseconds(loop.Random() % 100),
                [&, i, ball] { players[i]->Send(players[1 - i]->Cid(), 0x0605, ball); }, players[i]);
        }});
    players[0]->Send(players[1]->Cid(), 0x0605, {1, 2, 3});
    EXPECT_TRUE(loop.RunFor(1h));
    // The simulated clock stops exactly at the end of the span, not at the last event before it.
    EXPECT_EQ(loop.Now(), Loop::kFirstUptime + 1h);
    EXPECT_GT(throws, 60'000u);
    return trace;
}

TEST(Host, TwoRoutersRunTheSameWayForTheSameSeed)
{
    std::string first = PlayForAnHour(1);
    EXPECT_EQ(first, PlayForAnHour(1));
    EXPECT_NE(first, PlayForAnHour(2));
}

TEST(Host, AMessageCarriesItsEnvelope)
{
    Loop loop;
    Router router(loop, "A");
    Peer sender(router);
    bool isSeen = false;
    router.Add({.pid = 0x1001, .cid = 0x2001, .onMessage = [&](const uint8_t *msg) {
                    isSeen = true;
                    EXPECT_EQ(Payload(msg), (Bytes{7, 0}));
                    EXPECT_EQ(DMS_MsgSendCidGet(msg), sender.component.Cid());
                    EXPECT_EQ(DMS_MsgRecvCidGet(msg), 0x2001u);
                    EXPECT_EQ(DMS_ZIB_MSG_GET_INTF(msg), 6);
                    EXPECT_EQ(DMS_ZIB_MSG_GET_SUB_INTF(msg), 5);
                    EXPECT_EQ(DMS_MsgRecvIidGet(msg), 0u);
                    EXPECT_EQ(Loop::Current()->Cid(), 0x2001u);
                }});
    {
        // Makes the sender the current component. The ZIB calls take no sender, so the envelope
        // gets it from here.
        Component::Scope scope(sender.component);
        // Eight bytes are allocated, one is written and two are sent. The receiver sees {7, 0}, so
        // fresh memory reads as zero.
        uint8_t *msg = ZIB_MsgAlloc_F(1, 8, __FILE__, __LINE__);
        msg[0] = 7;
        // 0x0605 carries two numbers, one in each byte: the receiver finds interface 6 and
        // sub-interface 5.
        EXPECT_EQ(ZIB_SEND_MSG(0x1001, 6, 0x0605, msg, 2), ZIB_OK);
        EXPECT_EQ(ZIB_SEND_MSG(0x1001, 6, 0x0605, ZIB_MsgAlloc_F(1, 8, "", 1), 9), ZIB_ERR) << "longer than allocated";
        EXPECT_EQ(ZIB_SEND_MSG(0x1002, 6, 0x0605, ZIB_MsgAlloc_F(1, 8, "", 1), 8), ZIB_ERR) << "no such receiver";
        EXPECT_EQ(ZIB_MsgAlloc_F(1, 0, "", 1), nullptr);
    }
    EXPECT_FALSE(isSeen) << "never inside the call";
    loop.RunReady();
    EXPECT_TRUE(isSeen);
}

TEST(Host, ThePidFollowsTheMaster)
{
    Loop loop;
    Router router(loop, "A");
    Peer sender(router);
    Peer first(router, 0x1001);
    Peer second(router, 0x1001);
    auto sendToPid = [&] { return sender.component.Send(0x1001, 0x0605, {1}); };

    // With two components under one pid, the one added first is the master until told otherwise.
    EXPECT_EQ(sendToPid(), ZIB_OK);
    EXPECT_TRUE(router.SetMaster(0x1001, second.component.Cid()));
    // The receiver is settled when a message is sent. The one already waiting stays with the first
    // copy, so after the run each has got one.
    EXPECT_EQ(sendToPid(), ZIB_OK);
    loop.RunReady();
    EXPECT_EQ(first.received.size(), 1u);
    EXPECT_EQ(second.received.size(), 1u);

    second.component.Kill();
    EXPECT_EQ(sendToPid(), ZIB_ERR) << "the other copy is no master before the supervisor says so";
    // A dead component can't become master, and the refused call leaves the pid without one.
    EXPECT_FALSE(router.SetMaster(0x1001, second.component.Cid()));
    EXPECT_TRUE(router.SetMaster(0x1001, first.component.Cid()));
    EXPECT_EQ(sendToPid(), ZIB_OK);
}

TEST(Host, ACongestedReceiverReleasesTheSendersItRefused)
{
    Loop loop;
    Router router(loop, "A");
    Peer sender(router);
    Peer receiver(router, 0x1001);
    auto send = [&](uint32_t dest) { return sender.component.Send(dest, 0x0605, {1}); };

    // The limit counts waiting messages: four are taken and the fifth is refused, as nothing is
    // delivered before the loop runs.
    receiver.component.SetMessageLimit(4);
    for (int i = 0; i < 4; i++)
        EXPECT_EQ(send(0x1001), ZIB_OK);
    EXPECT_EQ(send(0x1001), ZIB_CONGESTED);
    EXPECT_EQ(send(0x1001), ZIB_CONGESTED);
    EXPECT_EQ(receiver.component.Send(0x1001, 0x0605, {2}), ZIB_OK) << "its own messages are always taken";
    loop.RunReady();
    // Four from the sender and the receiver's own, which passed the limit. The refused ones are
    // dropped, not delivered later.
    EXPECT_EQ(receiver.received.size(), 5u);
    ASSERT_EQ(sender.received.size(), 1u) << "one release, however often it was refused";
    // The release ends in 0x1001, the pid the sender had used.
    EXPECT_EQ(sender.received[0], (Bytes{1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x10, 0x01}));
    // The receive id tells a release from an ordinary message, which has 0.
    EXPECT_EQ(sender.receiveIds[0], 7u);

    // With a limit of 0 even an empty queue refuses. Running the loop makes no room, so a release
    // comes only after the limit is raised.
    receiver.component.SetMessageLimit(0);
    EXPECT_EQ(send(receiver.component.Cid()), ZIB_CONGESTED);
    loop.RunReady();
    EXPECT_EQ(sender.received.size(), 1u);
    receiver.component.SetMessageLimit(Component::kNoLimit);
    loop.RunReady();
    EXPECT_EQ(sender.received.size(), 2u);
}

// --- A component with the two entries of a library ---

namespace
{
// The entries are plain functions without captures, so they share these two variables. Each test
// that uses them has to reset both first.
std::vector<std::string> calls;
// No phase has the number 99, so by default none fails.
uint32_t failingPhase = 99;

// Phases 0 to 2 build the component and phase 3 takes it down. Phase 0 creates the local data and
// so gets none itself, and a second creation is refused with null.
uint32_t Construct(uint32_t phase, uint32_t, uint32_t cid, RSVP_LOCAL_DATA_S *local)
{
    calls.push_back("phase " + std::to_string(phase) + (local ? "" : " without local data"));
    if (phase == 0) {
        EXPECT_NE(ZIB_CompLocalCreate(cid, 64), nullptr);
        EXPECT_EQ(ZIB_CompLocalCreate(cid, 64), nullptr);
    }
    // Destroying a component from its own last phase must not start that phase again: the test
    // expects it in the list just once.
    if (phase == 3)
        Loop::Current()->Destroy(); // under way already
    return phase == failingPhase ? ZIB_ERR : ZIB_OK;
}
uint32_t Receive(uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    calls.push_back("message " + std::to_string(msg[0]));
    EXPECT_EQ(local, Loop::Current()->Local());
    if (msg[0] == 9)
        Loop::Current()->Kill(); // takes effect when this has returned
    // The error has no effect on the component: it goes on running after message 5.
    return ZIB_ERR;
}
constexpr Component::Entry kEntry = {Construct, Receive};
} // namespace

TEST(Host, ConstructsRunsAndDestroysAComponent)
{
    Loop loop;
    LogSink log;
    Router router(loop, "A");
    calls.clear();
    failingPhase = 99;
    Component &component = router.Add({.location = 3, .entry = kEntry});
    // Runs the phases 0, 1 and 2 before it returns, all ahead of the first message.
    EXPECT_EQ(component.Construct(), ZIB_OK);
    component.Send(component.Cid(), 0x0301, {5});
    loop.RunReady();
    {
        Component::Scope scope(component);
        uint32_t value = 0;
        EXPECT_EQ(ZIB_GetEnvValue(ZIB_ENV_LOCATION, &value), ZIB_OK);
        EXPECT_EQ(value, 3u);
        // An unknown variable gives an error and leaves value as it was.
        EXPECT_EQ(ZIB_GetEnvValue(1, &value), ZIB_ERR);
        EXPECT_EQ(value, 3u);
        // Returns ZIB_ERR to its caller and goes on. The text lands both in the log and in the
        // component's own list, with file and line in front.
        EXPECT_EQ(ZIB_Assert("x.cpp", 7, "lost %u", 2u), ZIB_ERR);
        ASSERT_EQ(log.Records().size(), 1u);
        EXPECT_EQ(log.Records().back().text, "x.cpp:7 lost 2");
    }
    // This block is never freed, so that Destroy has something to report with the file, line and
    // size of its allocation.
    Handle memory = QOD_HandleInitializeByCid(component.Cid());
    (void)ZIB_SimpleAlloc_F(memory, 10, "leak.cpp", 4);
    component.Destroy();
    EXPECT_FALSE(component.IsAlive());
    EXPECT_EQ(calls,
              (std::vector<std::string>{"phase 0 without local data", "phase 1", "phase 2", "message 5", "phase 3"}));
    EXPECT_EQ(component.Assertions(),
              (std::vector<std::string>{"x.cpp:7 lost 2", "never freed: leak.cpp:4, 10 bytes"}));

    // The destroyed component can be constructed again. Phase 1 fails, so phase 2 is not run, nor
    // is phase 3 to clean up: two calls and a dead component.
    calls.clear();
    failingPhase = 1;
    EXPECT_EQ(component.Construct(), ZIB_ERR);
    EXPECT_FALSE(component.IsAlive());
    EXPECT_EQ(calls.size(), 2u);
}

TEST(Host, AKilledComponentLeavesNothingBehind)
{
    Loop loop;
    Router router(loop, "A");
    calls.clear();
    failingPhase = 99;
    Component &component = router.Add({.entry = kEntry});
    component.Construct();
    Handle memory = QOD_HandleInitializeByCid(component.Cid());
    (void)ZIB_SimpleAlloc_F(memory, 10, "lost.cpp", 4);
    // The third argument ties the wake-up to the component. It would be due within the 10 s run
    // below, but is dropped with its owner.
    loop.After(
        1s, [] { FAIL() << "a wake-up of a dead component"; }, &component);
    // Message 9 makes the component kill itself. Message 1 already waits behind it and must not be
    // delivered.
    component.Send(component.Cid(), 0x0301, {9});
    component.Send(component.Cid(), 0x0301, {1});
    loop.RunFor(10s);
    EXPECT_FALSE(component.IsAlive());
    // Being last in the list also shows that a kill skips phase 3, unlike Destroy.
    EXPECT_EQ(calls.back(), "message 9");
    // The memory goes with the component even though nothing freed it.
    EXPECT_EQ(component.MemoryBlocks(), std::vector<std::string>{});
}

TEST(Loop, TakesABurstForNoLivelock)
{
    Loop loop;
    uint32_t calls = 0;
    // A million and one calls wait at the same instant. They are many but come to an end, which
    // must not be taken for a standstill of time.
    for (int i = 0; i <= 1'000'000; i++)
        loop.Call([&] { calls++; });
    EXPECT_TRUE(loop.RunFor(1s));
    EXPECT_EQ(calls, 1'000'001u);
}

TEST(Loop, StopsWhenTimeNoLongerMoves)
{
    Loop loop;
    Router router(loop, "A");
    // Each delivery sends the next message to itself with no time passing, so the run can only end
    // by being stopped.
    Component &component =
        router.Add({.pid = 0x1001, .onMessage = [](const uint8_t *) { Loop::Current()->Send(0x1001, 0x0605, {1}); }});
    component.Send(0x1001, 0x0605, {1});
    bool isLate = false;
    loop.After(0s, [&] { isLate = true; });
    EXPECT_FALSE(loop.RunFor(1s));
    EXPECT_TRUE(isLate) << "messages do not keep a wake-up waiting";
    EXPECT_NE(loop.Livelock().find("(interface 6, 5)"), std::string::npos);
    EXPECT_EQ(StrayAssertions().size(), 1u);
    // This list isn't part of the loop, so the expected entry is removed before another test looks
    // at it.
    StrayAssertions().clear();
}

TEST(Loop, EachRunCountsItsOwnDeliveries)
{
    Loop loop;
    Router router(loop, "A");
    uint32_t left = 0;
    Component &component = router.Add({.pid = 0x1001, .onMessage = [&](const uint8_t *) {
                                           // The last message sends no other, so each run delivers
                                           // exactly 400,000 and then falls idle.
                                           if (--left != 0)
                                               Loop::Current()->Send(0x1001, 0x0605, {1});
                                       }});
    // Three runs make 1,200,000 deliveries at the same simulated time. A count kept from one run
    // to the next would add them all up.
    for (int run = 0; run < 3; run++) {
        left = 400'000;
        component.Send(0x1001, 0x0605, {1});
        EXPECT_TRUE(loop.RunReady());
    }
}

TEST(Loop, WakeUpsKeepTheirOrderAndCanBeCancelled)
{
    Loop loop;
    std::string order;
    loop.After(2s, [&] { order += "c"; });
    loop.After(1s, [&] { order += "a"; });
    loop.After(1s, [&] { order += "b"; });
    Loop::WakeUp cancelled = loop.After(1s, [&] { order += "x"; });
    loop.Cancel(cancelled);
    // Cancelling twice is allowed and does nothing more.
    loop.Cancel(cancelled);
    // The condition is checked after each wake-up. The run stops at a, although b is due at the
    // same moment and stays pending.
    EXPECT_TRUE(loop.RunUntil([&] { return order == "a"; }, 10s));
    EXPECT_EQ(loop.Now(), Loop::kFirstUptime + 1s);
    // The condition never holds, so the whole second passes. It ends at 2 s and still includes c,
    // which is due exactly then.
    EXPECT_FALSE(loop.RunUntil([&] { return order == "abcd"; }, 1s));
    EXPECT_EQ(order, "abc");
}

TEST(Loop, ATapMayDropMessages)
{
    Loop loop;
    Router router(loop, "A");
    Peer peer(router);
    // A tap sees each message before its receiver does, and false drops it.
    loop.Tap([](const uint8_t *msg) { return msg[0] != 2; });
    for (uint8_t i = 1; i <= 3; i++)
        peer.component.Send(peer.component.Cid(), 0x0605, {i});
    loop.RunReady();
    EXPECT_EQ(peer.received, (std::vector<Bytes>{{1}, {3}}));
}

TEST(Loop, ATapMayTakeItselfAway)
{
    Loop loop;
    Router router(loop, "A");
    Peer peer(router);
    // The tap replaces itself while it runs and then still reads its captured text, so the loop
    // has to keep the old function alive until it returns. The text isn't empty, so the first
    // message is dropped and the others pass untapped.
    loop.Tap([&, lost = std::string("the first message")](const uint8_t *) {
        loop.Tap(nullptr);
        return lost.empty();
    });
    for (uint8_t i = 1; i <= 3; i++)
        peer.component.Send(peer.component.Cid(), 0x0605, {i});
    loop.RunReady();
    EXPECT_EQ(peer.received, (std::vector<Bytes>{{2}, {3}}));
}

TEST(Loop, ATapMayEndTheReceiver)
{
    Loop loop;
    Router router(loop, "A");
    Peer peer(router);
    // The tap lets message 2 pass but has just killed its receiver. The loop must look again after
    // the tap, and it throws away message 3, which was still waiting.
    loop.Tap([&](const uint8_t *msg) {
        if (msg[0] == 2)
            peer.component.Kill();
        return true;
    });
    for (uint8_t i = 1; i <= 3; i++)
        peer.component.Send(peer.component.Cid(), 0x0605, {i});
    loop.RunReady();
    EXPECT_EQ(peer.received, std::vector<Bytes>{{1}});
    EXPECT_EQ(peer.component.WaitingMessages(), 0u);
}

TEST(Loop, AnotherThreadWakesTheRealClock)
{
    Loop loop(Clock::Real);
    bool isCalled = false;
    // Inject may be called from another thread. The function itself runs in the loop, so isCalled
    // needs no lock.
    std::thread other([&] { loop.Inject([&] { isCalled = true; }); });
    // The 60 s are only an upper limit: the injected call wakes the waiting loop and ends the run
    // early.
    EXPECT_TRUE(loop.RunUntil([&] { return isCalled; }, 60s));
    other.join();
}

TEST(Registry, ForgetsTheBoardsOfARouterThatIsGone)
{
    Loop loop;
    {
        Router router(loop, "A");
        // Adding a component enters its location for the router. The entry has to go with the
        // router, or a later lookup would return a dangling pointer.
        router.Add({.location = 9});
        EXPECT_EQ(Registry::Find<Router>(IdKind::Location, 9), &router);
    }
    EXPECT_EQ(Registry::Find<Router>(IdKind::Location, 9), nullptr);
}

TEST(Registry, EachLoopBeginsEmpty)
{
    int object = 0;
    Loop outer;
    Registry::Put(IdKind::Socket, 1, &object);
    // Number 1 is taken by the entry above, so the next free one is 2.
    EXPECT_EQ(Registry::NewNumber(IdKind::Socket), 2u);
    {
        // A loop brings its own empty registry and hides the outer one while it lives. Loops must
        // therefore end in the reverse order of their start.
        Loop inner;
        EXPECT_EQ(Registry::Find<int>(IdKind::Socket, 1), nullptr);
    }
    EXPECT_EQ(Registry::Find<int>(IdKind::Socket, 1), &object);
    Registry::Remove(IdKind::Socket, 1);
    EXPECT_EQ(Registry::Find<int>(IdKind::Socket, 1), nullptr);
}

TEST(Calendar, AllClocksReadTheLoop)
{
    Loop loop;
    // The uptime starts at 1000 s, so 61.002 s later the clocks read 1061 s and 2 ms.
    loop.RunFor(61'002ms);
    uint32_t ms = 0;
    EXPECT_EQ(QOD_SecondNow(&ms), 1061u);
    EXPECT_EQ(ms, 2u);
    CpuTick tick;
    QOD_GetCpuTick(&tick);
    EXPECT_EQ(QOD_CpuTick2Ms(tick), 1'061'002u);

    Systime now;
    QOD_SystimeGet(&now);
    // Bytes 07 E8 are the year 2024, followed by January 1, 00:01:01; the last four hold the 2 ms.
    // The calendar thus starts at midnight, apart from the uptime.
    EXPECT_EQ(Bytes(now.bytes, now.bytes + 12), (Bytes{0x07, 0xE8, 1, 1, 0, 1, 1, 0, 0, 0, 0, 2}));
    uint32_t sec = 0;
    ZIB_GetSystemTime(&sec, nullptr);
    EXPECT_EQ(sec, QOD_SystimeSecSince1970(&now));

    Systime leap; // 2024-02-29 12:00:00
    ZIB_Second2GMT(1709208000, &leap);
    EXPECT_EQ(Bytes(leap.bytes, leap.bytes + 8), (Bytes{0x07, 0xE8, 2, 29, 12, 0, 0, 0}));
    // Only whole seconds count. The start is 2 ms past its second, so the last second isn't full
    // and is left out.
    EXPECT_EQ(QOD_SystimeRelSecCal(&now, &leap), 1709208000 - sec - 1) << "2 ms short of a whole second";
    // A span that would be negative gives 0, so the earlier time has to come first.
    EXPECT_EQ(QOD_SystimeRelSecCal(&leap, &now), 0u);
    // 0 when the first time is the later one, 1 when it is the earlier one, and 2 when a date
    // doesn't exist.
    EXPECT_EQ(QOD_SystimeCompare(&leap, &now), 0u);
    EXPECT_EQ(QOD_SystimeCompare(&now, &leap), 1u);
    leap.bytes[0] = 0x07;
    leap.bytes[1] = 0xE7; // there is no such day in 2023
    EXPECT_EQ(QOD_SystimeCompare(&now, &leap), 2u);
}
