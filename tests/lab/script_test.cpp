// Scripts of the fuzz target, against a whole router.
#include <gtest/gtest.h>

#include "tests/support/corpus.h"
#include "tests/support/router_feeder.h"

TEST(Scripts, ThatOnceFoundAFaultDoNoHarm)
{
    for (const auto &[name, bytes] : LoadCorpus("scripts"))
        EXPECT_EQ(PlayScript(ReadScript(bytes)), "") << name;
}
