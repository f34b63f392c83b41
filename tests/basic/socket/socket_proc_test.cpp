// What the socket service answers and tells, and what becomes of it.
#include "basic/socket/rsvp_bas_socket_proc.h"

#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/socket/rsvp_bas_socket_notify.h"
#include "basic/socket/rsvp_bas_socket_request.h"
#include "include/rsvp_type_car.h"
#include "platform/bytes.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

using SocketMessages = SocketTest;

// Hands each message type straight to the dispatcher and tells by a log text which handler ran.
// Types 9, 12, 13 and 25 are accepted without a text to look for, and those in the last list are
// refused.
TEST_F(SocketMessages, ReachTheHandlerOfTheirType)
{
    const struct {
        uint32_t type;
        const char *trace; // that only this handler writes
    } rows[] = {
        {0, "recv create socket success"},
        {1, "When processing create ack msg"},
        {2, "rsvp proc set sock option ack"},
        {4, "(IfIndex:2)OldState:0, Input:1"},
        {5, "(IfIndex:2)OldState:0, Input:3"},
        {7, "Proc SOCK_CLOSE Msg"},
        {15, "RSVP registered to SOCKET failed"},
        {17, "socket componet is process! OldState:0, Input:6"},
        {18, "socket componet is process! OldState:0, Input:5"},
        {20, "socket componet is process! OldState:0, Input:9"},
        {21, "Failed to find SocketCB"},
        {24, "Proc RSVP Close Socket Msg"},
        {26, "Can't find out socketCb when process path notify msg"},
    };
    // The first two bytes are the length in network order, here 28, the size of the whole array.
    uint8_t msg[28] = {0, sizeof(msg)};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.type);
        world.log.Clear();
        // Types 21 and 24 are handled in the slave role, the others in the master role.
        local->RsvpWorkMode = row.type == 21 || row.type == 24 ? RSVP_ROLE_SLAVE : RSVP_ROLE_MASTER;
        // No socket has this handle, so handlers that look one up take their "not found" branch
        // and log it.
        SOCK_PARSED_S parsed{.type = row.type, .handle = 0x7B7B7B7B, .ifIndex = kIfIndex};
        // Type 15 writes its text only on a failure, so it alone gets a return code of 1.
        parsed.returnCode = row.type == 15;
        // The result passed in has to come back unchanged; 55 is no value that a handler would
        // return by chance.
        EXPECT_EQ(RSVP_ProcSocketMsgByMsgType(msg, &parsed, 55, local), 55u);
        EXPECT_NE(Log(row.trace), "");
    }
    for (uint32_t type : {9u, 12u, 13u, 25u}) {
        const SOCK_PARSED_S parsed{.type = type};
        EXPECT_EQ(RSVP_ProcSocketMsgByMsgType(msg, &parsed, 0, local), 0u) << type;
    }
    uint32_t refused = 0;
    for (uint32_t type : {3u, 6u, 8u, 10u, 11u, 14u, 16u, 19u, 22u, 23u, 27u, 255u}) {
        const SOCK_PARSED_S parsed{.type = type};
        EXPECT_EQ(RSVP_ProcSocketMsgByMsgType(msg, &parsed, 0, local), RSVP_ERR) << type;
        // Each refused type counts once, so the counter reaches 12 at the end of the list.
        EXPECT_EQ(local->socket.failCount.unknownMsg, ++refused);
    }
}

TEST_F(SocketMessages, AreDroppedWhenNothingLikeThemWasAskedFor)
{
    Register();
    // Set by hand: the interface looks as if an unbind were under way, yet no request with the
    // sequence number below was sent.
    ifEntry->sockBindState = RSVP_BINDSOCK_UNBINDING;
    Receive({.type = SOCK_MSG_UNBOUND, .sequence = 4711, .ifIndex = kIfIndex});
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_UNBINDING);
    EXPECT_EQ(local->socket.failCount.verify, 1u);
    // The log shows the number in hex: 4711 is 0x1267.
    EXPECT_NE(Log("Verify failed. Oper = 7, SN = 0x1267, SockHandle = 0x0."), "");

    // The length field agrees with the 8 bytes sent, so the message is refused for being too short
    // to hold the fields and not for a wrong length.
    const uint8_t tooShort[8] = {0, 8, 0, SOCK_MSG_CLOSED};
    // Posted as raw bytes, so that it passes through the receiving code and its parser.
    world.loop.Post(rsvp.Cid(), 0, 3, 8, a.sockets.Cid(), tooShort);
    RunFor(1ms);
    EXPECT_EQ(local->socket.failCount.parse, 1u);
}

