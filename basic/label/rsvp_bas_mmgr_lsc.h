// The channel to the label switching controller.
#pragma once
#include "include/rsvp_fwd.h"

// 0 when the request is queued.
uint32_t RSVP_LsciSendUpdateMsgTommgr(RSVP_PSB_S *psb, uint32_t updateKind, RSVP_LOCAL_DATA_S *local);
// What a release of the block may take away of its out-branch: 1 only the bandwidth, 1 only the label.
uint32_t RSVP_JudgeWhetherReleaseOutBwOnly(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_JudgeWhetherOutlabelOnlyInOutbranch(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateMmgrLscInstance(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RegisterToLsc(RSVP_LOCAL_DATA_S *local);
