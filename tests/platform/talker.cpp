#include "tests/platform/talker.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

Bytes MakePacket(const PacketSetup &setup)
{
    const uint8_t headerWords = setup.hasRouterAlert ? 6 : 5;
    Bytes packet = {static_cast<uint8_t>(0x40 | headerWords), 0xC0};
    AppendBe16(packet, static_cast<uint16_t>(headerWords * 4 + setup.payload.size()));
    AppendBe32(packet, 0);
    packet.push_back(setup.ttl);
    packet.push_back(setup.protocol);
    AppendBe16(packet, 0);
    AppendBe32(packet, setup.source);
    AppendBe32(packet, setup.destination);
    if (setup.hasRouterAlert)
        AppendBe32(packet, 0x94040000);
    uint32_t sum = 0;
    for (size_t i = 0; i < packet.size(); i += 2)
        sum += LoadBe16(&packet[i]);
    sum = (sum & 0xFFFF) + (sum >> 16);
    sum = (sum & 0xFFFF) + (sum >> 16);
    StoreBe16(&packet[10], static_cast<uint16_t>(~sum));
    packet.insert(packet.end(), setup.payload.begin(), setup.payload.end());
    return packet;
}

Talker::Talker(SimRouter &home, uint32_t pid)
    : router(home), component(home.Add({.pid = pid, .onMessage = [this](const uint8_t *msg) { TakeMessage(msg); }})),
      app{component.Cid(), home.sockets.Pid()}
{
    void *local = component.CreateLocal(sizeof(Talker *));
    *static_cast<Talker **>(local) = this;
    EXPECT_EQ(RTF_PipeMsgProcessFuncRegister(component.Cid(),
                                             [](uint32_t pipe, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *data) {
                                                 void *place = data;
                                                 (*static_cast<Talker **>(place))->ReadPipe(pipe);
                                             }),
              0u);
}

void Talker::TakeMessage(const uint8_t *msg)
{
    const Bytes bytes(msg, msg + DMS_MsgLenGet(msg));
    diary.push_back("message");
    if (DMS_MsgRecvIidGet(msg) == DMS_IID_PIPE) {
        pipeMessages.push_back(bytes);
    } else if (DMS_ZIB_MSG_GET_SUB_INTF(msg) == 8) {
        SOCK_PARSED_S parsed{};
        if (bytes[3] == SOCK_MSG_PATH || bytes[3] == SOCK_MSG_CAPTURE) {
            notices.push_back(bytes);
        } else {
            EXPECT_EQ(SOCK_ParseMsg(msg, &parsed), 0);
            answers.push_back(parsed);
        }
    }
}

void Talker::ReadPipe(uint32_t pipe)
{
    uint32_t count = 0;
    while (isReady && count < 15) {
        MBUF_S *buf = nullptr;
        SOCK_RECV_S info{};
        uint32_t handle = 0;
        if (SOCK_RecvMbuf_fl(pipe, 0, &buf, &info, &handle, nullptr, __FILE__, __LINE__) != SOCK_RECV_OK)
            break;
        const uint32_t len = MBUF_GetTotalDataLength(buf);
        const uint8_t *at = MBUF_MakeMemoryContinuous_fl(buf, 0, len, 0, __FILE__, __LINE__);
        packets.push_back({handle, info.ifIndex, Bytes(at, at + len)});
        MBUF_Destroy_fl(buf, __FILE__, __LINE__);
        count++;
    }
    diary.push_back(std::to_string(count) + " packets");
}

Talker::SocketHandle Talker::Open(uint32_t handle)
{
    const SOCK_CREATE_S create{.family = 2, .localAddr = handle == 0 ? SOCK_NONE : handle, .protocol = 46};
    const SOCK_OPTION_S options[6] = {};
    const SOCK_BUF_S optionBuf = {options, sizeof(options)};
    EXPECT_EQ(SOCK_CreateSocketEx2(handle, 3, &create, &optionBuf, &app, 77), 0u);
    component.Home().GetLoop().RunReady();
    EXPECT_EQ(answers.back().type, SOCK_MSG_CREATED);
    EXPECT_EQ(answers.back().handle, handle);
    EXPECT_EQ(answers.back().sequence, 77u);
    const uint32_t id = answers.back().socketId;
    const uint32_t pipe = ZIB_PipeOpen(component.Cid(), app.sockPid, id);
    component.Home().GetLoop().RunReady();
    return {id, pipe};
}

void Talker::Bind(SocketHandle socket, uint32_t ifIndex)
{
    const SOCK_FD_S fd = {socket.id, socket.pipe};
    const SOCK_BIND_S bind{.ifIndex = ifIndex};
    EXPECT_EQ(SOCK_BindIf2(&fd, &bind, 1, &app, 78), 0u);
}

uint32_t Talker::Send(SocketHandle socket, const Bytes &packet, const SOCK_CTRL_S &ctrl)
{
    const SOCK_FD_S fd = {socket.id, socket.pipe};
    const auto len = static_cast<uint32_t>(packet.size());
    MBUF_S *buf = nullptr;
    EXPECT_EQ(SOCK_MBufAlloc_fl(&fd, len, &buf, {}, __FILE__, __LINE__), 0u);
    EXPECT_EQ(MBUF_CopyDataFromBufferToMBuf(buf, 0, len, packet.data(), {}), 0u);
    EXPECT_EQ(SOCK_SetMbufCtlInfo_fl(buf, &ctrl, {}, __FILE__, __LINE__), 0u);
    return MBUF_Send_fl(socket.pipe, buf, nullptr, __FILE__, __LINE__);
}
