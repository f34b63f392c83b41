#include "platform/avl.h"

#include <boost/intrusive/avltree_algorithms.hpp>

#include "platform/visits.h"

namespace
{
// How the balancing algorithms see a node. The balance takes the two lowest bits of the parent word; they are free,
// since nodes are aligned to 8 bytes. "In balance" is 1, so the word of a linked node is never 0. The balancing leaves
// the bits of the tree's header alone: they mark it, so that a walk knows where to end.
struct NodeTraits {
    using node = AVL3_NODE;
    using node_ptr = AVL3_NODE *;
    using const_node_ptr = const AVL3_NODE *;
    using balance = uintptr_t;
    static constexpr uintptr_t kBalanceBits = 3;

    static node_ptr get_parent(const_node_ptr n)
    {
        return reinterpret_cast<node_ptr>(n->parentAndBalance & ~kBalanceBits);
    }
    static void set_parent(node_ptr n, node_ptr parent)
    {
        n->parentAndBalance = reinterpret_cast<uintptr_t>(parent) | (n->parentAndBalance & kBalanceBits);
    }
    static node_ptr get_left(const_node_ptr n) { return n->left; }
    static void set_left(node_ptr n, node_ptr left) { n->left = left; }
    static node_ptr get_right(const_node_ptr n) { return n->right; }
    static void set_right(node_ptr n, node_ptr right) { n->right = right; }

    static balance get_balance(const_node_ptr n) { return n->parentAndBalance & kBalanceBits; }
    static void set_balance(node_ptr n, balance value)
    {
        n->parentAndBalance = (n->parentAndBalance & ~kBalanceBits) | value;
    }
    static balance negative() { return 0; }
    static balance zero() { return 1; }
    static balance positive() { return 2; }
    static bool IsHeader(const_node_ptr n) { return get_balance(n) == kBalanceBits; }
};
using Balancing = boost::intrusive::avltree_algorithms<NodeTraits>;

AVL3_NODE *Root(const AVL3_TREE *tree)
{
    return NodeTraits::get_parent(&tree->header);
}
const void *KeyOf(const AVL3_NODE *node, const AVL3_TREE_INFO *info)
{
    return reinterpret_cast<const std::byte *>(node) - info->nodeOffset + info->keyOffset;
}
int Compare(const void *key, const AVL3_NODE *node, const AVL3_TREE_INFO *info)
{
    CountVisit();
    return info->compare(key, KeyOf(node, info));
}
void *ElemOf(AVL3_NODE *node, const AVL3_TREE_INFO *info)
{
    return node ? reinterpret_cast<std::byte *>(node) - info->nodeOffset : nullptr;
}
AVL3_NODE *NodeOf(void *elem, const AVL3_TREE_INFO *info)
{
    void *node = static_cast<std::byte *>(elem) + info->nodeOffset;
    return static_cast<AVL3_NODE *>(node);
}

[[gnu::always_inline]] inline void Fetch(const AVL3_NODE *node, const AVL3_TREE_INFO *info)
{
    uintptr_t keyDistance = info->keyOffset - info->nodeOffset;
    __builtin_prefetch(node);
    __builtin_prefetch(reinterpret_cast<const void *>(reinterpret_cast<uintptr_t>(node) + keyDistance));
}

// In a large tree most steps of a search miss the cache, but for the first ones, which every search takes. While a
// comparison waits for its key, both children are fetched already, key and node, so that a wrong guess of the processor
// costs no second wait.
[[gnu::always_inline]] inline void FetchChildren(const AVL3_NODE *node, uint32_t level, const AVL3_TREE_INFO *info)
{
    constexpr uint32_t kLevelsInCache = 5;
    if (level < kLevelsInCache)
        return;
    Fetch(node->left ? node->left : node, info); // never address 0, which would walk the page tables every time
    Fetch(node->right ? node->right : node, info);
}
} // namespace

