// Records of the error and tear messages of each session.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_local_maintain.h"
#include "include/rsvp_type_object.h"
#include "platform/calendar.h"

// All LSPs of a tunnel share one session.
struct RSVP_MSG_SESSION_KEY_S {
    uint8_t cType;
    uint32_t egress;
    uint16_t tunnelId;
    uint32_t ingress;
};
struct RSVP_MSG_SESSION_S { // exists while it has a record
    AVL3_NODE treeNode;
    RSVP_MSG_SESSION_KEY_S key;
    RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> records[RSVP_MSG_RECORD_DIRECTIONS]; // owned, oldest first
};
struct RSVP_MSG_RECORD_NODE_S {
    DLL_NODE sessionNode;
    DLL_NODE globalNode;         // in local->maintain.msgRecordList
    RSVP_MSG_SESSION_S *session; // not owned
    Systime time;
    uint8_t msgType;
    uint8_t direction; // RSVP_MSG_RECORD_; selects both lists
    uint8_t errorCode;
    uint16_t errorValue;
    uint16_t lspId;
    uint16_t subGroupId;
    uint32_t leafDest;
    uint32_t hopAddr;
    uint32_t errorNode;
    uint32_t downReason; // see RSVP_GetLastErrorIdByDownReason; 0: none
};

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
// The same for one that this router generates for a PSB, with the reason that it has for it, sent or not.
void RSVP_RecordOwnMsg(uint32_t msgType, const RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// The same for an error that was built straight from a received packet.
void RSVP_RecordMsgByPkt(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *key,
                         const RSVP_ERROR_SPEC_S *errorSpec, uint32_t downReason, RSVP_LOCAL_DATA_S *local);

// Parts of them, which trust their arguments
int32_t RSVP_Compare_Message_Sessions(const RSVP_MSG_SESSION_KEY_S *a, const RSVP_MSG_SESSION_KEY_S *b);
void RSVP_FillSessionByLspKey(RSVP_MSG_SESSION_KEY_S *key, const RSVP_S2L_LEAF_KEY_S *leafKey);
RSVP_MSG_SESSION_S *RSVP_CreateMsgSession(const RSVP_MSG_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeMsgSession(RSVP_MSG_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteMsgSession(RSVP_MSG_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyMsgSessionTree(RSVP_LOCAL_DATA_S *local);

void RSVP_AddMsgRecordToGlobalList(RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_AddMsgRecordToSessionList(RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteMsgRecordFromGlobalList(RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local);
// Frees the session with its last record, and clears the pointer to it.
void RSVP_DeleteMsgRecordFromSessionList(RSVP_MSG_RECORD_NODE_S *record, RSVP_MSG_SESSION_S **sessionRef,
                                         RSVP_LOCAL_DATA_S *local);

// The first two return the oldest record, unlinked and zeroed, or null while there is room.
RSVP_MSG_RECORD_NODE_S *RSVP_GetFirstNodeIfSessionListFull(RSVP_MSG_SESSION_S *session, uint32_t direction,
                                                           RSVP_LOCAL_DATA_S *local);
RSVP_MSG_RECORD_NODE_S *RSVP_GetFirstNodeIfGlobalListFull(uint32_t direction, RSVP_LOCAL_DATA_S *local);
RSVP_MSG_RECORD_NODE_S *RSVP_CreateMsgRecordNode(const RSVP_MSG_SESSION_KEY_S *key, uint32_t direction,
                                                 RSVP_LOCAL_DATA_S *local);
RSVP_MSG_RECORD_NODE_S *RSVP_CreateMsgRecord(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *leafKey,
                                             RSVP_LOCAL_DATA_S *local);

void RSVP_FillMsgRecordNodeByPathErrMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg);
void RSVP_FillMsgRecordNodeByResvErrMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg);
void RSVP_FillMsgRecordNodeByPathTearMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg);
void RSVP_FillMsgRecordNodeByResvTearMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg);
void RSVP_FillMsgRecordNode(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg, uint32_t hopAddr);
void RSVP_FillMsgRecordNodeByPkt(RSVP_MSG_RECORD_NODE_S *record, const RSVP_ERROR_SPEC_S *errorSpec,
                                 uint32_t downReason);
