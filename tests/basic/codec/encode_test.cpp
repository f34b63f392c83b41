// Every message and object that this router sends, against bytes written by hand from the layouts.
#include "basic/codec/rsvp_bas_encode.h"

#include "basic/codec/rsvp_bas_encdec_auth.h"
#include "basic/codec/rsvp_bas_encdec_hello.h"
#include "basic/codec/rsvp_bas_encode_obj.h"
#include "basic/codec/rsvp_bas_encode_path.h"
#include "basic/codec/rsvp_bas_encode_resv.h"
#include "basic/codec/rsvp_bas_encode_send.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"
#include "platform/secrets.h"
#include "platform/sim/secrets.h"
#include "tests/basic/codec/codec_test.h"

namespace
{
// As words: 00000007, 01000006 and 7f000005 are the three headers, followed by 1000, 2000 and 3000
// as floats, then 1 and 1500. AddFlow puts another service into the second header.
constexpr RSVP_TOKEN_BUCKET_S kBucket{{0, 0, 7}, {1, 0, 6}, {127, 0, 5}, 1000, 2000, 3000, 1, 1500};
// On the wire the first four numbers share two words, 000105dc and 00020018, and the bandwidths
// follow as floats.
constexpr RSVP_ETHERNET_TSPEC_S kEthernet{1, 1500, 2, 24, 0, 0, 0, 1000, 2000, 3000, 0};

// Tests fill msg by hand, mark what is present, and compare the encoded packet as text, one line
// for each header or object. Lists and routes hung into msg are released with it by the
// destructor, so a test must not free them as well. Some tests call a single object's encoder with
// buffer and length instead.
class EncodeTest : public CodecTest
{
  protected:
    RSVP_COMM_MSG_S msg = {};

    ~EncodeTest() override { RSVP_FreeCommStruct(&msg, 0, local); }

    // Initialises msg without releasing what it held, so a test that starts twice with lists in
    // place calls RSVP_FreeCommStruct in between.
    void Start(uint8_t msgType)
    {
        EXPECT_EQ(RSVP_InitCommStruct(&msg, msgType, local), 0u);
        msg.srcAddr = 0x0A000001;
        msg.dstAddr = 0x0A000009;
        // 64 here and 63 below differ, so that the TTL of the IP header, 0x40, cannot be mistaken
        // for that of the common header, 0x3f.
        msg.ipTtl = 64;
        msg.head.versionFlags = 0x10;
        msg.head.sendTtl = 63;
    }
    // A filled field is often not enough: many objects are written only when their mark is set.
    // Some follow their own value instead, as the tests of PathErr and PathTear show.
    void Mark(std::initializer_list<uint32_t> objects)
    {
        for (uint32_t object : objects)
            RSVP_MarkPresent(&msg, object);
    }