void *QOD_AVL3_Find(const AVL3_TREE *tree, const void *key, const AVL3_TREE_INFO *info)
{
    uint32_t level = 0;
    for (AVL3_NODE *node = Root(tree); node;) {
        FetchChildren(node, level++, info);
        int order = Compare(key, node, info);
        if (order == 0)
            return ElemOf(node, info);
        node = order < 0 ? node->left : node->right;
    }
    return nullptr;
}

void *AVL3_Find_Or_Find_Next(const AVL3_TREE *tree, const void *key, uint32_t mode, const AVL3_TREE_INFO *info)
{
    AVL3_NODE *next = nullptr; // the smallest one seen so far that is greater than the key
    uint32_t level = 0;
    for (AVL3_NODE *node = Root(tree); node;) {
        FetchChildren(node, level++, info);
        int order = Compare(key, node, info);
        if (order == 0 && mode == 0)
            return ElemOf(node, info);
        if (order < 0)
            next = node;
        node = order < 0 ? node->left : node->right;
    }
    return ElemOf(next, info);
}

void *QOD_AVL3_Insert_Or_Find(AVL3_TREE *tree, void *elem, const AVL3_TREE_INFO *info)
{
    if (!AVL3_IsLinked(&tree->header)) { // cleared with zeros and never used
        Balancing::init_header(&tree->header);
        NodeTraits::set_balance(&tree->header, NodeTraits::kBalanceBits);
    }

    AVL3_NODE *added = NodeOf(elem, info);
    const void *key = KeyOf(added, info);
    Balancing::insert_commit_data place;
    if (Root(tree) && Compare(key, tree->header.right, info) > 0) { // keys that count up are common
        place.link_left = false;
        place.node = tree->header.right;
        Balancing::insert_unique_commit(&tree->header, added, place);
        return nullptr;
    }
    place.link_left = true;
    place.node = &tree->header;
    uint32_t level = 0;
    for (AVL3_NODE *node = Root(tree); node;) {
        FetchChildren(node, level++, info);
        int order = Compare(key, node, info);
        if (order == 0)
            return ElemOf(node, info);
        place.link_left = order < 0;
        place.node = node;
        node = order < 0 ? node->left : node->right;
    }
    Balancing::insert_unique_commit(&tree->header, added, place);
    return nullptr;
}

void *QOD_AVL3_First(const AVL3_TREE *tree, const AVL3_TREE_INFO *info)
{
    return Root(tree) ? ElemOf(tree->header.left, info) : nullptr; // the header keeps the smallest on its left
}

void *QOD_AVL3_Next(void *elem, const AVL3_TREE_INFO *info)
{
    CountVisit();
    AVL3_NODE *node = NodeOf(elem, info);
    if (!AVL3_IsLinked(node))
        return nullptr;
    if (node->right) {
        node = node->right;
        while (node->left) {
            __builtin_prefetch(node->right ? node->right : node); // a walk comes there soon
            node = node->left;
        }
        return ElemOf(node, info);
    }
    AVL3_NODE *parent = NodeTraits::get_parent(node);
    while (!NodeTraits::IsHeader(parent) &&
           node == parent->right) { // up to the first one that is reached from its left
        node = parent;
        parent = NodeTraits::get_parent(parent);
    }
    return NodeTraits::IsHeader(parent) ? nullptr : ElemOf(parent, info);
}

void QOD_AVL3_Delete(AVL3_TREE *tree, void *elem, const AVL3_TREE_INFO *info)
{
    AVL3_NODE *node = NodeOf(elem, info);
    if (!AVL3_IsLinked(node))
        return;
    Balancing::erase(&tree->header, node);
    *node = {};
}

void AVL3_Unlink(AVL3_NODE *node)
{
    if (!AVL3_IsLinked(node))
        return;
    AVL3_NODE *header = NodeTraits::get_parent(node);
    while (!NodeTraits::IsHeader(header))
        header = NodeTraits::get_parent(header);
    Balancing::erase(header, node);
    *node = {};
}
