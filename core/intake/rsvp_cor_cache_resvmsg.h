// Resv messages on the neighbour side: the caches of what is received and sent.
#pragma once
#include <span>

#include "include/rsvp_fwd.h"
#include "include/rsvp_type_msg.h"

// The part decode of a Resv or ResvTear, for as long as the message is handled.
struct RSVP_RECEIVED_RESV_S {
    RSVP_RESV_DECODE_INFO_S info;
    RSVP_DECODE_CTX_S ctx;
    RSVP_LOCAL_DATA_S *local;

    RSVP_RECEIVED_RESV_S(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *instance); // ready for the decoder
    RSVP_RECEIVED_RESV_S(const RSVP_RECEIVED_RESV_S &) = delete;
    RSVP_RECEIVED_RESV_S &operator=(const RSVP_RECEIVED_RESV_S &) = delete;
    ~RSVP_RECEIVED_RESV_S();
};
// Its senders, in the order of the message.
auto RSVP_NmFlowsOf(auto *info)
{
    return std::span(info->pool, static_cast<size_t>(info->nextFree - info->pool));
}

uint32_t RSVP_NmProcResvMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// Its steps. Each answers what it refuses with a ResvErr, where one is due.
uint32_t RSVP_NmPreProcResvMsg(RSVP_PKT_INFO_S *pkt, RSVP_RECEIVED_RESV_S *resv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckIsValidResvMsg(const RSVP_RESV_DECODE_INFO_S *info, uint8_t *code, uint16_t *value,
                                  RSVP_LOCAL_DATA_S *local);
// Checks one sender against its path send cache. RSVP_MSG_REFUSED: go on with the next sender.
uint32_t RSVP_ResvProcPathSndCache(const RSVP_SESSIONENTRY_S *session, const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec,
                                   const RSVP_RESV_DECODE_INFO_S *info, RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Takes the Resv into the cache of a sender's first leaf: RSVP_OK, RSVP_NM_CHANGED, RSVP_NM_UNANSWERED or a failure.
uint32_t RSVP_NmProcResvSpecificFilter(RSVP_PKT_INFO_S *pkt, RSVP_CACHE_LEAF_S *leaf, RSVP_RECEIVED_RESV_S *resv,
                                       RSVP_LOCAL_DATA_S *local);
// The same for a leaf that has a cache. A changed Resv moves this leaf alone to a new one.
uint32_t RSVP_NmUpdateResvMsg(RSVP_CACHE_LEAF_S *leaf, const RSVP_CACHE_S *tmpl, const RSVP_NBR_S *nbr,
                              RSVP_LOCAL_DATA_S *local);

// The cache may be gone afterwards.
uint32_t RSVP_SendResvMsgToCore(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendResvMsgToCoreByLeaf(RSVP_CACHE_S *cache, RSVP_CACHE_LEAF_S *leaf, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_NmProcTransResvMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmSendResvByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// A refresh. A cache whose neighbour has gone is removed.
uint32_t RSVP_SendResvMsgByCache(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
