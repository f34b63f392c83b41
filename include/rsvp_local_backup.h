// The instance's own data of the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_BACKUP_S {
};
