// BFD records of the local data: sessions to be created later, the neighbours of each interface, and the counters.
#pragma once
#include "include/rsvp_fwd.h"

// Walks the suspended sessions. The entry just received may be deleted.
struct RSVP_BFD_SUSPEND_ITER_S {
    RSVP_BFD_SUSPEND_SESSION_S *(*next)(RSVP_BFD_SUSPEND_ITER_S *iter, RSVP_LOCAL_DATA_S *local);
    RSVP_BFD_SUSPEND_SESSION_S *at;
    RSVP_BFD_SUSPEND_SESSION_S *following;
};

void RSVP_BFD_BufferSuspendedSession(const RSVP_NBR_KEY_S *nbrKey, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_DeleteSuspendedSessionBuffer(RSVP_BFD_SUSPEND_SESSION_S *entry, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_WalkSuspendedSessionBuffer(void (*visit)(RSVP_BFD_SUSPEND_SESSION_S *entry, RSVP_LOCAL_DATA_S *local),
                                         uint32_t isDelete, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_ClearSuspendedSessionBuffer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_GetSuspendSessionIterator(RSVP_BFD_SUSPEND_ITER_S *iter, RSVP_LOCAL_DATA_S *local);
RSVP_BFD_SUSPEND_SESSION_S *RSVP_BFD_SuspendSessionIter_Next(RSVP_BFD_SUSPEND_ITER_S *iter, RSVP_LOCAL_DATA_S *local);

int32_t RSVP_Compare_NbrIndexKey(const RSVP_BFD_NBR_INDEX_KEY_S *a, const RSVP_BFD_NBR_INDEX_KEY_S *b);
uint32_t RSVP_BFD_AddNbrIndex(const RSVP_BFD_NBR_INDEX_S *record, RSVP_LOCAL_DATA_S *local); // copies key and neighbour
uint32_t RSVP_BFD_DeleteNbrIndex(const RSVP_BFD_NBR_INDEX_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// Each counts on the neighbour's interface, if there is one, and for the instance.
void RSVP_BFD_StatisticsAddBfdNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_StatisticsDelBfdNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_StatisticsAddSession(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_StatisticsDelSession(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_IsBfdNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
