// Sockets, pipes, message buffers and the ways that packets take between routers.
#include "tests/platform/talker.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace
{
// A - B - C in a line. A sends, the others have a talker with a socket for their router address.
struct Line {
    // The members are built in this order, as routers need the world, links need routers and
    // talkers need both. B therefore has interface 2 towards A and 3 towards C.
    World world;
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    SimRouter &c = world.Router("C", "3.3.3.3");
    Link &ab = world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30");
    Link &bc = world.Link(b, "10.0.1.1/30", c, "10.0.1.2/30");
    Talker sender{a};
    Talker transit{b};
    Talker egress{c};
    // Opened for address 0, which makes it A's global socket.
    Talker::SocketHandle out = sender.Open(0);
};
// Addresses are numbers with the first octet on top. For link addresses the owner comes first and
// the neighbour second: kBc is B's address on the link to C.
constexpr uint32_t kA = 0x01010101;
constexpr uint32_t kB = 0x02020202;
constexpr uint32_t kC = 0x03030303;
constexpr uint32_t kAb = 0x0A000001; // A's address on the link to B
constexpr uint32_t kBa = 0x0A000002;
constexpr uint32_t kBc = 0x0A000101;
constexpr uint32_t kCb = 0x0A000102;

// Names interface and neighbour for a packet, independently of the destination in its header.
SOCK_CTRL_S Through(uint32_t outIfIndex, uint32_t nextHop)
{
    return {.nextHop = nextHop, .outIfIndex = outIfIndex};
}
} // namespace

