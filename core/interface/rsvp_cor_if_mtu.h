// LSPs learn of another MTU: that of one interface, or the rule by which all of them count (MTU independence).
#pragma once
#include "include/rsvp_fwd.h"

// Over the LSPs that leave by the job's interface, whose former effective MTU is the job's first parameter.
uint32_t RSVP_BkgdUpdateMtu(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// Tells the label controller and upstream the MTU of a connected LSP with a detour. May delete the PSB.
void RSVP_UpdateLspMtu(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Over all LSPs, from the first one again when the job runs already. The standby only marks it as owed.
uint32_t RSVP_CreateMtuIndependentChangeJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcMtuIndependentChangeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcMtuIndepJobEnd(RSVP_LOCAL_DATA_S *local);
// Its work on one PSB, reached by a node of its downstream neighbour. Each may delete the PSB.
void RSVP_ProcGlobalMtuIndependentChange(const RSVP_NBR_S *downNbr, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node,
                                         RSVP_LOCAL_DATA_S *local);
void RSVP_ProcDetourForMtuIndependentChange(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcNotDetourForMtuIndependentChange(const RSVP_NBR_S *downNbr, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
