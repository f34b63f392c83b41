// Takes a torn-down S2L sub-LSP out of the messages that wait in its session's queue, so that none of them brings it
// back. A message that names nothing else leaves the queue. What goes depends on what has ended:
//
//                                            takes out                          sent by
//   RSVP_ClearLspMsgQueue                    Path*, PathErr, Resv*, ResvErr     anyone
//   RSVP_WithdrawQueuedLsp                   the same, or at the ingress Path*  anyone, or any neighbour
//   RSVP_ReplaceQueuedTears                  PathTear                           the hop of the newer PathTear
//   RSVP_DropQueuedPathsOfCache              Path                               the hop of the cache
//   RSVP_ClearQueuedMsgsFrom                 Path* or Resv*                     the node
//   RSVP_ForgetQueuedResvs                   Resv                               the node
//   RSVP_DeletePathFromListWhenProcPathTear  Path*                              the neighbour
//
// * But not a Path after a PathTear, or a Resv after a ResvTear, that has waited in the queue itself: it came later,
// and sets the state up anew.
#pragma once
#include "include/rsvp_type_msg.h"

// 'cause' is RSVP_MSG_PATHTEAR, or RSVP_MSG_RESVTEAR, which leaves Path and PathErr messages alone.
uint32_t RSVP_ClearLspMsgQueue(uint32_t cause, RSVP_SESSIONENTRY_S *session, uint16_t lspId,
                               const RSVP_S2L_SUB_LSP_KEY_S *key, uint32_t sender, RSVP_LOCAL_DATA_S *local);
// A PathTear that overtakes the queue also ends what older ones of its hop, still waiting there, would have spared.
void RSVP_ReplaceQueuedTears(RSVP_SESSIONENTRY_S *session, const RSVP_COMM_MSG_S *newer, RSVP_LOCAL_DATA_S *local);
// After a PathTear or a time-out that has found no state: the first Path of the LSP may wait in the queue. At the
// ingress a neighbour withdraws only the detours that come back to it, never what the tunnel manager asks for.
void RSVP_WithdrawQueuedLsp(RSVP_SESSIONENTRY_S *session, uint16_t lspId, const RSVP_S2L_SUB_LSP_KEY_S *key,
                            uint32_t sender, bool isFromNbr, RSVP_LOCAL_DATA_S *local);
// The receive cache that these Paths have filled has timed out, so nothing would ever end what they set up.
void RSVP_DropQueuedPathsOfCache(RSVP_SESSIONENTRY_S *session, const RSVP_S2L_LEAF_KEY_S &key,
                                 const RSVP_NBR_KEY_S &hop, RSVP_LOCAL_DATA_S *local);
// Only the Paths of an upstream node, or the Resvs of a downstream one: the other hops of the PSB may live on.
void RSVP_ClearQueuedMsgsFrom(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *hop, RSVP_LOCAL_DATA_S *local);
// A downstream node has been torn, so whatever Resv of it still waits is older.
void RSVP_ForgetQueuedResvs(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *tornHop, RSVP_LOCAL_DATA_S *local);

// From the lists of one message. 'of' is the sender that the list belongs to.
void RSVP_RemoveS2LDescNodeFromMsg(const RSVP_SENDER_TEMPLATE_KEY_S *of, uint16_t lspId,
                                   const RSVP_S2L_SUB_LSP_KEY_S *key, uint32_t sender,
                                   RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *s2lList, RSVP_LOCAL_DATA_S *local);
void RSVP_RemoveS2LFlowDescNodeFromMsg(uint16_t lspId, const RSVP_S2L_SUB_LSP_KEY_S *key, uint32_t sender,
                                       RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local);
void RSVP_RemoveDescNodeFromFlowDescNode(const RSVP_S2L_SUB_LSP_KEY_S *key, uint32_t sender,
                                         RSVP_FILTER_SPEC_NODE_S *filter, RSVP_LOCAL_DATA_S *local);

// Drops the waiting Paths of the LSP that came from this neighbour.
void RSVP_DeletePathFromListWhenProcPathTear(RSVP_SESSIONENTRY_S *session, const RSVP_NBR_KEY_S *nbrKey, uint16_t lspId,
                                             RSVP_LOCAL_DATA_S *local);
