// Packets of the kinds that have brought down other routers, through both passes of every message.
#include "tests/basic/codec/decode_test.h"

namespace
{
const std::string kRequest = "00081301 00000800\n";

// With their mandatory objects alone.
struct Message {
    const char *name;
    uint8_t msgType;
    std::vector<std::string> objects;
} const kMessages[] = {
    {"Path", RSVP_MSG_PATH, {kSession, kHop, kTime, kRequest, kSender, kTspec}},
    {"Resv", RSVP_MSG_RESV, {kSession, kHop, kTime, kFf, kFlowSpec, kFilter, kLabel}},
    {"PathErr", RSVP_MSG_PATHERR, {kSession, kError, kSender}},
    {"ResvErr", RSVP_MSG_RESVERR, {kSession, kHop, kError, kFf, kFlowSpec, kFilter}},
    {"PathTear", RSVP_MSG_PATHTEAR, {kSession, kHop, kSender}},
    {"ResvTear", RSVP_MSG_RESVTEAR, {kSession, kHop, kFf, kFilter}},
    {"ResvConf", RSVP_MSG_RESVCONF, {kSession, kFf, kFlowSpec, kFilter}},
    {"Notify", RSVP_MSG_NOTIFY, {kError, kSession, kSender}},
};

std::string Join(const std::vector<std::string> &objects)
{
    std::string text;
    for (const std::string &object : objects)
        text += object;
    return text;
}

class MalformedTest : public DecodeTest
{
  protected:
    // "0 0": the neighbour side's pass, and the core side's.
    std::string DecodeBoth(uint8_t msgType, const std::string &objects)
    {
        std::string part = std::to_string(DecodePart(msgType, objects));
        return part + " " + Decode(msgType, objects);
    }

    // What both passes make of a message in which each of its objects in turn is altered.
    template <class Alter> std::string ForEachObject(const Message &message, Alter alter)
    {
        std::string text;
        for (size_t i = 0; i < message.objects.size(); i++) {
            std::vector<std::string> objects = message.objects;
            alter(objects[i]);
            text += (i == 0 ? "" : ", ") + DecodeBoth(message.msgType, Join(objects));
        }
        return text;
    }
};
} // namespace

TEST_F(MalformedTest, ObjectLengthsThatCannotBe)
{
    const char *const refused[] = {"2 2", "2 2", "2 2", "2 2", "2 2", "2 2", "0 10000", "0 10000"};
    for (size_t i = 0; i < std::size(kMessages); i++) {
        const Message &message = kMessages[i];
        const std::string good = Join(message.objects);
        for (const char *head : {"0000", "0001", "0003", "0006", "fffc", "ffff"}) {
            SCOPED_TRACE(std::string(message.name) + " " + head);
            EXPECT_EQ(DecodeBoth(message.msgType, head + std::string("0601 00000000") + good), refused[i]);
        }
        SCOPED_TRACE(message.name);
        EXPECT_EQ(DecodeBoth(message.msgType, "00040601" + good), "0 0"); // a head alone is passed over
    }
}

