#include "core/reliable/rsvp_cor_auth_record.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "include/rsvp_wire.h"
#include "platform/secrets.h"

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
    // Whoever guesses the secret of the cookies can answer a challenge in the name of another.
    const std::span text(auth.handshakeSecret, sizeof(auth.handshakeSecret) - 1); // the last byte ends it
    if (CRYPT_random(text.data(), static_cast<uint32_t>(text.size())) == 0)
        std::ranges::replace(text, 0, 1);
}

RSVP_AUTH_REC_S::~RSVP_AUTH_REC_S()
{
    explicit_bzero(&auth, sizeof(auth));
}
