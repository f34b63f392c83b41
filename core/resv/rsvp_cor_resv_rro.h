// This router's own subobjects of a RECORD_ROUTE. 'entries' is an array of RSVP_OWN_RRO_MAX, of which '*count' are in
// use: each function appends to it and raises the count.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

inline constexpr uint32_t RSVP_OWN_RRO_MAX = 6;

// Labels are recorded when the ingress asks for it, once the LSP is up.
bool RSVP_ChkRecLabelInRro(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_FillRroInfoNode(const RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entry, uint32_t label, RSVP_LOCAL_DATA_S *local);

// In a Path, in this order. An address that cannot be recorded gives RSVP_ERR. 'detourNode' is null for the main LSP.
uint32_t RSVP_AddOutIfRroMsgs(RSVP_PSB_S *psb, RSVP_OBJECT_SET_S *objects, RSVP_RRO_ENTRY_S *entries, uint32_t *count,
                              bool isDetour, RSVP_PSB_NBR_NODE_S *detourNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddLsrIdRroMsg(const RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, RSVP_OBJECT_SET_S *objects,
                             bool isLabelRecorded, uint32_t *count, const RSVP_PSB_NBR_NODE_S *detourNode,
                             bool isMainPath, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddInIfRroMsg(const RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, RSVP_OBJECT_SET_S *objects,
                            bool isLabelRecorded, uint32_t *count, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddDetourInIfRroMsg(const RSVP_PSB_NBR_NODE_S *upNode, RSVP_RRO_ENTRY_S *entries, bool isLabelRecorded,
                                  uint32_t *count, RSVP_LOCAL_DATA_S *local);

// In a Resv the configured policy chooses them.
enum : uint32_t {
    RSVP_RRO_POLICY_NONE = 0,
    RSVP_RRO_POLICY_IN_IF = 1,
    RSVP_RRO_POLICY_IN_IF_LABEL = 2,
    RSVP_RRO_POLICY_OUT_IF = 3,
    RSVP_RRO_POLICY_OUT_IF_LABEL = 4,
    RSVP_RRO_POLICY_LSR_ID = 5,
    RSVP_RRO_POLICY_LSR_ID_LABEL = 6,
};
void RSVP_FillResvRroByRroPolicy(uint32_t policy, RSVP_RRO_ENTRY_S *entries, uint32_t *count, const RSVP_PSB_S *psb,
                                 RSVP_LOCAL_DATA_S *local);
// For a detour. Where a node is null, the LSP's own hop stands for it.
void RSVP_FillDetourResvRroByRroPolicy(uint32_t policy, bool isLabelRecorded, RSVP_RRO_ENTRY_S *entries,
                                       uint32_t *count, const RSVP_PSB_NBR_NODE_S *upNode,
                                       const RSVP_PSB_NBR_NODE_S *downNode, const RSVP_PSB_S *psb,
                                       RSVP_LOCAL_DATA_S *local);
// The whole list for the PSB's role, from the first entry on.
void RSVP_ConstructResvRroByRroPolicy(RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, uint32_t *count,
                                      RSVP_PSB_NBR_NODE_S *detourNode, bool isDetour, RSVP_LOCAL_DATA_S *local);
// A new RRO of the own entries and copies of the downstream ones, which may be null. RSVP_ERR when there are none.
uint32_t RSVP_AssembleResvRro(RSVP_RRO_INFO_S **out, const RSVP_RRO_ENTRY_S *own, uint32_t ownCount,
                              const RSVP_RRO_INFO_S *downstream, RSVP_LOCAL_DATA_S *local);
// '*out' is null when the Resv goes without an RRO.
uint32_t RSVP_AddRroInResvMsgByRroPolicy(RSVP_PSB_S *psb, const RSVP_RRO_INFO_S *downstream, RSVP_RRO_INFO_S **out,
                                         RSVP_OBJECT_SET_S *objects, RSVP_LOCAL_DATA_S *local);
