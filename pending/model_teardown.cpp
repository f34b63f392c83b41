// Neutral answer in place of the teardown of sessions.
#include "basic/model/rsvp_bas_data_teardown.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_SessionTreeDeInit(RSVP_LOCAL_DATA_S *) {}
