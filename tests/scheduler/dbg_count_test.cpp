// Which counter a message raises, and the texts of states.
#include "scheduler/rsvp_bas_dbg_count.h"

#include <numeric>

#include "include/rsvp_object.h"
#include "include/rsvp_type_nbr.h"
#include "tests/support/model.h"

using Counting = ModelTest;

TEST_F(Counting, EachTypeRaisesItsCounterAndTheTotal)
{
    using Count = RSVP_PKT_COUNT_S;
    // A null member pointer marks a message type that raises the total and no counter of its own.
    static constexpr uint32_t Count::*kTotalOnly = nullptr;
    // Received and sent have their own columns for P2P because types 40 and 0 count as other on
    // receipt, but just in the total when sent.
    static constexpr struct {
        uint32_t msgType;
        uint32_t Count::*p2pReceived;
        uint32_t Count::*p2pSent;
        uint32_t Count::*p2mp; // both directions
    } kRows[] = {
        {RSVP_MSG_PATH, &Count::path, &Count::path, &Count::path},
        {RSVP_MSG_RESVCONF, &Count::resvConf, &Count::resvConf, &Count::resvConf},
        {RSVP_MSG_RECOVERY_PATH, &Count::recoveryPath, &Count::recoveryPath, &Count::recoveryPath},
        {RSVP_MSG_NOTIFY, &Count::notify, &Count::notify, kTotalOnly},
        {RSVP_MSG_BUNDLE, kTotalOnly, kTotalOnly, kTotalOnly},
        {RSVP_MSG_HELLO, kTotalOnly, kTotalOnly, kTotalOnly},
        {40, &Count::other, kTotalOnly, kTotalOnly},
        {0, &Count::other, kTotalOnly, kTotalOnly},
    };
    for (const auto &row : kRows) {
        SCOPED_TRACE(row.msgType);
        RSVP_LOCAL_INTAKE_S &intake = local->intake;
        // Cleared for each row, so that the values of 1 expected below come from this row alone.
        intake.p2pCount = intake.p2mpCount = {};
        RSVP_IncrP2pPktRcvNo(row.msgType, local);
        RSVP_IncrP2mpPktRcvNo(row.msgType, local);
        RSVP_IncrP2pPktSndNo(row.msgType, nullptr, local);
        RSVP_IncrP2mpPktSndNo(row.msgType, nullptr, local);
        auto expect = [](Count &count, uint32_t Count::*counter) {
            EXPECT_EQ(count.total, 1u);
            if (counter) {
                EXPECT_EQ(count.*counter, 1u);
            }
            // Reads the structure as an array of words that starts at total, which holds as long
            // as total comes first and all members are of its type. The sum shows that nothing
            // else was raised: a Path gives total 1 + path 1 = 2, a Hello just 1.
            const auto *words = &count.total;
            EXPECT_EQ(std::accumulate(words, words + sizeof(count) / sizeof(*words), 0u), counter ? 2u : 1u);
        };
        expect(intake.p2pCount.received, row.p2pReceived);
        expect(intake.p2pCount.sent, row.p2pSent);
        expect(intake.p2mpCount.received, row.p2mp);
        expect(intake.p2mpCount.sent, row.p2mp);
    }
}

TEST_F(Counting, MarkedPathsAndRetransmissionsCountOnTheirOwn)
{
    RSVP_CACHE_S cache{};
    // The mark moves a sent Path from path to grPath; it is not counted in both.
    cache.isMarked = 1;
    RSVP_IncrP2pPktSndNo(RSVP_MSG_PATH, &cache, local);
    EXPECT_EQ(local->intake.p2pCount.sent.grPath, 1u);
    EXPECT_EQ(local->intake.p2pCount.sent.path, 0u);

    RSVP_IncrP2mpRetransSndNo(RSVP_MSG_NOTIFY, local);
    // An Ack has no counter checked here but raises the total, hence 2 in total and 1 for notify.
    RSVP_IncrP2mpRetransSndNo(RSVP_MSG_ACK, local);
    EXPECT_EQ(local->intake.p2mpCount.retransSent.total, 2u);
    EXPECT_EQ(local->intake.p2mpCount.retransSent.notify, 1u);
    // One more would wrap this value to 0.
    local->intake.p2pCount.retransAcked.total = 0xFFFFFFFF;
    RSVP_IncrP2pRetransAckNo(RSVP_MSG_SREFRESH, local);
    EXPECT_EQ(local->intake.p2pCount.retransAcked.total, 0xFFFFFFFF); // stays at its end
}

TEST_F(Counting, BlocksOfANeighbour)
{
    for (uint16_t tunnel = 1; tunnel <= 3; tunnel++) {
        RSVP_PSB_S *psb = AddPsb({.tunnel = tunnel});
        LinkHops(psb);
        // The third tunnel gets no reservation, so the previous hop has 3 path blocks and the next
        // hop 2 reservation blocks.
        if (tunnel != 3)
            Connect(psb);
    }
    // A value that no count here can have, so a function that fails to write its result is
    // noticed.
    uint32_t count = 99;
    RSVP_GetPsbNumber(Nbr(kPrevHop), &count, local);
    EXPECT_EQ(count, 3u);
    RSVP_GetRsbNumber(Nbr(kNextHop), &count, local);
    EXPECT_EQ(count, 2u);
    // Path blocks belong to the neighbour they came from, so the next hop has none.
    RSVP_GetPsbNumber(Nbr(kNextHop), &count, local);
    EXPECT_EQ(count, 0u);
}

TEST_F(Counting, StatesHaveTexts)
{
    char text[RSVP_STATE_TEXT_SIZE];
    uint32_t code = 3;
    RSVP_GetBackupCommState(0, &code, local);
    RSVP_ParseHaNsrSmthStateString(code, text);
    EXPECT_STREQ(text, "INVALID");
    std::string texts;
    for (uint32_t state = 1; state <= 6; state++) {
        // The text is found in two steps, from state to code and from code to text.
        RSVP_GetBackupCommState(state, &code, local);
        RSVP_ParseHaNsrSmthStateString(code, text);
        texts.append(text).append(" ");
    }
    EXPECT_EQ(texts, "NOT_PROTECT WAIT_BATCH_BAK_ACK BATCH_BAK WAIT_END_ACK PROTECT REQ_VERIFY ");
    // While verifying, state 3 gets a code of its own instead of the one for BATCH_BAK.
    local->backup.isVerifying = 1;
    RSVP_GetBackupCommState(3, &code, local);
    EXPECT_EQ(code, 47u);
    // The known states end at 6, so 7 must raise an assertion, which is taken here.
    RSVP_GetBackupCommState(7, &code, local);
    EXPECT_EQ(TakeAssertions(), 1u);

    texts.clear();
    // Runs one past each end: 1 to 8 have names, 0 and 9 give STATE_INVALID.
    for (uint32_t state = 0; state <= 9; state++) {
        RSVP_ParseActiveSmthStateString(state, text);
        texts.append(text).append(" ");
    }
    EXPECT_EQ(texts, "STATE_INVALID INIT SMOOTH_BEGINING SMOOTHING SMOOTH_ENDING VERIFICATION_BEGINING VERIFING "
                     "VERIFICATION_ENDING NORMAL STATE_INVALID ");
}
