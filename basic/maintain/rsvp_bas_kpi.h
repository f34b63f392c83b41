// Performance metrics: two classes of LSP counts that the platform's metric library samples through callbacks.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/maintenance.h"

enum : uint32_t {
    RSVP_KPI_CLASS_LSP = 0x1AFA,
    RSVP_KPI_CLASS_CRLSP = 0x1F4B,
};

uint32_t RSVP_InitPmLib(RSVP_LOCAL_DATA_S *local);
void RSVP_PmLibDeInit(RSVP_LOCAL_DATA_S *local);

// At start of work: the classes that the platform supports.
uint32_t RSVP_KpiRegister(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KpiRegisterLsp(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KpiRegisterCrLsp(uint32_t vrId, uint32_t classId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KpiUnRegisteLsp(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KpiUnRegisteCrLsp(uint32_t vrId, uint32_t classId, RSVP_LOCAL_DATA_S *local);

// The callbacks. Beside PM_NEW_VALUES and PM_UNCHANGED they answer:
enum : uint32_t {
    RSVP_KPI_WRONG_CLASS = 1,
    RSVP_KPI_WRONG_ARGUMENT = 3,
};
uint32_t RSVP_KPIGetLspNum(uint32_t, uint32_t classId, void *ref, uint32_t, PM_VALUE_S *values, uint32_t count,
                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KPIGetCrLspNum(uint32_t, uint32_t classId, void *ref, uint32_t, PM_VALUE_S *values, uint32_t count,
                             RSVP_LOCAL_DATA_S *local);

// Add to the RSVP_KPI_LSP_VALUES counters of the LSP class.
uint32_t RSVP_KPICalcLspNumFromSession(uint32_t *counters, uint32_t count, const RSVP_SESSIONENTRY_S *session,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KPICalcBypassInfoFromPsb(uint32_t *counters, uint32_t count, const RSVP_PSB_S *psb,
                                       const RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
