// A BFD session that goes from up to down means that the neighbour has failed: the protector switches or deletes its
// LSPs. A session that never was up, or that this router has ended itself, says nothing about the neighbour (RFC 5882
// 3.2).
#include "core/bfd/rsvp_cor_bfd_statehandler.h"

#include <utility>

#include "basic/bfd/rsvp_bas_mmgr_bfdi.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "core/backup/rsvp_cor_ha_rbackup_nbr.h"
#include "core/bfd/rsvp_cor_bfd_sessionm.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1117, "rsvp_cor_bfd_statehandler"};

uint32_t RSVP_BFD_RegisterNbrProtector(RSVP_BFD_PROTECTOR protector, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !protector)
        return RSVP_ERR;
    if (!local->bfd.protector)
        local->bfd.protector = protector;
    return RSVP_OK;
}

uint32_t RSVP_BFD_NotifyProtectorsNbrBfdDown(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (local->bfd.protector)
        local->bfd.protector(nbr, local);
    return RSVP_OK;
}

uint32_t RSVP_BFD_ProcNbrMissWhenRecvBfdState(const RSVP_GFD_SESSION_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Nbr" RSVP_BFD_NBR_FMT " miss when proc gfd state, will clear related bfd session.",
               report->source, report->destination);
    const RSVP_BFD_IPV4_SESSION_S session{
        .destination = report->destination, .source = report->source, .ifIndex = report->ifIndex, .vrId = local->VrId};
    RSVP_SendBfdDelIpv4SessionMsg(&session, local);
    return RSVP_OK;
}

void RSVP_BFD_SetState(RSVP_NBR_S *nbr, uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t before = std::exchange(nbr->uiBfdState, state);
    if (state == RSVP_BFD_STATE_UP)
        nbr->wasBfdUp = 0;
    if (state == RSVP_BFD_STATE_DOWN && nbr->wasBfdUp != 0) // lost during a takeover, or begun anew with its board
        RSVP_StartNbrDelayDelTimer(nbr, local);
    if ((before == RSVP_BFD_STATE_UP) != (state == RSVP_BFD_STATE_UP))
        RSVP_HA_RealBkpUpdateNbr(nbr, local);
}

uint32_t RSVP_BFD_OnIpv4BfdStateEvent(const RSVP_GFD_SESSION_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    RSVP_NBR_S *nbr = RSVP_GetNbr(&report->source, &report->destination, local);
    if (!nbr)
        return RSVP_BFD_ProcNbrMissWhenRecvBfdState(report, local);
    if (report->ifIndex != 0 && report->ifIndex != nbr->ifIndex) // the session that it had before it moved
        return RSVP_OK;

    const uint32_t before = nbr->uiBfdState;
    RSVP_TRACE(RSVP_DBG_EVENT, "Bfd session" RSVP_BFD_NBR_FMT " state notify[%u--->%u].", RSVP_BFD_NBR_ARGS(nbr),
               before, report->state);
    bool isWatched = RSVP_BFD_IsSessionCreated(nbr, local) && nbr->uiBfdSubsState == RSVP_LIFE_CREATED;
    const bool isUnknown = report->state == RSVP_BFD_STATE_DOWN && !isWatched;
    RSVP_BFD_SetState(nbr, isUnknown ? RSVP_BFD_STATE_NONE : report->state, local);
    nbr->uiBfdStateInfo = report->stateInfo;
    nbr->ucCbitFlag = static_cast<uint8_t>(report->cbitFlag);

    if (before == RSVP_BFD_STATE_DOWN && nbr->uiBfdState == RSVP_BFD_STATE_UP)
        RSVP_ClearOneTempNbrForBfd(nbr, local);
    if (before == RSVP_BFD_STATE_UP && nbr->uiBfdState == RSVP_BFD_STATE_DOWN) {
        RSVP_StartNbrDelayDelTimer(nbr, local);
        RSVP_BFD_NotifyProtectorsNbrBfdDown(nbr, local);
    }
    return RSVP_OK;
}