// In the order of kMessages. A ResvConf has one pass only.
TEST_F(MalformedTest, MandatoryObjectsMissingCutDoubledAndOfAnotherKind)
{
    struct {
        const char *missing;
        const char *cut; // by its last word
        const char *doubled;
        const char *otherCType;
        const char *reversed; // the whole message
    } const rows[] = {
        {"2 2, 2 2, 2 2, 2 2, 2 2, 2 2", "2 2, 2 2, 2 2, 2 2, 2 2, 0 2 21/4", "2 2, 2 2, 2 2, 0 2, 2 2, 0 2",
         "2 2, 2 2 14/867, 2 2 14/1379, 0 2 14/4963, 2 2, 0 2 14/3171", "0 0"},
        {"2 2, 2 2, 2 2, 2 2 13/4097, 2 2, 2 2, 2 2", "2 2, 2 2, 2 2, 2 2 13/4097, 2 2 21/3, 2 2, 2 2",
         "2 2, 2 2, 2 2, 0 0, 2 2, 2 2, 2 2", "2 2, 2 2 14/867, 2 2 14/1379, 2 2, 2 2 14/2403, 2 2, 0 2 14/4195",
         "2 2 13/2306"},
        {"2 2, 2 2, 2 2", "2 2, 0 2, 2 2", "2 2, 0 2, 2 2", "2 2, 0 2, 2 2", "0 0"},
        {"2 2, 2 2, 2 2, 2 2, 2 2, 2 2", "2 2, 2 2, 0 2, 2 2, 2 2, 2 2", "2 2, 2 2, 0 2, 0 0, 2 2, 0 0",
         "2 2, 2 2, 0 2, 2 2, 2 2, 2 2", "2 2"},
        {"2 2, 2 2, 2 2", "2 2, 2 2, 2 2", "2 2, 2 2, 2 2", "2 2, 2 2, 2 2", "0 0"},
        {"2 2, 2 2, 2 2, 2 2", "2 2, 2 2, 2 2, 2 2", "2 2, 2 2, 0 0, 2 0", "2 2, 2 2, 2 2, 2 2", "2 2"},
        {"0 10000, 0 10000, 0 2, 0 10000", "0 10000, 0 10000, 0 10000, 0 10000", "0 10000, 0 0, 0 10000, 0 0",
         "0 10000, 0 0, 0 10000, 0 10000", "0 2"},
        {"10000 10000, 10000 10000, 10000 10000", "0 10000, 10000 10000, 10000 10000",
         "0 10000, 10000 10000, 10000 10000", "0 10000, 10000 10000, 10000 10000", "10000 10000"},
    };
    auto remove = [](std::string &object) { object.clear(); };
    auto cut = [](std::string &object) {
        Bytes bytes = FromHex(object);
        bytes[1] = static_cast<uint8_t>(bytes[1] - 4);
        object = WordsOf(bytes.data(), bytes[1]);
    };
    auto repeat = [](std::string &object) { object += object; };
    auto changeCType = [](std::string &object) { object.replace(6, 2, "63"); };
    for (size_t i = 0; i < std::size(kMessages); i++) {
        const Message &message = kMessages[i];
        SCOPED_TRACE(message.name);
        EXPECT_EQ(ForEachObject(message, remove), rows[i].missing);
        EXPECT_EQ(ForEachObject(message, cut), rows[i].cut);
        EXPECT_EQ(ForEachObject(message, repeat), rows[i].doubled);
        EXPECT_EQ(ForEachObject(message, changeCType), rows[i].otherCType);
        std::vector<std::string> reversed(message.objects.rbegin(), message.objects.rend());
        EXPECT_EQ(DecodeBoth(message.msgType, Join(reversed)), rows[i].reversed);
    }
}

TEST_F(MalformedTest, IpHeaderThatDoesNotFitThePacket)
{
    for (const Message &message : kMessages) {
        bool isNotification = message.msgType == RSVP_MSG_RESVCONF || message.msgType == RSVP_MSG_NOTIFY;
        Bytes packet = PacketOf(message.msgType, "");
        for (uint8_t first : Bytes{0x40, 0x44, 0x4F}) {
            SCOPED_TRACE(std::string(message.name) + " " + std::to_string(first));
            packet[0] = first;
            EXPECT_EQ(Decode(message.msgType, packet.data(), 28), isNotification ? "10000" : "2");
        }
    }
    EXPECT_EQ(TakeAssertions(), 3u); // those of the ResvTear
}

