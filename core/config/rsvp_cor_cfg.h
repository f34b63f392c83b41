// Configuration: the global settings.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ORLU_CmdIsOpen(RSVP_LOCAL_DATA_S *local);       // 1 while diagnosis is on
uint32_t RSVP_ORLU_HealthCmdIsOpen(RSVP_LOCAL_DATA_S *local); // 1 while health errors are kept

// Takes the capacity values from the configuration database.
uint32_t RSVP_RestorePAFFromDB(RSVP_LOCAL_DATA_S *local);
// The MPLS MTU that is stored for the interface, 1500 when there is none. 'mtu' is left as it is after a failure.
uint32_t RSVP_GetIfMtuFromDB(uint32_t ifIndex, uint32_t *mtu, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateMtuIndependentChangeJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateMicroCarJob(uint32_t action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateP2mpTeJob(RSVP_LOCAL_DATA_S *local);
// Records of the configuration, live and stored ones alike
uint32_t RSVP_CfgDamViewRsvpVMplsTeSite(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCfgCsfpEnable(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TriggerIfPktTrace(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TriggerIpPktTrace(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLoopbackConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgP2mpTeSet(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcMplsThresholdUpdate(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSysVrfcUpdate(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluGlobalSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluAppsSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluAppsHealthSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBypassAttrOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSessionCarDefaultValue(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcMplsCommDefaultCfg(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcMicroCarCapability(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
