// The Resv that a PSB sends upstream. For a PSB that is not connected nothing is sent and the result is RSVP_OK.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

// The previous hop of the LSP itself has gone, and only the detour that feeds it gets Resvs.
bool RSVP_IsFedByDetour(const RSVP_PSB_S *psb);

// To the previous hop or, at the ingress, to the tunnel manager. Fails only when that report is refused.
uint32_t RSVP_SendS2LResvMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReportResvEvent(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Sends nothing while the PSB's delay timer runs.
uint32_t RSVP_SendResvMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Renews the stored Resv of the neighbour side without sending a new one.
uint32_t RSVP_SendResvCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// RSVP_TRANS_RESV or RSVP_TRANS_RESV_CACHE.
uint32_t RSVP_SendResvMsgToNmWithMsgType(RSVP_PSB_S *psb, uint16_t transType, RSVP_LOCAL_DATA_S *local);
// 'msg' is a prepared Resv record, which owns what it is given, also after a failure.
uint32_t RSVP_FormResvMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// The objects before the flow descriptors.
uint32_t RSVP_BeginResvMsg(const RSVP_PSB_S *psb, uint32_t ifIndex, const RSVP_HOP_S &hop, RSVP_COMM_MSG_S *msg,
                           RSVP_LOCAL_DATA_S *local);
// Names a resv send cache; an identifier that is there stays.
uint32_t RSVP_TakeResvSubGroupId(uint32_t *id, RSVP_LOCAL_DATA_S *local);
