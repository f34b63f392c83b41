// The settings of DS-TE: the bandwidth-constraint model and the TE-class mapping. After a change a background job
// deletes the LSPs that no longer fit.
#pragma once
#include "include/rsvp_fwd.h"

// CT0 to CT3 at priorities 0 and 7.
void RSVP_InitTEClassMapping(RSVP_LOCAL_DATA_S *local);

// Records of the configuration, live and stored ones alike
uint32_t RSVP_CfgDsTeBcModel(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgDsTeClassMapping(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// Stores an RSVP_BC_ model and switches DS-TE on; RSVP_ERR, and no change, for any other value.
uint32_t RSVP_TransDsTeBcModel(uint32_t model, RSVP_LOCAL_DATA_S *local);

// Settings that the label controller sends. The words hold one byte per class type, CT0 and CT4 in the lowest.
void RSVP_CfgClassTypeBCModel(uint32_t model, RSVP_LOCAL_DATA_S *local);
void RSVP_CfgClassTypeMapping(uint32_t first, uint32_t second, RSVP_LOCAL_DATA_S *local);

// The models count only for a change of the model. A job that runs already starts again from the first LSP.
uint32_t RSVP_CreateDsteJob(bool isModelChange, uint32_t oldModel, uint32_t newModel, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDsteJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the LSP outlives the job's change of the model.
uint32_t RSVP_CheckBcModelSwitch(const RSVP_PSB_S *psb, const RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
