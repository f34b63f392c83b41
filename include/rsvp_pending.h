// Marks the neutral answers of features that are not there yet (folder pending/). They are weak: the real definition
// wins as soon as it exists.
#pragma once
#include "platform/host.h"

#define RSVP_PENDING [[gnu::weak]]

// For a call that only the real feature could serve: the gap shows in a test, and the caller gets a failure.
#define RSVP_PENDING_GAP() ZIB_Assert(__FILE__, __LINE__, "%s is not there yet", __func__)
