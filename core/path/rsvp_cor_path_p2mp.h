// The Path of a P2MP leaf (RFC 4875): its sub-group towards downstream, and its ADMIN_STATUS and traffic operation.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_lsp.h"

// Puts a new PSB into the Path's sub-group and gives it an outgoing one, which it has to itself.
uint32_t RSVP_ProcSubGroup(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// One of this router's from the pool, which no other sub-group of the LSP has.
uint32_t RSVP_TakeSubGroupId(const RSVP_LSP_NODE_S *lsp, RSVP_SUBGROUP_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// The incoming key when the Path has one leaf and the key is free, else one of this router's from the pool.
uint32_t RSVP_SetSubGroupId(const RSVP_COMM_MSG_S *msg, const RSVP_LSP_NODE_S *lsp, const RSVP_SUBGROUP_KEY_S *inKey,
                            RSVP_SUBGROUP_KEY_S *outKey, RSVP_LOCAL_DATA_S *local);

// RSVP_ERR, and nothing changes, unless the PSB is a connected P2MP one. 'changes' gets RSVP_CHANGED_ bits.
uint32_t RSVP_UpdateP2mpPathAdminStatus(RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l, uint32_t *changes,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateP2mpPathTrafficOper(RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l, uint32_t *changes,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateP2mpPathTrafficOperWhenCreatePsb(RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                                     RSVP_LOCAL_DATA_S *local);
