/*
 * Simulates the socket and pipe service of a router: components make requests, get answers as byte
 * messages, and exchange raw IPv4 packets over simulated links. An arriving packet goes through
 * Receive and Deliver into the queue of a pipe, where RaiseEvent announces it and the component
 * takes it with Read. An outgoing one goes from Send through Dispatch onto a link, into a bypass
 * tunnel or back to the node itself. Several copies of a component may share a socket, but packets
 * go to the pipe of its active copy. Requests such as Create and Bind first consume a planned
 * failure, so a test can have them refused.
 */
#include "platform/sim/sockets.h"

#include <algorithm>
#include <cstring>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/number.h"
#include "platform/sim/registry.h"

using namespace std::chrono_literals;

// Components repeat refused requests at once and without limit: a late refusal keeps that from becoming a busy loop.
static constexpr auto kRefusalDelay = 1s;
static constexpr size_t kPipeLength = 65536;   // packets: what sixteen neighbours may have on the links
// A pipe counts as congested above this number, so it is the step from 4097 to 4096 that ends the
// congestion.
static constexpr uint32_t kMaxInFlight = 4096; // packets of one socket on the links; more congest its pipes
static constexpr size_t kMaxCaptured = 200;
// Compared before a packet is added, so the last one recorded may take the total past it.
static constexpr uint32_t kMaxCaptureSize = 60000; // by which a reader knows that packets are missing
static constexpr uint32_t kPipeIsFull = 12;
static constexpr size_t kMaxSentCaptured = 64;

static constexpr uint8_t kIfSockets = 3;
static constexpr uint8_t kSubIfSockets = 8;
static constexpr uint8_t kNoIf = 255;

namespace
{
enum OptionName : uint32_t {
    kOptPacketTrace = 0x990D,
    kOptPath = 0x990E,
    kOptCaptureSent = 0x9938,
    kOptCaptureReceived = 0x9939,
};

// Options arrive in the memory layout of the component, hence native order here and big-endian in
// the messages built below. Copying avoids an unaligned read.
uint32_t NativeWord(std::span<const uint8_t> bytes, size_t offset) // 0 beyond the end
{
    uint32_t word = 0;
    if (offset + sizeof(word) <= bytes.size())
        std::memcpy(&word, &bytes[offset], sizeof(word));
    return word;
}

// The fields of an IPv4 header that count here. Only for packets that are sound.
namespace Ip
{
constexpr uint8_t kRsvp = 46;
// The low four bits count 32-bit words: a first byte of 0x46 gives 6 * 4 = 24 bytes.
size_t HeaderLength(const std::vector<uint8_t> &packet)
{
    return size_t{packet[0]} % 16 * 4;
}
uint32_t Source(const std::vector<uint8_t> &packet)
{
    return LoadBe32(&packet[12]);
}
uint32_t Destination(const std::vector<uint8_t> &packet)
{
    return LoadBe32(&packet[16]);
}
// Looks at the first option only; a header of 20 bytes has none, and byte 20 is then payload.
bool HasRouterAlert(const std::vector<uint8_t> &packet)
{
    return HeaderLength(packet) > 20 && packet[20] == 0x94;
}
// Over an intact header, checksum field included, the result is 0, which IsSound relies on. To
// compute a new value the field must be zero first, as in Forward.
uint16_t Checksum(const std::vector<uint8_t> &packet)
{
    return QOD_INET_Cksum(packet.data(), static_cast<uint32_t>(HeaderLength(packet)));
}
// The order of the checks matters: the size first, so that the fixed fields can be read, then the
// lengths, so that the checksum stays within the packet. Bytes after the total length are
// tolerated.
bool IsSound(const std::vector<uint8_t> &packet)
{
    if (packet.size() < 20 || packet[0] >> 4 != 4 || HeaderLength(packet) < 20)
        return false;
    const size_t total = LoadBe16(&packet[2]);
    return HeaderLength(packet) <= total && total <= packet.size() && Checksum(packet) == 0;
}
} // namespace Ip
} // namespace

// The service is itself a component of the router, which gives it the PID and CID it is registered
// under.
SocketService::SocketService(Router &home, Topology &network, Node &place)
    : router(home), topology(network), node(place), component(&router.Add({}))
{
    Registry::Put(IdKind::SocketService, Pid(), this);
    Registry::Put(IdKind::SocketService, Cid(), this);
    Registry::Put(IdKind::SocketService, router.Number(), this);
    node.receive = [this](Interface &in, PacketPtr packet) { Receive(in, std::move(packet)); };
    topology.OnChange([this] { ReportPaths(); });
}

SocketService::~SocketService()
{
    // Comes first, so that no packet reaches a service that is being taken apart.
    node.receive = nullptr;
    // RemovePipe and Remove erase the entry they are given, so these loops take the first one
    // again and again instead of iterating.
    while (!pipes.empty())
        RemovePipe(pipes.begin()->first);
    while (!sockets.empty())
        Remove(sockets.begin()->first);
    // What components neither freed nor sent is still owned here.
    for (MBUF_S *buf : buffers)
        delete buf;
    Registry::Remove(IdKind::SocketService, Pid());
    Registry::Remove(IdKind::SocketService, Cid());
    Registry::Remove(IdKind::SocketService, router.Number());
}

SocketService::Socket *SocketService::Find(uint32_t socketId)
{
    const auto found = sockets.find(socketId);
    return found == sockets.end() ? nullptr : found->second.get();
}

