// The Path that a PSB sends downstream: formed object by object, encoded and handed to the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

// Nothing until the PSB is reserved. The egress reports to the tunnel manager and returns that result; elsewhere the
// result is RSVP_OK even when the Path could not be sent. The PSB is never deleted.
uint32_t RSVP_SendPathMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Hands the PSB's Path to the neighbour side, which sends it.
uint32_t RSVP_SendPathMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Fails when the Path would leave by the interface by which it came, which is counted.
uint32_t RSVP_CheckNoWayBack(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Only renews the path send cache: the next refresh carries the new content.
uint32_t RSVP_SendPathCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendPathMsgToNmWithMsgType(RSVP_PSB_S *psb, uint16_t transType, RSVP_LOCAL_DATA_S *local);

// Forming. 'msg' is a prepared Path record, which owns everything that it is given; for the first function it has its
// one S2L descriptor.
uint32_t RSVP_FormPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// The objects that every Path of the LSP shares, also a detour's and a Recovery Path.
uint32_t RSVP_FillStableInfoInPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, bool isMtuComputed,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormPsbInfoInPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local); // private objects
uint32_t RSVP_AddRroInPathMsg(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_AddXroInPathMsg(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddUnknownObjInPathMsg(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The MTU for the ADSPEC, of the LSP itself or of the detour that leaves by 'detourNode'. 1500 with RSVP_ERR.
uint32_t RSVP_GetPathFinalMtu(const RSVP_PSB_S *psb, uint32_t *mtu, const RSVP_PSB_NBR_NODE_S *detourNode,
                              RSVP_LOCAL_DATA_S *local);

// Marks the object in the message when the PSB or LSP node holds it.
bool RSVP_CarryObject(RSVP_COMM_MSG_S *msg, const RSVP_OBJECT_SET_S &held, uint32_t object);
