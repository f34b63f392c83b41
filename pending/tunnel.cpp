// Neutral answers in place of the tunnel manager.

#include "basic/tunnel/rsvp_bas_temib.h"
#include "include/rsvp_pending.h"
#include "include/rsvp_type_temib.h"

RSVP_PENDING void RSVP_TEMIB_DestroyTunnelTableTree(RSVP_LOCAL_DATA_S *) {}

RSVP_PENDING int32_t RSVP_TEMIB_tunnelTable_AVLCompare(const RSVP_TEMIB_TUNNEL_KEY_S *a,
                                                       const RSVP_TEMIB_TUNNEL_KEY_S *b)
{
    auto order = [](uint32_t x, uint32_t y) { return x < y ? -1 : x > y ? 1 : 0; };
    if (a->tunnelId != b->tunnelId)
        return order(a->tunnelId, b->tunnelId);
    if (a->lspId != b->lspId)
        return order(a->lspId, b->lspId);
    if (a->ingress != b->ingress)
        return order(a->ingress, b->ingress);
    return order(a->egress, b->egress);
}
