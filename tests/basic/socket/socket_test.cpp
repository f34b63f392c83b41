// Sockets from their opening to their end, with the socket service of the router.
#include "basic/socket/rsvp_bas_socket.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket_proc.h"
#include "platform/bytes.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

template <class Table> static std::string MatrixText(const Table &table)
{
    std::string text;
    for (const auto &row : table) {
        for (const RSVP_FSM_CELL_S &cell : row)
            text.append(std::to_string(cell.next)).append("/").append(std::to_string(cell.action)).append(" ");
        text.back() = '\n';
    }
    return text;
}

TEST(SocketTables, HoldEveryTransition) // a row for each state: new state and action on event 0, 1, ...
{
    EXPECT_EQ(MatrixText(g_astRSVPSocketCmptFsmTable), "1/0 0/1 0/9 0/9 0/9 0/9 0/9 0/9 0/9 0/9\n"
                                                       "1/9 0/1 2/2 1/9 1/9 1/9 1/9 1/9 0/1 1/9\n"
                                                       "2/9 0/1 2/9 3/3 2/9 2/9 2/9 5/5 0/1 2/9\n"
                                                       "3/9 0/1 3/9 3/9 2/7 4/4 3/9 5/5 0/1 3/9\n"
                                                       "4/9 0/1 4/9 3/3 2/7 4/9 2/7 5/5 0/1 4/9\n"
                                                       "5/9 0/1 5/9 5/9 5/9 5/9 5/9 5/9 0/1 2/6\n");
    EXPECT_EQ(MatrixText(g_astRsvpMasterSocketFsmTable), "1/0 0/3 0/9 0/9 0/9 0/9 0/9 0/9\n"
                                                         "1/9 2/1 1/9 3/3 1/9 4/5 1/9 0/6\n"
                                                         "2/9 2/9 5/2 3/3 2/9 4/5 2/9 0/6\n"
                                                         "3/9 3/3 3/9 3/9 0/4 3/9 3/9 0/6\n"
                                                         "4/9 4/3 4/9 4/9 4/9 4/9 3/3 0/6\n"
                                                         "5/9 5/9 5/9 3/3 5/9 4/5 5/9 0/6\n");
    EXPECT_EQ(MatrixText(g_astRsvpSlaverSocketFsmTable), "1/0 0/9 0/9 0/9 0/9 0/9\n"
                                                         "1/9 3/1 2/2 1/9 1/9 0/5\n"
                                                         "2/9 2/9 2/2 0/3 2/9 0/5\n"
                                                         "3/9 3/9 2/2 3/9 4/4 0/5\n"
                                                         "4/9 4/9 2/2 4/9 4/9 0/5\n");
    EXPECT_EQ(MatrixText(g_astRsvpBindSocketFsmTable), "1/0 0/9 0/9 0/9\n"
                                                       "1/9 3/1 2/2 1/9\n"
                                                       "2/9 2/9 2/9 0/3\n"
                                                       "3/9 3/9 2/2 3/9\n");
}

class SocketAdapter : public SocketTest
{
  protected:
    // States of the global socket, that of the LSR-ID, those of the interface, and of its binding.
    std::string States() const
    {
        std::string text;
        constexpr const char *kSocket[] = {"closed", "creating", "opening", "closing", "waiting", "ready"};
        constexpr const char *kBinding[] = {"unbound", "binding", "unbinding", "bound"};
        for (const RSVP_SOCKET_CB_S *each : {global, SocketOf(kLsrId), SocketOf(kOwnAddr), SocketOf(kSecondAddr)})
            text.append(text.empty() ? "" : " ").append(each ? kSocket[each->sockState] : "-");
        return text + ", " + kBinding[ifEntry->sockBindState];
    }
    size_t SocketsOfService() const
    {
        size_t count = 0;
        for (uint32_t handle : {0u, kLsrId, kOwnAddr, kSecondAddr})
            count += a.sockets.SocketOf(rsvp.Pid(), handle) != SOCK_NONE;
        return count;
    }
};
static constexpr const char *kAllReady = "ready ready ready ready, bound";

