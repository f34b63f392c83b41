// Records of off-line interfaces. None is removed before the end of work.
#include "basic/interface/rsvp_bas_offif.h"

#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_slot.h"

// Keeps one address per interface index in offIfTree: a known index has its address overwritten in
// place, a new one gets a record.
static constexpr RSVP_SOURCE_S kSource{1224, "rsvp_bas_offif"};

uint32_t RSVP_CreateOrUpdateOffLineIf(uint32_t ifIndex, uint32_t address, RSVP_OFFLINE_IF_S **out,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, local}))
        return RSVP_ERR;
    *out = RSVP_TreeFind(local->interface.offIfTree, ifIndex);
    // The record found stays where it is in the tree, so pointers to it that were handed out
    // earlier see the new address.
    if (*out) {
        (*out)->ipAddr = address;
        RSVP_TRACE(RSVP_DBG_EVENT, "Update off line interface, ifIndex 0x%x, ipAddr 0x%x.", ifIndex, address);
        return RSVP_OK;
    }
    auto *record = RSVP_New<RSVP_OFFLINE_IF_S>(RSVP_MEM_SIGNAL, local);
    // The failed search has already set 'out' to null.
    if (!record)
        return RSVP_NO_MEMORY;
    // The index is the search key and must be set before the insertion.
    record->ifIndex = ifIndex;
    record->ipAddr = address;
    RSVP_TreeInsert(local->interface.offIfTree, record);
    RSVP_TRACE(RSVP_DBG_EVENT, "Add off line interface, ifIndex 0x%x, ipAddr 0x%x.", ifIndex, address);
    *out = record;
    return RSVP_OK;
}

void RSVP_DestroyOffIfTree(RSVP_LOCAL_DATA_S *local)
{
    // Pointers obtained through 'out' are invalid after this.
    if (!RSVP_AnyNull({local}))
        RSVP_FreeAll(local->interface.offIfTree, local);
}
