/*
 * Builds and splits interface-information messages, answers them as a simulated manager, and runs
 * a periodic check of subscriptions on the asking side. A message starts with its big-endian
 * length, which the builders raise as keys are added. The manager remembers what it last told for
 * each pair of process and key, and a change of the topology sends out only the differences. The
 * check asks for the subscriptions of a component anew, with the number of the run in each
 * request, and hands the answers back through callbacks. It needs a registered consumer and an
 * available manager before a run can start.
 */
#include "platform/sim/ifm.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/ifm.h"
#include "platform/memory.h"
#include "platform/sim/log.h"
#include "platform/sim/registry.h"
#include "platform/supervisor.h"

using namespace std::chrono_literals;

static constexpr size_t kHead = 24; // length, flags, type, transaction, identity, number of types, number of keys
static constexpr size_t kMaxMessage = 0xFFFF;
static constexpr size_t kFull = 60000;              // what is left goes into a further message
static constexpr uint32_t kVerifyMark = 0x56524659; // first identity word of what the verification asks
static constexpr uint16_t kChannel = 0x0309;        // interface 3, sub-interface 9

// ---- the message builders

static uint8_t *At(void *buf, size_t offset)
{
    return static_cast<uint8_t *>(buf) + offset;
}

// The caller's 16 bytes land at offset 4 as transaction and identity, and the types follow at 24
// with 4 bytes each, so three types give a length of 36. Nothing is written when there is no room.
static uint32_t BuildHead(uint8_t type, const void *head16, const void *types, uint32_t count, void *buf, uint32_t len)
{
    if (!head16 || !buf || (!types && count != 0))
        return WrongUse();
    const size_t size = kHead + 4 * size_t{count};
    if (size > len || size > kMaxMessage)
        return IFM_NO_ROOM;
    StoreBe16(buf, static_cast<uint16_t>(size));
    *At(buf, 2) = 0;
    *At(buf, 3) = type;
    std::memcpy(At(buf, 4), head16, 16);
    StoreBe16(At(buf, 20), static_cast<uint16_t>(count));
    StoreBe16(At(buf, 22), 0);
    if (count != 0)
        std::memcpy(At(buf, kHead), types, size - kHead);
    return 0;
}

// The message's own length says where the key goes, so a head must have been built first. A key
// with 8 bytes of value takes 12 and brings a message of 36 to 48. Without room the message stays
// as it was.
static uint32_t AppendKey(const void *key, void *buf, uint32_t len)
{
    if (!key || !buf)
        return WrongUse();
    const size_t end = LoadBe16(buf);
    const size_t size = 4 + size_t{LoadBe16(static_cast<const uint8_t *>(key) + 2)};
    if (end + size > len || end + size > kMaxMessage)
        return IFM_NO_ROOM;
    std::memcpy(At(buf, end), key, size);
    StoreBe16(buf, static_cast<uint16_t>(end + size));
    StoreBe16(At(buf, 22), static_cast<uint16_t>(LoadBe16(At(buf, 22)) + 1));
    return 0;
}

uint32_t IFM_BuildRegisterMsg(const void *head16, uint32_t, void *buf, uint32_t len)
{
    return BuildHead(IFM_MSG_REGISTER, head16, nullptr, 0, buf, len);
}
uint32_t IFM_BuildSubscribeMsgHead(const void *head16, const void *types, uint32_t count, void *buf, uint32_t len)
{
    return BuildHead(IFM_MSG_SUBSCRIBE, head16, types, count, buf, len);
}
uint32_t IFM_BuildQueryMsgHead(const void *head16, const void *types, uint32_t count, void *buf, uint32_t len)
{
    return BuildHead(IFM_MSG_QUERY, head16, types, count, buf, len);
}
uint32_t IFM_BuildUnsubscribeMsgHead(const void *head16, const void *types, uint32_t count, void *buf, uint32_t len)
{
    return BuildHead(IFM_MSG_UNSUBSCRIBE, head16, types, count, buf, len);
}
uint32_t IFM_BuildSubscribeMsgBody(const void *key, void *buf, uint32_t len)
{
    return AppendKey(key, buf, len);
}
uint32_t IFM_BuildQueryMsgBody(const void *key, void *buf, uint32_t len)
{
    return AppendKey(key, buf, len);
}
uint32_t IFM_BuildUnsubscribeMsgBody(const void *key, void *buf, uint32_t len)
{
    return AppendKey(key, buf, len);
}

