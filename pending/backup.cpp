// Neutral answers in place of the standby copy.
#include "core/backup/rsvp_cor_ha_aging.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_HA_CancelSlaveAgingJob(RSVP_LOCAL_DATA_S *) {}
