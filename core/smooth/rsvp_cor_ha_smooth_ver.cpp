#include "core/smooth/rsvp_cor_ha_smooth_ver.h"

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1072, "rsvp_cor_ha_smooth_ver"};

static uint32_t RefuseUnknown(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("[Fail to get smooth state! RsvpPid:%d!]", pid);
}

// Caches

uint32_t RSVP_HA_UpdateCacheDiActiveSmoothVer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    const RSVP_SMOOTH_RUN_S *run = RSVP_HA_GetDiActiveSmoothInfo(cache->corePid, local);
    if (!run)
        return RefuseUnknown(cache->corePid, local);
    cache->activeVer = run->version;
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdateCacheDiPassiveSmoothVer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    const RSVP_SMOOTH_RUN_S *run = RSVP_HA_GetDiPassiveSmoothInfo(cache->corePid, local);
    if (!run)
        return RefuseUnknown(cache->corePid, local);
    cache->passiveVer = run->version;
    cache->agingMark = 0;
    return RSVP_OK;
}

// PSBs

uint32_t RSVP_HA_GetRsvpDiPidByIfIndex(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_NO_PID;
    if (const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, ifIndex))
        return ifEntry->ownerPid;
    RSVP_TRACE(RSVP_DBG_ERROR, "No rsvp instance matches the interface (Index = %u).", ifIndex);
    return RSVP_NO_PID;
}

uint32_t RSVP_OwnerOfDownstream(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_HA_GetRsvpDiPidByIfIndex(RSVP_DownstreamSide(psb).ifIndex, local);
}

uint32_t RSVP_OwnerOfUpstream(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_HA_GetRsvpDiPidByIfIndex(RSVP_UpstreamSide(psb).ifIndex, local);
}

static uint32_t Stamp(uint16_t *version, uint32_t pid,
                      const RSVP_SMOOTH_RUN_S *(*runOf)(uint32_t pid, RSVP_LOCAL_DATA_S *local),
                      RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SMOOTH_RUN_S *run = runOf(pid, local);
    if (!run)
        return RefuseUnknown(pid, local);
    *version = run->version;
    return RSVP_OK;
}

static uint32_t Owner(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode,
                      uint32_t (*ownerOfSide)(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local),
                      RSVP_LOCAL_DATA_S *local)
{
    return detourNode ? RSVP_HA_GetRsvpDiPidByIfIndex(detourNode->IfIndex, local) : ownerOfSide(psb, local);
}

uint32_t RSVP_HA_UpdatePsbActiveSmthVer(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode,
                                        RSVP_LOCAL_DATA_S *local)
{
    return Stamp(&psb->pathActiveVer, Owner(psb, detourNode, RSVP_OwnerOfDownstream, local),
                 RSVP_HA_GetDiActiveSmoothInfo, local);
}

uint32_t RSVP_HA_UpdateRsbActiveSmthVer(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode,
                                        RSVP_LOCAL_DATA_S *local)
{
    return Stamp(&psb->resvActiveVer, Owner(psb, detourNode, RSVP_OwnerOfUpstream, local),
                 RSVP_HA_GetDiActiveSmoothInfo, local);
}

uint32_t RSVP_HA_UpdatePsbPassiveSmthVer(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode,
                                         RSVP_LOCAL_DATA_S *local)
{
    return Stamp(&psb->pathPassiveVer, Owner(psb, detourNode, RSVP_OwnerOfUpstream, local),
                 RSVP_HA_GetDiPassiveSmoothInfo, local);
}

uint32_t RSVP_HA_UpdateRsbPassiveSmthVer(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode,
                                         RSVP_LOCAL_DATA_S *local)
{
    return Stamp(&psb->resvPassiveVer, Owner(psb, detourNode, RSVP_OwnerOfDownstream, local),
                 RSVP_HA_GetDiPassiveSmoothInfo, local);
}

uint32_t RSVP_HA_UpdateLspDiSmoothVer(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *detourNode, uint32_t kind,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    switch (kind) {
    case RSVP_DI_VER_PATH_ACTIVE:
        return RSVP_HA_UpdatePsbActiveSmthVer(psb, detourNode, local);
    case RSVP_DI_VER_RESV_ACTIVE:
        return RSVP_HA_UpdateRsbActiveSmthVer(psb, detourNode, local);
    case RSVP_DI_VER_PATH_PASSIVE:
        return RSVP_HA_UpdatePsbPassiveSmthVer(psb, detourNode, local);
    case RSVP_DI_VER_RESV_PASSIVE:
        return RSVP_HA_UpdateRsbPassiveSmthVer(psb, detourNode, local);
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "Unkown smooth version:%d.", kind);
        return RSVP_OK;
    }
}

// Hops

void RSVP_HA_RenewHop(RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (!node)
        return;
    const uint32_t pid = RSVP_HA_GetRsvpDiPidByIfIndex(node->IfIndex, local);
    if (const RSVP_SMOOTH_RUN_S *run = RSVP_HA_GetDiPassiveSmoothInfo(pid, local))
        node->passiveVer = run->version;
}

// Restarts of neighbours

uint32_t RSVP_CheckLspGrVer(const RSVP_PSB_S *psb, uint32_t side, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    if (side != RSVP_GR_VER_DOWNSTREAM && side != RSVP_GR_VER_UPSTREAM) {
        RSVP_ASSERT("[RSVP_GR: Wrong Mask uiObjMask = %u]", side);
        return 1;
    }
    const bool isDown = side == RSVP_GR_VER_DOWNSTREAM;
    const RSVP_NBR_S *nbr = isDown ? RSVP_GetNextHopNbrByPsb(psb, local) : RSVP_GetPrevHopNbrByPsb(psb, local);
    if (!nbr || RSVP_IsExistDetour(psb, local) != 0)
        return 1;
    return nbr->gr.version == (isDown ? psb->downGrVer : psb->upGrVer);
}

uint32_t RSVP_CheckCacheGrVer(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return 0;
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&cache->localAddr, &cache->nbrAddr, local);
    if (!nbr) {
        RSVP_ASSERT("[RSVP_GR: Failed to Get Nbr(LocalAddr = 0x%x, NbrAddr = 0x%x) for psb]", cache->localAddr,
                    cache->nbrAddr);
        return 1;
    }
    if (nbr->gr.version == cache->grVer)
        return 1;
    RSVP_TRACE(RSVP_DBG_GR, "Gr version not same, ucGrVer=%d, cache ucGrVer=%d, Nbr addr=0x%x", nbr->gr.version,
               cache->grVer, cache->nbrAddr);
    return 0;
}