    // A Path with its mandatory objects and a leaf.
    void StartPath(uint8_t msgType = RSVP_MSG_PATH, uint8_t sessionCType = RSVP_SESSION_P2P)
    {
        Start(msgType);
        // Replaces the whole word, so marks for optional objects have to be set after this call.
        msg.mask.words[0] = RSVP_PATH_MANDATORY;
        msg.path.session = {sessionCType, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
        msg.path.hop = {1, 0, 0, 0x0A000102, 7, 0};
        msg.path.refreshPeriod = 30000;
        // A point-to-multipoint sender is 20 bytes long instead of 12, with a sub-group originator
        // and number behind the LSP ID.
        bool isP2mp = sessionCType == RSVP_SESSION_P2MP;
        msg.path.senderTemplate = isP2mp ? RSVP_SENDER_TEMPLATE_KEY_S{12, {}, 0x0A000001, 3, 8, 0x0A000002}
                                         : RSVP_SENDER_TEMPLATE_KEY_S{7, {}, 0x0A000001, 3, 0, 0};
        msg.path.senderTspec.cType = RSVP_TSPEC_INTSERV;
        msg.path.senderTspec.bucket = kBucket;
        msg.path.labelRequest = {1, 0, 0, 0, 0, 0x0800};
        AddLeaf(msg.path.s2lList, 0x0A000009, nullptr);
    }

    // Appends a flow with one sender and returns the sender, so that a test can hang leaves or
    // attributes on it. The list takes over the flow, and the flow its filter.
    RSVP_FILTER_SPEC_NODE_S *AddFlow(RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> &list, uint8_t service)
    {
        auto *flow = New<RSVP_FLOW_DESC_NODE_S>();
        flow->flowSpec.cType = RSVP_TSPEC_INTSERV;
        flow->flowSpec.bucket = kBucket;
        flow->flowSpec.bucket.service.service = service;
        // Filled for each service, but these three values reach the packet only with service 2;
        // service 5 ends after the token bucket.
        flow->flowSpec.guaranteed = {130, 0, 2};
        flow->flowSpec.guaranteedRate = 1000;
        flow->flowSpec.slack = 9;
        RSVP_ListPushBack(list, flow);
        auto *filter = New<RSVP_FILTER_SPEC_NODE_S>();
        filter->filterSpec = {7, {}, 0x0A000001, 3, 0, 0};
        filter->label = {1, 17};
        RSVP_ListPushBack(flow->filterList, filter);
        return filter;
    }
    RSVP_FILTER_SPEC_NODE_S *StartResv(uint8_t msgType, uint8_t style = RSVP_STYLE_SE)
    {
        Start(msgType);
        // Set as a whole, as in StartPath, so Mark comes afterwards.
        msg.mask.words[0] = 0x8038B; // SESSION, RSVP_HOP, TIME_VALUES, STYLE, FLOWSPEC, FILTER_SPEC, LABEL
        msg.resv.session = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
        msg.resv.hop = {1, 0, 0, 0x0A000102, 7, 0};
        msg.resv.refreshPeriod = 30000;
        msg.resv.style = {0, style, 0};
        return AddFlow(msg.resv.flowList, 5);
    }

    // Expected objects, one line each, joined in the order in which the encoder must write them.
    static constexpr char kSession[] = "00100107 0a000009 00000005 0a000001\n";
    static constexpr char kP2mpSession[] = "0010010d 0a000009 00000005 0a000001\n";
    static constexpr char kHop[] = "000c0301 0a000102 00000007\n";
    static constexpr char kTime[] = "00080501 00007530\n";
    static constexpr char kSender[] = "000c0b07 0a000001 00000003\n";
    static constexpr char kFilter[] = "000c0a07 0a000001 00000003\n";
    // 1000, 2000 and 3000 as floats, 1 and 1500
    static constexpr char kTspec[] =
        "00240c02 00000007 01000006 7f000005 447a0000 44fa0000 453b8000 00000001 000005dc\n";
    static constexpr char kFlowspec[] =
        "00240902 00000007 05000006 7f000005 447a0000 44fa0000 453b8000 00000001 000005dc\n";
    static constexpr char kLabelRequest[] = "00081301 00000800\n";
};
} // namespace

TEST_F(EncodeTest, PathCarriesItsObjectsInTheirOrder)
{
    StartPath();
    RSVP_PATH_PART_S &path = msg.path;
    // The second hop's 0x81 is type 1 with the loose bit on top, and goes out as 81080a00.
    RSVP_ListFirst(path.s2lList)->ero = NewEro({EroHop(0x0A000102),
                                                EroHop(0x0A000009, 0x81),
                                                {.type = 3, .labelFlags = 0x80, .labelCType = 2, .label = 0x11},
                                                {.type = 64, .pathKey = 0x1234, .pceId = 0x0A000005}});
    path.xro = RSVP_NewRoute<RSVP_XRO_INFO_S>(RSVP_MEM_SIGNAL, 1, local);
    path.xro->entries[0] = {1, 0x80, 1, 1, 0x0A010000, 16};
    // The last 5 is the length of the name. "LSP-1" is padded with three zeros, so the object has
    // 4 + 4 + 8 = 16 bytes.
    path.sessionAttr.head = {7, {}, 0, 0, 0, 7, 6, 5, 5};
    std::copy_n("LSP-1", 5, path.sessionAttr.name);
    path.lspType = 2;
    path.orluAbility = 1;
    // The 99 is written as it stands, 00000063, while the object length 0x30 is counted from the
    // content: 4 for the head, 4 for this word, 4 + 4 * 8 for the general part and 4 for
    // controlled load.
    path.adspec.words = 99; // the object's own length is what counts
    path.adspec.general = {1, 0, 8};
    path.adspec.generalParams[0] = {{4, 0, 1}, 1};
    path.adspec.generalParams[1] = {{6, 0, 1}, 0x49989680};
    path.adspec.generalParams[2] = {{8, 0, 1}, 0};
    path.adspec.generalParams[3] = {{10, 0, 1}, 1500};
    path.adspec.hasControlledLoad = 1;
    path.adspec.controlledLoad = {5, 0, 0};
    // The third hop, of type 34, is not written: the object ends after two hops, with 4 + 8 + 8 =
    // 20 bytes.
    path.rro = NewRro({RroHop(0x0A000101, 0x20), {.type = 3, .flags = 1, .labelCType = 1, .label = 17}, {.type = 34}});
    path.fastReroute = {7, 6, 16, 2, 1000, 1, 2, 4};
    path.detour = RSVP_NewRoute<RSVP_DETOUR_INFO_S>(RSVP_MEM_DETOUR, 1, local); // gives way to FAST_REROUTE
    // The 9 does not appear in the expected words.
    path.protection = {2, 4, 9, 16, 2, {}, 5};
    path.classType = {1, 3, 0, {}};
    path.pathCheck = {0x11, 0x22, 3};
    AddUnknown(&msg, 210, 8);
    // Marked but missing below are DETOUR, and the upstream label, notify request and admin
    // status, which do not go out in a session without the GMPLS flag.
    Mark({RSVP_HAS_ERO, RSVP_HAS_XRO, RSVP_HAS_SESSION_ATTRIBUTE, RSVP_HAS_LSP_TYPE, RSVP_HAS_DIAGNOSE, RSVP_HAS_ADSPEC,
          RSVP_HAS_RRO, RSVP_HAS_FAST_REROUTE, RSVP_HAS_DETOUR, RSVP_HAS_PROTECTION, RSVP_HAS_CLASSTYPE,
          RSVP_HAS_PATH_CHECK, RSVP_HAS_UPSTREAM_LABEL, RSVP_HAS_NOTIFY_REQUEST, RSVP_HAS_ADMIN_STATUS});

    // 46 is an IP header of six words, the last being the router alert 94040000. The lengths fit
    // together: 0x148 from the common header on and 24 bytes of IP header give 0x160. Both
    // checksums are still 0, as they are filled in at transmission.
    EXPECT_EQ(Encode(&msg), std::string("46c00160 00000000 402e0000 0a000001 0a000009 94040000\n"
                                        "10010000 3f000148\n") +
                                kSession + kHop + kTime +
                                "00241401 01080a00 01022000 81080a00 00092000 03088002 00000011 40081234 0a000005\n"
                                "000ce801 81080a01 00001001\n" +
                                kLabelRequest + "0010cf07 07060505 4c53502d 31000000\n" + kSender + kTspec +
                                "0008c7c7 00000002\n" // LSP type
                                "0008ffff 01000000\n" // ORLU ability
                                "0008d203 dededede\n" // the unknown object
                                "00300d02 00000063 01000008 04000001 00000001 06000001 49989680 08000001 00000000 "
                                "0a000001 000005dc 05000000\n"
                                "00141501 01080a00 01012020 03080101 00000011\n"
                                "0018cd01 07061002 447a0000 00000001 00000002 00000004\n"
                                "000c2502 02040010 00000005\n"
                                "00084201 00000003\n"
                                "001cfe01 4b5a4b5a 000c0001 00000011 00000022 00080002 00000003\n");
}

TEST_F(EncodeTest, GmplsPathGoesWithoutRouterAlertAndWithItsOwnObjects)
{
    StartPath();
    RSVP_PATH_PART_S &path = msg.path;
    // This flag alone decides on the short IP header, 45 without router alert, and lets out the
    // three objects that the test before does not get.
    path.session.flags = RSVP_SESSION_GMPLS;
    // C-Type 3 adds a part of 8 bytes behind the handle, 00010008 0a000202, so the object has 20
    // bytes instead of 12.
    path.hop = {3, 0, 1, 0x0A000102, 7, 0x0A000202};
    path.senderTspec.cType = RSVP_TSPEC_ETHERNET;
    path.senderTspec.ethernet = kEthernet;
    path.labelRequest = {4, 8, 125, 0, 0, 33};
    path.upstreamLabel = {2, 0x12345678};
    path.notifyNode = 0x0A000001;
    // Only the bits 0x80000007 go out; the others are dropped.
    path.adminStatus = 0xFFFFFFFF;
    // The 99 is not used, and the lengths are counted anew: the text part has 4 + 3 = 7 without
    // padding, the element 4 + 4 + 4 = 12 with it, and the object 20.
    path.policy = {2, 99, 8, 0, {7, 1, 2}, {'a', 'b', 'c'}};
    // Class types without bandwidth are skipped, so only number 1 with its 1000 becomes an entry.
    path.classType = {2, 2, 0, {0, 1000, 0}};
    Mark({RSVP_HAS_UPSTREAM_LABEL, RSVP_HAS_NOTIFY_REQUEST, RSVP_HAS_ADMIN_STATUS, RSVP_HAS_POLICY_DATA,
          RSVP_HAS_CLASSTYPE});

    EXPECT_EQ(Encode(&msg), std::string("45c000b4 00000000 402e0000 0a000001 0a000009\n"
                                        "10010000 3f0000a0\n") +
                                kSession + "00140303 0a000102 00000007 00010008 0a000202\n" + kTime +
                                "00081304 087d0021\n" + kSender +
                                "00200c06 000105dc 00020018 00000000 447a0000 44fa0000 453b8000 00000000\n"
                                "00082302 12345678\n"
                                "0008c301 0a000001\n"
                                "0008c401 80000007\n"
                                "00140e01 00080000 000c0002 00070102 61626300\n"
                                "000c7c01 01000801 447a0000\n");
}

TEST_F(EncodeTest, PolicyPasswordIsOpenedForThePacketAlone)
{
    // The text is kept encrypted and must appear in the packet as "secret". Its part has 4 + 6 =
    // 10 bytes, or 0x0a, and padding to 8 text bytes makes the element 16 and the object 24.
    std::string storedText = EncryptSecret("secret", CRYPT_LABEL_POLICY);
    const RSVP_POLICY_DATA_S policy{
        .elementType = 2, .dataOffset = 8, .password = {10, 2, 1}, .passwordText = storedText.data()};
    EXPECT_EQ(RSVP_EncGmplsPolicyObjProc(&policy, buffer.data(), &length, local), 0u);
    EXPECT_EQ(Words(buffer.data(), length), "00180e01 00080000 00100002 000a0201 73656372 65740000\n");

    // The counter adds up from call to call, so it starts at 0 again for each object.
    length = 0;
    // With isPasswordPlain set the text goes out as it is, even though it begins like an encrypted
    // one.
    char receivedText[] = "$1$from";
    const RSVP_POLICY_DATA_S received{
        .elementType = 2, .dataOffset = 8, .password = {11, 2, 1}, .passwordText = receivedText, .isPasswordPlain = 1};
    EXPECT_EQ(RSVP_EncGmplsPolicyObjProc(&received, buffer.data(), &length, local), 0u) << "nothing to open";
    EXPECT_EQ(Words(buffer.data(), length), "00180e01 00080000 00100002 000b0201 24312466 726f6d00\n");

    length = 0;
    // policy still points at the buffer of storedText, so the new text must fit there without a
    // new allocation. The call fails, but the object left behind is well formed with an empty
    // password: part 4, element 8, object 16.
    storedText = "not encrypted"; // a whole object is left all the same
    EXPECT_EQ(RSVP_EncGmplsPolicyObjProc(&policy, buffer.data(), &length, local), RSVP_ERR);
    EXPECT_EQ(Words(buffer.data(), length), "00100e01 00080000 00080002 00040201\n");
}

TEST_F(EncodeTest, P2mpPathDescribesEachLeafAndTheFirstRouteOnce)
{
    StartPath(RSVP_MSG_PATH, RSVP_SESSION_P2MP);
    // With the mark below, the first leaf's route becomes the message's own ERO, so no route
    // follows that leaf. The second leaf's route stands behind its destination, as class c8.
    RSVP_ListFirst(msg.path.s2lList)->ero = NewEro({EroHop(0x0A000102)});
    // Belongs to this leaf alone: its admin status follows its route, before the next destination.
    AddLeaf(msg.path.s2lList, 0x0A00000A, NewEro({EroHop(0x0A000103)}))->adminStatus = 0x80000001;
    AddLeaf(msg.path.s2lList, 0x0A00000B, nullptr)->trafficOper = 2;
    Mark({RSVP_HAS_ERO});

    EXPECT_EQ(Encode(&msg), std::string("46c000c4 00000000 402e0000 0a000001 0a000009 94040000\n"
                                        "10010000 3f0000ac\n") +
                                kP2mpSession + kHop + kTime + "000c1401 01080a00 01022000\n" + kLabelRequest +
                                "00140b0c 0a000001 00000003 0a000002 00000008\n" + kTspec +
                                "00083201 0a000009\n"
                                "00083201 0a00000a\n"
                                "000cc802 01080a00 01032000\n"
                                "0008c401 80000001\n"
                                "00083201 0a00000b\n"
                                "0008fffe 00000002\n");
}

TEST_F(EncodeTest, RecoveryPathCarriesItsLabelAndLendsItsRecordedRoute)
{
    StartPath(RSVP_MSG_RECOVERY_PATH);
    RSVP_RRO_INFO_S *rro = NewRro({RroHop(0x0A000101)});
    // Encoding sets path.rro to null, so releasing the message does not touch the route. The test
    // keeps its own pointer, lends the route twice and frees it at the end.
    msg.path.rro = rro;
    msg.path.recoveryLabel = 17;
    Mark({RSVP_HAS_RRO, RSVP_HAS_RECOVERY_LABEL});
    EXPECT_EQ(Encode(&msg), std::string("45c0008c 00000000 402e0000 0a000001 0a000009\n"
                                        "101e0000 3f000078\n") +
                                kSession + kHop + kTime + kLabelRequest + kSender + kTspec +
                                "00082201 00000011\n"
                                "000c1501 01080a00 01012000\n");
    EXPECT_EQ(msg.path.rro, nullptr);

    msg.path.rro = rro;
    // The encoder gives up early here, and must still let go of the lent route, or the destructor
    // would release it a second time.
    msg.head.sendTtl = 0; // also when nothing is encoded
    EXPECT_EQ(Encode(&msg), "fail");
    EXPECT_EQ(msg.path.rro, nullptr);
    RSVP_Free(&rro, local);
}

TEST_F(EncodeTest, CompatibleLspTypeNamesItsEnterprise)
{
    // The second argument 1 picks this form: 12 bytes with the enterprise code in front of the
    // type. The usual form is 8 bytes of class c7 without it.
    local->codec.enterpriseCode = 5;
    EXPECT_EQ(RSVP_EncLspTypeObjProc(2, 1, buffer.data(), &length, local), 0u);
    EXPECT_EQ(Words(buffer.data(), length), "000cfffd 00000005 00000002\n");
}

TEST_F(EncodeTest, OrluAbilityIsLeftOutOnce)
{
    StartPath();
    msg.path.orluAbility = 1;
    // Holds for a single message: the first Encode leaves the object out and resets this, so the
    // second, with nothing else changed, writes it.
    msg.path.orluControl = 1;
    Mark({RSVP_HAS_DIAGNOSE});
    EXPECT_EQ(Encode(&msg).find("0008ffff"), std::string::npos);
    EXPECT_NE(Encode(&msg).find("0008ffff 01000000"), std::string::npos);
}

TEST_F(EncodeTest, PathIsRefusedForWhatItMustHave)
{
    struct {
        const char *name;
        // A plain function pointer is enough, since the lambdas capture nothing. Each gets a good
        // Path and breaks one thing in it.
        void (*spoil)(RSVP_PATH_PART_S &path, RSVP_COMM_MSG_S &msg);
        const char *trace;
        size_t assertions;
    } const rows[] = {
        {"no TTL", [](auto &, auto &m) { m.head.sendTtl = 0; }, "rsvp msg ttl is zero\n", 0},
        {"no label request", [](auto &, auto &m) { m.mask.words[0] &= ~uint32_t{RSVP_HAS_LABEL_REQUEST}; },
         "rsvp msg miss object, mask is\n", 0},
        {"session C-Type", [](auto &p, auto &) { p.session.cType = 9; }, "RSVP_COMMON_ERR_PROC[260]!\n", 0},
        {"hop address", [](auto &p, auto &) { p.hop.address = 0x7F000001; }, "RSVP_COMMON_ERR_PROC[258]!\n", 0},
        {"refresh period 0", [](auto &p, auto &) { p.refreshPeriod = 0; }, "RSVP_COMMON_ERR_PROC[241]!\n", 0},
        {"route that is not there", [](auto &, auto &m) { RSVP_MarkPresent(&m, RSVP_HAS_ERO); }, "", 1},
        {"priority 8",
         [](auto &p, auto &m) {
             // Priorities run from 0 to 7, so 8 is the first one refused.
             p.fastReroute.setupPriority = 8;
             RSVP_MarkPresent(&m, RSVP_HAS_FAST_REROUTE);
         },
         "RSVP_COMMON_ERR_PROC[247]!\n", 0},
        {"too many parameters",
         [](auto &p, auto &m) {
             p.adspec.general.service = 1;
             p.adspec.hasControlledLoad = 1;
             p.adspec.controlledLoadCount = 5;
             RSVP_MarkPresent(&m, RSVP_HAS_ADSPEC);
         },
         "RSVP_COMMON_ERR_PROC[243]!\n", 0},
    };
    // The traces that are compared below come only with this switch.
    local->frame.debugSwitch = RSVP_DBG_ERROR;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        StartPath();
        row.spoil(msg.path, msg);
        // Setting up the message may leave traces too, and only those of Encode count.
        logs.Clear();
        EXPECT_EQ(Encode(&msg), "fail");
        EXPECT_EQ(Traces({"rsvp msg ttl is zero", "rsvp msg miss object, mask is", "RSVP_COMMON_ERR_PROC[260]!",
                          "RSVP_COMMON_ERR_PROC[258]!", "RSVP_COMMON_ERR_PROC[241]!", "RSVP_COMMON_ERR_PROC[247]!",
                          "RSVP_COMMON_ERR_PROC[243]!"}),
                  row.trace);
        // Read for each row, so one row's assertion is not counted for the next. Only the missing
        // route raises one, and it gives no trace of those listed.
        EXPECT_EQ(TakeAssertions(), row.assertions);
        // Must come before the next StartPath, which would lose the leaf and the other allocations
        // of this row.
        RSVP_FreeCommStruct(&msg, 0, local);
    }
}

