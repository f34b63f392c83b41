// Packets captured for LSPs that are about to time out.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_CapTimeOutKey(const RSVP_CAP_TIMEOUT_KEY_S *a, const RSVP_CAP_TIMEOUT_KEY_S *b);
int32_t RSVP_Compare_CapPktEntryKey(const RSVP_CAP_PKT_KEY_S *a, const RSVP_CAP_PKT_KEY_S *b);
int32_t RSVP_Compare_CapPktSockKey(const RSVP_CAP_SOCK_KEY_S *a, const RSVP_CAP_SOCK_KEY_S *b);
