// Works on three descriptions of an LSP's way: its ERO, the RRO of its Resv, and the hops of a bypass check, in which
// path computation has named the router of every address. The first of those hops is this router.
#include "basic/bypass/rsvp_bas_frr_route.h"

#include <algorithm>
#include <iterator>

#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1129, "rsvp_bas_frr_route"};

uint32_t RSVP_IsFrrInuseInRROHop(const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *)
{
    // A missing RRO counts as not in use. The flag is tested on every entry, whatever its type.
    for (uint32_t i = 0; rro && i < rro->count; i++) {
        if ((rro->entries[i].flags & RSVP_RRO_PROTECTION_IN_USE) != 0)
            return 1;
    }
    return 0;
}

// The merge point

void RSVP_CheckIfPenultNode(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->frrInfo, psb->tempBind}))
        return;
    const RSVP_CHECK_RESULT_S *hops = psb->tempBind->checkResult;
    // The next hop is entry 1. Without it, or when its router is unknown, nothing can be concluded
    // and the flags stay as they are.
    if (!hops || hops->count < 2 || hops->entries[1].routerId == 0)
        return;
    // The next router is the last one when all later addresses are its own. Routers A, B, B make
    // this the penultimate hop; A, B, C do not. An unresolved router (0) differs from B as well,
    // and so prevents the conclusion.
    for (uint32_t i = 2; i < hops->count; i++)
        if (hops->entries[i].routerId != hops->entries[1].routerId)
            return;
    // A PSB that already has this status needs no second backup update.
    if (RSVP_IsPenultimateHop(psb))
        return;
    // The flags are set before the backup call, so that it sees the new state. Nothing in this
    // function takes them back.
    psb->frrInfo->penultimateFlags |= RSVP_PENULTIMATE_HOP | RSVP_PENULTIMATE_KNOWN;
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    RSVP_TRACE(RSVP_DBG_FRR, "penult-node!");
}

// Skips further addresses of the next hop and hops whose router is unknown: A, B, B, 0, C gives C.
// The result is 0 when no other router follows, or when there are fewer than three hops.
uint32_t RSVP_NextNextHop(const RSVP_CHECK_RESULT_S *hops)
{
    for (uint32_t i = 2; i < hops->count; i++)
        if (uint32_t router = hops->entries[i].routerId; router != 0 && router != hops->entries[1].routerId)
            return router;
    return 0;
}

// Tries three sources in turn: the MP of a P2MP branch that is already bound, the MP supplied with
// the binding, and the hops of the bypass check. It also sets 'p2mpMergePoint' for a P2MP LSP,
// which may have happened even when it returns an error.
uint32_t RSVP_GetLastMpAddr(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, frr, address, local}))
        return RSVP_ERR;
    // A further PSB of a bound branch takes over the branch's MP, since the branch is protected as
    // a whole.
    if (RSVP_IsP2mp(psb) && psb->outBranch && psb->outBranch->ProtFlag == RSVP_MP_NEXT_HOP) {
        if (psb->outBranch->mergePointAddr == 0)
            RSVP_ASSERT("a bound out-branch without its MP");
        frr->p2mpMergePoint = psb->outBranch->mergePointAddr;
        *address = frr->p2mpMergePoint;
        return RSVP_OK;
    }
    const RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    if (!bind)
        return RSVP_ERR;
    // For the first binding of a branch the MP is the next hop. RSVP_UpdateFrrInfo later copies
    // this field to the out-branch, where the case above finds it.
    if (RSVP_IsP2mp(psb))
        frr->p2mpMergePoint = psb->NextHopAddr;
    if ((bind->flags & RSVP_BIND_MP_SUPPLIED) != 0) {
        *address = bind->mergePoint;
        return RSVP_OK;
    }
    // Runs backwards to find the last address of the MP's router. With hops A1, B1, B2, C1 and the
    // MP B it yields B2, so that what follows begins at C1. The test comes before the decrement,
    // so the unsigned index ends at 0 without wrapping, also when there is no check result.
    for (uint32_t i = bind->checkResult ? bind->checkResult->count : 0; i-- > 0;) {
        if (bind->checkResult->entries[i].routerId == bind->mergePoint) {
            *address = bind->checkResult->entries[i].ifAddr;
            return RSVP_OK;
        }
    }
    return RSVP_ERR;
}

