// Displays of what is debugged, and the reset of one leaf of a tree.
#include "basic/display/rsvp_bas_display.h"
#include "basic/display/rsvp_bas_ha_tstb.h"
#include "basic/display_lsp/rsvp_bas_smp_branch.h"
#include "basic/maintain/rsvp_bas_smp_diag.h"
#include "basic/maintain/rsvp_bas_smp_reset.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "include/rsvp_show_diagnosis.h"
#include "include/rsvp_type_dbg.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1251, "rsvp_bas_smp_debug"};

static_assert(RSVP_SizeOf<RSVP_SHW_DEBUG_SWITCH_S>() == 4 && RSVP_SizeOf<RSVP_SHW_DEBUG_LSP_S>() == 12);
static_assert(RSVP_SizeOf<RSVP_SHW_DEBUG_NBR_S>() == 4);

void RSVP_ProcDebugSwitchQueryReq(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    RSVP_AddRecord(display, RSVP_SHW_DEBUG_SWITCH_S{local->frame.debugSwitch});
}

// The same condition may narrow several categories. It counts for the first one.
static bool IsFirstOfItsKind(const RSVP_DBG_COND_S &cond, const RSVP_LOCAL_DATA_S *local)
{
    RSVP_DEBUG_COND_KEY_S key = cond.key;
    for (key.category = 1; key.category < cond.key.category; key.category <<= 1)
        if (RSVP_TreeFind(local->frame.dbgCondTree, key))
            return false;
    return true;
}

void RSVP_ProcDebugTnnlCondQueryReq(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_DBG_COND_S &cond : local->frame.dbgCondTree)
        if (cond.key.type == RSVP_DBGCOND_LSP && IsFirstOfItsKind(cond, local))
            RSVP_AddRecord(display, RSVP_SHW_DEBUG_LSP_S{.ingress = cond.key.ingress,
                                                         .egress = cond.key.egress,
                                                         .tunnel = cond.key.sessionId,
                                                         .lsp = cond.key.lspId});
}

void RSVP_ProcDebugNbrCondQueryReq(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_DBG_COND_S &cond : local->frame.dbgCondTree)
        if (cond.key.type == RSVP_DBGCOND_NBR && IsFirstOfItsKind(cond, local))
            RSVP_AddRecord(display, RSVP_SHW_DEBUG_NBR_S{cond.key.nbrAddr});
}

// One leaf of a tree

uint32_t RSVP_ResetP2mpSubLsp(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, lsp, local}))
        return RSVP_ERR;
    RSVP_PSB_S *psb = RSVP_GetPsb(lsp, &key->subLsp, local);
    return psb ? RSVP_DeleteLsp(&psb, local) : RSVP_OK;
}

// The request does not tell the P2MP identifier. It often is the ingress; otherwise the first tree of the tunnel
// counts.
static const RSVP_SESSIONENTRY_S *FindTree(uint16_t tunnelId, uint32_t ingress, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SESSION_KEY_S key{
        .cType = RSVP_SESSION_P2MP, .destination = ingress, .tunnelId = tunnelId, .tunnelExtId = ingress};
    if (const RSVP_SESSIONENTRY_S *session = RSVP_TreeFind(local->model.sessionTree, key))
        return session;
    key.destination = 0;
    return RSVP_FirstSessionOf(key, local);
}

uint32_t RSVP_ProcessResetP2mpSubLsp(const void *atom, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_LEAF_KEY_S key{.cType = RSVP_SESSION_P2MP};
    RSVP_READER_S io = RSVP_ActionRecord(atom);
    WIRE_U16(key.tunnelId);
    WIRE_U16(key.lspId);
    WIRE_U32(key.sender);
    WIRE_U32(key.subLsp.subGroupOrigId);
    WIRE_U16(key.subLsp.subGroupId);
    WIRE_U32(key.subLsp.leafDest);
    if (!io.ok)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[Reset Sublsp] P2mp sub lsp ingresslsrId= 0x%x, lspId= %u,sessionID= %u, subGroupOrigId= 0x%x, "
               "SubGroupId= %u, S2lDest= 0x%x.",
               key.sender, key.lspId, key.tunnelId, key.subLsp.subGroupOrigId, key.subLsp.subGroupId,
               key.subLsp.leafDest);
    const RSVP_SESSIONENTRY_S *session = FindTree(key.tunnelId, key.sender, local);
    const RSVP_LSP_NODE_S *lsp = session ? RSVP_TreeFind(session->lspTree, key.lspId) : nullptr;
    return lsp ? RSVP_ResetP2mpSubLsp(&key, lsp, local) : uint32_t{RSVP_ERR};
}