// A create that was answered late must not touch what the new master uses.
TEST_F(SocketMessages, OfTheOtherRoleChangeNothing)
{
    Register();
    const uint32_t socketId = socket->socketId;
    // Role and state are switched by hand, so the socket looks like a standby's while answers
    // meant for a master arrive.
    local->RsvpWorkMode = RSVP_ROLE_SLAVE;
    socket->sockState = RSVP_SSOCK_READY;
    Receive({.type = SOCK_MSG_CREATED, .socketId = 99, .handle = kOwnAddr});
    const SOCK_PARSED_S closed{.type = SOCK_MSG_CLOSED, .socketId = socketId, .handle = kOwnAddr};
    RSVP_ProcSocketCloseMsg(&closed, local);
    EXPECT_EQ(socket->sockState, RSVP_SSOCK_READY);
    EXPECT_EQ(socket->socketId, socketId);
    // Socket id 99 would be logged as 0x63; its absence shows that the late answer was not even
    // processed.
    EXPECT_EQ(Log("SocktId = 0x63,"), "");
    local->RsvpWorkMode = RSVP_ROLE_MASTER;
    socket->sockState = RSVP_MSOCK_READY;
    // The reverse case: a detach is a matter for the standby and must not disturb a master's ready
    // socket.
    RSVP_ProcSocketDetachMsg(&closed, local);
    EXPECT_EQ(socket->sockState, RSVP_MSOCK_READY);
}

TEST_F(SocketMessages, ClearTheCongestionOfAPipe)
{
    Register();
    // Set by hand, as if an earlier send had met the full pipe.
    socket->congestFlag = 1;
    uint32_t count = 0;
    a.sockets.Congest(socket->pipeId, true);
    MBUF_S *buf = nullptr;
    const SOCK_FD_S fd{socket->socketId, socket->pipeId};
    ASSERT_EQ(SOCK_MBufAlloc_fl(&fd, 8, &buf, {}, __FILE__, __LINE__), 0u);
    // Proves that the pipe really refuses before it is freed; otherwise the cleared flag below
    // would say little.
    EXPECT_EQ(MBUF_TokenAlloc_fl(socket->pipeId, buf, {}, __FILE__, __LINE__), ZIB_CONGESTED);
    // A refused request leaves the buffer with the caller, so it has to be freed here.
    MBUF_Destroy_fl(buf, __FILE__, __LINE__);
    a.sockets.Congest(socket->pipeId, false);
    RunFor(1ms);
    // The flag falls when the service's message about the pipe is handled, not when the pipe is
    // freed; hence the short run before.
    EXPECT_EQ(socket->congestFlag, 0);
    EXPECT_EQ(DMS_PipeHighPrioTokenAlloc(socket->pipeId, &count), 0u);
}

// Options of peers

