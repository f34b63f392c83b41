// Cuts the neighbourhood of a looping address out of an RRO. Labels and other subobjects are skipped.
#include "basic/distributed/rsvp_bas_dix_loop.h"

#include <algorithm>
#include <cstring>

#include "include/rsvp_assert.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_route.h"

uint32_t RSVP_FindLoopIndex(const RSVP_RRO_INFO_S *rro, uint32_t loopAddr)
{
    // Labels are passed over but still counted, so the result is an index into 'entries' and not
    // the number of an address.
    for (uint32_t i = 0; i < rro->count; i++)
        if (rro->entries[i].type == RSVP_SUBOBJ_IPV4 && rro->entries[i].address == loopAddr)
            return i;
    return rro->count;
}

uint32_t RSVP_GetPartialLoopPathBeforeLoopAddr(const RSVP_RRO_INFO_S *rro, uint32_t loopIndex, uint32_t *path,
                                               uint32_t capacity, uint32_t *first, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({rro, path, first, local}))
        return RSVP_ERR;
    *first = capacity / 2;
    // Goes back from the hop before the loop and fills places downwards: a capacity of 8 has its
    // middle at 4, which leaves places 3 to 0.
    for (uint32_t i = std::min(loopIndex, rro->count); i > 0 && *first > 0; i--)
        if (rro->entries[i - 1].type == RSVP_SUBOBJ_IPV4)
            path[--*first] = rro->entries[i - 1].address;
    return RSVP_OK;
}

uint32_t RSVP_GetPartialLoopPathAfterLoopAddr(const RSVP_RRO_INFO_S *rro, uint32_t loopIndex, uint32_t *path,
                                              uint32_t capacity, uint32_t *last, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({rro, path, last, local}))
        return RSVP_ERR;
    *last = capacity / 2;
    // With a capacity of 8 this fills places 5 to 7, one fewer than on the other side.
    for (uint32_t i = loopIndex + 1; i < rro->count && *last + 1 < capacity; i++)
        if (rro->entries[i].type == RSVP_SUBOBJ_IPV4)
            path[++*last] = rro->entries[i].address;
    return RSVP_OK;
}

uint32_t RSVP_GetPartialLoopPathFromRRO(const RSVP_RRO_INFO_S *rro, uint32_t loopIndex, uint32_t *path,
                                        uint32_t capacity, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kMinCapacity = 3;
    if (RSVP_AnyNull({rro, path, count, local}))
        return RSVP_ERR;
    // Three is the least capacity that has a place on each side of the middle. An index equal to
    // the count, which RSVP_FindLoopIndex gives for no match, is refused here.
    if (loopIndex >= rro->count || capacity < kMinCapacity || capacity > RSVP_LOOP_PATH_MAX) {
        RSVP_ASSERT("loop at hop %u of %u, room for %u", loopIndex, rro->count, capacity);
        return RSVP_ERR;
    }
    uint32_t first = 0;
    uint32_t last = 0;
    path[capacity / 2] = rro->entries[loopIndex].address;
    RSVP_GetPartialLoopPathBeforeLoopAddr(rro, loopIndex, path, capacity, &first, local);
    RSVP_GetPartialLoopPathAfterLoopAddr(rro, loopIndex, path, capacity, &last, local);
    *count = last - first + 1;
    // The filled stretch moves to the front, and the two ranges can overlap. Two hops before and
    // one after in a capacity of 8 give first 2 and last 5, so 4 addresses move from place 2 to
    // place 0.
    std::memmove(path, path + first, *count * sizeof(*path));
    return RSVP_OK;
}
