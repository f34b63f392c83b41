// Socket paths: announced to the socket service, kept for neighbours that flap, and the caches that wait for them.
#include "basic/socket/rsvp_bas_sock_path.h"

#include <cstring>
#include <map>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/socket/rsvp_bas_sock_path_job.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/socket/rsvp_bas_socket_entry.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_nbr.h"
#include "scheduler/rsvp_bas_job.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

// Drives the socket path code against a simulated socket service and checks what reaches that
// service and what stays in the path trees. A neighbour on the master gets one path in the tree of
// the global socket and one in the tree of its local address's socket. Options arriving at the
// service are turned into short text lines, so a test can compare a whole exchange as one string.
// Requests and answers travel while the loop runs, so a test acts, runs the loop, and then looks.
// Paths of released neighbours wait 30 minutes before they are deleted, which is why many runs
// last 29 or 31 minutes.
class SocketPaths : public SocketTest
{
  protected:
    // Peer 10.0.0.2. The random test below also uses the next two addresses and expects their
    // paths to stay unusable.
    static constexpr uint32_t kNbr = 0x0A000002; // B

    explicit SocketPaths(uint32_t role = RSVP_ROLE_MASTER) : SocketTest(role)
    {
        a.sockets.onOption = [this](uint32_t handle, std::span<const uint8_t> option) {
            // 17 words make 68 bytes, the size of a path option; options of another size are
            // ignored, so registering and binding leave no lines.
            uint32_t words[17];
            if (option.size() != sizeof(words))
                return;
            // Copied rather than cast, because a span of bytes promises no alignment for 32-bit
            // words.
            std::memcpy(words, option.data(), sizeof(words));
            // The fifth word tells the action. Any value besides 0 and 1 is logged as "added", the
            // line that follows an add once it has gone through.
            const char *what = words[4] == 0 ? "add" : words[4] == 1 ? "delete" : "added";
            options.append(handle == 0 ? "global " : "own ").append(what).append("\n");
        };
    }
    std::string AfterRunning(Loop::Time duration) // path options sent meanwhile
    {
        // Drops what the service has already received. A request made just before this call still
        // shows up, since it reaches the service while the loop runs.
        options.clear();
        RunFor(duration);
        return options;
    }
    RSVP_NBR_S *AddNbr(uint32_t localAddr = kOwnAddr, uint32_t nbrAddr = kNbr)
    {
        RSVP_NBR_S *nbr = nullptr;
        EXPECT_EQ(RSVP_DATA_CreateNbr(&localAddr, &nbrAddr, kIfIndex, &nbr, local), 0u);
        nbr->ownerPid = local->RsvpPid;
        // Asking for the paths is a step of its own, so a test can repeat it for a neighbour that
        // already exists. On a standby it creates nothing.
        RSVP_CreateSocketPathByNbr(nbr, local);
        return nbr;
    }
    RSVP_SOCKET_PATH_NODE_S *Path(RSVP_SOCKET_CB_S *of, uint32_t nbrAddr = kNbr) const
    {
        // Source and interface are zero although the nodes carry real values: the destination
        // alone finds a node. Tests can therefore change the interface of a node in place, and a
        // path whose source address moved is still found. The result is null when there is no such
        // path.
        return RSVP_TreeFind(of->sockPathTree, {0, nbrAddr, 0});
    }
    static size_t Count(const auto &tree)
    {
        size_t count = 0;
        for ([[maybe_unused]] auto &each : tree)
            count++;
        return count;
    }
    RSVP_CACHE_S *AddCache(uint16_t tunnel, uint32_t type)
    {
        RSVP_CACHE_S tmpl{};
        // The tunnel number goes into the session key here and into the send key below, so caches
        // of one type with different numbers stay distinct.
        tmpl.sessionKey = {
            .cType = RSVP_SESSION_P2P, .destination = 0x03030303, .tunnelId = tunnel, .tunnelExtId = kLsrId};
        tmpl.key.sender = {.cType = RSVP_SENDER_P2P, .sender = kLsrId, .lspId = 1};
        tmpl.key.hop = {.cType = 1, .address = kNbr};
        tmpl.resvSendKey = {{tunnel, 1}};
        // Caches made here belong to kNbr on kOwnAddr, whichever other neighbours a test has.
        tmpl.nbrAddr = kNbr;
        tmpl.localAddr = kOwnAddr;
        tmpl.outIfIndex = kIfIndex;
        tmpl.msgLength = 100;
        RSVP_CACHE_S *cache = nullptr;
        EXPECT_EQ(RSVP_CreateCache(&tmpl, type, &cache, local), 0u);
        return cache;
    }
    std::string options;
};

