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

enum : uint16_t { // lspType
    RSVP_TRKSRC_NO_LSP = 0,
    RSVP_TRKSRC_P2P = 1,
    RSVP_TRKSRC_P2MP = 4,
};

// Labelled packets that a router has dropped, and how far they have been traced.
struct RSVP_TRKSRC_INFO_S {
    uint16_t lspType;
    uint32_t destination;
    uint16_t lspId;
    uint16_t tunnelId;
    uint32_t tunnelExtId;
    uint32_t sender;
    uint32_t keyWord;     // the label controller's own; point-to-point only
    uint32_t uiInIfindex; // on which they came
    uint32_t uiInlabel;   // with which they came
    uint8_t srcMac[6];
    uint8_t dstMac[6];
    uint32_t feiPid; // forwarding entry
    uint32_t sequence;
    uint32_t lsrId; // where the trace began
    uint32_t nextHop;
    uint32_t prevHop;
};
