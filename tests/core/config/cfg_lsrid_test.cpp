// The LSR-ID and its address record.
#include "core/config/rsvp_cor_cfg_lsrid.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "core/peers/rsvp_cor_ha_job.h"
#include "platform/bytes.h"
#include "platform/config.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

class LsrIdConfig : public SocketTest
{
  protected:
    static constexpr uint32_t kNewId = 0x05050505;

    LsrIdConfig() { RSVP_ProcCfgLsrId(kLsrId, 0, local); }

    bool IsInList(uint32_t ifIndex, uint32_t address) const
    {
        for (const RSVP_ADDR_S &addr : RSVP_FindIfEntry(ifIndex, local)->addrList)
            if (addr.address == address)
                return true;
        return false;
    }
};

TEST_F(LsrIdConfig, ChangesWithItsSocket)
{
    Register();
    EXPECT_TRUE(IsInList(RSVP_DEFAULT_IF, kLsrId));
    EXPECT_EQ(RSVP_ProcCfgLsrId(kNewId, 0, local), 0u);
    RunFor(1s);
    EXPECT_EQ(local->LsrId, kNewId);
    EXPECT_EQ(SocketOf(kLsrId), nullptr);
    EXPECT_EQ(SocketOf(kNewId)->sockState, RSVP_MSOCK_READY);
    EXPECT_TRUE(IsInList(RSVP_DEFAULT_IF, kNewId));

    const uint32_t socketId = SocketOf(kNewId)->socketId;
    EXPECT_EQ(RSVP_ProcCfgLsrId(kNewId, 0, local), 0u); // once more
    RunFor(1s);
    EXPECT_EQ(SocketOf(kNewId)->socketId, socketId);

    EXPECT_EQ(RSVP_ProcCfgLsrId(0, 0, local), 0u);
    RunFor(1s);
    EXPECT_EQ(SocketOf(kNewId), nullptr);
}

TEST_F(LsrIdConfig, BorrowsTheAddressOfALoopback)
{
    RSVP_IFENTRY_S *loopback = nullptr;
    ASSERT_EQ(RSVP_CreateIfEntry(7, &loopback, local), 0u);
    loopback->ucIfPhyType = RSVP_IF_LOOPBACK;
    AddAddr(kNewId, loopback);
    EXPECT_EQ(RSVP_ProcCfgLsrId(kNewId, 0, local), 0u);
    EXPECT_TRUE(IsInList(RSVP_DEFAULT_IF, kNewId));
    EXPECT_FALSE(IsInList(7, kNewId));
    EXPECT_EQ(RSVP_AddrOfSocket(SocketOf(kNewId))->conflictIfIndex, 7u);
}

TEST_F(LsrIdConfig, ChangeIsOnlyMarkedOnTheSlave)
{
    local->RsvpWorkMode = RSVP_ROLE_SLAVE;
    EXPECT_EQ(RSVP_ProcCfgLsrId(kNewId, 0, local), 0u);
    EXPECT_EQ(local->peers.HaBatchTaskFlags, RSVP_TASK_LSR_ID);
    EXPECT_EQ(local->LsrId, kNewId);
    EXPECT_NE(SocketOf(kNewId), nullptr);
    local->RsvpWorkMode = RSVP_ROLE_MASTER;
}

TEST_F(LsrIdConfig, RecordAlsoSaysWhatAnEgressAdvertises)
{
    constexpr uint32_t kRealLabel = 0xFFFFFFFF;
    uint8_t record[18] = {};
    StoreBe32(&record[12], kNewId);
    for (auto [type, label] : {std::pair{0u, 0u}, {1u, 3u}, {2u, kRealLabel}, {5u, kRealLabel}}) { // 5: none
        StoreBe32(&record[4], type);
        EXPECT_EQ(RSVP_CfgDamLabelAdvertiseFromRestore(record, CMF_OP_SET, local), 0u);
        EXPECT_EQ(local->resv.egressLabel, label);
    }
    EXPECT_EQ(local->LsrId, kNewId);
    EXPECT_EQ(RSVP_CfgDamLabelAdvertiseFromCmd(record, CMF_OP_DELETE, local), 0u);
    EXPECT_EQ(local->LsrId, 0u);
}