TEST_F(SocketPaths, AreAnnouncedOnceTheirSocketIsReady)
{
    AddNbr();
    // The path exists before the socket is registered, but its id stays 0 until the service has
    // taken it.
    EXPECT_EQ(Path(socket)->pathId, 0u);
    Register();
    // The sockets get ready one after the other, so the first path is finished before the second
    // is announced.
    EXPECT_EQ(options, "global add\nglobal added\nown add\nown added\n");
    RunFor(1s);
    for (RSVP_SOCKET_CB_S *each : {global, socket}) {
        EXPECT_NE(Path(each)->pathId, 0u);
        EXPECT_EQ(Path(each)->subState, 1u);
    }
    AddNbr(kOwnAddr, 0x0A000003);
    // With both sockets ready, both adds leave before either is answered, so the confirmations
    // come as a pair at the end.
    EXPECT_EQ(AfterRunning(1s), "own add\nglobal add\nown added\nglobal added\n");
}

TEST_F(SocketPaths, OutliveANeighbourThatComesBackWithin30Minutes)
{
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    RunFor(1s);
    const uint32_t pathId = Path(socket)->pathId;
    RSVP_DeleteNbr(&nbr, local);
    // Deleting the neighbour only starts the delay; up to 29 minutes the service hears nothing.
    EXPECT_EQ(AfterRunning(29min), "");
    nbr = AddNbr();
    // An hour is well past the first deadline, so silence here shows that the return of the
    // neighbour stopped the timer. The unchanged id below shows that the path was not added anew.
    EXPECT_EQ(AfterRunning(60min), "");
    EXPECT_EQ(Path(socket)->pathId, pathId);

    RSVP_DeleteNbr(&nbr, local);
    // One minute past the delay, both paths are deleted at the service and then leave their trees.
    EXPECT_EQ(AfterRunning(31min), "global delete\nown delete\n");
    EXPECT_EQ(Path(socket), nullptr);
    EXPECT_EQ(Path(global), nullptr);
}

TEST_F(SocketPaths, FollowANeighbourThatComesBackOnAnotherInterface)
{
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    RSVP_DeleteNbr(&nbr, local);
    // Only the global path is altered, so the one in the other tree still matches the neighbour
    // that returns.
    Path(global)->key.outIfIndex = 7; // where it was before
    RunFor(1s);
    AddNbr();
    // The mismatch of interface 7 with kIfIndex makes the global path go out again; the own path
    // matches and is kept without a word.
    EXPECT_EQ(AfterRunning(1s), "global add\nglobal added\n");
    EXPECT_EQ(Path(global)->key.outIfIndex, kIfIndex);
    EXPECT_EQ(Path(global)->subState, 1u);
}

TEST_F(SocketPaths, ThatWereReleasedAndThenDeletedComeBackWithTheirNeighbour)
{
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    RunFor(1s);
    RSVP_DeleteNbr(&nbr, local);
    ASSERT_NE(Path(global)->delayDelTimer, 0u);
    // Deletes the path while its delay timer is still running, so both a timer and a delete are
    // pending when the neighbour returns.
    RSVP_DeleteSpecSocketPath(global, Path(global), local);
    AddNbr();
    RunFor(2s);
    // Neither the answer to the delete nor the old timer may take away the path that the neighbour
    // needs again.
    ASSERT_TRUE(Path(global));
    EXPECT_EQ(Path(global)->subState, 1u);
}