TEST(Sockets, PacketsFindTheirSocket)
{
    // A bound global socket gets packets with router alert wherever they go, and packets for B's
    // own addresses that have no socket. Unbound it gets nothing, and an alert for somebody else
    // does not keep a packet from being forwarded.
    const struct {
        const char *name;
        bool hasRouterAlert;
        uint32_t destination;
        bool isBound;
        uint32_t socket; // where B gets it; 1: nowhere
        uint32_t atC;    // packets that C gets
    } rows[] = {
        {"alert, for somebody else, bound", true, kC, true, 0, 0},
        {"alert, for somebody else, not bound: forwarded", true, kC, false, 1, 1},
        {"alert, for B, bound", true, kB, true, 0, 0},
        {"alert, for B, not bound", true, kB, false, kB, 0},
        {"no alert, for B's router address", false, kB, true, kB, 0},
        {"no alert, for an address without a socket, bound", false, kBa, true, 0, 0},
        {"no alert, for an address without a socket, not bound", false, kBa, false, 1, 0},
        {"no alert, for somebody else", false, kC, true, 1, 1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        // A new network for each row keeps sockets and packets of the row before out of the
        // counts.
        Line line;
        const auto global = line.transit.Open(0);
        line.transit.Open(kB);
        line.egress.Open(kC);
        // Interface 2 is where the packets from A come in.
        if (row.isBound)
            line.transit.Bind(global, 2);

        const Bytes packet = MakePacket({kA, row.destination, row.hasRouterAlert});
        EXPECT_EQ(line.sender.Send(line.out, packet, Through(2, kBa)), 0u);
        line.world.RunFor(1s);

        ASSERT_EQ(line.transit.packets.size(), row.socket == 1 ? 0 : 1);
        // B must see the packet byte for byte as it was sent, with the interface on which it
        // arrived.
        if (row.socket != 1) {
            EXPECT_EQ(line.transit.packets[0], (Talker::Received{row.socket, 2, packet}));
        }
        ASSERT_EQ(line.egress.packets.size(), row.atC);
        if (row.atC != 0) { // one hop less to live, and the checksum right again
            EXPECT_EQ(line.egress.packets[0].bytes, MakePacket({kA, kC, row.hasRouterAlert, 254}));
        }
        EXPECT_TRUE(line.world.Leaks().empty());
    }
}

TEST(Sockets, DamagedPacketsAndThoseAtTheirEndAreDropped)
{
    Line line;
    line.egress.Open(kC);
    line.transit.Open(kBa);
    // Byte 12 belongs to the source address. With one bit changed the header checksum no longer
    // fits.
    Bytes badSum = MakePacket({kA, kBa, false});
    badSum[12] ^= 1;
    // One byte is missing at the end, so the total length in the header says more than there is.
    Bytes badLength = MakePacket({kA, kBa, false});
    badLength.pop_back();
    // 0x4F claims a header of 15 words, 60 bytes, while the packet has 20.
    Bytes shortHeader = {0x4F, 0, 0, 20, 0, 0, 0, 0, 9, 46, 0, 0, 1, 1, 1, 1, 10, 0, 0, 2};
    for (const Bytes &packet : {badSum, badLength, shortHeader, Bytes{0x45}})
        line.sender.Send(line.out, packet, Through(2, kBa));
    // With a time to live of 1, B may not forward the packet to C. The header itself is sound, so
    // it counts as unclaimed and not as malformed.
    line.sender.Send(line.out, MakePacket({kA, kC, false, 1}), Through(2, kBa));
    line.world.RunFor(1s);
    EXPECT_EQ(line.b.sockets.Count().malformed, 4u);
    EXPECT_EQ(line.b.sockets.Count().unclaimed, 1u);
    EXPECT_TRUE(line.transit.packets.empty() && line.egress.packets.empty());
}

TEST(Sockets, BypassTakesThePacketToTheMergePointUnseen)
{
    Line line;
    // D is the detour: A reaches it over interface 3, and it leads to interface 4 of B.
    SimRouter &d = line.world.Router("D", "4.4.4.4");
    line.world.Link(line.a, "10.0.2.1/30", d, "10.0.2.2/30");
    line.world.Link(d, "10.0.3.1/30", line.b, "10.0.3.2/30");
    Talker other(d);
    // D listens for packets with router alert on the detour. Those in the bypass must pass it
    // unseen, so this talker has to stay empty.
    const auto watching = other.Open(0);
    other.Bind(watching, 2);
    const auto global = line.transit.Open(0);
    line.transit.Bind(global, 2);
    line.transit.Bind(global, 4);
    line.ab.Down();

    // No tunnel has been set on A yet, so the number 12 need not name one: the packet finds its
    // own way to the next hop.
    SOCK_CTRL_S ctrl{.flags = 1, .sendKind = 3, .bypassTunnel = 12, .nextHop = kB, .outIfIndex = 2};
    const Bytes packet = MakePacket({kA, kC});
    line.sender.Send(line.out, packet, ctrl);
    ctrl.nextHop = kBa; // the address on the link that is cut
    line.sender.Send(line.out, packet, ctrl);
    line.world.RunFor(1s);
    // Both packets come in over D and are unchanged, as the hops of the bypass do not count in
    // them.
    EXPECT_EQ(line.transit.packets, (std::vector<Talker::Received>{{0, 4, packet}, {0, 4, packet}}));

    line.ab.Up();
    // The delay keeps the packet on the detour long enough for the cut below to come in between.
    d.node.interfaces[1]->link->Delay(10ms);
    line.a.node.Find(2)->isEnabled = false; // the way leads over D all the same
    line.world.network.Changed();
    line.sender.Send(line.out, packet, ctrl);
    line.world.RunFor(5ms);
    // The packet travels over D, so cutting the direct link must not touch it.
    line.ab.Down(); // on its way
    line.world.RunFor(1s);
    ASSERT_EQ(line.transit.packets.size(), 3u);
    EXPECT_EQ(line.transit.packets[2].ifIndex, 4u);

    // Once tunnels are known, only the one that is named carries the packet, and only while it is up.
    line.a.sockets.SetTunnel(13, *line.world.network.Route(line.a.node, line.b.node));
    // Still names tunnel 12, which is unknown now that 13 is set, so this packet is lost.
    line.sender.Send(line.out, packet, ctrl);
    ctrl.bypassTunnel = 13;
    line.sender.Send(line.out, packet, ctrl);
    line.world.RunFor(1s);
    line.a.sockets.RemoveTunnel(13);
    // Tunnel 13 is gone again, and the packet does not fall back to another way.
    line.sender.Send(line.out, packet, ctrl);
    line.world.RunFor(1s);
    // Three had arrived before. Of the last three packets only the one sent while 13 was set is
    // added.
    EXPECT_EQ(line.transit.packets.size(), 4u);
    EXPECT_TRUE(other.packets.empty());
}

TEST(Sockets, AfterASwitchoverTheOtherCopyReceives)
{
    Line line;
    Talker &master = line.transit;
    // The second copy is created with the Pid of the first, so it can attach to the socket that
    // the master opened.
    Talker slave(line.b, master.component.Pid());
    const auto socket = master.Open(kB);
    const SOCK_FD_S fd = {socket.id, socket.pipe};
    // Attaching alone does not make the copy receive; packets still go to the master.
    EXPECT_EQ(SOCK_AttachSocket2(&fd, kB, 1, &slave.app, 5), 0u);
    line.world.RunReady();
    EXPECT_EQ(slave.answers.back().type, SOCK_MSG_ATTACHED);
    (void)ZIB_PipeOpen(slave.component.Cid(), slave.app.sockPid, socket.id);

    const auto send = [&] {
        line.sender.Send(line.out, MakePacket({kA, kB, false}), Through(2, kBa));
        line.world.RunFor(100ms);
    };
    // The slave is attached by now, yet the master gets this packet.
    send();
    EXPECT_EQ(master.packets.size(), 1u);
    master.component.Kill();
    send(); // nobody is active now
    EXPECT_EQ(slave.packets.size(), 0u);

    const SOCK_FD_S none = {0, 0};
    // The notice makes the slave the active copy. The answer comes back with the same sequence
    // number, 6.
    EXPECT_EQ(SOCK_SyncEventNotify2(&none, 9, &slave.app, 6), 0u);
    send();
    EXPECT_EQ(slave.answers.back().type, SOCK_MSG_SWITCHED);
    EXPECT_EQ(slave.answers.back().sequence, 6u);
    // Only the packet sent after the switch arrives. The one sent while nobody was active was not
    // kept.
    EXPECT_EQ(slave.packets.size(), 1u);

    EXPECT_EQ(slave.Open(kB).id, socket.id); // what its predecessor had already
    send();
    EXPECT_EQ(slave.packets.size(), 2u);
    // With both copies gone the socket goes too, and the address no longer has one.
    slave.component.Kill();
    EXPECT_EQ(line.b.sockets.SocketOf(slave.component.Pid(), kB), SOCK_NONE);
}

TEST(Sockets, WrongUseIsRefusedAndChangesNothing)
{
    Line line;
    Talker &user = line.transit;
    // Six options are needed: five are refused below.
    const SOCK_OPTION_S values[6] = {};
    const SOCK_BUF_S options = {values, sizeof(values)};
    const SOCK_BUF_S fewOptions = {values, 5 * sizeof(SOCK_OPTION_S)};
    const SOCK_CREATE_S create{.family = 2, .localAddr = kB, .protocol = 46};
    const SOCK_CREATE_S tcp{.family = 2, .localAddr = kB, .protocol = 6};
    // Each of the four calls has one thing wrong: 1 instead of 3 as the second argument, protocol
    // 6, an address that differs from the one in the request, and too few options.
    EXPECT_EQ(SOCK_CreateSocketEx2(kB, 1, &create, &options, &user.app, 1), 1u);
    EXPECT_EQ(SOCK_CreateSocketEx2(kB, 3, &tcp, &options, &user.app, 1), 1u);
    EXPECT_EQ(SOCK_CreateSocketEx2(kBa, 3, &create, &options, &user.app, 1), 1u); // another address
    EXPECT_EQ(SOCK_CreateSocketEx2(kB, 3, &create, &fewOptions, &user.app, 1), 1u);
    const uint8_t block[52] = {};
    // The block has 52 bytes, and a length of 51 is refused.
    EXPECT_EQ(SOCK_AppRegisterWithTlv(&user.app, 1, block, 51), 1u);
    // A refusal can come a second late, so the test waits longer than that before it expects no
    // answer at all.
    line.world.RunFor(2s);
    EXPECT_TRUE(user.answers.empty());
    EXPECT_EQ(line.b.sockets.SocketOf(user.component.Pid(), kB), SOCK_NONE);

    const auto socket = user.Open(kB);
    const SOCK_FD_S fd = {socket.id, socket.pipe};
    // Closing the socket does not close its pipe. The owner has to do that separately, and until
    // then the pipe is listed as a leak.
    EXPECT_EQ(SOCK_CloseSocket2_fl(kB, &fd, &user.app, 2, {}, __FILE__, __LINE__), 0u);
    EXPECT_EQ(line.world.Leaks(), std::vector<std::string>{"B: pipe to 2.2.2.2, whose socket is closed"});
    EXPECT_EQ(ZIB_PipeClose(socket.pipe), 0u);
    EXPECT_EQ(line.world.Leaks(), std::vector<std::string>{});
}

TEST(Sockets, RefusalsComeOncePerSecond)
{
    Line line;
    uint32_t binds = 0;
    // Binds to a socket that is none, again and again, as soon as it is refused.
    const SOCK_FD_S fd = {4711, 0};
    const SOCK_BIND_S bind{.ifIndex = 2};
    // Each refusal leads to the next attempt at once. If refusals came without a pause, this
    // exchange would go round without time passing.
    Component &stubborn = line.b.Add({.onMessage = [&](const uint8_t *msg) {
        SOCK_PARSED_S parsed;
        EXPECT_EQ(SOCK_ParseMsg(msg, &parsed), 0);
        EXPECT_EQ(parsed.type, SOCK_MSG_BOUND);
        EXPECT_NE(parsed.returnCode, 0u);
        // A refusal still names the interface, so the caller can tell which request failed.
        EXPECT_EQ(parsed.ifIndex, 2u);
        const SOCK_APP_S app = {DMS_MsgRecvCidGet(msg), line.b.sockets.Pid()};
        EXPECT_EQ(SOCK_BindIf2(&fd, &bind, 1, &app, ++binds), 0u);
    }});
    const SOCK_APP_S app = {stubborn.Cid(), line.b.sockets.Pid()};
    EXPECT_EQ(SOCK_BindIf2(&fd, &bind, 1, &app, 0), 0u);
    // Refusals come after 1 s, 2 s and so on up to 10 s, and each raises the count by one.
    line.world.RunFor(10500ms);
    EXPECT_EQ(binds, 10u);
}

TEST(Pipes, FortyPacketsAreReadInTurnsWithOtherMessages)
{
    Line line;
    Talker &reader = line.transit;
    reader.Open(kB);
    // While the reader is not ready it leaves the packets in the pipe, where they gather for the
    // next part.
    reader.isReady = false;
    const auto send = [&](uint32_t count) {
        while (count-- != 0)
            line.sender.Send(line.out, MakePacket({kA, kB, false}), Through(2, kBa));
        line.world.RunFor(100ms);
    };
    reader.diary.clear();
    send(39);
    EXPECT_EQ(reader.diary, (std::vector<std::string>{"0 packets"})); // and nothing more, as nothing was read

    reader.isReady = true;
    reader.diary.clear();
    line.world.network.Tap([&](const PacketEvent &) { // arrives together with the fortieth packet
        line.world.loop.After(1ms, [&] {
            for (int i = 0; i < 2; i++)
                line.sender.component.Send(reader.component.Cid(), 0x0101, {1});
        });
    });
    send(1);
    EXPECT_EQ(reader.packets.size(), 40u);
    ASSERT_GE(reader.diary.size(), 5u);
    // The 40 packets are read in turns of at most 15: 15, 15 and 10.
    EXPECT_EQ(std::count(reader.diary.begin(), reader.diary.end(), "15 packets"), 2);
    EXPECT_EQ(reader.diary.back(), "10 packets");
    // The first and the last entry are left out of the search, so a message has to stand between
    // the turns and not before or after them.
    EXPECT_NE(std::find(reader.diary.begin() + 1, reader.diary.end() - 1, "message"), reader.diary.end() - 1);
}

TEST(Pipes, CongestionIsToldOnceWhenItEnds)
{
    Line line;
    const SOCK_FD_S fd = {line.out.id, line.out.pipe};
    MBUF_S *buf = nullptr;
    ASSERT_EQ(SOCK_MBufAlloc_fl(&fd, 10, &buf, {}, __FILE__, __LINE__), 0u);
    // A token is the permission to send on the pipe, and asking for it shows whether the pipe is
    // congested.
    const auto askToken = [&] { return MBUF_TokenAlloc_fl(line.out.pipe, buf, {}, __FILE__, __LINE__); };
    EXPECT_EQ(askToken(), 0u);

    line.sender.pipeMessages.clear();
    line.a.sockets.Congest(line.out.pipe, true);
    EXPECT_EQ(askToken(), ZIB_CONGESTED);
    // Asking twice must not lead to two messages when the congestion ends.
    EXPECT_EQ(askToken(), ZIB_CONGESTED);
    uint32_t count = 1;
    EXPECT_EQ(DMS_PipeHighPrioTokenAlloc(line.out.pipe, &count), 0u); // hellos go out all the same
    EXPECT_EQ(count, 1u);
    line.a.sockets.Congest(line.out.pipe, false);
    // Ending it a second time changes nothing, so the single message below is for the first.
    line.a.sockets.Congest(line.out.pipe, false);
    line.world.RunReady();
    // The expected message has 28 bytes, all zero except for the 5 at the start and the socket id
    // in network order at byte 12.
    Bytes over(28);
    over[0] = 5;
    StoreBe32(&over[12], line.out.id);
    EXPECT_EQ(line.sender.pipeMessages, (std::vector<Bytes>{over}));

    // A slow link congests the socket by itself.
    line.sender.pipeMessages.clear();
    line.transit.Bind(line.transit.Open(0), 2);
    // With this delay none of the packets below arrives while they are being sent, so all of them
    // are on the link at once.
    line.ab.Delay(10s);
    for (int i = 0; i < 4097; i++)
        line.sender.Send(line.out, MakePacket({kA, kB}), Through(2, kBa));
    EXPECT_EQ(askToken(), ZIB_CONGESTED);
    // One second more than the delay, so that all packets arrive and the link is empty again.
    line.world.RunFor(11s);
    EXPECT_EQ(line.transit.packets.size(), 4097u) << "all that may be on the links fits the pipe";
    EXPECT_EQ(line.sender.pipeMessages, (std::vector<Bytes>{over}));
    EXPECT_EQ(askToken(), 0u);
    // The buffer was used only to ask for tokens and not sent, so the test still owns it.
    MBUF_Destroy_fl(buf, __FILE__, __LINE__);
}

TEST(Buffers, AreBoundedAndNeverLeak)
{
    Line line;
    const SOCK_FD_S fd = {line.out.id, line.out.pipe};
    MBUF_S *buf = nullptr;
    ASSERT_EQ(SOCK_MBufAlloc_fl(&fd, 10, &buf, {}, "here.cpp", 7), 0u);
    const uint8_t data[11] = {};
    // The buffer has 10 bytes, so copying 11 is refused as a whole.
    EXPECT_EQ(MBUF_CopyDataFromBufferToMBuf(buf, 0, 11, data, {}), 1u);
    // 0xFFFFFFFF + 2 is 1 in 32 bits. A check that only compared this sum with the length would
    // let the copy through.
    EXPECT_EQ(MBUF_CopyDataFromBufferToMBuf(buf, 0xFFFFFFFF, 2, data, {}), 1u);
    // 5 + 6 bytes reach beyond the 10, while 5 + 5 end exactly with them.
    EXPECT_EQ(MBUF_MakeMemoryContinuous_fl(buf, 5, 6, 0, __FILE__, __LINE__), nullptr);
    EXPECT_NE(MBUF_MakeMemoryContinuous_fl(buf, 5, 5, 0, __FILE__, __LINE__), nullptr);
    // A buffer is listed with the place that was named when it was allocated.
    EXPECT_EQ(line.world.Leaks(), (std::vector<std::string>{"A: message buffer of here.cpp:7, 10 bytes"}));

    EXPECT_EQ(ZIB_PipeClose(line.out.pipe), 0u);
    // Sending on a closed pipe fails but uses up the buffer all the same, so the caller must not
    // destroy it afterwards.
    EXPECT_EQ(MBUF_Send_fl(line.out.pipe, buf, nullptr, __FILE__, __LINE__), 1u);
    EXPECT_TRUE(line.world.Leaks().empty());

    const SOCK_FD_S none = {SOCK_NONE, SOCK_NONE};
    // A failed allocation sets the pointer to null, so the buffer sent above can no longer be
    // reached through it.
    EXPECT_EQ(SOCK_MBufAlloc_fl(&none, 10, &buf, {}, __FILE__, __LINE__), SOCK_NO_MBUF);
    EXPECT_EQ(buf, nullptr);
}

namespace
{
// The size in bytes comes from the number of words and not from the length inside the option. The
// two can therefore disagree, and a test uses this for a request that must be refused.
uint32_t SetOption(Talker &talker, Talker::SocketHandle socket, const std::vector<uint32_t> &words, uint32_t sn)
{
    const SOCK_FD_S fd = {socket.id, socket.pipe};
    const SOCK_BUF_S buf = {words.data(), static_cast<uint32_t>(words.size() * 4)};
    return SOCK_SetOption2(&fd, &buf, &talker.app, sn);
}
} // namespace

TEST(Sockets, PathsAreReportedWhenTheyComeAndGo)
{
    Line line;
    std::vector<uint32_t> option(17); // head, then the path: action, destination, interface
    option[0] = 0xFFFF;
    option[1] = 0x990E;
    // The path takes 14 words, 56 bytes, behind a head of 3 words. Together these are the 17 words
    // above.
    option[2] = 56;
    option[11] = kBa;
    option[15] = 2;
    EXPECT_EQ(SetOption(line.sender, line.out, option, 9), 0u);
    line.world.RunReady();
    EXPECT_EQ(line.sender.answers.back().type, SOCK_MSG_OPTION);
    EXPECT_EQ(line.sender.answers.back().sequence, 9u);

    line.ab.Down();
    line.bc.Down(); // does not matter here
    line.ab.Up();
    line.world.RunReady();
    std::vector<uint32_t> states;
    for (const Bytes &notice : line.sender.notices) {
        // 28 bytes of head are followed by the path and the state. Each of these parts has 4 bytes
        // in front that its length leaves out: 52 + 4 = 56 and 68 + 4 = 72.
        ASSERT_EQ(notice.size(), 28u + 56 + 72);
        EXPECT_EQ(LoadBe32(&notice[12]), line.out.id);
        EXPECT_NE(LoadBe32(&notice[20]), 0u);
        EXPECT_EQ(LoadBe32(&notice[28]), 0x00030034u); // of the global socket, 52 bytes
        EXPECT_EQ(LoadBe32(&notice[28 + 32]), kBa);
        EXPECT_EQ(LoadBe32(&notice[28 + 48]), 2u);
        EXPECT_EQ(LoadBe32(&notice[84]), 0x000E0044u); // the state, 68 bytes
        states.push_back(LoadBe32(&notice[88]));
    }
    // The first notice tells how things stand when the path is registered, the others follow the
    // cut and the return of its link. The link from B to C adds nothing.
    EXPECT_EQ(states, (std::vector<uint32_t>{1, 0, 1}));

    // While no copy receives, nobody hears of a change. The one that takes over does.
    Talker standby(line.a, line.sender.component.Pid());
    const SOCK_FD_S fd = {line.out.id, line.out.pipe};
    // The copy is attached but not active, so it must not get notices yet.
    EXPECT_EQ(SOCK_AttachSocket2(&fd, 0, 1, &standby.app, 1), 0u);
    line.sender.component.Kill();
    line.ab.Down();
    line.world.RunReady();
    EXPECT_TRUE(standby.notices.empty());
    // Taking over brings one notice with the present state. The link was cut in the meantime,
    // hence the 0.
    EXPECT_EQ(SOCK_SyncEventNotify2(&fd, 9, &standby.app, 2), 0u);
    line.world.RunReady();
    ASSERT_EQ(standby.notices.size(), 1u);
    EXPECT_EQ(LoadBe32(&standby.notices[0][88]), 0u);

    option[4] = 1; // delete
    EXPECT_EQ(SetOption(standby, line.out, option, 10), 0u);
    line.ab.Up();
    line.world.RunReady();
    // After the path is deleted, the return of the link is no longer reported.
    EXPECT_EQ(standby.notices.size(), 1u);
    option[2] = 57; // says more than there is
    EXPECT_EQ(SetOption(standby, line.out, option, 11), 1u);
}

TEST(Sockets, CaptureGivesThePacketsThatPassItsFilter)
{
    Line line;
    const auto socket = line.transit.Open(kB);
    constexpr uint32_t kStart = 1;
    // The shift binds more strongly than the or: 5 stands in the low half of the word and 8 in the
    // high half.
    const uint32_t sourceFilter = 5 | 8 << 16;
    // 12 is the number of bytes behind the length: the start word, the filter and the source
    // address.
    EXPECT_EQ(SetOption(line.transit, socket, {0xFFFF, 0x9939, 12, kStart, sourceFilter, kA}, 1), 0u);
    const Bytes wanted = MakePacket({kA, kB, false});
    line.sender.Send(line.out, wanted, Through(2, kBa));
    // Differs from the wanted packet only in its source, so it is the filter that keeps it out.
    line.sender.Send(line.out, MakePacket({kAb, kB, false}), Through(2, kBa));
    line.world.RunFor(1s);
    // A 0 in place of kStart ends the capture, and 4 bytes are enough as no filter follows.
    EXPECT_EQ(SetOption(line.transit, socket, {0xFFFF, 0x9939, 4, 0}, 2), 0u);
    line.world.RunReady();

    ASSERT_EQ(line.transit.notices.size(), 1u);
    const Bytes &result = line.transit.notices[0];
    // A head of 28 bytes, 24 bytes in front of the packet, the packet itself and 100 bytes for the
    // times.
    ASSERT_EQ(result.size(), 28 + 24 + wanted.size() + 100);
    EXPECT_EQ(LoadBe16(&result[0]), result.size());
    EXPECT_EQ(result[3], 0x65);
    EXPECT_EQ(LoadBe32(&result[12]), 0x00010010u);
    EXPECT_EQ(LoadBe32(&result[16]), socket.id);
    EXPECT_EQ(LoadBe32(&result[24]), 1u);
    // This length covers the 24 bytes and the packet, while the one at byte 50 covers the packet
    // alone.
    EXPECT_EQ(LoadBe32(&result[28]), 24 + wanted.size());
    EXPECT_EQ(LoadBe16(&result[28 + 22]), wanted.size());
    EXPECT_EQ(Bytes(&result[52], &result[52] + wanted.size()), wanted);
    // The times begin right behind the packet. Here the length of 0x64, 100 bytes, includes the 4
    // bytes in front and reaches to the end of the notice.
    const size_t times = 52 + wanted.size();
    EXPECT_EQ(LoadBe32(&result[times]), 0x00020064u);
    // The year comes from the simulated clock, so it does not depend on the day of the test run.
    EXPECT_EQ(LoadBe16(&result[times + 4 + 8]), 2024u);
}
