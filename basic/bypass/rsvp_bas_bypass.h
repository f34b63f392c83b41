// Records of bypass tunnels and of the interfaces that they protect. The two know each other: an interface lists its
// bypasses, and a bypass has one node per interface, which holds the LSPs that are bound through it.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_frr.h"

// Bypass tunnels

inline RSVP_BYPASS_TUNNEL_S *RSVP_FindBypass(const RSVP_SESSION_KEY_S &key, const RSVP_LOCAL_DATA_S *local)
{
    return RSVP_TreeFind(local->bypass.bypassTree, key);
}
// A new record in the bypass tree, in state RSVP_BYPASS_CREATED. RSVP_ERR when the key is taken or memory is short.
uint32_t RSVP_InitBypassTunnel(const RSVP_SESSION_KEY_S *key, RSVP_BYPASS_TUNNEL_S **out, RSVP_LOCAL_DATA_S *local);

// The node of a bypass for one interface

uint32_t RSVP_CreateBypassProtIf(uint32_t ifIndex, RSVP_BYPASS_PROT_IF_INFO_S **out, RSVP_BYPASS_TUNNEL_S *bypass,
                                 RSVP_LOCAL_DATA_S *local);
// Clears the slots that wait in it. On the master the LSPs of the interface then look for another bypass.
void RSVP_DeleteBypassProtIf(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_BYPASS_PROT_IF_INFO_S *node, RSVP_LOCAL_DATA_S *local);
// The interface lists the bypass, the bypass gets its node, and on the master the LSPs there look at it.
uint32_t RSVP_AddNewProtIfToBypass(uint32_t ifIndex, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// RSVP_BYPASS_IF_UNBIND or RSVP_BYPASS_IF_DELETE. The unbind job will look at all its LSPs, also when it is halfway.
inline void RSVP_MarkBypassProtIf(RSVP_BYPASS_PROT_IF_INFO_S *node, uint8_t state)
{
    node->state = state;
    node->unbindResume = {};
}
// A node that is to be deleted is off its interface's list, and keeps that mark.
void RSVP_SetAllBypListUnbind(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// The PSB leaves the node that it is bound through. A node that is to be deleted may go with it.
void RSVP_RemovePsbFromBypProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Protected interfaces

inline RSVP_PROT_IF_INFO_S *RSVP_FindProtIf(uint32_t ifIndex, const RSVP_LOCAL_DATA_S *local)
{
    return RSVP_TreeFind(local->bypass.protIfTree, ifIndex);
}
// '*out' is null when there is none.
void RSVP_GetProtIfInfo(uint32_t ifIndex, RSVP_PROT_IF_INFO_S **out, RSVP_LOCAL_DATA_S *local);
// Finds or creates the record.
uint32_t RSVP_CreateProtIfInfo(uint32_t ifIndex, RSVP_PROT_IF_INFO_S **out, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteProtIfInfo(RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local);
// Deletes it when it has neither LSPs nor bypasses, and no automatic ones are wanted there.
void RSVP_DeleteProtIfIfUnused(RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyProtIfTree(RSVP_LOCAL_DATA_S *local);
// Enters a PSB with fast-reroute data among the LSPs of its outgoing interface, whose record is created when missing.
uint32_t RSVP_AddPsbToProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The interface's record goes too when nothing else keeps it.
void RSVP_RemovePsbFromProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The RSVP_AUTO_FRR_ mode that holds on the interface: its own, or else that of the instance.
inline uint8_t RSVP_AutoFrrMode(const RSVP_PROT_IF_INFO_S *protIf, const RSVP_LOCAL_DATA_S *local)
{
    return protIf->autoType == RSVP_AUTO_FRR_GLOBAL ? local->bypass.GlobalAutoType : protIf->autoType;
}
inline bool RSVP_IsAutoFrrOn(const RSVP_PROT_IF_INFO_S *protIf, const RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AutoFrrMode(protIf, local) < RSVP_AUTO_FRR_OFF;
}

// The bypass list of an interface

uint32_t RSVP_CheckBypassAlreadyInList(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PROT_IF_INFO_S *protIf,
                                       RSVP_LOCAL_DATA_S *local); // 1 when it is
uint32_t RSVP_AddBypassToProtIf(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local);
// The interface's record goes too when nothing else keeps it.
void RSVP_DeleteBypassNodeFromProtIf(const RSVP_BYPASS_TUNNEL_S *bypass, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// No interface offers the bypass for new bindings any more. Its nodes stay until their LSPs are unbound.
void RSVP_RemoveBypassFromProtIfList(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
