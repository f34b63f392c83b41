// Options of sockets as the socket service gets them.
#include "basic/socket/rsvp_bas_socket_spec.h"

#include <cstring>

#include "basic/model/rsvp_bas_data_car.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_orlu.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

class SocketOptions : public SocketTest
{
  protected:
    using Words = std::vector<uint32_t>; // native, as the service reads them

    SocketOptions()
    {
        local->VrId = 9;
        local->config.sessionCar = {.cir = 100, .cbs = 200, .pir = 300, .pbs = 400, .packetLen = 500};
        local->config.microCar = {.cir = 11, .cbs = 22, .pir = 33, .pbs = 44, .packetLen = 55};
        Register();
        a.sockets.onOption = [this](uint32_t handle, std::span<const uint8_t> option) {
            ASSERT_EQ(option.size() % 4, 0u);
            Words words(option.size() / 4);
            std::memcpy(words.data(), option.data(), option.size());
            sent.push_back(words);
            handles.push_back(handle);
        };
    }
    static uint32_t Halves(uint16_t first, uint16_t second)
    {
        const uint16_t halves[2] = {first, second};
        uint32_t word = 0;
        std::memcpy(&word, halves, sizeof(word));
        return word;
    }
    static uint32_t Bytes(uint8_t b0, uint8_t b1, uint8_t b2, uint8_t b3)
    {
        const uint8_t bytes[4] = {b0, b1, b2, b3};
        uint32_t word = 0;
        std::memcpy(&word, bytes, sizeof(word));
        return word;
    }
    Words TakeOnly()
    {
        EXPECT_EQ(sent.size(), 1u);
        Words words = sent.empty() ? Words{} : sent[0];
        sent.clear();
        return words;
    }
    SOCK_FD_S Fd(const RSVP_SOCKET_CB_S *each) const { return {each->socketId, each->pipeId}; }
    size_t AfterRunning(Loop::Time duration) // options sent meanwhile
    {
        sent.clear();
        RunFor(duration);
        return sent.size();
    }

    static constexpr uint32_t kPeer = 0x0A000002;
    std::vector<Words> sent;
    std::vector<uint32_t> handles;
};

TEST_F(SocketOptions, HaveTheLayoutThatTheServiceReads)
{
    const SOCK_FD_S own = Fd(socket);
    const SOCK_FD_S all = Fd(global);
    const uint32_t before = local->socket.sockOptCount;

    RSVP_SetSockPathOpt(&own, kPeer, 2, 1, 0, local);
    EXPECT_EQ(TakeOnly(), (Words{0xFFFF, 0x990E, 56, 0, 1, 1, 0, 0, 0, 0, 0, kPeer, 0, 0, 0, 2, 2}));
    RSVP_SetSockPathOpt(&all, kPeer, 2, 0, 0, local);
    EXPECT_EQ(TakeOnly(), (Words{0xFFFF, 0x990E, 56, Halves(3, 0), 0, 1, 0, 0, 0, 0, 0, kPeer, 0, 0, 0, 2, 2}));

    for (auto [ms, periods] : {std::pair{30000u, 2u}, {29999u, 1u}, {0u, 1u}, {90000u, 4u}}) {
        RSVP_SetSockPathAgingTimeOpt(&own, ms, 0, local);
        EXPECT_EQ(TakeOnly(), (Words{0xFFFF, 0x991E, 4, periods}));
    }

    RSVP_SetSockPktTraceOpt(&all, 77, kIfIndex, 0, local);
    EXPECT_EQ(TakeOnly(), (Words{0xFFFF, 0x990D, 32, 2, 0, 0, 0, 0, kIfIndex, 0, 77}));
    RSVP_SetSockPktTraceOpt(&own, 0, RSVP_NO_IF, 0, local);
    EXPECT_EQ(TakeOnly(), (Words{0xFFFF, 0x990D, 32, 0, 0, 0, 0, 0, RSVP_NO_IF, 0, 0}));

    const RSVP_SOCK_SEND_ENTRY_S micro{.ifIndex = 5, .action = 0};
    RSVP_SetSockMicroCarOpt(&own, &micro, local);
    EXPECT_EQ(TakeOnly(), (Words{0xFFFF,
                                 0x9918,
                                 100,
                                 Halves(14, 96),
                                 0,
                                 9,
                                 0,
                                 0,
                                 0,
                                 0,
                                 Bytes(8, 0, 46, 2),
                                 0,
                                 5,
                                 0,
                                 0,
                                 Bytes(1, 1, 0, 0),
                                 Bytes(0, 0, 1, 0),
                                 Halves(0, 55),
                                 11,
                                 22,
                                 33,
                                 44,
                                 own.socketId,
                                 0,
                                 0,
                                 0,
                                 0,
                                 0}));
    EXPECT_EQ(local->socket.sockOptCount, before + 9);
}

