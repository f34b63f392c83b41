/*
 * Simulates two routers whose components greet each other over a lossy link and returns what
 * happened as a story and a trace. A Greeter asks for a socket when it is built; the reply reaches
 * Receive, which opens the pipe, and the pipe's own message starts Greet. From then on Greet wakes
 * itself every second, while Read takes packets in, answers requests and counts answers. Both
 * greeters write to one trace, so its order is the order of events in the shared loop.
 */
#include "tests/platform/greeting.h"

#include <cstdio>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/number.h"
#include "platform/sim/world.h"

using namespace std::chrono_literals;

namespace
{
constexpr uint8_t kRequest = 1; // kinds of a Hello
constexpr uint8_t kAnswer = 2;

// An RSVP Hello (RFC 3209, section 5) in its IPv4 packet.
Bytes Hello(uint32_t source, uint32_t destination, uint8_t kind, uint32_t number)
{
    // The header is 20 bytes, the whole packet 40. The checksum field starts as zero because the
    // sum is taken over the header including that field, and is filled in afterwards.
    Bytes packet = {0x45, 0xC0, 0, 40, 0, 0, 0, 0, 1, 46, 0, 0};
    AppendBe32(packet, source);
    AppendBe32(packet, destination);
    StoreBe16(&packet[10], QOD_INET_Cksum(packet.data(), 20));
    // Eight bytes of RSVP header, then an object of 12 bytes. The kind thus lies at offset 31 of
    // the packet and the number at 32, where Read looks for them.
    packet.insert(packet.end(), {0x10, 20, 0, 0, 1, 0, 0, 20, 0, 12, 22, kind});
    AppendBe32(packet, number);
    // An answer repeats the number it was asked with, a request has 0 here.
    AppendBe32(packet, kind == kAnswer ? number : 0);
    StoreBe16(&packet[22], QOD_INET_Cksum(&packet[20], 20));
    return packet;
}

// A component with one socket. Every second it greets its neighbour, who answers; every ten minutes it tells a friend
// in a message how many answers it got.
struct Greeter {
    Greeter(SimRouter &home, uint32_t own, uint32_t other, std::string &log)
        : router(home), address(own), neighbour(other), trace(log),
          component(home.Add({.onMessage = [this](const uint8_t *msg) { Receive(msg); }})), app{component.Cid(),
                                                                                                home.sockets.Pid()}
    {
        // The function for the pipe can't capture anything and gets only the component's local
        // data, so that holds a pointer back to this object. A Greeter must therefore stay where
        // it was built.
        void *local = component.CreateLocal(sizeof(Greeter *));
        *static_cast<Greeter **>(local) = this;
        (void)RTF_PipeMsgProcessFuncRegister(component.Cid(),
                                             [](uint32_t pipe, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *data) {
                                                 void *place = data;
                                                 (*static_cast<Greeter **>(place))->Read(pipe);
                                             });
        const SOCK_CREATE_S create{.family = 2, .localAddr = address, .protocol = 46};
        const SOCK_OPTION_S values[6] = {};
        // The socket isn't ready when this returns. Its reply comes later as a message, and fd
        // stays empty until then.
        const SOCK_BUF_S options{values, sizeof(values)};
        (void)SOCK_CreateSocketEx2(address, 3, &create, &options, &app, 1);
    }

    void Note(const std::string &what)
    {
        trace += std::to_string(router.host.GetLoop().Now().count()) + " " + router.host.Name() + " " + what + "\n";
    }

    // Sorts three kinds of message: from the pipe, the reply about the socket, and anything else,
    // which is taken for a friend's count of 4 bytes.
    void Receive(const uint8_t *msg)
    {
        SOCK_PARSED_S answer;
        if (DMS_MsgRecvIidGet(msg) == DMS_IID_PIPE) {
            // Greet renews itself, so this must happen once: each further call would add another
            // greeting per second.
            Greet();
        } else if (DMS_ZIB_MSG_GET_SUB_INTF(msg) == 8 && SOCK_ParseMsg(msg, &answer) == 0) {
            fd = {answer.socketId, ZIB_PipeOpen(component.Cid(), app.sockPid, answer.socketId)};
        } else {
            told = LoadBe32(msg);
            Note("hears of " + std::to_string(told) + " answers");
        }
    }

