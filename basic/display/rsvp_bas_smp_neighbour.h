// Displays of neighbours.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_PEER_S;
struct RSVP_SHW_TE_NBR_S;

// One kind of neighbours for each request. Those at interfaces come one by one: the client passes the last one back.
void RSVP_DisplayPeer(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
struct RSVP_SHW_PEER_COND_S {
    uint32_t ifIndex;   // all ones: any
    RSVP_NBR_KEY_S key; // of the last one shown, or of the one that is asked for; all ones: any
    uint32_t kind;
};
void RSVP_DisplayNormalNbr(RSVP_DISPLAY_S &display, const RSVP_SHW_PEER_COND_S &cond, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayNodeIdNbr(RSVP_DISPLAY_S &display, uint32_t address, RSVP_LOCAL_DATA_S *local); // all ones: every one
void RSVP_DisplayCfgNbr(RSVP_DISPLAY_S &display, uint32_t address, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_PEER_S RSVP_FillNbrDisplayInfo(const RSVP_NBR_S &nbr, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_PEER_S RSVP_FillNodeIdNbrDisplayInfo(const RSVP_NODEID_NBR_S &nbr, RSVP_LOCAL_DATA_S *local);

// All kinds, in detail
void RSVP_DisplayTeRsvpNeighbor(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayAllNeighbor(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplaySpecifyNeighbor(RSVP_DISPLAY_S &display, uint32_t address, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_TE_NBR_S RSVP_FillIfNbrInfo(RSVP_NBR_S &nbr, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_TE_NBR_S RSVP_FillNodeIdNbrInfo(RSVP_NODEID_NBR_S &nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_FillIfNbrBaseInfo(const RSVP_NBR_S &nbr, RSVP_SHW_TE_NBR_S &record);
void RSVP_FillTrackDropSourceInfo(const RSVP_NBR_S &nbr, RSVP_SHW_TE_NBR_S &record, RSVP_LOCAL_DATA_S *local);
