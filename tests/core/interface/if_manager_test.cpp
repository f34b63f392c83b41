// What an instance learns from the interface manager: subscriptions, addresses, loopbacks, TE links, verification.
#include <gtest/gtest.h>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "lab/configure.h"
#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/ifm.h"

using namespace std::chrono_literals;

namespace
{
class Interfaces : public testing::Test
{
  protected:
    Interfaces()
    {
        StoreCapacity(b, Capacity::kLoopbacks, 1);
        lab.world.loop.Tap([this](const uint8_t *msg) { return See(msg); });
        lab.Start();
        lab.RunFor(1s);
    }
    ~Interfaces() override { lab.world.loop.Tap(nullptr); }

    bool See(const uint8_t *msg)
    {
        const Component &manager = b.sim.interfaces.GetComponent();
        if (DMS_MsgSendCidGet(msg) == manager.Cid())
            return !isLost || !isLost(msg);
        if (DMS_MsgRecvCidGet(msg) == manager.Cid() || DMS_MsgRecvCidGet(msg) == manager.Pid())
            toManager.emplace_back(msg, msg + DMS_MsgLenGet(msg));
        return true;
    }
    std::string Requests() // "type/length" of each message to the manager since the last call
    {
        std::string text;
        for (const Bytes &msg : std::exchange(toManager, {}))
            text += std::to_string(msg[3]) + "/" + std::to_string(msg.size()) + " ";
        return text;
    }
    static std::string Request(uint32_t type, size_t length)
    {
        return std::to_string(type) + "/" + std::to_string(length) + " ";
    }
    Interface &Add(const char *address) { return lab.world.network.AddInterface(b.sim.node, ParseIfAddress(address)); }
    void Changed()
    {
        lab.world.network.Changed();
        lab.RunFor(5s);
    }
    void Verify()
    {
        {
            Component::Scope scope(b.Master());
            EXPECT_TRUE(StartInterfaceVerification(Local()->interface.ifmLib));
        }
        lab.RunFor(10s);
    }
    RSVP_LOCAL_DATA_S *Local() { return b.Master().Local(); }
    RSVP_IFENTRY_S *Entry(uint32_t ifIndex) { return RSVP_FindIfEntry(ifIndex, Local()); }
    std::optional<uint32_t> OwnerOf(const char *address)
    {
        const RSVP_ADDR_S *addr = RSVP_TreeFind(Local()->interface.addrTree, ParseAddress(address));
        return addr ? std::optional(addr->ifIndex) : std::nullopt;
    }

    Lab lab{"A-B-C", {.isAtWork = false}};
    LabRouter &b = lab["B"];
    std::vector<Bytes> toManager;
    std::function<bool(const uint8_t *)> isLost; // of the manager's messages
};
} // namespace

TEST_F(Interfaces, AreSubscribedToTogetherAndUntilBothRsvpAndTeAreOff)
{
    EXPECT_EQ(Entry(2)->MainIpAddr, ParseAddress("10.0.1.2"));
    EXPECT_EQ(Entry(2)->subscrState, RSVP_IF_SUB_FULL);
    EXPECT_EQ(Local()->path.isLsrIdLocal, 1u);
    EXPECT_NE(Requests().find(Request(IFM_MSG_SUBSCRIBE, 52 + 8)), std::string::npos) << "both links in one message";
    lab.RunFor(300s);
    EXPECT_EQ(Requests(), "") << "each request has been answered";

    const RSVP_SOCKET_CB_S &socket = RSVP_TreeFind(Local()->interface.addrTree, ParseAddress("10.0.1.2"))->socket;
    EXPECT_EQ(socket.sockState, RSVP_MSOCK_READY);
    Unconfigure(b, InterfaceConfig{.ifIndex = 2});
    lab.RunFor(5s);
    EXPECT_EQ(Requests(), "");
    EXPECT_EQ(socket.sockState, RSVP_MSOCK_CLOSED);
    EXPECT_EQ(Entry(2)->ownerPid, RSVP_NO_PID);
    Unconfigure(b, TeLinkConfig{.ifIndex = 2});
    lab.RunFor(5s);
    EXPECT_EQ(Requests(), Request(IFM_MSG_UNSUBSCRIBE, 52));
    EXPECT_FALSE(Entry(2));
    EXPECT_EQ(OwnerOf("10.0.1.2"), std::nullopt);
}

