// What the instance says to its supervisor.
#include "basic/peers/rsvp_bas_mmgr_ssp.h"

#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_result.h"
#include "tests/support/instance.h"

namespace
{
constexpr uint32_t kSubscribe = 0x000E0000;
constexpr uint32_t kUnsubscribe = 0x000F0000;
constexpr uint32_t kStartWorkRsp = 0x80080000;
} // namespace

class SupervisorChannel : public InstanceTest
{
  protected:
    uint32_t Merge(uint32_t newOp, uint32_t oldOp)
    {
        return RSVP_SspProcMsgMergeCallBack(nullptr, newOp, nullptr, oldOp, nullptr, local);
    }
    uint32_t Queued()
    {
        MmgrInfo info = {};
        APPMMGR_GetInstanceInfo(&info, local->peers.sspInst, local);
        return info.queued;
    }
};

TEST_F(SupervisorChannel, MergesSubscriptionsAndNeverAnswers)
{
    const RSVP_SSP_CTRL_MSG_S answer = {.uiBusinessType = 1};
    const RSVP_SSP_CTRL_MSG_S peer7 = {.uiBusinessType = 2, .uiTargetId = 7};
    const RSVP_SSP_CTRL_MSG_S peer8 = {.uiBusinessType = 2, .uiTargetId = 8};
    EXPECT_EQ(RSVP_SspCompareMsgCallBack(nullptr, &peer7, &peer7), 0);
    EXPECT_EQ(RSVP_SspCompareMsgCallBack(nullptr, &peer7, &peer8), -1);
    EXPECT_EQ(RSVP_SspCompareMsgCallBack(nullptr, &answer, &peer7), -1);
    EXPECT_EQ(RSVP_SspCompareMsgCallBack(nullptr, &answer, &answer), 1);

    EXPECT_EQ(Merge(kSubscribe, kSubscribe), MMGR_MERGE);
    EXPECT_EQ(Merge(kUnsubscribe, kSubscribe), MMGR_MERGE);
    EXPECT_EQ(Merge(kSubscribe, kUnsubscribe), MMGR_KEEP_BOTH);
    EXPECT_EQ(Merge(kStartWorkRsp, kStartWorkRsp), MMGR_KEEP_BOTH);
}

TEST_F(SupervisorChannel, KnowsItsOwnAnswers)
{
    for (uint32_t type : {8u, 9u, 10u, 22u}) {
        EXPECT_EQ(RSVP_SspIsRspMsgCallBack(nullptr, 0x80000000 | type << 16, nullptr, local), 0u);
        EXPECT_EQ(RSVP_SspIsRspMsgCallBack(nullptr, type << 16, nullptr, local), 1000u);
    }
    RSVP_SSP_CTRL_MSG_S body = {};
    uint16_t length = 0;
    EXPECT_EQ(RSVP_SspPackMsgCallBack(nullptr, 11 << 16, &body, 0, nullptr, 0, &length, local), 0u);
}

TEST_F(SupervisorChannel, RefusesWhatItCannotSay)
{
    EXPECT_EQ(RSVP_ReliableSendCtrlMsgToSsp(164, RSVP_SSP_OWN, 0, 1, 0, local), 10000u);
    EXPECT_EQ(RSVP_ReliableSendCtrlMsgToSsp(HAF_START_WORK, 3, 0, 1, 0, local), 10000u);
    rsvp.ClearAssertions();
    EXPECT_EQ(Queued(), 0u);
    EXPECT_EQ(RSVP_ReliableSendCtrlMsgToSsp(HAF_START_WORK, RSVP_SSP_ANSWER, 0, 1, 0, local), 0u);
    EXPECT_EQ(Queued(), 1u);

    rsvp.FailAllocation(1); // a request as short as this one has a place in reserve
    EXPECT_EQ(RSVP_ReliableSendCtrlMsgToSsp(HAF_START_WORK, RSVP_SSP_ANSWER, 0, 1, 0, local), 0u);
    EXPECT_EQ(Queued(), 2u);
}