// The items (type, length, value) from 'offset' on, 'count' of them. Fewer when one passes the end.
static std::vector<std::span<const uint8_t>> SplitItems(std::span<const uint8_t> msg, size_t offset, size_t count)
{
    std::vector<std::span<const uint8_t>> items;
    while (items.size() < count && offset + 4 <= msg.size()) {
        const size_t size = 4 + size_t{LoadBe16(&msg[offset + 2])};
        if (offset + size > msg.size())
            break;
        items.push_back(msg.subspan(offset, size));
        offset += size;
    }
    return items;
}

// Gives a pointer into the message, not a copy. The keys must agree in their first 4 bytes, type
// and length; then all have one size and the caller can step through them as an array.
uint32_t IFM_ParseUnsubscribeMsg(const void *msg, const void **keys, uint16_t *count)
{
    if (!msg || !keys || !count)
        return WrongUse();
    const std::span<const uint8_t> bytes(static_cast<const uint8_t *>(msg), LoadBe16(msg));
    if (bytes.size() < kHead)
        return WrongUse();
    const size_t offset = kHead + 4 * size_t{LoadBe16(&bytes[20])};
    const uint16_t expected = LoadBe16(&bytes[22]);
    const auto items = SplitItems(bytes, offset, expected);
    const auto differs = [&](const auto &item) {
        return !std::equal(item.begin(), item.begin() + 4, items[0].begin());
    };
    // A key cut off by the end makes the counts differ. With no keys the comparison is not called,
    // so the missing first item is not read.
    if (items.size() != expected || std::any_of(items.begin(), items.end(), differs))
        return WrongUse();
    *keys = expected != 0 ? items[0].data() : nullptr;
    *count = expected;
    return 0;
}

// ---- the simulated manager

InterfaceManager::InterfaceManager(Router &home, Topology &network, Node &place) : topology(network), node(place)
{
    component = &home.Add({.onMessage = [this](const uint8_t *msg) { Receive(msg); }});
    Registry::Put(IdKind::InterfaceManager, Pid(), this);
    topology.OnChange([this] { TellChanges(); });
}

InterfaceManager::~InterfaceManager()
{
    Registry::Remove(IdKind::InterfaceManager, Pid());
}

void InterfaceManager::Post(uint32_t pid, Bytes msg)
{
    StoreBe16(&msg[0], static_cast<uint16_t>(msg.size()));
    component->Tell(pid, kChannel, msg);
}

// Lists are read only as far as the message reaches, whatever its counts claim. Each key is
// subscribed by itself, while the keys of a query share their answer.
void InterfaceManager::Receive(const uint8_t *payload)
{
    const std::span<const uint8_t> msg(payload, DMS_MsgLenGet(payload));
    const auto *sender = Registry::Find<Component>(IdKind::Cid, DMS_MsgSendCidGet(payload));
    if (!sender || msg.size() < kHead || (msg[2] & IFM_FLAG_ANSWER) != 0)
        return; // the acknowledgement of an update wants nothing
    const size_t typeCount = LoadBe16(&msg[20]);
    const size_t keysAt = kHead + 4 * typeCount;
    std::vector<uint16_t> types;
    for (size_t at = kHead; at < keysAt && at + 4 <= msg.size(); at += 4)
        types.push_back(LoadBe16(&msg[at]));
    std::vector<Bytes> keys;
    for (const std::span<const uint8_t> key : SplitItems(msg, keysAt, LoadBe16(&msg[22])))
        keys.emplace_back(key.begin(), key.end());

    const uint32_t pid = sender->Pid();
    switch (msg[3]) {
    case IFM_MSG_SUBSCRIBE:
        for (const Bytes &key : keys)
            Subscribe(pid, msg.first(20), key, types);
        break;
    case IFM_MSG_QUERY:
        AnswerQuery(pid, msg, keys, types);
        break;
    case IFM_MSG_UNSUBSCRIBE:
        // The key has to equal the subscribed one byte for byte. Falling through then sends the
        // request back with the answer flag, as for a registration.
        for (const Bytes &key : keys)
            subscriptions.erase({pid, key});
        [[fallthrough]];
    case IFM_MSG_REGISTER: {
        Bytes answer(msg.begin(), msg.end());
        answer[2] |= IFM_FLAG_ANSWER;
        Post(pid, std::move(answer));
        break;
    }
    default:
        break;
    }
}

