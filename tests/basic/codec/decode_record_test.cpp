#include "basic/codec/rsvp_bas_decode_record.h"

#include "tests/basic/codec/codec_test.h"

using RecordTest = CodecTest;

TEST_F(RecordTest, ReleasesWhateverAMessageHolds) // the fixture ends with a check that nothing is left
{
    for (uint32_t msgType : {1, 2, 3, 4, 5, 6, 7, 13, 15, 20, 21, 25, 26, 30}) {
        SCOPED_TRACE(msgType);
        RSVP_MSG_OWNER msg = RSVP_NewMsg(msgType, local);
        AddUnknown(msg.get(), 210, 12);
        if (auto *leaves = RSVP_GetS2LDescListPointer(msg.get(), msgType)) {
            AddLeaf(*leaves, 1, NewEro({EroHop(1)}));
            AddLeaf(*leaves, 2, nullptr);
        }
        if (auto *flows = RSVP_GetFlowDescListPointer(msg.get(), msgType)) {
            auto *flow = New<RSVP_FLOW_DESC_NODE_S>();
            RSVP_ListPushBack(*flows, flow);
            auto *filter = New<RSVP_FILTER_SPEC_NODE_S>();
            RSVP_ListPushBack(flow->filterList, filter);
            filter->lspAttributes.body = New<uint8_t>();
            AddLeaf(filter->s2lList, 1, NewRro({{.type = 34, .srlgCount = 1, .srlg = New<uint32_t>()}, RroHop(1)}));
        }
        if (msgType == RSVP_MSG_PATHERR)
            msg->pathErr.labelSets[3].elements = New<RSVP_LABEL_SET_ELEM_S>();
    }
}

TEST_F(RecordTest, ReleasesThePartsOfAPathAndLeavesTheRecordReady)
{
    for (uint8_t msgType : {RSVP_MSG_PATH, RSVP_MSG_RECOVERY_PATH, RSVP_MSG_BATCH_PATH}) {
        SCOPED_TRACE(msgType);
        RSVP_COMM_MSG_S msg;
        ASSERT_EQ(RSVP_InitCommStruct(&msg, RSVP_MSG_PATH, local), 0u);
        msg.head.msgType = msgType;
        AddLeaf(msg.path.s2lList, 1, NewEro({EroHop(1)}));
        msg.path.rro = NewRro({RroHop(1)});
        msg.path.xro = RSVP_NewRoute<RSVP_XRO_INFO_S>(RSVP_MEM_SIGNAL, 1, local);
        msg.path.detour = RSVP_NewRoute<RSVP_DETOUR_INFO_S>(RSVP_MEM_DETOUR, 1, local);
        msg.path.policy.passwordText = RSVP_NewArray<char>(RSVP_MEM_SIGNAL, 8, local);
        EXPECT_EQ(RSVP_FreeCommStruct(&msg, 0, local), 0u);
        EXPECT_EQ(RSVP_ListFirst(msg.path.s2lList), nullptr);
        EXPECT_EQ(RSVP_FreeCommStruct(&msg, 0, local), 0u); // a second time frees nothing
    }
}

TEST_F(RecordTest, UnsupportedTypeIsRefusedAndLeavesAClearRecord)
{
    RSVP_COMM_MSG_S msg;
    for (uint32_t msgType : {0, 12, 22, 255}) {
        std::fill_n(reinterpret_cast<char *>(&msg), sizeof(msg), 'x');
        EXPECT_EQ(RSVP_InitCommStruct(&msg, msgType, local), 10000u);
        EXPECT_EQ(msg.path.rro, nullptr);
        EXPECT_EQ(msg.corePid, local->RsvpPid);
    }
}

TEST_F(RecordTest, RecoveryPathHidesItsLeaves)
{
    RSVP_COMM_MSG_S msg{};
    EXPECT_EQ(RSVP_GetS2LDescListPointer(&msg, RSVP_MSG_RECOVERY_PATH), nullptr);
    EXPECT_EQ(RSVP_GetFlowDescListPointer(&msg, RSVP_MSG_RESV), RSVP_GetFlowDescListPointer(&msg, RSVP_MSG_RESVERR));
}
