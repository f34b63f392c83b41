// A router that has switched the LSP says so in the RRO of its Resv (RFC 4090 4.4). Which addresses there are the next
// hop's is known to path computation alone: the Resv processing asks it whenever the RRO of such an LSP changes.
#include "core/bypass/rsvp_cor_frr_next_hop.h"

#include <algorithm>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/bypass/rsvp_cor_frr_check.h"
#include "core/bypass/rsvp_cor_frr_unbind.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1132, "rsvp_cor_frr_next_hop"};

static bool IsInUseAt(const RSVP_RRO_INFO_S *rro, uint32_t address)
{
    return std::any_of(rro->entries, rro->entries + rro->count, [address](const RSVP_RRO_ENTRY_S &hop) {
        return hop.type == RSVP_SUBOBJ_IPV4 && hop.address == address && (hop.flags & RSVP_RRO_PROTECTION_IN_USE) != 0;
    });
}

uint32_t RSVP_IsNextHopFrrSwitch(const RSVP_CHECK_RESULT_S *hops, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kAddressesPerRouter = 3; // incoming, LSR-ID, outgoing
    if (RSVP_AnyNull({hops, local}) || !rro)
        return 0;
    if (hops->count < 2) {
        RSVP_TRACE(RSVP_DBG_FRR, "Check proximate nextHop frrswitch; The count of resvrro is %d.", hops->count);
        return 0;
    }
    const uint32_t nextHop = hops->entries[1].routerId;
    if (nextHop == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "Check proximate nextHop frrswitch; The lsrid is null.");
        return 0;
    }
    for (uint32_t i = 1; i < hops->count && i <= kAddressesPerRouter; i++) {
        const RSVP_CHECK_HOP_S &hop = hops->entries[i];
        if (hop.routerId != nextHop || hop.ifAddr == 0)
            break;
        if (IsInUseAt(rro, hop.ifAddr))
            return 1;
    }
    return 0;
}

uint32_t RSVP_CheckIfValidQueryLsrIDRsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PSB_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, out, local}))
        return RSVP_ERR;
    *out = RSVP_FindAnsweredPsb(*key, "Get Session failed.", local);
    if (!*out)
        return RSVP_ERR;
    if (!RSVP_IsFullyConnected(*out)) {
        RSVP_FRR_COUNT(lspDown, "Psb is down.");
        return RSVP_ERR;
    }
    if (!(*out)->frrInfo) {
        RSVP_FRR_COUNT(noFrrInfo, "FrrInfo in psb is NULL.");
        return RSVP_ERR;
    }
    return RSVP_OK;
}

static bool HasAutoNodeBypass(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kNodeProtected = RSVP_RRO_PROTECTION_AVAILABLE | RSVP_RRO_NODE_PROTECTION;
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(psb->frrInfo->bypassKey, local);
    if (!bypass)
        RSVP_TRACE(RSVP_DBG_FRR, "No bypass Tunnel when proc check nexthop inuse response.");
    return bypass && RSVP_IsAutoBypass(bypass) && (psb->RROFlag & kNodeProtected) == kNodeProtected;
}

void RSVP_ProcAutoFrrForNextHopFrrSwitch(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, local}))
        return;
    RSVP_PSB_S *psb = nullptr;
    if (uint32_t ret = RSVP_CheckIfValidQueryLsrIDRsp(&answer->key, &psb, local); ret != RSVP_OK) {
        RSVP_FRR_COUNT(invalidAnswer, "Invalid Check nexthop Frrinuse response, RetCode = %d.", ret);
        if (!psb)
            RSVP_TRACE(RSVP_DBG_FRR, "Can not find psb");
        return;
    }
    if (!answer->hops || answer->hops->count == 0) {
        RSVP_FRR_COUNT(noHops, "No hop info, do not need process anymore!");
        return;
    }
    RSVP_TRACE(RSVP_DBG_FRR,
               "If nexthop that protected by Autonode bypass have Frrswitch, need unbind! (session=0x%x:%d, "
               "senderT=0x%x:%d, s2ldest=0x%x, bindInfo=0x%x)",
               RSVP_FRR_LSP_ARGS(psb), psb->leafKey.subLsp.leafDest, psb->RROFlag);
    if (RSVP_IsBypassInUse(psb)) {
        RSVP_FRR_COUNT(plrInUse, "Discard bind request when lsp is PLR inuse.");
        return;
    }
    if (!HasAutoNodeBypass(psb, local) || !RSVP_IsNextHopFrrSwitch(answer->hops, psb->resvRro, local))
        return;
    RSVP_FRR_NOTE(RSVP_FRR_EV_NEXT_HOP_SWITCHED, psb->frrInfo->bypassKey.tunnelId,
                  "The node protected by autobypass have Frr switch, need unbind auto node bypass.");
    RSVP_UnbindByPsb(&psb, /*isResvKept=*/false, local);
}