TEST_F(EncodeTest, ResvCarriesItsFirstFlowDescriptor)
{
    RSVP_FILTER_SPEC_NODE_S *filter = StartResv(RSVP_MSG_RESV);
    // Would show as a FLOWSPEC with 02000006 in its third word; only the first descriptor of the
    // list may go out.
    AddFlow(msg.resv.flowList, 2); // stays behind
    // In a point-to-point session the leaf gives only its route, as the message's RRO. Its
    // destination is not written.
    AddLeaf(filter->s2lList, 0x0A000009, NewRro({RroHop(0x0A000201)}));
    filter->lspAttributes.attrFlags = 0x00400000;
    msg.resv.confirmReceiver = 0x0A000009;
    msg.resv.adminStatus = 4;
    msg.resv.notifyNode = 0x0A000001;
    AddUnknown(&msg, 210, 8);
    // The order of the marks has no influence: the notify request goes out before the admin
    // status.
    Mark(
        {RSVP_HAS_RESV_CONFIRM, RSVP_HAS_ADMIN_STATUS, RSVP_HAS_NOTIFY_REQUEST, RSVP_HAS_RRO, RSVP_HAS_LSP_ATTRIBUTES});

    EXPECT_EQ(Encode(&msg), std::string("45c000b8 00000000 402e0000 0a000001 0a000009\n"
                                        "10020000 3f0000a4\n") +
                                kSession + kHop + kTime +
                                "00080f01 0a000009\n"
                                "0008c301 0a000001\n"
                                "0008c401 00000004\n"
                                "0008d203 dededede\n"
                                "00080801 00000012\n" +
                                kFlowspec + kFilter +
                                "00081001 00000011\n"
                                "000cc501 00010008 00400000\n"
                                "000c1501 01080a00 02012000\n");
}