TEST_F(MalformedTest, ThousandsOfObjects)
{
    std::string unknown; // 1,000 of each kind: refused, ignored, to be sent on
    for (int i = 0; i < 1000; i++)
        unknown += "00086401 00000000 00089601 00000000 0008ca01 00000000\n";
    std::string leaves;
    for (int i = 0; i < 1025; i++)
        leaves += "00083201 0a0001" + Hex(16 + i % 200) + "\n";
    std::string flows; // of the 20th the neighbour side has no record
    for (int i = 0; i < 20; i++)
        flows += kFlowSpec + kFilter + kLabel;
    const std::string p2mpFlow = kFlowSpec + kP2mpFilter + kLabel;
    struct {
        const char *name;
        uint8_t msgType;
        std::string objects;
        std::string results;
    } const rows[] = {
        {"unknown objects alone", RSVP_MSG_PATH, unknown, "2 2 13/25601"},
        {"unknown objects alone", RSVP_MSG_RESV, unknown, "2 2 13/25601"},
        {"unknown objects alone", RSVP_MSG_PATHERR, unknown, "2 2"},
        {"unknown objects alone", RSVP_MSG_RESVERR, unknown, "2 2"},
        {"unknown objects alone", RSVP_MSG_PATHTEAR, unknown, "2 2"},
        {"unknown objects alone", RSVP_MSG_RESVTEAR, unknown, "2 2"},
        {"unknown objects alone", RSVP_MSG_NOTIFY, unknown, "10000 10000"},
        {"1,025 leaves", RSVP_MSG_PATH, kP2mpSession + kHop + kTime + kRequest + kP2mpSender + kTspec + leaves, "0 0"},
        {"1,025 leaves", RSVP_MSG_RESV, kP2mpSession + kHop + kTime + kSe + p2mpFlow + leaves, "0 0"},
        {"1,025 leaves", RSVP_MSG_PATHTEAR, kP2mpSession + kHop + kP2mpSender + leaves, "0 0"},
        {"20 flow descriptors", RSVP_MSG_RESV, kSession + kHop + kTime + kFf + flows, "2 0"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name + std::to_string(row.msgType));
        EXPECT_EQ(DecodeBoth(row.msgType, row.objects), row.results);
    }
}

TEST_F(MalformedTest, ObjectsOfAPathThatLieAboutWhatTheyHold)
{
    std::string hops; // 255
    for (int i = 0; i < 255; i++)
        hops += "01080a00 01022000 ";
    struct {
        const char *name;
        std::string object;
        std::string outcome;
    } const rows[] = {
        {"explicit route, length 0", "000c1401 01000a00 01022000", "0"}, // a Path without one
        {"explicit route, length 1", "000c1401 01010a00 01022000", "0"},
        {"explicit route, length 2", "000c1401 01020a00 01022000", "0"},
        {"recorded route, length 0", "000c1501 01000a00 01022000", "2"},
        {"recorded route, length 1", "000c1501 01010a00 01022000", "2"},
        {"recorded route, length 2", "000c1501 01020a00 01022000", "2"},
        {"excluded route, length 0", "000ce801 01000a00 01022000", "2 24/65"},
        {"excluded route, length 2", "000ce801 01020a00 01022000", "2 24/65"},
        {"explicit route of 255 hops", "07fc1401 " + hops, "0"},
        {"recorded route of 256 hops", "08041501 " + hops + "01080a00 01022000", "0"},
        {"excluded route of 255 hops", "07fce801 " + hops, "0"},
        {"session name of 255 in four bytes", "000ccf07 070700ff 41424344", "0"},
        {"class type 8, of which three bits count", "00084201 00000008", "2 28/3"},
        {"class type 255", "00084201 000000ff", "0"},
    };
    local->config.isDsteEnabled = 1;
    const std::string path = Join(kMessages[0].objects);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(Decode(RSVP_MSG_PATH, path + row.object), row.outcome);
    }
    ASSERT_EQ(Decode(RSVP_MSG_PATH, path + "000ccf07 070700ff 41424344"), "0");
    EXPECT_EQ(msg.path.sessionAttr.head.nameLength, 4);
    for (const char *prefix : {"21", "ff"}) {
        ASSERT_EQ(Decode(RSVP_MSG_PATH, path + "000c1401 01080a00 0102" + prefix + "00"), "0");
        EXPECT_EQ(RSVP_ListFirst(msg.path.s2lList)->ero->entries[0].prefixLength, 32);
    }
    local->codec.strictEro = 1;
    EXPECT_EQ(Decode(RSVP_MSG_PATH, path + "000c1401 01000a00 01022000"), "2 24/1");
}