TEST_F(SocketPaths, OfAClosedSocketAreResetAndNotAnnounced)
{
    Register();
    AddNbr();
    RunFor(1s);
    ASSERT_NE(Path(socket)->pathId, 0u);
    local->config.isRsvpEnabled = 0; // so that it stays closed
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSE, local);
    RunFor(1s);
    ASSERT_EQ(socket->sockState, RSVP_MSOCK_CLOSED);
    // A path id means nothing once its socket is closed, so it is reset while the node stays for
    // the next time.
    EXPECT_EQ(Path(socket)->pathId, 0u);

    // Tries both ways of announcing on the closed socket: the batch job here and a single message
    // on the next line.
    RSVP_CreateSockPathBatchAddJob(socket->sockHandle, local);
    RSVP_SendSocketPathOptMsg(socket, Path(socket), RSVP_SOCK_PATH_ADD, local);
    local->frame.debugSwitch = RSVP_DBG_ALL;
    RunFor(10min);
    const std::string attempts = Log("Invalid Socket ID");
    // The searched text has one capital D, so a second logged attempt would raise the count above
    // 1. Ten minutes leave room for any retry to show.
    EXPECT_LE(std::count(attempts.begin(), attempts.end(), 'D'), 1);
}

TEST_F(SocketPaths, WantedAgainWhileTheDeleteIsOnItsWayAreAddedAgain)
{
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    RunFor(1s);
    EXPECT_EQ(RSVP_DeleteSpecSocketPath(socket, Path(socket), local), 0u);
    // The node stays in the tree with its flag set until the service has answered the delete.
    EXPECT_EQ(Path(socket)->deleteFlag, 1u);
    RSVP_CreateSocketPathByNbr(nbr, local);
    // The add has to follow the delete; in the other order the service would drop the path that is
    // still wanted.
    EXPECT_EQ(AfterRunning(2s), "own delete\nown add\nown added\n");
    EXPECT_EQ(Path(socket)->subState, 1u);
}

// One path of the global socket serves two neighbours with the same address.
TEST_F(SocketPaths, StayWhileAnotherNeighbourUsesThem)
{
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    // Same peer, other local address: the global socket keeps one shared path, while each address
    // has its own socket with its own path.
    RSVP_NBR_S *other = AddNbr(kSecondAddr);
    RunFor(1s);
    RSVP_DeleteNbr(&nbr, local);
    RunFor(31min);
    EXPECT_EQ(Path(socket), nullptr);
    ASSERT_NE(Path(global), nullptr);
    // The shared path was created with the first neighbour's address and takes over that of the
    // neighbour that remains.
    EXPECT_EQ(Path(global)->key.srcAddr, kSecondAddr);
    EXPECT_EQ(Path(global)->subState, 1u);

    AddNbr();
    RunFor(1s);
    // Both neighbours exist again here, so the second one still holds the global path when the
    // first address goes.
    RSVP_DelAllSocketPathforSocketCb(socket, local); // its address goes
    EXPECT_NE(Path(global), nullptr);
    RSVP_DeleteNbr(&other, local);
    // Now the roles are reversed: the second neighbour is gone, and the first, whose object was
    // never deleted, has to keep the global path alive.
    RSVP_DelAllSocketPathforSocketCb(SocketOf(kSecondAddr), local);
    RunFor(1s);
    EXPECT_NE(Path(global), nullptr) << "for the neighbour of the first address";
}

// The control block may be gone before the service answers.
TEST_F(SocketPaths, OfASocketThatGoesAreDeletedAndFreed)
{
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    AddNbr(kOwnAddr, 0x0A000003);
    RunFor(1s);
    // Leaves one path of each socket in its delay while the second neighbour's paths are in use,
    // so that the next call meets both kinds.
    RSVP_DeleteNbr(&nbr, local);
    RSVP_DelAllSocketPathforSocketCb(socket, local);
    // The own tree is empty at once, before the service has seen the deletes, because the socket
    // may be freed right after.
    EXPECT_EQ(Count(socket->sockPathTree), 0u);
    // Two destinations on two sockets give four deletes. The neighbour at 0x0A000003 still exists,
    // but it belongs to the address that goes and so does not hold its global path.
    EXPECT_EQ(AfterRunning(1s), "own delete\nglobal delete\nown delete\nglobal delete\n");
    EXPECT_EQ(Count(global->sockPathTree), 0u);
    EXPECT_EQ(AfterRunning(31min), "") << "no timer is left";
}