// Each address takes 12 bytes. The prefix length goes into the upper byte of its field: 24 is sent
// as 0x18 0x00.
static void AppendAddresses(std::vector<uint8_t> &item, const std::vector<IfAddress> &addresses)
{
    for (const IfAddress &address : addresses) {
        AppendBe32(item, address.ip);
        AppendBe16(item, static_cast<uint16_t>(address.prefix << 8));
        AppendBe16(item, address == addresses.front()); // the main one
        AppendBe32(item, 0);
    }
}

static void AppendValue(std::vector<uint8_t> &item, uint16_t type, const Interface &interface)
{
    const TeLink te = interface.teLink.value_or(TeLink{});
    switch (type) {
    case IFM_INFO_MTU:
        return AppendBe32(item, interface.mtu);
    case IFM_INFO_VRF:
        return AppendBe32(item, interface.vrf);
    case IFM_INFO_IPV4_STATE:
    case IFM_INFO_PHY_STATE:
        return AppendBe32(item, interface.IsUp());
    case IFM_INFO_ADDRESSES:
        return AppendAddresses(item, interface.addresses);
    case IFM_INFO_TE_LINK_ID:
        AppendBe32(item, te.linkId);
        return AppendBe32(item, te.neighbour);
    case IFM_INFO_TE_LINK_STATE:
        return AppendBe32(item, interface.IsUp() ? te.state : 0);
    case IFM_INFO_TE_LINK_PEER:
        AppendBe32(item, 0);
        return AppendBe32(item, te.peer);
    case IFM_INFO_TE_CONTROL_IF:
        return AppendBe32(item, te.controlIf);
    default:
        break;
    }
}

// Without a value when there is no interface.
static std::vector<uint8_t> ItemOf(uint16_t type, const Interface *interface)
{
    std::vector<uint8_t> item;
    AppendBe16(item, type);
    AppendBe16(item, 0);
    if (interface)
        AppendValue(item, type, *interface);
    StoreBe16(&item[2], static_cast<uint16_t>(item.size() - 4));
    return item;
}

// What a key stands for now. Never empty: an interface that does not exist is told like one that is down and has no
// addresses, any other key without match as interface "none" without values.
InterfaceManager::Records InterfaceManager::Look(const Bytes &key, const std::vector<uint16_t> &types) const
{
    const auto itemsOf = [&types](const Interface *interface) {
        Items items;
        for (const uint16_t type : types)
            items.push_back(ItemOf(type, interface));
        return items;
    };
    const auto word = [&key](size_t offset) { return offset + 4 <= key.size() ? LoadBe32(&key[offset]) : 0; };
    constexpr uint32_t kTeLink = 58;

    Records records;
    const uint16_t keyType = LoadBe16(&key[0]);
    if (keyType == IFM_KEY_IF_INDEX) {
        static const Interface kNoSuch{.isEnabled = false};
        const Interface *interface = node.Find(word(4));
        records[word(4)] = itemsOf(interface ? interface : &kNoSuch);
    } else if (keyType == IFM_KEY_ADDRESS) {
        if (const Interface *interface = node.Owner(word(12)))
            records[interface->index] = itemsOf(interface);
    } else if (keyType == IFM_KEY_PHY_TYPE && word(8) == kTeLink) {
        for (const auto &interface : node.interfaces)
            if (interface->teLink)
                records[interface->index] = itemsOf(interface.get());
    }
    // Subscribe counts on at least one record: without any it would send no message, and the
    // requester would wait in vain for the closing 100.
    if (records.empty())
        records[IFM_NO_INTERFACE] = itemsOf(nullptr);
    return records;
}

static void Append(std::vector<uint8_t> &msg, const std::vector<uint8_t> &bytes)
{
    msg.insert(msg.end(), bytes.begin(), bytes.end());
}

