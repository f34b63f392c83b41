// The interface manager: message builders, subscriptions, and the verification library.
#include "platform/ifm.h"

#include <cstring>

#include <gtest/gtest.h>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/world.h"
#include "platform/supervisor.h"

using namespace std::chrono_literals;

namespace
{
Bytes Be(std::initializer_list<uint16_t> halves)
{
    Bytes bytes;
    for (const uint16_t half : halves)
        AppendBe16(bytes, half);
    return bytes;
}
Bytes IndexKey(uint16_t ifIndex)
{
    return Be({5001, 4, 0, ifIndex});
}
Bytes AddressKey(uint32_t ip)
{
    return Be({5008, 12, 0, 0, 0, 0, static_cast<uint16_t>(ip >> 16), static_cast<uint16_t>(ip)});
}
const Bytes kHead16 = Be({0, 7, 0, 1, 0, 2, 0, 3}); // transaction 7
const Bytes kTypes = Be({16, 0, 6, 0, 10, 0, 5, 0, 2001, 0});

Bytes Subscribe(const Bytes &key, const Bytes &types = kTypes)
{
    Bytes msg(200);
    const auto count = static_cast<uint32_t>(types.size() / 4);
    EXPECT_EQ(IFM_BuildSubscribeMsgHead(kHead16.data(), types.data(), count, msg.data(), 200), 0u);
    EXPECT_EQ(IFM_BuildSubscribeMsgBody(key.data(), msg.data(), 200), 0u);
    msg.resize(LoadBe16(msg.data()));
    return msg;
}

struct Client {
    World world{};
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    Link &link = world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30");
    std::vector<Bytes> received{};
    Component &component = a.Add({.onMessage = [this](const uint8_t *msg) {
        EXPECT_EQ(DMS_ZIB_MSG_GET_SUB_INTF(msg), 9);
        received.emplace_back(msg, msg + DMS_MsgLenGet(msg));
    }});

    // What comes back for one message.
    std::vector<Bytes> Ask(const Bytes &msg)
    {
        component.Send(a.interfaces.Pid(), 0x0309, msg);
        return Take();
    }
    std::vector<Bytes> Take()
    {
        world.RunReady();
        return std::exchange(received, {});
    }
};
} // namespace

TEST(InterfaceManager, BuildersRespectTheRoom)
{
    Bytes buf(61, 0xEE);
    EXPECT_EQ(IFM_BuildRegisterMsg(kHead16.data(), 6, buf.data(), 23), IFM_NO_ROOM);
    EXPECT_EQ(buf, Bytes(61, 0xEE));
    EXPECT_EQ(IFM_BuildUnsubscribeMsgHead(kHead16.data(), kTypes.data(), 5, buf.data(), 43), IFM_NO_ROOM);
    EXPECT_EQ(buf, Bytes(61, 0xEE));
    EXPECT_EQ(IFM_BuildUnsubscribeMsgHead(kHead16.data(), kTypes.data(), 5, buf.data(), 59), 0u);
    EXPECT_EQ(IFM_BuildUnsubscribeMsgBody(IndexKey(3).data(), buf.data(), 59), 0u);
    const Bytes before = buf;
    EXPECT_EQ(IFM_BuildUnsubscribeMsgBody(IndexKey(4).data(), buf.data(), 59), IFM_NO_ROOM);
    EXPECT_EQ(buf, before);
    EXPECT_EQ(IFM_BuildUnsubscribeMsgBody(IndexKey(4).data(), buf.data(), 60), 0u);

    Bytes expected = Be({60, 7});
    for (const Bytes &part : {kHead16, Be({5, 2}), kTypes, IndexKey(3), IndexKey(4), Bytes{0xEE}})
        expected.insert(expected.end(), part.begin(), part.end());
    EXPECT_EQ(buf, expected);

    const void *keys = nullptr;
    uint16_t count = 0;
    EXPECT_EQ(IFM_ParseUnsubscribeMsg(buf.data(), &keys, &count), 0u);
    EXPECT_EQ(keys, &buf[44]);
    EXPECT_EQ(count, 2);
    buf[1] = 59; // the last key passes the end
    EXPECT_EQ(IFM_ParseUnsubscribeMsg(buf.data(), &keys, &count), 1u);
    buf[1] = 60;
    buf[53] = 0; // another type of key
    EXPECT_EQ(IFM_ParseUnsubscribeMsg(buf.data(), &keys, &count), 1u);
}