TEST_F(SocketPaths, AreForgottenByTheServiceWithTheirSocket)
{
    Register();
    AddNbr();
    RunFor(1s);
    AddNbr(kOwnAddr, 0x0A000003);
    RunFor(1s);
    // This delete is not answered before the reset, so the reset meets one path in use and one
    // that is waiting to go.
    RSVP_DeleteSpecSocketPath(socket, Path(socket, 0x0A000003), local);
    RSVP_ResetAllSocketPathforSocketCb(socket, local);
    // Both fields are unsigned and small, so a sum of 0 means that each is 0.
    EXPECT_EQ(Path(socket)->pathId + Path(socket)->subState, 0u);
    EXPECT_EQ(Path(socket, 0x0A000003), nullptr) << "nobody will answer its delete";
    const RSVP_SOCKET_PATH_KEY_S absent{kOwnAddr, 0x7B7B7B7B, kIfIndex};
    RSVP_UpdateSocketPathInfoBySocketNotify(socket, &absent, 1, 1, 0, local);
    // A notice for a destination that the tree does not have is counted and creates no path.
    EXPECT_EQ(local->socket.failCount.noPath, 1u);
}

// Whether the request got lost with the service or is still on its way when the socket announces its paths.
TEST_F(SocketPaths, ThatWereBeingDeletedAreNotAddedAgain)
{
    Register();
    const RSVP_SOCKET_PATH_KEY_S key{kOwnAddr, kNbr, kIfIndex};
    for (bool isServiceLost : {true, false}) {
        // Created and deleted without running the loop, so the service has not answered either
        // request when the next event comes.
        RSVP_DeleteSpecSocketPath(socket, RSVP_CreateSocketPathForSocketCb(socket, &key, local), local);
        if (isServiceLost) {
            RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
            RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_UP, local);
        } else {
            // The job is named by the socket's handle, which for a socket of a local address is
            // that address.
            RSVP_CreateSockPathBatchAddJob(kOwnAddr, local);
        }
        RunFor(5s);
        EXPECT_EQ(Path(socket), nullptr) << isServiceLost;
    }
}

TEST_F(SocketPaths, TakeInCachesWhileTheyAreNotUsable)
{
    // Nothing has registered, so both paths exist but are unusable and caches have to wait.
    RSVP_NBR_S *nbr = AddNbr();
    RSVP_CACHE_S *path = AddCache(1, RSVP_CACHE_PATH_SEND);
    RSVP_CACHE_S *frr = AddCache(2, RSVP_CACHE_PATH_SEND);
    RSVP_CACHE_S *resv = AddCache(3, RSVP_CACHE_RESV_SEND);
    frr->isFrrInUse = 1;
    for (int i = 0; i < 2; i++) { // also when they are sent again
        RSVP_AttachCacheToSocketPath(RSVP_MSG_PATH, path, nbr, local);
        RSVP_AttachCacheToSocketPath(RSVP_MSG_PATH, frr, nbr, local);
        RSVP_AttachCacheToSocketPath(RSVP_MSG_RESV, resv, nbr, local);
        RSVP_AttachCacheToSocketPath(RSVP_MSG_PATHTEAR, path, nbr, local);
        RSVP_AttachCacheToSocketPath(RSVP_MSG_PATH, nullptr, nbr, local);
    }
    // Of the three caches, the Path one waits at the global socket and the Resv one at the own
    // socket. The one with isFrrInUse set waits nowhere, and the second round adds no duplicates.
    EXPECT_EQ(Count(Path(global)->pathCacheTree), 1u);
    EXPECT_EQ(Count(Path(global)->resvCacheTree), 0u);
    EXPECT_EQ(Count(Path(socket)->resvCacheTree), 1u);
    EXPECT_FALSE(AVL3_IsLinked(&frr->pathNode));

    EXPECT_EQ(RSVP_RemoveCache(&resv, local), 0u);
    // Removing a cache must also unlink it from the path, or the tree would keep a node in freed
    // memory.
    EXPECT_EQ(Count(Path(socket)->resvCacheTree), 0u);
    RSVP_DeleteSpecSocketPath(global, Path(global), local);
    // Deleting the path unlinks its caches but does not free them; this cache is still read here.
    EXPECT_FALSE(AVL3_IsLinked(&path->pathNode)) << "it stays with the neighbour side";
}

