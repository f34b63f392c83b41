#include "tests/support/display_check.h"

#include <gtest/gtest.h>

#include "include/rsvp_local.h"

void ExpectSameInAnyBatch(LabRouter &router, std::span<const DisplayCase> rows)
{
    RSVP_LOCAL_DISPLAY_S &limits = router.Master().Local()->display;
    const uint32_t usual = limits.elementsPerBatch;
    for (const DisplayCase &row : rows) {
        SCOPED_TRACE(router.Name() + ": " + std::string(row.display));
        const std::string whole = Ask(router, row.display, row.conditions, 1000);
        EXPECT_NE(whole, "nothing\n");
        EXPECT_NE(whole, "no complete answer\n");
        EXPECT_FALSE(whole.starts_with("there is no ")) << whole;
        EXPECT_EQ(whole.find("unreadable"), std::string::npos) << whole;
        for (const uint32_t elements : {1u, 2u, usual})
            for (const uint32_t batch : {0u, 1u, 2u, 7u, UINT32_MAX}) {
                limits.elementsPerBatch = elements;
                EXPECT_EQ(Ask(router, row.display, row.conditions, batch), whole)
                    << batch << " records and " << elements << " elements a batch";
                limits.elementsPerBatch = usual;
            }
        router.sim.config.LimitResponses(5100);
        EXPECT_EQ(Ask(router, row.display, row.conditions), whole) << "a few records fit";
        router.sim.config.LimitResponses(SIZE_MAX);
    }
}
