#include "platform/host.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/bytes.h"
#include "platform/log.h"
#include "platform/sim/host.h"
#include "platform/sim/memory.h"
#include "platform/sim/registry.h"

namespace
{
constexpr uint8_t kNoInterface = 255;
constexpr size_t kMostAssertions = 1000; // kept for one component

enum class MsgState : uint8_t { Allocated, Queued, Received };

// Lies in front of the payload.
struct alignas(std::max_align_t) Envelope {
    uint32_t capacity;
    uint32_t len;
    uint32_t senderCid;
    uint32_t receiverCid;
    uint32_t receiveId;
    uint8_t interface;
    uint8_t subInterface;
    MsgState state;
};

Envelope *EnvelopeOf(uint8_t *msg)
{
    void *payload = msg;
    return static_cast<Envelope *>(payload) - 1;
}
const Envelope *EnvelopeOf(const uint8_t *msg)
{
    const void *payload = msg;
    return static_cast<const Envelope *>(payload) - 1;
}

uint8_t *AllocMsg(uint32_t len)
{
    if (len == 0)
        return nullptr;
    auto *envelope = static_cast<Envelope *>(std::calloc(1, sizeof(Envelope) + len));
    if (!envelope)
        return nullptr;
    envelope->capacity = len;
    envelope->len = len;
    envelope->interface = kNoInterface;
    envelope->subInterface = kNoInterface;
    void *payload = envelope + 1;
    return static_cast<uint8_t *>(payload);
}

void FreeMsg(uint8_t *msg)
{
    std::free(EnvelopeOf(msg));
}

Component *FindReceiver(uint32_t dest)
{
    auto *copy = Registry::Find<Component>(IdKind::Cid, dest);
    return copy ? copy : Registry::Find<Component>(IdKind::Pid, dest);
}

uint32_t NewIdentifier(IdKind kind, uint32_t base)
{
    uint32_t id;
    do
        id = base + Registry::NewNumber(kind);
    while (FindReceiver(id));
    return id;
}
} // namespace

// --- What the component calls ---

RSVP_LOCAL_DATA_S *ZIB_CompLocalCreate(uint32_t cid, uint32_t size)
{
    auto *component = Registry::Find<Component>(IdKind::Cid, cid);
    return component ? component->CreateLocal(size) : nullptr;
}

uint32_t ZIB_GetEnvValue(uint32_t id, uint32_t *out)
{
    const Component *component = Loop::Current();
    return component && out && component->GetEnv(id, out) ? ZIB_OK : ZIB_ERR;
}

uint32_t ZIB_GetCommonRootPath(char *buf, uint32_t size)
{
    const Component *component = Loop::Current();
    if (!component || !buf)
        return ZIB_ERR;
    const std::string &path = component->Home().rootPath;
    if (path.empty() || path.size() >= size)
        return ZIB_ERR;
    std::memcpy(buf, path.c_str(), path.size() + 1);
    return ZIB_OK;
}

uint32_t ZIB_CpupUseRateGet()
{
    const Component *component = Loop::Current();
    return component ? component->Home().cpuPercent : 0;
}

uint32_t ZIB_GetSlotMemUse(uint32_t *used, uint32_t *total)
{
    const Component *component = Loop::Current();
    if (!component || !used || !total)
        return ZIB_ERR;
    uint64_t bytes = 0;
    for (const std::unique_ptr<Component> &other : component->Home().Components())
        if (other->Location() == component->Location())
            bytes += AllocatedBytes(other->Cid());
    *used = static_cast<uint32_t>(bytes / 1024);
    *total = component->Home().memoryKilobytes;
    return ZIB_OK;
}

uint32_t ZIB_Assert(const char *file, uint32_t line, const char *format, ...)
{
    char text[512] = "";
    va_list args;
    va_start(args, format);
    std::vsnprintf(text, sizeof text, format ? format : "", args);
    va_end(args);

    std::string assertion = std::string(file ? file : "?") + ":" + std::to_string(line) + " " + text;
    if (Component *component = Loop::Current())
        component->Report(assertion);
    else if (StrayAssertions().size() < kMostAssertions)
        StrayAssertions().push_back(assertion);
    ZIB_syslog(3, "%s", assertion.c_str());
    return ZIB_ERR;
}

uint8_t *ZIB_MsgAlloc_F(uint32_t, uint32_t len, const char *, uint32_t)
{
    const Component *component = Loop::Current();
    return component && IsAllocationToFail(component->Cid()) ? nullptr : AllocMsg(len);
}

