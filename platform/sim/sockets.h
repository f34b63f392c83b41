// The socket service of one router, as tests and scenarios see it. What components call stands in platform/sockets.h.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/calendar.h"
#include "platform/sim/host.h"
#include "platform/sim/topology.h"
#include "platform/sockets.h"

class SocketService;

struct MBUF_S {
    SocketService *service;
    uint32_t exceptionId;
    std::vector<uint8_t> bytes;
    SOCK_RECV_S recv;
    SOCK_CTRL_S ctrl;
    MBUF_CAPTURE_S capture;
    const char *file;
    uint32_t line;
};

class SocketService
{
  public:
    SocketService(Router &home, Topology &network, Node &place); // takes the packets that arrive at this place
    ~SocketService();
    SocketService(const SocketService &) = delete;
    SocketService &operator=(const SocketService &) = delete;

    uint32_t Pid() const { return component->Pid(); } // components may name the service by either
    uint32_t Cid() const { return component->Cid(); }

    // The next request that is answered by a message of this type (SOCK_MSG_…) is refused. A create is
    // SOCK_MSG_CREATED.
    void FailNext(uint8_t answerType, uint32_t code = 1);
    // The next packet that a component sends fails at this step.
    enum class SendStep { None, Copy, Token, Control, Send };
    void FailNextSend(SendStep step, uint32_t code);
    uint32_t TakeSendFailure(SendStep step); // 0: it succeeds

    std::function<void(uint32_t handle, std::span<const uint8_t> option)> onOption; // sees every option that is set
    // Sees every packet for a socket, IP header first; other than 0, it is discarded with this code.
    std::function<uint32_t(std::span<const uint8_t> packet)> onDeliver;
    bool tellsCaptures = true; // what it has recorded, when a capture ends

    // The bypass tunnels that begin here, by the identifier that a send control record names. Until the first is set,
    // a tunnelled packet takes the shortest way to its merge point.
    void SetTunnel(uint32_t id, std::vector<Hop> way) { tunnels[id] = std::move(way); }
    void RemoveTunnel(uint32_t id) { tunnels[id].clear(); }

    uint32_t SocketOf(uint32_t ownerPid, uint32_t handle) const; // of this instance; SOCK_NONE when there is none
    uint32_t PipeOf(uint32_t cid, uint32_t handle) const;
    void Congest(uint32_t pipe, bool isCongested, bool refusesHighPriority = false);
    void RequestPipe(uint32_t cid, uint8_t type, uint32_t serviceId, uint32_t pipe); // as if the service opened its own

    struct Counters {
        uint32_t sent;
        uint32_t received;  // handed to a pipe
        uint32_t forwarded; // to another router
        uint32_t lost;      // sent without a way
        uint32_t malformed;
        uint32_t unclaimed; // for this router, but no socket or no copy takes it
        uint32_t overflow;  // the pipe was full
    };
    const Counters &Count() const { return counters; }
    // Message buffers that are still with a component, as "file:line, size bytes", and pipes that outlived their
    // socket.
    std::vector<std::string> Leaks() const;
    std::string Dump() const; // sockets, pipes and the values that are only kept

    // What components ask for: the operations of platform/sockets.h once the service is found.
    struct Answer {
        uint8_t type;
        uint32_t socketId;
        uint32_t handle;
        uint32_t pipeId = 0;
        uint32_t ifIndex = 0;
    };
    void Register(uint32_t cid, std::span<const uint8_t> block, uint32_t sn);
    void Create(uint32_t cid, uint32_t handle, uint32_t sn);
    void Close(uint32_t cid, const SOCK_FD_S &fd, uint32_t handle, uint32_t sn);
    void Attach(uint32_t cid, const SOCK_FD_S &fd, uint32_t handle, uint32_t sn);
    void Detach(uint32_t cid, const SOCK_FD_S &fd, uint32_t handle, uint32_t sn);
    void Bind(uint32_t cid, const SOCK_FD_S &fd, uint32_t ifIndex, uint32_t sn);
    void Unbind(uint32_t cid, const SOCK_FD_S &fd, uint32_t ifIndex, uint32_t sn);
    void Synchronise(uint32_t cid, uint8_t answerType, uint32_t sn);
    void SetOption(uint32_t cid, const SOCK_FD_S &fd, std::span<const uint8_t> option, uint32_t sn);

    uint32_t OpenPipe(uint32_t cid, uint32_t socketId);
    void ClosePipe(uint32_t pipeId, bool isAnswered);
    void SetTokens(uint32_t pipeId, const uint32_t param[3]);
    void Keep(const std::string &what, std::span<const uint32_t> param); // for Dump: tokens are permissions here
    uint32_t AskToken(uint32_t pipeId, bool isHighPriority);

    uint32_t Read(uint32_t pipeId, MBUF_S **out, uint32_t *handle); // 0: nothing waits
    MBUF_S *NewBuffer(std::vector<uint8_t> bytes, const char *file, uint32_t line);
    void FreeBuffer(MBUF_S *buf);
    uint32_t Send(uint32_t pipeId, MBUF_S *buf); // the buffer is gone afterwards

