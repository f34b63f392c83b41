// Track source: peers that can trace labelled packets upstream.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_object.h"

struct RSVP_CHANNEL_MSG_S;

void RSVP_DestroyPktTrkSrcPeerTree(RSVP_LOCAL_DATA_S *local);

void RSVP_StopTrcSrcAbilityRefreshTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareNbrForPktTrkSrc(const RSVP_NBR_KEY_S *a, const RSVP_NBR_KEY_S *b);

// Writes the neighbour-information object of a Path or Hello when the record is marked with it.
uint32_t RSVP_EncNbrInfoTrkSrcObjProc(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local);

// The neighbour-information object of a received Path or Hello. A bad one never refuses the message.
uint32_t RSVP_DecNbrInfoTrkSrcObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// At every pulse: forgets the peers that have not been heard for long.
void RSVP_ProcTrkSrcPeerAging(RSVP_LOCAL_DATA_S *local);

// Takes the ability of the upstream neighbour from its Path, and tells this router's own in the Path that goes on.
void RSVP_FillTrackSourceAbilityInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, bool isNewPsb,
                                      RSVP_LOCAL_DATA_S *local);
void RSVP_FillTrackSourceAbilityInDetour(const RSVP_COMM_MSG_S *msg, RSVP_PSB_NBR_NODE_S *upNode,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormPktTrkSrcAbilityInPathMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormPktTrkSrcAbilityInDetourPathMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg,
                                                  const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// What this router can do has changed. With 'sendsPath' 1 the Path goes out again, if it says anything else now.
uint32_t RSVP_ProcLocalTrkSrcAbilityChangeForPsb(RSVP_PSB_S *psb, uint32_t sendsPath, RSVP_LOCAL_DATA_S *local);
inline constexpr uint32_t RSVP_TRKSRC_ERR_TAKEN = 10; // the PathErr refused that object and needs no further handling
uint32_t RSVP_ProcPrivateObjPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// With the label controller: its notice of dropped packets, and its acknowledgement of ours. 'msg' begins with the
// header.
uint32_t RSVP_ProcLscMsgNotifyTrackSource(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecLsciMsgNotifyTrackSourceAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// Writers for the rows of its channel: the whole message, and its TLV alone.
uint32_t RSVP_EncTrackSourceToLscMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTrackSourceToLscTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// With hello: the request that a Hello may carry, and the ability of an interface whose hello is switched on or off.
uint32_t RSVP_ProcLabelTrackSourceReqFromHello(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartTrkSrcAbilityRefreshTimer(const RSVP_PSB_NBR_NODE_S *first, const RSVP_NBR_S *nbr,
                                             RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcTrkSrcAbilityChangeForIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
