// What becomes of an LSP whose neighbour is lost: the PLR switches it to its bypass, the MP takes its Path from the PLR
// (RFC 4090 6.4, 7.2), any other router deletes it.
#pragma once
#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "core/lsp/rsvp_cor_lsp_bkgd.h"

// Handlers for RSVP_BkgdProcessLspByNbr
uint32_t RSVP_DefaultPsbHandleForIfDown(RSVP_PSB_S *psb, const RSVP_NBR_WALK_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GmplsPsbHandleForIfDown(RSVP_PSB_S *psb, const RSVP_NBR_WALK_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PsbHandleForDeleteP2mpLsp(RSVP_PSB_S *psb, const RSVP_NBR_WALK_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// 1 when the cause may delete the LSPs of the neighbour.
uint32_t RSVP_IsCauseTypeAvailable(const RSVP_NBR_S *nbr, uint32_t cause, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcDownReasonWhenDelLspByNbr(RSVP_PSB_S *psb, const RSVP_NBR_S *nbr, uint32_t cause, bool isDownstream,
                                        RSVP_LOCAL_DATA_S *local);
void RSVP_GetLastErrorIdFromFrrSwitchCodeEX(uint32_t cause, uint32_t *downReason, RSVP_LOCAL_DATA_S *local);

// The PLR. A switch that fails deletes the LSP. The neighbours and the tunnel manager hear of the others from a job,
// when no LSP waits for its switch any more.
uint32_t RSVP_ProcFrrSwitch(RSVP_PSB_S *psb, uint32_t cause, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdTellRepairs(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// Calls 'end' when everybody has heard of all repairs so far, at once when there is none. Until then the standby must
// know that the link or neighbour is being lost: what it has not heard of, it has to repair itself.
using RSVP_LOSS_END = void(const RSVP_HA_BATCH_TASK_S &lost, RSVP_LOCAL_DATA_S *local);
void RSVP_EndLossAfterRepairs(const RSVP_HA_BATCH_TASK_S &lost, RSVP_LOSS_END *end, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MoveFilterSpecForPLRInUse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The bypass of an LSP that is to follow a change of it; null, and logged, when there is none.
const RSVP_BYPASS_TUNNEL_S *RSVP_BypassToFollow(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// A bound LSP follows the first hop of its bypass. Adds 1 to 'count' when it runs over the bypass and has moved.
uint32_t RSVP_ProcBypassRroUpdateWhenFrrBind(RSVP_PSB_S *psb, uint32_t *count, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MoveFilterSpecForBypassUpdate(RSVP_PSB_S *psb, const uint32_t *outIfAddr, const uint32_t *nextHop,
                                            uint32_t outIfIndex, RSVP_LOCAL_DATA_S *local);
void RSVP_DleteAllReferAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Texts for the event log
const char *RSVP_FrrSwitchReason(uint32_t cause);
uint32_t RSVP_GetBypassPathHopInfo(const RSVP_PSB_S *psb, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetFrrTunnelType(const RSVP_PSB_S *psb, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local);

// The previous hop is lost, or a Path has come again.
void RSVP_SetCutOff(RSVP_PSB_S *psb, bool isCutOff, RSVP_LOCAL_DATA_S *local);
// The MP: a Path with the PLR as its sender makes the PLR the PSB's upstream neighbour.
uint32_t RSVP_ProcMpInUse(const RSVP_COMM_MSG_S *path, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { RSVP_SWITCHED_TO_BYPASS = 1, RSVP_SWITCHED_TO_DETOUR = 2 };
void RSVP_LogFrrSwitchEvent(const RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S &bypass, const char *route, uint32_t kind,
                            RSVP_LOCAL_DATA_S *local);
