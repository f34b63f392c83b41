// The diagnosis log: a line for each root cause that this router finds, at most nine in a minute.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_ROOT_CAUSES = 17;
extern const uint32_t g_auiRsvpOrluRootCauseIndex[RSVP_ROOT_CAUSES];
extern const char *const g_apcRsvpOrluRootCauseDesc[RSVP_ROOT_CAUSES];

// Place of a 16-bit code in both tables; RSVP_ROOT_CAUSES for any other.
uint32_t RSVP_GetRootCauseIndex(uint32_t code, RSVP_LOCAL_DATA_S *local);

void RSVP_RecordOrluLog(const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
void RSVP_FillOrluDiagLog(char *text, uint32_t size, const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
// The sentence on what a capture has found; returns its length, 0 when there is nothing to tell.
uint32_t RSVP_FillLogSocketDetectResult(const RSVP_ROOT_CAUSE_S *cause, char *text, uint32_t size,
                                        RSVP_LOCAL_DATA_S *local);
