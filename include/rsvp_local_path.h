// The instance's own data of Path processing.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_PATH_S {
    uint32_t PathWlVer;    // version of the path source white list, raised by a switchover; on a standby by a batch
    uint32_t isLsrIdLocal; // 1 while the interface manager reports the LSR-ID as a local address

    // Received Paths
    uint32_t otherInstancePath; // passed by the neighbour side of another instance
    uint32_t oldPsbRefused;     // dropped by the look-up of their PSB
    uint32_t createPsbFail;
    uint32_t updatePsbFail;    // as the intake counts them,
    uint32_t updateRefused;    // and those among them that an object of a connected PSB caused
    uint32_t recreatedPsb;     // not up when the next Path came
    uint32_t recreatedOtherIf; // and that Path came by another interface
    uint32_t temRoleMismatch;  // from the tunnel manager without being the ingress, or the other way round

    // Outgoing Paths
    uint32_t pathFormFail;
    uint32_t pathEncodeFail;
    uint32_t sameInOutIf; // not sent back through the interface by which they came
    uint32_t missingRro;  // the route to append to was missing

    // PathTears
    uint32_t tearWithoutPsb;
    uint32_t tearFromStranger; // discarded: not from the LSP's previous hop
    uint32_t tearDualMp;       // discarded: from a second PLR
    uint32_t tearMpNotInUse;
    uint32_t tearOldUpstream; // discarded at an MP in use
    uint32_t tearWithoutOutIf;
};
