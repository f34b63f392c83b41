// Records of the error and tear messages of each session.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

void RSVP_InitMsgRecord(RSVP_LOCAL_DATA_S *local);
void RSVP_DeinitMsgRecord(RSVP_LOCAL_DATA_S *local);

enum : uint32_t {                // direction of a record
    RSVP_MSG_RECORD_PASSIVE = 0, // relayed for a neighbour
    RSVP_MSG_RECORD_ACTIVE = 1,  // generated here
};
// Records a PathErr, ResvErr, PathTear or ResvTear that is being sent; other types are ignored. 'hopAddr' is the hop
// from which a relayed message came, else 0.
void RSVP_RecordMsg(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_COMM_MSG_S *msg,
                    uint32_t hopAddr, RSVP_LOCAL_DATA_S *local);
// The same for an error that was built straight from a received packet.
void RSVP_RecordMsgByPkt(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *key,
                         const RSVP_ERROR_SPEC_S *errorSpec, uint32_t downReason, RSVP_LOCAL_DATA_S *local);
