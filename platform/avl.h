// Balanced trees whose elements embed their node and their key.
// A zeroed head is an empty tree, a zeroed node is in no tree. A head points to itself once it was used, so a record
// that holds one is not copied. In a large tree a search is faster when a record's key stands right beside its node.
#pragma once
#include <cstddef>
#include <cstdint>

struct AVL3_NODE {
    uintptr_t parentAndBalance; // the balance takes the two lowest bits; 0 while the node is in no tree
    AVL3_NODE *left;
    AVL3_NODE *right;
};
struct AVL3_TREE {
    AVL3_NODE header;
};

// Compares two keys: negative, 0 or positive.
using AVL3_COMPARE = int (*)(const void *a, const void *b);

struct AVL3_TREE_INFO {
    AVL3_COMPARE compare;
    size_t keyOffset;
    size_t nodeOffset;
};

// Null when the element was inserted, otherwise the one that has the key already.
void *QOD_AVL3_Insert_Or_Find(AVL3_TREE *tree, void *elem, const AVL3_TREE_INFO *info);
void *QOD_AVL3_Find(const AVL3_TREE *tree, const void *key, const AVL3_TREE_INFO *info);
// Mode 0: the element with the key or the next greater one; mode 1: the next strictly greater one.
void *AVL3_Find_Or_Find_Next(const AVL3_TREE *tree, const void *key, uint32_t mode, const AVL3_TREE_INFO *info);
void *QOD_AVL3_First(const AVL3_TREE *tree, const AVL3_TREE_INFO *info);
void *QOD_AVL3_Next(void *elem, const AVL3_TREE_INFO *info);
// An element that is in no tree is left alone.
void QOD_AVL3_Delete(AVL3_TREE *tree, void *elem, const AVL3_TREE_INFO *info);

// Takes a node out of the tree that it is in, whichever that is. Nothing for a node in none.
void AVL3_Unlink(AVL3_NODE *node);

inline bool AVL3_IsLinked(const AVL3_NODE *node)
{
    return node->parentAndBalance != 0;
}