// Adds a way to run the sending job by hand, so that a test sees the progress of each slice and
// not just the end.
class WaitingCaches : public SocketPaths
{
  protected:
    // Runs the job slice by slice: the caches that are left after each.
    std::string Slices(RSVP_SOCKET_PATH_NODE_S *path)
    {
        RSVP_JOB_CB_S key{};
        key.kind = RSVP_JOB_SOCK_PATH_SEND_CACHE;
        // Socket 0 is the global one. The key names no path: one job serves the waiting paths of a
        // socket.
        key.socketId = 0;
        std::string left;
        // The job is looked up afresh for each slice, and the loop ends once it is no longer in
        // the tree.
        while (RSVP_JOB_CB_S *job = RSVP_FindJob(&key, RSVP_JOBTREE_SOCKET, local)) {
            uint32_t ret = RSVP_BkgdProcSockPathSendCacheMsgJob(job, local);
            left.append(std::to_string(Count(path->pathCacheTree)))
                .append("+")
                .append(std::to_string(Count(path->resvCacheTree)))
                .append(" ");
            // Takes the scheduler's part: a completed job has to be removed, or the lookup above
            // would find it again forever.
            if (ret == RSVP_BKGD_COMPLETE)
                RSVP_DelJobByKey(&key, RSVP_JOBTREE_SOCKET, local);
        }
        return left;
    }
};

TEST_F(WaitingCaches, AreSentAgainInSlices)
{
    AddNbr();
    RSVP_SOCKET_PATH_NODE_S *path = Path(global);
    EXPECT_EQ(RSVP_StartSocketPathSendCacheMsgJob(global, path, local), 0u);
    // With no cache waiting, starting succeeds but leaves no job, so not a single slice runs.
    EXPECT_EQ(Slices(path), "") << "nothing waits";

    for (uint16_t n = 0; n < 700; n++)
        RSVP_AddCacheToSockPathNodeMsgTree(RSVP_CACHE_PATH_SEND, path, AddCache(n, RSVP_CACHE_PATH_SEND), local);
    for (uint16_t n = 0; n < 10; n++)
        RSVP_AddCacheToSockPathNodeMsgTree(RSVP_CACHE_RESV_SEND, path, AddCache(n, RSVP_CACHE_RESV_SEND), local);
    EXPECT_EQ(RSVP_StartSocketPathSendCacheMsgJob(global, path, local), 0u);
    EXPECT_EQ(RSVP_StartSocketPathSendCacheMsgJob(global, path, local), 0u) << "one at a time";
    path->subState = 1; // usable, or they would wait again
    // A slice sends up to 300: 700 Path caches shrink to 400, 100 and 0. The third slice sends
    // just the last 100 and leaves the 10 Resv caches to a fourth, although there was room for
    // them.
    EXPECT_EQ(Slices(path), "400+10 100+10 0+10 0+0 ");
}

TEST_F(WaitingCaches, OfAnotherPathThatHasBecomeUsableFollow)
{
    constexpr uint32_t kOtherNbr = 0x0A000003;
    AddNbr();
    AddNbr(kOwnAddr, kOtherNbr);
    RSVP_SOCKET_PATH_NODE_S *path = Path(global);
    RSVP_SOCKET_PATH_NODE_S *other = Path(global, kOtherNbr);
    RSVP_AddCacheToSockPathNodeMsgTree(RSVP_CACHE_PATH_SEND, path, AddCache(1, RSVP_CACHE_PATH_SEND), local);
    RSVP_AddCacheToSockPathNodeMsgTree(RSVP_CACHE_PATH_SEND, other, AddCache(2, RSVP_CACHE_PATH_SEND), local);
    for (RSVP_SOCKET_PATH_NODE_S *each : {path, other}) {
        each->subState = RSVP_SOCK_PATH_USABLE;
        // The second start finds the job of the first path still there, and the second path has to
        // be served by that same job.
        EXPECT_EQ(RSVP_StartSocketPathSendCacheMsgJob(global, each, local), 0u);
    }
    // Counts the second path: the first slice serves the other one, so 1 is left, and the next
    // slice takes it.
    EXPECT_EQ(Slices(other), "1+0 0+0 ");
}