    void Greet()
    {
        Send(kRequest, ++sent);
        // At one greeting a second, 600 of them are ten minutes. A greeter without a friend, its
        // pid still 0, tells nobody.
        if (sent % 600 == 0 && friendPid != 0) {
            Bytes count;
            AppendBe32(count, answered);
            component.Send(friendPid, 0x0501, count);
        }
        // Tied to the component, so the wake-up dies with it.
        router.host.GetLoop().After(
            1s, [this] { Greet(); }, &component);
    }

    void Send(uint8_t kind, uint32_t number)
    {
        const Bytes packet = Hello(address, neighbour, kind, number);
        const auto len = static_cast<uint32_t>(packet.size());
        const SOCK_CTRL_S ctrl{.nextHop = neighbour, .outIfIndex = 2};
        MBUF_S *buf = nullptr;
        if (SOCK_MBufAlloc_fl(&fd, len, &buf, {}, __FILE__, __LINE__) != 0)
            return;
        (void)MBUF_CopyDataFromBufferToMBuf(buf, 0, len, packet.data(), {});
        (void)SOCK_SetMbufCtlInfo_fl(buf, &ctrl, {}, __FILE__, __LINE__);
        (void)MBUF_Send_fl(fd.pipeId, buf, nullptr, __FILE__, __LINE__);
    }

    void Read(uint32_t pipe)
    {
        MBUF_S *buf = nullptr;
        SOCK_RECV_S info;
        uint32_t handle;
        // Takes everything that waits, as one call may stand for several packets.
        while (SOCK_RecvMbuf_fl(pipe, 0, &buf, &info, &handle, nullptr, __FILE__, __LINE__) == SOCK_RECV_OK) {
            // Skips 20 bytes of IP and 8 of RSVP header and asks for the 12 bytes of the object in
            // one piece.
            const uint8_t *hello = MBUF_MakeMemoryContinuous_fl(buf, 28, 12, 0, __FILE__, __LINE__);
            const uint8_t kind = hello ? hello[3] : 0;
            const uint32_t number = hello ? LoadBe32(hello + 4) : 0;
            // The kind and number are read before this, since hello points into the buffer.
            MBUF_Destroy_fl(buf, __FILE__, __LINE__);
            Note((kind == kRequest ? "is greeted " : "is answered ") + std::to_string(number));
            answered += kind == kAnswer;
            // Only requests are answered. Answering answers would send packets back and forth
            // without end.
            if (kind == kRequest)
                Send(kAnswer, number);
        }
    }

    SimRouter &router;
    uint32_t address;
    uint32_t neighbour;
    std::string &trace;
    Component &component;
    SOCK_APP_S app;
    SOCK_FD_S fd{};
    uint32_t friendPid = 0;
    uint32_t sent = 0;
    uint32_t answered = 0;
    uint32_t told = 0;
};
} // namespace

Greeting PlayGreeting(uint64_t seed, const char *capturePath)
{
    Greeting result;
    World world(Clock::Simulated, seed);
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    Link &link = world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30").Delay(2ms).Loss(0.01);
    const auto tell = [&](const std::string &what) {
        // The loop's clock doesn't start at zero, so its first value is taken off to count minutes
        // from the beginning.
        const auto minutes = std::chrono::duration_cast<std::chrono::minutes>(world.loop.Now() - Loop::kFirstUptime);
        result.story += "minute " + std::to_string(minutes.count()) + ": " + what + "\n";
    };
    if (capturePath && !world.Capture(capturePath))
        tell(std::string("no capture file can be written at ") + capturePath);

    // The greeters keep references to the trace in result, which is declared first and so outlives
    // them.
    Greeter alice(a, ParseAddress("10.0.0.1"), ParseAddress("10.0.0.2"), result.trace);
    Greeter bob(b, ParseAddress("10.0.0.2"), ParseAddress("10.0.0.1"), result.trace);
    alice.friendPid = bob.component.Pid();
    tell("routers A and B greet each other every second over a link that loses one packet in a hundred");
    world.RunFor(30min);
    link.Down();
    tell("the link is cut");
    world.RunFor(1min);
    link.Up();
    tell("the link is back");
    // 30, 1 and 29 minutes make the hour. Greetings go on being sent during the cut minute, but
    // none gets through.
    world.RunFor(29min);
    tell("A has sent " + std::to_string(alice.sent) + " greetings and got " + std::to_string(alice.answered) +
         " answers; its last message told B of " + std::to_string(bob.told));
    for (const std::string &leak : world.Leaks())
        tell("leaked: " + leak);
    return result;
}
