// The instance's own data of Path processing.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_PATH_S {
    uint32_t PathWlVer;    // version of the path source white list, raised at each switchover
    uint32_t pathFormFail; // outgoing Paths that could not be formed
    uint32_t pathEncodeFail;
    uint32_t missingRro;   // the route to append to was missing
    uint32_t isLsrIdLocal; // 1 while the interface manager reports the LSR-ID as a local address
};
