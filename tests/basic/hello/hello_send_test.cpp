// Hellos as they leave on a link.
#include <cstring>

#include "basic/hello/rsvp_bas_hello.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_nbr.h"
#include "platform/secrets.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

namespace
{
constexpr uint32_t kNbr = 0x0A000002; // B at the link

// Sends through the real sending function and reads what arrives on the link. The callback keeps
// the bytes of the latest packet, so one send has to be examined before the next.
class HelloSending : public SocketTest
{
  protected:
    HelloSending()
    {
        Register();
        EXPECT_EQ(RSVP_DATA_CreateNbr(&kOwnAddr, &kNbr, kIfIndex, &nbr, local), 0u);
        // Both instances fit into one byte, as Send reads just the lowest byte of each: they show
        // as 17 and 34.
        nbr->hello.localInstance = 0x11;
        nbr->hello.dstInstance = 0x22;
        ab.OnPacket([this](const PacketEvent &event) {
            sent.assign(event.bytes.begin(), event.bytes.end());
            return kPass;
        });
    }

    // The length of the packet on the link, and its TTLs, C-Type and instances.
    std::string Send(uint32_t mode, uint32_t isFar = 0)
    {
        // Cleared first, so that a packet of an earlier call cannot pass for this one.
        sent.clear();
        if (RSVP_SendHelloMsg(&kOwnAddr, &kNbr, kIfIndex, &nbr->hello, mode, isFar, local) != 0)
            return "refused";
        RunFor(100ms);
        // 20 bytes of IP header, 8 of RSVP header and 12 of the HELLO object make 40. Anything
        // shorter would be read beyond its end below.
        if (sent.size() < 40)
            return "nothing";
        auto number = [&](size_t at) { return std::to_string(sent[at]) + " "; };
        // Byte 8 is the TTL in the IP header and byte 24 its copy in the RSVP header. The object
        // starts at 28, so its C-Type is at 31, and its instances end at 35 and 39.
        return std::to_string(sent.size()) + " bytes, ttl " + number(8) + number(24) + "type " + number(31) +
               number(35) + number(39);
    }

    RSVP_NBR_S *nbr = nullptr;
    std::vector<uint8_t> sent;
};
} // namespace

TEST_F(HelloSending, SaysWhatItsModeSays)
{
    EXPECT_EQ(Send(RSVP_HELLO_SEND_REQUEST), "40 bytes, ttl 1 1 type 1 17 34 ");
    EXPECT_EQ(Send(RSVP_HELLO_SEND_ACK, 1), "40 bytes, ttl 255 255 type 2 17 34 ");
    EXPECT_EQ(nbr->hello.lastSentCType, 2);

    local->hello.GrSupport = 1;
    // Restart support lengthens the hello by 12 bytes, and recovering by another 8.
    EXPECT_EQ(Send(RSVP_HELLO_SEND_REQUEST), "52 bytes, ttl 1 1 type 1 17 34 ");
    nbr->gr.state = RSVP_GR_RECOVERING;
    EXPECT_EQ(Send(RSVP_HELLO_SEND_REQUEST), "60 bytes, ttl 1 1 type 1 17 34 ");
    // The disabling hello carries 0 as the peer's instance and none of the restart additions,
    // though support is still on. It counts as a request, which makes four below.
    EXPECT_EQ(Send(RSVP_HELLO_SEND_DISABLE), "40 bytes, ttl 1 1 type 1 17 0 ");

    EXPECT_EQ(local->intake.p2pCount.sent.helloRequest, 4u);
    EXPECT_EQ(local->intake.p2pCount.sent.helloAck, 1u);
    EXPECT_EQ(RSVP_GetIfentryStatInfoByIfIndex(kIfIndex, local)->helloRequest.sent, 4u);
}

TEST_F(HelloSending, FromTheLsrIdGoesAnyDistance)
{
    // When the source is the LSR-ID the TTL is 255, although isFar is 0.
    local->LsrId = kOwnAddr;
    EXPECT_EQ(Send(RSVP_HELLO_SEND_REQUEST), "40 bytes, ttl 255 255 type 1 17 34 ");
}

TEST_F(HelloSending, ThatFailsChangesNothing)
{
    local->hello.GrSupport = 1;
    EXPECT_EQ(RSVP_DeleteNbr(&nbr, local), 0u);
    // The neighbour is gone and its hello data with it, so the calls get data of their own.
    // Neither failure may alter it or the counters.
    RSVP_NBR_HELLO_INFO_S hello{};
    EXPECT_EQ(RSVP_SendHelloMsg(&kOwnAddr, &kNbr, kIfIndex, &hello, RSVP_HELLO_SEND_REQUEST, 0, local), 10000u);
    EXPECT_EQ(RSVP_SendHelloMsg(&kOwnAddr, &kNbr, kIfIndex + 7, &hello, RSVP_HELLO_SEND_DISABLE, 0, local), 10000u);
    EXPECT_EQ(hello.lastSentCType, 0);
    EXPECT_EQ(local->intake.p2pCount.sent.helloRequest, 0u);
}

TEST_F(HelloSending, CarriesTheDigestThatItsInterfaceAsksFor)
{
    ifEntry->pstCfgAutu = RSVP_New<RSVP_CFG_AUTH_S>(RSVP_MEM_AUTH, local);
    ifEntry->pstCfgAutu->mode = RSVP_AUTH_MODE_KEY;
    EncryptSecret("secret", CRYPT_LABEL_AUTH).copy(ifEntry->pstCfgAutu->keyText, sizeof(RSVP_CFG_AUTH_S::keyText));
    ifEntry->isAuthConfigured = 1;
    ASSERT_EQ(RSVP_SendHelloMsg(&kOwnAddr, &kNbr, kIfIndex, &nbr->hello, RSVP_HELLO_SEND_REQUEST, 0, local), 0u);
    RunFor(100ms);
    // The INTEGRITY object adds 36 bytes to the usual 40.
    ASSERT_EQ(sent.size(), 76u);
    EXPECT_EQ(sent[30], 4) << "INTEGRITY comes first";
    EXPECT_EQ(RSVP_TreeFind(local->interface.addrTree, kOwnAddr)->authSeqLow, 1u);

    CRYPT_HMAC_CTX hmac;
    // The digest takes the last 16 bytes of the object, 48 to 63. It is copied before the field is
    // zeroed, because the digest is computed over the message with zeros in that place.
    const std::vector<uint8_t> received(sent.begin() + 48, sent.begin() + 64);
    std::fill(sent.begin() + 48, sent.begin() + 64, uint8_t{0});
    std::vector<uint8_t> digest(16);
    uint32_t size = 0;
    EXPECT_EQ(CRYPT_hmacInit(&hmac, CRYPT_HMAC_MD5, "secret", 6), 0u);
    // The digest covers the RSVP message without the IP header: 76 - 20 = 56 bytes.
    EXPECT_EQ(CRYPT_hmacUpdate(&hmac, &sent[20], 56), 0u);
    EXPECT_EQ(CRYPT_hmacFinal(&hmac, digest.data(), &size), 0u);
    EXPECT_EQ(received, digest);
}
