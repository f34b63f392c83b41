#include "tests/support/takeover.h"

#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "core/peers/rsvp_cor_ha_timer.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "include/rsvp_local.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_session.h"

void LoseCaches(LabRouter &router)
{
    Component &master = router.Master();
    const Component::Scope scope(master);
    RSVP_LOCAL_DATA_S *local = master.Local();
    for (RSVP_SESSIONENTRY_S &session : local->model.sessionTree) {
        RSVP_REF_S held(&session, local);
        auto drop = [local](auto &tree) {
            while (RSVP_CACHE_S *cache = RSVP_TreeFirst(tree))
                RSVP_RemoveLeafAndCache(&cache, local);
        };
        drop(session.resvRecvTree);
        drop(session.pathRecvTree);
        drop(session.resvSendTree);
        drop(session.pathSendTree);
    }
    local->reliable.Epoch++;
    local->reliable.refreshPosition = {};
    RSVP_HA_CancelRsvpDiCleanUpTimer(local->RsvpPid, local); // it has no timer of a former smoothing
    RSVP_HA_StartRsvpDiInternalSmooth(1, local);
}

void VerifyInstance(LabRouter &router, size_t instance)
{
    Component &master = router.instances[instance].Master();
    const Component::Scope scope(master);
    master.Local()->peers.rsvpVerifySwitch = 1;
    RSVP_StartVerification(master.Local());
}

bool IsSmoothed(LabRouter &router)
{
    Component &master = router.Master();
    const Component::Scope scope(master);
    return RSVP_ChkSmoothAndVerificationIsOver(master.Local()) == 1;
}
