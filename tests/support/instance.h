// A constructed instance on a router of its own. Ends with a check that nothing is left and nothing was asserted.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "include/rsvp_local.h"
#include "include/rsvp_result.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"
#include "platform/sim/secrets.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_recv.h"

class InstanceTest : public testing::Test
{
  protected:
    InstanceTest()
    {
        EXPECT_EQ(rsvp.Construct(), 0u);
        scope.emplace(rsvp); // tests call the instance as its host does
        local = rsvp.Local();
    }
    ~InstanceTest() override
    {
        scope.reset();
        rsvp.Destroy();
        EXPECT_EQ(rsvp.MemoryBlocks(), std::vector<std::string>());
        EXPECT_EQ(rsvp.Assertions(), std::vector<std::string>());
    }

    Loop loop;
    LogSink logs;
    Router router{loop, "A"};
    KeychainStore keychains{router};
    Component &rsvp = router.Add({.entry = {RSVP_Construct, RSVP_RecvProc}});
    std::optional<Component::Scope> scope;
    RSVP_LOCAL_DATA_S *local;
};
