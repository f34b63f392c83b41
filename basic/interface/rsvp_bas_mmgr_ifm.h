// The reliable channel to the interface manager.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_CreateMmgrIfmInstance(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendIfmRegisterTommgr(RSVP_LOCAL_DATA_S *local);

// A request that the channel refuses gives RSVP_ERR. Those by address or type wait for the registration: until then
// they queue nothing and succeed.
uint32_t RSVP_SendIfmSubscribeIfInfoTommgr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendIfmUnSubscribeIfInfoTommgr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_QueryInterfaceInfo(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SubsIfInfoByIpAddr(uint32_t address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UnsubsIfInfoByIpAddr(uint32_t address, RSVP_LOCAL_DATA_S *local);
