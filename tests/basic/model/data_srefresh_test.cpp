// Message identifiers and the caches that share them.
#include "basic/model/rsvp_bas_data_srefresh.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_packet.h"
#include "include/rsvp_type_srefresh.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "tests/support/local_data.h"

namespace
{
constexpr uint32_t kLocal = 1;

struct SrefreshTest : LocalDataTest {
    SrefreshTest()
    {
        EXPECT_EQ(RSVP_CreateIfEntry(7, &ifEntry, local), RSVP_OK);
        for (uint32_t i = 0; i < 2; i++) {
            uint32_t nbrAddr = 10 + i;
            EXPECT_EQ(RSVP_DATA_CreateNbr(&kLocal, &nbrAddr, 7, &nbrs[i], local), RSVP_OK);
        }
        for (RSVP_CACHE_S &cache : caches) {
            cache.localAddr = kLocal;
            cache.nbrAddr = 10;
            cache.type = RSVP_CACHE_PATH_RECV;
        }
    }
    ~SrefreshTest() override
    {
        RSVP_DestroyNbrTree(local);
        RSVP_DeleteIfEntryByPointer(ifEntry, local);
    }

    RSVP_MSGID_INDEX_S &ReceivedIds(uint32_t nbr)
    {
        EXPECT_EQ(RSVP_GetOrCreateSrefreshCb(nbrs[nbr], local), RSVP_OK);
        return nbrs[nbr]->srefresh->receivedIds;
    }
    // One identifier of neighbour 0, shared by all caches.
    RSVP_MSGID_ENTRY_S *Share(uint8_t type)
    {
        RSVP_MSGID_ENTRY_S *entry = nullptr;
        RSVP_MSGID_INDEX_S &receivedIds = ReceivedIds(0);
        if (type == RSVP_CACHE_PATH_SEND)
            EXPECT_EQ(RSVP_CreateSentMsgIdEntry(5, 1, nbrs[0], &entry, local), RSVP_OK);
        else
            EXPECT_EQ(RSVP_GetOrCreateMsgIdEntry(5, 1, &receivedIds, &entry, local), RSVP_OK);
        for (RSVP_CACHE_S &cache : caches) {
            cache.type = type;
            EXPECT_EQ(RSVP_ConnectCacheAndMsgIdEntry(entry, &cache), RSVP_OK);
            EXPECT_EQ(RSVP_ConnectCacheAndMsgIdEntry(entry, &cache), RSVP_OK) << "again changes nothing";
        }
        EXPECT_EQ(RSVP_ListSize(entry->cacheList), 3u);
        return entry;
    }

    RSVP_IFENTRY_S *ifEntry = nullptr;
    RSVP_NBR_S *nbrs[2]{};
    RSVP_CACHE_S caches[3]{};
};
} // namespace

TEST_F(SrefreshTest, IdentifierDiesWithTheLastOfItsCaches)
{
    for (uint8_t type : {RSVP_CACHE_PATH_RECV, RSVP_CACHE_PATH_SEND}) {
        RSVP_MSGID_ENTRY_S *entry = Share(type);
        if (type == RSVP_CACHE_PATH_SEND) // only these are refreshed
            RSVP_StartTimer(&nbrs[0]->srefresh->refreshTimer, {.slot = RSVP_TIMER_SREFRESH}, {1000}, nbrs[0]->key,
                            local);
        RSVP_PKT_INFO_S sent{};
        sent.uiMsgId = entry->msgId;
        sent.usPktLen = 100;
        RSVP_RETRAN_ID_ENTRY_S *resend = nullptr;
        ASSERT_EQ(RSVP_CreateRetranIdEntry(&sent, &resend, local), RSVP_OK);
        RSVP_DeleteCacheFromMsgIdEntry(entry, &caches[1], local);
        RSVP_DeleteCacheFromMsgIdEntry(entry, &caches[0], local);
        EXPECT_EQ(RSVP_ListFirst(entry->cacheList), &caches[2]);
        EXPECT_EQ(RSVP_TreeFirst(local->reliable.retransTree), resend);
        RSVP_DeleteCacheFromMsgIdEntry(entry, &caches[2], local);
        EXPECT_EQ(nbrs[0]->srefresh, nullptr) << "the emptied block goes too, its timer first";
        EXPECT_EQ(caches[2].msgId, nullptr);
        EXPECT_EQ(RSVP_TreeIsEmpty(local->reliable.retransTree), type == RSVP_CACHE_PATH_SEND)
            << "a neighbour's identifier says nothing about this router's of the same number";
        RSVP_DelRetranIdEntry(sent.uiMsgId, local);
    }
}

