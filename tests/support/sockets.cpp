#include "tests/support/sockets.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_mem.h"
#include "platform/bytes.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_recv.h"

using namespace std::chrono_literals;

SocketTest::SocketTest(uint32_t role) : rsvp(a.Add({.entry = {RSVP_Construct, RSVP_RecvProc}}))
{
    EXPECT_EQ(rsvp.Construct(), 0u);
    scope.emplace(rsvp);
    local = rsvp.Local();
    local->RsvpWorkMode = role;
    local->Rsvp0Pid = local->RsvpPid;
    local->LsrId = kLsrId;
    local->config.isRsvpEnabled = 1;
    local->backup.nsrState = RSVP_NSR_NOT_PROTECT;
    local->frame.debugSwitch = RSVP_DBG_ALL;
    local->socket.sockSvcPid = a.sockets.Pid();
    local->socket.sockSvcCid = a.sockets.Cid();

    EXPECT_EQ(RSVP_CreateIfEntry(kIfIndex, &ifEntry, local), 0u);
    ifEntry->ownerPid = local->RsvpPid;
    ifEntry->rsvpEnable = 1;
    AddAddr(kSecondAddr, ifEntry);
    AddAddr(kOwnAddr, ifEntry);
    AddAddr(kLsrId, nullptr);
    global = &local->socket.globalSocket;
    socket = SocketOf(kOwnAddr);
}

SocketTest::~SocketTest()
{
    scope.reset();
    rsvp.Destroy();
    EXPECT_EQ(rsvp.MemoryBlocks(), std::vector<std::string>());
    EXPECT_EQ(rsvp.Assertions(), std::vector<std::string>());
    EXPECT_EQ(world.Leaks(), std::vector<std::string>());
}

RSVP_ADDR_S *SocketTest::AddAddr(uint32_t address, RSVP_IFENTRY_S *owner)
{
    RSVP_ADDR_S *addr = RSVP_NewAddr(address, 30, owner ? owner->IfIndex : RSVP_NO_IF, local);
    EXPECT_EQ(RSVP_TreeInsert(local->interface.addrTree, addr), nullptr);
    if (owner)
        RSVP_ListPushFront(owner->addrList, addr);
    return addr;
}

RSVP_SOCKET_CB_S *SocketTest::SocketOf(uint32_t address) const
{
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, address);
    return addr ? &addr->socket : nullptr;
}

void SocketTest::Register()
{
    local->socket.sockSvcStatus = RSVP_PEER_AVAILABLE;
    ASSERT_EQ(RSVP_CreateMmgrSockInstance(local), 0u);
    EXPECT_EQ(RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_UP, local), 0u);
    RunFor(100ms);
}

void SocketTest::RunFor(Loop::Time duration)
{
    EXPECT_TRUE(world.RunFor(duration));
}

void SocketTest::Receive(const Answer &answer)
{
    uint8_t msg[36] = {0, sizeof(msg), 0, answer.type};
    StoreBe32(&msg[12], answer.socketId);
    StoreBe32(&msg[16], answer.handle);
    StoreBe32(&msg[24], answer.returnCode);
    StoreBe32(&msg[28], answer.sequence);
    StoreBe32(&msg[32], answer.ifIndex);
    EXPECT_TRUE(world.loop.Post(rsvp.Cid(), 0, 3, 8, a.sockets.Cid(), msg));
    RunFor(100ms);
}

std::string SocketTest::Log(const char *part) const
{
    std::string found;
    for (const std::string &text : world.log.TextsWith(part))
        found.append(text).append("\n");
    return found;
}
