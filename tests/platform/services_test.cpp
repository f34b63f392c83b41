// Memory accounts, lists, bounded text, numbers and identifier pools.
#include <cmath>
#include <cstring>
#include <limits>
#include <random>
#include <span>

#include <gtest/gtest.h>

#include "platform/ids.h"
#include "platform/list.h"
#include "platform/memory.h"
#include "platform/number.h"
#include "platform/sim/memory.h"
#include "platform/text.h"

// Calls the basic services of the platform directly, without a router or a loop, and checks their
// results, their status codes and what they leave in the caller's memory. Memory is taken through
// handles that belong to a component number, here 7, and each test that uses this number has
// nothing allocated under it when it ends. The identifier pool takes its memory from such a handle
// too, while the lists link nodes that live in the tests.
TEST(Memory, BlocksOutliveTheirClosedHandle)
{
    Handle handle{};
    ASSERT_EQ(ZIB_HandleInitialize_Ex(7, 1, 252, 2, &handle), ZIB_OK);
    void *first = ZIB_SimpleAlloc_F(handle, 100, "a.cpp", 5);
    void *second = ZIB_Malloc_F(handle, g_aucZibMemPt[0], 20, "b.cpp", 6);
    ASSERT_TRUE(first && second);
    // Both ways to allocate count towards the same handle: 100 + 20 bytes.
    EXPECT_EQ(QOD_MemUserSizeGet(handle), 120u);
    EXPECT_EQ(AllocatedBlocks(7), (std::vector<std::string>{"a.cpp:5, 100 bytes", "b.cpp:6, 20 bytes"}));

    // Closing succeeds with blocks still out. New allocations fail from here on, but the old
    // blocks can be used and freed.
    EXPECT_EQ(ZIB_HandleFinalize(handle), ZIB_OK);
    EXPECT_EQ(ZIB_SimpleAlloc_F(handle, 1, "a.cpp", 5), nullptr);
    std::memset(first, 1, 100);
    ZIB_Free_F(first, "a.cpp", 7);
    EXPECT_EQ(QOD_MemUserSizeGet(handle), 20u);
    ZIB_Free_F(second, "b.cpp", 7);
    EXPECT_EQ(ZIB_HandleFinalize(handle), ZIB_ERR) << "the handle went with its last block";

    Handle next = QOD_HandleInitializeByCid(7); // takes the same place
    EXPECT_EQ(ZIB_SimpleAlloc_F(handle, 1, "a.cpp", 5), nullptr) << "an old handle never opens a new account";
    EXPECT_EQ(ZIB_SimpleAlloc_F(next, 0, "a.cpp", 5), nullptr);
    EXPECT_EQ(QOD_HandleFinalize(next), ZIB_OK);
    EXPECT_EQ(ZIB_HandleFinalize(Handle{0}), ZIB_OK);
}

TEST(Memory, FailsOneAllocationOnRequestAndReleasesADeadComponent)
{
    Handle handle = QOD_HandleInitializeByCid(7);
    // Counts from here: the second allocation fails, the first and third succeed, which leaves two
    // blocks of one byte.
    FailAllocation(7, 2);
    EXPECT_NE(ZIB_SimpleAlloc_F(handle, 1, "a.cpp", 1), nullptr);
    EXPECT_EQ(ZIB_SimpleAlloc_F(handle, 1, "a.cpp", 1), nullptr);
    EXPECT_NE(ZIB_SimpleAlloc_F(handle, 1, "a.cpp", 1), nullptr);
    EXPECT_EQ(AllocatedBytes(7), 2u);
    // Takes the handle away along with the blocks, so closing it afterwards is an error.
    ReleaseMemory(7);
    EXPECT_EQ(AllocatedBytes(7), 0u);
    EXPECT_EQ(ZIB_HandleFinalize(handle), ZIB_ERR);
}

TEST(Memory, BlocksOfEverySizeAreAlignedAndKeepTheirBytesWhileOthersComeAndGo)
{
    Handle handle = QOD_HandleInitializeByCid(7);
    // The spans start out empty with a null pointer, so the first visit to a place compares
    // nothing and frees null.
    std::vector<std::span<uint8_t>> blocks(3000);
    // The fixed seed gives the same sequence of sizes and places in each run.
    std::mt19937 random(1);
    for (uint32_t largest : {2200u, 40u, 700u}) { // slabs fill up, fall empty and serve another size
        for (int turn = 0; turn < 10000; turn++) {
            const size_t place = random() % blocks.size();
            std::span<uint8_t> &block = blocks[place];
            const auto mark = static_cast<uint8_t>(place);
            // Checked just before the block is freed, so damage done by allocations since the last
            // visit is noticed.
            ASSERT_EQ(std::vector(block.begin(), block.end()), std::vector(block.size(), mark));
            ZIB_Free_F(block.data(), "a.cpp", 2);
            // Sizes run from 1 to the largest, but in the last round only from 693 to 700, so that
            // nearly equal blocks crowd together.
            const auto size = static_cast<uint32_t>(largest - random() % (largest == 700 ? 8 : largest));
            block = {static_cast<uint8_t *>(ZIB_SimpleAlloc_F(handle, size, "a.cpp", 1)), size};
            ASSERT_EQ(reinterpret_cast<uintptr_t>(block.data()) % alignof(std::max_align_t), 0u);
            std::memset(block.data(), mark, size);
        }
    }
    // 30000 turns over 3000 places have filled each place with this seed. Another seed could leave
    // one empty and make the count smaller.
    EXPECT_EQ(AllocatedBlocks(7).size(), blocks.size());
    ReleaseMemory(7);
    EXPECT_EQ(AllocatedBytes(7), 0u);
}

