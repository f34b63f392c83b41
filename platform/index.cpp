// Linear hashing: each element beyond the number of buckets splits one bucket in two.
#include "platform/index.h"

#include <bit>
#include <iterator>
#include <utility>

#include <sys/random.h>

#include "platform/memory.h"

namespace
{
using Bucket = INDEX_NODE *;

// Multiply-shift hashing with secret factors: whatever the keys are, they are spread as if at random.
struct Secrets {
    uint64_t words[5];
    Secrets()
    {
        if (getrandom(words, sizeof(words), GRND_NONBLOCK) != sizeof(words))
            for (uint64_t &word : words) // early in the start of a machine; addresses are secret too
                word = (reinterpret_cast<uintptr_t>(&word) + 1) * 0x9E3779B97F4A7C15;
    }
};
const Secrets secrets;

const void *KeyOf(const void *elem, const INDEX_INFO *info)
{
    return static_cast<const std::byte *>(elem) + info->keyOffset;
}
INDEX_NODE *NodeOf(void *elem, const INDEX_INFO *info)
{
    void *node = static_cast<std::byte *>(elem) + info->nodeOffset;
    return static_cast<INDEX_NODE *>(node);
}
void *ElemOf(INDEX_NODE *node, const INDEX_INFO *info)
{
    return node ? reinterpret_cast<std::byte *>(node) - info->nodeOffset : nullptr;
}

uint32_t BucketCount(const INDEX &index)
{
    return INDEX::kFirstBuckets + index.splits;
}

// The bucket of a place: among the first ones, or in the segment that begins at the power of two below it.
Bucket &BucketAt(const INDEX &index, uint32_t place)
{
    if (place < INDEX::kFirstBuckets)
        return const_cast<Bucket &>(index.first[place]);
    return index.segments[std::bit_width(place / INDEX::kFirstBuckets) - 1][place - std::bit_floor(place)];
}

uint32_t PlaceOf(const INDEX &index, const void *key, const INDEX_INFO *info)
{
    const uint32_t half = std::bit_floor(BucketCount(index));
    const uint32_t place = info->hash(key) & (2 * half - 1);
    return place < BucketCount(index) ? place : place - half; // that one has not been split yet
}

Bucket &BucketOf(const INDEX &index, const void *key, const INDEX_INFO *info)
{
    return BucketAt(index, PlaceOf(index, key, info));
}

void Push(Bucket &bucket, INDEX_NODE *node)
{
    node->next = std::exchange(bucket, node);
}

// A segment is not cleared, which would take milliseconds: each bucket is when it comes into use.
void Split(INDEX &index, const INDEX_INFO *info)
{
    const uint32_t added = BucketCount(index);
    if (added == INDEX::kFirstBuckets << std::size(index.segments))
        return;
    Bucket *&segment = index.segments[std::bit_width(added / INDEX::kFirstBuckets) - 1];
    if (!segment)
        segment = static_cast<Bucket *>(
            ZIB_SimpleAlloc_F(index.memory, added * uint32_t{sizeof(Bucket)}, __FILE__, __LINE__));
    if (!segment)
        return;
    BucketAt(index, added) = nullptr;
    index.splits++;
    for (Bucket next = std::exchange(BucketAt(index, added - std::bit_floor(added)), nullptr); next;) {
        INDEX_NODE *node = std::exchange(next, next->next);
        Push(BucketOf(index, KeyOf(ElemOf(node, info), info), info), node);
    }
}

[[gnu::always_inline]] inline void Fetch(const void *elem, const INDEX_INFO *info)
{
    constexpr size_t kCacheLine = 64;
    for (size_t at = 0; at < info->elemSize; at += kCacheLine)
        __builtin_prefetch(static_cast<const std::byte *>(elem) + at);
}

void *FindIn(Bucket bucket, const void *key, const INDEX_INFO *info)
{
    for (INDEX_NODE *node = bucket; node; node = node->next) {
        void *elem = ElemOf(node, info);
        Fetch(elem, info); // it is rarely the wrong one, and whoever looks for it reads it
        if (info->compare(key, KeyOf(elem, info)) == 0)
            return elem;
    }
    return nullptr;
}

void *FirstFrom(const INDEX *index, uint32_t place, const INDEX_INFO *info)
{
    for (; index->count != 0 && place < BucketCount(*index); place++)
        if (INDEX_NODE *node = BucketAt(*index, place))
            return ElemOf(node, info);
    return nullptr;
}
} // namespace

uint32_t INDEX_Hash(uint32_t a, uint32_t b, uint32_t c, uint32_t d)
{
    const uint64_t *s = secrets.words;
    return static_cast<uint32_t>(((a + s[0]) * (b + s[1]) + (c + s[2]) * (d + s[3]) + s[4]) >> 32);
}

void *INDEX_Insert(INDEX *index, void *elem, const INDEX_INFO *info)
{
    if (index->count >= BucketCount(*index))
        Split(*index, info);
    const void *key = KeyOf(elem, info);
    Bucket &bucket = BucketOf(*index, key, info);
    if (void *present = FindIn(bucket, key, info))
        return present;
    Push(bucket, NodeOf(elem, info));
    index->count++;
    return nullptr;
}

void *INDEX_Find(const INDEX *index, const void *key, const INDEX_INFO *info)
{
    return FindIn(BucketOf(*index, key, info), key, info);
}

// Until a search ends, its place in 'found' holds its bucket, then the first node there.
void INDEX_FindMany(const INDEX *index, const void *keys, size_t keySize, size_t count, void **found,
                    const INDEX_INFO *info)
{
    const auto *key = static_cast<const std::byte *>(keys);
    for (size_t i = 0; i < count; i++) {
        found[i] = &BucketOf(*index, key + i * keySize, info);
        __builtin_prefetch(found[i]);
    }
    for (size_t i = 0; i < count; i++) {
        found[i] = *static_cast<Bucket *>(found[i]);
        if (found[i])
            Fetch(ElemOf(static_cast<INDEX_NODE *>(found[i]), info), info);
    }
    for (size_t i = 0; i < count; i++)
        found[i] = FindIn(static_cast<INDEX_NODE *>(found[i]), key + i * keySize, info);
}

void INDEX_Delete(INDEX *index, void *elem, const INDEX_INFO *info)
{
    const INDEX_NODE *node = NodeOf(elem, info);
    Bucket *link = &BucketOf(*index, KeyOf(elem, info), info);
    while (*link && *link != node)
        link = &(*link)->next;
    if (!*link)
        return;
    *link = node->next;
    if (--index->count != 0)
        return;
    for (Bucket *&segment : index->segments)
        ZIB_Free_F(std::exchange(segment, nullptr), __FILE__, __LINE__);
    index->splits = 0;
}

void *INDEX_First(const INDEX *index, const INDEX_INFO *info)
{
    return FirstFrom(index, 0, info);
}

void *INDEX_Next(const INDEX *index, const void *elem, const INDEX_INFO *info)
{
    const auto *node = NodeOf(const_cast<void *>(elem), info);
    if (node->next)
        return ElemOf(node->next, info);
    return FirstFrom(index, PlaceOf(*index, KeyOf(elem, info), info) + 1, info);
}
