// DS-TE: class types, TE classes, bandwidth constraints.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitTEClassMapping(RSVP_LOCAL_DATA_S *local);

// For a Path that would create an LSP. RSVP_ERR after a PathErr 28 when its class type and priorities are no TE class.
uint32_t RSVP_ProcTEClassMapping(RSVP_COMM_MSG_S *msg, uint32_t lsrRole, RSVP_LOCAL_DATA_S *local);
// Makes the SENDER_TSPEC of a Path and the bandwidth of its class type agree. Call it before the TSpec is copied.
uint32_t RSVP_ProcDsteBandWidth(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// Settings that the label controller sends. The words hold one byte per class type, CT0 and CT4 in the lowest.
void RSVP_CfgClassTypeBCModel(uint32_t model, RSVP_LOCAL_DATA_S *local);
void RSVP_CfgClassTypeMapping(uint32_t first, uint32_t second, RSVP_LOCAL_DATA_S *local);

// 'isModelChange' 0: the class mapping has changed.
uint32_t RSVP_CreateDsteJob(uint32_t isModelChange, uint32_t oldModel, uint32_t newModel, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgDsTeBcModel(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgDsTeClassMapping(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
