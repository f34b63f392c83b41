// RSVP messages that this router makes for itself: the Path of a create request, and the Resv of the egress. A record
// keeps what was filled before a failure; its owner frees it.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_route.h"

// What an LSP key of the tunnel manager names. Requests tell the sub-group of a P2MP LSP apart from the key: 'leaf'.
RSVP_SESSION_KEY_S RSVP_SessionOfTemKey(const RSVP_P2P_LSP_KEY_S &key);
RSVP_SENDER_TEMPLATE_KEY_S RSVP_SenderOfTemKey(const RSVP_P2P_LSP_KEY_S &key, const RSVP_S2L_SUB_LSP_KEY_S &leaf = {});
RSVP_S2L_LEAF_KEY_S RSVP_LeafOfTemKey(const RSVP_P2P_LSP_KEY_S &key);

void RSVP_FillLSPKeyForDec(const RSVP_P2P_LSP_KEY_S &key, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// 'session' is the SESSION of 'msg'.
void RSVP_FillComSessionForDec(const RSVP_P2P_LSP_KEY_S &key, RSVP_SESSION_KEY_S *session, RSVP_COMM_MSG_S *msg,
                               RSVP_LOCAL_DATA_S *local);
RSVP_HOP_S RSVP_NoHopForTem(uint8_t sessionFlags); // RSVP_HOP of a message that came from no neighbour

// The first node of a list of a message record, appended when there is none; null when memory is short.
template <class Node> Node *RSVP_FirstOrNewNode(RSVP_LIST_S<Node> &list, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_ListSize(list) == 0)
        if (Node *node = RSVP_New<Node>(RSVP_MEM_SIGNAL, local))
            RSVP_ListPushBack(list, node);
    return RSVP_ListFirst(list);
}

// Completes a decoded create request. SENDER_TSPEC stays unmarked for a switching type that has none.
void RSVP_FillPathComPartFromTem(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_FillTSpecForTemCreate(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_FillGmplsEthTspecForTemCreate(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillCTAndAdSpecForTemCreate(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_FillControlledAdSpec(RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CountDsteNumber(uint8_t classTypeMask, RSVP_LOCAL_DATA_S *local);

void RSVP_FillResvComPartFromTem(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetStyleByPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // RSVP_STYLE_SE or _FF
uint32_t RSVP_FillFilterDescFromTem(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// Resv processing finds the PSB of a P2MP leaf by its out-sub-group, also for a message that came from no neighbour.
void RSVP_SetOutSubGroupForTem(const RSVP_PSB_S *psb, RSVP_SENDER_TEMPLATE_KEY_S *filterSpec);

// The key of one leaf of a Path; a null 's2l' selects the first.
void RSVP_FillS2lLspKeyForTem(const RSVP_COMM_MSG_S *msg, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_S2L_LEAF_KEY_S *key,
                              RSVP_LOCAL_DATA_S *local);
