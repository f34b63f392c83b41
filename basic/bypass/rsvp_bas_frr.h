// The fast-reroute records of a PSB: its binding (frrInfo), and the binding under way (tempBind) with its slots.
// A binding identifier has one owner at a time: a slot, the update record, or the bound PSBs of one out-branch.
#pragma once
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_psb.h"
#include "platform/ids.h"

// The binding

bool RSVP_IsBoundTo(const RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S &bypassKey);
// The bound bypass protects no longer, or is being replaced.
inline bool RSVP_IsBindingVoid(const RSVP_FRR_INFO_S *frr)
{
    return (frr->protectType & RSVP_PROTECT_VOID) == RSVP_PROTECT_VOID;
}
inline bool RSVP_IsPenultimateHop(const RSVP_PSB_S *psb)
{
    return psb->frrInfo && (psb->frrInfo->penultimateFlags & RSVP_PENULTIMATE_HOP) != 0;
}
// Manual, with bandwidth, SRLG-disjoint and, where there is a node to protect, around it.
inline bool RSVP_IsProtectedCompletely(const RSVP_PSB_S *psb)
{
    const uint8_t impossible = RSVP_IsPenultimateHop(psb) ? RSVP_PROTECT_NODE : 0;
    return ((psb->frrInfo->protectType | impossible) & RSVP_PROTECT_ALL) == RSVP_PROTECT_ALL;
}

// What a binding protects now, as RSVP_PROTECT_ bits. The standby hears of a change.
void RSVP_SetProtectType(RSVP_PSB_S *psb, uint32_t type, RSVP_LOCAL_DATA_S *local);

// Replaces what '*frrRef' holds with a fresh record. The caller sets its 'psb'.
uint32_t RSVP_CreateAndInitFrrInfo(RSVP_FRR_INFO_S **frrRef, RSVP_LOCAL_DATA_S *local);
// Gives the PSB a record unless it has one.
uint32_t RSVP_EnsureFrrInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Unlinks and frees the record. Its binding identifier is the caller's matter.
void RSVP_FreeFrrInfo(RSVP_FRR_INFO_S **frrRef, RSVP_LOCAL_DATA_S *local);
// Forgets the binding and tells the neighbours that protection is gone; upstream not with 'isResvKept'.
void RSVP_ErasePlrInfo(RSVP_PSB_S *psb, bool isResvKept, RSVP_LOCAL_DATA_S *local);

// The PLR's end of the bypass. A PSB without a record is left alone and reads as 0.
uint32_t RSVP_SetPlrSenderTemplateAddr(RSVP_PSB_S *psb, const uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetPlrOutIfAddr(RSVP_PSB_S *psb, const uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetPlrNextHopAddr(RSVP_PSB_S *psb, const uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetPlrOutIfIndex(RSVP_PSB_S *psb, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetPlrOutIfAddr(const RSVP_PSB_S *psb, uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetPlrNextHopAddr(const RSVP_PSB_S *psb, uint32_t *address, RSVP_LOCAL_DATA_S *local);

// The binding under way

uint32_t RSVP_CreateAndInitTempBindInfo(RSVP_TEMP_BIND_INFO_S **bindRef, RSVP_LOCAL_DATA_S *local);
// Stops its timer and releases every identifier that it holds.
void RSVP_DeleteTempBindInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeTempBindInfo(RSVP_TEMP_BIND_INFO_S **bindRef, RSVP_LOCAL_DATA_S *local); // the same, without an event
void RSVP_DeleteUpdateFrrInfo(RSVP_TEMP_BIND_INFO_S *bind, RSVP_LOCAL_DATA_S *local);
// The main slot holds an identifier, or an upgrade slot holds one or waits for path computation.
bool RSVP_HasOpenRequest(const RSVP_TEMP_BIND_INFO_S *bind);

// Slots

// The slot that asked with this identifier, or null.
RSVP_BYPASS_INFO_S *RSVP_GetBypassInfoByBindingId(RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local);
// The upgrade slot that names this bypass, or null.
RSVP_BYPASS_INFO_S *RSVP_GetAutoBypassInfoBySessionKey(RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S *bypassKey,
                                                       RSVP_LOCAL_DATA_S *local);
// The slot waits in the node until its bypass comes up. These two are the only way into and out of a slotList.
void RSVP_LinkSlot(RSVP_BYPASS_INFO_S *slot, const RSVP_PSB_S *psb, RSVP_BYPASS_PROT_IF_INFO_S *node);
void RSVP_UnlinkSlot(RSVP_BYPASS_INFO_S *slot);
// Unlinks it, releases its identifier and leaves it in RSVP_SLOT_CLEARED.
void RSVP_ClearBypassInfo(RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local);

// Binding identifiers

// 'idType' is RSVP_ID_TYPE_FRR_BIND, for the event log of an empty pool.
uint32_t RSVP_GetIndex(uint32_t *bindingId, uint32_t idType, RSVP_LOCAL_DATA_S *local);
// The standby takes the identifier that the master has given. 'kind' is "FRRBINDID" or "SUBGROUPID".
uint32_t RSVP_SpecifyOneIndex(uint32_t id, IdPool *pool, const char *kind, RSVP_LOCAL_DATA_S *local);
// The tunnel manager is told to unbind, the identifier returns to its pool and becomes 0. Nothing for 0.
void RSVP_ReleaseFrrBindingId(uint32_t *bindingId, RSVP_LOCAL_DATA_S *local);
// The PSB gives up the identifier of its binding, which is released unless another PSB of the out-branch has it too.
void RSVP_DropBindingId(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