uint8_t *DMS_MsgAllocWithCategory(uint32_t owner, uint32_t len, uint32_t)
{
    return ZIB_MsgAlloc_F(owner, len, __FILE__, __LINE__);
}

void DMS_MsgFree(uint8_t *msg)
{
    if (!msg)
        return;
    if (EnvelopeOf(msg)->state == MsgState::Allocated)
        FreeMsg(msg);
    else
        ZIB_Assert(__FILE__, __LINE__, "this message belongs to the host");
}

uint32_t ZIB_SEND_MSG(uint32_t dest, uint32_t, uint16_t channel, uint8_t *msg, uint32_t len)
{
    if (!msg)
        return ZIB_ERR;
    Envelope *envelope = EnvelopeOf(msg);
    if (envelope->state != MsgState::Allocated)
        return ZIB_Assert(__FILE__, __LINE__, "this message belongs to the host");
    const Component *sender = Loop::Current();
    Component *receiver = FindReceiver(dest);
    if (!receiver || len > envelope->capacity) {
        FreeMsg(msg);
        return ZIB_ERR;
    }
    envelope->len = len;
    envelope->senderCid = sender ? sender->Cid() : 0;
    envelope->receiveId = DMS_IID_ORDINARY;
    envelope->interface = static_cast<uint8_t>(channel >> 8);
    envelope->subInterface = static_cast<uint8_t>(channel);
    return receiver->Accept(msg, dest);
}

uint32_t DMS_MsgLenGet(const uint8_t *msg)
{
    return msg ? EnvelopeOf(msg)->len : 0;
}
void DMS_MsgLenSet(uint8_t *msg, uint32_t len)
{
    if (msg && len <= EnvelopeOf(msg)->capacity)
        EnvelopeOf(msg)->len = len;
}
uint32_t DMS_MsgSendCidGet(const uint8_t *msg)
{
    return msg ? EnvelopeOf(msg)->senderCid : 0;
}
uint32_t DMS_MsgRecvCidGet(const uint8_t *msg)
{
    return msg ? EnvelopeOf(msg)->receiverCid : 0;
}
void DMS_MsgRecvCidSet(uint8_t *msg, uint32_t cid)
{
    if (msg)
        EnvelopeOf(msg)->receiverCid = cid;
}
uint8_t DMS_ZIB_MSG_GET_INTF(const uint8_t *msg)
{
    return msg ? EnvelopeOf(msg)->interface : kNoInterface;
}
uint8_t DMS_ZIB_MSG_GET_SUB_INTF(const uint8_t *msg)
{
    return msg ? EnvelopeOf(msg)->subInterface : kNoInterface;
}
void DMS_ZIB_MSG_SET_INTF(uint8_t *msg, uint8_t interface)
{
    if (msg)
        EnvelopeOf(msg)->interface = interface;
}
void DMS_ZIB_MSG_SET_SUB_INTF(uint8_t *msg, uint8_t subInterface)
{
    if (msg)
        EnvelopeOf(msg)->subInterface = subInterface;
}
uint32_t DMS_MsgRecvIidGet(const uint8_t *msg)
{
    return msg ? EnvelopeOf(msg)->receiveId : DMS_IID_ORDINARY;
}

// --- Components ---

void Component::Drop(uint8_t *msg)
{
    FreeMsg(msg);
}

Component::Scope::Scope(Component &component) : outer(Loop::SetCurrent(&component)) {}

Component::Scope::~Scope()
{
    Loop::SetCurrent(outer);
}

Component::Component(Router &home, Setup description) : router(home), setup(std::move(description))
{
    if (setup.pid == 0)
        setup.pid = NewIdentifier(IdKind::Pid, 0x10000);
    if (setup.cid == 0)
        setup.cid = NewIdentifier(IdKind::Cid, 0x20000);
    if (setup.location == 0)
        setup.location = Registry::NewNumber(IdKind::Location);
    if (FindReceiver(setup.cid)) { // a fault of the scenario: nothing that follows would make sense
        std::fprintf(stderr, "component %#x exists already\n", setup.cid);
        std::abort();
    }
    env = {{ZIB_ENV_LOCATION, setup.location},
           {ZIB_ENV_DATABASE, router.Number()},
           {ZIB_ENV_LOGICAL_ROUTER, router.Number()},
           {ZIB_ENV_VIRTUAL_ROUTER, 0}};
    Registry::Put(IdKind::Location, setup.location, &router);
    Start();
}

Component::~Component()
{
    Kill();
    ReleaseMemory(setup.cid);
}

