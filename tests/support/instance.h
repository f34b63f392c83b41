// A constructed instance on a router of its own. Ends with a check that nothing is left and nothing was asserted.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "include/rsvp_local.h"
#include "include/rsvp_result.h"
#include "platform/channel.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"
#include "platform/sim/secrets.h"

class InstanceTest : public testing::Test
{
  protected:
    InstanceTest();
    ~InstanceTest() override;

    // A channel to the component, as to a peer. The test destroys it, unless it belongs to one of the peers.
    MmgrInst *OpenChannel(uint32_t cid, void (*flowControl)(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *) = nullptr);
    void SendOn(MmgrInst *channel); // some message

    Loop loop;
    LogSink logs;
    Router router{loop, "A"};
    KeychainStore keychains{router};
    Component &rsvp;
    std::optional<Component::Scope> scope; // tests call the instance as its host does
    RSVP_LOCAL_DATA_S *local;
};
