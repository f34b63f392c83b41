// A list of at most n records that reuses its oldest one, so that a flood costs no memory and no allocation.
#pragma once
#include "include/rsvp_list.h"
#include "include/rsvp_mem.h"

struct RSVP_RING_S {
    uint32_t capacity;
    bool isNewestFirst;
};

// Returns a zeroed record that is linked as the newest, or null when memory is short. 'replaced' is a record of the
// list to be reused in place of the oldest.
template <class Elem>
Elem *RSVP_RingAdd(RSVP_LIST_S<Elem> &list, RSVP_RING_S ring, RSVP_LOCAL_DATA_S *local, Elem *replaced = nullptr)
{
    Elem *record = replaced;
    if (!record && RSVP_ListSize(list) >= ring.capacity)
        record = ring.isNewestFirst ? RSVP_ListLast(list) : RSVP_ListFirst(list);
    if (record) {
        RSVP_ListRemove(list, record);
        *record = {};
    } else if (record = RSVP_New<Elem>(RSVP_MEM_LOG, local); !record) {
        return nullptr;
    }

    if (ring.isNewestFirst)
        RSVP_ListPushFront(list, record);
    else
        RSVP_ListPushBack(list, record);
    return record;
}
