// Neutral answers in place of the feature 'smooth'.
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "include/rsvp_pending.h"

RSVP_PENDING const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiActiveSmoothInfo(uint32_t, RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}
