// What is left of an instance that is no longer deployed.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_HA_DelLspOfOneInstance(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelDelLspOfOneInstanceJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
