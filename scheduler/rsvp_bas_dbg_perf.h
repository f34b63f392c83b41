// Time stamps for convergence measurements: lines in the system log while the performance-test switch is on.
#pragma once
#include "include/rsvp_fwd.h"

[[gnu::format(printf, 2, 3)]] void RSVP_PerfLog(RSVP_LOCAL_DATA_S *local, const char *format, ...);
// 'event' is followed by " IngressAddr: 0x%x, EgressAddr: 0x%x, TunnelID: %u, LspID: %u".
void RSVP_PerfLogLsp(const char *event, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local);