SocketService::Pipe *SocketService::FindPipe(uint32_t pipeId)
{
    const auto found = pipes.find(pipeId);
    return found == pipes.end() ? nullptr : found->second.get();
}

uint32_t SocketService::SocketOf(uint32_t ownerPid, uint32_t handle) const
{
    const auto found = byHandle.find({handle, ownerPid});
    return found == byHandle.end() ? SOCK_NONE : found->second;
}

uint32_t SocketService::PipeOf(uint32_t cid, uint32_t handle) const
{
    for (const auto &[id, pipe] : pipes)
        if (pipe->cid == cid && pipe->handle == handle)
            return id;
    return SOCK_NONE;
}

// ---- answers

void SocketService::PostLater(uint32_t cid, uint32_t receiveId, bool isRefusal, std::vector<uint8_t> bytes)
{
    // Pipe messages belong to no interface, so both fields get the value for none.
    const uint8_t interface = receiveId == DMS_IID_PIPE ? kNoIf : kIfSockets;
    const uint8_t subInterface = receiveId == DMS_IID_PIPE ? kNoIf : kSubIfSockets;
    // The closure owns the bytes, because a refusal is posted long after the caller has returned.
    auto post = [this, cid, receiveId, interface, subInterface, bytes = std::move(bytes)] {
        (void)router.GetLoop().Post(cid, receiveId, interface, subInterface, Cid(), bytes);
    };
    if (isRefusal)
        router.GetLoop().After(kRefusalDelay, std::move(post), Registry::Find<Component>(IdKind::Cid, cid));
    else
        post();
}

// Lays out the 36-byte answer that socket requests share, with the type in byte 3 and big-endian
// words from offset 12. A code other than 0 makes it a refusal, which PostLater holds back.
void SocketService::Reply(uint32_t cid, const Answer &answer, uint32_t code, uint32_t sn)
{
    std::vector<uint8_t> msg(36);
    StoreBe16(&msg[0], 36);
    msg[3] = answer.type;
    StoreBe32(&msg[12], answer.socketId);
    StoreBe32(&msg[16], answer.handle);
    StoreBe32(&msg[20], answer.pipeId);
    StoreBe32(&msg[24], code);
    StoreBe32(&msg[28], sn);
    StoreBe32(&msg[32], answer.ifIndex);
    PostLater(cid, DMS_IID_ORDINARY, code != 0, std::move(msg));
}

// Pipe messages have the type in byte 0, not in byte 3 as in Reply. The end of a congestion
// carries the socket at offset 12, the other types carry it at 16, followed by pipe and error.
void SocketService::PostPipeMessage(const Pipe &pipe, uint8_t type, uint32_t error)
{
    std::vector<uint8_t> msg(28);
    msg[0] = type;
    if (type == ZIB_PIPE_MSG_CONGESTION_OVER) {
        StoreBe32(&msg[12], pipe.socketId);
    } else {
        StoreBe32(&msg[16], pipe.socketId);
        StoreBe32(&msg[20], pipe.id);
        StoreBe32(&msg[24], error);
    }
    PostLater(pipe.cid, DMS_IID_PIPE, error != 0, std::move(msg));
}

// A request to the component rather than an answer, so it is not delayed.
void SocketService::RequestPipe(uint32_t cid, uint8_t type, uint32_t serviceId, uint32_t pipe)
{
    std::vector<uint8_t> msg(28);
    msg[0] = type;
    StoreBe32(&msg[12], serviceId);
    StoreBe32(&msg[16], pipe);
    PostLater(cid, DMS_IID_PIPE, false, std::move(msg));
}

// One code is kept for each answer type: planning a second one before the first is used replaces
// it, and a code of 0 plans nothing.
void SocketService::FailNext(uint8_t answerType, uint32_t code)
{
    failures[answerType] = code;
}

// Only one step can be armed at a time; the later call wins.
void SocketService::FailNextSend(SendStep step, uint32_t code)
{
    sendFailure = {step, code};
}

uint32_t SocketService::TakeSendFailure(SendStep step)
{
    // A failure planned for another step stays armed.
    if (sendFailure.first != step)
        return 0;
    // The exchange leaves code 0 behind, so the failure strikes once.
    return std::exchange(sendFailure, {}).second;
}

uint32_t SocketService::TakeFailure(uint8_t answerType)
{
    // Extracting removes the entry, so the next request of this type succeeds again.
    const auto taken = failures.extract(answerType);
    return taken ? taken.mapped() : 0;
}

// ---- sockets

void SocketService::Know(uint32_t cid)
{
    auto *copy = Registry::Find<Component>(IdKind::Cid, cid);
    // The insertion tells whether the CID is new: however often a copy makes requests, its end is
    // subscribed to once. A CID without a component is not remembered.
    if (copy && known.insert(cid).second)
        copy->OnEnd([this, cid] { Forget(cid); });
}

void SocketService::Forget(uint32_t cid)
{
    known.erase(cid);
    registrations.erase(cid);
    // Numbers are collected first, because RemovePipe and Leave erase from the very maps that are
    // walked here.
    std::vector<uint32_t> gone;
    for (const auto &[id, pipe] : pipes)
        if (pipe->cid == cid)
            gone.push_back(id);
    for (const uint32_t id : gone)
        RemovePipe(id);
    gone.clear();
    for (const auto &[id, socket] : sockets)
        if (socket->attached.contains(cid))
            gone.push_back(id);
    for (const uint32_t id : gone)
        Leave(*Find(id), cid);
}