// The ERO through the bypass

// In an ERO or RRO, which may be null.
static bool FindAddress(const auto *route, uint32_t address, uint32_t *position)
{
    for (uint32_t i = 0; route && i < route->count; i++) {
        // The loose bit is masked out, so loose and strict hops both match. '*position' is written
        // only on success.
        if ((route->entries[i].type & ~RSVP_SUBOBJ_LOOSE) == RSVP_SUBOBJ_IPV4 && route->entries[i].address == address) {
            *position = i;
            return true;
        }
    }
    return false;
}

uint32_t RSVP_CalcHopBeforeMp(const RSVP_RRO_INFO_S *rro, uint32_t mergePoint, uint32_t *position,
                              RSVP_LOCAL_DATA_S *local)
{
    // The position is that of the MP itself; the hops to copy begin one after it.
    return !RSVP_AnyNull({rro, position, local}) && FindAddress(rro, mergePoint, position) ? RSVP_OK : RSVP_ERR;
}

// The addresses that the Resv recorded after position 'start', up to the leaf, as strict hops. Returns their number;
// 'out' may be null.
static uint32_t CopyRecordedHops(const RSVP_PSB_S *psb, uint32_t start, RSVP_ERO_ENTRY_S *out)
{
    uint32_t count = 0;
    // Counting and copying share this loop, so that the space BuildRoute allocates from the count
    // is exactly what the copy fills. For M, label, X, label, L with M at 'start' and L as the
    // leaf, it yields X and L, hence 2.
    for (uint32_t i = start + 1; i < psb->resvRro->count; i++) {
        const RSVP_RRO_ENTRY_S &hop = psb->resvRro->entries[i];
        if (hop.type != RSVP_SUBOBJ_IPV4)
            continue;
        if (out)
            out[count] = {.type = RSVP_SUBOBJ_IPV4,
                          .address = hop.address,
                          .prefixLength = static_cast<uint8_t>(hop.prefixLength)};
        count++;
        // The leaf is included, but nothing recorded behind it. If the leaf's address does not
        // occur, the copy runs to the end of the RRO.
        if (hop.address == psb->leafKey.subLsp.leafDest)
            break;
    }
    return count;
}

// Only finds where the hops after the MP are and how many there are; BuildRoute copies them. An
// RRO is required even if the ERO turns out to be enough.
uint32_t RSVP_CalcBypassEroHop(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, RSVP_HOPS_AFTER_MP_S *hops,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, frr, hops, local}) || RSVP_AnyNull({psb->resvRro}))
        return RSVP_ERR;
    uint32_t mergePoint = 0;
    if (RSVP_GetLastMpAddr(psb, frr, &mergePoint, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR,
                   "bad rro, more than six addr but can't find the MP(ErrCode = %u)(" RSVP_LSP_ID_FMT ").", RSVP_ERR,
                   RSVP_LSP_ID_ARGS(psb->leafKey));
        return RSVP_ERR;
    }
    uint32_t at = 0;
    // The ERO goes first, and the RRO serves only when the ERO is missing or does not name the MP.
    // With 5 hops and the MP at position 2, 2 hops remain; with the MP in the last place the count
    // is 0, and the route will consist of the MP alone.
    if (FindAddress(psb->ero, mergePoint, &at)) {
        *hops = {.isFromEro = true, .start = at, .count = psb->ero->count - 1 - at};
        return RSVP_OK;
    }
    if (RSVP_CalcHopBeforeMp(psb->resvRro, mergePoint, &at, local) == RSVP_OK) {
        *hops = {.isFromEro = false, .start = at, .count = CopyRecordedHops(psb, at, nullptr)};
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "bad rro, can't find the MP Label(ErrCode = %u)(" RSVP_LSP_ID_FMT ").", RSVP_ERR,
               RSVP_LSP_ID_ARGS(psb->leafKey));
    return RSVP_ERR;
}