TEST(List, KeepsOrderAndCount)
{
    DLL list{};
    DLL_NODE a{}, b{}, c{};
    DLL_Delete(&list, &a); // in no list
    // Inserting behind the ring puts a node at the front, inserting behind a node puts it after
    // that one: b, then a b, then a b c.
    DLL_Insert_In_Middle(&list, nullptr, &b);
    DLL_Insert_In_Middle(&list, &list.ring, &a);
    DLL_Insert_In_Middle(&list, &b, &c);
    EXPECT_EQ(DLL_First(&list), &a);
    EXPECT_EQ(DLL_Next(&list, &a), &b);
    EXPECT_EQ(DLL_Next(&list, &c), nullptr);
    DLL_Delete(&list, &c);
    // Taking out a node twice must not lower the count again.
    DLL_Delete(&list, &c);
    EXPECT_EQ(DLL_Last(&list), &b);
    EXPECT_EQ(list.count, 2u);
    DLL_Delete(&list, &a);
    DLL_Delete(&list, &b);
    EXPECT_EQ(DLL_First(&list), nullptr);
}

TEST(List, SingleLinkedTakesOutFirstMiddleAndLast)
{
    // Static, so that the callback without captures can reach it. It therefore keeps its contents
    // between runs and is cleared first.
    static std::vector<void *> released;
    released.clear();
    SLL list{};
    SLL_NODE nodes[4]{};
    for (SLL_NODE &node : nodes)
        SLL_Insert_In_Middle(&list, list.last, &node);
    // 0 1 2 3 shrinks to 0 2. Then 1 goes to the front, and without 0 the list is 1 2.
    SLL_Delete(&list, &nodes[1]);
    SLL_Delete(&list, &nodes[3]);
    SLL_Delete(&list, &nodes[3]); // in no list any more
    SLL_Insert_In_Middle(&list, nullptr, &nodes[1]);
    SLL_Delete(&list, &nodes[0]);
    EXPECT_EQ(list.count, 2u);
    SLL_FreeAll(&list, [](void *node) { released.push_back(node); });
    EXPECT_EQ(released, (std::vector<void *>{&nodes[1], &nodes[2]}));
    EXPECT_EQ(list.count, 0u);

    // Taking out the only node has to reset both ends, since the next insertion may start from
    // list.last.
    SLL_Insert_In_Middle(&list, list.last, &nodes[0]);
    SLL_Delete(&list, &nodes[0]);
    EXPECT_TRUE(!list.first && !list.last);
}

TEST(Text, NothingBeyondTheBufferIsTouched)
{
    char text[8] = "abc";
    // "abc", four more characters and the terminator fill the 8 bytes exactly. One more is refused
    // and leaves the text as it was.
    EXPECT_EQ(strncat_s(text, sizeof text, "defghij", 4), 0);
    EXPECT_STREQ(text, "abcdefg");
    EXPECT_NE(strncat_s(text, sizeof text, "h", 1), 0);
    EXPECT_STREQ(text, "abcdefg");

    // Returns the 3 characters that were kept, not the 5 that the whole number has, as snprintf
    // would.
    EXPECT_EQ(snprintf_truncated_s(text, 4, "%d", 12345), 3);
    EXPECT_STREQ(text, "123");
    EXPECT_LT(snprintf_truncated_s(nullptr, 4, "%d", 1), 0);
    EXPECT_LT(snprintf_truncated_s(text, 0, "%d", 1), 0);

    EXPECT_EQ(memcpy_s(text, 4, "wxyz", 4), 0);
    EXPECT_NE(memcpy_s(text, 2, "1234", 4), 0); // too long: its two bytes are cleared
    EXPECT_EQ(std::memcmp(text, "\0\0yz", 4), 0);
    // A count beyond the buffer clears it instead of setting it to 1.
    EXPECT_NE(memset_s(text, 4, 1, 5), 0);
    EXPECT_EQ(std::memcmp(text, "\0\0\0\0", 4), 0);
}