// The socket stays for the copies that are left and drops packets until one of them takes over.
void SocketService::Leave(Socket &socket, uint32_t cid)
{
    socket.attached.erase(cid);
    // No pipe is chosen for a CID of 0, and ReportPaths holds its news back until another copy
    // becomes active.
    if (socket.activeCid == cid)
        socket.activeCid = 0;
    // This destroys the socket, so neither this method nor its caller may use the reference
    // afterwards.
    if (socket.attached.empty())
        Remove(socket.id);
}

void SocketService::Remove(uint32_t socketId)
{
    const auto found = sockets.find(socketId);
    if (found == sockets.end())
        return;
    // Packets on the links keep this counter alive after the socket is gone. Without a service it
    // goes on counting, but no longer calls LeftLink.
    found->second->inFlight->service = nullptr;
    byHandle.erase({found->second->handle, found->second->ownerPid});
    std::erase_if(bindings, [socketId](const auto &binding) { return binding.second == socketId; });
    Registry::Remove(IdKind::Socket, socketId);
    // Pipes to the socket stay open until their component closes them or ends; Leaks lists them
    // meanwhile.
    sockets.erase(found);
}

void SocketService::Register(uint32_t cid, std::span<const uint8_t> block, uint32_t sn)
{
    Know(cid);
    const uint32_t code = TakeFailure(SOCK_MSG_REGISTERED);
    // The block is kept as it came, for Dump; registering again replaces it.
    if (code == 0)
        registrations[cid].assign(block.begin(), block.end());
    Reply(cid, {SOCK_MSG_REGISTERED, SOCK_NONE, 0}, code, sn);
}

// A create is repeated, and a new master creates what its predecessor had not yet told it of: the instance gets the
// socket that it still has, since with two sockets for one address packets would go where nobody reads.
void SocketService::Create(uint32_t cid, uint32_t handle, uint32_t sn)
{
    Know(cid);
    // A planned failure leaves an existing socket of this instance untouched.
    if (const uint32_t code = TakeFailure(SOCK_MSG_CREATED)) {
        Reply(cid, {SOCK_MSG_CREATE_FAILED, SOCK_NONE, handle}, code, sn);
        return;
    }
    const auto *copy = Registry::Find<Component>(IdKind::Cid, cid);
    const uint32_t ownerPid = copy ? copy->Pid() : 0;
    // The search goes by PID and not by CID, so that another copy of the same instance finds the
    // socket.
    uint32_t id = SocketOf(ownerPid, handle);
    if (id == SOCK_NONE) {
        id = Registry::NewNumber(IdKind::Socket);
        Registry::Put(IdKind::Socket, id, this);
        auto &socket = sockets[id] = std::make_unique<Socket>();
        socket->id = id;
        socket->handle = handle;
        socket->ownerPid = ownerPid;
        // Held apart from the socket, because packets under way may outlive it.
        socket->inFlight = std::make_shared<InFlight>(InFlight{this, id, 0});
        byHandle[{handle, ownerPid}] = id;
    }
    Socket &socket = *sockets[id];
    socket.attached.insert(cid);
    // The copy that creates takes over, even when the socket was already there and another copy
    // was active.
    socket.activeCid = cid;
    Reply(cid, {SOCK_MSG_CREATED, id, handle}, 0, sn);
    // Path changes that were held back while no copy was active are told now, behind the answer
    // that carries the socket number.
    ReportPaths();
}

void SocketService::Close(uint32_t cid, const SOCK_FD_S &fd, uint32_t handle, uint32_t sn)
{
    // Closes the socket for all attached copies, unlike Detach. A socket that is already gone is
    // answered with success, so a repeated close does no harm.
    const uint32_t code = TakeFailure(SOCK_MSG_CLOSED);
    if (code == 0)
        Remove(fd.socketId);
    Reply(cid, {SOCK_MSG_CLOSED, fd.socketId, handle, fd.pipeId}, code, sn);
}

void SocketService::Attach(uint32_t cid, const SOCK_FD_S &fd, uint32_t handle, uint32_t sn)
{
    Know(cid);
    Socket *socket = Find(fd.socketId);
    uint32_t code = TakeFailure(SOCK_MSG_ATTACHED);
    if (code == 0 && !socket)
        code = 1;
    // Attaching does not make the copy active; that takes a switch through Synchronise, or a
    // Create. With code 0 the socket is known to exist.
    if (code == 0)
        socket->attached.insert(cid);
    Reply(cid, {SOCK_MSG_ATTACHED, fd.socketId, handle, fd.pipeId}, code, sn);
}

void SocketService::Detach(uint32_t cid, const SOCK_FD_S &fd, uint32_t handle, uint32_t sn)
{
    const uint32_t code = TakeFailure(SOCK_MSG_DETACHED);
    Socket *socket = Find(fd.socketId);
    // The last copy to leave takes the socket with it, so the answer is built from fd and not from
    // the pointer.
    if (code == 0 && socket)
        Leave(*socket, cid);
    Reply(cid, {SOCK_MSG_DETACHED, fd.socketId, handle, fd.pipeId}, code, sn);
}

void SocketService::Bind(uint32_t cid, const SOCK_FD_S &fd, uint32_t ifIndex, uint32_t sn)
{
    uint32_t code = TakeFailure(SOCK_MSG_BOUND);
    if (code == 0 && !Find(fd.socketId))
        code = 1;
    // An interface feeds one socket: binding it again takes it away from the former one.
    if (code == 0)
        bindings[ifIndex] = fd.socketId;
    Reply(cid, {SOCK_MSG_BOUND, fd.socketId, 0, fd.pipeId, ifIndex}, code, sn);
}