TEST_F(SocketMessages, NewerOptionTakesThePlaceOfTheOlderOne)
{
    Register();
    auto *session = RSVP_New<RSVP_INET_SESSION_S>(RSVP_MEM_SOCKET, local);
    // The key combines peer, socket id and pipe id, so a session belongs to one socket and not
    // just to a peer.
    session->key = {0, 0x0A000002, socket->socketId, socket->pipeId, 0};
    RSVP_TreeInsert(local->reliable.inetSessionTree, session);
    MmgrInst *inst = local->socket.sockMmgrInst;
    APPMMGR_SetPeerStatus(inst, MMGR_PEER_DOWN, local); // nothing leaves

    // Registering has used the same instance already, so its counters are compared by difference
    // and not with fixed values.
    MmgrInfo before{};
    APPMMGR_GetInstanceInfo(&before, inst, local);
    uint32_t lastSn = 0;
    for (uint32_t action : {0u, 1u, 0u}) {
        RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(RSVP_SOCK_OPT_INET_SESS, socket, local);
        ASSERT_TRUE(entry);
        entry->peerAddr = 0x0A000002;
        entry->action = action;
        // Option numbers have to grow, since they tell a newer option for the same peer from an
        // older one.
        EXPECT_GT(entry->optSn, lastSn);
        lastSn = entry->optSn;
        // Runs before queueing: it stores the new number in the session and takes the older option
        // for this peer out of the queue.
        EXPECT_EQ(RSVP_ProcInetSeessionMsgUpdateAndMerge(entry, local), 0u);
        EXPECT_EQ(RSVP_QueueSockOption(entry, local), 0u);
        EXPECT_EQ(session->optSn, lastSn);
    }
    MmgrInfo after{};
    APPMMGR_GetInstanceInfo(&after, inst, local);
    // Three options were queued and each replaced the one before, so one is left. The two replaced
    // ones count as answered, although no answer came.
    EXPECT_EQ(after.queued - before.queued, 1u); // the last one
    EXPECT_EQ(after.answersMatched - before.answersMatched, 2u);
    // Empties the queue, so that the last option does not stay waiting for a peer that is down.
    APPMMGR_ResetInstance(inst, local);
}

TEST_F(SocketMessages, AcknowledgedDeletionEndsThePeersSession)
{
    Register();
    // Puts a session directly into the tree. The flag tells whether its deletion is still wanted
    // when the answer arrives.
    auto addSession = [this](uint32_t peer, uint8_t isDeleted) {
        auto *session = RSVP_New<RSVP_INET_SESSION_S>(RSVP_MEM_SOCKET, local);
        session->key = {0, peer, socket->socketId, socket->pipeId, 0};
        session->isDeleted = isDeleted;
        RSVP_TreeInsert(local->reliable.inetSessionTree, session);
    };
    addSession(1, 1);
    addSession(2, 0); // added again meanwhile
    MmgrInst *inst = local->socket.sockMmgrInst;
    // Keeps the options in the queue, so that the answers made up below are the only ones.
    APPMMGR_SetPeerStatus(inst, MMGR_PEER_DOWN, local);
    for (uint32_t peer : {1u, 2u}) {
        RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(RSVP_SOCK_OPT_INET_SESS, socket, local);
        entry->peerAddr = peer;
        entry->action = RSVP_INET_SESS_DELETE;
        // Built before the entry is queued, so the entry is not read after it has been handed
        // over.
        const SOCK_PARSED_S answer{.type = SOCK_MSG_OPTION, .returnCode = 1, .sequence = entry->optSn};
        RSVP_QueueSockOption(entry, local);
        EXPECT_EQ(RSVP_VerifyRecvSockMsg(&answer, local), 0u);
        // The first answer used up the request; the repeated one finds nothing to match and is
        // refused.
        EXPECT_EQ(RSVP_VerifyRecvSockMsg(&answer, local), RSVP_ERR); // a doubled one
    }
    const RSVP_INET_SESSION_S *left = RSVP_TreeFirst(local->reliable.inetSessionTree);
    ASSERT_TRUE(left);
    // Both deletions were acknowledged, but peer 2 was no longer marked as deleted, so its session
    // has to survive. Peer 1's is gone.
    EXPECT_EQ(left->key.peerAddr, 2u);
    EXPECT_EQ(RSVP_TreeNext(local->reliable.inetSessionTree, RSVP_TreeFirst(local->reliable.inetSessionTree)), nullptr);
}

TEST_F(SocketMessages, OptionsWithoutAReasonAreNotRepeated)
{
    Register();
    const struct {
        const char *name;
        RSVP_SOCK_SEND_ENTRY_S entry;
    } rows[] = {
        {"white list gone", {.optFlag = RSVP_SOCK_OPT_INET_SESS, .peerAddr = 9, .isWhiteList = 1}},
        {"capture gone", {.optFlag = RSVP_SOCK_OPT_DETECT, .detectDirection = 1}},
        {"micro CAR switched off", {.optFlag = RSVP_SOCK_OPT_MICRO_CAR, .action = 0}},
    };
    // With the capability at 0 the third row has lost its reason too; the first two refer to a
    // session and a capture that were never created.
    local->config.microCarCap = 0;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const SOCK_FD_S fd{socket->socketId, socket->pipeId};
        // The answer tells the caller not to send the option again, since what it was meant for no
        // longer exists.
        EXPECT_EQ(RSVP_ProcSockSetOptByOptFlag(row.entry.optFlag, &fd, &row.entry, local), RSVP_CALLBACK_NO);
    }
}

