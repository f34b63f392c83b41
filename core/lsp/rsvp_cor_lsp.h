// The end of an LSP, and the neighbours that LSPs run over.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HOP_S;
struct RSVP_PSB_SIDE_S;

// Whether the tunnel manager has asked for it. A packet to the LSR-ID comes by no interface either, but names a hop.
bool RSVP_IsFromTem(const RSVP_COMM_MSG_S *msg, const RSVP_HOP_S &hop);
// Reports a PSB that is missing or lacks its LSP node or session.
bool RSVP_IsInSession(const RSVP_PSB_S *psb);
// Takes the PSB's S2L sub-LSP out of the messages that wait in its session's queue.
void RSVP_ClearQueuedMsgsOf(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Tears one S2L sub-LSP down, towards both sides, and clears the caller's pointer. Record the down reason first.
uint32_t RSVP_DeleteLsp(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
// The same after recording the down reason, an RSVP_LASTERR_, with an interface address.
uint32_t RSVP_DeleteLspFor(RSVP_PSB_S *psb, uint32_t downReason, uint32_t ifAddr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteLspWithDest(RSVP_PSB_S *psb, uint32_t address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PsbOpAdapter_DeleteLspWithDest(RSVP_PSB_S *psb, void *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PsbOpAdapter_RefreshPathFrom(RSVP_PSB_S *psb, void *address, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what the core has taken
    RSVP_TAKEN_PATH = 1,
    RSVP_TAKEN_RESV = 2,
    RSVP_TAKEN_DETOUR_PATH = 3, // of an upstream node
    RSVP_TAKEN_DETOUR_RESV = 4, // of a downstream node
};
// Tells the neighbour side, which then absorbs unchanged refreshes. 'node' is read for detours only.
uint32_t RSVP_SendNotifyRspToNm(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node, uint32_t kind,
                                RSVP_LOCAL_DATA_S *local);

// The neighbour of the two addresses, created when there is none. Never one with an address of this router.
uint32_t RSVP_GetOrCreateNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t ifIndex, RSVP_NBR_S **out,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t ifIndex, RSVP_NBR_S **out,
                        RSVP_LOCAL_DATA_S *local);
// A neighbour moves to another interface only while nothing hangs on it; a refusal clears '*nbrRef'.
void RSVP_CheckNbrLspUpdateRelation(uint32_t ifIndex, RSVP_NBR_S **nbrRef, uint32_t *result, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateNbrRelationWithIntf(RSVP_NBR_S *nbr, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// An LSP runs over the neighbour from now on: it counts for BFD and may get a BFD session.
void RSVP_MarkLspNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Both return the PSB's node under the neighbour, with RSVP_ROLE_MAIN, or null. A neighbour that stays empty is
// deleted.
RSVP_PSB_NBR_NODE_S *RSVP_LinkMainDownstreamNbr(RSVP_PSB_S *psb, RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
RSVP_PSB_NBR_NODE_S *RSVP_LinkDownstreamSide(RSVP_PSB_S *psb, const RSVP_PSB_SIDE_S &side, RSVP_LOCAL_DATA_S *local);
// Links the PSB to the downstream neighbour that its hops or its bypass name.
uint32_t RSVP_EstablishPsbDownStreamNbrRelation(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// What the interface manager reports of the LSR-ID. 'ifIndex' is RSVP_NONE when no interface has that address.
uint32_t RSVP_OnLsrIdInterfaceInfo(uint32_t address, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateLoaclAddrUpdNumForLsrIDIntfInfo(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
