// Interface entries and their addresses: creation, use and deletion.
#include "basic/interface/rsvp_bas_data_if.h"

#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "scheduler/rsvp_bas_job.h"
#include "tests/support/local_data.h"

namespace
{
constexpr uint32_t kLsrId = 0x01010101;

// Each test starts with the default entry in place, as that is where the address of the LSR-ID
// goes when its interface is deleted. The destructor deletes every entry and then checks the
// address tree and the counter, so an address or a count that a test leaves behind shows up there.
struct IfTest : LocalDataTest {
    IfTest()
    {
        local->LsrId = kLsrId;
        EXPECT_EQ(RSVP_CreateIfEntry(RSVP_DEFAULT_IF, &defaultEntry, local), RSVP_OK);
    }
    ~IfTest() override
    {
        // A deletion that is put off leaves the entry in the tree, and this loop would find it
        // again without end. A test that gives an entry a reason to stay, such as a subscription,
        // has to clear it before it returns.
        while (RSVP_IFENTRY_S *ifEntry = RSVP_TreeFirst(local->interface.ifTree)) {
            local->LsrId = 0; // its address stays as long as it names this router
            RSVP_DeleteIfEntryByPointer(ifEntry, local);
        }
        EXPECT_TRUE(RSVP_TreeIsEmpty(local->interface.addrTree));
        EXPECT_EQ(local->model.IfCount, 0u);
    }

    RSVP_IFENTRY_S *Create(uint32_t ifIndex)
    {
        RSVP_IFENTRY_S *ifEntry = nullptr;
        EXPECT_EQ(RSVP_CreateIfEntry(ifIndex, &ifEntry, local), RSVP_OK);
        return ifEntry;
    }
    // An address is reachable in two ways, through the tree of all addresses and through the list
    // of its interface, so it is put into both. Deleting the interface entry takes it out again.
    RSVP_ADDR_S *AddAddr(RSVP_IFENTRY_S *ifEntry, uint32_t address)
    {
        RSVP_ADDR_S *addr = RSVP_NewAddr(address, 24, ifEntry->IfIndex, local);
        RSVP_TreeInsert(local->interface.addrTree, addr);
        RSVP_ListPushFront(ifEntry->addrList, addr);
        return addr;
    }

    RSVP_IFENTRY_S *defaultEntry = nullptr;
};
} // namespace

TEST_F(IfTest, RefusedCreationLeavesNothing)
{
    RSVP_IFENTRY_S *ifEntry = nullptr;
    // Each refused attempt must undo what it did. The last attempt succeeds, which is why the next
    // creation reports that the entry exists and hands out the same pointer.
    ForEachFailedAllocation([&] { return RSVP_CreateIfEntry(7, &ifEntry, local); });
    RSVP_IFENTRY_S *again = nullptr;
    EXPECT_EQ(RSVP_CreateIfEntry(7, &again, local), RSVP_EXISTS);
    EXPECT_EQ(again, ifEntry);
    // The default entry and entry 7; failed attempts have not been counted.
    EXPECT_EQ(local->model.IfCount, 2u);
}

TEST_F(IfTest, StaysWhileSomethingNeedsIt)
{
    using Set = void (*)(RSVP_IFENTRY_S *);
    // Each row sets one reason to stay and then takes it away. The job row clears by setting a
    // different flag, so it also shows that the MTU task does not hold the entry.
    const struct {
        const char *name;
        Set set;
        Set clear;
    } kCases[] = {
        {"RSVP", [](auto *e) { e->rsvpEnable = 1; }, [](auto *e) { e->rsvpEnable = 0; }},
        {"TE", [](auto *e) { e->teLinkEnable = 1; }, [](auto *e) { e->teLinkEnable = 0; }},
        {"TE link", [](auto *e) { e->isGmplsTeLink = 1; }, [](auto *e) { e->isGmplsTeLink = 0; }},
        {"subscription", [](auto *e) { e->subscrState = 1; }, [](auto *e) { e->subscrState = 0; }},
        {"job", [](auto *e) { e->IfFlag = RSVP_IF_TASK_GMPLS_DOWN; }, [](auto *e) { e->IfFlag = RSVP_IF_TASK_MTU; }},
        {"socket", [](auto *e) { e->sockBindState = 3; }, [](auto *e) { e->sockBindState = 0; }},
    };
    RSVP_IFENTRY_S *ifEntry = Create(7);
    for (const auto &row : kCases) {
        SCOPED_TRACE(row.name);
        row.set(ifEntry);
        // A deletion that is put off returns RSVP_OK as well, so the lookup below is what tells
        // whether the entry is still there.
        EXPECT_EQ(RSVP_DeleteIfEntryByPointer(ifEntry, local), RSVP_OK);
        ASSERT_EQ(RSVP_FindIfEntry(7, local), ifEntry);
        row.clear(ifEntry);
    }
    RSVP_DeleteIfEntryByPointer(ifEntry, local);
    EXPECT_EQ(RSVP_FindIfEntry(7, local), nullptr);
}

