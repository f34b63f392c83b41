// Packets that the neighbour side puts on the wire.
#include "core/intake/rsvp_cor_proc_send.h"

#include <algorithm>

#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "core/reliable/rsvp_cor_auth_cfg.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_packet.h"
#include "platform/sim/secrets.h"
#include "tests/platform/talker.h"
#include "tests/support/hand_message.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

class NeighbourSend : public SocketTest
{
  protected:
    static constexpr uint32_t kNbr = 0x0A000002; // B

    NeighbourSend() { Register(); }

    RSVP_PKT_INFO_S Describe(uint8_t type)
    {
        packet = MakePacket({.source = kOwnAddr,
                             .destination = kNbr,
                             .hasRouterAlert = false,
                             .payload = {0x10, type, 0, 0, 255, 0, 0, 12, 0, 4, 1, 7}});
        RSVP_PKT_INFO_S pkt{};
        pkt.uiOutIfIndex = kIfIndex;
        pkt.uiSrcAddr = kOwnAddr;
        pkt.uiHopAddr = kNbr;
        pkt.uiLocalAddr = kOwnAddr;
        pkt.usPktLen = static_cast<uint16_t>(packet.size());
        pkt.usIpHdrLen = 20;
        pkt.ucMsgType = type;
        pkt.pucPkt = packet.data();
        pkt.stSessionKey.cType = RSVP_SESSION_P2P;
        return pkt;
    }
    Bytes packet;
};

TEST_F(NeighbourSend, NeedsAnInterfaceButForAPathErr)
{
    RSVP_PKT_INFO_S pkt = Describe(RSVP_MSG_RESV);
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), 0u);
    pkt.uiOutIfIndex = 99;
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), RSVP_ERR);
    pkt = Describe(RSVP_MSG_PATHERR);
    pkt.uiOutIfIndex = 99;
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), 0u);
    EXPECT_EQ(a.sockets.Count().sent, 2u);
    EXPECT_EQ(local->intake.p2pCount.sent.total, 2u);
}

TEST_F(NeighbourSend, CountsWhatWasSentAndWhatWasNot)
{
    RSVP_TRAFFIC_COUNT_S &count = local->intake.p2pCount;
    RSVP_PKT_INFO_S pkt = Describe(RSVP_MSG_RESV);
    pkt.uiBlackhole = 1;
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), 0u);
    EXPECT_EQ(count.sent.total, 0u);
    EXPECT_EQ(a.sockets.Count().sent, 0u);

    pkt.uiBlackhole = 0;
    RSVP_NmSendSockPkt(&pkt, nullptr, local);
    EXPECT_EQ(count.sent.resv, 1u);
    a.sockets.FailNextSend(SocketService::SendStep::Send, 9);
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), RSVP_ERR);
    EXPECT_EQ(count.sent.resv, 1u);
    EXPECT_EQ(count.resvSendFail, 1u);
    EXPECT_EQ(count.sent.total, 2u);

    pkt.uiMsgIdEpoch = 5;
    pkt.ucMsgIdFlags = 1;
    RSVP_NmSendSockPkt(&pkt, nullptr, local);
    pkt.ucIsRepeated = 1;
    RSVP_NmSendSockPkt(&pkt, nullptr, local);
    EXPECT_EQ(count.retransSent.resv, 1u);
    EXPECT_EQ(packet.size(), 32u) << "the message identifier went into a copy";
}

TEST_F(NeighbourSend, CountsAPacketThatCannotBeCompleted)
{
    RSVP_PKT_INFO_S pkt = Describe(RSVP_MSG_RESV);
    packet.resize(65532);
    packet[2] = 0xFF;
    packet[3] = 0xFC;
    pkt.pucPkt = packet.data();
    pkt.uiMsgIdEpoch = 1; // has no room any more
    pkt.uiBlackhole = 1;  // nor was it meant to leave
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), RSVP_ERR);
    EXPECT_EQ(local->intake.p2pCount.resvSendFail, 0u);
    pkt.uiBlackhole = 0;
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, nullptr, local), RSVP_ERR);
    EXPECT_EQ(local->intake.p2pCount.resvSendFail, 1u);
    EXPECT_EQ(a.sockets.Count().sent, 0u);
}