TEST_F(Interfaces, LeaveNoAlarmBehindWhenHelloOrRsvpIsSwitchedOff)
{
    constexpr uint32_t kHelloLost = 0x0906206B, kAuthFail = 0x0906206C;
    const uint32_t peer = ParseAddress("10.0.1.1"), own = ParseAddress("10.0.1.2");
    for (const bool isRsvpOff : {false, true}) {
        Configure(b, InterfaceConfig{.ifIndex = 2, .hello = true});
        lab.RunFor(1s);
        {
            const Component::Scope scope(b.Master());
            RSVP_ProcHelloLostAlarm(peer, own, RSVP_ALARM_RAISE, RSVP_ALARM_CLEAR_NONE, Local());
            RSVP_ProcAuthFailAlarm(peer, own, RSVP_ALARM_RAISE, RSVP_ALARM_CLEAR_NONE, Local());
        }
        EXPECT_EQ(lab.world.log.Alarms("B", kHelloLost).size(), 1u);
        if (isRsvpOff)
            Unconfigure(b, InterfaceConfig{.ifIndex = 2});
        else
            Configure(b, InterfaceConfig{.ifIndex = 2});
        lab.RunFor(1s);
        EXPECT_TRUE(lab.world.log.Alarms("B", kHelloLost).empty());
        EXPECT_EQ(lab.world.log.Alarms("B", kAuthFail).empty(), isRsvpOff);
    }
    EXPECT_EQ(Entry(2)->helloEnable, 0u);
}

TEST_F(Interfaces, EnabledAgainBeforeTheEndOfTheSubscriptionIsConfirmedSubscribeAnew)
{
    isLost = [](const uint8_t *) { return true; };
    Unconfigure(b, InterfaceConfig{.ifIndex = 3});
    Unconfigure(b, TeLinkConfig{.ifIndex = 3});
    lab.RunFor(2s);
    ASSERT_EQ(Entry(3)->subscrState, RSVP_IF_SUB_UNSUBSCRIBING);
    ConfigureLinks(b, InterfaceConfig{});
    ConfigureLinks(b, TeLinkConfig{});
    lab.RunFor(1s);
    isLost = nullptr;
    lab.RunFor(120s);
    EXPECT_EQ(Entry(3)->subscrState, RSVP_IF_SUB_FULL);
    const Lsp lsp = lab["A"].tem.Create({.to = "C"});
    lab.RunFor(1s);
    EXPECT_TRUE(lab.Forwards(lsp));
}

TEST_F(Interfaces, AnUpdateIsAppliedAsFarAsItCanBeAndAcknowledged)
{
    const auto item = [](uint32_t ifIndex, uint32_t type, uint32_t value) {
        return BeWords({5001 << 16 | 4, ifIndex, ifIndex, type << 16 | 4, value});
    };
    const auto mtu = [&](uint32_t ifIndex) { return item(ifIndex, IFM_INFO_MTU, 1280); };
    const Bytes addresses = BeWords({5001 << 16 | 4, 3, 3, IFM_INFO_ADDRESSES << 16 | 24,        //
                                     ParseAddress("10.0.2.1"), 30 << 24 | RSVP_IFM_ADDR_MAIN, 0, //
                                     ParseAddress("10.9.0.1"), 24 << 24 | RSVP_IFM_ADDR_REFUSED, 0});
    Bytes update(20);
    update[3] = IFM_MSG_UPDATE;
    // One unknown, one with a state that there is not, one good, one cut short.
    for (const Bytes &record : {mtu(77), item(2, IFM_INFO_IPV4_STATE, 7), addresses, mtu(2), mtu(3)})
        update.insert(update.end(), record.begin(), record.end());
    update.pop_back();
    StoreBe16(&update[0], static_cast<uint16_t>(update.size()));
    (void)Requests();
    b.sim.interfaces.GetComponent().Tell(b.first.Pid(), 0x0309, update);
    lab.RunFor(1s);
    EXPECT_EQ(Entry(2)->IfMtu, 1280u);
    EXPECT_EQ(Entry(2)->IfState, 1u);
    EXPECT_EQ(OwnerOf("10.0.2.1"), 3u);
    EXPECT_EQ(OwnerOf("10.9.0.1"), std::nullopt);
    EXPECT_EQ(Entry(3)->IfMtu, 1500u);
    update[2] = IFM_FLAG_ANSWER;
    EXPECT_EQ(toManager, std::vector<Bytes>{update});
}

