#include "tests/support/peers.h"

#include "platform/bytes.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_recv.h"

using namespace std::chrono_literals;

static Component::Setup Copy(uint32_t pid, uint32_t location)
{
    return {.pid = pid, .location = location, .entry = {RSVP_Construct, RSVP_RecvProc}};
}
static Component::Setup StandIn()
{
    return {.onMessage = [](const uint8_t *) {}};
}

PeersTest::PeersTest()
    : first(router.Add(Copy(0, 1))), second(router.Add(Copy(first.Pid(), 2))), tem(router.Add(StandIn())),
      lsc(router.Add(StandIn())), cspf(router.Add(StandIn())), rm(router.Add(StandIn())), gfd(router.Add(StandIn()))
{
    Deployment &places = router.config.Places();
    places.AddPeer(RSVP_COMP_TEM, tem.Pid());
    places.AddPeer(RSVP_COMP_LSC, lsc.Pid());
    places.AddPeer(RSVP_COMP_CSPF, cspf.Pid());
    places.AddPeer(RSVP_COMP_RM, rm.Pid());
    places.AddPeer(RSVP_COMP_GFD, gfd.Pid());
    router.Deploy(first);
}

PeersTest::~PeersTest()
{
    for (Component *copy : {&first, &second}) {
        if (copy->IsAlive())
            copy->Destroy();
        EXPECT_EQ(copy->MemoryBlocks(), std::vector<std::string>());
    }
    EXPECT_EQ(TakeReports(), std::vector<std::string>());
    EXPECT_EQ(world.Leaks(), std::vector<std::string>());
}

void PeersTest::Finish()
{
    EXPECT_TRUE(world.RunUntil([this] { return !router.supervisor.IsBusy(); }, 60s));
    world.RunFor(1s); // what the last answer set off
}

void PeersTest::StartWork()
{
    router.supervisor.Start(first, &second);
    Finish();
    EXPECT_EQ(router.supervisor.Failures(), std::vector<std::string>());
}

void PeersTest::Order(Component &copy, uint8_t type, std::initializer_list<uint32_t> words)
{
    Bytes bytes;
    AppendBe16(bytes, static_cast<uint16_t>(8 + 4 * words.size()));
    bytes.insert(bytes.end(), {0, type, 0, 0, 0, 0});
    for (uint32_t word : words)
        AppendBe32(bytes, word);
    tem.Send(copy.Cid(), 0x0020, bytes);
}

bool PeersTest::IsUp(MmgrInst *inst, RSVP_LOCAL_DATA_S *local)
{
    MmgrInfo info = {};
    return inst && APPMMGR_GetInstanceInfo(&info, inst, local) == 0 && info.peerStatus == MMGR_PEER_UP;
}

std::string PeersTest::PeersOf(Component &copy)
{
    Component::Scope scope(copy);
    RSVP_LOCAL_DATA_S *local = copy.Local();
    const RSVP_LOCAL_PEERS_S &peers = local->peers;
    const std::pair<const char *, const RSVP_PEER_S *> all[] = {
        {"tem ", &peers.tem}, {"lsc ", &peers.lsc}, {"cspf ", &peers.cspf},
        {"rm ", &peers.rm},   {"ifm ", &peers.ifm}, {"gfd ", &peers.gfd},
    };
    std::string text;
    for (const auto &[name, peer] : all)
        if (peer->status == RSVP_PEER_AVAILABLE && IsUp(peer->inst, local))
            text += name;
    if (local->socket.sockSvcStatus == RSVP_PEER_AVAILABLE && IsUp(local->socket.sockMmgrInst, local))
        text += "socket";
    return text;
}

std::vector<std::string> PeersTest::TakeReports()
{
    std::vector<std::string> reports;
    for (Component *copy : {&first, &second}) {
        for (const std::string &report : copy->Assertions())
            reports.push_back(report);
        copy->ClearAssertions();
    }
    return reports;
}

size_t PeersTest::CountTraces(const std::string &part)
{
    size_t count = world.log.TextsWith(part).size();
    world.log.Clear();
    return count;
}
