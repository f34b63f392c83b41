#include "tests/support/local_data.h"

#include "basic/bfd/rsvp_bas_data_bfd.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_srefresh.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/interface/rsvp_cor_if.h"
#include "include/rsvp_type_bfd.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_srefresh.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "scheduler/rsvp_sch_timer.h"

LocalDataTest::LocalDataTest() : local(ZIB_CompLocalCreate(component.Cid(), sizeof(RSVP_LOCAL_DATA_S)))
{
    local->RsvpCid = component.Cid();
    local->RsvpPid = component.Pid();
    local->Rsvp0Pid = component.Pid();
    for (Handle &handle : local->frame.memHandles)
        handle = QOD_HandleInitializeByCid(component.Cid());
    local->frame.logBuffer = logBuffer;
    EXPECT_EQ(RSVP_TimerInit(local), 0u);

    RSVP_TREE_INIT(local->model.nbrTree, RSVP_CompareNbr, key, treeNode);
    RSVP_TREE_INIT(local->interface.ifTree, RSVP_CompareUint32, IfIndex, treeNode);
    RSVP_TREE_INIT(local->interface.addrTree, RSVP_Compare_Ipaddrs, address, treeNode);
    RSVP_TREE_INIT(local->interface.teLinkTree, RSVP_Compare_Ipaddrs, address, treeNode);
    RSVP_TREE_INIT_SELF(local->reliable.msgIdTree, RSVP_CompareMsgIdEntry, sentNode);
    RSVP_TREE_INIT(local->reliable.retransTree, RSVP_CompareMsgId, msgId, treeNode);
    RSVP_TREE_INIT(local->reliable.inetSessionTree, RSVP_CompareInetSession, key, treeNode);
    RSVP_TREE_INIT(local->bfd.nbrIndexTree, RSVP_Compare_NbrIndexKey, key, treeNode);
    RSVP_TREE_INIT(local->bfd.tempNbrTree, RSVP_CompareNbr, key, treeNode);
    RSVP_LIST_INIT(local->bfd.suspendedList, listNode);
    RSVP_TREE_INIT(local->socket.globalSocket.sockPathTree, RSVP_CompareSocketPath, key, treeNode);
    RSVP_LIST_INIT(local->socket.globalSocket.waitSessList, listNode);
    blocksAtStart = component.MemoryBlocks();
}

LocalDataTest::~LocalDataTest()
{
    EXPECT_EQ(component.MemoryBlocks(), blocksAtStart);
    EXPECT_EQ(component.Assertions(), std::vector<std::string>{});
    RSVP_TimerDeInit(local);
}

void LocalDataTest::Receive(const uint8_t *msg)
{
    RSVP_RecvTimer(msg, local);
}

std::string LocalDataTest::Traces(std::initializer_list<const char *> parts)
{
    std::string found;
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