void SocketService::Unbind(uint32_t cid, const SOCK_FD_S &fd, uint32_t ifIndex, uint32_t sn)
{
    const uint32_t code = TakeFailure(SOCK_MSG_UNBOUND);
    const auto binding = bindings.find(ifIndex);
    // Only the socket that holds the interface can release it, so a late unbind does not undo a
    // newer binding. The answer is success in either case.
    if (code == 0 && binding != bindings.end() && binding->second == fd.socketId)
        bindings.erase(binding);
    Reply(cid, {SOCK_MSG_UNBOUND, fd.socketId, 0, fd.pipeId, ifIndex}, code, sn);
}

// Serves several answer types, but only a switch changes anything: the caller becomes active on
// each socket it is attached to, and Deliver then picks its pipe. A refused switch leaves the
// former copy active.
void SocketService::Synchronise(uint32_t cid, uint8_t answerType, uint32_t sn)
{
    const uint32_t code = TakeFailure(answerType);
    if (code == 0 && answerType == SOCK_MSG_SWITCHED)
        for (const auto &[id, socket] : sockets)
            if (socket->attached.contains(cid))
                socket->activeCid = cid;
    Reply(cid, {answerType, 0, 0}, code, sn);
    // Sockets that had no active copy may have changes to tell to the new one.
    ReportPaths();
}

// ---- options

void SocketService::SetOption(uint32_t cid, const SOCK_FD_S &fd, std::span<const uint8_t> option, uint32_t sn)
{
    Socket *socket = Find(fd.socketId);
    // The observer is called before failures are considered, so it sees refused options and those
    // for unknown sockets too.
    if (onOption)
        onOption(socket ? socket->handle : SOCK_NONE, option);
    uint32_t code = TakeFailure(SOCK_MSG_OPTION);
    if (code == 0 && !socket)
        code = 1;
    // A sequence number of 0 asks for no answer, and then a refusal stays silent as well.
    if (sn != 0)
        Reply(cid, {SOCK_MSG_OPTION, fd.socketId, socket ? socket->handle : 0, fd.pipeId}, code, sn);
    if (code != 0)
        return;

    // The name is the second word; the offsets in the cases below count from the start of the
    // option.
    const uint32_t name = NativeWord(option, 4);
    switch (name) {
    case kOptPath:
        SetPath(*socket, NativeWord(option, 16), NativeWord(option, 44), NativeWord(option, 60));
        break;
    case kOptPacketTrace: {
        // Without an interface the handle applies to the socket, otherwise to that interface
        // whichever socket reads from it. Deliver prefers the one of the socket.
        const uint32_t ifIndex = NativeWord(option, 32);
        (ifIndex == SOCK_NONE ? socket->traceHandle : ifTraces[ifIndex]) = NativeWord(option, 40);
        break;
    }
    case kOptCaptureReceived:
    case kOptCaptureSent:
        SetCapture(*socket, name == kOptCaptureReceived, option.subspan(12));
        break;
    default:
        // Kept for Dump without the 12-byte head, which must therefore be present; setting the
        // same name again replaces the value.
        socket->options[name].assign(option.begin() + 12, option.end());
    }
}

void SocketService::SetPath(Socket &socket, uint32_t action, uint32_t destination, uint32_t ifIndex)
{
    // Action 1 ends the watch on a destination, 0 begins or renews it, and other values are
    // ignored.
    if (action == 1) {
        socket.paths.erase(destination);
    } else if (action == 0) {
        Path &path = socket.paths[destination];
        // An id of 0 marks an entry that the lookup has just made; a renewed watch keeps its
        // number.
        if (path.id == 0)
            path.id = ++lastPath;
        path.ifIndex = ifIndex;
        path.isUsable = IsReachable(destination, ifIndex);
        // Reported even if nothing changed, so that whoever asks learns the present state. Later
        // reports come from ReportPaths and tell changes only.
        ReportPath(socket, destination, path);
    }
}

bool SocketService::IsReachable(uint32_t destination, uint32_t ifIndex)
{
    // The interface is a further condition on top of the route; SOCK_NONE means that none was
    // named.
    if (ifIndex != SOCK_NONE) {
        const Interface *out = node.Find(ifIndex);
        if (!out || !out->IsUp())
            return false;
    }
    // An address of the node itself has no next hop but counts as reachable.
    return topology.NextHop(node, destination) || node.Owner(destination);
}

void SocketService::ReportPaths()
{
    for (const auto &[id, socket] : sockets) {
        // The stored state must stay as it is here: the difference is what makes the report come
        // out after the takeover.
        if (socket->activeCid == 0)
            continue; // the copy that takes over hears it
        for (auto &[destination, path] : socket->paths) {
            const bool isUsable = IsReachable(destination, path.ifIndex);
            if (isUsable == path.isUsable)
                continue;
            path.isUsable = isUsable;
            ReportPath(*socket, destination, path);
        }
    }
}

