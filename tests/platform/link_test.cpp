// Links, routes and the capture file.
#include <array>
#include <cstdio>

#include <unistd.h>

#include <gtest/gtest.h>

#include "tests/platform/talker.h"

using namespace std::chrono_literals;

namespace
{
// Builds small networks of routers, sends packets through them and checks what arrives, which way
// it goes and what is captured. Each network test sets up a World with routers and links, sends
// through a Talker or asks for next hops, and lets time pass with RunFor where packets have to
// travel. Text turns a packet event into one line, and PlayForAMinute joins these lines so that
// two whole runs can be compared as strings.
std::string Text(const PacketEvent &event)
{
    return std::to_string(event.time.count()) + " " + event.from.node->name + ">" + event.to.node->name +
           (event.isDropped ? " lost\n" : "\n");
}

// A talks to B over a bad link, for a minute.
std::string PlayForAMinute(uint64_t seed, double lossElsewhere)
{
    World world(Clock::Simulated, seed);
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    SimRouter &c = world.Router("C", "3.3.3.3");
    world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30").Delay(3ms).Loss(0.3);
    // The loss on this second link differs between runs, which shows whether the draws for one
    // link disturb those for the other.
    world.Link(a, "10.0.1.1/30", c, "10.0.1.2/30").Loss(lossElsewhere);
    std::string trace;
    world.network.Tap([&](const PacketEvent &event) {
        // Events on the way to C stay out of the trace, so two traces can differ only in what
        // happens towards B.
        if (event.to.node == &b.node)
            trace += Text(event);
    });
    Talker talker(a);
    const auto socket = talker.Open(0);
    for (int i = 0; i < 60; i++) {
        // Interfaces are numbered from 2 in the order in which the links were added: 2 leads to B
        // and 3 to C.
        for (const uint32_t ifIndex : {2, 3})
            talker.Send(socket, MakePacket({1, 2}), {.outIfIndex = ifIndex});
        world.RunFor(1s);
    }
    // With a loss of 0.3 about 42 of the 60 packets reach B, where no socket takes them. The
    // bounds are wide and rule out just a link that loses nearly everything or nothing.
    EXPECT_GT(b.sockets.Count().unclaimed, 20u);
    EXPECT_LT(b.sockets.Count().unclaimed, 60u);
    return trace;
}
} // namespace

TEST(Links, TheSameSeedLosesTheSamePackets)
{
    const std::string first = PlayForAMinute(1, 0);
    EXPECT_EQ(first, PlayForAMinute(1, 0));
    EXPECT_EQ(first, PlayForAMinute(1, 0.5)); // another link changes nothing here
    // Without this the equalities above would also hold for a loss that ignores the seed.
    EXPECT_NE(first, PlayForAMinute(2, 0));
}

TEST(Links, CutsLoseWhatIsInFlightAndFiltersDecideForEachPacket)
{
    World world;
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    Link &link = world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30").Delay(10ms);
    Talker talker(a);
    Talker listener(b);
    const auto socket = talker.Open(0);
    listener.Open(0x02020202);
    // The mark is the first payload byte. Without the router alert option the header has 20 bytes,
    // so the mark is found again at index 20.
    const auto send = [&](uint8_t mark) {
        talker.Send(socket, MakePacket({1, 0x02020202, false, 9, 46, {mark, 0}}), {.outIfIndex = 2});
    };
    const auto marks = [&] {
        std::string text;
        for (const Talker::Received &packet : listener.packets)
            text += static_cast<char>(packet.bytes[20]);
        return text;
    };

    send('a');
    // Half of the delay of 10 ms has passed, so 'a' is on the link when it is cut. It stays lost
    // although the link comes back at once.
    world.RunFor(5ms);
    link.Down();
    send('b'); // never gets onto the link
    link.Up();
    send('c');
    world.RunFor(1s);
    EXPECT_EQ(marks(), "c");

    link.Delay(20ms);
    send('d');
    link.Delay(1ms);
    send('e'); // does not overtake
    world.RunFor(1s);
    EXPECT_EQ(marks(), "cde");

    uint32_t count = 0;
    // The filter sees the packets in the order of sending: 'f' comes 5 ms later, 'g' is dropped
    // and 'h' passes. A packet held back by the filter can be overtaken, unlike one on a slower
    // link, hence "hf".
    link.OnPacket([&](const PacketEvent &) {
        count++;
        return count == 1 ? PacketFate{.later = 5ms} : count == 2 ? kDrop : kPass;
    });
    for (const uint8_t mark : {'f', 'g', 'h'})
        send(mark);
    world.RunFor(1s);
    EXPECT_EQ(marks(), "cdehf");
}

