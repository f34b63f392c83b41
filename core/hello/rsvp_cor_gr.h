// The helper of restarting neighbours: its records and its jobs.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_InitNbrGrInfo(RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local);
// Each also stops the timer that paces the job.
void RSVP_CancelGrPathJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_CancelRecoveryPathJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

// Graceful restart switched off.
uint32_t RSVP_ProcGrSupportDisable(RSVP_LOCAL_DATA_S *local);

// Sends a Recovery Path that the core has formed.
uint32_t RSVP_NmProcTransRecvPathMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

// Times in seconds.
uint32_t RSVP_CfgGlobalGr(uint32_t isEnabled, uint32_t recoveryTime, uint32_t restartTime, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what has refreshed the PSB
    RSVP_GR_BY_RESV = 1,
    RSVP_GR_BY_PATH = 2,
};
// Catches up with a neighbour that has restarted since the PSB last heard from it. 'node' may be null.
uint32_t RSVP_UpdateLspGrVer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, uint32_t direction, RSVP_LOCAL_DATA_S *local);