  private:
    struct InFlight {           // packets of a socket that wait on the links
        SocketService *service; // null when the socket has gone
        uint32_t socketId;
        uint32_t count;
    };
    struct Path {
        uint32_t id;
        uint32_t ifIndex;
        bool isUsable; // as the active copy was told
    };
    struct Captured {
        std::vector<uint8_t> packet;
        uint32_t error; // 0: passed on
        Systime time;
    };
    struct Capture {
        bool isOn;
        uint32_t source; // 0: every one
        uint32_t destination;
        uint32_t size; // of the result so far
        std::deque<Captured> packets;
    };
    struct Socket {
        uint32_t id;
        uint32_t handle; // local address, 0 for the global socket
        uint32_t ownerPid;
        uint32_t activeCid; // the copy that receives; 0: none until one takes over
        std::set<uint32_t> attached;
        std::map<uint32_t, uint32_t> pipes; // by CID, the newest one
        std::map<uint32_t, Path> paths;     // by destination
        uint32_t traceHandle;               // 0: not traced
        Capture received;
        Capture sent;
        std::map<uint32_t, std::vector<uint8_t>> options; // without effect, by name
        std::shared_ptr<InFlight> inFlight;
    };
    struct Waiting {
        std::vector<uint8_t> packet;
        uint32_t ifIndex;
        uint32_t traceSequence;
        uint32_t traceHandle;
    };
    struct Pipe {
        uint32_t id;
        uint32_t cid;
        uint32_t socketId;
        uint32_t handle;
        std::deque<Waiting> queue;
        bool isEventPending;
        uint32_t readsInEvent;
        bool isCongested; // by a scenario
        bool refusesHighPriority;
        bool hasRefused; // somebody waits for the end of the congestion
        uint32_t tokens[3];
    };

    Socket *Find(uint32_t socketId);
    Pipe *FindPipe(uint32_t pipeId);
    uint32_t TakeFailure(uint8_t answerType);
    void Reply(uint32_t cid, const Answer &answer, uint32_t code, uint32_t sn);
    void PostLater(uint32_t cid, uint32_t receiveId, bool isRefusal, std::vector<uint8_t> bytes);
    void PostPipeMessage(const Pipe &pipe, uint8_t type, uint32_t error);

    void Know(uint32_t cid);   // hears when the copy ends
    void Forget(uint32_t cid); // it has
    void Leave(Socket &socket, uint32_t cid);
    void Remove(uint32_t socketId);
    void RemovePipe(uint32_t pipeId);
    void RaiseEvent(Pipe &pipe);
    void RunEvent(uint32_t pipeId);
    bool IsCongested(const Pipe &pipe);
    void EndCongestion(Pipe &pipe);
    void LeftLink(uint32_t socketId);

    void SetPath(Socket &socket, uint32_t action, uint32_t destination, uint32_t ifIndex);
    void ReportPath(const Socket &socket, uint32_t destination, const Path &path);
    void ReportPaths(); // those whose state has changed
    bool IsReachable(uint32_t destination, uint32_t ifIndex);
    void SetCapture(Socket &socket, bool isReceive, std::span<const uint8_t> body);
    static void Record(Capture &capture, const std::vector<uint8_t> &packet, size_t limit, uint32_t error = 0);
    void PostCapture(const Socket &socket, Capture &capture, bool isReceive);

    void Dispatch(const SOCK_CTRL_S &ctrl, PacketPtr packet);
    void SendThroughBypass(const SOCK_CTRL_S &ctrl, PacketPtr packet);
    void ToSelf(Interface &in, PacketPtr packet);
    void Receive(Interface &in, PacketPtr packet);
    void Deliver(Socket *socket, const Interface &in, const PacketPtr &packet);
    void Forward(PacketPtr packet);

    Router &router;
    Topology &topology;
    Node &node;
    Component *component;
    std::map<uint32_t, std::unique_ptr<Socket>> sockets;
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> byHandle; // handle and PID of the instance
    std::map<uint32_t, std::unique_ptr<Pipe>> pipes;
    std::map<uint32_t, uint32_t> bindings;                  // interface to global socket
    std::map<uint32_t, uint32_t> ifTraces;                  // interface to trace handle
    std::map<uint32_t, std::vector<uint8_t>> registrations; // by CID, as received
    std::map<std::string, std::vector<uint32_t>> kept;      // what components set and has no effect
    std::map<uint8_t, uint32_t> failures;                   // answer type to the code of the next refusal
    std::map<uint32_t, std::vector<Hop>> tunnels;           // one without hops is down
    std::pair<SendStep, uint32_t> sendFailure{};
    std::set<uint32_t> known;             // copies that have used the service
    std::unordered_set<MBUF_S *> buffers; // with a component
    uint32_t lastPath = 0;
    uint32_t traceSequence = 0;
    Counters counters{};
};
