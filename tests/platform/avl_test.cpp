// Balanced trees, compared with an ordered map.
#include "platform/avl.h"

#include <map>
#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace
{
struct Item {
    uint64_t other;
    AVL3_NODE node;
    uint32_t key;
};
int CompareKeys(const void *a, const void *b)
{
    uint32_t left = *static_cast<const uint32_t *>(a);
    uint32_t right = *static_cast<const uint32_t *>(b);
    return left < right ? -1 : left > right;
}
constexpr AVL3_TREE_INFO kInfo = {CompareKeys, offsetof(Item, key), offsetof(Item, node)};

void *Expected(const std::map<uint32_t, Item *> &model, std::map<uint32_t, Item *>::const_iterator at)
{
    return at == model.end() ? nullptr : at->second;
}
} // namespace

TEST(Avl, DoesWhatAnOrderedMapDoes)
{
    AVL3_TREE tree{};
    std::map<uint32_t, Item *> model;
    std::vector<Item> items(500);
    std::minstd_rand random(1);
    for (uint32_t i = 0; i < items.size(); i++)
        items[i] = {0, {}, i * 2};

    // First it grows, then it shrinks until it is empty, then it grows again.
    for (int step = 0; step < 60'000; step++) {
        Item &item = items[random() % items.size()];
        bool grows = step / 20'000 != 1;
        if (random() % 4 != (grows ? 0 : 3)) {
            auto [at, isNew] = model.emplace(item.key, &item);
            if (grows)
                ASSERT_EQ(QOD_AVL3_Insert_Or_Find(&tree, &item, &kInfo), isNew ? nullptr : at->second);
            else if (isNew)
                model.erase(at);
        }
        if (!grows || random() % 4 == 0) {
            QOD_AVL3_Delete(&tree, &item, &kInfo); // also when it is in no tree
            model.erase(item.key);
        }
        ASSERT_EQ(AVL3_IsLinked(&item.node), model.count(item.key) == 1);

        auto key = static_cast<uint32_t>(random() % 1001);
        ASSERT_EQ(QOD_AVL3_Find(&tree, &key, &kInfo), Expected(model, model.find(key)));
        ASSERT_EQ(AVL3_Find_Or_Find_Next(&tree, &key, 0, &kInfo), Expected(model, model.lower_bound(key)));
        ASSERT_EQ(AVL3_Find_Or_Find_Next(&tree, &key, 1, &kInfo), Expected(model, model.upper_bound(key)));
        if (step % 100 == 0) {
            void *elem = QOD_AVL3_First(&tree, &kInfo);
            for (const auto &entry : model) {
                ASSERT_EQ(elem, entry.second);
                elem = QOD_AVL3_Next(elem, &kInfo);
            }
            ASSERT_EQ(elem, nullptr);
        }
    }
}

TEST(Avl, ATreeThatWasNeverUsedIsEmpty)
{
    const AVL3_TREE tree{};
    Item item{};
    EXPECT_EQ(QOD_AVL3_First(&tree, &kInfo), nullptr);
    EXPECT_EQ(QOD_AVL3_Find(&tree, &item.key, &kInfo), nullptr);
    EXPECT_EQ(AVL3_Find_Or_Find_Next(&tree, &item.key, 0, &kInfo), nullptr);
}
