// The neutral answers of features that are not there yet stand in pending/. They are ordinary definitions: one that is
// forgotten beside the real function is a link error.
#pragma once
#include "platform/host.h"

// For a call that only the real feature could serve: the test that meets it fails, and the caller gets a failure.
#define RSVP_PENDING_GAP() ZIB_Assert(__FILE__, __LINE__, "%s is not there yet", __func__)