void SocketService::ReportPath(const Socket &socket, uint32_t destination, const Path &path)
{
    // The offsets build on one another: the path item starts at 28, the state item at 28 + 56 =
    // 84, and the message ends at 84 + 72 = 156 bytes.
    constexpr size_t kPathItem = 28;                  // 4 + 52 bytes
    constexpr size_t kStateItem = kPathItem + 4 + 52; // 4 + 68 bytes
    std::vector<uint8_t> msg(kStateItem + 4 + 68);
    StoreBe16(&msg[0], static_cast<uint16_t>(msg.size()));
    msg[3] = SOCK_MSG_PATH;
    StoreBe32(&msg[12], socket.id);
    StoreBe32(&msg[16], socket.handle);
    StoreBe32(&msg[20], path.id);
    StoreBe16(&msg[kPathItem], socket.handle == 0 ? 3 : 0);
    StoreBe16(&msg[kPathItem + 2], 52);
    StoreBe32(&msg[kPathItem + 16], socket.handle);
    StoreBe32(&msg[kPathItem + 32], destination);
    StoreBe32(&msg[kPathItem + 48], path.ifIndex);
    StoreBe16(&msg[kStateItem], 14);
    StoreBe16(&msg[kStateItem + 2], 68);
    StoreBe32(&msg[kStateItem + 4], path.isUsable);
    PostLater(socket.activeCid, DMS_IID_ORDINARY, false, std::move(msg));
}

void SocketService::SetCapture(Socket &socket, bool isReceive, std::span<const uint8_t> body)
{
    Capture &capture = isReceive ? socket.received : socket.sent;
    // A first word of 0 ends the capture. The result has to be posted before the assignment below
    // clears the packets.
    if (NativeWord(body, 0) == 0) {
        if (tellsCaptures)
            PostCapture(socket, capture, isReceive);
        capture = {};
        return;
    }
    // Starting anew drops the packets and the filter of a capture that is still running.
    capture = {.isOn = true};
    // Each filter item takes 8 bytes, a head and a value, and an incomplete last one is ignored. A
    // body of 20 bytes has items at 4 and 12. An address that is not given stays 0 and matches
    // anything.
    for (size_t at = 4; at + 8 <= body.size(); at += 8) {
        const uint32_t head = NativeWord(body, at); // type and length are native too
        uint16_t type = 0;
        // Copies the first two bytes in memory, which are the type in either byte order.
        std::memcpy(&type, &head, sizeof(type));
        if (type == 5)
            capture.source = NativeWord(body, at + 4);
        else if (type == 4)
            capture.destination = NativeWord(body, at + 4);
    }
}

void SocketService::Record(Capture &capture, const std::vector<uint8_t> &packet, size_t limit, uint32_t error)
{
    // Counts what PostCapture will write: a packet of 100 bytes takes 24 + 100 + 100 = 224.
    const auto size = static_cast<uint32_t>(24 + packet.size() + 100); // its two items in the result
    // Once a limit is reached further packets are dropped without notice, so a capture holds the
    // earliest ones.
    if (capture.packets.size() >= limit || capture.size >= kMaxCaptureSize)
        return;
    capture.size += size;
    capture.packets.push_back({packet, error, {}});
    ZIB_GMT_SystimeGet(&capture.packets.back().time);
}

void SocketService::PostCapture(const Socket &socket, Capture &capture, bool isReceive)
{
    std::vector<uint8_t> msg(28);
    msg[3] = SOCK_MSG_CAPTURE;
    StoreBe32(&msg[12], 0x00010010);
    StoreBe32(&msg[16], socket.id);
    StoreBe32(&msg[24], isReceive ? 1 : 2);
    for (const Captured &captured : capture.packets) {
        // Positions are kept as offsets, because growing the message may move its bytes.
        const size_t item = msg.size();
        const size_t length = captured.packet.size();
        msg.resize(item + 24);
        StoreBe16(&msg[item + 2], static_cast<uint16_t>(24 + length));
        StoreBe32(&msg[item + 4], captured.error);
        StoreBe32(&msg[item + 12], Cid());
        StoreBe16(&msg[item + 22], static_cast<uint16_t>(length));
        msg.insert(msg.end(), captured.packet.begin(), captured.packet.end());

        const size_t times = msg.size();
        msg.resize(times + 100);
        StoreBe16(&msg[times], 2);
        StoreBe16(&msg[times + 2], 100);
        // The 100 bytes are a head of 4 and two stages of 48, at 4 and 52. Both get the same time,
        // for in and out alike, since one moment is recorded per packet.
        for (size_t stage = times + 4; stage < msg.size(); stage += 48) {
            StoreBe32(&msg[stage], Cid());
            std::memcpy(&msg[stage + 8], captured.time.bytes, 12);  // in
            std::memcpy(&msg[stage + 20], captured.time.bytes, 12); // out
        }
    }
    // The length is known only after the last item has been added.
    StoreBe16(&msg[0], static_cast<uint16_t>(msg.size()));
    PostLater(socket.activeCid, DMS_IID_ORDINARY, false, std::move(msg));
}

// ---- pipes

uint32_t SocketService::OpenPipe(uint32_t cid, uint32_t socketId)
{
    Know(cid);
    const uint32_t id = Registry::NewNumber(IdKind::Pipe);
    Registry::Put(IdKind::Pipe, id, this);
    Pipe &pipe = *(pipes[id] = std::make_unique<Pipe>());
    pipe.id = id;
    pipe.cid = cid;
    pipe.socketId = socketId;
    // Without a socket the component is told of an error, yet the pipe exists and its number is
    // returned, so it still has to be closed.
    Socket *socket = Find(socketId);
    if (socket) {
        pipe.handle = socket->handle;
        // A newer pipe of the same copy takes over delivery, while the older one stays open but
        // gets no more packets.
        socket->pipes[cid] = id;
    }
    PostPipeMessage(pipe, ZIB_PIPE_MSG_OPEN_RSP, socket ? 0 : 1);
    return id;
}