// Every channel is created with the values that its peer expects.
TEST_F(SupervisorChannel, AndAllOthersHaveTheirOwnParameters)
{
    struct Row {
        const char *name;
        RSVP_CHANNEL_KIND kind;
        uint32_t ownId, sendOption;
        uint16_t channel, maxMessage;
        uint32_t keepaliveType, keepaliveMs, timeoutType, timeoutMs;
        const char *sequences;
    };
    const uint32_t pid = local->RsvpPid;
    const uint32_t cid = local->RsvpCid;
    const Row rows[] = {
        {"supervisor", RSVP_CHANNEL_SSP, 0xFFFFFFFF, 16, 32, 0, 276, 30000, 277, 90000, "1:12 "},
        {"tem", RSVP_CHANNEL_TEM, pid, 6, 0x312, 0, 276, 30000, 277, 90000, "1:8 2:8 3:4 4:8 5:2 "},
        {"lsc", RSVP_CHANNEL_LSC, pid, 6, 0x303, 0, 276, 30000, 277, 90000, "1:8 2:8 3:4 4:8 "},
        {"cspf", RSVP_CHANNEL_CSPF, pid, 6, 0x316, 8000, 0, 0, 0, 0, "1:8 "},
        {"rm", RSVP_CHANNEL_RM, pid, 6, 0x300, 0, 0, 0, 0, 0, "1:8 "},
        {"ifm", RSVP_CHANNEL_IFM, pid, 6, 0x309, 0, 276, 0, 277, 0, "1:8 "},
        {"bfd", RSVP_CHANNEL_BFD, pid, 6, 0x30C, 0, 276, 30000, 277, 90000, "1:12 2:8 "},
        {"gfd", RSVP_CHANNEL_GFD, pid, 6, 0x30B, 0, 276, 30000, 277, 90000, "1:8 "},
        {"socket", RSVP_CHANNEL_SOCKET, cid, 6, 0x308, 0, 276, 0, 277, 0, "1:12 "},
        {"dix", RSVP_CHANNEL_DIX, pid, 6, 0x402, 8000, 0, 0, 0, 0, "1:8 "},
        {"instance", RSVP_CHANNEL_INSTANCE, pid, 6, 0x313, 0, 276, 30000, 277, 90000, "1:8 2:8 4:4 5:2 3:8 "},
        {"to the slave", RSVP_CHANNEL_HAI_MASTER, cid, 6, 0x332, 0, 276, 30000, 65535, 0, "1:8 2:8 4:4 "},
        {"to the master", RSVP_CHANNEL_HAI_SLAVE, cid, 6, 0x332, 0, 65535, 0, 277, 90000, "1:8 3:8 5:10 "},
    };
    for (const Row &row : rows) {
        SCOPED_TRACE(row.name);
        RSVP_MMGR_INST_PARAM_S param;
        RSVP_SetChannelParam(row.kind, 77, {}, &param, local);
        EXPECT_EQ(param.ownId, row.ownId);
        EXPECT_EQ(param.peerId, 77u);
        EXPECT_EQ(param.sendOption, row.sendOption);
        EXPECT_EQ(param.channel, row.channel);
        EXPECT_EQ(param.maxMessage, row.maxMessage);
        EXPECT_EQ(param.keepaliveType, row.keepaliveType);
        EXPECT_EQ(param.keepaliveMs, row.keepaliveMs);
        EXPECT_EQ(param.timeoutType, row.timeoutType);
        EXPECT_EQ(param.timeoutMs, row.timeoutMs);
        std::string sequences;
        for (uint32_t i = 0; i < param.seqTypeCount; i++)
            sequences += std::to_string(param.seqTypes[i].id) + ":" + std::to_string(param.seqTypes[i].flags) + " ";
        EXPECT_EQ(sequences, row.sequences);
    }
}
