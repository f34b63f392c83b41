// Watching the TE database: once it has changed and stands still again, all LSPs look for better protection.
#pragma once
#include "include/rsvp_fwd.h"

// Asks path computation for the version of the database.
uint32_t RSVP_ProcFrrTimer(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTEDBVersionResponseMsg(uint32_t version, RSVP_LOCAL_DATA_S *local);