static uint32_t BuildRoute(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, const RSVP_HOPS_AFTER_MP_S &hops,
                           RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kHostPrefix = 32;
    // One entry more than the hops, for the MP in front.
    auto *route = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_FRR, hops.count + 1, local);
    if (!route) {
        RSVP_TRACE(RSVP_DBG_FRR, "Malloc frr ero failed!");
        return RSVP_ERR;
    }
    // Takes 'frr->mergePoint', not the address by which the position was found, so the caller must
    // have set that field already.
    route->entries[0] = {.type = RSVP_SUBOBJ_IPV4, .address = frr->mergePoint, .prefixLength = kHostPrefix};
    // Hops from the ERO keep their loose bit and their prefix, whereas recorded ones become
    // strict.
    if (hops.isFromEro)
        std::copy_n(psb->ero->entries + hops.start + 1, hops.count, route->entries + 1);
    else
        CopyRecordedHops(psb, hops.start, route->entries + 1);
    // The old route goes only after the new one is complete. A failed allocation therefore leaves
    // the record with the route it had.
    RSVP_Free(&frr->route, local);
    frr->route = route;
    return RSVP_OK;
}

uint32_t RSVP_ConstructBypassEro(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, frr, local}))
        return RSVP_ERR;
    if (!psb->resvRro) {
        RSVP_TRACE(RSVP_DBG_FRR, "RRO is NULL when calculate bypass ero hop.");
        return RSVP_ERR;
    }
    RSVP_HOPS_AFTER_MP_S hops{};
    if (RSVP_CalcBypassEroHop(psb, frr, &hops, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Failed to calculate bypass ero hop.");
        return RSVP_ERR;
    }
    return BuildRoute(psb, frr, hops, local);
}

void RSVP_RenewRecordedRoute(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A route is renewed only while the binding stands ready. Once traffic runs over the bypass
    // the route stays as it is.
    if (RSVP_AnyNull({psb, local}) || !psb->resvRro || !RSVP_IsBound(psb) || RSVP_IsPlrInUse(psb))
        return;
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    // The first hop, the MP, is left out of the comparison with the end of the ERO. BuildRoute
    // always writes that hop, so the count is at least 1 and the subtraction cannot wrap.
    const bool isFromEro = frr->route && psb->ero && RSVP_EndWithSameHops(psb->ero, frr->route, frr->route->count - 1);
    uint32_t at = 0;
    // A route that came from the ERO does not depend on what the Resv records. While some hop
    // reports its protection in use, the RRO shows a detour, so the route from before is kept.
    if (!frr->route || isFromEro || RSVP_IsFrrInuseInRROHop(psb->resvRro, local) != 0 ||
        !FindAddress(psb->resvRro, frr->mergePoint, &at))
        return;
    // The result may be ignored, since on failure the old route is still there.
    BuildRoute(psb, frr, {.isFromEro = false, .start = at, .count = CopyRecordedHops(psb, at, nullptr)}, local);
}

// The ends of a bypass

uint32_t RSVP_GetBypassHopInfo(const RSVP_BYPASS_TUNNEL_S *bypass, uint32_t *outIfAddr, uint32_t *nextHop,
                               uint32_t *outIfIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, outIfAddr, nextHop, outIfIndex, local}) || RSVP_AnyNull({bypass->rro}))
        return RSVP_ERR;
    if (bypass->rro->count == 0)
        return RSVP_ASSERT("a bypass with an empty RRO");
    RSVP_TRACE(RSVP_DBG_FRR, "Bypass tunnel: dest addr = 0x%x, sour addr = 0x%x,tunnel id = %d.",
               bypass->key.destination, bypass->key.tunnelExtId, bypass->key.tunnelId);
    RSVP_IFENTRY_S *outIf = nullptr;
    // The first interface address becomes the out address, and the last one the next hop, as a
    // bypass counts as a single hop to its far end. Recorded X, Y, Z give X and Z; a lone X gives
    // X for both. If there are only node identifiers or labels, the result is RSVP_OK with the
    // outputs untouched.
    for (uint32_t i = 0; i < bypass->rro->count; i++) {
        const RSVP_RRO_ENTRY_S &hop = bypass->rro->entries[i];
        if (hop.type != RSVP_SUBOBJ_IPV4 || (hop.flags & RSVP_RRO_NODE_ID) != 0)
            continue;
        // Only the first address has to belong to an interface of this router. The lookup precedes
        // every write, so an error leaves the outputs as they were.
        if (!outIf) {
            if (RSVP_GetIfEntryByAddr(hop.address, &outIf, local) != RSVP_OK)
                return RSVP_ERR;
            *outIfAddr = hop.address;
            *outIfIndex = outIf->IfIndex;
        }
        *nextHop = hop.address;
    }
    return RSVP_OK;
}

