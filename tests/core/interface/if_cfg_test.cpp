// RSVP and TE on interfaces, as they are configured.
#include "core/interface/rsvp_cor_if_cfg.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "core/interface/rsvp_cor_if_enable.h"
#include "core/reliable/rsvp_cor_auth_record.h"
#include "include/rsvp_type_auth.h"
#include "platform/bytes.h"
#include "platform/config.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

class InterfaceConfigTest : public SocketTest
{
  protected:
    InterfaceConfigTest()
    {
        a.Deploy(rsvp);
        ifEntry->rsvpEnable = 0;
        ifEntry->ownerPid = 0xFFFFFFFF;
        StoreBe32(rsvpRecord.data(), kIfIndex);
        StoreBe32(&rsvpRecord[487], 0x101); // its low byte counts
        rsvpRecord[492] = 2;                // no BFD: only 1 allows it
        StoreBe32(&rsvpRecord[495], 3);
        StoreBe32(teRecord.data(), kIfIndex);
        teRecord[20] = 1;
    }
    std::vector<uint8_t> rsvpRecord = std::vector<uint8_t>(499);
    std::vector<uint8_t> teRecord = std::vector<uint8_t>(25);
};

TEST_F(InterfaceConfigTest, OpensTheSocketsOfTheInterface)
{
    Register();
    EXPECT_EQ(socket->sockState, RSVP_MSOCK_CLOSED);
    EXPECT_EQ(RSVP_ProcIfConfig(rsvpRecord.data(), CMF_OP_REFRESH, local), 0u);
    EXPECT_EQ(RSVP_CfgTeLinkOnInterface(teRecord.data(), CMF_OP_CREATE, local), 0u);
    RunFor(1s);
    EXPECT_EQ(ifEntry->ownerPid, rsvp.Pid()) << "as the deployment says";
    EXPECT_EQ(socket->sockState, RSVP_MSOCK_READY);
    EXPECT_EQ(ifEntry->sockBindState, RSVP_BINDSOCK_BOUND);
    EXPECT_EQ(ifEntry->rsvpEnable + ifEntry->teLinkEnable + ifEntry->mplsTeEnable, 3);
    EXPECT_EQ(ifEntry->MplsMtu, 1500u) << "none is stored";
    EXPECT_EQ(ifEntry->uiBfdSupport, 0u);
    EXPECT_EQ(ifEntry->resvMsgIdReuse, 1u);
    EXPECT_EQ(ifEntry->slotId, 3u);
    EXPECT_EQ(RSVP_EnableRsvpProtocol(kIfIndex, local), RSVP_EXISTS);
}

TEST_F(InterfaceConfigTest, TakesTheStoredMplsMtu)
{
    Register();
    a.config.Db().Put(1059, BeWords({kIfIndex + 1, 1300}));
    a.config.Db().Put(1059, BeWords({kIfIndex, 1400}));
    EXPECT_EQ(RSVP_CfgTeLinkOnInterface(teRecord.data(), CMF_OP_CREATE, local), 0u);
    EXPECT_EQ(ifEntry->MplsMtu, 1400u);
}

TEST_F(InterfaceConfigTest, OnlyChangesMarksOnTheStandby)
{
    Register();
    local->RsvpWorkMode = RSVP_ROLE_SLAVE;
    EXPECT_EQ(RSVP_ProcIfConfig(rsvpRecord.data(), CMF_OP_SET, local), 0u);
    EXPECT_EQ(RSVP_CfgTeLinkOnInterface(teRecord.data(), CMF_OP_SET, local), 0u);
    RunFor(1s);
    EXPECT_EQ(socket->sockState, RSVP_MSOCK_CLOSED);
    ifEntry->IfFlag = RSVP_IF_TASK_MTU;
    EXPECT_EQ(RSVP_ProcIfConfig(rsvpRecord.data(), CMF_OP_DELETE, local), 0u);
    EXPECT_EQ(RSVP_CfgTeLinkOnInterface(teRecord.data(), CMF_OP_DELETE, local), 0u);
    EXPECT_EQ(ifEntry->IfFlag, uint32_t{RSVP_IF_TASK_DISABLE});
    EXPECT_EQ(local->peers.HaIfBatchTaskCnt, 1u) << "one interface, however much is disabled on it";
    EXPECT_EQ(ifEntry->rsvpEnable + ifEntry->teLinkEnable, 0);
    local->RsvpWorkMode = RSVP_ROLE_MASTER;
}

TEST_F(InterfaceConfigTest, MtuOfLspsIsTheSmallerOneUnlessTheyAreIndependent)
{
    for (auto [link, mpls, isIndependent, effective] : {std::array{1500u, 0u, 0u, 1500u},
                                                        {1500, 1400, 0, 1400},
                                                        {1500, 9000, 0, 1500},
                                                        {1500, 9000, 1, 9000},
                                                        {1500, 0, 1, 1500}}) {
        ifEntry->IfMtu = link;
        ifEntry->MplsMtu = mpls;
        local->interface.MtuIndependent = static_cast<uint8_t>(isIndependent);
        EXPECT_EQ(RSVP_EffectiveMtu(ifEntry, local), effective);
    }
}

TEST(AuthRecord, IsReadFromItsBytes)
{
    World world;
    std::vector<uint8_t> bytes(RSVP_AUTH_REC_SIZE);
    bytes[0] = 'k';
    bytes[433] = 1; // hour, minutes, seconds
    bytes[434] = 2;
    bytes[435] = 3;
    bytes[436] = 64;             // window
    StoreBe32(&bytes[437], 1);   // handshake
    StoreBe32(&bytes[445], 256); // keychain
    const RSVP_AUTH_REC_S record(bytes.data());
    EXPECT_STREQ(record.auth.keyText, "k");
    EXPECT_EQ(record.auth.uiAuthLifeTime, 3723u);
    EXPECT_EQ(record.auth.windowSize, 64u);
    EXPECT_EQ(record.auth.handshake, 1u);
    EXPECT_EQ(record.hasKey, 0u);
    EXPECT_EQ(record.hasKeychain, 256u);
}