TEST(Number, HandlesTheValuesThatAreNone)
{
    float none = std::numeric_limits<float>::quiet_NaN();
    float endless = std::numeric_limits<float>::infinity();
    // 0 is equal, 1 greater, 2 less, and 3 means that the values cannot be compared.
    EXPECT_EQ(ZIB_Scmp(1, 1), 0);
    EXPECT_EQ(ZIB_Scmp(2, 1), 1);
    EXPECT_EQ(ZIB_Scmp(1, 2), 2);
    EXPECT_EQ(ZIB_Scmp(1, none), 3);
    EXPECT_EQ(ZIB_FPCLASSIFY_Check(0, 1), 0);
    EXPECT_NE(ZIB_FPCLASSIFY_Check(1, 0), 0);
    EXPECT_NE(ZIB_FPCLASSIFY_Check(endless, 1), 0);
    // Cuts off the fraction and keeps to the range of the result. A plain cast of -1, NaN or
    // infinity would be undefined.
    EXPECT_EQ(ZIB_Float2Uint32(2.9f), 2u);
    EXPECT_EQ(ZIB_Float2Uint32(-1), 0u);
    EXPECT_EQ(ZIB_Float2Uint32(none), 0u);
    EXPECT_EQ(ZIB_Float2Uint32(endless), 0xFFFFFFFFu);
}

TEST(Number, ChecksumOfAKnownHeader)
{
    uint8_t header[] = {0x45, 0x00, 0x00, 0x73, 0x00, 0x00, 0x40, 0x00, 0x40, 0x11,
                        0x00, 0x00, 0xC0, 0xA8, 0x00, 0x01, 0xC0, 0xA8, 0x00, 0xC7};
    EXPECT_EQ(QOD_INET_Cksum(header, sizeof header), 0xB861);
    const uint8_t odd[] = {0x00, 0x01, 0xF2, 0x03, 0xF4, 0xF5, 0xF6}; // 0001 + F203 + F4F5 + F600
    // The sum is 0x2DCF9. Adding the carry of 2 gives 0xDCFB, whose complement is 0x2304.
    EXPECT_EQ(QOD_INET_Cksum(odd, sizeof odd), 0x2304);
    // With the checksum in its place the words add up to 0xFFFF, so the complement is 0. This is
    // how a receiver checks a header.
    header[10] = 0xB8;
    header[11] = 0x61;
    EXPECT_EQ(QOD_INET_Cksum(header, sizeof header), 0);
    // A single byte is the high half of its word: the complement of 0x0100 is 0xFEFF.
    EXPECT_EQ(QOD_INET_Cksum("\x01", 1), 0xFEFF);
}

TEST(IdPool, GivesEachIdentifierOnceAndReusesLate)
{
    Handle memory = QOD_HandleInitializeByCid(7);
    IdPool *pool = nullptr;
    ASSERT_EQ(GRESM_CreatePool(memory, 10, 139, &pool), 3u); // two words and two bits
    // 9 means that the identifier was taken, 14 that it is in use already and 10 that it lies
    // outside the pool.
    EXPECT_EQ(GRESM_SpecifyAllocOneResID(pool, 11), 9u);
    EXPECT_EQ(GRESM_SpecifyAllocOneResID(pool, 11), 14u);
    EXPECT_EQ(GRESM_SpecifyAllocOneResID(pool, 9), 10u);
    EXPECT_EQ(GRESM_SpecifyAllocOneResID(pool, 140), 10u);

    uint32_t id = 0;
    // The search goes on behind the last identifier given, 11, and so passes over the free 10.
    EXPECT_EQ(GRESM_AllocOneResID(pool, &id), 7u);
    EXPECT_EQ(id, 12u);
    EXPECT_EQ(GRESM_FreeOneResID(pool, 12), 0u);
    EXPECT_EQ(GRESM_FreeOneResID(pool, 12), 10000u);
    for (uint32_t expected = 13; expected <= 139; expected++) { // 10 and 12 are free, but come last
        ASSERT_EQ(GRESM_AllocOneResID(pool, &id), 7u);
        ASSERT_EQ(id, expected);
    }
    // Behind 139 the search starts again at the beginning. 11 is still in use and is left out.
    for (const uint32_t expected : {10, 12}) {
        ASSERT_EQ(GRESM_AllocOneResID(pool, &id), 7u);
        EXPECT_EQ(id, expected);
    }
    // 13 means that the pool is used up, 8 that there is no pool.
    EXPECT_EQ(GRESM_AllocOneResID(pool, &id), 13u);
    EXPECT_EQ(GRESM_AllocOneResID(nullptr, &id), 8u);
    // The pool has to return all its memory, or the account below would not be empty.
    EXPECT_EQ(GRESM_DestroyPool(memory, pool), 0u);
    EXPECT_EQ(QOD_MemUserSizeGet(memory), 0u);
    EXPECT_EQ(QOD_HandleFinalize(memory), ZIB_OK);
}
