// The instance's own data of packet coding.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_CODEC_S {
};
