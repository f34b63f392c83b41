// What is done with the LSPs of a neighbour that restarts or is lost: the actions of graceful restart.
#pragma once
#include "basic/hello/rsvp_bas_gr.h"
#include "include/rsvp_fwd.h"

struct RSVP_PEER_TLV_S;

// Tells the other instances, and applies the action to the interface neighbours that it concerns here.
uint32_t RSVP_NotifyGrAction(const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcNotifyGrActionMsg(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local); // from another instance

// One action on one interface neighbour
using RSVP_GR_ACTION_PROC = uint32_t(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local);
RSVP_GR_ACTION_PROC RSVP_ProcNotifyGrAction; // RSVP_ProcGrAction, and the backup of what it changed
RSVP_GR_ACTION_PROC RSVP_ProcGrAction;
RSVP_GR_ACTION_PROC RSVP_ProcGrActionNone;
RSVP_GR_ACTION_PROC RSVP_ProcGrActionSelfRefreshing;
RSVP_GR_ACTION_PROC RSVP_ProcGrActionRecovering;
RSVP_GR_ACTION_PROC RSVP_ProcGrActionAging;
RSVP_GR_ACTION_PROC RSVP_ProcGrActionDeleteLsp;
// A neighbour with a hello session of its own takes few actions from the session between the LSR-IDs.
bool RSVP_IsNeedProNbrGrAction(const RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local);

// After a switchover or a smoothing: restarts the work of the neighbour's action.
uint32_t RSVP_RecoverGrAction(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RecoverGrDeleteAction(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Tells one instance the action of every node-identifier neighbour.
uint32_t RSVP_HA_NotifyNodeIdBasedGrAction(uint32_t pid, RSVP_LOCAL_DATA_S *local);
