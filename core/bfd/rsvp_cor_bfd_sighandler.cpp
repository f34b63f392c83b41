// A neighbour gets its BFD session with its first LSP, and takes session and subscription along when it goes.
#include "core/bfd/rsvp_cor_bfd_sighandler.h"

#include "basic/bfd/rsvp_bas_data_bfd.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "core/bfd/rsvp_cor_bfd_cfghandler.h"
#include "core/bfd/rsvp_cor_bfd_sessionm.h"
#include "core/bfd/rsvp_cor_bfd_subsm.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1120, "rsvp_cor_bfd_sighandler"};

uint32_t RSVP_BFD_OnNewNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (!RSVP_FindIfEntry(nbr->ifIndex, local))
        RSVP_TRACE(RSVP_DBG_ERROR, "Rsvp cannot find if entry[%d] when proc new nbr.", nbr->ifIndex);
    else if (RSVP_BFD_JudgeNbrCanCreateBfdSession(nbr, local))
        RSVP_BFD_CreateSession(nbr, local);
    return RSVP_OK;
}

uint32_t RSVP_BFD_OnDeleteNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (RSVP_BFD_IsBfdNbr(nbr, local))
        RSVP_BFD_StatisticsDelBfdNbr(nbr, local);
    RSVP_BFD_DeleteSession(nbr, local);
    RSVP_BFD_UnSubsState(nbr, local);
    return RSVP_OK;
}