void SocketService::ClosePipe(uint32_t pipeId, bool isAnswered)
{
    // The answer is built from the pipe, so it must be posted before the removal. The number must
    // name an open pipe, as it must in RemovePipe, SetTokens, Read and AskToken.
    if (isAnswered)
        PostPipeMessage(*FindPipe(pipeId), ZIB_PIPE_MSG_CLOSE_RSP, 0);
    RemovePipe(pipeId);
}

void SocketService::RemovePipe(uint32_t pipeId)
{
    const Pipe &pipe = *FindPipe(pipeId);
    if (Socket *socket = Find(pipe.socketId)) // which may know a newer one
        std::erase_if(socket->pipes, [pipeId](const auto &own) { return own.second == pipeId; });
    Registry::Remove(IdKind::Pipe, pipeId);
    // Packets still waiting in the queue are dropped with the pipe.
    pipes.erase(pipeId);
}

void SocketService::SetTokens(uint32_t pipeId, const uint32_t param[3])
{
    std::copy_n(param, 3, FindPipe(pipeId)->tokens);
}

void SocketService::Keep(const std::string &what, std::span<const uint32_t> param)
{
    // Only the latest words under each name are kept, for Dump.
    kept[what].assign(param.begin(), param.end());
}

// One event is on its way at a time, and each is a dispatch of its own behind the messages that wait.
void SocketService::RaiseEvent(Pipe &pipe)
{
    if (pipe.isEventPending)
        return;
    pipe.isEventPending = true;
    // The closure takes the number and not the reference, because the pipe may be closed before
    // the event runs.
    router.GetLoop().Call([this, id = pipe.id] { RunEvent(id); }, Registry::Find<Component>(IdKind::Cid, pipe.cid));
}

void SocketService::RunEvent(uint32_t pipeId)
{
    Pipe *pipe = FindPipe(pipeId);
    if (!pipe)
        return;
    // Cleared before the component is called, so that a packet arriving meanwhile can raise an
    // event of its own.
    pipe->isEventPending = false;
    pipe->readsInEvent = 0;
    const auto *copy = Registry::Find<Component>(IdKind::Cid, pipe->cid);
    if (copy && copy->pipeReceiver)
        copy->pipeReceiver(pipeId, pipe->handle, 0, copy->Local());

    pipe = FindPipe(pipeId); // the component may have closed it
    // With five packets waiting and two read, another event follows for the other three. A
    // component that read nothing is not called again until the next packet arrives, since it
    // would otherwise be called without end.
    if (pipe && !pipe->queue.empty() && pipe->readsInEvent > 0)
        RaiseEvent(*pipe);
}

uint32_t SocketService::Read(uint32_t pipeId, MBUF_S **out, uint32_t *handle)
{
    Pipe &pipe = *FindPipe(pipeId);
    *handle = pipe.handle;
    if (pipe.queue.empty())
        return 0;
    Waiting waiting = std::move(pipe.queue.front());
    pipe.queue.pop_front();
    // RunEvent uses this count to tell whether the component is making progress.
    pipe.readsInEvent++;
    // The buffer stays registered with the service until the component frees it or sends it.
    MBUF_S *buf = NewBuffer(std::move(waiting.packet), nullptr, 0);
    buf->recv.ifIndex = waiting.ifIndex;
    buf->recv.traceSequence = waiting.traceSequence;
    buf->recv.traceHandle = waiting.traceHandle;
    *out = buf;
    return SOCK_RECV_OK;
}

void SocketService::Congest(uint32_t pipeId, bool isCongested, bool refusesHighPriority)
{
    if (Pipe *pipe = FindPipe(pipeId)) {
        pipe->isCongested = isCongested;
        pipe->refusesHighPriority = refusesHighPriority;
        // Lifting the congestion may owe a message to a component that was refused before.
        EndCongestion(*pipe);
    }
}

bool SocketService::IsCongested(const Pipe &pipe)
{
    const Socket *socket = Find(pipe.socketId);
    // A test can force congestion by the flag; otherwise it follows from the packets of the
    // socket, which its pipes share.
    return pipe.isCongested || (socket && socket->inFlight->count > kMaxInFlight);
}

uint32_t SocketService::AskToken(uint32_t pipeId, bool isHighPriority)
{
    Pipe &pipe = *FindPipe(pipeId);
    // High priority looks at its own flag alone: with 5000 packets on the links an ordinary
    // request is refused, while one of high priority still gets 0.
    if (isHighPriority ? !pipe.refusesHighPriority : !IsCongested(pipe))
        return 0;
    // Remembered, because only a refused component waits for the message that congestion is over.
    pipe.hasRefused = true;
    return ZIB_CONGESTED;
}

void SocketService::EndCongestion(Pipe &pipe)
{
    // Tells a component once that it may go on, and only if it was refused something.
    if (!pipe.hasRefused || IsCongested(pipe))
        return;
    pipe.hasRefused = false;
    PostPipeMessage(pipe, ZIB_PIPE_MSG_CONGESTION_OVER, 0);
}

// Called by the last holder of a packet, through the deleter in Send, when the count falls back to
// the limit.
void SocketService::LeftLink(uint32_t socketId)
{
    for (const auto &[id, pipe] : pipes)
        if (pipe->socketId == socketId)
            EndCongestion(*pipe);
}

// ---- buffers and packets

