// The channel to the backup partner.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_SendPathWlDelToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