TEST_F(EncodeTest, P2mpResvDescribesEachLeaf)
{
    RSVP_FILTER_SPEC_NODE_S *filter = StartResv(RSVP_MSG_RESV, RSVP_STYLE_FF);
    msg.resv.session.cType = RSVP_SESSION_P2MP;
    filter->filterSpec = {12, {}, 0x0A000001, 3, 8, 0}; // the originator is not checked here
    // RSVP_HAS_RRO is not marked, and this first route stands in no expected line. The second
    // leaf's route goes out without a mark, behind its destination as class c9.
    AddLeaf(filter->s2lList, 0x0A000009, NewRro({RroHop(0x0A000201)}));
    AddLeaf(filter->s2lList, 0x0A00000A, NewRro({RroHop(0x0A000202)}));
    AddLeaf(filter->s2lList, 0x0A00000B, nullptr)->adminStatus = 1;
    // Service 2 adds three words with the rate and the slack, 82000002 447a0000 00000009, so the
    // FLOWSPEC grows from 36 to 48 bytes.
    RSVP_ListFirst(msg.resv.flowList)->flowSpec.bucket.service.service = 2;

    EXPECT_EQ(Encode(&msg), std::string("45c000c0 00000000 402e0000 0a000001 0a000009\n"
                                        "10020000 3f0000ac\n") +
                                kP2mpSession + kHop + kTime +
                                "00080801 0000000a\n"
                                "00300902 00000007 02000006 7f000005 447a0000 44fa0000 453b8000 00000001 000005dc "
                                "82000002 447a0000 00000009\n"
                                "00140a0c 0a000001 00000003 00000000 00000008\n"
                                "00081001 00000011\n"
                                "00083201 0a000009\n"
                                "00083201 0a00000a\n"
                                "000cc902 01080a00 02022000\n"
                                "00083201 0a00000b\n"
                                "0008c401 00000001\n");
}