TEST(InterfaceManager, EveryKeyGetsItsBatchAndEveryChangeIsToldOnce)
{
    Client client;
    const auto batch = client.Ask(Subscribe(IndexKey(2)));
    Bytes expected = Be({0, 0x8008});
    const Bytes rest[] = {kHead16,
                          Be({1, 5 << 8 | 100}),
                          IndexKey(2),
                          Be({0, 2}),
                          Be({16, 4, 0, 0}),
                          Be({6, 4, 0, 1}),
                          Be({10, 12, 0x0A00, 1, 30 << 8, 1, 0, 0}),
                          Be({5, 4, 0, 1500}),
                          Be({2001, 4, 0, 1})};
    for (const Bytes &part : rest)
        expected.insert(expected.end(), part.begin(), part.end());
    expected[1] = static_cast<uint8_t>(expected.size());
    EXPECT_EQ(batch, (std::vector<Bytes>{expected}));
    EXPECT_EQ(client.Ask(Subscribe(IndexKey(2))).size(), 1u); // again, and still each change once

    client.link.Down();
    Bytes update = Be({56, 10, 0, 0, 0, 0, 0, 0, 0, 0});
    for (const Bytes &part : {IndexKey(2), Be({0, 2, 6, 4, 0, 0}), IndexKey(2), Be({0, 2, 2001, 4, 0, 0})})
        update.insert(update.end(), part.begin(), part.end());
    update[1] = static_cast<uint8_t>(update.size());
    EXPECT_EQ(client.Take(), (std::vector<Bytes>{update}));

    Bytes unsubscribe = Subscribe(IndexKey(2));
    unsubscribe[3] = IFM_MSG_UNSUBSCRIBE;
    const Bytes request = unsubscribe;
    unsubscribe[2] = 0x80;
    EXPECT_EQ(client.Ask(request), (std::vector<Bytes>{unsubscribe}));
    client.link.Up();
    EXPECT_TRUE(client.Take().empty());
}

TEST(InterfaceManager, KeysWithoutMatchGetARecordToo)
{
    Client client;
    const Bytes addresses = Be({10, 0});
    const auto ifIndexIn = [](const Bytes &msg, size_t at) { return LoadBe32(&msg[at]); };

    const auto missing = client.Ask(Subscribe(AddressKey(0x05050505), addresses));
    ASSERT_EQ(missing.size(), 1u);
    EXPECT_EQ(Bytes(missing[0].begin() + 40, missing[0].end()), Be({0xFFFF, 0xFFFF, 10, 0}));

    // The address comes, and goes.
    Interface &loopback = *client.a.node.Find(1);
    loopback.addresses.push_back({0x05050505, 32});
    client.world.network.Changed();
    loopback.addresses.pop_back();
    client.world.network.Changed();
    const auto changes = client.Take();
    ASSERT_EQ(changes.size(), 2u);
    EXPECT_EQ(ifIndexIn(changes[0], 36), 1u);
    EXPECT_EQ(ifIndexIn(changes[1], 36), IFM_NO_INTERFACE);

    const auto unknown = client.Ask(Subscribe(IndexKey(99)));
    ASSERT_EQ(unknown.size(), 1u);
    EXPECT_EQ(Bytes(unknown[0].begin() + 32, unknown[0].end()),
              Be({0, 99, 16, 4, 0, 0, 6, 4, 0, 0, 10, 0, 5, 4, 0, 1500, 2001, 4, 0, 0}));
}

