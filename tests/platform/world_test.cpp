// A component finds the services around it the way it does on a router.
#include "platform/sim/world.h"

#include <gtest/gtest.h>

#include "platform/config.h"
#include "platform/host.h"
#include "platform/supervisor.h"

TEST(World, ComponentsFindTheServicesOfTheirOwnRouter)
{
    // Two routers share one world, so a lookup that found the other router's services would show
    // up as a wrong PID or CID.
    World world;
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    for (SimRouter *router : {&a, &b}) {
        SCOPED_TRACE(router->host.Name());
        std::vector<uint32_t> available;
        Component &component = router->Add({.onMessage = [&](const uint8_t *msg) {
            HAF_PARTNER_S partner{};
            // A partner counts only if its information can be read and its status is 0; its place
            // in the list is the order of arrival.
            if (HAF_GetPartnerInfo(msg, &partner) == 0 && partner.status == 0)
                available.push_back(partner.id);
        }});
        router->Deploy(component);
        // The calls below name no router. The component in scope decides whose location and
        // services they find.
        const Component::Scope scope(component);

        uint32_t location = 0;
        uint32_t logicalRouter = 0;
        uint32_t pid = 0;
        uint32_t cid = 0;
        EXPECT_EQ(ZIB_GetEnvValue(ZIB_ENV_LOCATION, &location), 0u);
        EXPECT_EQ(ZIB_GetEnvValue(ZIB_ENV_LOGICAL_ROUTER, &logicalRouter), 0u);
        EXPECT_EQ(CMF_GetPIDByLocation(101, 0, logicalRouter, 0, location, &pid), 0u);
        EXPECT_EQ(pid, router->sockets.Pid());
        EXPECT_EQ(CMF_GetCIDInLoc(location, pid, &cid), 0u);
        EXPECT_EQ(cid, router->sockets.Cid());

        const HAF_SUBS_S how = {2, 0};
        // The check after RunReady compares the ids in order, so the partners must be reported in
        // the order of this list.
        const uint32_t partners[] = {cid, router->interfaces.Pid(), router->exchange.Pid()};
        EXPECT_EQ(HAF_Subscribe(component.Cid(), &how, 3, partners), 0u);
        world.RunReady();
        EXPECT_EQ(available, std::vector<uint32_t>(partners, partners + 3));
    }
    EXPECT_TRUE(world.Leaks().empty());
}