TEST_F(SocketOptions, OfAnInetSessionCarryTheRateWhileTheSessionIsThere)
{
    const SOCK_FD_S own = Fd(socket);
    const Words head = {0xFFFF, 0x9921, 0};
    const Words session = {0xFFFF, 0x9918, 32, Halves(0, 28), 1, 9, 0, 0, kPeer, 0, Bytes(46, 0, 0, 0)};
    const Words rate = {0xFFFF,
                        0x9918,
                        100,
                        Halves(14, 96),
                        1,
                        9,
                        0,
                        0,
                        kPeer,
                        0,
                        Bytes(8, 0, 46, 0),
                        0,
                        0,
                        0,
                        0,
                        Bytes(1, 1, 0, 1),
                        0,
                        Halves(0, 500),
                        100,
                        200,
                        300,
                        400,
                        0,
                        0,
                        0,
                        0,
                        0,
                        0};
    auto join = [](Words words, const Words &more) {
        words.insert(words.end(), more.begin(), more.end());
        return words;
    };
    const uint32_t both = RSVP_SOCK_OPT_INET_SESS | RSVP_SOCK_OPT_SESSION_CAR;
    RSVP_SetSockInetSessionOpt(&own, 0, kPeer, 1, 0, both, local);
    EXPECT_EQ(TakeOnly(), join(head, session)) << "no session, no rate";

    const RSVP_INET_SESSION_KEY_S key{0, kPeer, own.socketId, own.pipeId, 0};
    RSVP_INET_SESSION_S *entry = RSVP_AddInetSessionNode(&key, local);
    RSVP_SetSockInetSessionOpt(&own, 0, kPeer, 1, 0, both, local);
    EXPECT_EQ(TakeOnly(), join(join(head, session), rate));
    EXPECT_EQ(entry->curCir, 100u);
    RSVP_SetSockInetSessionOpt(&own, 0, kPeer, 1, 0, RSVP_SOCK_OPT_SESSION_CAR, local);
    EXPECT_EQ(TakeOnly(), join(head, rate));
}

