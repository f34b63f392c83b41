// Counting LSPs by the role of this router, for the statistics displays, the metrics and the periodic log.
#include "basic/display/rsvp_bas_smp_statistics.h"

#include "include/rsvp_count.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_psb.h"

void RSVP_IncCounterByLsrRole(uint32_t *ingress, uint32_t *transit, uint32_t *egress, uint32_t role,
                              RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({ingress, transit, egress, local}))
        RSVP_CountUp(role == RSVP_LSR_INGRESS ? *ingress : role == RSVP_LSR_TRANSIT ? *transit : *egress);
}
