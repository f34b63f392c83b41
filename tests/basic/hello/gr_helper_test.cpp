// What no pair of lab routers shows of graceful restart: every step of the helper, the size of a slice, and the
// messages of other instances.
#include <gtest/gtest.h>

#include "basic/peers/rsvp_bas_cm.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "core/hello/rsvp_cor_gr.h"
#include "core/hello/rsvp_cor_gr_fsm.h"
#include "core/hello/rsvp_cor_gr_job.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/hello/rsvp_cor_hello_timer.h"
#include "include/rsvp_job_kind.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_job.h"
#include "lab/configure.h"

using namespace std::chrono_literals;

namespace
{
constexpr RSVP_NBR_KEY_S kC{0x0A000201, 0x0A000202};
constexpr uint32_t kIdOfB = 0x02020202, kIdOfC = 0x03030303;

// B, with LSPs from A to C.
struct Helper {
    // Restart support and hellos are configured before the LSPs are created. The neighbour is
    // looked up last, since it has to exist in B's tree once the 40 seconds have let the LSPs come
    // up.
    explicit Helper(size_t lsps, bool hasHello = false)
    {
        ConfigureAll(lab, GlobalConfig{.gracefulRestart = true, .recoverySeconds = 60});
        for (const char *name : {"B", "C"})
            ConfigureLinks(lab[name], InterfaceConfig{.hello = hasHello});
        lab["A"].tem.CreateMany({.to = "C"}, lsps);
        lab.RunFor(40s);
        nbr = RSVP_TreeFind(local->model.nbrTree, kC);
    }

    // The lab has to stay declared before local, whose initialiser reads from it. Both pointers
    // lead into the lab and are valid as long as the helper lives.
    Lab lab{"A-B-C"};
    RSVP_LOCAL_DATA_S *local = lab["B"].Master().Local();
    RSVP_NBR_S *nbr;
};
} // namespace

// Each step gets a fresh lab: the first input brings the machine into the state of the row, the
// second is the one under test. With input 1 and then 2, for example, the neighbour goes from
// Waiting to Helping with the action Recovering, which reads "HR" as the second entry of the
// second row.
TEST(GrHelper, TakesEveryInputInEveryState)
{
    // For inputs 1 to 15: the next state (Normal, Waiting, Helping), and the action (None, Self-refreshing, Recovering,
    // Aging, Delete) that stands afterwards.
    const struct {
        uint32_t enteredBy;
        const char *steps;
    } rows[] = {{5, "WS HR NN NN NN NN NN NN NN NN NN NN NN NN NN "},
                {1, "WS HR HR WS WS ND WS ND WS WS WS ND WS ND NN "},
                {2, "WS HR HR NA HR NA HR NA HR HR HR HR NA NA NN "}};
    for (const auto &row : rows) {
        std::string steps;
        for (uint32_t input = 1; input <= 15; input++) {
            Helper b(1);
            const Component::Scope scope(b.lab["B"].Master());
            RSVP_RunGrHelperFsm(kC, row.enteredBy, b.local);
            RSVP_RunGrHelperFsm(kC, input, b.local);
            const RSVP_NBR_GR_INFO_S &gr = b.nbr->gr;
            // State and action serve as indexes into the two texts, so their letters must follow
            // the numeric order of the values. A value of 0 shows as a question mark.
            steps += {"?NWH"[gr.state], "?NSRAD"[gr.action], ' '};
            // Each timer runs in exactly one state. One left over from an earlier state, or
            // missing in its own, fails here.
            EXPECT_EQ(gr.restartTimer != 0, gr.state == RSVP_GR_RECONNECTING);
            EXPECT_EQ(gr.recoveryTimer != 0, gr.state == RSVP_GR_RECOVERING);
        }
        EXPECT_EQ(steps, row.steps);
    }
}

