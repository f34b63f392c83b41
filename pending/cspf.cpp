// Neutral answers in place of the feature 'cspf'.
#include "basic/cspf/rsvp_bas_cspf.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_CancelCspfLsrIdMsg(const RSVP_NBR_KEY_S *, RSVP_LOCAL_DATA_S *) {}