MBUF_S *SocketService::NewBuffer(std::vector<uint8_t> bytes, const char *file, uint32_t line)
{
    auto *buf = new MBUF_S{.service = this, .bytes = std::move(bytes), .file = file, .line = line};
    // With no interface chosen, Dispatch finds the way by the next hop.
    buf->ctrl.outIfIndex = SOCK_NONE;
    buffers.insert(buf);
    return buf;
}

void SocketService::FreeBuffer(MBUF_S *buf)
{
    // Membership is decided by the pointer value alone, so a buffer that is no longer registered
    // is not touched.
    if (buffers.erase(buf) != 0)
        delete buf;
}

std::vector<std::string> SocketService::Leaks() const
{
    std::vector<std::string> lines;
    // Buffers made by Read name no source file and appear as "?:0".
    for (const MBUF_S *buf : buffers)
        lines.push_back("message buffer of " + std::string(buf->file ? buf->file : "?") + ":" +
                        std::to_string(buf->line) + ", " + std::to_string(buf->bytes.size()) + " bytes");
    for (const auto &[id, pipe] : pipes)
        if (!sockets.contains(pipe->socketId))
            lines.push_back("pipe to " + AddressText(pipe->handle) + ", whose socket is closed");
    // Buffers are kept by address, so without sorting the order could differ from run to run.
    std::sort(lines.begin(), lines.end());
    return lines;
}

uint32_t SocketService::Send(uint32_t pipeId, MBUF_S *buf)
{
    const Pipe *pipe = FindPipe(pipeId);
    Socket *socket = pipe ? Find(pipe->socketId) : nullptr;
    if (!socket) {
        // The buffer is used up on failure as on success; the caller must not touch it after this
        // call.
        FreeBuffer(buf);
        return 1;
    }
    auto packet = std::make_shared<Packet>();
    packet->bytes = std::move(buf->bytes);
    // A packet marked for discarding is reported as sent, but neither counted nor put on a link.
    if (buf->exceptionId != MBUF_EXCEPTION_DISCARD) {
        counters.sent++;
        // The component marks the packets to capture by this flag; whether a capture was switched
        // on is not asked here.
        if (buf->capture.flags & 0x10)
            Record(socket->sent, packet->bytes, kMaxSentCaptured);
        socket->inFlight->count++;
        // No object is freed here: the deleter runs when the last holder lets go and takes the
        // packet off the count. It holds the counter itself, so this works after the socket is
        // closed.
        packet->onTheWay = std::shared_ptr<void>(socket->inFlight.get(), [flight = socket->inFlight](void *) {
            if (--flight->count == kMaxInFlight && flight->service)
                flight->service->LeftLink(flight->socketId);
        });
        Dispatch(buf->ctrl, std::move(packet));
    }
    // Only now, because Dispatch reads the control block inside the buffer.
    FreeBuffer(buf);
    return 0;
}

void SocketService::Dispatch(const SOCK_CTRL_S &ctrl, PacketPtr packet)
{
    if ((ctrl.flags & 1) != 0 && ctrl.sendKind == 3) {
        SendThroughBypass(ctrl, std::move(packet));
        return;
    }
    std::optional<Hop> hop;
    if (ctrl.outIfIndex != SOCK_NONE) {
        Interface *out = node.Find(ctrl.outIfIndex);
        // A named interface must be up, have a link and reach the next hop on it; otherwise the
        // packet is lost, with no detour by another route.
        Interface *in = out && out->link && out->IsUp() ? out->link->Receiver(*out, ctrl.nextHop) : nullptr;
        if (in)
            hop = {out, in};
    } else if (Interface *own = node.Owner(ctrl.nextHop)) {
        // An address of this node needs no link.
        ToSelf(*own, std::move(packet));
        return;
    } else {
        hop = topology.NextHop(node, ctrl.nextHop);
    }
    if (hop)
        hop->out->link->Send(*hop->out, *hop->in, std::move(packet));
    else
        counters.lost++;
}

// The packet comes out where the last hop of the tunnel enters the merge point. Where no tunnels are known it comes out
// on the interface that has the next hop's address, unless that is a loopback or down.
void SocketService::SendThroughBypass(const SOCK_CTRL_S &ctrl, PacketPtr packet)
{
    std::vector<Hop> way;
    // As soon as any tunnel is known, an unknown one is not replaced by a route: the packet is
    // lost.
    if (const auto tunnel = tunnels.find(ctrl.bypassTunnel); tunnel != tunnels.end()) {
        way = tunnel->second;
    } else if (Interface *end = tunnels.empty() ? topology.Owner(ctrl.nextHop) : nullptr) {
        way = topology.Route(node, *end->node).value_or(way);
        packet->tunnelExit = end->link ? end : nullptr;
    }
    if (way.empty()) {
        counters.lost++;
        return;
    }
    packet->isTunnelled = true;
    // The first hop is taken below, the others are stored backwards: a way of A, B, C leaves C, B,
    // with the next hop at the end.
    packet->tunnel.assign(way.rbegin(), way.rend() - 1);
    way.front().out->link->Send(*way.front().out, *way.front().in, std::move(packet));
}

void SocketService::ToSelf(Interface &in, PacketPtr packet)
{
    // Goes through the loop even without delay, so that the packet is not received while Send is
    // still running.
    router.GetLoop().After(0s, [this, &in, packet = std::move(packet)] {
        // The packet is on no link, so it has to leave the in-flight count here rather than when
        // its last holder is gone.
        packet->onTheWay.reset();
        Receive(in, packet);
    });
}

