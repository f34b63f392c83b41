// Displays of point-to-multipoint LSPs.
#pragma once
#include "include/rsvp_fwd.h"

// Forward declarations are enough even for the two functions below that return these structs by
// value, but a caller needs the full definitions before it can call them.
struct RSVP_DISPLAY_S;
struct RSVP_SHW_P2MP_LSP_S;
struct RSVP_SHW_P2MP_SUB_LSP_S;

void RSVP_DisplayP2mpLsp(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpSession(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpSubLspInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_P2MP_LSP_S RSVP_FillP2mpLspInfo(const RSVP_LSP_NODE_S &lsp, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_P2MP_SUB_LSP_S RSVP_P2mpSubLspFillRsvpLspInfo(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