// The comparison decides which queued requests belong together. A result of 0 means that a later
// request may take the place of an earlier one, as a close does for a create with the same handle,
// even if just one of them has a socket id. Options go by their number alone.
TEST_F(SocketMessages, OperationsThatUndoEachOtherCompareEqual)
{
    const struct {
        const char *name;
        RSVP_SOCK_SEND_ENTRY_S a;
        RSVP_SOCK_SEND_ENTRY_S b;
        int32_t order;
    } rows[] = {
        {"create and close", {.oper = 1, .sockHandle = 5}, {.oper = 2, .sockHandle = 5, .socketId = 7}, 0},
        {"create and close of another", {.oper = 1, .sockHandle = 5}, {.oper = 2, .sockHandle = 4}, 1},
        {"attach and detach", {.oper = 3, .sockHandle = 5}, {.oper = 4, .sockHandle = 5}, 0},
        {"create and attach", {.oper = 1, .sockHandle = 5}, {.oper = 3, .sockHandle = 5}, -1},
        {"bind and unbind", {.oper = 6, .ifIndex = 2}, {.oper = 7, .ifIndex = 2}, 0},
        {"bind of another", {.oper = 6, .ifIndex = 2}, {.oper = 6, .ifIndex = 3}, -1},
        {"options", {.oper = 5, .socketId = 1, .optSn = 8}, {.oper = 5, .socketId = 2, .optSn = 8}, 0},
        {"newer option", {.oper = 5, .optSn = 9}, {.oper = 5, .optSn = 8}, 1},
        {"registrations", {.oper = 8}, {.oper = 8}, 0},
        {"events", {.oper = 9}, {.oper = 10}, -1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(RSVP_ProcSockMsgCompare(nullptr, &row.a, &row.b), row.order);
        // Swapping the arguments has to flip the sign, or entries could not be kept in a
        // consistent order.
        EXPECT_EQ(RSVP_ProcSockMsgCompare(nullptr, &row.b, &row.a), -row.order);
    }
    const RSVP_SOCK_SEND_ENTRY_S first{.oper = 2, .sockHandle = 5, .socketId = 7};
    const RSVP_SOCK_SEND_ENTRY_S second{.oper = 2, .sockHandle = 5, .socketId = 8};
    // Comparing ignores the socket id, so these two closes look equal. Merging has to look closer:
    // dropping either one would leave a socket open.
    EXPECT_EQ(RSVP_ProcSockMsgMerge(nullptr, 2, &second, 2, &first, local), MMGR_KEEP_BOTH); // two sockets
    EXPECT_EQ(RSVP_ProcSockMsgMerge(nullptr, 2, &first, 2, &first, local), MMGR_MERGE);
}

// Notices

static void AppendItem(std::vector<uint8_t> &msg, uint16_t type, uint16_t length, uint16_t told)
{
    const size_t at = msg.size();
    msg.resize(at + 4 + length);
    // Numbering starts at 4, behind the header, so a value read by the parser shows its offset
    // from the start of the item.
    for (size_t i = 0; i < length; i++)
        msg[at + 4 + i] = static_cast<uint8_t>(i + 4); // each byte tells its place
    StoreBe16(&msg[at], type);
    StoreBe16(&msg[at + 2], told);
}

TEST_F(SocketMessages, PathNoticeNeedsBothItemsInTheirExactLength)
{
    struct Item {
        uint16_t type;
        uint16_t length;
        uint16_t told;
    };
    // An item of unknown type between the two is skipped, but its length still has to fit. The
    // 0xFFFF row is the extreme: with the 4-byte header added, the sum no longer fits into 16
    // bits.
    const struct {
        const char *name;
        std::vector<Item> items;
        uint32_t ret;
        size_t reports;
    } rows[] = {
        {"both", {{0, 52, 52}, {14, 68, 68}}, 0, 0},
        {"of the global socket", {{3, 52, 52}, {14, 68, 68}}, 0, 0},
        {"another one between", {{0, 52, 52}, {77, 9, 9}, {14, 68, 68}}, 0, 0},
        {"no state", {{0, 52, 52}}, RSVP_ERR, 0},
        {"no path", {{14, 68, 68}}, RSVP_ERR, 0},
        {"nothing", {}, RSVP_ERR, 0},
        {"path too short", {{0, 48, 48}, {14, 68, 68}}, RSVP_ERR, 1},
        {"path too long", {{0, 56, 56}, {14, 68, 68}}, RSVP_ERR, 1},
        {"state too short", {{0, 52, 52}, {14, 64, 64}}, RSVP_ERR, 1},
        {"cut path", {{0, 51, 52}}, RSVP_ERR, 1},
        {"cut state", {{0, 52, 52}, {14, 67, 68}}, RSVP_ERR, 1},
        {"cut unknown item", {{77, 9, 10}}, RSVP_ERR, 1},
        {"longest length", {{77, 9, 0xFFFF}}, RSVP_ERR, 1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        std::vector<uint8_t> bytes;
        for (const Item &item : row.items)
            AppendItem(bytes, item.type, item.length, item.told);
        bytes.shrink_to_fit(); // a read beyond the end is seen
        RSVP_SOCKET_PATH_KEY_S key{};
        uint32_t activeState = 1;
        uint16_t invalidType = 0;
        // An empty vector may return a null pointer, so the row without items points to this byte
        // with a size of 0.
        const uint8_t none = 0;
        EXPECT_EQ(RSVP_ParseSocketPathNotifyMsg(bytes.empty() ? &none : bytes.data(),
                                                static_cast<uint32_t>(bytes.size()), &key, &activeState, &invalidType,
                                                local),
                  row.ret);
        // An item of the wrong length is reported as an assertion; a missing item merely gives an
        // error.
        EXPECT_EQ(rsvp.Assertions().size(), row.reports);
        rsvp.ClearAssertions();
        if (row.ret != 0)
            continue;
        // The first byte is 0x10, so the source address lies at offset 16 of its item; destination
        // and interface follow at 32 and 48.
        EXPECT_EQ(key.srcAddr, 0x10111213u);
        EXPECT_EQ(key.destAddr, 0x20212223u);
        EXPECT_EQ(key.outIfIndex, 0x30313233u);
        EXPECT_EQ(activeState, 0x04050607u);
        // 0x46 and 0x47 are offsets 70 and 71, the last two bytes of the 68-byte state item, which
        // is why a shorter one cannot be accepted.
        EXPECT_EQ(invalidType, 0x4647u);
    }
}

TEST_F(SocketMessages, CaptureNoticeIsCheckedBeforeItsItems)
{
    Register();
    // Each row passes one check more than the row before: length, kind of notice, socket, and
    // finally the capture itself.
    const struct {
        const char *name;
        uint16_t length;
        uint32_t word;
        uint32_t socketId;
        const char *trace;
    } rows[] = {
        {"too short", 27, 0x00010010, 0, "msg len error 27"},
        {"not for captures", 28, 0x00010011, 0, nullptr},
        {"no socket", 28, 0x00010010, 4711, "find socketCb(SocketId=4711) err."},
        {"no capture", 28, 0x00010010, socket->socketId, "direc[2]) do not find."},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        world.log.Clear();
        // Exactly as long as the row says, so the 27-byte message really ends there and the length
        // field does not lie.
        std::vector<uint8_t> msg(row.length);
        StoreBe16(&msg[0], row.length);
        msg[3] = SOCK_MSG_CAPTURE;
        StoreBe32(&msg[12], row.word);
        StoreBe32(&msg[16], row.socketId);
        EXPECT_EQ(RSVP_ProcSocketNotifyDetectMsg(msg.data(), local), RSVP_ERR);
        // The second row expects no text; a notice of another kind is refused silently.
        EXPECT_TRUE(!row.trace || !Log(row.trace).empty());
        // The same bytes through the general entry: it returns 0 although the handler refuses
        // them, and the untouched parse counter shows that this type branches off before the
        // parser.
        EXPECT_EQ(RSVP_ProcSocketMsg(msg.data(), local), 0u); // never given to the parser
        EXPECT_EQ(local->socket.failCount.parse, 0u);
    }
}
