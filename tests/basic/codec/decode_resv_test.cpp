// A received Resv: its senders with their labels and leaves, and what is refused with which answer.
#include "tests/basic/codec/decode_test.h"

namespace
{
const std::string kKeys = kSession + kHop + kTime;
const std::string kAttributes = "000cc501 00010008 00400000\n";
const std::string kOtherAttributes = "0014c501 00020008 00000005 00010008 00000010\n";
const std::string kRro = "000c1501 01080a00 01022001\n";

class DecodeResvTest : public DecodeTest
{
  protected:
    std::string DecodeResv(const std::string &objects) { return Decode(RSVP_MSG_RESV, objects); }

    // Every sender's attribute flags and the length of its copy: "400000/12 ".
    std::string Attributes()
    {
        std::string text;
        for (const RSVP_FLOW_DESC_NODE_S &flow : msg.resv.flowList)
            for (const RSVP_FILTER_SPEC_NODE_S &sender : flow.filterList)
                text +=
                    RSVP_IsPresent(&sender, RSVP_HAS_LSP_ATTRIBUTES)
                        ? Hex(sender.lspAttributes.attrFlags) + "/" + std::to_string(sender.lspAttributes.length) + " "
                        : "- ";
        return text;
    }
};
} // namespace

TEST_F(DecodeResvTest, EveryObjectIsReadAndSentOnUnchanged)
{
    const std::string objects = kKeys +
                                "00080f01 0a000009\n" // RESV_CONFIRM
                                "0008c301 0a000002\n" // NOTIFY_REQUEST
                                "0008c401 80000001\n" // ADMIN_STATUS
                                + kUnknown + kFf + kFlowSpec + kFilter + kLabel + kRro;
    ASSERT_EQ(DecodeResv(objects), "ok");
    EXPECT_EQ(SentOn(), objects);
    EXPECT_EQ(msg.ipTtl, 64);
    EXPECT_EQ(msg.head.sendTtl, 63);
    EXPECT_EQ(msg.ipHeadLength, 20u);
    ASSERT_EQ(DecodeResv(objects), "ok");
    EXPECT_EQ(msg.srcAddr, 0x0A000102u);
    EXPECT_EQ(msg.dstAddr, 0x0A000009u);
}

