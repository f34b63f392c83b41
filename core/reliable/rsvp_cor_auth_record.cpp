#include "core/reliable/rsvp_cor_auth_record.h"

#include <cstring>

#include "include/rsvp_wire.h"

RSVP_AUTH_REC_S::RSVP_AUTH_REC_S(const uint8_t *bytes) : auth(), hasKey(0), hasKeychain(0)
{
    uint8_t hours = 0;
    uint8_t minutes = 0;
    uint8_t seconds = 0;
    uint8_t windowSize = 0;
    uint32_t handshake = 0;
    RSVP_READER_S io{bytes, bytes + RSVP_AUTH_REC_SIZE, true};
    std::memcpy(auth.keyText, RSVP_Take(io, sizeof(auth.keyText)), sizeof(auth.keyText));
    WIRE_U8(hours);
    WIRE_U8(minutes);
    WIRE_U8(seconds);
    WIRE_U8(windowSize);
    WIRE_U32(handshake);
    WIRE_U32(hasKey);
    WIRE_U32(hasKeychain);
    auth.handshake = static_cast<uint8_t>(handshake);
    auth.windowSize = windowSize;
    auth.uiAuthLifeTime = hours * 3600u + minutes * 60u + seconds;
}

RSVP_AUTH_REC_S::~RSVP_AUTH_REC_S()
{
    explicit_bzero(&auth, sizeof(auth));
}