TEST(Links, RoutesFollowTheLinksThatAreUp)
{
    World world;
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    SimRouter &c = world.Router("C", "3.3.3.3");
    SimRouter &d = world.Router("D", "4.4.4.4");
    Link &ac = world.Link(a, "10.0.0.1/30", c, "10.0.0.2/30");
    world.Link(a, "10.0.1.1/30", b, "10.0.1.2/30");
    // B, C and D share one network, so C and D can be reached from A both directly over C and over
    // B.
    world.Link({{&b, "10.0.2.1/24"}, {&c, "10.0.2.2/24"}, {&d, "10.0.2.3/24"}});
    // An empty text stands for no next hop, so several answers can be joined and compared at once.
    const auto way = [&](const char *address) {
        const auto hop = world.network.NextHop(a.node, ParseAddress(address));
        return hop ? hop->in->node->name : "";
    };
    EXPECT_EQ(way("3.3.3.3") + way("4.4.4.4") + way("10.0.2.1") + way("1.1.1.1") + way("9.9.9.9"), "CCB");
    ac.Down();
    EXPECT_EQ(way("3.3.3.3") + way("4.4.4.4"), "BB");
    EXPECT_EQ(way("10.0.0.2"), ""); // its interface is down
    // Interface 3 is A's end of the link to B. The flag is written directly, so Changed follows to
    // tell the network before routes are asked for again.
    a.node.Find(3)->isEnabled = false;
    world.network.Changed();
    EXPECT_EQ(way("3.3.3.3") + way("2.2.2.2"), "");
}

TEST(Links, AddressesAreReadFromText)
{
    EXPECT_EQ(ParseIfAddress("10.1.2.3/30"), (IfAddress{0x0A010203, 30}));
    EXPECT_EQ(ParseIfAddress("255.0.0.1"), (IfAddress{0xFF000001, 32}));
    EXPECT_EQ(AddressText(0x0A010203), "10.1.2.3");
    // Missing or surplus octets, an octet above 255, a prefix above 32, letters and a slash with
    // nothing behind it all give address 0.
    for (const char *text : {"", "10", "10.1.2", "10.1.2.256", "10.1.2.3/33", "10.1.2.3.4", "a.b.c.d", "10.1.2.3/"})
        EXPECT_EQ(ParseIfAddress(text).ip, 0u) << text;
}

TEST(Links, AnalysersReadTheCaptureFile)
{
    if (std::system("command -v tshark >/dev/null") != 0)
        GTEST_SKIP() << "tshark is not installed";
    // The process id keeps test runs apart that share the temporary directory.
    const std::string path = testing::TempDir() + "links_test_" + std::to_string(getpid()) + ".pcap";
    {
        // The world ends with this block, before tshark opens the file.
        World world;
        SimRouter &a = world.Router("A", "1.1.1.1");
        SimRouter &b = world.Router("B", "2.2.2.2");
        world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30").OnPacket([](const PacketEvent &) { return kDrop; });
        ASSERT_TRUE(world.Capture(path.c_str()));
        Talker talker(a);
        const auto socket = talker.Open(0);
        // Simulated time starts at 1704067200, so a packet sent after 1.5 s is expected at
        // 1704067201.5.
        world.RunFor(1500ms);
        talker.Send(socket, MakePacket({0x0A000001, 0x0A000002}),
                    {.outIfIndex = 2}); // dropped, and written all the same
    }
    // The fields come separated by tabs. Checksums are verified only because the option asks for
    // it, and status 1 means a good one.
    const std::string command = "tshark -r " + path +
                                " -T fields -e frame.time_epoch -e ip.src -e ip.dst -e rsvp.msg -e ip.checksum.status "
                                "-o ip.check_checksum:TRUE 2>/dev/null";
    std::FILE *pipe = popen(command.c_str(), "r");
    std::array<char, 200> line{};
    ASSERT_TRUE(std::fgets(line.data(), line.size(), pipe));
    pclose(pipe);
    EXPECT_STREQ(line.data(), "1704067201.500000000\t10.0.0.1\t10.0.0.2\t20\t1\n");
    std::remove(path.c_str());
}
