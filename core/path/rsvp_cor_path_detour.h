// Paths with a DETOUR object (RFC 4090 6.3, 7.1.2). A detour has no PSB of its own: it is one more upstream node of the
// protected LSP's. What becomes of it downstream is decided in core/detour.
#pragma once
#include "include/rsvp_fwd.h"

// The PSB may be gone afterwards: test the pointer.
uint32_t RSVP_CoreProcUpdatePsbForDetourPath(RSVP_COMM_MSG_S *msg, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_PSB_S **psbRef,
                                             RSVP_LOCAL_DATA_S *local);

// A detour from a new neighbour: links the upstream node and fills its detour information.
uint32_t RSVP_FillPathInfoInDetourPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Keeps the ERO of the detour from the last local hop on. RSVP_ERO_BAD_SUBOBJECT or RSVP_ERR; no PathErr is sent.
uint32_t RSVP_UpdatePathEroInDetourPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                       uint32_t *queryKind, RSVP_LOCAL_DATA_S *local);
// Asks for the way on; a failure is answered with a PathErr.
uint32_t RSVP_QueryDetourRoute(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, uint32_t queryKind,
                               RSVP_LOCAL_DATA_S *local);
// Asks path computation whether the detour may merge here. False when an ERO is missing, and nothing was asked.
bool RSVP_CheckIfMpByEroInfo(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, uint32_t *result, RSVP_LOCAL_DATA_S *local);

// A changed Path of a known detour. 'changes' gets RSVP_CHANGED_ bits.
uint32_t RSVP_CoreProcUpdateDetourPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                      const RSVP_S2L_DESC_NODE_S *s2l, uint32_t *changes, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateCommonObjInDetourPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_NBR_NODE_S *upNode, uint32_t *changes,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateRroInDetourPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_NBR_NODE_S *upNode, uint32_t *changes,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateEroInDetourPsb(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, const RSVP_S2L_DESC_NODE_S *s2l,
                                   uint32_t *changes, RSVP_LOCAL_DATA_S *local);
// At an MP in use the detour's RRO is the one that goes on downstream.
uint32_t RSVP_UpdateRroAndSendPathMsg4DetourPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Sends the Path of the detour that begins here, unless it has to be up for that and is not. True when it was sent.
bool RSVP_RefreshOwnDetourPath(RSVP_PSB_S *psb, bool isOnlyWhenUp, RSVP_LOCAL_DATA_S *local);

// The main Path of a one-to-one LSP is kept but not refreshed once its interface has another address.
void RSVP_SetDiTransMsgFlag(const RSVP_IFENTRY_S *outIf, RSVP_DI_TRANS_MSG_S *trans, const RSVP_PSB_S *psb,
                            uint16_t transType, RSVP_LOCAL_DATA_S *local);

// Gives the detours up when the LSP no longer asks for them and does not run over one.
void RSVP_ProcFastRerouteObjChange(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Tears and deletes every detour of the PSB; the LSP itself stays.
uint32_t RSVP_DeleteDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