TEST_F(EncodeTest, ResvWithoutServiceLeavesOutItsFlowspecAlone)
{
    (void)StartResv(RSVP_MSG_RESV);
    // The message is still sent: a FLOWSPEC without service is skipped and its filter follows the
    // style directly.
    RSVP_ListFirst(msg.resv.flowList)->flowSpec.bucket.service.service = 0;
    std::string text = Encode(&msg);
    EXPECT_EQ(text.find("00240902"), std::string::npos);
    EXPECT_NE(text.find(kFilter), std::string::npos);
}

TEST_F(EncodeTest, BadStoredAttributesLeaveNoGap)
{
    RSVP_FILTER_SPEC_NODE_S *filter = StartResv(RSVP_MSG_RESV);
    // A stored length of 10 is no multiple of four, so the object is dropped. The 8 zeroed bytes
    // belong to the filter and are released with the message.
    filter->lspAttributes = {0, 10, 197, 1, RSVP_NewArray<uint8_t>(RSVP_MEM_SIGNAL, 8, local)};
    Mark({RSVP_HAS_LSP_ATTRIBUTES});
    std::string text = Encode(&msg);
    // 18 characters are the last line with its line break, so the label ends the packet and
    // nothing stands behind it.
    EXPECT_EQ(text.substr(text.size() - 18), "00081001 00000011\n");

    // 12 is the head of 4 and the 8 stored bytes, and the same attributes now go out unchanged.
    filter->lspAttributes.length = 12;
    EXPECT_NE(Encode(&msg).find("000cc501 00000000 00000000\n"), std::string::npos);
}

TEST_F(EncodeTest, StyleSaysWhatAResvNeeds)
{
    (void)StartResv(RSVP_MSG_RESV);
    // With filter and label taken away only WF is still content; FF needs them. 0x13 is none of
    // the known styles and is refused whatever is present.
    msg.mask.words[0] &= ~uint32_t{RSVP_HAS_FILTER_SPEC | RSVP_HAS_LABEL};
    EXPECT_EQ(RSVP_CheckStyle(&msg, RSVP_STYLE_WF, local), 0u);
    EXPECT_EQ(RSVP_CheckStyle(&msg, RSVP_STYLE_FF, local), RSVP_ERR);
    EXPECT_EQ(RSVP_CheckStyle(&msg, 0x13, local), RSVP_ERR);
}

TEST_F(EncodeTest, ResvErrNamesTheReservationThatFailed)
{
    (void)StartResv(RSVP_MSG_RESVERR);
    msg.resv.errorSpec = {0x0A000005, 4, 24, 7};
    AddUnknown(&msg, 210, 8);
    // INTEGRITY is not encoded here but put in when the packet is sent, so Encode has to take its
    // mark away again.
    Mark({RSVP_HAS_ERROR_SPEC, RSVP_HAS_INTEGRITY});
    EXPECT_EQ(Encode(&msg), std::string("45c00084 00000000 402e0000 0a000001 0a000009\n"
                                        "10040000 3f000070\n") +
                                kSession + kHop +
                                "000c0601 0a000005 04180007\n"
                                "00080801 00000012\n" +
                                kFlowspec + kFilter + "0008d203 dededede\n");
    EXPECT_FALSE(RSVP_IsPresent(&msg, RSVP_HAS_INTEGRITY));
    // A ResvErr without its filter could not say which reservation failed, and the whole message
    // is refused.
    msg.mask.words[0] &= ~uint32_t{RSVP_HAS_FILTER_SPEC};
    EXPECT_EQ(Encode(&msg), "fail");
}

TEST_F(EncodeTest, PathErrCarriesReasonAndLabels)
{
    Start(RSVP_MSG_PATHERR);
    RSVP_PATHERR_PART_S &pathErr = msg.pathErr;
    pathErr.session = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
    pathErr.errorSpec = {0x0A000005, 0, 24, 6};
    pathErr.senderTemplate = {7, {}, 0x0A000001, 3, 0, 0};
    pathErr.senderTspec.cType = RSVP_TSPEC_INTSERV;
    pathErr.senderTspec.bucket = kBucket;
    // One entry with a range of labels: 16 and 99 go out as 00000010 and 00000063, and the object
    // has 4 + 4 + 8 = 16 bytes.
    pathErr.labelSets[2] = {2, 1, New<RSVP_LABEL_SET_ELEM_S>()};
    *pathErr.labelSets[2].elements = {1, 16, 1, 99};
    // Written below although its mark is not set: the LSR ID in it decides.
    pathErr.downReason = {0x0A000005, 0x0A000205, 0x05010003, 0};
    Mark({RSVP_HAS_SENDER_TSPEC, RSVP_HAS_LABEL_SET});
    std::string text = std::string("45c00088 00000000 402e0000 0a000001 0a000009\n"
                                   "10030000 3f000074\n") +
                       kSession + "000c0601 0a000005 00180006\n" + kSender + kTspec +
                       "00108201 02000001 00000010 00000063\n"; // both ends, or its receiver drops the PathErr
    EXPECT_EQ(Encode(&msg), text + "0010fcc5 0a000005 0a000205 05010003\n");

    // The reverse of the case above: the mark is set, but with LSR ID 0 the object is left out.
    pathErr.downReason.lsrId = 0;
    Mark({RSVP_HAS_DOWN_REASON});
    EXPECT_EQ(Encode(&msg).find("fcc5"), std::string::npos);
    msg.head.sendTtl = 0;
    EXPECT_EQ(Encode(&msg), "fail");
}

