// Configured packet traces.
#pragma once
#include "include/rsvp_fwd.h"

// The handle of the trace, 0 for none. It is also kept in the record: ifPktTraceHandle, pktTraceHandle of the socket.
uint32_t RSVP_GetPktTraceHandleByIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetPktTraceHandleByIp(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);

// Records of the configuration, live and stored ones alike
uint32_t RSVP_TriggerIfPktTrace(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TriggerIpPktTrace(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