void InterfaceManager::Subscribe(uint32_t pid, std::span<const uint8_t> head, const Bytes &key,
                                 const std::vector<uint16_t> &types)
{
    // Subscribing again with the same key replaces the types and what was told. The first 20 bytes
    // of the request return in each part except for flags and type, so the requester can match
    // transaction and identity.
    Subscription &subscription = subscriptions[{pid, key}];
    subscription.types = types;
    // Remembered as the base for TellChanges, which then sends only what differs from this answer.
    subscription.told = Look(key, types);

    size_t left = subscription.told.size();
    for (auto record = subscription.told.begin(); left != 0;) {
        Bytes msg(head.begin(), head.end());
        msg[2] = IFM_FLAG_ANSWER;
        msg[3] = IFM_MSG_BATCH_UPDATE;
        msg.resize(kHead);
        msg[22] = static_cast<uint8_t>(types.size());
        Append(msg, key);
        uint16_t count = 0;
        for (; left != 0 && msg.size() < kFull; ++record, --left, ++count) {
            AppendBe32(msg, record->first);
            for (const Bytes &item : record->second)
                Append(msg, item);
        }
        StoreBe16(&msg[20], count);
        // 100 marks the last part and 50 an earlier one; the verification counts a key as answered
        // on 100 alone.
        msg[23] = left == 0 ? 100 : 50;
        Post(pid, std::move(msg));
    }
}

void InterfaceManager::AnswerQuery(uint32_t pid, std::span<const uint8_t> msg, const std::vector<Bytes> &keys,
                                   const std::vector<uint16_t> &types)
{
    Bytes head(msg.begin(), msg.begin() + kHead);
    head[2] |= IFM_FLAG_ANSWER;
    head[22] = static_cast<uint8_t>(types.size());
    head[23] = 0;
    Bytes answer = head;
    uint16_t count = 0;
    const auto post = [&] {
        StoreBe16(&answer[20], std::exchange(count, uint16_t{0}));
        Post(pid, std::exchange(answer, head));
    };
    // Unlike in the answer to a subscription, the key is repeated in front of each record, so
    // records of several keys can share a message.
    for (const Bytes &key : keys) {
        for (const auto &[ifIndex, items] : Look(key, types)) {
            if (answer.size() >= kFull)
                post();
            Append(answer, key);
            for (const Bytes &item : items)
                Append(answer, item);
            count++;
        }
    }
    post();
}

// Compares with what was told last, so each change is sent once, whatever caused it.
void InterfaceManager::TellChanges()
{
    for (auto &[subscriber, subscription] : subscriptions) {
        const auto &[pid, key] = subscriber;
        Records now = Look(key, subscription.types);
        Bytes msg;
        // Resizing creates a zeroed head of 20 bytes for the first change and leaves a longer
        // message alone. Each change then adds key, interface index and one item.
        const auto tell = [&, pid = pid, &key = key](uint32_t ifIndex, const Bytes &item) {
            if (msg.size() >= kFull)
                Post(pid, std::exchange(msg, {}));
            msg.resize(std::max<size_t>(msg.size(), 20));
            msg[3] = IFM_MSG_UPDATE;
            Append(msg, key);
            AppendBe32(msg, ifIndex);
            Append(msg, item);
        };
        const bool isTeLink = LoadBe16(&key[0]) == IFM_KEY_PHY_TYPE;
        for (const auto &[ifIndex, items] : now) {
            // Looking up an interface that was not told before adds an empty list, so all its
            // items count as changed.
            const Items &told = subscription.told[ifIndex];
            // For TE links the record "none" is passed over, because the loop below names each
            // link that has gone.
            for (size_t i = 0; i < items.size(); i++)
                if ((i >= told.size() || told[i] != items[i]) && !(isTeLink && ifIndex == IFM_NO_INTERFACE))
                    tell(ifIndex, items[i]);
        }
        for (const auto &[ifIndex, items] : subscription.told) // a TE link that is none any more: without values
            if (isTeLink && ifIndex != IFM_NO_INTERFACE && !now.contains(ifIndex))
                for (const uint16_t type : subscription.types)
                    tell(ifIndex, ItemOf(type, nullptr));
        subscription.told = std::move(now);
        if (!msg.empty())
            Post(pid, std::move(msg));
    }
}

// ---- the verification library

namespace
{
constexpr uint32_t kPeriod = 30 * 60 * 1000;
constexpr auto kSilence = 60s;

// One block of the component's memory, which goes with the component.
struct Library {
    IFM_LIB_PARAM_S param;
    IFM_LIB_CONSUMER_S consumer;
    IFM_LIB_ITER_S iterator;
    uint32_t managerPid; // 0 while it is not available
    bool isSwitchedOn;
    uint32_t timer; // the periodic one; 0: none
    bool isRunning;
    // Ends the run when no answer comes for kSilence; set again with each accepted answer that
    // leaves keys open.
    Loop::WakeUp silence;

