// What a router knows of the LSP whose packets were dropped, in its diagnostic log: first the PSB with its neighbours
// and caches, then whether both ends of the link have such an LSP. Where only the label is known, a job looks for the
// PSB, one trace at a time.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_PrintDownStreamRSVPInfoByLspKey(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local); // dropped here
void RSVP_PrintUpStreamRSVPInfoByLspKey(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);   // further down

void RSVP_RecordTrackDropNbrInfo(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);
void RSVP_PrintRsvpInfoByPsb(const RSVP_PSB_S *psb, const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdFindTrackSourcePsb(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