TEST_F(Interfaces, AreVerifiedOnlyWhilePeriodicVerificationAndTheirOwnSwitchAreOn)
{
    const auto isVerified = [&] {
        lab.RunFor(1s);
        Requests();
        lab.RunFor(31min);
        return Requests() != "";
    };
    EXPECT_FALSE(isVerified());
    Configure(b, VerifyPeriodConfig{});
    EXPECT_TRUE(isVerified());
    Configure(b, VerifySwitchConfig{VerifySwitchConfig::kInterfaceManager, false});
    EXPECT_FALSE(isVerified());
}

TEST_F(Interfaces, VerificationMendsWhatWasLostAndAgesWhatIsMissedTwice)
{
    const uint32_t loopback = Add("10.7.7.7/32").index;
    Configure(b, LoopbackConfig{loopback});
    Changed();
    isLost = [](const uint8_t *) { return true; };
    b.sim.node.Find(2)->mtu = 1400;
    b.sim.node.Find(3)->addresses.push_back(ParseIfAddress("10.9.0.1/24"));
    Changed();
    isLost = nullptr;
    Verify();
    EXPECT_EQ(Entry(2)->IfMtu, 1400u);
    EXPECT_EQ(OwnerOf("10.9.0.1"), 3u);

    // The answers about interface 3 and the loopback come, but without their items.
    const auto verifyWithout3 = [&] {
        isLost = [loopback](const uint8_t *msg) {
            if (DMS_MsgLenGet(msg) >= 32 && LoadBe16(msg + 24) == IFM_KEY_IF_INDEX &&
                (LoadBe32(msg + 28) == 3 || LoadBe32(msg + 28) == loopback))
                StoreBe16(const_cast<uint8_t *>(msg) + 20, 0);
            return false;
        };
        Verify();
        isLost = nullptr;
    };
    verifyWithout3();
    Verify();
    verifyWithout3();
    EXPECT_EQ(OwnerOf("10.0.2.1"), 3u) << "never missed twice in a row";
    EXPECT_EQ(OwnerOf("10.7.7.7"), loopback);
    verifyWithout3();
    EXPECT_EQ(OwnerOf("10.0.2.1"), std::nullopt);
    EXPECT_EQ(OwnerOf("10.7.7.7"), std::nullopt);
    EXPECT_EQ(OwnerOf("10.0.1.2"), 2u);
    Verify();
    const Lsp lsp = lab["A"].tem.Create({.to = "C"});
    lab.RunFor(1s);
    EXPECT_TRUE(lab.Forwards(lsp));
}