TEST_F(IfTest, LsrIdAddressMovesToTheDefaultEntry)
{
    RSVP_IFENTRY_S *ifEntry = Create(7);
    AddAddr(ifEntry, 0x0A000001);
    // It is added between two ordinary addresses, so it has to be taken out of the middle of the
    // list.
    RSVP_ADDR_S *lsrId = AddAddr(ifEntry, kLsrId);
    // A mark on the record: the address must move as it is, as a newly made one would begin with
    // another sequence number.
    lsrId->authSeqHigh = 17;
    AddAddr(ifEntry, 0x0A000002);
    EXPECT_EQ(RSVP_DeleteIfEntryByPointer(ifEntry, local), RSVP_OK);

    EXPECT_EQ(RSVP_TreeFirst(local->interface.addrTree), lsrId) << "the others have gone";
    EXPECT_EQ(RSVP_ListFirst(defaultEntry->addrList), lsrId);
    EXPECT_EQ(lsrId->ifIndex, RSVP_DEFAULT_IF);
    EXPECT_EQ(lsrId->authSeqHigh, 17u) << "neighbours refuse numbers that they have seen";
    RSVP_IFENTRY_S *owner = nullptr;
    EXPECT_EQ(RSVP_GetIfEntryByAddr(kLsrId, &owner, local), RSVP_OK);
    EXPECT_EQ(owner, defaultEntry);
}

TEST_F(IfTest, AddressIsLocalUnlessItsSocketCloses)
{
    RSVP_ADDR_S *addr = AddAddr(Create(7), 0x0A000001);
    // No address record was added for the LSR-ID: it counts as local by itself.
    EXPECT_TRUE(RSVP_IsLocalAddr(kLsrId, local));
    EXPECT_TRUE(RSVP_IsLocalAddr(0x0A000001, local));
    EXPECT_FALSE(RSVP_IsLocalAddr(0x0A000002, local));
    addr->socket.closingFlag = 1;
    EXPECT_FALSE(RSVP_IsLocalAddr(0x0A000001, local));
}

TEST_F(IfTest, LoopbackTakesOnlyUsableAddresses)
{
    const RSVP_IFM_ADDR_S kRefused[] = {{0x7F000001, 32, RSVP_IFM_ADDR_MAIN},
                                        {0x00010203, 32, RSVP_IFM_ADDR_MAIN},
                                        {0xE0000005, 32, RSVP_IFM_ADDR_MAIN},
                                        {0x02020202, 32, RSVP_IFM_ADDR_MAIN | RSVP_IFM_ADDR_REFUSED}};
    for (const RSVP_IFM_ADDR_S &record : kRefused)
        EXPECT_EQ(RSVP_ProcLoopbackIfEntry(9, &record, local), RSVP_ERR) << record.address;
    EXPECT_EQ(RSVP_FindIfEntry(9, local), nullptr);

    const RSVP_IFM_ADDR_S record{0x02020202, 32, RSVP_IFM_ADDR_MAIN};
    for (int i = 0; i < 2; i++) // the second report changes nothing
        EXPECT_EQ(RSVP_ProcLoopbackIfEntry(9, &record, local), RSVP_OK);
    RSVP_IFENTRY_S *loopback = RSVP_FindIfEntry(9, local);
    EXPECT_EQ(RSVP_ListSize(loopback->addrList), 1u);
    EXPECT_EQ(loopback->ucIfPhyType, RSVP_IF_LOOPBACK);
    // The report left a subscription on the entry; without this line the destructor could not
    // delete it.
    loopback->subscrState = RSVP_IF_SUB_NONE;

    const RSVP_IFM_ADDR_S lsrId{kLsrId, 32, RSVP_IFM_ADDR_MAIN};
    // The address belongs to the default entry before the loopback reports it, so the report meets
    // an owner and is noted as a conflict instead of moving the address.
    RSVP_ADDR_S *addr = AddAddr(defaultEntry, kLsrId);
    EXPECT_EQ(RSVP_ProcLoopbackIfEntry(10, &lsrId, local), RSVP_OK);
    EXPECT_EQ(addr->ifIndex, RSVP_DEFAULT_IF) << "stays with the LSR-ID's socket";
    EXPECT_EQ(addr->conflictIfIndex, 10u);
    RSVP_FindIfEntry(10, local)->subscrState = RSVP_IF_SUB_NONE;
}

TEST_F(IfTest, InterfaceHasOneJobOfEachClass)
{
    // Both jobs are zero apart from their kind, so the kind alone decides the comparison.
    auto compare = [](uint32_t a, uint32_t b) {
        RSVP_JOB_CB_S jobA{};
        RSVP_JOB_CB_S jobB{};
        jobA.kind = a;
        jobB.kind = b;
        return RSVP_Compare_IfJobCb(&jobA, &jobB);
    };
    EXPECT_EQ(compare(49, 51), 0);
    EXPECT_EQ(compare(3, 10), 0);
    // The order is that of the classes and not of the numbers: 77 comes before 50. Each
    // neighbouring pair is compared both ways round.
    const uint32_t kAscending[] = {10, 77, 50, 59, 62};
    for (uint32_t i = 1; i < 5; i++) {
        EXPECT_EQ(compare(kAscending[i - 1], kAscending[i]), -1);
        EXPECT_EQ(compare(kAscending[i], kAscending[i - 1]), 1);
    }
}

TEST_F(IfTest, MessageLimitFollowsTheBoard)
{
    // 0x800000 kilobytes are 8 GB, the last size with the lower limit; a single kilobyte more
    // gives the higher one.
    router.memoryKilobytes = 0x800000;
    RSVP_SetMaxMsgNumLimit(local);
    EXPECT_EQ(local->lsp.maxQueuedMsg, 256000u);
    router.memoryKilobytes = 0x800001;
    RSVP_SetMaxMsgNumLimit(local);
    EXPECT_EQ(local->lsp.maxQueuedMsg, 1024000u);
}