TEST_F(SocketOptions, OfACaptureNameOnlyTheFiltersThatAreSet)
{
    const SOCK_FD_S own = Fd(socket);
    const struct {
        const char *name;
        RSVP_SOCK_SEND_ENTRY_S entry;
        Words expected;
    } rows[] = {
        {"stop", {.detectDirection = 2, .detectSrcAddr = 1, .detectDestAddr = 2}, {0xFFFF, 0x9938, 4, 0}},
        {"all",
         {.detectDirection = 1, .detectStart = 1},
         {0xFFFF, 0x9939, 20, 1, Halves(1, 8), 0, Halves(0, 8), Halves(200, 0)}},
        {"from one to one",
         {.detectDirection = 2, .detectStart = 1, .detectSrcAddr = 11, .detectDestAddr = 22},
         {0xFFFF, 0x9938, 36, 1, Halves(1, 8), 0, Halves(0, 8), Halves(200, 0), Halves(5, 8), 11, Halves(4, 8), 22}},
        {"to one",
         {.detectDirection = 2, .detectStart = 1, .detectDestAddr = 22},
         {0xFFFF, 0x9938, 28, 1, Halves(1, 8), 0, Halves(0, 8), Halves(200, 0), Halves(4, 8), 22}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        RSVP_SetSockDetectOpt(&own, &row.entry, local);
        EXPECT_EQ(TakeOnly(), row.expected);
    }
}

TEST_F(SocketOptions, OfACaptureAreKnownByTheirNumber)
{
    RSVP_CAP_SOCK_ENTRY_S capSock{};
    capSock.stKey = {.ucDirection = 1, .uiSockId = socket->socketId, .uiPipeId = socket->pipeId};
    capSock.ucCapState = 1; // start requested
    EXPECT_EQ(RSVP_SendSockDetectOptMsgToSock(&capSock, local), 0u);
    capSock.ucCapState = 3; // stop requested
    EXPECT_EQ(RSVP_SendSockDetectOptMsgToSock(&capSock, local), 0u);
    EXPECT_NE(capSock.uiStartSn, 0u);
    EXPECT_GT(capSock.uiStopSn, capSock.uiStartSn);
}

TEST_F(SocketOptions, AddWithinTwoSecondsCancelsTheDelete)
{
    auto send = [this](uint32_t action) {
        EXPECT_EQ(RSVP_SendInetSessOptMsgToSock(socket, 0, kPeer, action, RSVP_SOCK_OPT_INET_SESS, local), 0u);
    };
    send(RSVP_INET_SESS_DELETE);
    EXPECT_EQ(AfterRunning(3s), 0u) << "there is nothing to delete";
    send(RSVP_INET_SESS_ADD);
    EXPECT_EQ(AfterRunning(1s), 1u);
    send(RSVP_INET_SESS_DELETE);
    EXPECT_EQ(AfterRunning(1900ms), 0u);
    send(RSVP_INET_SESS_ADD);
    EXPECT_EQ(AfterRunning(5s), 0u);

    send(RSVP_INET_SESS_DELETE);
    EXPECT_EQ(AfterRunning(2100ms), 1u);
    EXPECT_EQ(sent.at(0)[7], RSVP_INET_SESS_DELETE);
    EXPECT_EQ(RSVP_TreeFirst(local->reliable.inetSessionTree), nullptr) << "the service has answered";
    send(RSVP_INET_SESS_ADD);
    EXPECT_EQ(AfterRunning(1s), 1u);

    socket->pipeId = RSVP_NO_SOCKET;
    send(RSVP_INET_SESS_DELETE);
    EXPECT_EQ(AfterRunning(3s), 0u) << "no socket, no option";
}

TEST_F(SocketOptions, AddThatCouldNotBeQueuedIsSentTheNextTime)
{
    RSVP_INET_SESSION_S *session = nullptr;
    for (uint32_t n = 1; !session || session->isDeleted != 0; n++) {
        ASSERT_LT(n, 20u);
        rsvp.FailAllocation(n);
        uint32_t ret =
            RSVP_SendInetSessOptMsgToSock(socket, 0, kPeer, RSVP_INET_SESS_ADD, RSVP_SOCK_OPT_INET_SESS, local);
        rsvp.FailAllocation(0);
        session = RSVP_TreeFirst(local->reliable.inetSessionTree);
        EXPECT_EQ(ret == RSVP_OK, session && session->isDeleted == 0) << n;
    }
    EXPECT_EQ(AfterRunning(1s), 1u);
}

TEST_F(SocketOptions, DeleteThatCouldNotBeQueuedIsTriedAgain)
{
    for (uint32_t n = 1; n <= 8; n++) {
        SCOPED_TRACE(n);
        for (uint32_t action : {RSVP_INET_SESS_ADD, RSVP_INET_SESS_DELETE}) {
            RSVP_SendInetSessOptMsgToSock(socket, 0, kPeer, action, RSVP_SOCK_OPT_INET_SESS, local);
            RunFor(1s);
        }
        rsvp.FailAllocation(n);
        RunFor(1100ms); // until it is due
        rsvp.FailAllocation(0);
        RunFor(1min); // an answer that was missed comes again
        EXPECT_EQ(RSVP_TreeFirst(local->reliable.inetSessionTree), nullptr) << "the service has answered";
    }
}

// Neighbours ask for their rate once. The service forgets it with the socket.
TEST_F(SocketOptions, OfPeersAreSentAgainForTheNextSocket)
{
    constexpr uint32_t kLeaving = 0x0A000003;
    for (bool isServiceLost : {false, true}) {
        for (uint32_t peer : {kPeer, kLeaving})
            RSVP_SendInetSessOptMsgToSock(socket, 0, peer, RSVP_INET_SESS_ADD, RSVP_SOCK_OPT_INET_SESS, local);
        RunFor(1s);
        RSVP_SendInetSessOptMsgToSock(socket, 0, kLeaving, RSVP_INET_SESS_DELETE, RSVP_SOCK_OPT_INET_SESS, local);
        if (isServiceLost) {
            RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
            RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_UP, local);
        } else {
            RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSE, local);
        }
        RunFor(5s);
        ASSERT_EQ(socket->sockState, RSVP_MSOCK_READY);
        RSVP_INET_SESSION_S *session = RSVP_TreeFirst(local->reliable.inetSessionTree);
        ASSERT_TRUE(session) << isServiceLost;
        EXPECT_EQ(session->key.peerAddr, kPeer);
        EXPECT_EQ(session->key.socketId, socket->socketId);
        EXPECT_EQ(RSVP_TreeNext(local->reliable.inetSessionTree, session), nullptr);
    }
}

