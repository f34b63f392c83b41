// Neighbours: creation, look-up, references, deletion, and the neighbours that BFD reported down a moment ago.
// Features create a neighbour through RSVP_GetOrCreateNbr, which also does the work that a new one needs.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

int32_t RSVP_CompareNbr(const RSVP_NBR_KEY_S *a, const RSVP_NBR_KEY_S *b);
int32_t RSVP_Compare_NbrCacheKey(const RSVP_CACHE_S *a, const RSVP_CACHE_S *b);      // Path caches of a neighbour
int32_t RSVP_Compare_ResvSendNbrCache(const RSVP_CACHE_S *a, const RSVP_CACHE_S *b); // its resv-send caches
int32_t RSVP_Compare_ResvRecvNbrCache(const RSVP_CACHE_S *a, const RSVP_CACHE_S *b); // its resv-receive caches
int32_t RSVP_CompareTelinkNbr(const uint32_t *a, const uint32_t *b);

// 'out' gets the neighbour, or null on every failure.
uint32_t RSVP_DATA_CreateNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t ifIndex, RSVP_NBR_S **out,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NbrInit(RSVP_NBR_S *nbr, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

RSVP_NBR_S *RSVP_GetNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, RSVP_LOCAL_DATA_S *local);
RSVP_NBR_S *RSVP_GetNextHopNbrByPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_NBR_S *RSVP_GetPrevHopNbrByPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Background work holds a reference on a neighbour whose LSPs it may delete. Both of the last two may free it.
void RSVP_IncReferenceToNbr(RSVP_NBR_S *nbr);
uint32_t RSVP_DecReferenceToNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckAndDeleteNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
inline void RSVP_Hold(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *) // for RSVP_REF_S
{
    RSVP_IncReferenceToNbr(nbr);
}
inline void RSVP_Release(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DecReferenceToNbr(nbr, local);
}

bool RSVP_NbrHasCaches(const RSVP_NBR_S *nbr);
// A Path of this cache has come from it, directly or over a bypass.
void RSVP_MarkNbrSeen(RSVP_NBR_S *nbr, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsEmptyNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NeedDelayDelNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartNbrDelayDelTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProNbrDelayDelTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Deletes at once, whatever the neighbour still holds, and clears the caller's pointer.
uint32_t RSVP_DeleteNbr(RSVP_NBR_S **nbrRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DestroyNbrTree(RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteAllNbrSrvPriNode(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Releases an integrity configuration: its keychain, then the wiped record. For neighbours and interfaces.
void RSVP_ReleaseCfgAuth(RSVP_CFG_AUTH_S **authRef, RSVP_LOCAL_DATA_S *local);

RSVP_BFD_TEMP_NBR_S *RSVP_GetTempNbrForBfd(const uint32_t *localAddr, const uint32_t *nbrAddr,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateTempNbrForBfd(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_ClearAllTempNbrForBfd(RSVP_LOCAL_DATA_S *local);
void RSVP_ClearIfTempNbrForBfd(const uint32_t *localAddr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ClearOneTempNbrForBfd(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
