// The instance's own data of other instances and remote diagnosis.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_DISTRIBUTED_S {
    void *dixLib; // client library of the remote peer exchange
    uint32_t dixDecodeFail;
    uint32_t transSendFail; // trans messages to a core instance that was not registered
    RSVP_ORLU_INFO_S *orlu; // diagnosis block, owned; null until diagnosis is first switched on
};
