// Results that any operation may give. What only one feature answers stands with that feature.
#pragma once
#include <cstdint>

enum : uint32_t {
    RSVP_OK = 0,
    RSVP_EXISTS = 4,         // the key is present already; the present record is handed back where there is a way
    RSVP_NO_ROOM = 6,        // an encoder's buffer is too short
    RSVP_NO_MEMORY = 11,     // nothing was left behind
    RSVP_BKGD_COMPLETE = 12, // a job's handler has finished
    RSVP_BKGD_CONTINUE = 13, // a job's handler has more to do
    RSVP_IN_TREE = 14,       // an entry with the same key is in the tree already
    RSVP_JOB_REFUSED = 112,  // the job library takes no further job
    RSVP_CALLBACK_NO = 1000, // yes-or-no callbacks of the reliable channels; 0 is yes
    RSVP_ERR = 10000,        // a missing argument, or any other failure
};
