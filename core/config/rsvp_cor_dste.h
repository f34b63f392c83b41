// DS-TE: class types, TE classes, bandwidth constraints.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitTEClassMapping(RSVP_LOCAL_DATA_S *local);

// 'isModelChange' 0: the class mapping has changed.
uint32_t RSVP_CreateDsteJob(uint32_t isModelChange, uint32_t oldModel, uint32_t newModel, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgDsTeBcModel(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgDsTeClassMapping(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
