#include "basic/bypass/rsvp_bas_frr.h"

#include "include/rsvp_type_route.h"

uint32_t RSVP_IsFrrInuseInRROHop(const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *)
{
    for (uint32_t i = 0; rro && i < rro->count; i++) {
        if ((rro->entries[i].flags & RSVP_RRO_PROTECTION_IN_USE) != 0)
            return 1;
    }
    return 0;
}
