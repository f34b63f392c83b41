// Local data without a construction: memory accounts, timers and the trees of the data model, for tests of records and
// their operations. Ends with a check that nothing is left and nothing was asserted.
#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"

class LocalDataTest : public testing::Test
{
  protected:
    LocalDataTest();
    ~LocalDataTest() override;

    // Runs 'create' with its 1st, 2nd, … allocation failing until it succeeds. A refusal leaves no memory
    // behind.
    template <class Create> void ForEachFailedAllocation(Create create)
    {
        const std::vector<std::string> before = component.MemoryBlocks();
        for (uint32_t n = 1; n < 100; n++) {
            SCOPED_TRACE("allocation " + std::to_string(n));
            component.FailAllocation(n);
            uint32_t ret = create();
            component.FailAllocation(0);
            if (ret == 0)
                return;
            EXPECT_EQ(component.MemoryBlocks(), before);
        }
        ADD_FAILURE() << "never succeeds";
    }

    // The debug texts written since the last call that contain one of 'parts', as these parts in their order.
    std::string Traces(std::initializer_list<const char *> parts);
    // Reports that the test provoked; what is left at the end fails it.
    size_t TakeAssertions();

    Loop loop;
    Router router{loop, "A"};
    Component &component = router.Add({.onMessage = [this](const uint8_t *msg) { Receive(msg); }});
    Component::Scope scope{component};
    LogSink logs;
    RSVP_LOCAL_DATA_S *local;

  private:
    void Receive(const uint8_t *msg);
    std::vector<std::string> blocksAtStart;
    char logBuffer[RSVP_LOG_BUFFER_SIZE]{};
};
