// The data model with a working channel to a label switching controller, which is registered and answers nothing.
#pragma once
#include <map>

#include "tests/support/hex.h"
#include "tests/support/model.h"

class LscChannelTest : public ModelTest
{
  protected:
    LscChannelTest();
    ~LscChannelTest() override;

    // Lets the channel work, and returns the messages that have arrived since the last call.
    std::vector<Bytes> Sent();
    std::string SentHex(); // all of them, without blanks
    // Hands the message to the intake, from a buffer of just its length, which is written into its header.
    uint32_t FromLsc(Bytes message);

  private:
    std::vector<Bytes> arrived;
};