TEST(InterfaceManager, NothingGetsLostOrCutShort)
{
    Client client;
    (void)client.Ask(Subscribe(IndexKey(2), Be({2001, 0})));
    client.component.SetMessageLimit(0); // congested: an update that it misses would never be repeated
    client.link.Down();
    EXPECT_EQ(client.Take().size(), 1u);

    constexpr uint16_t kKeys = 2000; // answered with 44 bytes or more each
    Bytes query(24 + 20 + 8 * kKeys);
    const auto size = static_cast<uint32_t>(query.size());
    EXPECT_EQ(IFM_BuildQueryMsgHead(kHead16.data(), kTypes.data(), 5, query.data(), size), 0u);
    for (uint16_t i = 1; i <= kKeys; i++)
        EXPECT_EQ(IFM_BuildQueryMsgBody(IndexKey(i).data(), query.data(), size), 0u);
    const auto answers = client.Ask(query);
    EXPECT_GT(answers.size(), 1u);
    uint32_t records = 0;
    for (const Bytes &answer : answers) {
        EXPECT_EQ(LoadBe16(&answer[0]), answer.size());
        EXPECT_EQ(answer[22], 5);
        records += LoadBe16(&answer[20]);
    }
    EXPECT_EQ(records, kKeys);
}

TEST(InterfaceManager, QueriesAndTeLinks)
{
    Client client;
    Bytes query = Subscribe(IndexKey(2), Be({5, 0}));
    query[3] = IFM_MSG_QUERY;
    const auto answer = client.Ask(query);
    ASSERT_EQ(answer.size(), 1u);
    EXPECT_EQ(LoadBe32(&answer[0][0]), 0x0028800Bu); // 40 bytes, an answer to the query
    EXPECT_EQ(Bytes(answer[0].begin() + 20, answer[0].end()), Be({1, 1 << 8, 5001, 4, 0, 2, 5, 4, 0, 1500}));
    client.link.Down();
    EXPECT_TRUE(client.Take().empty()); // a query is no subscription

    const Bytes teLinks = Be({5004, 8, 0, 0, 0, 58});
    const auto none = client.Ask(Subscribe(teLinks, Be({1114, 0, 1110, 0})));
    ASSERT_EQ(none.size(), 1u);
    EXPECT_EQ(Bytes(none[0].begin() + 36, none[0].end()), Be({0xFFFF, 0xFFFF, 1114, 0, 1110, 0}));
    client.link.Up();
    Interface &interface = *client.a.node.Find(2);
    interface.teLink = {.linkId = 7, .neighbour = 0x02020202, .state = 1};
    client.world.network.Changed();
    interface.teLink.reset();
    client.world.network.Changed();
    const auto changes = client.Take();
    ASSERT_EQ(changes.size(), 2u);
    const auto expected = [&](const Bytes &id, const Bytes &state) {
        Bytes units;
        for (const Bytes &part : {teLinks, Be({0, 2}), id, teLinks, Be({0, 2}), state})
            units.insert(units.end(), part.begin(), part.end());
        return units;
    };
    EXPECT_EQ(Bytes(changes[0].begin() + 20, changes[0].end()),
              expected(Be({1114, 8, 0, 7, 0x0202, 0x0202}), Be({1110, 4, 0, 1})));
    EXPECT_EQ(Bytes(changes[1].begin() + 20, changes[1].end()), expected(Be({1114, 0}), Be({1110, 0})));
}

namespace
{
// A component that holds the subscriptions to interfaces 1 and 2 and to its own address.
struct Consumer {
    void *lib = nullptr;
    std::string log;
    uint32_t refusedEvent = 99;
    uint32_t timers = 0;
};
Consumer *ConsumerOf(void *lib)
{
    void *local = IFM_LIB_GetAppLocal(lib);
    return *static_cast<Consumer **>(local);
}
const IFM_LIB_CONSUMER_S kConsumer = {
    .resetIterator =
        [](void *, IFM_LIB_ITER_S *it) {
            *it = {0, 0};
        },
    .buildSubscribe = [](void *lib, IFM_LIB_ITER_S *it) -> uint32_t {
        const Bytes types = it->subType == 0 ? Be({10, 0}) : kTypes;
        const Bytes key = it->subType == 0 ? AddressKey(0x01010101) : IndexKey(static_cast<uint16_t>(it->subType));
        const uint32_t ret = IFM_LIB_AppendSubscribe(lib, key.data(), types.data(), it->subType == 0 ? 1 : 5);
        it->subType += ret == 0;
        return it->subType == 3 ? IFM_LIB_BUILD_DONE : IFM_LIB_BUILD_MORE;
    },
    .notifyEvent =
        [](void *lib, uint32_t event, void *param) {
            Consumer *consumer = ConsumerOf(lib);
            consumer->log += "event" + std::to_string(event) + " ";
            IFM_LIB_NotifyEventResult(lib, event, event != consumer->refusedEvent, param);
        },
    .applyInfo =
        [](void *lib, uint32_t ifIndex, const void *, const void *item) {
            ConsumerOf(lib)->log += std::to_string(ifIndex) + ":" + std::to_string(LoadBe16(item)) + " ";
        },
};
} // namespace

