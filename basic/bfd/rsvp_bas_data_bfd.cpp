/*
 * Keeps the BFD bookkeeping of an instance in local->bfd. Suspended sessions are buffered by
 * neighbour key, each entry linked into a list for walking and a tree for lookup, and can be
 * visited by callback or by iterator. A second tree orders neighbours by interface. The counters
 * are stepped in pairs, one on the interface and one for the instance, by add and delete functions
 * that callers have to balance.
 */
#include "basic/bfd/rsvp_bas_data_bfd.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_order.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_bfd.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1005, "rsvp_bas_data_bfd"};

// Suspended sessions

void RSVP_BFD_BufferSuspendedSession(const RSVP_NBR_KEY_S *nbrKey, RSVP_LOCAL_DATA_S *local)
{
    // The tree lookup keeps a neighbour from being buffered twice.
    if (RSVP_AnyNull({nbrKey, local}) || RSVP_TreeFind(local->bfd.suspendedTree, *nbrKey))
        return;
    auto *entry = RSVP_New<RSVP_BFD_SUSPEND_SESSION_S>(RSVP_MEM_SIGNAL, local);
    // Without memory the session is not buffered, and the caller isn't told.
    if (!entry)
        return;
    entry->nbrKey = *nbrKey;
    RSVP_ListPushFront(local->bfd.suspendedList, entry);
    RSVP_TreeInsert(local->bfd.suspendedTree, entry);
}

void RSVP_BFD_DeleteSuspendedSessionBuffer(RSVP_BFD_SUSPEND_SESSION_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entry, local}))
        return;
    // The entry hangs in both structures, so it has to leave both before it is freed; otherwise
    // the other one would keep a dangling pointer.
    RSVP_ListRemove(local->bfd.suspendedList, entry);
    RSVP_TreeRemove(local->bfd.suspendedTree, entry);
    RSVP_Free(&entry, local);
}

void RSVP_BFD_WalkSuspendedSessionBuffer(void (*visit)(RSVP_BFD_SUSPEND_SESSION_S *entry, RSVP_LOCAL_DATA_S *local),
                                         uint32_t isDelete, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    for (RSVP_BFD_SUSPEND_SESSION_S &entry : local->bfd.suspendedList) {
        // The visitor runs before the deletion and still sees a whole entry. With isDelete set it
        // must not delete the entry itself, since the walk does so right after.
        if (visit)
            visit(&entry, local);
        if (isDelete != 0)
            RSVP_BFD_DeleteSuspendedSessionBuffer(&entry, local);
    }
}

void RSVP_BFD_ClearSuspendedSessionBuffer(RSVP_LOCAL_DATA_S *local)
{
    RSVP_BFD_WalkSuspendedSessionBuffer(nullptr, 1, local);
}

// Sets the iterator before the first entry; the first call of RSVP_BFD_SuspendSessionIter_Next
// then gives the head of the list.
uint32_t RSVP_BFD_GetSuspendSessionIterator(RSVP_BFD_SUSPEND_ITER_S *iter, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({iter, local}))
        return RSVP_ERR;
    *iter = {RSVP_BFD_SuspendSessionIter_Next, nullptr, nullptr};
    return RSVP_OK;
}

RSVP_BFD_SUSPEND_SESSION_S *RSVP_BFD_SuspendSessionIter_Next(RSVP_BFD_SUSPEND_ITER_S *iter, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({iter, local}))
        return nullptr;
    const auto &list = local->bfd.suspendedList;
    // Both pointers are dropped when the list has become empty, as they may point to entries that
    // are gone.
    if (RSVP_ListSize(list) == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Suspend session do not exists.");
        iter->at = iter->following = nullptr;
        return nullptr;
    }
    // A null 'at' means start. With entries A and B the calls give A, B, null and then A again, so
    // a caller has to stop at the first null. It may delete the entry it was given, but not the
    // one in 'following'.
    iter->at = iter->at ? iter->following : RSVP_ListFirst(list);
    iter->following = iter->at ? RSVP_ListNext(list, iter->at) : nullptr; // the caller may delete what it gets
    return iter->at;
}

