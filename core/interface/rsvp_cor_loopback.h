// Loopbacks of the configuration, followed at the interface manager so that their addresses count as local ones.
#pragma once
#include "include/rsvp_fwd.h"

// RSVP_ERR after a PathErr 24/5 when a loopback address is among the leading local hops of the ERO and this router is
// not the egress. 'ero' may be null.
uint32_t RSVP_ProcEroLoopbackAddress(RSVP_PSB_S *psb, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local);