TEST(InterfaceVerification, AsksForAllAndAppliesEveryAnswer)
{
    World world;
    SimRouter &a = world.Router("A", "1.1.1.1");
    Consumer consumer;
    Component &component =
        a.Add({.onMessage = [&](const uint8_t *msg) { EXPECT_EQ(IFM_LIB_MsgProc(consumer.lib, msg), 0u); }});
    void *local = component.CreateLocal(sizeof(Consumer *));
    *static_cast<Consumer **>(local) = &consumer;
    const IFM_LIB_PARAM_S param = {
        .pid = component.Pid(),
        .memory = QOD_HandleInitializeByCid(component.Cid()),
        .local = component.Local(),
        .startTimer = [](void *lib, IFM_LIB_EXPIRED, uint32_t, void *) { return ++ConsumerOf(lib)->timers; },
        .stopTimer = [](void *lib, uint32_t) { return --ConsumerOf(lib)->timers; },
    };
    consumer.lib = IFM_LIB_Init(&param);
    ASSERT_TRUE(consumer.lib);
    EXPECT_EQ(IFM_LIB_RegisterConsumer(consumer.lib, &kConsumer), 0u);
    EXPECT_EQ(IFM_LIB_RegisterConsumer(consumer.lib, &kConsumer), 1u);
    const Component::Scope scope(component);
    const auto verify = [&] {
        consumer.log.clear();
        return StartInterfaceVerification(consumer.lib);
    };
    EXPECT_FALSE(verify()); // the manager is not known yet

    const uint8_t on[16] = {1};
    IFM_LIB_UpdateVerifyCfg(consumer.lib, on);
    EXPECT_EQ(consumer.timers, 0u);
    HAF_PARTNER_S manager = {.id = a.interfaces.Pid()};
    IFM_LIB_NotifyIfmCompState(consumer.lib, &manager);
    EXPECT_EQ(consumer.timers, 1u);

    EXPECT_TRUE(verify());
    EXPECT_FALSE(StartInterfaceVerification(consumer.lib));
    world.RunReady();
    EXPECT_EQ(consumer.log, "event0 event1 event2 1:10 1:16 1:6 1:10 1:5 1:2001 2:16 2:6 2:10 2:5 2:2001 event3 ");

    consumer.refusedEvent = 1;
    EXPECT_TRUE(verify());
    EXPECT_EQ(consumer.log, "event0 event1 event4 ");
    consumer.refusedEvent = 99;

    EXPECT_TRUE(verify()); // no answer comes
    world.loop.Tap([](const uint8_t *) { return false; });
    world.RunFor(59s);
    EXPECT_EQ(consumer.log, "event0 event1 event2 ");
    world.RunFor(2s);
    EXPECT_EQ(consumer.log, "event0 event1 event2 event4 ");

    EXPECT_TRUE(verify());
    manager.status = 1;
    IFM_LIB_NotifyIfmCompState(consumer.lib, &manager);
    EXPECT_EQ(consumer.log, "event0 event1 event2 event4 ");
    EXPECT_EQ(consumer.timers, 0u);

    char text[20];
    std::string whole;
    uint32_t ret = IFM_LIB_GetDiagnoseInfo(consumer.lib, text, sizeof(text), 1);
    for (whole = text; ret == 0; whole += text)
        ret = IFM_LIB_GetDiagnoseInfo(consumer.lib, text, sizeof(text), 0);
    EXPECT_EQ(ret, 2u);
    EXPECT_NE(whole.find("runs 4, aborted 3"), std::string::npos) << whole;
    IFM_LIB_UnInit(&consumer.lib);
    EXPECT_EQ(consumer.lib, nullptr);
    EXPECT_TRUE(component.MemoryBlocks().empty());
}