TEST_F(SocketAdapter, OpenAndBindOnceTheServiceHasRegisteredTheInstance)
{
    Register();
    EXPECT_EQ(local->socket.sockCmptState, RSVP_SOCK_CMPT_UP);
    EXPECT_EQ(States(), kAllReady);
    EXPECT_EQ(SocketsOfService(), 4u);
    for (const RSVP_SOCKET_CB_S *each : {global, socket}) {
        EXPECT_EQ(each->socketId, a.sockets.SocketOf(rsvp.Pid(), each->sockHandle));
        EXPECT_EQ(each->pipeId, a.sockets.PipeOf(rsvp.Cid(), each->sockHandle));
        EXPECT_EQ(RSVP_FindSocketById(each->socketId, local), each);
    }
    EXPECT_EQ(local->socket.sockReqCount, 6u); // one registration, four creates, one binding
    EXPECT_NE(a.sockets.Dump().find(" registered 20 0 4 5000 0 3 65552 32768 32768 1024 32768 327684 1000\n"),
              std::string::npos);
}

TEST_F(SocketAdapter, TellTheServiceOfABackupBoardAndConfirmIt)
{
    Register();
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_BACKUP_UP, local);
    ASSERT_EQ(local->socket.sockCmptState, RSVP_SOCK_CMPT_BACKUP_NOTIFIED);
    RunFor(1s);
    EXPECT_EQ(local->socket.sockCmptState, RSVP_SOCK_CMPT_UP);
}

TEST_F(SocketAdapter, AreReadyInTheEndWhateverIsRefusedOnce)
{
    const struct {
        const char *name;
        uint8_t answer;
        const char *after1s; // a refusal comes late
    } rows[] = {
        {"registration", SOCK_MSG_REGISTERED, "closed closed closed closed, unbound"},
        {"create", SOCK_MSG_CREATED, "creating ready ready ready, unbound"}, // the global socket is the first
        {"binding", SOCK_MSG_BOUND, "ready ready ready ready, binding"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        a.sockets.FailNext(row.answer);
        Register();
        RunFor(800ms);
        EXPECT_EQ(States(), row.after1s);
        RunFor(12s);
        EXPECT_EQ(States(), kAllReady);
        RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
        EXPECT_EQ(RSVP_TreeFirst(local->socket.sockIdTree), nullptr);
        // Interfaces that lost their binding stay as long as they are enabled.
        EXPECT_EQ(States(), "closed closed closed closed, unbound");
    }
}

TEST_F(SocketAdapter, TryAgainOnceAfterTenSecondsHoweverOftenTheyAreRefused)
{
    ASSERT_EQ(RSVP_CreateMmgrSockInstance(local), 0u);
    local->socket.sockCmptState = RSVP_SOCK_CMPT_UP;
    socket->sockState = RSVP_MSOCK_CREATING;
    const SOCK_PARSED_S refused{.type = SOCK_MSG_CREATE_FAILED, .handle = kOwnAddr, .returnCode = 7};
    RSVP_ProcSocketCreateAckMsg(&refused, local);
    const TimerId timer = socket->delayCreateTimer;
    EXPECT_NE(timer, 0u);
    RSVP_ProcSocketCreateAckMsg(&refused, local);
    RSVP_ProcSocketCreateAckMsg(&refused, local);
    EXPECT_EQ(socket->delayCreateTimer, timer);

    APPMMGR_SetPeerStatus(local->socket.sockMmgrInst, MMGR_PEER_UP, local);
    RunFor(9900ms);
    EXPECT_EQ(local->socket.sockReqCount, 0u);
    RunFor(200ms);
    EXPECT_EQ(local->socket.sockReqCount, 1u);
    EXPECT_EQ(socket->sockState, RSVP_MSOCK_READY);
    EXPECT_EQ(socket->delayCreateTimer, 0u);
}

// A block that is in the tree of identifiers must never change its identifier there.
TEST_F(SocketAdapter, KeepTheirIdentifierWhenAnAnswerComesTwice)
{
    Register();
    const uint32_t socketId = socket->socketId;
    for (uint32_t returnCode : {0u, 1u}) {
        Receive({.type = SOCK_MSG_CREATED, .socketId = socketId, .handle = kOwnAddr, .returnCode = returnCode});
        Receive({.type = SOCK_MSG_CREATED, .socketId = 99, .handle = kOwnAddr, .returnCode = returnCode});
        EXPECT_EQ(States(), kAllReady);
        EXPECT_EQ(RSVP_FindSocketById(socketId, local), socket);
        EXPECT_EQ(RSVP_FindSocketById(99, local), nullptr);
    }
    EXPECT_NE(Log("RSVP send close socket request. SocktId = 0x63,"), ""); // the surplus one
    EXPECT_EQ(SocketsOfService(), 4u);

    RSVP_SetSocketId(socket, 0x80000000, local); // ordered as a negative number
    EXPECT_EQ(RSVP_FindSocketById(socketId, local), nullptr);
    EXPECT_EQ(RSVP_FindSocketById(0x80000000, local), socket);
    EXPECT_EQ(RSVP_TreeFirst(local->socket.sockIdTree), socket);
    RSVP_SetSocketId(socket, socketId, local);
}

TEST_F(SocketAdapter, ThatNobodyWantsAreClosedWhenTheirAnswerComes)
{
    Register();
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSE, local);
    ifEntry->ownerPid = 0; // so that it is not opened again
    RunFor(100ms);
    ASSERT_EQ(socket->sockState, RSVP_MSOCK_CLOSED);
    Receive({.type = SOCK_MSG_CREATED, .socketId = 4711, .handle = kOwnAddr});
    EXPECT_EQ(socket->sockState, RSVP_MSOCK_CLOSED);
    EXPECT_NE(Log("RSVP send close socket request. SocktId = 0x1267,"), "");

    Receive({.type = SOCK_MSG_CREATED, .socketId = 4712, .handle = 0x7B7B7B7B}); // no such address
    EXPECT_NE(Log("RSVP send close socket request. SocktId = 0x1268, Handle = 0x7b7b7b7b."), "");
}

