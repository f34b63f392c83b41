// Proves the whole signalling data model of an instance: every link has its counterpart, every count is what counting
// gives, every record is in the trees and lists that it says it is in.
#pragma once
#include <cstdint>
#include <string>

#include "include/rsvp_fwd.h"

// One line per broken rule, empty when all is well. For a moment at which no operation is under way.
std::string CheckModel(RSVP_LOCAL_DATA_S *local);

// Bytes of the area for general signalling records that can be reached from the model's trees. What is allocated beyond
// them has been lost. Asks for an instance that holds nothing but the model there.
uint64_t ReachableSignalBytes(RSVP_LOCAL_DATA_S *local);