    // The request being gathered. Its first two bytes hold its length, and 0 there means that no
    // head has been built.
    uint8_t msg[4000];
    bool isFull;

    uint32_t runs; // for the diagnosis
    uint32_t aborts;
    uint32_t asked; // keys of this run
    uint32_t answered;
    uint32_t applied; // items
    uint32_t textAt;
};

Library *LibraryOf(void *lib)
{
    return static_cast<Library *>(lib);
}

uint32_t BytesOf(const Library &lib)
{
    return LoadBe16(lib.msg);
}

// A run is marked as over before the consumer hears of it, so an event result reported from inside
// the callback does not end it twice. The notification comes last, when the library is ready for
// another run.
void End(Library &lib, uint32_t event)
{
    lib.isRunning = false;
    lib.aborts += event == IFM_LIB_EV_ABORT;
    if (Loop *loop = Loop::Active())
        loop->Cancel(lib.silence);
    lib.consumer.notifyEvent(&lib, event, nullptr);
}

// Each call restarts the 60 seconds, so the limit is for the gap between answers and not for the
// whole run.
void WaitForAnswer(Library &lib)
{
    Loop &loop = *Loop::Active();
    loop.Cancel(lib.silence);
    lib.silence = loop.After(
        kSilence,
        [&lib] {
            lib.silence = {};
            End(lib, IFM_LIB_EV_ABORT);
        },
        Loop::Current());
}

// True when the run goes on.
bool Notify(Library &lib, uint32_t event)
{
    // The consumer may end the run from inside this call through IFM_LIB_NotifyEventResult, so the
    // flag is read afterwards.
    lib.consumer.notifyEvent(&lib, event, nullptr);
    return lib.isRunning;
}

// Succeeds without sending when nothing is gathered. The length set to 0 makes the next key start
// a new head. False means no memory or a failed send, and ends the run.
bool SendAsked(Library &lib)
{
    const uint32_t len = BytesOf(lib);
    lib.isFull = false;
    if (len == 0)
        return true;
    lib.asked += LoadBe16(&lib.msg[22]);
    uint8_t *msg = ZIB_MsgAlloc_F(lib.param.pid, len, __FILE__, __LINE__);
    if (!msg)
        return false;
    std::memcpy(msg, lib.msg, len);
    StoreBe16(lib.msg, 0);
    return ZIB_SEND_MSG(lib.managerPid, 6, kChannel, msg, len) == 0;
}

// The component names its subscriptions, as many per call as fit into the message. False ends the run.
bool AskForAll(Library &lib)
{
    lib.consumer.resetIterator(&lib, &lib.iterator);
    uint32_t answer = IFM_LIB_BUILD_MORE;
    while (answer == IFM_LIB_BUILD_MORE) {
        // Kept to recognise a consumer that asks for more but neither adds a key nor moves on;
        // without this the loop would not end.
        const IFM_LIB_ITER_S before = lib.iterator;
        const uint32_t lengthBefore = BytesOf(lib);
        answer = lib.consumer.buildSubscribe(&lib, &lib.iterator);
        const bool isStuck = answer == IFM_LIB_BUILD_MORE && lengthBefore == 0 && BytesOf(lib) == 0 &&
                             before.subType == lib.iterator.subType && before.ifIndex == lib.iterator.ifIndex;
        // A key that met a full message was not stored, so the consumer has to offer it again on
        // the next call, after this send.
        if (!lib.isRunning || isStuck || (lib.isFull && !SendAsked(lib)))
            return false;
    }
    return answer == IFM_LIB_BUILD_DONE && SendAsked(lib);
}

void Expired(void *lib, void *)
{
    (void)StartInterfaceVerification(lib);
}

// Called when the switch or the manager's state is reported. The stored number prevents a second
// timer, and if starting gave 0 the next call tries again.
void SetTimer(Library &lib)
{
    const bool isWanted = lib.isSwitchedOn && lib.managerPid != 0;
    if (isWanted && lib.timer == 0) {
        lib.timer = lib.param.startTimer(&lib, Expired, kPeriod, nullptr);
    } else if (!isWanted && lib.timer != 0) {
        (void)lib.param.stopTimer(&lib, lib.timer);
        lib.timer = 0;
    }
}

// Reads one key, then records of an interface index and msg[22] items. With a key of 12 bytes the
// first record starts at 36, and one item of 8 bytes puts the next at 48. A callback that ends the
// run stops the walk after the items of the current record.
void Apply(Library &lib, std::span<const uint8_t> msg)
{
    const auto keys = SplitItems(msg, kHead, 1);
    if (keys.empty())
        return;
    size_t at = kHead + keys[0].size();
    for (uint16_t left = LoadBe16(&msg[20]); left != 0 && at + 4 <= msg.size() && lib.isRunning; left--) {
        const uint32_t ifIndex = LoadBe32(&msg[at]);
        at += 4;
        // The items are split before the loop begins, so moving 'at' inside it does not disturb
        // them.
        for (const std::span<const uint8_t> item : SplitItems(msg, at, msg[22])) {
            at += item.size();
            lib.applied++;
            lib.consumer.applyInfo(&lib, ifIndex, keys[0].data(), item.data());
        }
    }
}
} // namespace

