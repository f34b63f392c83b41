// A neighbour as track source knows it: packets of broken LSPs are traced hop by hop upstream.
#pragma once
#include "include/rsvp_type_nbr.h"

struct RSVP_TRKSRC_PEER_S {
    AVL3_NODE treeNode;
    RSVP_NBR_KEY_S key;
    uint32_t hasAbility;    // 1: advertised in the last Path from it
    uint8_t isIncompatible; // 1: it refused the neighbour-information object
    uint32_t idleCount;     // aging scans in a row without a Path from it
    uint32_t backupVer;     // on the standby: batch that last confirmed it
};
