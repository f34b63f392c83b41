// A changed Path for an existing PSB: what may change, what is refused, and what is sent afterwards.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

enum : uint32_t {                  // what an update found; bits of 'changes'
    RSVP_CHANGED_PATH = 0x1,       // an object of the Path
    RSVP_CHANGED_RESV = 0x2,       // something that upstream learns from the Resv
    RSVP_CHANGED_DETOUR_ERO = 0x4, // the detour has to be routed
};

// The PSB may be gone afterwards: test the pointer.
uint32_t RSVP_CoreProcUpdatePsb(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l,
                                RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
// Stops at the first refusal; the objects before it stay updated.
uint32_t RSVP_UpdatePsb(RSVP_COMM_MSG_S *msg, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_PSB_S **psbRef, uint32_t *changes,
                        RSVP_LOCAL_DATA_S *local);

// The previous hop may change only at an MP in use; elsewhere that is refused with a PathErr.
uint32_t RSVP_ProcPhopInIfChange(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                 uint32_t *changes, RSVP_LOCAL_DATA_S *local);
// Binds the LSP to a bypass, or unbinds it, as its SESSION_ATTRIBUTE now asks.
uint32_t RSVP_UpdateFrrAttr(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
// After a repair over a detour: the LSP may have asked for a bypass meanwhile. True when it stays with detours.
bool RSVP_ReviewBackupMethod(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Sets or clears RSVP_FRR_MP_AVAILABLE by the RRO of the Path, which may be null.
uint32_t RSVP_ChkRroForMpAvail(RSVP_PSB_S *psb, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
struct RSVP_MP_SEARCH_S { // its walk over the RRO, from the previous hop towards the ingress
    uint32_t nodeCount;   // routers passed
    bool isProtecting;    // the router in hand has a bypass that ends here
};
void RSVP_SetMpAvailFlag(RSVP_PSB_S *psb, const RSVP_RRO_ENTRY_S *entry, RSVP_MP_SEARCH_S *search,
                         RSVP_LOCAL_DATA_S *local);
bool RSVP_IsUnderFrrProt(uint32_t nodeCount, const RSVP_RRO_ENTRY_S *entry);

// Objects of the LSP node
uint32_t RSVP_UpdateAdspecInLspNode(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateFastInLspNode(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
// 1 when the Path may update the LSP node; 0 when it has been refused with a PathErr.
uint32_t RSVP_CheckIsValidUpdate(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, bool isStrangers,
                                 RSVP_LOCAL_DATA_S *local);
