/*
 * Hands out numbers from a range and keeps one bit for each, in words that are set up only when
 * first reached. Creating a pool fixes the range; after that, allocation searches from a moving
 * start, reservation claims a given number, and freeing clears the bit without moving that start
 * back. The free count must agree with the bits, since it alone tells whether a search can end.
 */
#include "platform/ids.h"

#include <bit>

#include "platform/memory.h"

struct IdPool {
    uint32_t first;
    uint32_t count;
    uint32_t free;
    uint32_t next;    // where the search begins, as a distance from the first identifier
    uint32_t words;   // of 'taken' that are in use so far; the memory of the others has not been touched
    uint64_t taken[]; // one bit for each identifier; those behind the range are set for good
};

static bool IsTaken(const IdPool *pool, uint32_t at)
{
    return at / 64 < pool->words && (pool->taken[at / 64] >> at % 64 & 1) != 0;
}

// Sets up the words in order up to the wanted one. With 100 identifiers word 1 starts with bits 36
// to 63 set; with 128 an extra word 2 starts full, so the search finds nothing behind the range.
static uint64_t &Word(IdPool *pool, uint32_t word)
{
    for (; pool->words <= word; pool->words++)
        pool->taken[pool->words] = pool->words < pool->count / 64 ? 0 : ~uint64_t{0} << pool->count % 64;
    return pool->taken[word];
}

static void Take(IdPool *pool, uint32_t at)
{
    Word(pool, at / 64) |= uint64_t{1} << at % 64;
    pool->free--;
}

// The next free place from 'next' on, beginning anew at the end. One must be free.
static uint32_t FindFree(IdPool *pool)
{
    uint32_t words = pool->count / 64 + 1;
    uint32_t word = pool->next / 64;
    // Bits below the start are masked in the first word only; coming round to it again, the search
    // sees them too.
    uint64_t free = ~Word(pool, word) & ~uint64_t{0} << pool->next % 64;
    while (free == 0) {
        word = word + 1 < words ? word + 1 : 0;
        free = ~Word(pool, word);
    }
    return word * 64 + static_cast<uint32_t>(std::countr_zero(free));
}

uint32_t GRESM_CreatePool(Handle memory, uint32_t first, uint32_t last, IdPool **out)
{
    // The limit keeps the byte size computed below within 32 bits.
    if (!out || first > last || last - first >= UINT32_MAX / 2)
        return ZIB_ERR;
    uint32_t count = last - first + 1;
    uint32_t words = count / 64 + 1;
    auto size = static_cast<uint32_t>(sizeof(IdPool) + words * sizeof(uint64_t));
    auto *pool = static_cast<IdPool *>(ZIB_SimpleAlloc_F(memory, size, __FILE__, __LINE__));
    if (!pool)
        return ZIB_ERR;
    pool->first = first;
    pool->count = count;
    pool->free = count;
    pool->next = 0;
    pool->words = 0;
    *out = pool;
    return GRESM_POOL_CREATED;
}

uint32_t GRESM_AllocOneResID(IdPool *pool, uint32_t *id)
{
    if (!pool || !id)
        return GRESM_NO_POOL;
    if (pool->free == 0)
        return GRESM_EXHAUSTED;
    uint32_t at = FindFree(pool);
    Take(pool, at);
    pool->next = at + 1 < pool->count ? at + 1 : 0;
    *id = pool->first + at;
    return GRESM_ALLOCATED;
}

uint32_t GRESM_SpecifyAllocOneResID(IdPool *pool, uint32_t id)
{
    if (!pool)
        return GRESM_NO_POOL;
    // An identifier below the first one wraps to a huge distance, so one comparison covers both
    // ends: 99 in a pool from 100 gives 4294967295.
    uint32_t at = id - pool->first;
    if (at >= pool->count)
        return GRESM_OUTSIDE;
    if (IsTaken(pool, at))
        return GRESM_TAKEN;
    Take(pool, at);
    if (at >= pool->next)
        pool->next = at + 1 < pool->count ? at + 1 : 0;
    return GRESM_RESERVED;
}

uint32_t GRESM_FreeOneResID(IdPool *pool, uint32_t id)
{
    if (!pool)
        return ZIB_ERR;
    uint32_t at = id - pool->first;
    if (at >= pool->count || !IsTaken(pool, at))
        return ZIB_ERR;
    pool->taken[at / 64] &= ~(uint64_t{1} << at % 64);
    pool->free++;
    return ZIB_OK;
}

uint32_t GRESM_TakenCount(const IdPool *pool)
{
    return pool ? pool->count - pool->free : 0;
}

uint32_t GRESM_SetStep(IdPool *pool, uint32_t)
{
    return pool ? ZIB_OK : ZIB_ERR;
}

uint32_t GRESM_DestroyPool(Handle, IdPool *pool)
{
    if (!pool)
        return ZIB_ERR;
    ZIB_Free_F(pool, __FILE__, __LINE__);
    return ZIB_OK;
}