// False means that no run was started: one is going on, the manager is away or no consumer is
// registered. True only tells that a run began; it may already be over on return.
bool StartInterfaceVerification(void *handle)
{
    Library *lib = LibraryOf(handle);
    if (!lib || lib->isRunning || lib->managerPid == 0 || !lib->consumer.notifyEvent)
        return false;
    lib->isRunning = true;
    lib->isFull = false;
    lib->runs++;
    lib->asked = lib->answered = lib->applied = 0;
    StoreBe16(lib->msg, 0);
    if (!Notify(*lib, IFM_LIB_EV_START) || !Notify(*lib, IFM_LIB_EV_SUBSCRIBE_START))
        return true;
    if (!AskForAll(*lib)) {
        // When the consumer ended the run itself, End has already told it, so it is not told
        // again.
        if (lib->isRunning)
            End(*lib, IFM_LIB_EV_ABORT);
        return true;
    }
    if (!Notify(*lib, IFM_LIB_EV_SUBSCRIBE_END))
        return true;
    if (lib->asked == 0)
        End(*lib, IFM_LIB_EV_END);
    else
        WaitForAnswer(*lib);
    return true;
}

void *IFM_LIB_Init(const IFM_LIB_PARAM_S *param)
{
    if (!param || !param->startTimer || !param->stopTimer)
        return nullptr;
    void *block = ZIB_SimpleAlloc_F(param->memory, sizeof(Library), __FILE__, __LINE__);
    if (!block)
        return nullptr;
    std::memset(block, 0, sizeof(Library));
    LibraryOf(block)->param = *param;
    return block;
}

void IFM_LIB_UnInit(void **handle)
{
    if (!handle || !*handle)
        return;
    // The wake-up refers to the block, so it must not fire once the memory is freed.
    if (Loop *loop = Loop::Active())
        loop->Cancel(LibraryOf(*handle)->silence);
    ZIB_Free_F(*handle, __FILE__, __LINE__);
    *handle = nullptr;
}

// All four functions are required, as the rest of the library calls them without checking. A
// second registration is refused.
uint32_t IFM_LIB_RegisterConsumer(void *handle, const IFM_LIB_CONSUMER_S *consumer)
{
    Library *lib = LibraryOf(handle);
    if (!lib || !consumer || lib->consumer.notifyEvent || !consumer->notifyEvent || !consumer->resetIterator ||
        !consumer->buildSubscribe || !consumer->applyInfo)
        return WrongUse();
    lib->consumer = *consumer;
    return 0;
}

RSVP_LOCAL_DATA_S *IFM_LIB_GetAppLocal(void *handle)
{
    return handle ? LibraryOf(handle)->param.local : nullptr;
}

// IFM_LIB_NOT_MINE leaves the message to the caller; only batch updates with the mark in the
// identity are taken. The transaction is compared with the run number: an answer to run 4 that
// arrives during run 5 is consumed without effect.
uint32_t IFM_LIB_MsgProc(void *handle, const void *msg)
{
    Library *lib = LibraryOf(handle);
    if (!lib || !msg)
        return IFM_LIB_NOT_MINE;
    const std::span<const uint8_t> bytes(static_cast<const uint8_t *>(msg), LoadBe16(msg));
    if (bytes.size() < kHead || bytes[3] != IFM_MSG_BATCH_UPDATE || LoadBe32(&bytes[8]) != kVerifyMark)
        return IFM_LIB_NOT_MINE;
    if (!lib->isRunning || LoadBe32(&bytes[4]) != lib->runs)
        return 0; // the answer to a run that has ended
    Apply(*lib, bytes);
    if (!lib->isRunning)
        return 0;
    // Only a last part counts. With 2 keys asked, parts marked 50, 100 and 100 give 2 answered and
    // end the run at the third message.
    lib->answered += bytes[23] == 100;
    if (lib->answered == lib->asked)
        End(*lib, IFM_LIB_EV_END);
    else
        WaitForAnswer(*lib);
    return 0;
}