TEST_F(EncodeTest, PathTear)
{
    Start(RSVP_MSG_PATHTEAR);
    RSVP_PATHTEAR_PART_S &tear = msg.pathTear;
    tear.session = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
    tear.hop = {1, 0, 0, 0x0A000102, 7, 0};
    tear.senderTemplate = {7, {}, 0x0A000001, 3, 0, 0};
    tear.senderTspec.cType = RSVP_TSPEC_INTSERV;
    tear.senderTspec.bucket = kBucket;
    // Goes out as 0008ffff 03000000. No mark is set in this test at all, so a PathTear takes its
    // objects from the fields alone.
    tear.diagnoseFlag = 3;
    msg.head.sendTtl = 0; // not looked at
    std::string objects = std::string(kSession) + kHop + kSender + kTspec + "0008ffff 03000000\n";
    EXPECT_EQ(Encode(&msg), "46c00074 00000000 402e0000 0a000001 0a000009 94040000\n"
                            "10050000 0000005c\n" +
                                objects);
    // Takes only the router alert away: the IP header is 4 bytes shorter, 0x70 instead of 0x74,
    // and the objects stay the same.
    tear.session.flags = RSVP_SESSION_GMPLS;
    EXPECT_EQ(Encode(&msg), "45c00070 00000000 402e0000 0a000001 0a000009\n"
                            "10050000 0000005c\n" +
                                objects);
    // Neither the IntServ nor the Ethernet form, so the message is refused and not sent without
    // its TSPEC.
    tear.senderTspec.cType = 1;
    EXPECT_EQ(Encode(&msg), "fail");
}

TEST_F(EncodeTest, ResvTearCarriesNeitherLabelNorRoute)
{
    Start(RSVP_MSG_RESVTEAR);
    RSVP_RESVTEAR_PART_S &tear = msg.resvTear;
    tear.session = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
    tear.hop = {1, 0, 0, 0x0A000102, 7, 0};
    tear.style = {0, RSVP_STYLE_FF, 0};
    tear.downReason = {0x0A000005, 0x0A000205, 0x05010003, 0};
    (void)AddFlow(tear.flowList, 5);
    // LABEL and RRO are marked on purpose of the check and must still be missing from the text.
    // The down reason has no mark and goes out in front of the style.
    Mark({RSVP_HAS_SESSION, RSVP_HAS_HOP, RSVP_HAS_STYLE, RSVP_HAS_FILTER_SPEC, RSVP_HAS_LABEL, RSVP_HAS_RRO});
    EXPECT_EQ(Encode(&msg), std::string("45c00080 00000000 402e0000 0a000001 0a000009\n"
                                        "10060000 3f00006c\n") +
                                kSession + kHop +
                                "0010fcc5 0a000005 0a000205 05010003\n"
                                "00080801 0000000a\n" +
                                kFlowspec + kFilter);
}

TEST_F(EncodeTest, AckAnswersEachIdentifier)
{
    Start(RSVP_MSG_ACK);
    // Without any identifier the message is just its two headers, 20 + 8 = 28 bytes, or 0x1c.
    EXPECT_EQ(Encode(&msg), "45c0001c 00000000 402e0000 0a000001 0a000009\n"
                            "100d0000 3f000008\n");
    for (uint32_t id : {1, 2, 3}) {
        auto *node = New<RSVP_MSGID_ACK_NODE_S>();
        node->epoch = 0xABCDEF;
        node->id = id;
        // 1 and 2 are acknowledged with C-Type 1, and 3 goes to the other list and out with C-Type
        // 2.
        RSVP_SListPushBack(id == 3 ? msg.ack.nackList : msg.ack.ackList, node);
    }
    Mark({RSVP_HAS_MESSAGE_ID_ACK, RSVP_HAS_MESSAGE_ID_NACK});
    EXPECT_EQ(Encode(&msg), "45c00040 00000000 402e0000 0a000001 0a000009\n"
                            "100d0000 3f00002c\n"
                            "000c1801 00abcdef 00000001\n"
                            "000c1801 00abcdef 00000002\n"
                            "000c1802 00abcdef 00000003\n");
}

TEST_F(EncodeTest, SrefreshSendsItsFirstList)
{
    Start(RSVP_MSG_SREFRESH);
    for (uint32_t count : {2, 1}) {
        // The identifiers lie directly behind the node in the same allocation. Both nodes get room
        // for two, and count says how many of them are valid.
        auto *node = static_cast<RSVP_MSGID_LIST_NODE_S *>(
            RSVP_AllocZeroed(RSVP_MEM_SREFRESH, sizeof(RSVP_MSGID_LIST_NODE_S) + 2 * sizeof(uint32_t), local));
        node->epoch = 0xABCDEF;
        node->count = count;
        node->ids[0] = 7;
        node->ids[1] = 8;
        // The first list has two identifiers and the second one, so the object length 0x10 shows
        // which of them was sent.
        RSVP_SListPushBack(msg.srefresh.idList, node);
    }
    Mark({RSVP_HAS_MESSAGE_ID_LIST});
    EXPECT_EQ(Encode(&msg), "45c0002c 00000000 402e0000 0a000001 0a000009\n"
                            "100f0000 3f000018\n"
                            "00101901 00abcdef 00000007 00000008\n");
    EXPECT_EQ(msg.packetLength, 44u);
}