// What an automatic bypass has to avoid

static uint32_t ChooseMergePoint(const RSVP_CHECK_RESULT_S *hops, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    // For routers A, B, B, C, node protection excludes B and merges at C, while link protection
    // merges at B and excludes no router.
    if ((slot->priority & RSVP_PROTECT_NODE) != 0) {
        slot->excludedRouter = hops->entries[1].routerId;
        slot->mergePoint = RSVP_NextNextHop(hops);
        RSVP_TRACE(RSVP_DBG_FRR, "Node protection, Exclude Lsr-id is 0x%x.", slot->excludedRouter);
        if (slot->mergePoint != 0)
            RSVP_TRACE(RSVP_DBG_FRR, "Node protection, MP Lsr-id is 0x%x.", slot->mergePoint);
        // The MP may still be 0 here, when no router follows the next hop; the caller rejects
        // that.
        return RSVP_OK;
    }
    slot->mergePoint = hops->entries[1].routerId;
    if (slot->mergePoint == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "Link protection, MP Lsr-id is zero in CheckResult.");
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Link protection, MP Lsr-id is 0x%x.", slot->mergePoint);
    return RSVP_OK;
}

// The addresses before the MP. False when they cannot all be named.
static bool ExcludeUpToMergePoint(const RSVP_REORDERED_ROUTE_S *route, RSVP_BYPASS_INFO_S *slot,
                                  RSVP_LOCAL_DATA_S *local)
{
    for (uint32_t i = 0; i < route->count; i++) {
        const uint32_t address = route->entries[i];
        if (address == 0) {
            RSVP_TRACE(RSVP_DBG_FRR, "Check fail, Address is ZERO.");
            return false;
        }
        // The MP is looked for before the limit is checked. A list that fills 'excluded' exactly
        // and then reaches the MP is therefore still complete. One that ends without the MP also
        // counts as complete.
        if (address == slot->mergePoint) {
            RSVP_TRACE(RSVP_DBG_FRR, "Check finish.");
            return true;
        }
        if (i == std::size(slot->excluded)) {
            RSVP_TRACE(RSVP_DBG_FRR, "Check fail, Exceed exclude address limit.");
            return false;
        }
        slot->excluded[i] = address;
        RSVP_TRACE(RSVP_DBG_FRR, "Add exclude address 0x%x, index: %d.", address, i);
    }
    return true;
}

// Prepares the slot for a request: the MP, the router to avoid and the addresses to avoid.
// 'slot->priority' has to be set beforehand, since it decides between node and link protection.
uint32_t RSVP_FillExcludePathForAutoFrrUpgrade(const RSVP_TEMP_BIND_INFO_S *bind, RSVP_BYPASS_INFO_S *slot,
                                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bind, slot, local}) || RSVP_AnyNull({bind->checkResult}))
        return RSVP_ERR;
    const RSVP_CHECK_RESULT_S *hops = bind->checkResult;
    if (hops->count == 0)
        return RSVP_ASSERT("a bypass check without hops");
    if (hops->entries[0].routerId == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "First Lsr-id is zero in CheckResult, no need to process it.");
        return RSVP_ERR;
    }
    // With one hop there is no next router to choose from, so the slot keeps the MP it came with,
    // and the check for 0 below decides.
    if (hops->count >= 2 && ChooseMergePoint(hops, slot, local) != RSVP_OK)
        return RSVP_ERR;
    if (slot->mergePoint == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "Check fail, MP Lsr-id is ZERO.");
        return RSVP_ERR;
    }
    // The address list is an extra. Without a reordered route none is written, and a list that
    // broke off is wiped whole, so that no partial one is used; the result is RSVP_OK in both
    // cases.
    if (!bind->reorderedRoute)
        RSVP_TRACE(RSVP_DBG_FRR, "Rro reorder list is not exist.");
    else if (!ExcludeUpToMergePoint(bind->reorderedRoute, slot, local))
        std::fill(std::begin(slot->excluded), std::end(slot->excluded), 0);
    return RSVP_OK;
}