TEST(GrHelper, TakesThePeersTimesOnlyWhenTheyAreLongEnough)
{
    Helper b(1);
    const Component::Scope scope(b.lab["B"].Master());
    RSVP_NBR_GR_INFO_S &gr = b.nbr->gr;
    // The peer's times count from 30000 and 1000 ms upwards. One millisecond less, and the helper
    // waits 40000 ms and helps for 60000 ms instead, the latter being the 60 seconds configured on
    // B.
    const struct {
        uint32_t restartMs, recoveryMs, waitedMs, helpedMs;
    } rows[] = {{29999, 999, 40000, 60000}, {30000, 1000, 30000, 1000}};
    // The second row goes on from where the first ended: losing the hello during recovery leads
    // back to waiting, and starts the restart timer anew with the peer's time.
    for (const auto &row : rows) {
        gr.peerRestartTime = row.restartMs;
        gr.peerRecoveryTime = row.recoveryMs;
        RSVP_RunGrHelperFsm(kC, RSVP_GR_IN_HELLO_LOST, b.local);
        EXPECT_EQ(APPTMR_GetRemainTime(b.local->frame.timerInst, gr.restartTimer), row.waitedMs);
        RSVP_RunGrHelperFsm(kC, RSVP_GR_IN_RESTARTED, b.local);
        EXPECT_EQ(APPTMR_GetRemainTime(b.local->frame.timerInst, gr.recoveryTimer), row.helpedMs);
    }
}

TEST(GrHelper, AgesThreeHundredLspsASlice)
{
    Helper b(301);
    const Component::Scope scope(b.lab["B"].Master());
    // Raising the version makes the existing LSPs look as if they had not been refreshed since the
    // recovery began.
    b.nbr->gr.version++;
    RSVP_JOB_CB_S byNodeId = RSVP_JobOfNbr(RSVP_JOB_NODE_ID_GR_AGING, b.nbr);
    EXPECT_EQ(RSVP_BkgdNodeIdGrAging(&byNodeId, b.local), RSVP_BKGD_COMPLETE);
    EXPECT_EQ(b.nbr->downPsbNum, 301u) << "none of them is being repaired";

    // The LSPs need another new version to be looked at again by the second job.
    b.nbr->gr.version++; // what was spared stands until the next recovery
    RSVP_JOB_CB_S job = RSVP_JobOfNbr(RSVP_JOB_GR_AGING, b.nbr);
    // The slice removes 300 of the 301 LSPs and asks to be continued, leaving one for the next
    // run.
    EXPECT_EQ(RSVP_BkgdGrAging(&job, b.local), RSVP_BKGD_CONTINUE);
    EXPECT_EQ(b.nbr->downPsbNum, 1u);
}

TEST(GrHelper, ActionByNodeIdDependsOnWhoSawItAndOnTheLinksOwnHello)
{
    // Self-refreshing is taken over when the link has no hello of its own, whereas aging is taken
    // even with one. Deleting is not taken in either row that asks for it, be it from this
    // instance or another.
    const struct {
        bool hasHello;
        bool isFromOtherInstance;
        uint8_t action;
        uint8_t taken;
    } rows[] = {{false, false, RSVP_GR_ACTION_SELF_REFRESHING, RSVP_GR_ACTION_SELF_REFRESHING},
                {true, false, RSVP_GR_ACTION_SELF_REFRESHING, RSVP_GR_ACTION_NONE},
                {true, false, RSVP_GR_ACTION_AGING, RSVP_GR_ACTION_AGING},
                {false, false, RSVP_GR_ACTION_DELETE_LSP, RSVP_GR_ACTION_NONE},
                {true, true, RSVP_GR_ACTION_SELF_REFRESHING, RSVP_GR_ACTION_NONE},
                {false, true, RSVP_GR_ACTION_DELETE_LSP, RSVP_GR_ACTION_NONE}};
    for (const auto &row : rows) {
        Helper b(1, row.hasHello);
        const Component::Scope scope(b.lab["B"].Master());
        // A notice names the neighbour by its node ID, so the link's neighbour must carry that of
        // C to be found.
        b.nbr->NbrNodeId = kIdOfC;
        const RSVP_GR_ACTION_NOTIFY_S notify{kIdOfC, kIdOfB, row.action};
        // The message has the two IDs in the opposite order to the structure above: B first, then
        // C.
        const Bytes value = Fields().U32(kIdOfB).U32(kIdOfC).U8(row.action).bytes;
        const RSVP_PEER_TLV_S tlv{.value = {value.data(), value.data() + value.size(), true}};
        if (row.isFromOtherInstance)
            RSVP_ProcNotifyGrActionMsg(&tlv, b.local);
        else
            RSVP_NotifyGrAction(&notify, b.local);
        EXPECT_EQ(b.nbr->gr.action, row.taken) << &row - rows;
    }
}

