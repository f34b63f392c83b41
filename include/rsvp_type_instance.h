// The RSVP instances of the router, this one included.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_peer.h"
#include "platform/list.h"

struct RSVP_DI_RSVP_CB_S {
    DLL_NODE listNode; // list of the local data, which owns the block
    uint32_t pid;      // key
    uint32_t status;   // RSVP_PEER_AVAILABLE ..
    uint32_t subStatus;
    uint32_t cmptState; // RSVP_CMPT_DOWN ..
    MmgrInst *inst;     // owned; null for this instance's own block
    uint16_t cfgVer;    // CfgSmoothVer when its process identifier was last configured
    RSVP_SMOOTH_RUN_S active;
    RSVP_SMOOTH_RUN_S passive;
    RSVP_PEER_MSG_CNT_S msgCnt;
    uint32_t agedCaches;   // send caches that its core did not renew
    uint32_t markedCaches; // of the aging under way: they go if the next one finds them as they are
    uint32_t cleanedLsps;  // that its neighbours did not renew
    CpuTick createTick;
    CpuTick statusTick; // last change of the status
};

// A send cache that aging has removed.
struct RSVP_DI_AGED_CACHE_INFO_S {
    uint32_t ingress;
    uint32_t egress;
    uint32_t nextHop;
    uint8_t cType;
    uint16_t tunnelId;
    uint16_t lspId;
    uint16_t subGroupId;
    uint32_t subGroupOrigId;
};

// Smoothing and aging towards one instance, for the displays.
struct RSVP_DI_PARTNER_STAT_S {
    DLL_NODE listNode;
    uint32_t pid;
    CpuTick smoothStart;
    CpuTick smoothEnd;
    CpuTick agingStart;
    CpuTick agingEnd;
    uint32_t agedPathSend; // caches of the current aging
    uint32_t agedResvSend;
    RSVP_DI_AGED_CACHE_INFO_S *lastPathSend; // owned, as the next one; null while there is none
    RSVP_DI_AGED_CACHE_INFO_S *lastResvSend;
    uint32_t cleanedPsbs; // by the clean-up after smoothing
    uint32_t cleanedRsbs;
    RSVP_S2L_LEAF_KEY_S *lastCleanedPsb; // owned, as the next one; null while there is none
    RSVP_S2L_LEAF_KEY_S *lastCleanedRsb;
};