TEST_F(SocketAdapter, OpenAgainWhenStillNeededAndGoWithTheirAddressOtherwise)
{
    Register();
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSE, local);
    EXPECT_EQ(socket->closingFlag, 1);
    RunFor(100ms);
    EXPECT_EQ(States(), kAllReady);
    EXPECT_EQ(socket->closingFlag, 0);

    RSVP_ADDR_S *second = RSVP_TreeFind(local->interface.addrTree, kSecondAddr);
    RSVP_ListRemove(ifEntry->addrList, second);
    RSVP_RunMasterSocketFsm(&second->socket, RSVP_MSOCK_EV_CLOSE, local);
    RunFor(100ms);
    EXPECT_EQ(States(), "ready ready ready -, bound");
    EXPECT_EQ(SocketsOfService(), 3u);
}

// The service may be there before the stored configuration has switched RSVP on.
TEST_F(SocketAdapter, CloseAgainUntilRsvpIsEnabled)
{
    RSVP_DeleteSocketCb(SocketOf(kLsrId), local);
    local->config.isRsvpEnabled = 0;
    Register();
    EXPECT_EQ(States(), "closed - closed closed, unbound");
    EXPECT_EQ(SocketsOfService(), 0u);
    local->config.isRsvpEnabled = 1;
    RSVP_RunMasterSocketFsm(global, RSVP_MSOCK_EV_OPEN, local);
    RSVP_CreateSocketInIfEntry(ifEntry, local);
    RunFor(100ms);
    EXPECT_EQ(States(), "ready - ready ready, bound");
}

TEST_F(SocketAdapter, UnbindAllInterfacesWhenTheGlobalOneCloses)
{
    Register();
    local->config.isRsvpEnabled = 0;
    RSVP_CloseSocketWithNotice(global, local);
    RunFor(100ms);
    EXPECT_EQ(global->sockState, RSVP_MSOCK_CLOSED);
    EXPECT_EQ(RSVP_TreeFind(local->interface.ifTree, kIfIndex), ifEntry); // RSVP is still enabled on it
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_UNBOUND);
    EXPECT_EQ(SocketsOfService(), 3u);
}

TEST_F(SocketAdapter, BindAgainAfterAnUnbindThatABindRequestOvertook)
{
    Register();
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_UNBIND, local);
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_BIND, local);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_UNBINDING);
    RunFor(100ms);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_BOUND);

    ifEntry->rsvpEnable = 0; // switched off while the answer to a bind is on its way
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_UNBIND, local);
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_BIND, local);
    ifEntry->teLinkEnable = 1; // keeps the entry
    RunFor(100ms);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_UNBOUND);

    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_BIND, local);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_BINDING);
    RunFor(100ms);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_UNBOUND) << "the answer finds the interface switched off";
}

