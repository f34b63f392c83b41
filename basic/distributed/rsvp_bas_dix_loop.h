// The part of an RRO around the hop at which it loops (RFC 3209 4.4.4), for diagnosis, the event log and the alarms.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_LOOP_PATH_MAX = 8;

// Index of the first hop with this address; the number of hops when there is none.
uint32_t RSVP_FindLoopIndex(const RSVP_RRO_INFO_S *rro, uint32_t loopAddr);

// The looping address between its IPv4 neighbours, in RRO order: up to capacity / 2 before it, the rest after it.
uint32_t RSVP_GetPartialLoopPathFromRRO(const RSVP_RRO_INFO_S *rro, uint32_t loopIndex, uint32_t *path,
                                        uint32_t capacity, uint32_t *count, RSVP_LOCAL_DATA_S *local);
// These fill the places on one side of the middle of 'path', nearest hop first, and tell the outermost place that is
// filled: the middle when there is no such hop.
uint32_t RSVP_GetPartialLoopPathBeforeLoopAddr(const RSVP_RRO_INFO_S *rro, uint32_t loopIndex, uint32_t *path,
                                               uint32_t capacity, uint32_t *first, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetPartialLoopPathAfterLoopAddr(const RSVP_RRO_INFO_S *rro, uint32_t loopIndex, uint32_t *path,
                                              uint32_t capacity, uint32_t *last, RSVP_LOCAL_DATA_S *local);
