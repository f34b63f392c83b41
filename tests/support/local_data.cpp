/*
 * Builds enough of an instance's local data for tests to call record operations directly, and
 * checks at the end that nothing stayed behind. The constructor sets up trees, error records,
 * timers and the index pool and then takes a memory baseline. Receive passes messages to the
 * channel library's job or to the timers. The destructor compares with the baseline while timers
 * and pool still exist, and only then removes them.
 */
#include "tests/support/local_data.h"

#include "basic/maintain/rsvp_bas_black_box.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "scheduler/rsvp_sch_init_data.h"
#include "scheduler/rsvp_sch_timer.h"

LocalDataTest::LocalDataTest() : local(ZIB_CompLocalCreate(component.Cid(), sizeof(RSVP_LOCAL_DATA_S)))
{
    local->RsvpCid = component.Cid();
    local->RsvpPid = component.Pid();
    local->Rsvp0Pid = component.Pid();
    EXPECT_EQ(RSVP_InitDataHandle(local), RSVP_OK);
    EXPECT_EQ(RSVP_InitTreesInLocal(local), RSVP_OK);
    local->frame.logBuffer = logBuffer;
    RSVP_InitLastError(local);
    RSVP_InitBlackBoxInfo(local);
    RSVP_InitMsgRecord(local);
    EXPECT_EQ(RSVP_TimerInit(local), 0u);
    EXPECT_EQ(RSVP_CreateIndexPool(local), RSVP_OK);

    RSVP_TREE_INIT(local->socket.globalSocket.sockPathTree, RSVP_CompareSocketPath, key, treeNode);
    RSVP_LIST_INIT(local->socket.globalSocket.waitSessList, listNode);
    // Taken last, so that the timers and the index pool belong to the baseline. What a derived
    // fixture or a test allocates must be gone before the destructor compares.
    blocksAtStart = component.MemoryBlocks();
}

LocalDataTest::~LocalDataTest()
{
    RSVP_FreeMaintainRecords(local); // they outlive what they tell of
    EXPECT_EQ(component.MemoryBlocks(), blocksAtStart);
    EXPECT_EQ(component.Assertions(), std::vector<std::string>{});
    RSVP_DeleteIndexPool(local);
    RSVP_TimerDeInit(local);
}

void LocalDataTest::Receive(const uint8_t *msg)
{
    // Without a channel library even an ordinary message goes to the timers.
    if (DMS_MsgRecvIidGet(msg) == DMS_IID_ORDINARY && local->peers.mmgrLib) // the job that serves the channels
        ZIB_JOB_Scheduler(APPMMGR_GetJobHandle(local->peers.mmgrLib));
    else
        RSVP_RecvTimer(msg, local);
}

std::string LocalDataTest::Traces(std::initializer_list<const char *> parts)
{
    std::string found;
    // Goes by record first, then by part: one text that holds two parts gives two lines.
    for (const LogRecord &record : logs.Records())
        for (const char *part : parts)
            if (record.text.find(part) != std::string::npos)
                found.append(part).append("\n");
    logs.Clear();
    return found;
}

size_t LocalDataTest::TakeAssertions()
{
    size_t count = component.Assertions().size();
    component.ClearAssertions();
    return count;
}
