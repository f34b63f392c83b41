// Reports a state that should not exist, with file and line, and goes on. The value is RSVP_ERR:
//   return RSVP_ASSERT("the cache has a timer");
#pragma once
#include "platform/host.h"

#define RSVP_ASSERT(...) ZIB_Assert(__FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__)