TEST_F(Interfaces, ALoopbackMayEndARouteButNotLieOnIt)
{
    const uint32_t ifIndex = Add("10.7.7.7/32").index;
    Configure(b, LoopbackConfig{ifIndex});
    Changed();
    ASSERT_EQ(OwnerOf("10.7.7.7"), ifIndex);
    std::vector<RouteHop> route = {{ParseAddress("10.0.1.2"), false}, {ParseAddress("10.7.7.7"), false}};
    const Lsp ending = lab["A"].tem.Create({.to = "10.7.7.7", .route = route});
    route.push_back({ParseAddress("10.0.2.2"), false});
    const Lsp passing = lab["A"].tem.Create({.to = "C", .tunnel = 2, .route = route});
    lab.RunFor(5s);
    EXPECT_TRUE(lab["A"].tem.IsUp(ending));
    EXPECT_EQ(lab["A"].tem.LastError(passing), "PathErr 24/5");

    Unconfigure(b, LoopbackConfig{ifIndex});
    lab.RunFor(5s);
    EXPECT_EQ(OwnerOf("10.7.7.7"), std::nullopt);
    EXPECT_FALSE(lab["A"].tem.IsUp(ending));
    EXPECT_TRUE(RSVP_TreeIsEmpty(Local()->interface.loopbackTree));
}

TEST_F(Interfaces, InAVpnHaveNoAddressHere)
{
    Interface &loopback = Add("10.7.7.7/32");
    Configure(b, LoopbackConfig{loopback.index});
    Changed();
    ASSERT_EQ(OwnerOf("10.7.7.7"), loopback.index);
    Interface &link = *b.sim.node.Find(3);
    loopback.vrf = link.vrf = 7;
    Changed();
    link.addresses.push_back(ParseIfAddress("10.9.0.1/24"));
    Changed();
    for (const char *address : {"10.7.7.7", "10.0.2.1", "10.9.0.1"})
        EXPECT_EQ(OwnerOf(address), std::nullopt) << address;
}

TEST_F(Interfaces, AnotherMainAddressTakesThePlaceOfTheOneThatStaysAsSecond)
{
    const auto socketState = [&](const char *address) {
        return RSVP_TreeFind(Local()->interface.addrTree, ParseAddress(address))->socket.sockState;
    };
    std::vector<IfAddress> &addresses = b.sim.node.Find(3)->addresses;
    addresses.push_back(ParseIfAddress("10.9.0.1/24"));
    Changed();
    EXPECT_EQ(Entry(3)->MainIpAddr, ParseAddress("10.0.2.1"));
    EXPECT_EQ(socketState("10.9.0.1"), RSVP_MSOCK_CLOSED);

    std::swap(addresses[0], addresses[1]);
    Changed();
    EXPECT_EQ(Entry(3)->MainIpAddr, ParseAddress("10.9.0.1"));
    EXPECT_EQ(socketState("10.9.0.1"), RSVP_MSOCK_READY);
    EXPECT_EQ(OwnerOf("10.0.2.1"), 3u) << "it is still an address of the router";
}

TEST_F(Interfaces, TheLsrIdOnAnInterfaceStaysWithTheRouter)
{
    b.sim.node.Find(3)->addresses.push_back(ParseIfAddress("2.2.2.2/32"));
    Changed();
    EXPECT_EQ(OwnerOf("2.2.2.2"), RSVP_DEFAULT_IF);
    const RSVP_LASTERR_LIST_S *errors = Local()->maintain.lastErrList[RSVP_LASTERR_LSRIDADDR_CONFILICT];
    ASSERT_TRUE(errors);
    EXPECT_STREQ(RSVP_ListFirst(errors->records)->text, "Type:conflict with LSRID");
    Configure(b, IdentityConfig{.lsrId = 0x02020209});
    lab.RunFor(15s);
    EXPECT_EQ(OwnerOf("2.2.2.2"), 3u);
}

