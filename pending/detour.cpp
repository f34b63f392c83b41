// Neutral answers in place of one-to-one backup: no block has a detour.
#include "basic/detour/rsvp_bas_detour.h"
#include "core/detour/rsvp_cor_detour.h"
#include "include/rsvp_pending.h"
#include "include/rsvp_type_psb.h"

RSVP_PENDING uint32_t RSVP_IsPsbConnectSuccess(const RSVP_PSB_S *psb)
{
    constexpr uint32_t kConnected = RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH;
    return psb && (psb->PsbReserveState & kConnected) == kConnected && psb->inBranch && psb->outBranch;
}

RSVP_PENDING uint32_t RSVP_IsDetourTranist(const RSVP_PSB_S *, RSVP_LOCAL_DATA_S *)
{
    return 0;
}

RSVP_PENDING RSVP_PSB_NBR_NODE_S *RSVP_GetUpStreamNbrNodeByDownStream(const RSVP_PSB_S *, const RSVP_PSB_NBR_NODE_S *,
                                                                      RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}

RSVP_PENDING RSVP_PSB_NBR_NODE_S *RSVP_GetDownStreamNbrNodeByUpStream(const RSVP_PSB_S *, const RSVP_PSB_NBR_NODE_S *,
                                                                      RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}

RSVP_PENDING RSVP_SESSION_ATTR_S *RSVP_GetSessionAttrib(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *)
{
    return psb->sessionAttr;
}

RSVP_PENDING void RSVP_CreateDisableDetourJob(RSVP_LOCAL_DATA_S *)
{
    RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_CheckIsFrrInuseInNbrNode(const RSVP_PSB_S *, RSVP_LOCAL_DATA_S *)
{
    return 0;
}
