// The keys in a record of the configuration. Interfaces and manual peers have the same ones.
#pragma once
#include "include/rsvp_type_auth.h"

inline constexpr uint32_t RSVP_AUTH_REC_SIZE = 449;

struct RSVP_AUTH_REC_S {
    explicit RSVP_AUTH_REC_S(const uint8_t *bytes); // where they begin in the record
    RSVP_AUTH_REC_S(const RSVP_AUTH_REC_S &) = delete;
    RSVP_AUTH_REC_S &operator=(const RSVP_AUTH_REC_S &) = delete;
    ~RSVP_AUTH_REC_S(); // wipes them

    RSVP_CFG_AUTH_S auth; // with the lifetime in seconds, as RSVP_CfgAuthenticationOnInterface() takes it
    uint32_t hasKey;
    uint32_t hasKeychain;
};
