// The common header of every RSVP message (RFC 2205 3.1.1).
#pragma once
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "include/rsvp_type_msg.h"

inline constexpr uint8_t RSVP_VERSION_1 = 0x10;                 // 'versionFlags' without any flag
inline constexpr uint8_t RSVP_REFRESH_REDUCTION_CAPABLE = 0x01; // flag beside the version (RFC 2961 2)

// The caller has made sure that the message holds a whole header.
inline RSVP_MSG_HEAD_S RSVP_ReadMsgHead(const uint8_t *message)
{
    RSVP_READER_S in{message, message + RSVP_COMMON_HEAD, true};
    RSVP_MSG_HEAD_S head;
    RSVP_WireMsgHead(in, head);
    return head;
}
