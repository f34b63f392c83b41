// The objects of a changed Path, each compared with what the PSB keeps. 'changes' gets RSVP_CHANGED_ bits. A refusal
// has been answered with a PathErr.
#pragma once
#include "include/rsvp_fwd.h"

// Refresh period and TTLs
void RSVP_UpdateCommonObjInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes,
                               RSVP_LOCAL_DATA_S *local);

// SESSION_ATTRIBUTE: everything but the priorities and affinities may change.
uint32_t RSVP_UpdateSessionAttrInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckIfSessAtrCanUpdate(const RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb,
                                      const RSVP_S2L_DESC_NODE_S *s2l, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateSessNameInPsb(uint8_t length, const char *name, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateSessNameInPsbExt(uint8_t length, const char *name, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Routes. The ERO may change beyond the next hop only.
uint32_t RSVP_UpdateRroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                             uint32_t *changes, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateXroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local);

// Private and unknown objects, and what only the tunnel manager gives
void RSVP_UpdateLspRoleInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, // the LSP type
                             RSVP_LOCAL_DATA_S *local);
void RSVP_UpdatePathCheckInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateUnknownObjInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes,
                                    RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateBwExtInLspNode(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateSrvPriInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