TEST_F(SocketAdapter, DoNotRepeatARefusedBindThatIsNotWantedAnyMore)
{
    Register();
    ifEntry->teLinkEnable = 1; // keeps the entry
    ifEntry->rsvpEnable = 0;
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_UNBIND, local);
    const SOCK_PARSED_S refused{.type = SOCK_MSG_BOUND, .returnCode = 1, .ifIndex = kIfIndex};
    RSVP_ProcSocketBindIfMsg(&refused, local);
    RunFor(5s);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_UNBOUND);
}

TEST_F(SocketAdapter, LeaveTheRoutersIdentifierToItsOwnSocket)
{
    RSVP_ADDR_S *lsrId = RSVP_TreeFind(local->interface.addrTree, kLsrId);
    RSVP_ListPushFront(ifEntry->addrList, lsrId); // the interface is configured with it, too
    local->socket.sockCmptState = RSVP_SOCK_CMPT_UP;
    RSVP_CreateSocketInIfEntry(ifEntry, local);
    EXPECT_EQ(States(), "closed closed creating creating, unbound");
    EXPECT_EQ(lsrId->conflictIfIndex, kIfIndex);
    RSVP_ListRemove(ifEntry->addrList, lsrId);

    // The interface moves to another instance: the record goes there instead of being freed.
    RSVP_IFENTRY_S *other = nullptr;
    ASSERT_EQ(RSVP_CreateIfEntry(7, &other, local), 0u);
    other->ownerPid = 999;
    other->MainIpAddr = kLsrId;
    lsrId->conflictIfIndex = 7;
    RSVP_DeleteSocketCb(&lsrId->socket, local);
    EXPECT_EQ(RSVP_TreeFind(local->interface.addrTree, kLsrId), lsrId);
    EXPECT_EQ(RSVP_ListFirst(other->addrList), lsrId);
    EXPECT_EQ(lsrId->ifIndex, 7u);
}

TEST_F(SocketAdapter, TraceTheLast32Events)
{
    RSVP_SOCK_TRACE_RING_S ring{};
    for (uint32_t i = 0; i < 33; i++)
        RSVP_AddSockTraceInfo(&ring, 1, i, local);
    EXPECT_EQ(ring.index, 1u);
    EXPECT_EQ(ring.words[0], 0x10020u);
    EXPECT_EQ(ring.words[1], 0x10001u);
    EXPECT_EQ(ring.words[31], 0x1001Fu);
    RSVP_AddSockTraceInfo(&ring, 15, 0xFFF20000, local); // a wide one adds into the event
    EXPECT_EQ(ring.words[1], 0x10000u);
}

TEST_F(SocketAdapter, KnowEachPipeOfTheServiceOnce)
{
    Register();
    a.sockets.RequestPipe(rsvp.Cid(), ZIB_PIPE_MSG_OPEN, 5, 100);
    a.sockets.RequestPipe(rsvp.Cid(), ZIB_PIPE_MSG_OPEN, 5, 100);
    a.sockets.RequestPipe(rsvp.Cid(), ZIB_PIPE_MSG_OPEN, 6, 101);
    a.sockets.RequestPipe(rsvp.Cid(), ZIB_PIPE_MSG_CLOSE, 7, 102);
    RunFor(100ms);
    EXPECT_EQ(RSVP_ListSize(local->socket.passivePipeList), 2u);
    EXPECT_EQ(RSVP_ListFirst(local->socket.passivePipeList)->serviceId, 6u);
    a.sockets.RequestPipe(rsvp.Cid(), ZIB_PIPE_MSG_CLOSE, 5, 100);
    a.sockets.RequestPipe(rsvp.Cid(), 7, 5, 101); // no such message
    RunFor(100ms);
    EXPECT_EQ(RSVP_ListSize(local->socket.passivePipeList), 1u);
    EXPECT_EQ(local->socket.failCount.unknownPipeMsg, 1u);
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
    EXPECT_EQ(RSVP_ListSize(local->socket.passivePipeList), 0u);
}

TEST_F(SocketAdapter, AreResetWhenTheirMasterStopsWork)
{
    Register();
    local->RsvpWorkMode = RSVP_ROLE_NOT_WORKING; // as the order leaves it, before its job begins
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
    EXPECT_EQ(States(), "closed closed closed closed, unbound");
    EXPECT_EQ(RSVP_TreeFirst(local->socket.sockIdTree), nullptr);
}

