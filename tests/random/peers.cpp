#include "tests/random/peers.h"

#include <algorithm>

#include "core/hello/rsvp_cor_hello_timer.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_nbr.h"
#include "platform/timer.h"

using namespace std::chrono_literals;

std::optional<Loop::Time> HelloPeriod(const LabRouter &router, const Interface &end)
{
    for (const LabInstance &instance : router.instances)
        if (const RSVP_LOCAL_DATA_S *local = instance.Master().Local())
            for (const RSVP_NBR_S &nbr : local->model.nbrTree)
                if (nbr.key.localAddr == end.addresses.front().ip && nbr.hello.state == RSVP_HELLO_ESTABLISHED) {
                    const void *timer = APPTMR_GetTimerParam(local->frame.timerInst, nbr.hello.helloTimer);
                    return static_cast<const RSVP_HELLO_TIMER_PARAM_S *>(timer)->periodMs * 1ms;
                }
    return std::nullopt;
}

bool HasBfd(const LabRouter &router, const Interface &end)
{
    return std::ranges::any_of(router.bfd.Sessions(),
                               [&end](const auto &session) { return session.first.ifIndex == end.index; });
}

bool IsRepairedBy(const LabRouter &router, const Lsp &lsp)
{
    const auto isOnBypass = [](const OutSegment &out) { return out.bypass && out.bypass->isInUse; };
    const CrossConnect *xc = router.lsc.Find(lsp);
    return xc && (xc->isOnDetour || std::ranges::any_of(xc->outs, isOnBypass));
}

bool IsRepaired(const Lab &lab, const Lsp &lsp)
{
    return std::ranges::any_of(lab.Routers(), [&lsp](const auto &router) { return IsRepairedBy(*router, lsp); });
}