TEST_F(SocketOptions, OfANeighbourAreAddedWholeAndKeepTheirRateOverANewSocket)
{
    RSVP_NBR_S *nbr = nullptr;
    ASSERT_EQ(RSVP_DATA_CreateNbr(&kOwnAddr, &kPeer, kIfIndex, &nbr, local), RSVP_OK);
    local->config.sessionCar.pir = local->config.sessionCar.pbs = 100000;
    nbr->downPsbNum = 50000;
    for (int lsp = 0; lsp < 2; lsp++) // in one dispatch
        RSVP_SetNbrSockInetSessOpt(nbr, RSVP_INET_SESS_ADD, local);
    RunFor(1s);
    EXPECT_EQ(TakeOnly().size() * 4, 168u) << "the session, and its rate";
    const uint32_t rate = RSVP_TreeFirst(local->reliable.inetSessionTree)->curCir;
    EXPECT_GT(rate, local->config.sessionCar.cir);

    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSE, local);
    RunFor(5s);
    EXPECT_EQ(RSVP_TreeFirst(local->reliable.inetSessionTree)->curCir, rate);
    nbr->downPsbNum = 0;
}

TEST_F(SocketOptions, OfAPathSourceWaitForTheGlobalSocket)
{
    const RSVP_SESSION_KEY_S session{.cType = 7, .destination = kLsrId, .tunnelExtId = kPeer};
    ASSERT_EQ(RSVP_AddSession2WhiteList(&session, local), RSVP_OK);
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
    EXPECT_EQ(RSVP_SendInetSessOptMsgToSock(global, 0, kPeer, RSVP_INET_SESS_ADD, RSVP_SOCK_OPT_INET_SESS, local), 0u);
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_UP, local);
    RunFor(5s);
    EXPECT_TRUE(RSVP_FindInetSession(Fd(global), 0, kPeer, local));
}

TEST_F(SocketOptions, OfTheMicroCarAreForAddressesAndFollowTheSwitch)
{
    constexpr uint32_t kDisable = 1;
    local->config.microCarCap = 1;
    for (RSVP_SOCKET_CB_S *each : {global, SocketOf(kLsrId), socket})
        EXPECT_EQ(RSVP_CreateSockMicroCarOpt(each, local), 0u);
    EXPECT_EQ(AfterRunning(1s), 1u);
    EXPECT_EQ(handles.back(), kOwnAddr);
    EXPECT_EQ(sent.at(0)[12], kIfIndex);

    RSVP_CreateSockMicroCarOpt(socket, local);
    local->config.microCarCap = 0; // before the channel has sent it
    EXPECT_EQ(AfterRunning(1s), 0u);
    EXPECT_EQ(RSVP_SendSocketMicroCarOptMsg(socket, kDisable, local), 0u);
    EXPECT_EQ(AfterRunning(1s), 1u);
}

TEST_F(SocketOptions, OfAPacketTraceAreSentWhenTheSocketIsThere)
{
    RSVP_ADDR_S *addr = RSVP_AddrOfSocket(socket);
    EXPECT_EQ(RSVP_SetIfPktTraceAbility(ifEntry, 5, local), 0u);
    EXPECT_EQ(RSVP_SetIpPktTraceAbility(addr, 6, local), 0u);
    EXPECT_EQ(AfterRunning(1s), 2u);
    EXPECT_EQ(sent.at(0).back() + sent.at(1).back(), 11u);

    ifEntry->sockBindState = RSVP_BINDSOCK_UNBOUND;
    socket->sockState = RSVP_MSOCK_CLOSED;
    RSVP_SetIfPktTraceAbility(ifEntry, 7, local);
    RSVP_SetIpPktTraceAbility(addr, 8, local);
    EXPECT_EQ(AfterRunning(1s), 0u);
    EXPECT_EQ(ifEntry->ifPktTraceHandle + socket->pktTraceHandle, 15u);
}
