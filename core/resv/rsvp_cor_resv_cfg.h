// The two settings that change what a Resv says: the RRO policy and the entropy-label capability. Existing LSPs follow
// in the background.
#pragma once
#include "include/rsvp_fwd.h"

// From the bytes of the global record.
uint32_t RSVP_ProcRroPolicyCfg(const uint8_t *record, RSVP_LOCAL_DATA_S *local);
// 'roles': RSVP_LSR_TRANSIT, RSVP_LSR_EGRESS or both. A running job starts again, for its own roles too.
uint32_t RSVP_StartRroPolicyRestoreJob(uint32_t roles, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRroPolicyRestoreJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

void RSVP_ProcEntropyLabelCapCfg(uint32_t capability, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartEntropyLabelCapUpdateJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcEntropyLabelCapUpdateJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Brings the LSP_ATTRIBUTES of a point-to-point egress PSB in line with the setting; other PSBs are left alone.
uint32_t RSVP_ProcPsbEntropyLabelCapUpdate(RSVP_PSB_S *psb, bool *isChanged, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetPsbAttributeEntropyLabelFlag(RSVP_PSB_S *psb, bool *isChanged, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ClearPsbAttributeEntropyLabelFlag(RSVP_PSB_S *psb, bool *isChanged, RSVP_LOCAL_DATA_S *local);
