// The instance's own data of refresh reduction, reliable delivery, integrity.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_RELIABLE_S {
};
