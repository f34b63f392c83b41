// A row of the table of tunnels as the management view shows it.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/avl.h"

struct RSVP_TEMIB_TUNNEL_KEY_S {
    uint16_t tunnelId;
    uint16_t lspId;
    uint32_t ingress;
    uint32_t egress;
};
struct RSVP_TEMIB_TUNNEL_S {
    AVL3_NODE treeNode;
    RSVP_TEMIB_TUNNEL_KEY_S key;
    RSVP_PSB_S *psb; // not owned; null after its removal
};