TEST_F(SrefreshTest, IdentifierGoesEvenWhenItsNeighbourCannotBeFound)
{
    RSVP_MSGID_ENTRY_S *entry = Share(RSVP_CACHE_PATH_RECV);
    for (RSVP_CACHE_S &cache : caches)
        cache.nbrAddr = 99;
    RSVP_DeleteMsgIdEntry(entry, local);
    EXPECT_EQ(TakeAssertions(), 1u);
    EXPECT_EQ(RSVP_IndexSize(nbrs[0]->srefresh->receivedIds), 0u);
}

TEST_F(SrefreshTest, SameIdentifierOfAnotherEpochIsAnother)
{
    RSVP_MSGID_ENTRY_S *entries[3]{};
    RSVP_MSGID_INDEX_S &ids = ReceivedIds(0);
    ForEachFailedAllocation([&] { return RSVP_CreateMsgIdEntry(5, 2, &ids, &entries[0], local); });
    EXPECT_EQ(RSVP_CreateMsgIdEntry(9, 1, &ids, &entries[1], local), RSVP_OK);
    EXPECT_EQ(RSVP_CreateMsgIdEntry(5, 2, &ids, &entries[2], local), RSVP_IN_TREE);
    EXPECT_EQ(entries[2], nullptr);
    EXPECT_EQ(RSVP_GetMsgIdEntry(5, 1, &ids, &entries[2], local), RSVP_ERR);
}

TEST_F(SrefreshTest, ReceivedIdentifierMovesWithItsCachesAndASentOneIsDropped)
{
    RSVP_MSGID_ENTRY_S *entry = Share(RSVP_CACHE_PATH_RECV);
    EXPECT_EQ(RSVP_MoveMsgIdEntry(&entry, nbrs[0], nbrs[0], local), RSVP_OK);
    EXPECT_EQ(RSVP_MoveMsgIdEntry(&entry, nbrs[0], nbrs[1], local), RSVP_OK);
    EXPECT_EQ(nbrs[0]->srefresh, nullptr);
    EXPECT_EQ(RSVP_IndexFind(nbrs[1]->srefresh->receivedIds, *entry), entry);
    EXPECT_EQ(caches[0].msgId, entry);

    // The target knows the identifier already.
    RSVP_MSGID_ENTRY_S *present = nullptr;
    EXPECT_EQ(RSVP_CreateMsgIdEntry(5, 1, &ReceivedIds(0), &present, local), RSVP_OK);
    EXPECT_EQ(RSVP_MoveMsgIdEntry(&entry, nbrs[1], nbrs[0], local), RSVP_IN_TREE);
    EXPECT_EQ(entry, nullptr);
    EXPECT_EQ(caches[0].msgId, nullptr);
    EXPECT_EQ(RSVP_IndexFind(nbrs[0]->srefresh->receivedIds, *present), present);

    entry = Share(RSVP_CACHE_PATH_SEND);
    EXPECT_EQ(RSVP_MoveMsgIdEntry(&entry, nbrs[0], nbrs[1], local), RSVP_OK);
    EXPECT_EQ(entry, nullptr);
    EXPECT_EQ(caches[0].msgId, nullptr);
    EXPECT_EQ(nbrs[1]->srefresh, nullptr);
}

TEST_F(SrefreshTest, RefusedResendEntryLeavesNothing)
{
    RSVP_PKT_INFO_S request{};
    request.uiMsgId = 7;
    request.usPktLen = 100;
    for (uint32_t n = 1; n < 6; n++) {
        RSVP_RETRAN_ID_ENTRY_S *entry = nullptr;
        component.FailAllocation(n);
        uint32_t ret = RSVP_CreateRetranIdEntry(&request, &entry, local);
        component.FailAllocation(0);
        EXPECT_EQ(ret == RSVP_OK, entry != nullptr);
        EXPECT_EQ(RSVP_TreeIsEmpty(local->reliable.retransTree), entry == nullptr);
        RSVP_DelRetranIdEntry(7, local);
    }
    EXPECT_TRUE(RSVP_TreeIsEmpty(local->reliable.retransTree));
    TakeAssertions();

    const uint32_t kLow = 1;
    const uint32_t kHigh = 0x90000000;
    EXPECT_GT(RSVP_CompareMsgId(&kLow, &kHigh), 0) << "identifiers wrap: the order is that of the difference";
}
