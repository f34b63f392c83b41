// Hash tables whose elements embed their node and their key: for large collections that are searched, but not walked in
// the order of their keys. A search misses the cache once or twice, where a tree of a million elements does so a dozen
// times. A table grows by one bucket at a time and is never rebuilt. When memory is short it only gets slower.
#pragma once
#include <cstddef>
#include <cstdint>

#include "platform/avl.h"
#include "platform/types.h"

struct INDEX_NODE {
    INDEX_NODE *next; // in its bucket
};
struct INDEX {
    static constexpr uint32_t kFirstBuckets = 8;
    INDEX_NODE *first[kFirstBuckets];
    INDEX_NODE **segments[24]; // owned; each has as many buckets as all before it; null until it is needed
    uint32_t splits;           // buckets in use beyond the first ones
    uint32_t count;            // elements
    Handle memory;             // of the segments
};

struct INDEX_INFO {
    uint32_t (*hash)(const void *key);
    AVL3_COMPARE compare;
    size_t keyOffset;
    size_t nodeOffset;
    size_t elemSize;
};

// The hash of a key that consists of these words. Nobody outside can choose keys that collide: it differs from run to
// run.
uint32_t INDEX_Hash(uint32_t a, uint32_t b, uint32_t c = 0, uint32_t d = 0);

// Null when the element was inserted, otherwise the one that has the key already.
void *INDEX_Insert(INDEX *index, void *elem, const INDEX_INFO *info);
void *INDEX_Find(const INDEX *index, const void *key, const INDEX_INFO *info);
// The same for many keys, side by side: their cache misses overlap. The keys stand 'keySize' apart.
void INDEX_FindMany(const INDEX *index, const void *keys, size_t keySize, size_t count, void **found,
                    const INDEX_INFO *info);
void INDEX_Delete(INDEX *index, void *elem, const INDEX_INFO *info); // an element that is not in it is left alone

// A walk in no particular order. An element that was taken out has no next one.
void *INDEX_First(const INDEX *index, const INDEX_INFO *info);
void *INDEX_Next(const INDEX *index, const void *elem, const INDEX_INFO *info);