TEST_F(Interfaces, TheLsrIdBorrowsTheAddressOfALoopback)
{
    const uint32_t ifIndex = Add("10.7.7.7/32").index;
    Configure(b, LoopbackConfig{ifIndex});
    Changed();
    (void)Requests();
    Configure(b, IdentityConfig{.lsrId = ParseAddress("10.7.7.7")});
    lab.RunFor(15s);
    const std::string requests = Requests();
    for (uint32_t type : {IFM_MSG_SUBSCRIBE, IFM_MSG_UNSUBSCRIBE})
        EXPECT_NE((" " + requests).find(" " + std::to_string(type) + "/"), std::string::npos) << requests;
    EXPECT_EQ(OwnerOf("10.7.7.7"), RSVP_DEFAULT_IF);
    EXPECT_EQ(OwnerOf("2.2.2.2"), std::nullopt);
    Configure(b, IdentityConfig{});
    lab.RunFor(15s);
    EXPECT_EQ(OwnerOf("10.7.7.7"), ifIndex);
    EXPECT_EQ(OwnerOf("2.2.2.2"), RSVP_DEFAULT_IF);
    const Lsp lsp = lab["A"].tem.Create({.to = "10.7.7.7"});
    lab.RunFor(1s);
    EXPECT_TRUE(lab["A"].tem.IsUp(lsp));
}

TEST_F(Interfaces, TeLinksComeChangeAndGoAndShareTheirPeer)
{
    constexpr uint32_t kPeer = 0x09090909;
    const auto ids = [&] {
        std::vector<uint32_t> all;
        for (const RSVP_ADDR_S &id : Local()->interface.teLinkTree)
            all.push_back(id.address);
        return all;
    };
    Interface &one = Add("10.8.0.1/32");
    Interface &other = Add("10.8.0.2/32");
    one.teLink = {.linkId = 11, .neighbour = 21, .state = 1, .peer = kPeer, .controlIf = 2};
    other.teLink = {.linkId = 12, .neighbour = 22, .state = 1, .peer = kPeer, .controlIf = 2};
    Changed();
    EXPECT_EQ(ids(), (std::vector<uint32_t>{11, 12}));
    ASSERT_TRUE(Entry(one.index));
    EXPECT_EQ(Entry(one.index)->rsvpEnable, 1u);
    EXPECT_EQ(Entry(one.index)->ccIfIndex, 2u);
    EXPECT_EQ(Entry(one.index)->LmpPeerAddr, kPeer);

    one.teLink->linkId = 13;
    Changed();
    EXPECT_EQ(ids(), (std::vector<uint32_t>{12, 13}));
    EXPECT_EQ(RSVP_TeLinkId(Entry(one.index)), 13u);

    one.teLink.reset();
    Changed();
    EXPECT_EQ(ids(), std::vector<uint32_t>{12});
    EXPECT_TRUE(RSVP_TreeFind(Local()->hello.nodeIdNbrTree, kPeer));
    other.teLink.reset();
    Changed();
    EXPECT_FALSE(RSVP_TreeFind(Local()->hello.nodeIdNbrTree, kPeer));
    EXPECT_TRUE(RSVP_TreeIsEmpty(Local()->model.telinkNbrTree));
}

TEST_F(Interfaces, ATeLinkKeepsItsIdWhenItIsToldOfNoAddress)
{
    Interface &link = Add("10.8.0.1/32");
    link.addresses.clear();
    link.teLink = {.linkId = 11, .neighbour = 21, .state = 1, .controlIf = 2};
    Changed();
    Configure(b, TeLinkConfig{.ifIndex = link.index});
    Changed();
    EXPECT_TRUE(RSVP_TreeFind(Local()->interface.teLinkTree, 11u));
    EXPECT_EQ(Entry(link.index)->MainIpAddr, 11u);
}

TEST_F(Interfaces, AnAddressThatMovesToALoopbackLeavesItsInterface)
{
    const uint32_t old = Add("10.7.7.7/32").index;
    Configure(b, InterfaceConfig{.ifIndex = old});
    Changed();
    ASSERT_EQ(Entry(old)->MainIpAddr, ParseAddress("10.7.7.7"));
    const uint32_t loopback = Add("10.7.7.7/32").index;
    Configure(b, LoopbackConfig{loopback});
    Changed();
    EXPECT_EQ(OwnerOf("10.7.7.7"), loopback);
    EXPECT_EQ(Entry(old)->MainIpAddr, 0u);
}
