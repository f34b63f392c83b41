// How the peer components are: one record for each, for the display and for the hourly log.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_COMM_INFO_S;
struct RSVP_DISPLAY_S;

void RSVP_DisplayTeCommInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayTeCommVfyInfo(RSVP_DISPLAY_S &display,
                               RSVP_LOCAL_DATA_S *local); // verifications with the tunnel manager

// Each fills an empty record.
using RSVP_COMM_GETTER = void(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local);
RSVP_COMM_GETTER RSVP_GetSlaveCommInfo; // the backup partner as the master sees it
RSVP_COMM_GETTER RSVP_GetMasterCommInfo;
RSVP_COMM_GETTER RSVP_GetTemCommInfo;
RSVP_COMM_GETTER RSVP_GetLscCommInfo;
RSVP_COMM_GETTER RSVP_GetCspfCommInfo;
RSVP_COMM_GETTER RSVP_GetRm4CommInfo;
RSVP_COMM_GETTER RSVP_GetSocketCommInfo;
RSVP_COMM_GETTER RSVP_GetIfmCommInfo;
RSVP_COMM_GETTER RSVP_GetGfdCommInfo;
RSVP_COMM_GETTER RSVP_GetBfdCommInfo;
RSVP_COMM_GETTER RSVP_GetDixCommInfo;
void RSVP_GetRsvpCommInfo(RSVP_COMM_INFO_S *info, const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);

// States as operators see them, of a component, and of active and passive smoothing.
uint32_t RSVP_GetOmCommState(uint32_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetOmActSmthState(uint32_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetOmPasSmthState(uint32_t state, RSVP_LOCAL_DATA_S *local);

// One line of the diagnostic log, put together in 'text'.
uint32_t RSVP_WriteCommunInfoLog(char *text, uint32_t size, const RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local);
// An action: from now on, updates of the interface manager are dropped, or no longer.
uint32_t RSVP_ProcVerifySimulateMsg(const void *atom, RSVP_LOCAL_DATA_S *local);