// Works only during a run. On IFM_NO_ROOM the key has not been added. With 3 types the head takes
// 36 of the 4000 bytes, so 330 keys of 12 bytes fit and the next is turned away.
uint32_t IFM_LIB_AppendSubscribe(void *handle, const void *key, const void *types, uint32_t count)
{
    Library *lib = LibraryOf(handle);
    if (!lib || !lib->isRunning || !key || !types)
        return WrongUse();
    const bool isEmpty = BytesOf(*lib) == 0;
    // A message has one list of types for all its keys, so a key with another list is treated like
    // one without room and goes into a later message.
    const bool isOther =
        !isEmpty && (LoadBe16(&lib->msg[20]) != count || std::memcmp(&lib->msg[kHead], types, 4 * size_t{count}) != 0);
    uint32_t ret = isOther ? IFM_NO_ROOM : 0;
    if (isEmpty) {
        uint8_t head[16] = {}; // the number of the run, so that a late answer is known
        StoreBe32(&head[0], lib->runs);
        StoreBe32(&head[4], kVerifyMark);
        ret = IFM_BuildSubscribeMsgHead(head, types, count, lib->msg, sizeof(lib->msg));
    }
    if (ret == 0)
        ret = IFM_BuildSubscribeMsgBody(key, lib->msg, sizeof(lib->msg));
    if (ret == IFM_NO_ROOM)
        lib->isFull = true;
    return ret;
}

// A result of 0 aborts the run and any other lets it go on, but the abort event ends it whatever
// the result. Outside a run the call does nothing.
void IFM_LIB_NotifyEventResult(void *handle, uint32_t event, uint32_t result, void *)
{
    Library *lib = LibraryOf(handle);
    if (lib && lib->isRunning && (event == IFM_LIB_EV_ABORT || result == 0))
        End(*lib, IFM_LIB_EV_ABORT);
}

void IFM_LIB_NotifyIfmCompState(void *handle, const HAF_PARTNER_S *partner)
{
    Library *lib = LibraryOf(handle);
    if (!lib || !partner)
        return;
    // Cleared before the abort is told, so a consumer that tries to start a run from that callback
    // is refused.
    lib->managerPid = partner->status == 0 ? partner->id : 0;
    if (lib->managerPid == 0 && lib->isRunning)
        End(*lib, IFM_LIB_EV_ABORT);
    SetTimer(*lib);
}

// Only the first byte is read. Switching off stops the periodic timer but lets a run that is under
// way go on.
void IFM_LIB_UpdateVerifyCfg(void *handle, const uint8_t cfg[16])
{
    Library *lib = LibraryOf(handle);
    if (!lib || !cfg)
        return;
    lib->isSwitchedOn = cfg[0] != 0;
    SetTimer(*lib);
}

// Gives the text in pieces over several calls: a nonzero 'first' starts again, 0 as answer means
// more is to come and 2 that this was the end. 150 characters with a size of 100 come as 99 and
// 51, each closed with a zero.
uint32_t IFM_LIB_GetDiagnoseInfo(void *handle, char *out, uint32_t size, uint32_t first)
{
    Library *lib = LibraryOf(handle);
    if (!lib || !out || size == 0)
        return WrongUse();
    char text[256];
    const int length = std::snprintf(text, sizeof(text),
                                     "verification %s, manager %s\r\n"
                                     "runs %u, aborted %u; last run: asked %u, answered %u, items %u\r\n",
                                     lib->isRunning ? "runs" : "idle", lib->managerPid != 0 ? "available" : "away",
                                     lib->runs, lib->aborts, lib->asked, lib->answered, lib->applied);
    if (first != 0)
        lib->textAt = 0;
    const uint32_t left = static_cast<uint32_t>(length) - std::min(lib->textAt, static_cast<uint32_t>(length));
    const uint32_t part = std::min(left, size - 1);
    std::memcpy(out, text + lib->textAt, part);
    out[part] = '\0';
    lib->textAt += part;
    return part == left ? 2 : 0;
}
