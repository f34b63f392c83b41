// Packets from the pipe: in batches, checked, counted.
#include "scheduler/rsvp_sch_pipe.h"

#include <algorithm>

#include "include/rsvp_object.h"
#include "include/rsvp_type_packet.h"
#include "platform/sockets.h"
#include "tests/platform/talker.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

class PipeIntake : public SocketTest
{
  protected:
    static constexpr uint32_t kNbr = 0x0A000002; // B

    PipeIntake() { ifEntry->teLinkEnable = 1; }

    // An Ack without objects: the neighbour side has nothing to do with it.
    Bytes Ack() const
    {
        return MakePacket({.source = kNbr,
                           .destination = kOwnAddr,
                           .hasRouterAlert = false,
                           .payload = {0x10, RSVP_MSG_ACK, 0, 0, 255, 0, 0, 8}});
    }
    uint32_t Process(Bytes &packet)
    {
        const SOCK_RECV_S info{.ifIndex = kIfIndex};
        return RSVP_ProcSocketData(packet.data(), static_cast<uint32_t>(packet.size()), &info, local);
    }
};

TEST_F(PipeIntake, Reads15PacketsPerEvent)
{
    Register();
    local->socket.sockCmptState = RSVP_SOCK_CMPT_REGISTERING; // events are ignored, packets pile up
    Talker sender{b};
    const auto out = sender.Open(0);
    for (int i = 0; i < 40; i++)
        sender.Send(out, Ack(), {.nextHop = kOwnAddr, .outIfIndex = kIfIndex});
    RunFor(1s);
    EXPECT_EQ(local->socket.pipeEventCount, 0u);

    local->socket.sockCmptState = RSVP_SOCK_CMPT_UP;
    const uint32_t &acks = local->intake.p2pCount.received.ack;
    for (uint32_t expected : {15u, 30u, 40u, 40u}) {
        RSVP_PipeRecv(socket->pipeId, kOwnAddr, 0, local);
        EXPECT_EQ(acks, expected);
        EXPECT_EQ(local->codec.rcvPacket.packet, nullptr) << "nothing is left of the last packet";
    }
    EXPECT_EQ(local->socket.pipeEventCount, 4u);
}

TEST_F(PipeIntake, RefusesWhatIsNoIpPacketWithACommonHeader)
{
    const struct {
        const char *name;
        void (*spoil)(Bytes &packet);
        const char *log; // empty: none
    } rows[] = {
        {"24 bytes", [](Bytes &packet) { packet.resize(24); }, "Packet Length(= 24) is not legal"},
        {"30 bytes", [](Bytes &packet) { packet.resize(30); }, "Packet Length(= 30) is not legal"},
        {"more than IP allows", [](Bytes &packet) { packet.resize(65536); }, "Packet Length(= 65536) is not legal"},
        {"TTL 0", [](Bytes &packet) { packet[8] = 0; }, "Packet Ttl is zero"},
        {"TTL 0, header behind the end", [](Bytes &packet) { packet[0] = 0x4F, packet[8] = 0; }, "Packet Ttl is zero"},
        {"IP header of 24 bytes in 28", [](Bytes &packet) { packet[0] = 0x46; }, ""},
        {"IP header of 16 bytes", [](Bytes &packet) { packet[0] = 0x44; }, ""},
        {"IP header of 0 bytes", [](Bytes &packet) { packet[0] = 0x40; }, ""},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        world.log.Clear();
        Bytes packet = Ack();
        row.spoil(packet);
        EXPECT_EQ(Process(packet), RSVP_ERR);
        EXPECT_EQ(Log("RecvPacket"), "");
        EXPECT_TRUE(!*row.log || !Log(row.log).empty());
    }
    EXPECT_EQ(local->intake.p2pCount.received.other, std::size(rows)) << "counted without a type";
}

TEST_F(PipeIntake, DropsEverythingWithoutAnLsrIdAndOnTheStandby)
{
    Bytes packet = Ack();
    local->LsrId = 0;
    Process(packet);
    EXPECT_EQ(local->socket.noLsrIdDrops, 1u);
    EXPECT_EQ(local->intake.p2pCount.received.total, 0u);
    local->LsrId = kLsrId;
    local->RsvpWorkMode = RSVP_ROLE_SLAVE;
    Process(packet);
    EXPECT_EQ(local->socket.slaveDrops, 1u);
    EXPECT_EQ(local->intake.p2pCount.received.total, 1u);
    EXPECT_EQ(Log("RecvPacket"), "");
    local->RsvpWorkMode = RSVP_ROLE_MASTER;
}

TEST_F(PipeIntake, CopiesALongPacketWhole)
{
    Register();
    rsvp.pipeReceiver = [](uint32_t pipe, uint32_t handle, uint32_t, RSVP_LOCAL_DATA_S *instance) {
        while (RSVP_PipeDataProc(pipe, handle, instance) == RSVP_OK) {
        }
    };
    Talker sender{b};
    const auto out = sender.Open(0);
    PacketSetup setup{.source = kNbr, .destination = kOwnAddr, .hasRouterAlert = false};
    setup.payload.assign(4980, 0);
    const uint8_t head[] = {0x10, RSVP_MSG_ACK, 0, 0, 255, 0, 4980 >> 8, 4980 & 0xFF};
    std::copy(std::begin(head), std::end(head), setup.payload.begin());
    for (size_t at = 8; at + 4 <= setup.payload.size(); at += 4)
        setup.payload[at + 1] = 4; // empty objects up to the last byte
    sender.Send(out, MakePacket(setup), {.nextHop = kOwnAddr, .outIfIndex = kIfIndex});
    RunFor(1s);
    EXPECT_NE(Log("pstIpPktLen = 0x1388"), "");
    EXPECT_EQ(local->intake.p2pCount.received.ack, 1u);
}
