// Messages on their way from the host to whoever takes them.
#include "scheduler/rsvp_sch_recv.h"

#include <random>

#include "platform/host.h"
#include "tests/support/instance.h"

using namespace std::chrono_literals;

namespace
{
std::vector<uint32_t> g_lengths; // of the sub-messages that were handed on
uint32_t Collect(const uint8_t *sub, RSVP_LOCAL_DATA_S *)
{
    g_lengths.push_back(static_cast<uint32_t>(sub[0] << 8 | sub[1]));
    return static_cast<uint32_t>(g_lengths.size());
}
} // namespace

class Receive : public InstanceTest
{
  protected:
    // From a peer, through the host.
    void Send(uint16_t channel, std::initializer_list<uint8_t> bytes)
    {
        peer.Send(rsvp.Cid(), channel, bytes);
        loop.RunReady();
    }
    std::vector<std::vector<uint8_t>> answers;
    Component &peer =
        router.Add({.onMessage = [this](const uint8_t *msg) { answers.emplace_back(msg, msg + DMS_MsgLenGet(msg)); }});
};

TEST_F(Receive, HandsOnOnlySubMessagesThatFit)
{
    const struct {
        const char *name;
        std::vector<uint8_t> bytes;
        std::vector<uint32_t> lengths;
    } rows[] = {
        {"two", {0, 4, 0, 0, 0, 5, 0, 0, 0}, {4, 5}},
        {"second too long", {0, 4, 0, 0, 0, 6, 0, 0, 0}, {4}},
        {"first too long", {0, 9, 0, 0}, {}},
        {"no length", {0, 0, 0, 0}, {}},
        {"shorter than its head", {0, 3, 0, 0, 4, 0}, {}},
        {"rest too short", {0, 4, 0, 0, 0, 1, 0}, {4}},
        {"padding", {0, 4, 0, 0, 0, 0, 0, 0}, {4}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        uint8_t *msg = DMS_MsgAllocWithCategory(1, static_cast<uint32_t>(row.bytes.size()), 1);
        std::copy(row.bytes.begin(), row.bytes.end(), msg);
        g_lengths.clear();
        EXPECT_EQ(RSVP_IterProcMsg(msg, Collect, local), row.lengths.size());
        EXPECT_EQ(g_lengths, row.lengths);
        DMS_MsgFree(msg);
    }
    EXPECT_EQ(rsvp.Assertions().size(), 1u); // "no length"; behind other sub-messages it is padding
    rsvp.ClearAssertions();
}

TEST_F(Receive, ClearsTheDebugContextAlsoAfterARefusal)
{
    for (uint16_t channel : std::initializer_list<uint16_t>{0x0000, 0x0024, 0x0300, 0x03FF, 0x0407, 0x0900}) {
        SCOPED_TRACE(channel);
        uint32_t before = local->frame.rcvMsgCount;
        local->frame.dbgContext = {.sessionId = 1, .flags = RSVP_DBGCTX_ALL | 0x100};
        Send(channel, {0, 4, 0, 99});
        EXPECT_EQ(local->frame.rcvMsgCount, before + 1);
        EXPECT_EQ(local->frame.dbgContext.flags, 0x100u);
        EXPECT_EQ(local->frame.dbgContext.sessionId, 0u);
    }
}

// Whatever its kind and content: no message does harm, cut short or not.
TEST_F(Receive, SurvivesAnyMessage)
{
    static constexpr uint8_t kNone = 255;
    std::minstd_rand random(1);
    auto post = [&](uint32_t receiveId, uint8_t interface, uint8_t subInterface) {
        for (uint32_t length = 1; length <= 40; length += 3) {
            std::vector<uint8_t> bytes(length);
            for (uint8_t &byte : bytes)
                byte = static_cast<uint8_t>(random() % 2 == 0 ? random() : random() % 4);
            if (length > 1 && random() % 2 == 0) { // a whole sub-message
                bytes[0] = 0;
                bytes[1] = static_cast<uint8_t>(length);
            }
            EXPECT_TRUE(loop.Post(rsvp.Cid(), receiveId, interface, subInterface, peer.Cid(), bytes));
            loop.RunReady();
        }
    };
    for (uint32_t receiveId : {DMS_IID_TIMER, DMS_IID_FLOW_RELEASE, DMS_IID_PIPE})
        post(receiveId, kNone, kNone);
    for (uint8_t interface : std::initializer_list<uint8_t>{0, 3, 4})
        for (uint8_t subInterface = 0; subInterface < 110; subInterface++)
            post(DMS_IID_ORDINARY, interface, subInterface);
    rsvp.ClearAssertions(); // some are reported, and features that are not there yet
}

TEST_F(Receive, AcknowledgesAndAppliesTheLoadLevelMeantForIt)
{
    auto cid = [this](int shift) { return static_cast<uint8_t>(rsvp.Cid() >> shift); };
    auto level = [&](uint8_t value, uint8_t lastCidByte) {
        Send(0x0024, {0, 20, 0, 150, 0, 0, 0, 0, 0, 6, 0, 8, 0, 0, 0, value, cid(24), cid(16), cid(8), lastCidByte});
        return local->frame.CPUOverload;
    };
    EXPECT_EQ(level(3, cid(0)), 0u); // not enabled
    local->frame.CPUOverloadCtrlFlag = 1;
    EXPECT_EQ(level(3, cid(0)), 3u);
    EXPECT_EQ(level(4, static_cast<uint8_t>(cid(0) + 1)), 3u); // another component
    EXPECT_EQ(level(6, cid(0)), 3u);                           // no such level
    ASSERT_EQ(answers.size(), 4u);
    EXPECT_EQ(answers[0].size(), 20u);
    EXPECT_EQ(answers[0][2], 0x80);

    Send(0x0024, {0, 21, 0, 150, 0, 0, 0, 0, 0, 6, 0, 8, 0, 0, 0, 5, 0, 0, 0, 0}); // claims more than came
    Send(0x0024, {0, 0, 0, 150});
    EXPECT_EQ(answers.size(), 4u);
    EXPECT_EQ(rsvp.Assertions().size(), 0u);
}

TEST_F(Receive, FlowReleaseForAnUnknownPeerIsRefused)
{
    EXPECT_EQ(RSVP_VisitMmgrInstanceByPid(
                  4711, [](MmgrInst *, RSVP_LOCAL_DATA_S *) { return 0u; }, local),
              RSVP_ERR);
    EXPECT_EQ(RSVP_GetMmgrInstanceByPid(4711, local), nullptr);
    EXPECT_EQ(RSVP_RecvProc(nullptr, local), RSVP_ERR);
    rsvp.ClearAssertions();
}