TEST_F(WaitingCaches, AreSentWhenTheServiceReportsThePathUsable)
{
    // With the link down the socket still registers, but the peer cannot be reached and its path
    // does not become usable.
    ab.Down();
    Register();
    RSVP_NBR_S *nbr = AddNbr();
    RunFor(1s);
    ASSERT_NE(Path(global)->subState, 1u);
    RSVP_CACHE_S *cache = AddCache(1, RSVP_CACHE_PATH_SEND);
    RSVP_AttachCacheToSocketPath(RSVP_MSG_PATH, cache, nbr, local);
    EXPECT_TRUE(AVL3_IsLinked(&cache->pathNode));
    ab.Up();
    RunFor(1s);
    EXPECT_EQ(Path(global)->subState, 1u);
    // An unlinked cache shows that the usable notice alone started the job; nothing in the test
    // starts it.
    EXPECT_FALSE(AVL3_IsLinked(&cache->pathNode));
    rsvp.ClearAssertions(); // of sending
}

TEST_F(SocketPaths, ThatNobodyRenewsAfterASwitchoverAreReleased)
{
    Register();
    AddNbr();
    const RSVP_SOCKET_PATH_KEY_S stale{kOwnAddr, 0x0A000003, kIfIndex};
    for (uint32_t n = 0; n < 400; n++) { // more than one slice
        const RSVP_SOCKET_PATH_KEY_S key{kOwnAddr, 0x0B000000 + n, kIfIndex};
        // These paths have no neighbour behind them, so nothing can renew them later.
        RSVP_CreateSocketPathForSocketCb(global, &key, local);
    }
    RSVP_CreateSocketPathForSocketCb(socket, &stale, local);
    RunFor(5s);
    // Raising the version makes every path that exists now count as not renewed, until the
    // smoothing job finds a neighbour for it.
    local->socket.SockPathVer++;
    EXPECT_EQ(RSVP_CreateSockPathSmoothJob(local), 0u);
    RunFor(10s);
    EXPECT_EQ(Path(global)->delayDelTimer + Path(socket)->delayDelTimer, 0u);
    // A path without a neighbour is not deleted at once but gets the same delay as one whose
    // neighbour went away.
    EXPECT_NE(Path(socket, stale.destAddr)->delayDelTimer, 0u);
    RunFor(31min);
    // Of 401 global paths only the one with a neighbour is left; of the two own paths, likewise
    // one.
    EXPECT_EQ(Count(global->sockPathTree), 1u);
    EXPECT_EQ(Count(socket->sockPathTree), 1u);
}

