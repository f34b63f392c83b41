// The instance's own data of queries.
#pragma once
#include "include/rsvp_fwd.h"

// A batch of a display ends there, whatever the client asks for: other work is waiting. An LSP is three elements.
inline constexpr uint32_t RSVP_RECORDS_PER_BATCH = 200;
inline constexpr uint32_t RSVP_ELEMENTS_PER_BATCH = 2000;

struct RSVP_LOCAL_DISPLAY_S {
    void *genDebugLib;         // generic debug library
    uint32_t recordsPerBatch;  // that a display adds at most
    uint32_t elementsPerBatch; // that its walks look at
};
