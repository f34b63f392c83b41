// The part of CheckModel that proves the records of facility backup: bypasses, protected interfaces, bindings and slots
// agree with each other, and every binding identifier that is taken has exactly one owner.
#pragma once
#include <string>

#include "include/rsvp_fwd.h"

std::string CheckFacilityBackup(RSVP_LOCAL_DATA_S *local); // one line per broken rule
