// Hash tables, compared with an unordered map while they grow, shrink and run out of memory.
#include "platform/index.h"

#include <random>
#include <set>
#include <unordered_map>
#include <vector>

#include <gtest/gtest.h>

#include "platform/memory.h"
#include "platform/sim/host.h"

namespace
{
struct Item {
    INDEX_NODE node;
    uint64_t other;
    uint32_t key;
};
uint32_t HashKey(const void *key)
{
    return INDEX_Hash(*static_cast<const uint32_t *>(key), 7);
}
int CompareKeys(const void *a, const void *b)
{
    return *static_cast<const uint32_t *>(a) != *static_cast<const uint32_t *>(b);
}
constexpr INDEX_INFO kInfo = {HashKey, CompareKeys, offsetof(Item, key), offsetof(Item, node), sizeof(Item)};
} // namespace

TEST(Index, DoesWhatAnUnorderedMapDoes)
{
    Loop loop;
    Router router(loop, "R");
    Component &component = router.Add({});
    Component::Scope scope(component);
    INDEX index{};
    index.memory = QOD_HandleInitializeByCid(component.Cid());
    std::unordered_map<uint32_t, void *> model;
    std::vector<Item> items(3000);
    for (uint32_t i = 0; i < items.size(); i++)
        items[i].key = i / 2 * 5; // two of each key
    std::minstd_rand random(1);

    // First it grows, then it shrinks until it is empty, then it grows again.
    for (int step = 0; step < 60'000; step++) {
        Item &item = items[random() % items.size()];
        if (step % 3000 == 0)
            component.FailAllocation(1); // no room for more buckets until the next try
        if (step / 20'000 != 1) {
            const auto [at, isNew] = model.emplace(item.key, &item);
            ASSERT_EQ(INDEX_Insert(&index, &item, &kInfo), isNew ? nullptr : at->second);
        }
        if (step / 20'000 == 1 || random() % 4 == 0) {
            INDEX_Delete(&index, &item, &kInfo); // also when the other one of its key is there
            if (const auto at = model.find(item.key); at != model.end() && at->second == &item)
                model.erase(at);
        }
        ASSERT_EQ(index.count, model.size());

        uint32_t keys[40];
        void *found[40];
        for (uint32_t &key : keys)
            key = static_cast<uint32_t>(random() % 8000);
        INDEX_FindMany(&index, keys, sizeof(uint32_t), step % 41, found, &kInfo);
        for (int i = 0; i < step % 41; i++) {
            const auto at = model.find(keys[i]);
            ASSERT_EQ(found[i], at == model.end() ? nullptr : at->second);
            ASSERT_EQ(INDEX_Find(&index, &keys[i], &kInfo), found[i]);
        }
        if (step % 1000 == 0) {
            std::set<const void *> seen;
            for (void *elem = INDEX_First(&index, &kInfo); elem; elem = INDEX_Next(&index, elem, &kInfo))
                seen.insert(elem);
            ASSERT_EQ(seen.size(), model.size());
            for (const auto &[key, elem] : model)
                ASSERT_TRUE(seen.contains(elem));
        }
    }
    for (Item &item : items)
        INDEX_Delete(&index, &item, &kInfo);
    EXPECT_EQ(index.count, 0u);
    EXPECT_EQ(INDEX_First(&index, &kInfo), nullptr);
    EXPECT_EQ(QOD_MemUserSizeGet(index.memory), 0u);
}
