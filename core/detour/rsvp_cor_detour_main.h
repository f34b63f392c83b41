// The "main half" of a PSB, which serves the protected LSP itself, at a router where detours need the PSB without it.
#pragma once
#include "include/rsvp_fwd.h"

bool RSVP_HasMainHalf(const RSVP_PSB_S *psb); // from its Path on, up or not
// The nodes of the LSP's own hops; null when there is none, or when a detour has that neighbour.
RSVP_PSB_NBR_NODE_S *RSVP_MainUpNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_MainDownNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The Path of the protected LSP reaches a PSB that only detours held so far. The PSB may be gone afterwards.
uint32_t RSVP_DetourProcMainLspPathMsg(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l,
                                       RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DetourFillMainPsbInfo(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                    RSVP_LOCAL_DATA_S *local);

// Removes it, with the main cross-connect. The PSB stays, and no neighbour is told.
uint32_t RSVP_DetourDeleteMainLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Deletes the PSB and clears the caller's pointer; where a connected detour passes, removes only its main half.
uint32_t RSVP_DeletePsbOrMainHalf(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
void RSVP_DetourClearMainPsbInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