TEST_F(DecodeResvTest, SendersAndTheirLeaves)
{
    const std::string flow = kFlowSpec + kFilter + kLabel;
    const std::string p2mp = kP2mpSession + kHop + kTime + kSe + kFlowSpec + kP2mpFilter + kLabel;
    const std::string srro = "000cc902 01080a00 02022000\n";
    struct {
        const char *name;
        std::string objects;
        std::string flows;
    } const rows[] = {
        {"fixed filter", kKeys + kFf + flow + kFlowSpec + kOtherFilter + "00081002 00000012",
         "1500[3/17 a000009]1500[4/18 a000009]"},
        {"shared", kKeys + kSe + flow + kOtherFilter + kLabel + kFilter + kLabel,
         "1500[3/17 a000009, 4/17 a000009, 3/17 a000009]"},
        {"largest label", kKeys + kFf + kFlowSpec + kFilter + "00081001 000fffff", "1500[3/1048575 a000009]"},
        {"only five bits tell the style", kKeys + "00080801 0000002a" + flow, "1500[3/17 a000009]"},
        {"objects between style and descriptors, empty ones", kKeys + kFf + "00080f01 0a000009 00040901" + flow,
         "1500[3/17 a000009]"},
        {"not in a Resv", kKeys + kError + kSender + kFf + flow, "1500[3/17 a000009]"},
        {"second recorded route", kKeys + kFf + flow + kRro + "000c1501 01080a00 09092001", "1500[3/17 a000009*]"},
        {"one leaf", p2mp + kRro + "00083201 0a000009", "1500[3/17 a000009*]"},
        {"three leaves, two with a route",
         p2mp + kRro + "00083201 0a000009 00083201 0a00000a 00083201 0a00000b" + srro + srro,
         "1500[3/17 a000009* a00000a a00000b*]"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(DecodeResv(row.objects), "ok");
        EXPECT_EQ(Flows(), row.flows);
    }

    // The status of a leaf is its own.
    ASSERT_EQ(DecodeResv(p2mp + "00083201 0a000009 0008c401 00000001 00083201 0a00000a 0008c401 00000002"), "ok");
    EXPECT_FALSE(RSVP_IsPresent(&msg, RSVP_HAS_ADMIN_STATUS));
    const auto &leaves = RSVP_ListFirst(RSVP_ListFirst(msg.resv.flowList)->filterList)->s2lList;
    EXPECT_EQ(RSVP_ListFirst(leaves)->adminStatus, 1u);
    EXPECT_EQ(RSVP_ListLast(leaves)->adminStatus, 2u);
}

TEST_F(DecodeResvTest, AttributesOfTheMessageAndOfASender)
{
    const std::string senders = kFlowSpec + kFilter + kLabel + kAttributes + kOtherFilter + kLabel;
    struct {
        const char *name;
        std::string objects;
        std::string attributes;
        uint32_t unknown; // kept and sent on as they are
    } const rows[] = {
        {"of a sender", kKeys + kSe + senders, "400000/12 - ", 0},
        {"of each sender", kKeys + kSe + senders + kOtherAttributes, "400000/12 10/20 ", 0},
        {"of a sender, twice", kKeys + kSe + senders + kAttributes + kOtherAttributes, "400000/12 400000/12 ", 1},
        {"of the message", kKeys + kOtherAttributes + kSe + senders, "10/20 10/20 ", 1},
        {"of the message, twice", kKeys + kOtherAttributes + kAttributes + kSe + senders, "10/20 10/20 ", 2},
        {"another C-Type", kKeys + kSe + senders + "000cc502 00010008 00000001", "400000/12 - ", 1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(DecodeResv(row.objects), "ok");
        EXPECT_EQ(Attributes(), row.attributes);
        EXPECT_EQ(RSVP_SListSize(msg.unknownList), row.unknown);
    }
    struct {
        const char *name;
        std::string object;
        const char *log;
    } const refused[] = {
        {"without flags", "000cc501 00020008 00000005", "sub len exceed the total length."},
        {"no TLV", "0008c501 00000000", "ObjLen is not correct."},
        {"TLV without a value", "000cc501 00010004 00000005", "sub obj len is not correct."},
        {"TLV past the end", "000cc501 0001000c 00000005", "sub len exceed the total length."},
        {"a second one without flags", kAttributes + "000cc501 00020008 00000005", "sub len exceed the total length."},
    };
    for (const auto &row : refused) {
        SCOPED_TRACE(row.name);
        logs.Clear();
        EXPECT_EQ(DecodeResv(kKeys + kFf + kFlowSpec + kFilter + kLabel + row.object), "drop");
        EXPECT_NE(Traces({row.log}), "");
    }
}

TEST_F(DecodeResvTest, Refusals)
{
    const std::string flow = kFlowSpec + kFilter + kLabel;
    std::string senders = kFlowSpec; // 257 of them, so that a narrow count would equal that of the one label
    for (int i = 0; i < 257; i++)
        senders += kFilter;
    const std::string badFlowSpec = "00240902 00000007 05000007 7f000005 447a0000 44fa0000 453b8000 00000001 000005dc";
    struct {
        const char *name;
        std::string objects;
        std::string outcome;
        const char *recorded; // kind of bad packet
        const char *log;
    } const rows[] = {
        {"nothing", "", "drop", "Style-Error", "unknow style:0."},
        {"bad head", kKeys + "00060801 0000", "drop", "Unsupport-Object",
         "Error object length(Length = 6) while decode resv msg."},
        {"nothing behind style", kKeys + kFf, "drop", "-", "wrong buffer len, len=0"},
        {"no flowspec", kKeys + kFf + kFilter, "drop", "Length-Error", "wrong buffer len, len=0"},
        {"bad head in front of the flowspec", kKeys + kFf + kFilter + "00060902 0000", "drop", "Unsupport-Object",
         "invalid obj length: 6"},
        {"no refresh period", kSession + kHop + kFf + flow, "drop", "Style-Error",
         "some indispensability objects absencent[0x80383]"},
        {"wildcard", kKeys + "00080801 00000011" + flow, "drop", "C_Type-Error Style-Error", "can't support WF style"},
        {"style C-Type", kKeys + "00080802 0000000a" + flow, "drop", "C_Type-Error Style-Error",
         "unkown style ctype, ctype = 2"},
        {"style cut", kKeys + "00040801" + flow, "drop, unknown-class(LABEL 1)", "Unsupport-Object Style-Error",
         "unknow style:0."},
        {"flowspec in front of style", kKeys + flow + kFf + flow, "drop, unknown-class(LABEL 1)", "Unsupport-Object",
         "Decode ERR! ERR_CODE = 13"},
        {"label behind flowspec", kKeys + kFf + kFlowSpec + kLabel, "drop", "Style-Error",
         "Failed to get last FilterSpec Node"},
        {"two shared flowspecs", kKeys + kSe + flow + flow, "drop", "Resv-FlowSpec-Number-Error",
         "Error flow spec counter(counter = 1)"},
        {"bad flowspec", kKeys + kFf + badFlowSpec, "drop, answer 21/3", "FlowSpec_Object_Bad_Error Style-Error",
         "bad Flowspec"},
        {"flowspec without sender", kKeys + kFf + flow + kFlowSpec, "drop", "-",
         "FILTER_SPEC nums = 0, FLOWSPEC nums = 2"},
        {"sender without label", kKeys + kFf + flow + kFlowSpec + kFilter, "drop", "-", "(1 != 2)."},
        {"257 senders, one label", kKeys + kSe + senders + kLabel, "drop", "-", "(1 != 257)."},
        {"three bytes too many", kKeys + kFf + flow + "000801", "drop", "Length-Error",
         "while decode Flowdescriptor obj"},
        {"past the end", kKeys + kFf + flow + "000c1001 00000012", "drop", "Length-Error",
         "(length = 12) while decode Flowdescriptor"},
        {"label above 20 bits", kKeys + kFf + kFlowSpec + kFilter + "00081001 00100000", "drop, answer 24/6",
         "Style-Error", "value = 0x100000"},
        {"label C-Type", kKeys + kFf + kFlowSpec + kFilter + "00081003 00000011", "drop, unknown-ctype(LABEL 3)",
         "C_Type-Error Style-Error", "(type = 3)"},
        {"unknown class", kKeys + kFf + flow + "00087001 00000000", "drop, unknown-class(112 1)", "Unsupport-Object",
         "Decode flowdescriptor failed"},
        {"secondary route of the only leaf",
         kP2mpSession + kHop + kTime + kSe + kFlowSpec + kP2mpFilter + kLabel + "000cc902 01080a00 02022000", "drop",
         "-", "Decode flowdescriptor failed"},
        {"status of a leaf, but P2P", kKeys + kFf + flow + "0008c401 00000001", "drop", "-",
         "Decode flowdescriptor failed"},
        {"confirmation asked for twice", kKeys + "00080f01 0a000009" + kFf + flow + "00080f01 0a000009", "drop",
         "C_Type-Error", "repeat process resvconf object."},
        {"confirmation C-Type", kKeys + "00080f02 0a000009" + kFf + flow, "drop, unknown-ctype(RESV_CONFIRM 2)",
         "C_Type-Error", "unknown resvconf ctype"},
        {"confirmation to a group", kKeys + "00080f01 e0000001" + kFf + flow, "drop", "C_Type-Error",
         "wrong resvconf ip addr"},
        {"confirmation to nobody", kKeys + "00080f01 00000000" + kFf + flow, "ok", "-", "wrong resvconf ip addr"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        logs.Clear();
        StartRecording(RSVP_MSG_RESV, local);
        EXPECT_EQ(DecodeResv(row.objects), row.outcome);
        EXPECT_EQ(Recorded(local), row.recorded);
        EXPECT_NE(Traces({row.log}), "");
    }
}

TEST_F(DecodeResvTest, ConfirmationKeepsTheKeys)
{
    const std::string flow = kFlowSpec + kFilter;
    const std::string confirmation = kSession + kError + "00080f01 0a000009" + kSe;
    struct {
        const char *name;
        std::string objects;
        std::string outcome;
        const char *recorded; // kind of bad packet
    } const rows[] = {
        {"with all that leads", kIntegrity + kAck + kMessageId + confirmation + flow, "ok", "-"},
        {"identifier behind session", kSession + kMessageId + kSe + flow, "fail", "-"},
        {"bad head", kSession + "00060801 0000", "fail", "Length-Error"},
        {"nothing behind style", confirmation, "fail", "-"},
        {"no flowspec", confirmation + kFilter, "drop", "Length-Error"},
        {"no sender", confirmation + kFlowSpec, "fail", "-"},
        {"no session", kSe + flow, "fail", "-"},
        {"nothing", "", "fail", "-"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        StartRecording(RSVP_MSG_RESVCONF, local);
        EXPECT_EQ(Decode(RSVP_MSG_RESVCONF, row.objects), row.outcome);
        EXPECT_EQ(Recorded(local), row.recorded);
    }
    ASSERT_EQ(Decode(RSVP_MSG_RESVCONF, kMessageId + confirmation + flow), "ok");
    EXPECT_EQ(msg.resvConf.messageId.id, 7u);
    EXPECT_EQ(msg.resvConf.confirmReceiver, 0u);
    EXPECT_EQ(Flows(), "1500[3/0 a000009]");
}

namespace
{
const std::string kRichResv = kKeys + kAttributes + "00080f01 0a000009\n" + kUnknown + kFf + kFlowSpec + kFilter +
                              kLabel + "00181501 01080a00 01022000 220c0000 00000001 00000002\n" + kFlowSpec +
                              kOtherFilter + kLabel;
const std::string kRichP2mpResv = kP2mpSession + kHop + kTime + kSe + kFlowSpec + kP2mpFilter + kLabel + kAttributes +
                                  kRro + "00083201 0a000009 00083201 0a00000a 000cc902 01080a00 02022000";
} // namespace

TEST_F(DecodeResvTest, SpoiledPacketsAreReadWithinTheirBounds)
{
    for (const std::string &objects : {kRichResv, kRichP2mpResv}) {
        ASSERT_EQ(DecodeResv(objects), "ok");
        Spoil(RSVP_MSG_RESV, objects);
    }
    Spoil(RSVP_MSG_RESVCONF, kMessageId + kSession + kSe + kFlowSpec + kFilter);
}

TEST_F(DecodeResvTest, ShortageOfMemoryLosesNothing)
{
    ForEachFailedAllocation([&] {
        bool isWhole = DecodeResv(kRichResv) == "ok" && Attributes() == "400000/12 400000/12 ";
        Clear(0);
        return isWhole ? 0u : 1u;
    });
}