TEST_F(EncodeTest, IntegrityHandshake)
{
    // On the wire two zero bytes come first, so the key identifier starts in the middle of a word:
    // 00000102 03040506, then the cookie.
    const RSVP_CHALLENGE_S challenge{{1, 2, 3, 4, 5, 6}, {11, 12, 13, 14, 15, 16, 17, 18}, 0};
    Start(RSVP_MSG_CHALLENGE);
    msg.challenge = challenge;
    Mark({RSVP_HAS_CHALLENGE});
    EXPECT_EQ(Encode(&msg), "45c00030 00000000 402e0000 0a000001 0a000009\n"
                            "10190000 3f00001c\n"
                            "00144001 00000102 03040506 0b0c0d0e 0f101112\n");
    Start(RSVP_MSG_RESPONSE);
    msg.response = challenge;
    Mark({RSVP_HAS_CHALLENGE});
    // The IP header's line takes 5 * 9 = 45 characters, so this cuts out the two words of the
    // common header. Only the message type differs, 0x1a instead of 0x19.
    EXPECT_EQ(Encode(&msg).substr(45, 17), "101a0000 3f00001c");
}

TEST_F(EncodeTest, ResvConfIsBuiltFromItsBlock)
{
    Start(RSVP_MSG_RESVCONF);
    // The general encoder reports success but writes nothing for this type; the packet comes from
    // RSVP_EncResvConfMsg below.
    EXPECT_EQ(RSVP_EncodePacket(&msg, &length, local), 0u);
    EXPECT_EQ(length, 0);

    RSVP_SESSIONENTRY_S session{};
    session.key = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
    session.style = {0, RSVP_STYLE_SE, 0};
    RSVP_LSP_NODE_S lsp{};
    lsp.session = &session;
    lsp.lspId = 3;
    lsp.flowSpec.cType = RSVP_TSPEC_INTSERV;
    lsp.flowSpec.bucket = kBucket;
    lsp.flowSpec.bucket.service.service = 5;
    RSVP_PSB_S psb{};
    psb.lsp = &lsp;
    psb.leafKey = {7, 0, 0, 5, 3, 0x0A000009, 0x0A000001, 0x0A000001, {0, 0, 0, 0x0A000009}};
    // Used twice: as source address of the IP header and as the node in the ERROR_SPEC, whose code
    // and value are 0.
    psb.OutIfAddr = 0x0A000101;
    uint32_t receiver = 0x0A000009;
    ASSERT_EQ(RSVP_EncResvConfMsg(&receiver, &psb, buffer.data(), &length, local), 0u);
    EXPECT_EQ(LinesOf(buffer.data(), length), std::string("46c0007c 00000000 ff2e0000 0a000101 0a000009 94040000\n"
                                                          "10070000 ff000064\n") +
                                                  kSession +
                                                  "000c0601 0a000101 00000000\n00080f01 0a000009\n00080801 00000012\n" +
                                                  kFlowspec + kFilter);
    // The flag is looked up in the leaf's key. The session's own key still has flags 0, and yet
    // the router alert is gone and the packet is 4 bytes shorter.
    psb.leafKey.flags = RSVP_SESSION_GMPLS;
    ASSERT_EQ(RSVP_EncResvConfMsg(&receiver, &psb, buffer.data(), &length, local), 0u);
    EXPECT_EQ(Words(buffer.data(), 12), "45c00078 00000000 ff2e0000\n");
}

TEST_F(EncodeTest, OneByteTooLittleRoomRefusesAndWritesNothingBehindTheLimit)
{
    StartPath();
    RSVP_PATH_PART_S &path = msg.path;
    // The longest name there is: 4 for the head, 12 for the three affinity words, 4 for
    // priorities, flags and name length, and 255 padded to 256 make the 276 below.
    path.sessionAttr.head = {1, {}, 1, 2, 3, 7, 6, 5, 255};
    RSVP_ERO_INFO_S *ero = NewEro({EroHop(0x0A000102), EroHop(0x0A000103)});
    const RSVP_STYLE_S style{};
    const uint32_t word = 0x0A000001;
    struct {
        const char *name;
        // The exact size of the encoded object. It places the object so that it ends right at the
        // limit.
        uint16_t size;
        std::function<uint32_t(uint8_t *place, uint16_t *counter)> encode;
    } const rows[] = {
        {"session", 16, [&](auto *p, auto *n) { return RSVP_EncSessionObjProc(&path.session, p, n, local); }},
        {"hop", 12, [&](auto *p, auto *n) { return RSVP_EncRsvpHopObjProc(&path.hop, p, n, local); }},
        {"time values", 8,
         [&](auto *p, auto *n) { return RSVP_EncTimeValuesObjProc(&path.refreshPeriod, p, n, local); }},
        {"style", 8, [&](auto *p, auto *n) { return RSVP_EncStyleObjProc(&style, p, n, local); }},
        {"tspec", 36, [&](auto *p, auto *n) { return RSVP_EncSenderTspecObjProc(&path.senderTspec, p, n, local); }},
        {"attribute", 276,
         [&](auto *p, auto *n) { return RSVP_EncSessionAttribObjProc(&path.sessionAttr.head, p, n, local); }},
        {"route", 20, [&](auto *p, auto *n) { return RSVP_EncERObjProc(ero, p, n, local); }},
        {"hello", 12, [&](auto *p, auto *n) { return RSVP_EncInstanceObjProc(&path.hop.address, 1, p, n, local); }},
        {"confirm", 8, [&](auto *p, auto *n) { return RSVP_EncResvConfirmObj(&word, p, n, local); }},
    };
    uint8_t *objects = buffer.data() + RSVP_IP_HEAD_ALERT + RSVP_COMMON_HEAD;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        // With this many bytes used, the object just fits; one more, below, and its last byte
        // would lie beyond RSVP_OBJECTS_MAX.
        auto used = static_cast<uint16_t>(RSVP_OBJECTS_MAX - row.size);
        uint16_t counter = used;
        EXPECT_EQ(row.encode(objects + used, &counter), 0u);
        EXPECT_EQ(counter, RSVP_OBJECTS_MAX);

        // Filled anew after the good call, so that any byte written behind the limit is noticed.
        std::fill(buffer.begin(), buffer.end(), uint8_t{0xAA});
        used++;
        counter = used;
        EXPECT_EQ(row.encode(objects + used, &counter), RSVP_ERR);
        // A refused object is still counted. A caller that looks only at the counter then sees
        // that the message is too long.
        EXPECT_GT(counter, RSVP_OBJECTS_MAX) << "so that the message is refused";
        EXPECT_EQ(std::count(objects + RSVP_OBJECTS_MAX, &buffer.back() + 1, 0xAA),
                  &buffer.back() + 1 - (objects + RSVP_OBJECTS_MAX));
    }
    // Never hung into msg, so the destructor would not release it.
    RSVP_Free(&ero, local);
}

