// Data between the components of different routers.
#include "platform/dix.h"

#include <gtest/gtest.h>

#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/world.h"

using namespace std::chrono_literals;

namespace
{
// One component with its own access to the exchange of its router. The log comes before the
// component that writes it, and the component before lib, which needs its Cid.
struct Site {
    SimRouter &router;
    std::string log{};
    Component &component = router.Add({.onMessage = [this](const uint8_t *msg) {
        DIX_MSG_S parsed{};
        EXPECT_EQ(DIXLIB_ParseMsg(msg, &parsed), 0u);
        log += std::to_string(parsed.type) + ":" + AddressText(parsed.peer) + "=" + std::to_string(parsed.value) + " ";
    }});
    void *lib = DIXLIB_Init(component.Cid(), router.exchange.Pid(), QOD_HandleInitializeByCid(component.Cid()));

    void Advertise(uint32_t peer)
    {
        const DIX_PEER_S to = {router.node.routerId, peer, 0};
        EXPECT_EQ(DIXLIB_AdvertiseServiceOnPeer(lib, 26, &to), 0u);
    }
    void Send(uint32_t peer, uint32_t len)
    {
        const Bytes data(len);
        const DIX_PEER_S to = {router.node.routerId, peer, 0};
        // Up to 2048 bytes are accepted and one more is refused. Acceptance promises no delivery:
        // data for a peer that can't receive is lost without an error.
        EXPECT_EQ(DIXLIB_SendDataThroughPeer(lib, 26, &to, data.data(), len), len > 2048 ? 1u : 0u);
    }
};
} // namespace

TEST(PeerExchange, DataFlowsWhileTheFarSideCanReceive)
{
    World world;
    Site a{world.Router("A", "1.1.1.1")};
    Site b{world.Router("B", "2.2.2.2")};
    Link &link = world.Link(a.router, "10.0.0.1/30", b.router, "10.0.0.2/30");
    const auto take = [&](Site &site) {
        // Taking the log empties it, so every expectation covers only what came since the last
        // one.
        world.RunReady();
        return std::exchange(site.log, {});
    };

    a.Advertise(0x01010101);
    EXPECT_EQ(take(a), "0:1.1.1.1=0 2:1.1.1.1=1 ");
    a.Advertise(0x02020202);
    // Only the advertisement is confirmed. The message of type 2 with value 1 follows once B has
    // advertised as well.
    EXPECT_EQ(take(a), "0:2.2.2.2=0 ");
    a.Send(0x02020202, 5); // nobody there yet
    b.Advertise(0x02020202);
    EXPECT_EQ(take(a), "2:2.2.2.2=1 ");
    EXPECT_EQ(take(b), "0:2.2.2.2=0 2:2.2.2.2=1 ");
    a.Send(0x02020202, 2048);
    a.Send(0x02020202, 2049);
    // Type 4 carries the length as its value. Neither the early 5 bytes nor the refused 2049 show
    // up.
    EXPECT_EQ(take(b), "4:1.1.1.1=2048 ");

    link.Down();
    a.Send(0x02020202, 5);
    EXPECT_EQ(take(a), "2:2.2.2.2=0 ");
    // What was sent over the cut link isn't kept for later either: B stays without it after the
    // link is back.
    EXPECT_EQ(take(b), "");
    link.Up();
    EXPECT_EQ(take(a), "2:2.2.2.2=1 ");
    b.component.Kill();
    EXPECT_EQ(take(a), "2:2.2.2.2=0 "); // its advertisement has gone with it

    a.Advertise(0x09090909); // no router has it: the answer takes its time
    EXPECT_EQ(take(a), "");
    world.RunFor(1s);
    EXPECT_EQ(take(a), "0:9.9.9.9=2 ");
}
