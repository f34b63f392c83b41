// Displays of the hops of one LSP and of its detours, with their routes and their points of local repair.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

struct RSVP_DISPLAY_S;
struct RSVP_PSB_MATCH_COND_S;
struct RSVP_SHW_PSB_NBR_NODE_S;

void RSVP_DisplayPsbNbrNode(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayPsbNbrNodeEro(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayPsbNbrNodeRro(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayPsbNbrPlr(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);

// Parts of them: the hops of the LSP itself, those of its detours, and the points of local repair of all of them.
void RSVP_DisplayMainPsbNbrNode(RSVP_DISPLAY_S &display, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayUpStremPsbNbrNode(RSVP_DISPLAY_S &display, RSVP_PSB_S &psb, const RSVP_PSB_MATCH_COND_S &cond,
                                   RSVP_LOCAL_DATA_S *local);
void RSVP_AddAllDetourInfoRec(RSVP_DISPLAY_S &display, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);

struct RSVP_SHW_NODE_COND_S { // which hop
    RSVP_NBR_KEY_S key;
    uint32_t direction; // 1 upstream
    uint32_t isGiven;   // 1; otherwise the LSP itself is meant
};
// The recorded route that came through the hop; null: there is none.
const RSVP_RRO_INFO_S *RSVP_GetRroNumAndNode(const RSVP_PSB_S &psb, const RSVP_SHW_NODE_COND_S &cond);
const RSVP_RRO_INFO_S *RSVP_GetRroNumAndNodeNotDetour(const RSVP_PSB_S &psb, const RSVP_SHW_NODE_COND_S &cond);

// A hop of a detour with all that is known of it; and one of the LSP itself, with its addresses alone.
RSVP_SHW_PSB_NBR_NODE_S RSVP_FillPsbNbrNodeRecord(const RSVP_PSB_S &psb, const RSVP_PSB_NBR_NODE_S &node,
                                                  RSVP_LOCAL_DATA_S *local);
RSVP_SHW_PSB_NBR_NODE_S RSVP_FillPsbNbrNodeRecordForMainLsp(const RSVP_PSB_S &psb, const RSVP_PSB_NBR_NODE_S &node);
bool RSVP_IsPsbNbrNodeMatchCondition(RSVP_PSB_S &psb, RSVP_PSB_NBR_NODE_S &node, const RSVP_PSB_MATCH_COND_S &cond,
                                     RSVP_LOCAL_DATA_S *local);
