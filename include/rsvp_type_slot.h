// LSPs counted by the slot of their interfaces, and interfaces whose board is away.
#pragma once
#include <cstdint>

#include "platform/avl.h"

struct RSVP_IF_SLOT_S {
    AVL3_NODE treeNode;
    uint32_t Slot;
    uint32_t LspCount;
    uint8_t ExceedAlrmFlag; // 1 while the slot's alarm is raised
};
struct RSVP_OFFLINE_IF_S {
    AVL3_NODE treeNode;
    uint32_t ifIndex;
    uint32_t ipAddr;     // the last one that was known
    uint32_t upLspCount; // LSPs that came in there, while the interface has no entry
};
