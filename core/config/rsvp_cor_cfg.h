// Small settings that others read: the thresholds of the LSP alarm, the verification switches, the default rates of the
// CARs, and the switches of diagnosis. The handlers take live and stored records alike.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ORLU_CmdIsOpen(RSVP_LOCAL_DATA_S *local);       // 1 while diagnosis is on
uint32_t RSVP_ORLU_HealthCmdIsOpen(RSVP_LOCAL_DATA_S *local); // 1 while health errors are kept

uint32_t RSVP_ProcMplsThresholdUpdate(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_lsValidThresholdPara(const uint8_t *record); // RSVP_OK when it is
uint32_t RSVP_ProcMplsThresholdCreateOrSet(const uint8_t *record, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcSysVrfcUpdate(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSysVrfcCreateOrSet(const uint8_t *record, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcSessionCarDefaultValue(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProSessionCarDefaultValueCreateOrSet(const uint8_t *record, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcOrluGlobalSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// One class holds the switches of all applications. The first form chooses among the other two, and returns RSVP_ERR
// for the switch of another application.
uint32_t RSVP_ProcOrluAppRecord(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluAppsSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluAppsHealthSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
