// The TLVs of everything but LSPs, written by hand from their layouts.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "basic/backup/rsvp_bas_ha_alm.h"
#include "basic/backup/rsvp_bas_ha_loopback.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_bypass.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_nbr.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_sock.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_slot.h"
#include "tests/support/hex.h"
#include "tests/support/local_data.h"

static Bytes Parse(std::string text)
{
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'F' ? char(c + 32) : c; });
    return FromHex(text);
}

class BackupObjects : public LocalDataTest
{
};

static const RSVP_SESSION_KEY_S kTunnel{
    .cType = RSVP_SESSION_P2P, .destination = 0x03030303, .tunnelId = 9, .tunnelExtId = 0x01010101};

static const std::string kZeros4 = "00000000 00000000 00000000 00000000 ";
static const std::string kEight = kZeros4 + kZeros4;

TEST_F(BackupObjects, HaveTheirLayouts)
{
    RSVP_NBR_S nbr{};
    nbr.key = {0x0A000101, 0x0A000102};
    nbr.ifIndex = 5;
    nbr.NbrNodeId = 0x02020202;
    nbr.nbrState = RSVP_NBR_SEEN_DIRECT;
    nbr.hello.localInstance = 0x11;
    nbr.hello.peerInstance = 0x22;
    nbr.hello.state = RSVP_HELLO_ESTABLISHED;
    nbr.gr = {.peerRestartTime = 0x7530,
              .peerRecoveryTime = 0x2710,
              .version = 4,
              .action = 1,
              .actionFlags = 8,
              .state = 2,
              .fsmAction = 5,
              .capability = 3};
    RSVP_ADDR_S addr{};
    addr.address = 0x01010101;
    addr.ifIndex = RSVP_NO_IF;
    addr.conflictIfIndex = 3;
    addr.authSeqHigh = 7;
    addr.authKeyId[0] = 1;
    addr.authKeyId[5] = 6;
    RSVP_SOCKET_CB_S socket{};
    socket.ipAddr = 0x0A000101;
    socket.socketId = 0x55;
    const RSVP_SOCK_PATH_BACKUP_S path{{0x0A000101, 0x0A000102, 5}, 0x0A000101, 0x66, 3, 2};
    RSVP_IF_SLOT_S slot{};
    slot.Slot = 2;
    slot.ExceedAlrmFlag = 1;
    RSVP_LOOPBACK_S loopback{};
    loopback.ifIndex = 8;
    loopback.address = 0x01010101;
    loopback.prefixLen = 32;
    const RSVP_HA_ALARM_S alarm{1, 2, 1, {RSVP_ALARMKEY_CONFLICT, 0x0A000101, RSVP_ALARM_CONFLICT_ADDR}, {0xC1, 0xC2}};
    RSVP_BYPASS_TUNNEL_S bypass{};
    bypass.key = kTunnel;
    bypass.state = RSVP_BYPASS_UP;
    bypass.flags = RSVP_BYPASS_AUTO;
    bypass.attr = {.setupPriority = 7,
                   .holdingPriority = 6,
                   .hopLimit = 32,
                   .flags = 1,
                   .includeAny = 1,
                   .excludeAny = 2,
                   .includeAll = 3,
                   .availableCount = 4,
                   .ftid = 5,
                   .mtu = 1500,
                   .createType = 2};
    bypass.bindSeqLow = 0x77;
    bypass.frrBandwidth = {.count = 1, .bandwidth = {1.0}};

    const struct {
        const char *name;
        std::function<void(RSVP_WRITER_S &out)> write;
        std::string bytes;
    } kRows[] = {
        {"neighbour", [&](auto &out) { RSVP_HA_EncTlv_BackupNbr(out, &nbr, local); },
         "001C 0038 0A000101 0A000102 00000005 00000005 00000011 00000022 00007530 00002710 02020202 00000000"
         "000000000000 03 04 01 03 02 05 08 01 00 00"},
        {"neighbour that has gone", [&](auto &out) { RSVP_HA_EncTlv_BackupDelNh(out, nbr.key, local); },
         "001D 0008 0A000102 0A000101"},
        {"freed interface", [&](auto &out) { RSVP_HA_EncTlv_FreedIf(out, 7, local); },
         "001E 001C 001F 0018 00000007 00000000 00 00 00 01 00000000 00000000 00000000"},
        {"address", [&](auto &out) { RSVP_HA_EncTlv_AddrInfo(out, &addr, local); },
         "0035 001C 01010101 FFFFFFFF 00000003 0062 000C 00000007 0000 010000000006"},
        {"socket", [&](auto &out) { RSVP_HA_EncTlv_BackupSocket(out, &socket, local); }, "002B 0008 0A000101 00000055"},
        {"socket path",
         [&](auto &out) { RSVP_HA_EncTlv_BackupSocketPath(out, RSVP_HAI_TLV_SOCK_PATH_DELETE, path, local); },
         "005E 0018 0A000101 0A000102 00000005 0A000101 00000066 03 00 0002"},
        {"white list", [&](auto &out) { RSVP_HA_EncTlv_BackupPathWl(out, RSVP_HAI_TLV_PATH_WL, kTunnel, local); },
         "0036 0014 0038 0010 07 00 0000 03030303 0000 0009 01010101"},
        {"slot", [&](auto &out) { RSVP_HA_EncTlv_BackupIfSlotAlm(out, &slot, local); },
         "005B 000C 005C 0008 00000002 01 000000"},
        {"loopback", [&](auto &out) { RSVP_HA_EncTlv_BackupLoopback(out, &loopback, local); },
         "005F 0010 00000008 01010101 00000020 00000000"},
        {"alarm", [&](auto &out) { RSVP_HA_EncTlv_BackupAlarm(out, alarm, local); },
         "0061 0038 00000001 00000002 00000001 00000003 00000006 0A000101 000000C1 000000C2 00000000 00000000" +
             kZeros4},
        {"bypass that has gone", [&](auto &out) { RSVP_HA_EncTlv_BypassDelete(out, kTunnel, local); },
         "0029 000C 03030303 01010101 0009 0000"},
        {"bypass", [&](auto &out) { RSVP_HA_EncTlv_BypassInfo(out, &bypass, local); },
         "0028 00FC 03030303 0000 0009 01010101 0001 0001 07062001 00000001 00000002 00000003 00000004 00000005"
         "00000000 000005DC" +
             kEight +
             "00000000 00000000 00000077"
             "0027 0004 00000000"
             "0039 0044 01 00 0000 3FF00000 00000000" +
             kEight + kZeros4 +
             "00000000 00000000"
             "0057 0044 00 00 0000" +
             kEight + kEight + "0058 0004 02 000000"},
    };
    for (const auto &row : kRows) {
        SCOPED_TRACE(row.name);
        uint8_t buffer[300];
        RSVP_WRITER_S out{buffer, buffer + sizeof(buffer), true};
        row.write(out);
        EXPECT_TRUE(out.ok);
        const std::vector<uint8_t> expected = Parse(row.bytes);
        EXPECT_EQ(std::vector<uint8_t>(buffer, out.next), expected);
        out = {buffer, buffer + expected.size() - 1, true};
        row.write(out);
        EXPECT_FALSE(out.ok);
    }
}

