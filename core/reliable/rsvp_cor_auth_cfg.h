// Configuration of keys and keychains.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CfgKeychainOnPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
