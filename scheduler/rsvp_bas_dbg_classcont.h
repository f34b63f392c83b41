// Packets printed object by object.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DbgHeadNameInit(RSVP_LOCAL_DATA_S *local); // names of the object classes
