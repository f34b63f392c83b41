// Neutral answers in place of the neighbour side.
#include "core/intake/rsvp_cor_cache.h"
#include "include/rsvp_pending.h"
#include "include/rsvp_type_car.h"

RSVP_PENDING void RSVP_SetSessionCarFlag(uint32_t *optionFlags, RSVP_LOCAL_DATA_S *)
{
    *optionFlags |= RSVP_SOCK_OPT_SESSION_CAR;
}
