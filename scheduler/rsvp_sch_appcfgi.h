// Settings, queries and actions of the configuration framework.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcSmpMsg(uint32_t senderCid, const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Its steps. The framework keeps its place among the atoms inside the request, which is therefore not const.
uint32_t RSVP_ProcAppCfgMsg(uint32_t senderCid, uint8_t *request, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSmpCfgMsg(uint32_t senderCid, uint8_t *request, RSVP_LOCAL_DATA_S *local);
// One atom; 'operation' and 'sequence' get what its entry in the response needs.
uint32_t RSVP_ProcSmpCfgCmd(const void *atom, uint16_t *operation, uint16_t *sequence, RSVP_LOCAL_DATA_S *local);
// The classes of the second table. RSVP_ERR for an unknown class, and for a record that is too short.
uint32_t RSVP_ProcSmpCfgCmdForDefault(uint32_t classId, const uint8_t *record, uint32_t length, uint32_t operation,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgBatchDelete(const void *atom, uint32_t operation, RSVP_LOCAL_DATA_S *local);

// A copy of a request that is to be answered later, or null. The caller frees it with DMS_MsgFree.
uint8_t *RSVP_CopyRecvSMPMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