TEST(GrHelper, TakesNeighbourUpdatesOnlyFromARegisteredInstance)
{
    Helper b(1);
    const Component::Scope scope(b.lab["B"].Master());
    RSVP_DI_RSVP_CB_S other{.pid = 77, .cmptState = RSVP_CMPT_AVAILABLE, .inst = b.local->peers.tem.inst};
    RSVP_ListPushBack(b.local->peers.rsvpList, &other);
    // Builds a message of a 12-byte header, whose first two bytes hold the whole length, an
    // optional sender and one update. It answers whether the node ID of the update is known
    // afterwards.
    const auto knowsAfter = [&](uint32_t sender, uint16_t operation) {
        Fields tlvs;
        if (sender != 0)
            tlvs.Tlv(1, Fields().Zeros(8).U32(sender));
        tlvs.Tlv(operation, Fields().U32(1).U32(2).U32(0x09090909));
        const Fields msg = Fields().U16(static_cast<uint32_t>(12 + tlvs.bytes.size())).Zeros(10).Add(tlvs);
        RSVP_ProcRsvpDiUpdateNbrMsg(msg.bytes.data(), b.local);
        return RSVP_TreeFind(b.local->hello.nodeIdNbrTree, 0x09090909) != nullptr;
    };
    EXPECT_FALSE(knowsAfter(77, 12));
    other.cmptState = RSVP_CMPT_REGISTERED;
    EXPECT_FALSE(knowsAfter(0, 12));
    EXPECT_FALSE(knowsAfter(78, 12));
    EXPECT_TRUE(knowsAfter(77, 12));
    // Operation 12 added the neighbour and 13 takes it away again, so this check relies on the one
    // before.
    EXPECT_FALSE(knowsAfter(77, 13));
    // The entry lives on the stack and is destroyed before the lab, so it must leave the list
    // first.
    RSVP_ListRemove(b.local->peers.rsvpList, &other);
}

TEST(HelloRefresh, ReachesEveryPeerThatIsUpInSlices)
{
    Helper b(1, true);
    b.lab.RunFor(1500ms); // between two expiries
    b.lab.Packets("C");
    {
        const Component::Scope scope(b.lab["B"].Master());
        // With one neighbour per run, the job needs several slices to reach both entries for C,
        // the one on the link and the one by node ID.
        b.local->hello.helloPerRun = 1;
        b.nbr->hello.isRequestAnswered = 0;
        RSVP_TreeFind(b.local->hello.nodeIdNbrTree, kIdOfC)->hello.isRequestAnswered = 0;
        EXPECT_EQ(RSVP_CreateHelloRefreshJob(b.local), RSVP_OK);
    }
    // The job was merely created above; it runs here, after the scope has been left. The time is
    // short enough that no regular hello mixes in.
    b.lab.RunFor(50ms);
    EXPECT_EQ(b.lab.Packets("C"), "B > C  Hello  request\n" // on the link, and between the LSR-IDs
                                  "B > C  Hello  request\n"
                                  "C > B  Hello  answer\n"
                                  "C > B  Hello  answer\n");
}
