// Neighbours on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RealBkpUpdateNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RealBkpDelNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RealBkpUpdateNodeIdNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RealBkpDelNodeIdNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
