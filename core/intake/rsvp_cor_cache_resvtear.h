// ResvTear messages on the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_RECEIVED_RESV_S;

uint32_t RSVP_NmProcResvTearMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransResvTearMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

// The steps of a received one. The caller holds the session.
uint32_t RSVP_ProcAllLeafInFilterSpec(const RSVP_PKT_INFO_S *pkt, RSVP_SESSIONENTRY_S *session,
                                      RSVP_RECEIVED_RESV_S *tear, RSVP_LOCAL_DATA_S *local);
// A sender without S2L_SUB_LSP objects stands for all of its leaves towards that hop.
uint32_t RSVP_AddLeafWhenFilterSpecNoLeaf(const RSVP_SESSIONENTRY_S *session, const RSVP_RESV_DECODE_INFO_S *info,
                                          RSVP_RESV_FLOW_INFO_S *flow, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddleafWhenP2pFilterSpecHasNoleaf(const RSVP_SESSIONENTRY_S *session, RSVP_RESV_FLOW_INFO_S *flow,
                                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddLeafWhenP2mpFilterSpecHasNoLeaf(const RSVP_SESSIONENTRY_S *session,
                                                 const RSVP_RESV_DECODE_INFO_S *info, RSVP_RESV_FLOW_INFO_S *flow,
                                                 RSVP_LOCAL_DATA_S *local);
// Tells the core, and lets the next Resv for the sender's leaves through to it, changed or not.
uint32_t RSVP_UnlinkLeafInResvCache(const RSVP_PKT_INFO_S *pkt, RSVP_SESSIONENTRY_S *session,
                                    const RSVP_RECEIVED_RESV_S *tear, const RSVP_RESV_FLOW_INFO_S *flow,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendResvTearMsgToCore(RSVP_CACHE_S *cache, const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendResvTearMsgToCoreByLeaf(const RSVP_PKT_INFO_S *pkt, const RSVP_RESV_DECODE_INFO_S *info,
                                          const RSVP_CACHE_LEAF_S *leaf, RSVP_LOCAL_DATA_S *local);
