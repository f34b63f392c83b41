// Graceful restart: objects and records.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_EncRecoveryLabelObjProc(const uint32_t *label, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local);
