// Displays of bypass tunnels and of the interfaces that they protect.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_BYPASS_TUNNEL_S;
struct RSVP_SHW_FRR_INTERFACE_S;

void RSVP_DisplayBypassTnl(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayBypassTnlRefLsp(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayBypassTnlRro(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayBypassProtIf(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayFrrInterface(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayFrrIfUnprotLsp(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayFrrIfBypassTnl(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);

RSVP_SHW_BYPASS_TUNNEL_S RSVP_FillBypassTunnelInfo(const RSVP_BYPASS_TUNNEL_S &bypass, const RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CountBypassTunnelRefLsp(const RSVP_BYPASS_TUNNEL_S &bypass);
RSVP_SHW_FRR_INTERFACE_S RSVP_FillFrrInterfaceInfo(const RSVP_PROT_IF_INFO_S &protIf, const RSVP_LOCAL_DATA_S *local);
// The bypass gives the LSP all that there is to have.
bool RSVP_IsFullyProtected(const RSVP_FRR_INFO_S &frr);
