// One-to-one backup in the data model: the pairs of detours, their cross-connects, and the deletion of a node that ties
// a PSB to a neighbour.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"

// Pairs and detour information
uint32_t RSVP_DB_AddDetourInfoInNbrNode(const RSVP_DETOUR_ENTRY_S *pair, RSVP_PSB_NBR_NODE_S *node,
                                        RSVP_LOCAL_DATA_S *local);
void RSVP_DB_DeleteDetourInfoInNbrNode(RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddUpStreamDetourInfoToDownStream(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *downNode,
                                                RSVP_LOCAL_DATA_S *local);
void RSVP_DelDownStreamDetourInfoFromUpStream(RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                              RSVP_LOCAL_DATA_S *local);
void RSVP_DelPLRDetourInfoFromDownStream(RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// The pair of the detour that begins here with this RSVP_PROTECT_ set: this router and the hop that it avoids.
RSVP_DETOUR_ENTRY_S RSVP_OwnDetourPair(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode, uint8_t protectType,
                                       RSVP_LOCAL_DATA_S *local);
void RSVP_DB_UpdateDetourInfo(const RSVP_DETOUR_INFO_S *detour, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
void RSVP_InitUpStreamDetourInfo(RSVP_UPSTREAM_DETOUR_INFO_S *info);
void RSVP_InitDownStreamDetourInfo(RSVP_DOWNSTREAM_DETOUR_INFO_S *info);
void RSVP_FreeUpStreamDetourInfo(RSVP_UPSTREAM_DETOUR_INFO_S **infoRef, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeDownStreamDetourInfo(RSVP_DOWNSTREAM_DETOUR_INFO_S **infoRef, RSVP_LOCAL_DATA_S *local);

// Cross-connects
uint32_t RSVP_GetDetourXcIndex(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // a free one, or 0
RSVP_DETOUR_XC_S *RSVP_CreateDetourXc(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddDetourXcInPsb(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_LOCAL_DATA_S *local);
RSVP_DETOUR_XC_S *RSVP_GetDetourXc(const RSVP_PSB_S *psb, uint32_t index, RSVP_LOCAL_DATA_S *local);
void RSVP_IncReferenceToDetourXc(RSVP_DETOUR_XC_S *xc, RSVP_LOCAL_DATA_S *local);
void RSVP_DecReferenceToDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_LOCAL_DATA_S *local); // may delete it
uint32_t RSVP_DeleteDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MoveDetourXcToBeDelNbrNode(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ResumeDetourXcToBeDelNbrNode(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_LOCAL_DATA_S *local);
// A replaced downstream node is kept for 30 to 60 seconds, until its detour has moved to the new one.
struct RSVP_TOBEDEL_TIMER_PARAM_S {
    RSVP_S2L_LEAF_KEY_S psbKey;
    RSVP_NBR_KEY_S nbrKey;
};
void RSVP_StartDetourToBeDelTimer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
void RSVP_StopDetourToBeDelTimer(RSVP_DOWNSTREAM_DETOUR_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddUpStreamNbrInDetourXc(RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddDownStreamNbrInDetourXc(RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddUpStreamNbrInMainXc(RSVP_MAIN_XC_INFO_S *mainXc, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddDownStreamNbrInMainXc(RSVP_MAIN_XC_INFO_S *mainXc, RSVP_PSB_NBR_NODE_S *node,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RemoveUpStreamNbrFromMainXc(RSVP_MAIN_XC_INFO_S *mainXc, RSVP_PSB_NBR_NODE_S *node,
                                          RSVP_LOCAL_DATA_S *local);
// The node leaves a cross-connect, and both stay. Nobody is told.
void RSVP_UntieUpStreamNbrFromDetourXc(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
void RSVP_UntieDownStreamNbrFromDetourXc(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
void RSVP_UntieDownStreamNbrFromMainXc(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node);

// Deletion of nodes
uint32_t RSVP_DeleteUpStreamNbr(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteDownStreamNbr(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, uint32_t isCacheRemoved,
                                  RSVP_LOCAL_DATA_S *local);
// The last part of the above: takes the node out of everything and frees it. Nobody is told.
void RSVP_FreeDownStreamNbrNode(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteAllUpStreamNbr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteAllDownStreamNbr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Look-ups and tests
bool RSVP_IsNodeOf(const RSVP_PSB_NBR_NODE_S *node, const RSVP_NBR_KEY_S &key);
RSVP_PSB_NBR_NODE_S *RSVP_DownNodeOf(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &key); // null for a zero key
// The LSP is on its detour, and returns from it by this hop, which may have no node meanwhile.
bool RSVP_IsWayBackOfLsp(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &key);
RSVP_PSB_NBR_NODE_S *RSVP_OwnDetourNode(const RSVP_PSB_S *psb); // the first hop of the detour that begins here
RSVP_DETOUR_XC_S *RSVP_DetourXcOf(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node);
// Its Resv has come, so the label controller has connected it or may be about to.
bool RSVP_MayBeConnected(const RSVP_PSB_NBR_NODE_S *downNode);
RSVP_SENDER_TEMPLATE_KEY_S RSVP_DetourSender(const RSVP_PSB_S *psb);
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbUpStreamNbrNode(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *key,
                                                RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbDownStreamNbrNode(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *key,
                                                  RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetUpStreamNbrNodeByDownStream(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                                         RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetDownStreamNbrNodeByUpStream(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                                         RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetTobedelNbrNodeByUpStream(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetPsbUpStreamNbrNodeCnt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsPsbConnectSuccess(const RSVP_PSB_S *psb);
uint32_t RSVP_IsDetourLspExist(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsExistDetour(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsDetourTranist(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_SESSION_ATTR_S *RSVP_GetSessionAttrib(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
