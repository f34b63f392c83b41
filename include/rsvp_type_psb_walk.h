// Walks over the PSBs of the whole instance: the filter, and the position of a walk.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

enum : uint32_t { // ifMode: which interface of the PSB the indexes are compared with
    RSVP_MATCH_IF_EITHER = 0,
    RSVP_MATCH_IF_IN = 1,
    RSVP_MATCH_IF_OUT = 2,
    RSVP_MATCH_IF_BOTH = 3,
};
enum : uint32_t { // destTestMode
    RSVP_MATCH_DEST_EXCLUDE = 0,
    RSVP_MATCH_DEST_REQUIRE = 1,
    RSVP_MATCH_DEST_ANY = 2,
};
inline constexpr uint8_t RSVP_MATCH_FRR_ANY = 255;

// Filled by the displays; the iterator has a default that passes every PSB of a session without GMPLS.
struct RSVP_PSB_MATCH_COND_S {
    // Session
    uint8_t cType;
    uint32_t isAnyCType; // 1: cType is not compared
    uint32_t destination;
    uint32_t hasDestination;
    uint16_t tunnelId;
    uint32_t hasTunnelId;
    uint32_t tunnelExtId; // 0: any
    uint32_t gmplsFilter; // 1 only GMPLS sessions, 0 only others, anything else both
    uint32_t isGmplsFilterOff;
    uint32_t destTestMode; // a second test of the destination
    uint32_t destTestAddr;
    uint32_t destTestMaskLen; // the address counts with 32 only

    // LSP and sub-LSP
    uint16_t lspId;
    uint32_t hasLspId;
    uint32_t leafDest;
    uint32_t hasLeafDest;
    uint16_t subGroupId;
    uint32_t subGroupOrigId;
    uint32_t hasSubGroup;

    // PSB
    uint32_t prevHop; // 0: any
    uint32_t nextHop; // 0: any
    uint32_t ifMode;
    uint32_t inIfIndex; // all ones: not given
    uint32_t outIfIndex;
    uint32_t detourLabel;         // label towards upstream of a detour; all ones: any
    uint32_t outLabel;            // label from downstream; all ones: any
    char tunnelName[256];         // empty: any; the last byte is 0
    RSVP_SESSION_KEY_S bypassKey; // bound bypass; destination 0: any
    uint8_t isConnectedOnly;
    uint8_t lsrRoleQuery;  // 0 all
    uint8_t frrInUseQuery; // RSVP_MATCH_FRR_ANY
    uint8_t rroFlagQuery;  // 0 any
};

// Owned by its caller. It holds no reference: move it on with 'forwardDel' before the current PSB is deleted.
struct RSVP_PSB_ITERATOR_S {
    RSVP_PSB_S *current;
    RSVP_PSB_S *next;                  // fetched in advance
    const RSVP_PSB_MATCH_COND_S *cond; // the caller's, or 'own'
    RSVP_PSB_MATCH_COND_S own;
    uint32_t isStartIncluded; // 1 while the PSB that the walk began with may still be returned
    RSVP_PSB_S *(*step)(RSVP_PSB_ITERATOR_S *iter, RSVP_LOCAL_DATA_S *local);
    RSVP_PSB_S *(*forwardDel)(RSVP_PSB_ITERATOR_S *iter, RSVP_LOCAL_DATA_S *local);
};

// Called for each PSB by a visit of all PSBs; it may delete the PSB.
using RSVP_PSB_VISIT = uint32_t (*)(RSVP_PSB_S *psb, void *arg, RSVP_LOCAL_DATA_S *local);
