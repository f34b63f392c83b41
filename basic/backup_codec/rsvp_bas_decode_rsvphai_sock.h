// Sockets and socket paths in messages of the backup partner.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint16_t RSVP_HAI_TLV_SOCKET_CLOSE = 44;

// 'result': the socket's address and its identifier. A short value reads as if it were filled up with zeros.
uint32_t RSVP_HA_DecTlv_NotifySocketClose(const uint8_t *tlv, uint32_t result[2], RSVP_LOCAL_DATA_S *local);
