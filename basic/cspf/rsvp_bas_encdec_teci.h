// The answers of path computation, in decoded form.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

enum : uint8_t { // inclusion
    RSVP_CSPF_HOP_LOOSE = 1,
    RSVP_CSPF_HOP_STRICT = 2,
};
enum : uint8_t { // hopType
    RSVP_CSPF_HOP_EXPLICIT = 3,
    RSVP_CSPF_HOP_EXCLUDED = 4, // a node that the route avoids
};
inline constexpr uint8_t RSVP_CSPF_ADDR_IPV4 = 1;
struct RSVP_CSPF_HOP_S {
    uint8_t inclusion;
    uint8_t hopType;
    uint8_t incomingType;
    uint8_t addressType;
    uint32_t address;
};

enum : int32_t {           // results of a computation; above 0 a path was found, any other is a failure
    RSVP_CSPF_PARTIAL = 4, // as far as this area goes
    RSVP_CSPF_NO_CHANGE = 0,
    RSVP_CSPF_NO_BANDWIDTH = -5,
    RSVP_CSPF_TOO_MANY_LINKS = -18,
    RSVP_CSPF_LOOPBACK_CONFLICT = -21, // errorParam is the address
};
// The answer to a route query.
struct RSVP_CSPF_ROUTE_RSP_S {
    int32_t result;
    uint32_t decodeResult; // RSVP_ERR when the answer could not be decoded
    RSVP_S2L_LEAF_KEY_S key;
    uint32_t transNo;
    uint16_t hopCount;
    RSVP_CSPF_HOP_S *hops; // owned; begins with the hops of this router
    uint16_t errorCode;    // these two go to the ingress with a failure
    uint32_t errorParam;
};