// Neighbours and caches come and go, sockets close, the service is lost, the link fails. Once it is quiet, each
// neighbour has its paths, and nothing else is left.
TEST_F(WaitingCaches, SurviveWhateverHappensToThePaths)
{
    auto random = [this](uint64_t limit) { return static_cast<uint32_t>(world.loop.Random() % limit); };
    std::map<std::pair<uint32_t, uint32_t>, RSVP_NBR_S *> nbrs;
    std::vector<RSVP_CACHE_S *> caches;
    uint16_t tunnel = 0;
    Register();
    for (uint32_t step = 0; step < 3000; step++) {
        const uint32_t localAddr = random(2) != 0 ? kOwnAddr : kSecondAddr;
        const uint32_t nbrAddr = kNbr + random(3);
        // A reference into the map: creating or deleting through it updates the entry, and null
        // means that there is no such neighbour. Other insertions into a std::map do not
        // invalidate it.
        RSVP_NBR_S *&nbr = nbrs[{localAddr, nbrAddr}];
        RSVP_SOCKET_CB_S *each = random(2) != 0 ? global : SocketOf(localAddr);
        switch (random(9)) {
        case 0:
            if (!nbr)
                nbr = AddNbr(localAddr, nbrAddr);
            break;
        case 1:
            // The caches belong to kNbr on kOwnAddr, so that neighbour has to stay while there are
            // any. As removal below leaves at least one cache, it stays for good after the first.
            if (nbr && (localAddr != kOwnAddr || nbrAddr != kNbr || caches.empty()))
                RSVP_DeleteNbr(&nbr, local);
            break;
        case 2:
        case 3: {
            RSVP_NBR_S *user = nbrs[{kOwnAddr, kNbr}];
            if (!user)
                break;
            const bool isPath = random(2) != 0;
            // At most 3000 numbers are used, so the 16-bit counter cannot wrap and repeat a key.
            caches.push_back(AddCache(tunnel++, isPath ? RSVP_CACHE_PATH_SEND : RSVP_CACHE_RESV_SEND));
            RSVP_AttachCacheToSocketPath(isPath ? RSVP_MSG_PATH : RSVP_MSG_RESV, caches.back(), user, local);
            break;
        }
        case 4:
            if (caches.size() > 1) {
                // Moves the chosen cache to the end, so that removing it from the vector shifts
                // nothing.
                std::swap(caches[random(caches.size())], caches.back());
                RSVP_RemoveCache(&caches.back(), local);
                caches.pop_back();
            }
            break;
        case 5:
            RSVP_RunMasterSocketFsm(each, RSVP_MSOCK_EV_CLOSE, local);
            break;
        case 6:
            // Loses the service in about one of 90 steps, some 33 times in all, so that paths have
            // time to settle in between.
            if (random(10) == 0) {
                RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
                RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_UP, local);
            }
            break;
        case 7:
            random(2) != 0 ? ab.Down() : ab.Up();
            break;
        default:
            // Mostly 10 minutes, which leaves delay timers running; now and then 31, which lets
            // them expire.
            RunFor(random(20) == 0 ? 31min : Loop::Time{10min});
        }
        // A pause of 0 to 9 ms can put the next step between a request and its answer.
        RunFor(std::chrono::milliseconds(random(10)));
    }
    ab.Up();
    // Longer than the 30-minute delay, so paths released in the last steps are gone as well.
    RunFor(2h);
    for (RSVP_SOCKET_CB_S *each : {global, SocketOf(kOwnAddr), SocketOf(kSecondAddr)})
        for (const RSVP_SOCKET_PATH_NODE_S &path : each->sockPathTree) {
            const uint32_t dest = path.key.destAddr;
            // A global path may serve a neighbour of either local address, an own path only one of
            // its socket's address. The lookups may add null entries, which the last loop skips.
            const bool isUsed = each == global ? nbrs[{kOwnAddr, dest}] || nbrs[{kSecondAddr, dest}]
                                               : nbrs[{each->ipAddr, dest}] != nullptr;
            EXPECT_TRUE(isUsed) << each->ipAddr << " " << dest;
            EXPECT_EQ(path.subState, dest == kNbr); // nobody has the other addresses
            EXPECT_EQ(Count(path.pathCacheTree) + Count(path.resvCacheTree), 0u) << each->ipAddr << " " << dest;
        }
    // The other direction: the loop above finds paths without a neighbour, this one neighbours
    // without a path.
    for (const auto &[key, nbr] : nbrs)
        if (nbr) {
            EXPECT_TRUE(Path(global, key.second));
            EXPECT_TRUE(Path(SocketOf(key.first), key.second));
        }
    rsvp.ClearAssertions(); // of sending
}

struct StandbyPaths : SocketPaths {
    StandbyPaths() : SocketPaths(RSVP_ROLE_SLAVE) {}
};

TEST_F(StandbyPaths, ComeAndGoWithTheBackupAlone)
{
    AddNbr();
    // A standby does not create paths for its neighbours; it waits for the records of the master.
    EXPECT_EQ(Path(socket), nullptr);
    const RSVP_SOCK_PATH_BACKUP_S record{
        .key = {kOwnAddr, kNbr, kIfIndex}, .sockHandle = kOwnAddr, .pathId = 7, .subState = 1, .pathInvalidType = 2};
    // The same record may arrive twice; the second time has to succeed as well.
    for (int i = 0; i < 2; i++)
        EXPECT_EQ(RSVP_BackupSocketPathForSocketCb(socket, &record, local), 0u);
    EXPECT_EQ(Path(socket)->pathId, 7u);
    EXPECT_EQ(RSVP_ReleaseSocketPathForSocketCb(socket, &record.key, local), 0u);
    // On the standby a release removes the path immediately, without the delay that the master
    // applies.
    EXPECT_EQ(Path(socket), nullptr);
}
