// Cross-connects of one-to-one backup: where a detour's nodes are placed, and how they move. Nothing here deletes the
// PSB, or a node that the caller has passed, unless its comment says so.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// The main cross-connect. Nothing is done when the PSB has one already, or has none.
uint32_t RSVP_CreateAndInitMainXcInfo(RSVP_MAIN_XC_INFO_S **mainXcRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteMainXc(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // with its nodes; nobody is sent a tear

// The detour that begins here

// Makes 'hop' its first hop, and takes it over. A node that passing detours use already gets only the ERO.
uint32_t RSVP_LinkOwnDetour(RSVP_PSB_S *psb, RSVP_DOWNSTREAM_DETOUR_INFO_S *hop, RSVP_LOCAL_DATA_S *local);
// The reverse. The node stays for the detours that pass; without any it is deleted and the caller's pointer cleared.
void RSVP_RemoveDownStreamNbrFromMainXc(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S **nodeRef, RSVP_LOCAL_DATA_S *local);
// Its query or connection, when that is the PSB's pending action.
RSVP_TC_ACTION_S *RSVP_FindOwnDetourAction(const RSVP_PSB_S *psb);
void RSVP_AbortOwnDetourAction(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Detours that pass

// The next hop of the detour from 'upNode' is known.
uint32_t RSVP_ProDetourDownStream(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local);
// The earliest connected node that is replaced carries the traffic until the new one is connected.
uint32_t RSVP_ProAddDownStreamNbrInDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *downNode,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MergeDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_DETOUR_XC_S *merged, RSVP_LOCAL_DATA_S *local);
// The cross-connect goes with its last upstream node.
uint32_t RSVP_DelUpStreamNbrFromDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode,
                                         RSVP_LOCAL_DATA_S *local);
// Deletes the cross-connect with its nodes, after a PathTear on each of its hops but 'lost'. A hop that the PLR's own
// detour uses too stays. 'upNode' gives the tears their TTL; it and 'lost' may be null.
void RSVP_TearDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode,
                       const RSVP_PSB_NBR_NODE_S *lost, RSVP_LOCAL_DATA_S *local);
// The label controller forwards the cross-connect to this node.
bool RSVP_IsConnectedTo(const RSVP_DETOUR_XC_S *xc, const RSVP_PSB_NBR_NODE_S *downNode);
// Asks it to; RSVP_XC_INDEX_MAIN connects the backup of the LSP itself.
uint32_t RSVP_ConnectDetour(RSVP_PSB_S *psb, uint32_t xcIndex, const RSVP_PSB_NBR_NODE_S *downNode,
                            RSVP_LOCAL_DATA_S *local);

// Detours that merge into the LSP

uint32_t RSVP_ProDetourPathMP(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
// The first that is connected, but not 'other', which may be null.
RSVP_PSB_NBR_NODE_S *RSVP_FindMergedDetour(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *other);
// It stands in for the previous hop from now on.
uint32_t RSVP_ProDetourMPInuse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
