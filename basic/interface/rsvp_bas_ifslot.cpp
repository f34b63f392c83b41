// The alarm of a slot that carries too many LSPs (rsvp_bas_fm) goes by these counts. The standby counts too.
#include "basic/interface/rsvp_bas_ifslot.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "include/rsvp_count.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_slot.h"

// A PSB stores in inSlot and outSlot the numbers of the slots that count it, and LspCount changes
// here only in JoinSlot and LeaveSlot. Both work on one side and are told the other, so that a PSB
// with both sides on one slot adds one there, not two. Slots come from RSVP_GetOrCreateIfSlot;
// counting only looks them up, so a slot has to exist before PSBs can join it.
static constexpr RSVP_SOURCE_S kSource{1230, "rsvp_bas_ifslot"};

RSVP_IF_SLOT_S *RSVP_GetOrCreateIfSlot(uint32_t slotId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return nullptr;
    if (RSVP_IF_SLOT_S *slot = RSVP_TreeFind(local->interface.slotTree, slotId)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Interface slot 0x%x exist.", slotId);
        return slot;
    }
    auto *slot = RSVP_New<RSVP_IF_SLOT_S>(RSVP_MEM_SIGNAL, local);
    if (!slot)
        return nullptr;
    // The tree is searched by this number, so it has to be set before the insertion.
    slot->Slot = slotId;
    RSVP_TreeInsert(local->interface.slotTree, slot);
    RSVP_TRACE(RSVP_DBG_EVENT, "Add new if slot 0x%x", slotId);
    return slot;
}

void RSVP_DestroyIfSlotTree(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        RSVP_FreeAll(local->interface.slotTree, local);
}

static RSVP_IF_SLOT_S *FindSlot(uint32_t slotId, RSVP_LOCAL_DATA_S *local)
{
    // RSVP_NONE marks a side that is on no slot, so it is not looked up.
    return slotId != RSVP_NONE ? RSVP_TreeFind(local->interface.slotTree, slotId) : nullptr;
}

// 'side' is the PSB's inSlot or outSlot, 'otherSide' the other one. Returns the slot that the PSB has left, if any.
static RSVP_IF_SLOT_S *LeaveSlot(uint32_t *side, uint32_t otherSide, RSVP_LOCAL_DATA_S *local)
{
    // While the other side is on the same slot, the PSB still counts there: the side is cleared,
    // but the count stays and null is returned.
    RSVP_IF_SLOT_S *slot = *side != otherSide ? FindSlot(*side, local) : nullptr;
    *side = RSVP_NONE;
    if (slot)
        RSVP_CountDown(slot->LspCount);
    return slot;
}

static void JoinSlot(uint32_t ifIndex, uint32_t *side, uint32_t otherSide, RSVP_LOCAL_DATA_S *local)
{
    // Leaving first makes a repeated call harmless to the count. With both sides on slot 3 and
    // this one moving to 5, slot 3 keeps its one for the other side and slot 5 gains one.
    LeaveSlot(side, otherSide, local);
    const RSVP_IFENTRY_S *ifEntry = ifIndex != RSVP_NONE ? RSVP_FindIfEntry(ifIndex, local) : nullptr;
    RSVP_IF_SLOT_S *slot = ifEntry ? FindSlot(ifEntry->slotId, local) : nullptr;
    // Without an interface entry or a slot the side stays RSVP_NONE, so a later LeaveSlot takes
    // nothing off.
    if (!slot)
        return;
    *side = slot->Slot;
    if (*side != otherSide)
        RSVP_CountUp(slot->LspCount);
    RSVP_ProcSlotLspTotalAlarm(slot, local);
}

void RSVP_IncPsbCount4InIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({psb, local}))
        JoinSlot(psb->InIfIndex, &psb->inSlot, psb->outSlot, local);
}

void RSVP_IncPsbCount4OutIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    // When InIfIndex is set but has no entry, the outgoing side stays as it was; a PSB without any
    // incoming interface is counted.
    if (psb->InIfIndex == RSVP_NONE || RSVP_FindIfEntry(psb->InIfIndex, local))
        JoinSlot(psb->OutIfIndex, &psb->outSlot, psb->inSlot, local);
}

void RSVP_DecPsbCount4OutIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({psb, local}))
        LeaveSlot(&psb->outSlot, psb->inSlot, local);
}

void RSVP_DecPsbCountInIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    // The order settles a shared slot. With both sides on 3, the first call only clears outSlot;
    // the second then finds 3 against RSVP_NONE and takes the single count off, so the alarm is
    // looked at once.
    if (RSVP_IF_SLOT_S *slot = LeaveSlot(&psb->outSlot, psb->inSlot, local))
        RSVP_ProcSlotLspTotalAlarm(slot, local);
    if (RSVP_IF_SLOT_S *slot = LeaveSlot(&psb->inSlot, psb->outSlot, local))
        RSVP_ProcSlotLspTotalAlarm(slot, local);
}