void Component::Start()
{
    const auto &copies = router.Components();
    bool hasMaster = std::any_of(copies.begin(), copies.end(), [&](const std::unique_ptr<Component> &other) {
        return other.get() != this && other->isAlive && other->Pid() == Pid();
    });
    isAlive = true;
    Registry::Put(IdKind::Cid, setup.cid, this);
    if (!hasMaster)
        Registry::Put(IdKind::Pid, setup.pid, this);
}

void Component::End()
{
    isAlive = false;
    waiting = 0;
    refused.clear();
    router.GetLoop().Forget(*this);
    Registry::Remove(IdKind::Cid, setup.cid);
    if (Registry::Find<Component>(IdKind::Pid, setup.pid) == this)
        Registry::Remove(IdKind::Pid, setup.pid);
    std::free(local);
    local = nullptr;
    shells.clear();
    pipeReceiver = nullptr;
    for (const std::function<void()> &told : std::exchange(whenEnded, {}))
        told();
    if (router.onChange)
        router.onChange();
}

void Component::Keep(std::shared_ptr<void> shell)
{
    shells.push_back(std::move(shell));
}

void Component::OnEnd(std::function<void()> told)
{
    whenEnded.push_back(std::move(told));
}

uint32_t Component::Construct()
{
    if (!isAlive) {
        ReleaseMemory(setup.cid);
        Start();
        if (router.onChange)
            router.onChange();
    }
    uint32_t result = 0;
    for (uint32_t phase = 0; phase < 3 && result == 0 && isAlive && setup.entry.construct; phase++)
        Run([&] { result = setup.entry.construct(phase, setup.pid, setup.cid, local); });
    if (result != 0 && isAlive)
        EndWithReport();
    return result;
}

void Component::Destroy()
{
    if (!isAlive)
        return;
    if (isRunning) {
        whenBack = &Component::Destroy;
        return;
    }
    if (setup.entry.construct && local)
        Run([&] {
            setup.entry.construct(3, setup.pid, setup.cid, local);
            whenBack = nullptr; // an end that was asked for meanwhile is this one
        });
    EndWithReport();
}

void Component::Kill()
{
    if (isRunning) {
        whenBack = &Component::Kill;
        return;
    }
    if (isAlive)
        End();
    ReleaseMemory(setup.cid);
}

// A component that ends by itself leaves nothing behind.
void Component::EndWithReport()
{
    End();
    for (const std::string &block : MemoryBlocks())
        Report("never freed: " + block);
}

// Everything the component does runs inside here.
void Component::Run(const std::function<void()> &dispatch)
{
    Scope scope(*this);
    bool wasRunning = std::exchange(isRunning, true);
    if (aroundDispatch && !wasRunning)
        aroundDispatch(dispatch);
    else
        dispatch();
    isRunning = wasRunning;
    if (!isRunning && whenBack)
        (this->*std::exchange(whenBack, nullptr))();
}

void Component::Deliver(uint8_t *msg)
{
    waiting--;
    EnvelopeOf(msg)->state = MsgState::Received;
    const bool isKept = router.GetLoop().PassesTaps(msg) && isAlive; // a tap may end the component
    if (isKept && setup.onMessage)
        Run([&] { setup.onMessage(msg); });
    else if (isKept && setup.entry.receive && local)
        Run([&] { setup.entry.receive(msg, local); });
    FreeMsg(msg);
    ReleaseSenders();
}

uint32_t Component::Accept(uint8_t *msg, uint32_t dest)
{
    Envelope *envelope = EnvelopeOf(msg);
    bool isOwn = envelope->senderCid == setup.cid;
    if (waiting >= messageLimit && !isOwn && envelope->senderCid != 0) {
        Refused sender{envelope->senderCid, dest};
        if (std::find(refused.begin(), refused.end(), sender) == refused.end())
            refused.push_back(sender);
        FreeMsg(msg);
        return ZIB_CONGESTED;
    }
    Enqueue(msg);
    return ZIB_OK;
}

void Component::Enqueue(uint8_t *msg)
{
    EnvelopeOf(msg)->receiverCid = setup.cid;
    EnvelopeOf(msg)->state = MsgState::Queued;
    waiting++;
    router.GetLoop().Enqueue(*this, msg);
}

// Tells the refused senders as soon as at most half of what may wait does.
void Component::ReleaseSenders()
{
    if (refused.empty() || waiting >= messageLimit || waiting > messageLimit / 2)
        return;
    for (const Refused &sender : std::exchange(refused, {})) {
        uint8_t bytes[12] = {1};
        StoreBe32(bytes + 8, sender.dest);
        router.GetLoop().Post(sender.senderCid, DMS_IID_FLOW_RELEASE, kNoInterface, kNoInterface, setup.cid, bytes);
    }
}

