// Results that any operation may return. What only one feature answers stands with that feature.
#pragma once
#include <cstdint>

inline constexpr uint32_t RSVP_OK = 0;
inline constexpr uint32_t RSVP_EXISTS = 4;         // the key is present; the present record is returned where possible
inline constexpr uint32_t RSVP_NO_ROOM = 6;        // an encoder's buffer is too short
inline constexpr uint32_t RSVP_NO_MEMORY = 11;     // nothing was left behind
inline constexpr uint32_t RSVP_BKGD_COMPLETE = 12; // a job's handler has finished
inline constexpr uint32_t RSVP_BKGD_CONTINUE = 13; // a job's handler has more to do
inline constexpr uint32_t RSVP_IN_TREE = 14;       // an entry with the same key is in the tree already
inline constexpr uint32_t RSVP_JOB_REFUSED = 112;  // the job library takes no further job
inline constexpr uint32_t RSVP_CALLBACK_NO = 1000; // yes-or-no callbacks of the reliable channels; 0 is yes
inline constexpr uint32_t RSVP_ERR = 10000;        // a missing argument, or any other failure

inline constexpr uint32_t RSVP_NONE = 0xFFFFFFFF; // no interface, no label, no instance, no identifier
