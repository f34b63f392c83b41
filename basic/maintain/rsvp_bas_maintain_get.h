// Texts for the result codes of peers.
#pragma once
#include "include/rsvp_fwd.h"

// Why path computation failed. 'text' is left alone for a positive result.
void RSVP_GetCspfCalcPathFailedString(char *text, uint32_t size, int32_t result, RSVP_LOCAL_DATA_S *local);

struct RSVP_RESULT_TEXT_S {
    int32_t result;
    const char *text;
};
extern const RSVP_RESULT_TEXT_S g_astRsvpSwitchCase[15];
