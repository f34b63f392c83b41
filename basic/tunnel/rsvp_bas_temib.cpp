// The tunnel table of the TE MIB (RFC 3812 6.1). Rows are keyed as the MIB's are, so that its queries need not walk the
// sessions; a row only points to its PSB.
#include "basic/tunnel/rsvp_bas_temib.h"

#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_log.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_temib.h"

static constexpr RSVP_SOURCE_S kSource{1041, "rsvp_bas_temib"};

int32_t RSVP_TEMIB_tunnelTable_AVLCompare(const RSVP_TEMIB_TUNNEL_KEY_S *a, const RSVP_TEMIB_TUNNEL_KEY_S *b)
{
    using KEY = RSVP_TEMIB_TUNNEL_KEY_S;
    return RSVP_OrderBy(a, b, &KEY::tunnelId, &KEY::lspId, &KEY::ingress, &KEY::egress);
}

static RSVP_TEMIB_TUNNEL_KEY_S RowKey(const RSVP_S2L_LEAF_KEY_S &key)
{
    return {key.tunnelId, key.lspId, key.sender, key.destination};
}

uint32_t RSVP_TEMIB_CreateTunnelTable(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (psb->LsrRole != RSVP_LSR_TRANSIT)
        return RSVP_OK;

    if (RSVP_TEMIB_TUNNEL_S *present = RSVP_TreeFind(local->tunnel.temibTunnelTree, RowKey(psb->leafKey))) {
        present->psb = psb;
        RSVP_TRACE(RSVP_DBG_EVENT, "TEMIB Tunneltable is exist!\r\n");
        return RSVP_ERR;
    }
    auto *row = RSVP_New<RSVP_TEMIB_TUNNEL_S>(RSVP_MEM_SIGNAL, local);
    if (!row) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Mem alloc failed for TEMIB Tunneltable!\r\n");
        return RSVP_NO_MEMORY;
    }
    row->key = RowKey(psb->leafKey);
    row->psb = psb;
    RSVP_TreeInsert(local->tunnel.temibTunnelTree, row);
    return RSVP_OK;
}

// An LSP node may hold the leaves of several senders; each sender has a row of its own.
static RSVP_PSB_S *FindOtherConnectedLeaf(const RSVP_PSB_S *leaving, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LSP_NODE_S *lsp = RSVP_IsP2mp(leaving) ? RSVP_FindLspNode(&leaving->leafKey, local) : nullptr;
    if (!lsp)
        return nullptr;
    for (RSVP_PSB_S &psb : lsp->psbTree)
        if (&psb != leaving && psb.leafKey.sender == leaving->leafKey.sender && psb.LsrRole == RSVP_LSR_TRANSIT &&
            RSVP_IsFullyConnected(&psb))
            return &psb;
    return nullptr;
}

static void DeleteRow(RSVP_TEMIB_TUNNEL_S *row, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TreeRemove(local->tunnel.temibTunnelTree, row);
    RSVP_Free(&row, local);
}

void RSVP_TEMIB_DeleteTunnelTable(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return;
    RSVP_TEMIB_TUNNEL_S *row = RSVP_TreeFind(local->tunnel.temibTunnelTree, RowKey(*key));
    if (!row) {
        RSVP_TRACE(RSVP_DBG_EVENT, "TEMIB Tunneltable not exist!\r\n");
        return;
    }
    if (RSVP_CompareS2LLeafKey(&row->psb->leafKey, key) != 0)
        return;
    row->psb = FindOtherConnectedLeaf(row->psb, local);
    if (!row->psb)
        DeleteRow(row, local);
}

void RSVP_TEMIB_DestroyTunnelTableTree(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    for (RSVP_TEMIB_TUNNEL_S &row : local->tunnel.temibTunnelTree)
        DeleteRow(&row, local);
}
