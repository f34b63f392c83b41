// The nodes that tie PSBs to their neighbours, and the service priorities of ingress PSBs.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

int32_t RSVP_CompareUchar(const uint8_t *a, const uint8_t *b);

RSVP_PSB_NBR_NODE_S *RSVP_CreatePsbNbrNode(RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddPsbInUpStreamNbr(RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_AddPsbInDownStreamNbr(RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

RSVP_PSB_NBR_NODE_S *RSVP_GetPsbNbrNodeFromUpStreamNbr(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr,
                                                       RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbNbrNodeFromDownStreamNbr(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr,
                                                         RSVP_LOCAL_DATA_S *local);
// The one node of each side that counts for the LSP itself.
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbMainUpStreamNbrNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbMainDownStreamNbrNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbNbrNodeFromUpStreamNbrPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_GetPsbNbrNodeFromDownStreamNbrPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DeletePsbInUpStreamNbr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeletePsbInDownStreamNbr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

RSVP_SRV_PRI_NODE_S *RSVP_CreateSrvPriNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_SRV_PRI_PSB_NODE_S *RSVP_CreateSrvPriPsbNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_SRV_PRI_NODE_S *RSVP_GetSrvPriNodeFromDownStreamNbr(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr,
                                                         RSVP_LOCAL_DATA_S *local);
RSVP_SRV_PRI_PSB_NODE_S *RSVP_GetSrvPriPsbNodeFromSrvPriTree(const RSVP_PSB_S *psb, const RSVP_SRV_PRI_NODE_S *priority,
                                                             RSVP_LOCAL_DATA_S *local);
void RSVP_AddPsbInSrvPriTree(RSVP_SRV_PRI_NODE_S *priority, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_AddPsbSrvPriInDownStreamNbrTree(RSVP_NBR_S *nbr, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteSrvPriPsbNode(const RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

// The route to report for a node, in a new array that the caller frees; its extra buffers stay where they are.
void RSVP_GetWholeDetourRro(RSVP_RRO_ENTRY_S **out, uint32_t *count, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node,
                            RSVP_LOCAL_DATA_S *local);