void Component::SetMessageLimit(uint32_t limit)
{
    messageLimit = limit;
    ReleaseSenders();
}

uint32_t Component::Send(uint32_t dest, uint16_t channel, std::span<const uint8_t> bytes)
{
    Scope scope(*this);
    auto len = static_cast<uint32_t>(bytes.size());
    uint8_t *msg = ZIB_MsgAlloc_F(setup.cid, len, __FILE__, __LINE__);
    if (!msg)
        return ZIB_ERR;
    std::copy(bytes.begin(), bytes.end(), msg);
    return ZIB_SEND_MSG(dest, 6, channel, msg, len);
}

uint32_t Component::Send(uint32_t dest, uint16_t channel, std::initializer_list<uint8_t> bytes)
{
    return Send(dest, channel, std::span(bytes.begin(), bytes.size()));
}

void Component::Tell(uint32_t pid, uint16_t channel, std::span<const uint8_t> bytes)
{
    if (const auto *master = Registry::Find<Component>(IdKind::Pid, pid))
        router.GetLoop().Post(master->Cid(), DMS_IID_ORDINARY, static_cast<uint8_t>(channel >> 8),
                              static_cast<uint8_t>(channel), setup.cid, bytes);
}

bool Component::GetEnv(uint32_t id, uint32_t *value) const
{
    auto at = env.find(id);
    if (at != env.end())
        *value = at->second;
    return at != env.end();
}

void Component::SetEnv(uint32_t id, uint32_t value)
{
    env[id] = value;
}

RSVP_LOCAL_DATA_S *Component::CreateLocal(uint32_t size)
{
    if (local || size == 0 || IsAllocationToFail(setup.cid))
        return nullptr;
    local = static_cast<RSVP_LOCAL_DATA_S *>(std::calloc(1, size));
    return local;
}

void Component::FailAllocation(uint32_t n)
{
    ::FailAllocation(setup.cid, n);
}

std::vector<std::string> Component::MemoryBlocks() const
{
    return AllocatedBlocks(setup.cid);
}

void Component::Report(const std::string &assertion)
{
    if (assertions.size() < kMostAssertions)
        assertions.push_back(assertion);
}

std::vector<std::string> &StrayAssertions()
{
    static std::vector<std::string> assertions;
    return assertions;
}

// --- Routers ---

Router::Router(Loop &home, std::string routerName, uint32_t routerAddress)
    : loop(home), name(std::move(routerName)), address(routerAddress), number(Registry::NewNumber(IdKind::Router))
{
    Registry::Put(IdKind::Router, number, this);
}

Router::~Router()
{
    onChange = nullptr; // whom it told may have gone already
    for (const std::unique_ptr<Component> &component : components)
        if (Registry::Find<Router>(IdKind::Location, component->Location()) == this)
            Registry::Remove(IdKind::Location, component->Location());
    components.clear();
    Registry::Remove(IdKind::Router, number);
}

Component &Router::Add(Component::Setup setup)
{
    components.push_back(std::make_unique<Component>(*this, std::move(setup)));
    if (onChange)
        onChange();
    return *components.back();
}

bool Router::SetMaster(uint32_t pid, uint32_t cid)
{
    auto *copy = Registry::Find<Component>(IdKind::Cid, cid);
    if (!copy || &copy->Home() != this || copy->Pid() != pid)
        return false;
    Registry::Put(IdKind::Pid, pid, copy);
    return true;
}

// --- What the loop does with messages ---

bool Loop::Post(uint32_t cid, uint32_t receiveId, uint8_t interface, uint8_t subInterface, uint32_t senderCid,
                std::span<const uint8_t> bytes)
{
    auto *receiver = Registry::Find<Component>(IdKind::Cid, cid);
    uint8_t *msg = receiver ? AllocMsg(static_cast<uint32_t>(bytes.size())) : nullptr;
    if (!msg)
        return false;
    std::copy(bytes.begin(), bytes.end(), msg);
    Envelope *envelope = EnvelopeOf(msg);
    envelope->senderCid = senderCid;
    envelope->receiveId = receiveId;
    envelope->interface = interface;
    envelope->subInterface = subInterface;
    receiver->Enqueue(msg);
    return true;
}

RSVP_LOCAL_DATA_S *Loop::LocalData(uint32_t cid) const
{
    const auto *component = Registry::Find<Component>(IdKind::Cid, cid);
    return component ? component->Local() : nullptr;
}