TEST_F(SocketAdapter, CloseWhenTheirPipeIsRefused)
{
    Register();
    const uint32_t oldId = socket->socketId;
    RSVP_FindSocketById(oldId, local)->sockState = RSVP_MSOCK_PIPE_OPENING;
    uint8_t msg[28] = {ZIB_PIPE_MSG_OPEN_RSP};
    StoreBe32(&msg[16], oldId);
    StoreBe32(&msg[20], socket->pipeId);
    StoreBe32(&msg[24], 1);
    world.loop.Post(rsvp.Cid(), DMS_IID_PIPE, 255, 255, a.sockets.Cid(), msg);
    RunFor(100ms);
    EXPECT_EQ(local->socket.failCount.pipeOpen, 1u);
    EXPECT_NE(socket->socketId, oldId); // closed, and opened anew
    EXPECT_EQ(States(), kAllReady);
}

// Answers come late, twice and in another order, requests are refused, and all the while sockets are opened and closed
// and the service is lost and found. Once it is quiet, every address has its socket.
TEST_F(SocketAdapter, FindTheirWayThroughAnyOrderOfAnswers)
{
    bool isWild = true;
    const uint32_t again = b.sockets.Cid(); // as sender: the message was held back before
    auto random = [this](uint64_t limit) { return world.loop.Random() % limit; };
    world.loop.Tap([&](const uint8_t *msg) {
        const bool isPipe = DMS_MsgRecvIidGet(msg) == DMS_IID_PIPE;
        const bool isAnswer = isPipe || (DMS_ZIB_MSG_GET_INTF(msg) == 3 && DMS_ZIB_MSG_GET_SUB_INTF(msg) == 8);
        if (DMS_MsgRecvCidGet(msg) != rsvp.Cid() || !isAnswer || !isWild || DMS_MsgSendCidGet(msg) == again)
            return true;
        const std::vector<uint8_t> bytes(msg, msg + DMS_MsgLenGet(msg));
        const uint32_t receiveId = DMS_MsgRecvIidGet(msg);
        const uint8_t interface = DMS_ZIB_MSG_GET_INTF(msg);
        const uint8_t subInterface = DMS_ZIB_MSG_GET_SUB_INTF(msg);
        for (uint64_t copies = 1 + random(2); copies > 0; copies--) {
            world.loop.After(std::chrono::milliseconds(random(3000)), [=, this] {
                world.loop.Post(rsvp.Cid(), receiveId, interface, subInterface, again, bytes);
            });
        }
        return false;
    });
    Register();
    for (uint32_t i = 0; i < 2000; i++) {
        RSVP_SOCKET_CB_S *each = random(2) != 0 ? global : SocketOf(random(2) != 0 ? kOwnAddr : kLsrId);
        switch (random(8)) {
        case 0:
            RSVP_RunMasterSocketFsm(each, RSVP_MSOCK_EV_CLOSE, local);
            break;
        case 1:
            RSVP_RunMasterSocketFsm(each, RSVP_MSOCK_EV_CLOSE_NOTIFY, local);
            break;
        case 2:
            RSVP_ProcBackupGoneForSocket(local);
            break;
        case 3:
            RSVP_RunMasterSocketFsm(each, RSVP_MSOCK_EV_OPEN, local);
            break;
        case 4:
            RSVP_RunBindSocketFsm(ifEntry, random(2) != 0 ? RSVP_BINDSOCK_EV_BIND : RSVP_BINDSOCK_EV_UNBIND, local);
            break;
        case 5:
            a.sockets.FailNext(static_cast<uint8_t>(random(6)));
            break;
        case 6:
            if (random(20) == 0) {
                RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
                RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_UP, local);
            }
            break;
        default:
            break;
        }
        RunFor(std::chrono::milliseconds(random(500)));
    }
    isWild = false;
    RunFor(60s);
    RSVP_ProcBackupGoneForSocket(local);
    RunFor(60s);
    EXPECT_EQ(States(), kAllReady);
    for (const RSVP_SOCKET_CB_S *each : {global, SocketOf(kLsrId), socket, SocketOf(kSecondAddr)}) {
        EXPECT_EQ(each->socketId, a.sockets.SocketOf(rsvp.Pid(), each->sockHandle));
        EXPECT_EQ(RSVP_FindSocketById(each->socketId, local), each);
    }
}
