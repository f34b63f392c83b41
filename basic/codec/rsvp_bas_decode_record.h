// The decoded message record: prepared, searched and released.
#pragma once
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"

// Clears the record and makes it ready for a message type. RSVP_ERR for a type that no record holds.
uint32_t RSVP_InitCommStruct(RSVP_COMM_MSG_S *msg, uint32_t msgType, RSVP_LOCAL_DATA_S *local);

// Releases everything that hangs on the record, and with 'alsoRecord' 1 the record too. A record that stays is empty.
uint32_t RSVP_FreeCommStruct(RSVP_COMM_MSG_S *msg, uint32_t alsoRecord, RSVP_LOCAL_DATA_S *local);

// A record that is freed with its scope unless somebody takes it over.
void RSVP_ReleaseMsg(RSVP_COMM_MSG_S **msgRef, RSVP_LOCAL_DATA_S *local);
using RSVP_MSG_OWNER = RSVP_OWNER_S<RSVP_COMM_MSG_S, RSVP_ReleaseMsg>;
RSVP_MSG_OWNER RSVP_NewMsg(uint32_t msgType, RSVP_LOCAL_DATA_S *local); // prepared; empty when memory is short

// Either list may be null.
void RSVP_FREES2LList(RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *descList, RSVP_LIST_S<RSVP_S2L_FLOW_NODE_S> *flowList,
                      RSVP_LOCAL_DATA_S *local);
void RSVP_FREEFilteSpecList(RSVP_LIST_S<RSVP_FILTER_SPEC_NODE_S> *filterList, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeCommPathMsgStru(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local); // what only a Path has
void RSVP_FreeLabelSet(RSVP_COMM_MSG_S *msg, uint32_t msgType);                // only a PathErr has any
void RSVP_DeleteListNode(void *node);                                          // for SLL_FreeAll

// Where a record keeps an object or a list, by message type; null when that type has none.
RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *RSVP_GetS2LDescListPointer(RSVP_COMM_MSG_S *msg, uint32_t msgType);
RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *RSVP_GetFlowDescListPointer(RSVP_COMM_MSG_S *msg, uint32_t msgType);
uint32_t *RSVP_GetResvConfPointer(RSVP_COMM_MSG_S *msg, uint32_t msgType);
const RSVP_SESSION_KEY_S *RSVP_GetSessionFromCommonMsg(const RSVP_COMM_MSG_S *msg, uint32_t msgType,
                                                       RSVP_LOCAL_DATA_S *local); // messages with flow descriptors