// Of a bypass with two interfaces: what the reader gives, and each list that cannot be.
TEST_F(BackupObjects, CountsOfABypassAreHeldAgainstItsLength)
{
    const auto read = [this](const std::string &interfaces, RSVP_HA_BYPASS_S *bypass) {
        std::vector<uint8_t> value(92);
        const std::vector<uint8_t> list = Parse(interfaces);
        value.insert(value.end(), list.begin(), list.end());
        const RSVP_PEER_TLV_S tlv{RSVP_HAI_TLV_BYPASS,
                                  static_cast<uint16_t>(value.size()),
                                  {value.data(), value.data() + value.size(), true}};
        const uint32_t ret = RSVP_HA_DecTlv_BackupBypass(&tlv, bypass, local);
        std::string found;
        for (uint32_t ifIndex = 0; ret == RSVP_OK && RSVP_HA_NextProtIf(*bypass, &ifIndex);)
            found += std::to_string(ifIndex) + " ";
        return std::to_string(ret) + ": " + found;
    };
    RSVP_HA_BYPASS_S bypass{};
    EXPECT_EQ(read("0027 000C 00000002 00000005 00000006", &bypass), "0: 5 6 ");
    EXPECT_EQ(read("0027 0010 00000002 000000050000 000000060000", &bypass), "0: 5 6 ");
    EXPECT_EQ(read("0027 0004 00000000", &bypass), "0: ");
    EXPECT_EQ(read("0027 0004 10000000", &bypass), "21: ");
    EXPECT_EQ(read("0027 000C 00000003 00000005 00000006", &bypass), "21: ");
    EXPECT_EQ(read("0027 0002 0000", &bypass), "21: ");
    EXPECT_EQ(read("0027 0040 0000", &bypass), "10000: ");
    EXPECT_EQ(read("0000", &bypass), "0: ");
    EXPECT_EQ(read("", &bypass), "10000: ");
}
