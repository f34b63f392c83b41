/*
 * Connects the instance under test to a second component that only collects what it receives. The
 * library comes first, then the receiver's process and its registered state, then the channel
 * instance. Sent runs the loop until the channel's queue is empty and hands over the collection;
 * FromLsc goes the other way, straight into the intake.
 */
#include "tests/support/lsc_channel.h"

#include <utility>

#include "basic/label/rsvp_bas_mmgr_lsc_channel.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "platform/bytes.h"
#include "platform/host.h"
#include "scheduler/rsvp_sch_lsci.h"

LscChannelTest::LscChannelTest()
{
    const auto take = [this](const uint8_t *msg) { arrived.emplace_back(msg, msg + DMS_MsgLenGet(msg)); };
    EXPECT_EQ(RSVP_CreatMmgrLib(local), RSVP_OK);
    local->peers.lsc.pid = router.Add({.onMessage = take}).Pid();
    local->peers.lsc.cmptState = RSVP_CMPT_REGISTERED;
    EXPECT_EQ(RSVP_CreateMmgrLscInstance(local), RSVP_OK);
}

LscChannelTest::~LscChannelTest()
{
    // The instance goes before its library. The exchange clears mmgrLib before the library is
    // destroyed, so Receive cannot schedule its job any more.
    APPMMGR_DestroyInstance(&local->peers.lsc.inst, local);
    APPMMGR_DestroyLib(std::exchange(local->peers.mmgrLib, nullptr));
}

std::vector<Bytes> LscChannelTest::Sent()
{
    const auto isIdle = [this] {
        MmgrInfo info{};
        APPMMGR_GetInstanceInfo(&info, local->peers.lsc.inst, local);
        return info.queued == 0;
    };
    EXPECT_TRUE(loop.RunUntil(isIdle, std::chrono::seconds(4)));
    // An empty queue says only that the channel has passed its messages on; this lets the receiver
    // take them.
    loop.RunReady();
    return std::exchange(arrived, {});
}

std::string LscChannelTest::SentHex()
{
    std::string text;
    for (const Bytes &message : Sent())
        text += ToHex(message.data(), message.size());
    return text;
}

uint32_t LscChannelTest::FromLsc(Bytes message)
{
    // The length fills the first two bytes, so a message needs at least those.
    StoreBe16(message.data(), static_cast<uint16_t>(message.size()));
    const Bytes exact(message.begin(), message.end());
    return RSVP_ProcLscMsg(exact.data(), local);
}