TEST_F(EncodeTest, MessageThatFillsThePacketPassesAndOneWordMoreDoesNot)
{
    Start(RSVP_MSG_ACK);
    AddUnknown(&msg, 210, 40000);
    // The two objects together fill the room for objects to the last byte.
    AddUnknown(&msg, 211, static_cast<uint16_t>(RSVP_OBJECTS_MAX - 40000));
    Encode(&msg);
    EXPECT_EQ(length, 20 + 8 + RSVP_OBJECTS_MAX);
    // The smallest object with a body, 8 bytes, is already too much.
    AddUnknown(&msg, 212, 8);
    EXPECT_EQ(Encode(&msg), "fail");
}

// An object may be left out for its value, never for lack of room.
TEST_F(EncodeTest, NoObjectVanishesFromAFullPacket)
{
    Start(RSVP_MSG_ACK);
    // 6000 objects of 12 bytes are 72000, which a 16-bit counter would show as 6464. The message
    // must be refused and not be taken for a short one.
    for (uint32_t id = 1; id <= 6000; id++)
        RSVP_SListPushBack(msg.ack.ackList, New<RSVP_MSGID_ACK_NODE_S>());
    Mark({RSVP_HAS_MESSAGE_ID_ACK});
    EXPECT_EQ(Encode(&msg), "fail");
    // The next StartResv initialises msg again and would lose the 6000 nodes.
    RSVP_FreeCommStruct(&msg, 0, local);

    (void)StartResv(RSVP_MSG_RESV);
    // Encoded once only to learn its length, from which the room that is left follows.
    Encode(&msg);
    const uint32_t room = RSVP_OBJECTS_MAX - (length - 20 - 8);
    AddUnknown(&msg, 210, 40000);
    // Four bytes more than there is room for. The Resv must fail as a whole and not go out without
    // one of its later objects.
    AddUnknown(&msg, 211, static_cast<uint16_t>(room - 40000 + 4));
    EXPECT_EQ(Encode(&msg), "fail");
}

TEST_F(EncodeTest, UnknownObjectOfLengthFourIsRefusedAndCounted)
{
    Start(RSVP_MSG_ACK);
    // A length of 4 is a head without a body. It is refused, but its 4 bytes are counted all the
    // same.
    AddUnknown(&msg, 210, 4);
    uint8_t *place = buffer.data() + 28;
    EXPECT_EQ(RSVP_EncUnknownObjects(&msg, &place, 100, &length, local), RSVP_ERR);
    EXPECT_EQ(length, 4);
}

TEST_F(EncodeTest, AddressesThatNameNobodyAreRefused)
{
    // 0 is accepted as no address at all, while 5 and 0x00FFFFFF lie in network 0 and are refused.
    // 0xDFFFFFFF is the last address before multicast, which starts at 0xE0000000, and 0x7F000001
    // is loopback.
    struct {
        uint32_t receiver;
        uint32_t result;
    } const rows[] = {{0, 0},
                      {0x0A000001, 0},
                      {0xDFFFFFFF, 0},
                      {5, 10000},
                      {0x00FFFFFF, 10000},
                      {0x7F000001, 10000},
                      {0xE0000001, 10000}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.receiver);
        EXPECT_EQ(RSVP_EncResvConfirmObj(&row.receiver, buffer.data(), &length, local), row.result);
    }
}

TEST_F(EncodeTest, BandwidthAsOlderRoutersReadIt)
{
    // 1250000 bytes per second are 1250000 * 8 / 1000 = 10000 kbit/s. With the switch below this
    // goes out as the integer 0x2710 and not as a float.
    const RSVP_FAST_REROUTE_S request{7, 7, 1, 1, 1250000, 0, 0, 0};
    local->bypass.bwCompatible = 1;
    ASSERT_EQ(RSVP_EncFastRerouteObjProc(&request, buffer.data(), &length, local), 0u);
    EXPECT_EQ(Words(buffer.data(), 12), "0018cd01 07070101 00002710\n"); // 10000 kbit/s
}

TEST_F(EncodeTest, PlainHeaderSendsFromTheLsrIdWhenNoSourceIsGiven)
{
    RSVP_EncapCommonIpHdr(buffer.data(), 28, 0, 0x0A000009, 1, local);
    EXPECT_EQ(Words(buffer.data(), 20), "45c0001c 00000000 012e0000 0a000001 0a000009\n");
    // Unlike the plain header, the one with router alert does not replace a missing source: it
    // stays 0.
    RSVP_EncapIpAlertHdr(buffer.data(), 32, 0, 0x0A000009, 1, local);
    EXPECT_EQ(Words(buffer.data(), 24), "46c00020 00000000 012e0000 00000000 0a000009 94040000\n");
}

TEST_F(EncodeTest, HelloForGracefulRestart)
{
    Start(RSVP_MSG_HELLO);
    // The marks add up: 1 sets only 0x400000, and the 3 afterwards adds 0x800000 and the
    // capability flag 4.
    RSVP_AddObjForGrInHelloMsg(&msg, 1, local);
    EXPECT_EQ(msg.mask.words[0], 0x400000u);
    RSVP_AddObjForGrInHelloMsg(&msg, 3, local);
    EXPECT_EQ(msg.mask.words[0], 0xC00000u);
    EXPECT_EQ(msg.hello.capabilityFlags, 4u);
    const uint32_t instances[] = {1, 2};
    EXPECT_EQ(RSVP_EncInstanceObjProc(instances, 2, buffer.data(), &length, local), 0u);
    EXPECT_EQ(Words(buffer.data(), 12), "000c1602 00000001 00000002\n");
    // C-Types 1 and 2 are the only ones accepted here; 3 is refused with an assertion, which the
    // next line takes.
    EXPECT_EQ(RSVP_EncInstanceObjProc(instances, 3, buffer.data(), &length, local), RSVP_ERR);
    EXPECT_EQ(TakeAssertions(), 1u);
}
