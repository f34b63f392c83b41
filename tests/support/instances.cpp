#include "tests/support/instances.h"

#include "include/rsvp_config_class.h"
#include "platform/host.h"

bool IsBetweenInstances(const uint8_t *msg)
{
    return DMS_ZIB_MSG_GET_INTF(msg) == 3 && DMS_ZIB_MSG_GET_SUB_INTF(msg) == 19;
}

void PassInterface(LabRouter &router, uint32_t ifIndex, size_t owner)
{
    const uint32_t pid = router.instances[owner].Pid();
    Configure(router,
              ConfigRecord{RSVP_CFG_PID_BY_IF, BeWords({26, pid, 0, router.sim.host.Number(), 0, ifIndex, 0, 0, 0})});
}

ConfigRecord LeaveForGood(LabRouter &router, const LabInstance &instance)
{
    const ConfigRecord place{RSVP_CFG_PEER_PID, BeWords({26, 0, router.sim.host.Number(), 0, instance.Pid(), 0, 0})};
    instance.first.Destroy();
    Unconfigure(router, place);
    router.lsc.Forget(instance.Pid());
    return place;
}
