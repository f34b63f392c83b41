// What an operator sets on one interface: RSVP with its keys, the TE link with automatic bypass tunnels, the LMP peer.
// Records of the configuration, live and stored ones alike.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcIfConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfAuth(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgTeLinkOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCreateOrSetTELINK(const uint8_t *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EnableIfMplsTeOrUpdateParam(const uint8_t *record, uint32_t isTeEnabled, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDeleteTELINK(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDisableIfMplsTe(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgAutoFrrOnInterface(uint32_t ifIndex, uint32_t isEnabled, uint8_t type, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcCfgLmpPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
