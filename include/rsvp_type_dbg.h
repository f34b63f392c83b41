// Debug conditions: they narrow the output of a debug category to some LSPs or one neighbour.
#pragma once
#include <cstdint>

#include "platform/avl.h"
#include "platform/list.h"

enum : uint32_t { // types of a debug condition
    RSVP_DBGCOND_NONE = 0,
    RSVP_DBGCOND_NBR = 1,
    RSVP_DBGCOND_LSP = 2,
};

// In all values but the first two, 0 stands for any.
struct RSVP_DEBUG_COND_KEY_S {
    uint32_t category; // a single RSVP_DBG_ bit
    uint32_t type;     // RSVP_DBGCOND_
    uint16_t sessionId;
    uint16_t lspId;
    uint32_t ingress;
    uint32_t egress;
    uint32_t nbrAddr; // type RSVP_DBGCOND_NBR only, all the others type RSVP_DBGCOND_LSP
};

struct RSVP_DBG_COND_S {
    AVL3_NODE treeNode;
    RSVP_DEBUG_COND_KEY_S key;
    uint32_t isActive;
    uint32_t hasSessionId; // 1: session identifier 0 is a value, not "any"
};

// Tunnels and neighbours whose packets are printed; with both lists empty all are.
struct RSVP_DBG_TNNL_COND_S {
    DLL_NODE listNode;
    uint16_t sessionId;
    uint16_t lspId;
    uint32_t ingress;
    uint32_t egress;
};
struct RSVP_DBG_NBR_COND_S {
    DLL_NODE listNode;
    uint32_t nbrAddr;
};
