// What the packet printer shows, and that it never reads outside the packet or shows a secret.
#include "scheduler/rsvp_bas_dbg_packet.h"

#include <random>

#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_dbg.h"
#include "include/rsvp_type_packet.h"
#include "scheduler/rsvp_bas_dbg_classcont.h"
#include "tests/support/hex.h"
#include "tests/support/instance.h"

// Builds RSVP packets from hex, has them printed and compares the text. Packet puts an IP and a
// common header before the objects, Describe tells the printer about the bytes, and Hex, Verbose
// and Objects fetch the text from the instance's log buffer by way of Print. Receive instead takes
// the path of a received packet, where the debug switch and the filter lists decide what is
// logged. Besides expected texts, the tests check that digests and passwords stay hidden and that
// cut or changed packets cause no read outside their bytes.
static Bytes operator+(Bytes a, const Bytes &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// 20 bytes of IP header from 10.0.0.1 to 10.0.0.9, the common header, the objects.
static Bytes Packet(uint8_t msgType, const Bytes &objects)
{
    // The TTL 0xfe is the 254 that the header print shows, and protocol 0x2e is 46, RSVP. The IP
    // length field stays 0, because Describe gives the length separately.
    Bytes ip = FromHex("46000000 00000000 fe2e0000 0a000001 0a000009");
    // Counts the common header of 8 bytes and the objects but not the IP header: the 136 bytes of
    // kPathObjects give 144, printed as 00 90.
    auto length = static_cast<uint16_t>(8 + objects.size());
    // Version 1 without flags, then the type. The checksum 0xABCD is a fixed pattern and not
    // computed, which is enough for printing; 0x40 is the TTL of 64.
    Bytes head{0x10, msgType, 0xAB, 0xCD, 0x40, 0, static_cast<uint8_t>(length >> 8), static_cast<uint8_t>(length)};
    return ip + head + objects;
}

// Each object starts with two bytes of length, its class and its C-Type: here 0x0010 = 16 bytes,
// class 1, C-Type 7.
static const Bytes kSession = FromHex("00100107 0a000009 00000005 0a000001");
// The digest is the last 16 of the 36 bytes. Its values aa to dd are used nowhere else in the test
// of hidden bytes, so finding one in a text means that the digest got out.
static const Bytes kIntegrity =
    FromHex("00240401 80000102 03040506 00000011 00000022 aaaaaaaa bbbbbbbb cccccccc dddddddd");
static const Bytes kPolicy = FromHex("00140e01 00100001 00000000 73656372 65742121"); // password "secret!!"

// The lengths have to add up to the 136 bytes that the expected header counts. In the route, 0x81
// is hop type 1 with the loose bit set, while 0x01 is a strict hop.
static const Bytes kPathObjects =
    kSession + FromHex("000c0301 0a010101 00000007"                   // HOP
                       "00080501 00007530"                            // TIME_VALUES
                       "00141401 01080a01 01022000 81080a02 02022000" // EXPLICIT_ROUTE
                       "00081301 00000800"                            // LABEL_REQUEST
                       "000ccf07 07070004 746e6c31"                   // SESSION_ATTRIBUTE "tnl1"
                       "000c0b07 0a000001 00000003"                   // SENDER_TEMPLATE
                       "00240c02 00000007 01000006 7f000005 447a0000 44fa0000 447a0000 00000014 000005dc"
                       "000ccd01 07070000 00000000"); // FAST_REROUTE

// The FLOWSPEC is made longer than the others on purpose, to reach the limit of the dump for one
// object. The value 0x11 stands both in LABEL, which prints it in hex as 11, and in RECORD_ROUTE,
// which prints it in decimal as 17.
static const Bytes kResvObjects =
    FromHex("00080f01 0a000001" // RESV_CONFIRM
            "00080801 00000012" // STYLE
            "00300902 0000000a 02000009 7f000005 447a0000 44fa0000 447a0000 00000014 000005dc"
            "82000002 447a0000 00000005"                   // FLOWSPEC, guaranteed
            "000c0a07 0a000001 00000003"                   // FILTER_SPEC
            "00081001 00000011"                            // LABEL
            "00141501 01080a01 01032001 03080101 00000011" // RECORD_ROUTE
            "000cc501 00010008 00400000");                 // LSP_ATTRIBUTES

// Without carriage returns and blanks at the ends of lines, so that expected texts are easy to read.
static std::string Plain(const std::string &text)
{
    std::string plain;
    // The added line feed lets the last line be trimmed like the others and is taken off again at
    // the end. For example "a \r\nb " becomes "a\nb".
    for (char c : text + "\n") {
        // A loop, since blanks and carriage returns may stand there in any mixture; it stops at
        // the previous line feed, so empty lines are kept.
        while (c == '\n' && (plain.ends_with(' ') || plain.ends_with('\r')))
            plain.pop_back();
        plain += c;
    }
    plain.pop_back();
    return plain;
}

class PacketPrinter : public InstanceTest
{
  protected:
    std::string Print(void (*print)(const RSVP_PKT_INFO_S *, RSVP_LOCAL_DATA_S *), const Bytes &bytes)
    {
        auto exact = std::make_unique<uint8_t[]>(bytes.size()); // so that a byte behind it is noticed
        std::copy(bytes.begin(), bytes.end(), exact.get());
        RSVP_PKT_INFO_S pkt = Describe(exact.get(), bytes.size());
        print(&pkt, local);
        // The last byte of the buffer must still be the terminator, however long the text wanted
        // to be.
        EXPECT_EQ(local->frame.logBuffer[RSVP_LOG_BUFFER_SIZE - 1], '\0');
        return Plain(local->frame.logBuffer);
    }
    std::string Hex(const Bytes &packet) { return Print(RSVP_DbgMsgFullMsgHex, packet); }
    std::string Verbose(const Bytes &packet) { return Print(RSVP_DbgMsgPacketVerbose, packet); }
    // The objects of a message as they are printed, without the common header.
    std::string Objects(const Bytes &objects)
    {
        std::string text = Verbose(Packet(RSVP_MSG_RESVCONF, objects));
        // Starts at the line feed behind the length line. If either search fails, the result is
        // npos, and the minimum turns it into the end of the text: the test then compares an empty
        // string instead of ending with an exception.
        return text.substr(std::min(text.size(), text.find('\n', text.find("Length: "))));
    }
    static RSVP_PKT_INFO_S Describe(uint8_t *packet, size_t length)
    {
        RSVP_PKT_INFO_S pkt{};
        pkt.pucPkt = packet;
        pkt.usPktLen = static_cast<uint16_t>(length);
        pkt.usIpHdrLen = 20;
        // The type is the second byte of the common header, 20 + 1 = 21. Shorter packets get type
        // 0, so that the test itself does not read outside the block.
        pkt.ucMsgType = length > 21 ? packet[21] : uint8_t{0};
        // Two different numbers, so that a print which mixes up the interfaces is noticed.
        pkt.uiInIfIndex = 3;
        pkt.uiOutIfIndex = 4;
        return pkt;
    }
    // What a received packet leaves in the debug output: item and text of each record.
    std::vector<std::pair<uint32_t, std::string>> Receive(Bytes packet)
    {
        // Drops the records of earlier calls, so that the result holds those of this packet alone.
        logs.Clear();
        RSVP_PKT_INFO_S pkt = Describe(packet.data(), packet.size());
        RSVP_DbgSocketMsg(&pkt, local);
        std::vector<std::pair<uint32_t, std::string>> records;
        for (const LogRecord &record : logs.Records())
            records.emplace_back(record.id, Plain(record.text));
        return records;
    }
};

TEST_F(PacketPrinter, ShowsAPathObjectByObject)
{
    // The dump starts at the common header, without the IP header. FAST_REROUTE is expected with
    // its bytes and no fields.
    EXPECT_EQ(Verbose(Packet(RSVP_MSG_PATH, kPathObjects)), R"(
RSVP Header: 10 01 ab cd 40 00 00 90
  Type: PATH
  Checksum: 0xabcd
  TTL: 64
  Length: 144
SESSION: 00 10 01 07 0a 00 00 09
 00 00 00 05 0a 00 00 01
  C-Type: 7 - IPv4 Lsp
  Destination: 10.0.0.9
  Tunnel Id: 5
  Extended Tunnel Id: 10.0.0.1
HOP: 00 0c 03 01 0a 01 01 01
 00 00 00 07
  C-Type: 1 - IPv4
  IPv4 Address: 10.1.1.1
  Lih: 0x7
TIME_VALUES: 00 08 05 01 00 00 75 30
  C-Type: 1
  Refresh Period: 30000 ms
EXPLICIT_ROUTE: 00 14 14 01 01 08 0a 01
 01 02 20 00 81 08 0a 02
 02 02 20 00
  C-Type: 1
  Hop Type  Node Addr
  Strict    Addr :10.1.1.2
  Loose     Addr :10.2.2.2
LABEL_REQUEST: 00 08 13 01 00 00 08 00
  C-Type: 1
  L3Pid: 0x800 - IP
SESSION_ATTRIBUTE: 00 0c cf 07 07 07 00 04
 74 6e 6c 31
  C-Type: 7 - No RA
  Setup Priority: 7
  Hold Priority: 7
  Flags: 00
  tnl1
SENDER_TEMPLATE: 00 0c 0b 07 0a 00 00 01
 00 00 00 03
  C-Type: 7 - IPv4 Address
  Sender IPv4 Address: 10.0.0.1
  Sender Lsp Id: 3
SENDER_TSPEC: 00 24 0c 02 00 00 00 07
 01 00 00 06 7f 00 00 05
 44 7a 00 00 44 fa 00 00
 44 7a 00 00 00 00 00 14
 00 00 05 dc
  C-Type: 2 - IntServ
  Token Bucket Rate: 1000.000000
  Token Bucket Size: 2000.000000
  Peak Data Rate: 1000.000000
  Min Policed Unit: 20
  Max Packet Size: 1500
FAST_REROUTE: 00 0c cd 01 07 07 00 00
 00 00 00 00)");
}

TEST_F(PacketPrinter, ShowsAResvObjectByObject)
{
    // The dump of a single object ends after 38 bytes with two pairs of dots, as the FLOWSPEC of
    // 48 shows, but its fields are still read from the whole object: the guaranteed rate and the
    // slack lie behind the cut.
    EXPECT_EQ(Objects(kResvObjects), R"(
RESV_CONFIRM: 00 08 0f 01 0a 00 00 01
  C-Type: 1
  Receiver Address: 10.0.0.1
STYLE: 00 08 08 01 00 00 00 12
  C-Type: 1
  Style: 18 - SE
FLOWSPEC: 00 30 09 02 00 00 00 0a
 02 00 00 09 7f 00 00 05
 44 7a 00 00 44 fa 00 00
 44 7a 00 00 00 00 00 14
 00 00 05 dc 82 00 .. ..
  C-Type: 2
  Service Header: 2 - Guaranteed Load
  Token Bucket Rate: 1000.000000
  Token Bucket Size: 2000.000000
  Peak Data Rate: 1000.000000
  Min Policed Unit: 20
  Max Packet Size: 1500
  Guaranteed Rate: 1000.000000
  Slack: 5
FILTERSPEC: 00 0c 0a 07 0a 00 00 01
 00 00 00 03
  C-Type: 7 - IPv4 Address
  Sender IPv4 Address: 10.0.0.1
  Sender Lsp Id: 3
LABEL: 00 08 10 01 00 00 00 11
  C-Type: 1 - Packet Label
  Label: 11
RECORD_ROUTE: 00 14 15 01 01 08 0a 01
 01 03 20 01 03 08 01 01
 00 00 00 11
  C-Type: 1
  Addr :10.1.1.3           Flags: 0x1
  Label:17                 Flags: 0x1
LSP_ATTRIUBTES: 00 0c c5 01 00 01 00 08
 00 40 00 00
  C-Type: 1 - Attrbutes TLV
  Sub-type: 1 - Attribute flags
  Attribute flags: 0x400000 - Entropy label capability set)");
}

TEST_F(PacketPrinter, ShowsWhatAnObjectHasAndNoMore)
{
    // An empty third column means that the bytes are shown and no field follows, as for a session
    // that is too short or an attribute whose length of 2 is less than its own header. Lists end
    // at the first entry that cannot be followed, such as a recorded hop of length 0. A name ends
    // at its zero byte or with the object, whatever length it tells: 0xff is told, "tn" is
    // printed.
    static constexpr struct {
        const char *name;
        const char *objects;
        const char *fields; // behind the bytes of the first object
    } kRows[] = {
        {"P2MP session", "0010010d 0a000009 00000005 0a000001", ""},
        {"fixed filter", "00080801 0000000a", "\n  C-Type: 1\n  Style: 10 - FF"},
        {"wildcard filter", "00080801 00000011", "\n  C-Type: 1\n  Style: 17 - WF"},
        {"style unknown", "00080801 00000000", "\n  C-Type: 1\n  Style: 0 -"},
        {"style without option vector", "00040801", "\n  C-Type: 1"},
        {"one scope", "00080701 0a000001", "\n  C-Type: 1 - IPv4 Address\n  Src Address: 10.0.0.1"},
        {"three scopes", "00100701 0a000001 0a000002 0a000003",
         "\n  C-Type: 1 - IPv4 Address\n  Src Address: 10.0.0.1\n  Src Address: 10.0.0.2\n  Src Address: 10.0.0.3, "
         "..."},
        {"IPv6 hop ends the route", "00141401 02080a01 01022000 01080a02 02022000",
         "\n  C-Type: 1\n  Hop Type  Node Addr"},
        {"recorded hop without length", "00141501 01000a01 01022000 01080a02 02022000",
         "\n  C-Type: 1\n  Addr :10.1.1.2           Flags: 0x0"},
        {"challenged", "00140401 80000000 00000000 00000001 00000002",
         "\n  C-Type: 1\n  Flag: 80 - Handshake Enabled\n  Seq Number: 0x12"},
        {"error", "000c0601 0a010101 01180005",
         "\n  C-Type: 1 - IPv4\n  Error Node: 10.1.1.1\n  Error Code: 24\n  Error Value: 5"},
        {"affinities cut", "000ccf01 00000001 00000002", "\n  C-Type: 1 - With RA\n  Exclude Any: 1\n  Include Any: 2"},
        {"name shorter than told", "000ccf07 070700ff 746e0031",
         "\n  C-Type: 7 - No RA\n  Setup Priority: 7\n  Hold Priority: 7\n  Flags: 00\n  tn"},
        {"class type", "00084201 00000005", "\n  C-Type: 1\n  CT: 5"},
        {"two class types", "00147c01 00000001 00000064 00000002 000000c8",
         "\n  C-Type: 1\n  CT: 1\t  BW: 100\n  CT: 2\t  BW: 200"},
        {"hello ack", "000c1602 0000abcd 00000002",
         "\n  C-Type: 2 - Ack\n  Src-Instance: 0xABCD\n  Dest-Instance: 0x2"},
        {"restart", "000c8301 0000000a 00000014", "\n  C-Type: 1\n  Restart time: 10\n  Recovery time: 20"},
        {"capability", "00088401 00000005", "\n  C-Type: 1\n  T: 1  R: 0  S: 1"},
        {"ack wanted", "000c1701 01000007 00000009",
         "\n  C-Type: 1\n  Flags: 1 - Ack Desired\n  Epoch: 0x7\n  Message-Id: 9"},
        {"no ack wanted", "000c1701 00000007 00000009", "\n  C-Type: 1\n  Flags: 0\n  Epoch: 0x7\n  Message-Id: 9"},
        {"nack", "000c1802 00000007 00000009", "\n  C-Type: 2 - Nack\n  Flags: 0\n  Epoch: 0x7\n  Message-Id: 9"},
        {"identifiers", "00101901 00000007 00000009 0000000a",
         "\n  C-Type: 1\n  Flags: 0\n  Epoch: 0x7\n  Message-Id:\n    0x00000009\n    0x0000000a"},
        {"label", "00082201 00000011", "\n  C-Type: 1 - Packet Label\n  Label: 11"},
        {"other attributes", "000cc501 00020008 00000001", "\n  C-Type: 1 - Attrbutes TLV"},
        {"attributes without value", "0008c501 00010008", "\n  C-Type: 1 - Attrbutes TLV"},
        {"attributes without value before others", "0010c501 00010004 00020008 00000001",
         "\n  C-Type: 1 - Attrbutes TLV"},
        {"broken attributes", "000cc501 00010002 00000001", ""},
        {"short session", "000c0107 0a000009 00000005", ""},
        {"unknown class", "0008c801 00000001", ""},
        {"ADSPEC with both services",
         "00380d02 0000000c 01000008 04000001 00000003 06000001 447a0000 08000001 00000000 0a000001 000005dc 05000000"
         "00000000 00000000",
         "\n  C-Type: 2\n  Service Header 1: 1 - Default General Parameters\n  IS Hot Count: 3\n"
         "  Path Bw Estimate: 1000.000000\n  Service Header 2: 5 - Controlled Service"},
        {"ADSPEC of 44 bytes",
         "002c0d02 0000000c 01000008 04000001 00000003 06000001 447a0000 08000001 00000000 0a000001 000005dc", ""},
    };
    for (const auto &row : kRows) {
        SCOPED_TRACE(row.name);
        std::string text = Objects(FromHex(row.objects));
        // Dump lines are indented by one blank and fields by two, so the first line feed with two
        // blanks is where the fields begin.
        size_t fields = text.find("\n  ");
        EXPECT_EQ(fields == std::string::npos ? "" : text.substr(fields), row.fields);
    }
    EXPECT_EQ(Objects(FromHex("0008c801 00000001")), "\nUNKNOWN: 00 08 c8 01 00 00 00 01");
    EXPECT_EQ(Objects(FromHex("0002c801 0008c801")), "\nUNKNOWN: 00 02"); // a length that cannot be ends the print
    EXPECT_EQ(Objects(FromHex("0010c801 00000001")), "\nUNKNOWN: 00 10 c8 01 00 00 00 01"); // nothing behind the packet
}

TEST_F(PacketPrinter, ReportsAShortObjectWithoutLosingTheText)
{
    // With errors switched on, the short session causes a trace while the text is still being
    // built, and that trace must not damage it.
    local->frame.debugSwitch = RSVP_DBG_ERROR;
    // The session tells 12 bytes instead of 16, so it gets no fields, yet the object after it has
    // to be found and printed in full.
    std::string text = Objects(FromHex("000c0107 0a000009 00000005 00080501 00007530"));
    EXPECT_EQ(text, "\nSESSION: 00 0c 01 07 0a 00 00 09\n 00 00 00 05"
                    "\nTIME_VALUES: 00 08 05 01 00 00 75 30\n  C-Type: 1\n  Refresh Period: 30000 ms");
    // Fatal on purpose, since back() on an empty list is undefined.
    ASSERT_FALSE(logs.Records().empty());
    EXPECT_NE(logs.Records().back().text.find("Proc session obj now, expect length is 16, actual length is 12."),
              std::string::npos);
}

TEST_F(PacketPrinter, ShowsAtMost893Bytes)
{
    // Lengths without the IP header: 895 is the longest message shown whole and 896 the first one
    // cut.
    for (size_t length : {8u, 895u, 896u, 1000u}) {
        SCOPED_TRACE(length);
        // The filler also reads as an object length of 0xEEEE, far more than the message has, and
        // the hex print has to bear that.
        std::string text = Hex(Packet(RSVP_MSG_PATH, Bytes(length - 8, 0xEE)));
        bool isCut = length > 895;
        // Each byte is printed with one blank before it, so blanks count bytes. A cut text has 893
        // bytes and two pairs of dots, which makes 895 columns, as many as the longest whole one.
        EXPECT_EQ(std::count(text.begin(), text.end(), ' '), isCut ? 893 + 2 : length);
        EXPECT_EQ(text.ends_with(" .. .."), isCut);
    }
}

TEST_F(PacketPrinter, NeverShowsDigestsAndPasswords)
{
    // A complete message, from which a row below drops the 20 bytes of IP header to put the rest
    // behind another integrity object.
    const Bytes bundled = Packet(RSVP_MSG_PATH, kSession + kPolicy + kIntegrity);
    // The rows move the secrets to places where hiding is hard. "cut" lacks the last byte of the
    // digest, but what is there must still be hidden. For "at the end of the dump", the common
    // header and an object of 0x368 = 872 bytes take 880, so the integrity object begins there and
    // the dump ends at 893 in its midst. "longer than the dump" is one integrity object of 0xbb8 =
    // 3000 bytes whose digest runs past the end.
    const struct {
        const char *name;
        Bytes objects;
    } rows[] = {
        {"first", kIntegrity + kPolicy + kSession},
        {"last", kSession + kPolicy + kIntegrity},
        {"in a Bundle", kIntegrity + Bytes(bundled.begin() + 20, bundled.end())},
        {"cut", kSession + Bytes(kIntegrity.begin(), kIntegrity.end() - 1)},
        {"at the end of the dump", Bytes(FromHex("0368c801")) + Bytes(868, 0) + kIntegrity + kPolicy},
        {"longer than the dump", FromHex("0bb80401") + Bytes(16, 1) + Bytes(2980, 0xAA)},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const Bytes packet = Packet(RSVP_MSG_PATH, row.objects);
        // Both printers go over the same bytes in their own way, so each has to hide them.
        for (const std::string &text : {Hex(packet), Verbose(packet)}) {
            // The leading blank ties a pattern to the start of a printed byte. The password is
            // looked for in pairs, as one of its bytes alone could occur elsewhere by chance.
            for (const char *secret : {" aa", " bb", " cc", " dd", " 73 65", " 72 65", " 21 21"})
                EXPECT_EQ(text.find(secret), std::string::npos) << secret << " in" << text;
        }
    }
    // The digest is replaced by zeros and not left out, so the cut comes at its usual place.
    EXPECT_TRUE(Hex(Packet(RSVP_MSG_PATH, rows[5].objects)).ends_with(" 00 00 .. .."));
    // Only the digest is hidden.
    EXPECT_EQ(Hex(Packet(RSVP_MSG_PATH, kIntegrity + kSession)),
              "\n 10 01 ab cd 40 00 00 3c\n 00 24 04 01 80 00 01 02\n 03 04 05 06 00 00 00 11\n 00 00 00 22 00 00 00 00"
              "\n 00 00 00 00 00 00 00 00\n 00 00 00 00 00 10 01 07\n 0a 00 00 09 00 00 00 05\n 0a 00 00 01");
}

// Every length and many changed bytes, from blocks of just that length: the sanitizers see a read outside.
TEST_F(PacketPrinter, TakesAnyBytes)
{
    // Makes the error reports run as well, which are written while broken objects are parsed.
    local->frame.debugSwitch = RSVP_DBG_ERROR;
    const Bytes good[] = {Packet(RSVP_MSG_PATH, kIntegrity + kPathObjects), Packet(RSVP_MSG_RESV, kResvObjects),
                          Packet(RSVP_MSG_HELLO, kPolicy + FromHex("000c1601 00000001 00000002"))};
    for (const Bytes &packet : good)
        for (size_t length = 0; length <= packet.size(); length++) {
            // A copy of its own for each length, from 0 up to the whole packet, so the end falls
            // once behind every byte of every object.
            Bytes cut(packet.begin(), packet.begin() + static_cast<ptrdiff_t>(length));
            // The header printer takes one more argument, so a lambda without captures fits it to
            // the function pointer that Print expects.
            Print([](const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *own) { RSVP_DbgIpPacketHdr(pkt, 1, own); }, cut);
            Hex(cut);
            Verbose(cut);
        }

    // A fixed seed gives the same packets in every run, so a round that fails can be repeated.
    std::mt19937 random(1);
    for (uint32_t round = 0; round < 20000; round++) {
        Bytes packet = good[round % std::size(good)];
        // Changes one to four bytes behind the IP header. Two of three new values are below 64,
        // because small numbers are more likely to give lengths and classes that the parser
        // follows further than plain noise would.
        for (uint32_t changes = 1 + random() % 4; changes > 0; changes--)
            packet[20 + random() % (packet.size() - 20)] =
                static_cast<uint8_t>(random() % 3 != 0 ? random() % 64 : random());
        Hex(packet);
        Verbose(packet);
    }
    for (uint32_t classNum = 0; classNum < 256; classNum++) // each class at each length and C-Type
        for (uint32_t length = 4; length <= 64; length += 4)
            for (uint32_t cType : {1, 2, 7}) {
                // The filler varies with class and length, so the fields meet different values:
                // class 12 at length 36 is filled with 12 * 7 + 36 = 120.
                Bytes object(length, static_cast<uint8_t>(classNum * 7 + length));
                object[0] = 0;
                // The lengths go up to 64, so the low byte is enough and the high byte stays 0.
                // The told length is thus the true one, and what is tested is the contents.
                object[1] = static_cast<uint8_t>(length);
                object[2] = static_cast<uint8_t>(classNum);
                object[3] = static_cast<uint8_t>(cType);
                Verbose(Packet(RSVP_MSG_PATH, object));
            }
}

TEST_F(PacketPrinter, StopsWhenTheTextIsFull)
{
    Bytes objects;
    // One session takes about 150 characters of text, so 60 would need some 9000, though they are
    // just 960 bytes of packet.
    for (uint32_t i = 0; i < 60; i++)
        objects = objects + kSession;
    // Only a lower bound, since the exact place of the end does not matter; that the terminator is
    // intact is checked in Print.
    EXPECT_GT(Verbose(Packet(RSVP_MSG_PATH, objects)).size(), 3000u);
}

TEST_F(PacketPrinter, PrintsAReceivedPacketOnce)
{
    const Bytes packet = Packet(RSVP_MSG_HELLO, FromHex("000c1601 00000001 00000002"));
    // With no packet switch set, a received packet leaves nothing.
    EXPECT_TRUE(Receive(packet).empty());

    local->frame.debugSwitch = RSVP_DBG_PKT_VERBOSE;
    auto records = Receive(packet);
    // One record for the IP header and one for the message. The length of 40 in the first is 20 of
    // IP header, 8 of common header and 12 of the Hello object.
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(records[0], std::pair(0x9040106u, std::string("\nTYPE: RECV\nIP Header:\n  Src Addr: 10.0.0.1"
                                                            "\n  Dest Addr: 10.0.0.9\n  In IfIndex: 3"
                                                            "\n  Out IfIndex: 4\n  TTL: 254\n  Patcket Len: 40"
                                                            "\n  IpHeader Len: 20")));
    EXPECT_NE(records[1].second.find("Src-Instance: 0x1"), std::string::npos);

    // With both switches on there are still two records: the hex dump takes the place of the
    // verbose text, under an item of its own.
    local->frame.debugSwitch |= RSVP_DBG_PKT_HEX;
    records = Receive(packet);
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(records[1], std::pair(0x9040105u, std::string("\n 10 14 ab cd 40 00 00 14\n 00 0c 16 01 00 00 00 01"
                                                            "\n 00 00 00 02")));
}

TEST_F(PacketPrinter, FiltersReceivedPackets)
{
    // Neither packet has objects, so the session and LSP that the conditions are compared with
    // have to come from the context set below.
    const Bytes hello = Packet(RSVP_MSG_HELLO, {});
    const Bytes path = Packet(RSVP_MSG_PATH, {});
    local->frame.debugSwitch = RSVP_DBG_PKT_HEX;
    local->frame.dbgContext = {.sessionId = 5, .lspId = 3, .ingress = 1, .egress = 2, .nbrAddr = 9};
    // Neither condition fits the context, 8 against neighbour 9 and session 6 against 5, so
    // nothing may be printed.
    RSVP_DBG_NBR_COND_S nbr{.nbrAddr = 8};
    RSVP_DBG_TNNL_COND_S tunnel{.sessionId = 6};
    RSVP_ListPushBack(local->maintain.dbgNbrList, &nbr);
    RSVP_ListPushBack(local->maintain.dbgTnnlList, &tunnel);
    EXPECT_TRUE(Receive(hello).empty());
    EXPECT_TRUE(Receive(path).empty());

    nbr.nbrAddr = 0; // any
    // The list node is carried over, because the condition is already linked into the list and a
    // plain assignment would clear its links. Session, LSP and egress now equal those of the
    // context, and what is not named here becomes zero and does not stand in the way.
    tunnel = {.listNode = tunnel.listNode, .sessionId = 5, .lspId = 3, .egress = 2};
    EXPECT_FALSE(Receive(hello).empty());
    EXPECT_FALSE(Receive(path).empty());
    // The lists hold these local variables themselves, so they must be taken out before the
    // function returns.
    RSVP_ListRemove(local->maintain.dbgNbrList, &nbr);
    RSVP_ListRemove(local->maintain.dbgTnnlList, &tunnel);
}
