// Routes of PSBs: where this router stands in an ERO, and the whole RRO of an LSP.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

// The number of leading hops that are this router. The pointers go into the array; each is written only when there is
// such a hop. A type that cannot be used sets the flag and returns 0.
uint32_t RSVP_GetEroInfo(RSVP_ERO_INFO_S *ero, RSVP_ERO_ENTRY_S **firstRemote, RSVP_ERO_ENTRY_S **lastLocal,
                         uint32_t *isUnsupported, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetGmplsEroInfo(RSVP_ERO_INFO_S *ero, RSVP_ERO_ENTRY_S **firstRemote, RSVP_ERO_ENTRY_S **lastLocal,
                              uint32_t *isUnsupported, RSVP_LOCAL_DATA_S *local);
// The number of hops after the local ones. 'outTeLink' is the identifier of the link by which the LSP leaves.
uint32_t RSVP_GetGmplsOutifAndNexthopFromEro(RSVP_ERO_INFO_S *ero, uint32_t inIfIndex, RSVP_IFENTRY_S **outIf,
                                             uint32_t *outTeLink, uint32_t *nextHop, uint32_t *errorValue,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetIfEntryByTeLinkID(uint32_t teLinkId, RSVP_IFENTRY_S **out, RSVP_LOCAL_DATA_S *local);

// The whole RRO, ingress first, in a new array that the caller frees. Its extra buffers stay with the PSB:
// free the array with RSVP_Free, not with RSVP_FreeRroInfo.
void RSVP_GetWholeRro(RSVP_RRO_ENTRY_S **out, uint32_t *count, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_FillRRO(RSVP_RRO_ENTRY_S **array, const RSVP_PSB_S *psb, const uint32_t *count, uint32_t localCount,
                  const RSVP_RRO_ENTRY_S *localEntries);
// 'first' turned round, 'middle' and 'last' as they are, into 'out', which has room for all.
void RSVP_JoinRro(RSVP_RRO_ENTRY_S *out, const RSVP_RRO_INFO_S *first, const RSVP_RRO_ENTRY_S *middle,
                  uint32_t middleCount, const RSVP_RRO_INFO_S *last);
uint32_t RSVP_GetLabelNumInRRO(const RSVP_RRO_ENTRY_S *entries, uint32_t count, RSVP_LOCAL_DATA_S *local);

// Deep copies: an SRLG entry gets a list of its own. RSVP_ERR for an RRO without hops; free with RSVP_FreeRroInfo.
uint32_t RSVP_CopyRroInfo(RSVP_RRO_INFO_S **out, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CopyRroNodes(RSVP_RRO_ENTRY_S *to, const RSVP_RRO_ENTRY_S *from, uint32_t count,
                           RSVP_LOCAL_DATA_S *local);

// Compares values, also those of SRLG lists. A null RRO equals an empty one.
bool RSVP_IsSameRro(const RSVP_RRO_INFO_S *a, const RSVP_RRO_INFO_S *b);
// '*kept' becomes a copy of 'rro', or null for a null or empty one. The old one stands when memory is short.
uint32_t RSVP_ReplaceRro(RSVP_RRO_INFO_S **kept, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