TEST_F(NeighbourSend, SignsWithTheKeyAndTheNumbersThatApply)
{
    // The H flag tells the peer's key from the interface's, the key identifier whose numbers are used.
    const char *const byLink = "00000000 00000001", *const byPeer = "80000000 00000002";
    enum Way { DIRECT, CACHE_OVER_BYPASS, REPEATED_OVER_BYPASS };
    const struct {
        const char *name;
        uint8_t type;
        Way way;
        bool isPeer;
        uint8_t sessionFlags;
        const char *signature;
    } rows[] = {
        {"interface", RSVP_MSG_RESV, DIRECT, false, 0, byLink},
        {"Challenge", RSVP_MSG_CHALLENGE, DIRECT, false, 0, ""},
        {"Response", RSVP_MSG_RESPONSE, DIRECT, false, 0, byLink},
        {"GMPLS", RSVP_MSG_RESVERR, DIRECT, false, RSVP_SESSION_GMPLS, "00000000 00000002"},
        {"bypass", RSVP_MSG_RESVERR, CACHE_OVER_BYPASS, false, 0, ""},
        {"bypass, repeated", RSVP_MSG_RESVERR, REPEATED_OVER_BYPASS, false, 0, ""},
        {"peer", RSVP_MSG_RESV, DIRECT, true, 0, byPeer},
        {"peer, bypass", RSVP_MSG_RESVERR, CACHE_OVER_BYPASS, true, 0, byPeer},
    };
    RSVP_CFG_AUTH_S key{};
    EncryptSecret("secret", CRYPT_LABEL_AUTH).copy(key.keyText, sizeof(key.keyText));
    ASSERT_EQ(RSVP_ConfigIfAuthInfo(kIfIndex, &key, local), RSVP_OK);
    key.handshake = 1;
    RSVP_ADDR_S *link = RSVP_TreeFind(local->interface.addrTree, kOwnAddr);
    RSVP_ADDR_S *lsrId = RSVP_TreeFind(local->interface.addrTree, kLsrId);
    for (RSVP_ADDR_S *addr : {link, lsrId})
        std::ranges::copy(Bytes{0, 0, 0, 0, 0, addr == link ? uint8_t{1} : uint8_t{2}}, addr->authKeyId);
    std::string signature;
    ab.OnPacket([&](const PacketEvent &event) {
        signature = ObjectHex(Bytes(event.bytes.begin(), event.bytes.end()), RSVP_CLASS_INTEGRITY).substr(0, 17);
        return kDrop;
    });

    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        if (row.isPeer) {
            RSVP_ConfigPeer(&kNbr, local);
            RSVP_ConfigPeerAuthInfo(&kNbr, &key, local);
        }
        RSVP_CACHE_S cache{.type = RSVP_CACHE_PATH_SEND, .isFrrInUse = 1, .nbrAddr = kNbr, .localAddr = kOwnAddr};
        RSVP_PKT_INFO_S pkt = Describe(row.type);
        pkt.stSessionKey.flags = row.sessionFlags;
        pkt.ucIsRepeated = pkt.ucFrrInUse = row.way == REPEATED_OVER_BYPASS;
        signature = "nothing sent";
        EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, row.way == CACHE_OVER_BYPASS ? &cache : nullptr, local), RSVP_OK);
        RunFor(100ms);
        EXPECT_EQ(signature, row.signature);
    }
    ab.OnPacket(nullptr);
    RSVP_UndoConfigPeer(&kNbr, local);
}

TEST_F(NeighbourSend, ParksItsCacheWhileThePathIsNotUsable)
{
    RSVP_NBR_S *nbr = nullptr;
    ASSERT_EQ(RSVP_DATA_CreateNbr(&kOwnAddr, &kNbr, kIfIndex, &nbr, local), 0u);
    nbr->ownerPid = local->RsvpPid;
    ab.Down();
    RSVP_CreateSocketPathByNbr(nbr, local);
    RunFor(1s);
    RSVP_CACHE_S tmpl{};
    tmpl.sessionKey = {.cType = RSVP_SESSION_P2P, .destination = 0x03030303, .tunnelId = 1, .tunnelExtId = kLsrId};
    tmpl.key.sender = {.cType = RSVP_SENDER_P2P, .sender = kLsrId, .lspId = 1};
    tmpl.key.hop = {.cType = 1, .address = kNbr};
    tmpl.nbrAddr = kNbr;
    tmpl.localAddr = kOwnAddr;
    tmpl.outIfIndex = kIfIndex;
    tmpl.msgLength = 4;
    RSVP_CACHE_S *cache = nullptr;
    ASSERT_EQ(RSVP_CreateCache(&tmpl, RSVP_CACHE_PATH_SEND, &cache, local), 0u);
    RSVP_PKT_INFO_S pkt = Describe(RSVP_MSG_PATH);
    EXPECT_EQ(RSVP_NmSendSockPkt(&pkt, cache, local), 0u) << "it is sent all the same";
    EXPECT_TRUE(AVL3_IsLinked(&cache->pathNode));
}
