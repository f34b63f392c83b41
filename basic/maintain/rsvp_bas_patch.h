// Hooks that a hot patch replaces.
#pragma once
#include "include/rsvp_local.h"

uint32_t RSVP_PAT_WillBePatchedFuncWhenPatchDeactive(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PAT_WillBePatchedFuncWhenPatchActive(RSVP_LOCAL_DATA_S *local);

void RSVP_MarkSpareExpiry(RSVP_LOCAL_DATA_S *local); // in the words that hot patches find
