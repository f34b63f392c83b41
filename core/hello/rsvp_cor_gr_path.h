// What a recovering neighbour is sent, and how fast: Paths with a RECOVERY_LABEL downstream, RecoveryPath messages
// upstream.
#pragma once
#include "include/rsvp_fwd.h"

// Each starts a pass over the PSBs of its side: a job first, then the pacing timer. RSVP_OK also when the side has no
// PSB; RSVP_EXISTS while the job runs.
uint32_t RSVP_StartGrPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartRecoveryPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Each also stops the pacing timer.
void RSVP_CancelGrPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_CancelRecoveryPathJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsSendingGrPaths(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // by the job or by the timer

uint32_t RSVP_BkgdSendGrPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendGrPathMsgToNm(RSVP_NBR_S *nbr, uint64_t *resume, RSVP_LOCAL_DATA_S *local); // one slice
uint32_t RSVP_BkgdSendRecoveryPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

struct RSVP_GR_PACE_S {
    uint32_t tickMs;
    uint32_t perTick; // a tick sends one message more than this
};
// Spreads the messages for 'psbCount' PSBs, at least one, over a third of the recovery time.
RSVP_GR_PACE_S RSVP_GrPaceFor(uint32_t recoveryMs, uint32_t psbCount, const RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartSendGrPathTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartSendRecoveryPathTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSendGrPathTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSendRecoveryPathTimer(void *param, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what has refreshed the PSB
    RSVP_GR_BY_RESV = 1,
    RSVP_GR_BY_PATH = 2,
};
// Catches up with a neighbour that has restarted since the PSB last heard from it. A null 'node' selects the PSB's own
// hop, in the two steps too.
uint32_t RSVP_UpdateLspGrVer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, uint32_t direction, RSVP_LOCAL_DATA_S *local);
void RSVP_SendPathToDownStreamForGr(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
void RSVP_SendResvToUpStreamForGr(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