void SocketService::Receive(Interface &in, PacketPtr packet)
{
    const std::vector<uint8_t> &bytes = packet->bytes;
    packet->isTunnelled = false;
    // A packet for an interface that is down vanishes without being counted.
    if (!in.IsUp())
        return;
    if (!Ip::IsSound(bytes)) {
        counters.malformed++;
        return;
    }
    const bool isRsvp = bytes[9] == Ip::kRsvp;
    const auto binding = bindings.find(in.index);
    Socket *bound = isRsvp && binding != bindings.end() ? Find(binding->second) : nullptr;
    // With a router alert the bound socket gets the packet even if it is addressed to another
    // node; this has to come before the check for our own address.
    if (bound && Ip::HasRouterAlert(bytes)) {
        Deliver(bound, in, packet);
        return;
    }
    if (!node.Owner(Ip::Destination(bytes))) {
        Forward(std::move(packet));
        return;
    }
    // Keys are ordered by address, then PID, so starting from PID 0 finds the lowest PID: of (A,
    // 7) and (A, 9) it is the first. The result may belong to another address, hence the
    // comparison below.
    const auto own = byHandle.lower_bound({Ip::Destination(bytes), 0}); // of whichever instance
    const bool hasOwn = isRsvp && own != byHandle.end() && own->first.first == Ip::Destination(bytes);
    // A socket for the destination address goes before the one bound to the interface. If there is
    // neither, Deliver counts the packet as unclaimed.
    Deliver(hasOwn ? Find(own->second) : bound, in, packet);
}

void SocketService::Deliver(Socket *socket, const Interface &in, const PacketPtr &packet)
{
    // Without a socket the iterator is only a filler, which the condition below never compares.
    const auto pipeId = socket ? socket->pipes.find(socket->activeCid) : decltype(socket->pipes.end()){};
    if (!socket || pipeId == socket->pipes.end()) {
        counters.unclaimed++;
        return;
    }
    const std::vector<uint8_t> &bytes = packet->bytes;
    Pipe &pipe = *FindPipe(pipeId->second);
    // A test may refuse the packet with a code of its own, which then goes before the check for a
    // full queue.
    uint32_t error = onDeliver ? onDeliver(bytes) : 0;
    if (error == 0 && pipe.queue.size() >= kPipeLength)
        error = kPipeIsFull;
    const Capture &filter = socket->received;
    // Refused packets are recorded too, with their error. This must happen before the bytes are
    // moved into the queue.
    if (filter.isOn && (filter.source == 0 || filter.source == Ip::Source(bytes)) &&
        (filter.destination == 0 || filter.destination == Ip::Destination(bytes)))
        Record(socket->received, bytes, kMaxCaptured, error);
    if (error != 0) {
        // Refusals with another code are not counted as overflow.
        counters.overflow += error == kPipeIsFull;
        return;
    }
    counters.received++;
    const auto ifTrace = ifTraces.find(in.index);
    const uint32_t trace =
        socket->traceHandle != 0 || ifTrace == ifTraces.end() ? socket->traceHandle : ifTrace->second;
    // Sequence numbers advance for traced packets only. The bytes are moved out, so the packet is
    // empty from here on.
    pipe.queue.push_back({std::move(packet->bytes), in.index, trace != 0 ? ++traceSequence : 0, trace});
    RaiseEvent(pipe);
}

void SocketService::Forward(PacketPtr packet)
{
    std::vector<uint8_t> &bytes = packet->bytes;
    const auto hop = topology.NextHop(node, Ip::Destination(bytes));
    // Byte 8 is the time to live: a packet with 1 ends here, one with 2 leaves with 1.
    if (bytes[8] <= 1 || !hop) {
        counters.unclaimed++;
        return;
    }
    bytes[8]--;
    // The changed time to live makes the old checksum wrong, and the field must be 0 while the new
    // one is computed.
    StoreBe16(&bytes[10], 0);
    StoreBe16(&bytes[10], Ip::Checksum(bytes));
    counters.forwarded++;
    hop->out->link->Send(*hop->out, *hop->in, std::move(packet));
}

std::string SocketService::Dump() const
{
    const auto words = [](std::span<const uint8_t> bytes) {
        std::string text;
        // Only whole words are shown: ten bytes give two numbers, and the last two bytes are left
        // out.
        for (size_t at = 0; at + 4 <= bytes.size(); at += 4)
            text.append(" ").append(std::to_string(NativeWord(bytes, at)));
        return text.append("\n");
    };
    std::string text;
    for (const auto &[what, param] : kept) {
        text.append(what);
        for (const uint32_t word : param)
            text.append(" ").append(std::to_string(word));
        text.append("\n");
    }
    for (const auto &[cid, block] : registrations)
        text.append("component ").append(std::to_string(cid)).append(" registered").append(words(block));
    for (const auto &[id, socket] : sockets) {
        text.append("socket ").append(std::to_string(id)).append(" ").append(AddressText(socket->handle));
        text.append(" active ").append(std::to_string(socket->activeCid)).append("\n");
        for (const auto &[name, option] : socket->options)
            text.append("  option ").append(std::to_string(name)).append(words(option));
    }
    for (const auto &[id, pipe] : pipes) {
        text.append("pipe ").append(std::to_string(id)).append(" socket ").append(std::to_string(pipe->socketId));
        text.append(" waiting ").append(std::to_string(pipe->queue.size())).append(" tokens");
        for (const uint32_t token : pipe->tokens)
            text.append(" ").append(std::to_string(token));
        text.append("\n");
    }
    return text;
}