// Neighbours in interface order

int32_t RSVP_Compare_NbrIndexKey(const RSVP_BFD_NBR_INDEX_KEY_S *a, const RSVP_BFD_NBR_INDEX_KEY_S *b)
{
    if (RSVP_AnyNull({a, b}))
        return 0;
    // The interface comes first, so the neighbours of one interface lie next to each other in the
    // tree.
    return RSVP_OrderBy(a, b, &RSVP_BFD_NBR_INDEX_KEY_S::ifIndex, &RSVP_BFD_NBR_INDEX_KEY_S::localAddr,
                        &RSVP_BFD_NBR_INDEX_KEY_S::nbrAddr);
}

uint32_t RSVP_BFD_AddNbrIndex(const RSVP_BFD_NBR_INDEX_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    auto *index = RSVP_New<RSVP_BFD_NBR_INDEX_S>(RSVP_MEM_SIGNAL, local);
    if (!index)
        return RSVP_ERR;
    index->key = record->key;
    index->nbr = record->nbr;
    // The entry already in the tree stays with its own nbr, and the new one is freed. The answer
    // is RSVP_OK in both cases, so a changed nbr needs RSVP_BFD_DeleteNbrIndex first.
    if (RSVP_TreeInsert(local->bfd.nbrIndexTree, index)) // listed already
        RSVP_Free(&index, local);
    return RSVP_OK;
}

uint32_t RSVP_BFD_DeleteNbrIndex(const RSVP_BFD_NBR_INDEX_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    RSVP_BFD_NBR_INDEX_S *index = RSVP_TreeFind(local->bfd.nbrIndexTree, *key);
    // A key that isn't listed counts as deleted, so a repeated call does no harm.
    if (!index)
        return RSVP_OK;
    RSVP_TreeRemove(local->bfd.nbrIndexTree, index);
    RSVP_Free(&index, local);
    return RSVP_OK;
}

// Counters

static void Count(const RSVP_NBR_S *nbr, uint32_t RSVP_IFENTRY_S::*onInterface, uint32_t RSVP_LOCAL_BFD_S::*inInstance,
                  bool (*step)(uint32_t &counter), RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return;
    // The interface may no longer be found. The instance counter is stepped all the same, so it
    // need not equal the sum over the interfaces.
    if (RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(nbr->ifIndex, local))
        step(ifEntry->*onInterface);
    step(local->bfd.*inInstance);
}

void RSVP_BFD_StatisticsAddBfdNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    Count(nbr, &RSVP_IFENTRY_S::bfdNbrNum, &RSVP_LOCAL_BFD_S::bfdNbrCount, RSVP_CountUp<uint32_t>, local);
}

void RSVP_BFD_StatisticsDelBfdNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    Count(nbr, &RSVP_IFENTRY_S::bfdNbrNum, &RSVP_LOCAL_BFD_S::bfdNbrCount, RSVP_CountDown<uint32_t>, local);
}

void RSVP_BFD_StatisticsAddSession(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    Count(nbr, &RSVP_IFENTRY_S::bfdSessionNum, &RSVP_LOCAL_BFD_S::bfdSessionCount, RSVP_CountUp<uint32_t>, local);
}

void RSVP_BFD_StatisticsDelSession(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    Count(nbr, &RSVP_IFENTRY_S::bfdSessionNum, &RSVP_LOCAL_BFD_S::bfdSessionCount, RSVP_CountDown<uint32_t>, local);
}

uint32_t RSVP_BFD_IsBfdNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return 0;
    // 1 only when the flag is set and both addresses are known, otherwise 0.
    return nbr->ucLspNbrFlag != 0 && nbr->key.nbrAddr != 0 && nbr->key.localAddr != 0;
}
