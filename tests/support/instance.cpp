#include "tests/support/instance.h"

#include "include/rsvp_timer_slot.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_recv.h"

InstanceTest::InstanceTest() : rsvp(router.Add({.entry = {RSVP_Construct, RSVP_RecvProc}}))
{
    EXPECT_EQ(rsvp.Construct(), 0u);
    scope.emplace(rsvp);
    local = rsvp.Local();
}

InstanceTest::~InstanceTest()
{
    scope.reset();
    rsvp.Destroy();
    EXPECT_EQ(rsvp.MemoryBlocks(), std::vector<std::string>());
    EXPECT_EQ(rsvp.Assertions(), std::vector<std::string>());
}

MmgrInst *InstanceTest::OpenChannel(uint32_t cid, void (*flowControl)(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *))
{
    RSVP_MMGR_INST_PARAM_S param = {.ownId = rsvp.Pid(), .peerId = cid, .sendOption = 6};
    param.timers = local->frame.timerInst;
    param.resendType = RSVP_TIMER_MMGR_RESEND;
    param.channel = 0x0301;
    param.call.packMessage = [](MmgrInst *, uint32_t, void *, uint32_t, uint8_t *, uint32_t, uint16_t *length,
                                RSVP_LOCAL_DATA_S *) {
        *length = 4;
        return 0u;
    };
    param.call.flowControl = flowControl;
    MmgrInst *channel = APPMMGR_CreateInstance(local->peers.mmgrLib, &param, local);
    EXPECT_TRUE(channel);
    APPMMGR_SetPeerStatus(channel, MMGR_PEER_UP, local);
    return channel;
}

void InstanceTest::SendOn(MmgrInst *channel)
{
    APPMMGR_Send(channel, 1 << 16, APPMMGR_AllocSendEntry(channel, 4, local), 0, local);
}
