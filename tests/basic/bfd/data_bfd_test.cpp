// Records of neighbours that BFD watches, and walks over them.
#include "basic/bfd/rsvp_bas_data_bfd.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "include/rsvp_type_bfd.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "tests/support/local_data.h"

struct BfdDataTest : LocalDataTest {
};

TEST_F(BfdDataTest, DeletingWhileIteratingVisitsEveryOtherRecordOnce)
{
    for (uint32_t i = 1; i <= 3; i++) {
        RSVP_NBR_KEY_S key{1, i};
        RSVP_BFD_BufferSuspendedSession(&key, local);
    }
    std::string seen;
    RSVP_BFD_SUSPEND_ITER_S iter;
    EXPECT_EQ(RSVP_BFD_GetSuspendSessionIterator(&iter, local), RSVP_OK);
    while (RSVP_BFD_SUSPEND_SESSION_S *entry = iter.next(&iter, local)) {
        seen += std::to_string(entry->nbrKey.nbrAddr);
        if (entry->nbrKey.nbrAddr != 2)
            RSVP_BFD_DeleteSuspendedSessionBuffer(entry, local);
    }
    EXPECT_EQ(seen, "321") << "the newest first";

    EXPECT_EQ(iter.next(&iter, local)->nbrKey.nbrAddr, 2u) << "begins anew";
    RSVP_BFD_ClearSuspendedSessionBuffer(local);
    EXPECT_EQ(iter.next(&iter, local), nullptr);
}

TEST_F(BfdDataTest, InterfaceListsEachNeighbourOnce)
{
    RSVP_BFD_NBR_INDEX_S index{{}, {7, 1, 2}, nullptr};
    ForEachFailedAllocation([&] { return RSVP_BFD_AddNbrIndex(&index, local); });
    std::vector<std::string> blocks = component.MemoryBlocks();
    EXPECT_EQ(RSVP_BFD_AddNbrIndex(&index, local), RSVP_OK);
    EXPECT_EQ(component.MemoryBlocks(), blocks);
    EXPECT_EQ(RSVP_BFD_DeleteNbrIndex(&index.key, local), RSVP_OK);
    EXPECT_EQ(RSVP_BFD_DeleteNbrIndex(&index.key, local), RSVP_OK);
}

TEST_F(BfdDataTest, CountsForTheInstanceWithoutAnInterface)
{
    RSVP_IFENTRY_S *ifEntry = nullptr;
    RSVP_CreateIfEntry(7, &ifEntry, local);
    RSVP_NBR_S here{};
    here.ifIndex = 7;
    RSVP_NBR_S nowhere{};
    nowhere.ifIndex = 8;
    RSVP_BFD_StatisticsAddBfdNbr(&here, local);
    RSVP_BFD_StatisticsAddBfdNbr(&nowhere, local);
    RSVP_BFD_StatisticsAddSession(&here, local);
    EXPECT_EQ(ifEntry->bfdNbrNum, 1u);
    EXPECT_EQ(local->bfd.bfdNbrCount, 2u);
    EXPECT_EQ(ifEntry->bfdSessionNum, 1u);
    for (int i = 0; i < 2; i++)
        RSVP_BFD_StatisticsDelSession(&here, local);
    EXPECT_EQ(ifEntry->bfdSessionNum, 0u);
    EXPECT_EQ(local->bfd.bfdSessionCount, 0u);
    RSVP_DeleteIfEntryByPointer(ifEntry, local);
}
