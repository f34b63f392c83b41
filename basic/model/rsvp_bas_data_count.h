// How many PSBs there are, and how many LSPs are up. A PSB carries a mark for each count that it is in, so that its
// end lowers exactly what was raised for it, however far its creation had come.
#pragma once
#include "include/rsvp_fwd.h"

// A PSB that is linked to its LSP node: in the numbers of the node and of the instance.
void RSVP_CountPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_UncountPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// An ingress PSB also decides whether this router offers its diagnosis service; nothing for others.
uint32_t RSVP_IncPsbCntOnIngress(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_IncPsbCntOnIngress(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // only counts: for the standby
uint32_t RSVP_DecPsbCntOnIngress(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// A PSB whose LSP is up here: in the numbers of the node, the incoming interface and the instance. The alarms on them
// are the caller's. A PSB that moves to another incoming interface is uncounted before and counted after.
void RSVP_CountUpPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_UncountUpPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
