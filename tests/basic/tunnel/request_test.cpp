// What the tunnel manager sends, decoded: create, delete, Resv and PathErr requests, and bypass reports. Also the
// TE-MIB tunnel table.
#include <bit>
#include <optional>
#include <set>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bypass.h"
#include "basic/tunnel/rsvp_bas_tem.h"
#include "basic/tunnel/rsvp_bas_temib.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_type_temib.h"
#include "scheduler/rsvp_sch_temrsvpi_lsp.h"
#include "tests/support/hex.h"
#include "tests/support/model.h"

namespace
{
// Tunnel 1, LSP 1, from kIngress to kEgress.
const std::string kKey = "07000001 0a000009 0a000001 0a000001 00000001 00000000 0a000009 ";
// Same key as kKey but with session type 0x0d (13) and a zero last word, where kKey repeats the
// destination. The leaves of a tree come in nested TLVs instead.
const std::string kTreeKey = "0d000001 0a000009 0a000001 0a000001 00000001 00000000 00000000 ";
// A TLV is a 16-bit type, a 16-bit length and the value. Type 2 with 0x14 = 20 bytes starts with
// setup and holding priority 7. The name length and the three affinity words are zero.
const std::string kAttribute = "00020014 07070400 00000000 00000000 00000000 00000000 ";
// Type 3 starts with a byte that has one bit per class type: 0 means no class follows, while 05 in
// kFullCreate means CT0 and CT2.
const std::string kNoBandwidth = "00030004 00000000 ";
// The key, the attribute and the bandwidth are the smallest create that is accepted. Without
// either TLV the decoder answers "Mandatory objects miss", so the refusal rows build on this
// string to reach later checks.
const std::string kLeast = kKey + kAttribute + kNoBandwidth;
const std::string kLeastTree = kTreeKey + kAttribute + kNoBandwidth;
// Length 0x10 = 16 is a count of 4 bytes plus one hop of 12, which holds a flag word, the address
// and the prefix length 0x20 = 32.
const std::string kOneHop = "00040010 00000001 00000000 0a010103 00000020 ";
// The last two bytes, 0x0021, are the protocol that the decoded label request must show in place
// of the default 0x0800.
const std::string kLabelRequest = "00300004 027d0021 ";
// Length 0x10 = 16 covers the origin address, the sub-group number and one nested leaf TLV: 4 + 4
// + 8.
const std::string kSubGroup7 = "002c0010 0a000001 00000007 002d0004 0a000005 "; // with the leaf 10.0.0.5
// Length 0x18 = 24, for two nested leaves: 8 + 2 * 8. Resv and delete requests must name a single
// leaf, so they refuse this one.
const std::string kTwoLeaves = "002c0018 0a000001 00000007 002d0004 0a000005 002d0004 0a000006 ";

// A TLV in a block of exactly its size, so that the sanitizer sees a read past its end.
struct Value {
    // The type matters just for delete requests, which pass 8 or 9. The other decoders are called
    // directly and get 0.
    explicit Value(Bytes value, uint16_t type = 0) : bytes(std::move(value))
    {
        // Spare capacity behind the last byte would hide a read past the end from the sanitizer,
        // so it is given back before the pointers are taken.
        bytes.shrink_to_fit();
        // The cursor points into the buffer of bytes, so tlv is valid as long as this Value lives
        // and bytes is not changed. A temporary Value lasts for the decode call it is passed to.
        tlv = {type, static_cast<uint16_t>(bytes.size()), {bytes.data(), bytes.data() + bytes.size(), true}};
    }
    explicit Value(const std::string &hex, uint16_t type = 0) : Value(FromHex(hex), type) {}
    Bytes bytes;
    RSVP_PEER_TLV_S tlv;
};

// Turns a route into one line of text so that a test can compare all hops, their kinds and their
// order at once. Every hop ends in a comma and a space, so expected texts end that way too. A null
// route gives an empty text.
std::string RouteText(const RSVP_ERO_INFO_S *ero)
{
    std::string text;
    for (uint32_t i = 0; ero && i < ero->count; i++) {
        const RSVP_ERO_ENTRY_S &hop = ero->entries[i];
        // The longest form is the label line. With 32-bit maxima it takes 49 characters, so 64
        // leave room for the terminating zero.
        char line[64];
        if (hop.type == RSVP_SUBOBJ_LABEL)
            snprintf(line, sizeof(line), "label %u type %u flags %x, ", hop.label, hop.labelCType, hop.labelFlags);
        else if (hop.type == RSVP_SUBOBJ_PATH_KEY)
            snprintf(line, sizeof(line), "key %u of %x, ", hop.pathKey, hop.pceId);
        else
            snprintf(line, sizeof(line), "%s%x/%u, ", hop.type == 0x81 ? "loose " : "", hop.address, hop.prefixLength);
        text += line;
    }
    return text;
}

// Fixture for an LSR that is the ingress of the tunnel in kKey. Tests either decode a request
// directly or go through Create, and the egress helpers add the state that Resv and tear requests
// look up.
class TemRequest : public ModelTest
{
  protected:
    // The LSR ID equals the sender in the keys, and it also becomes the first hop of the decoded
    // routes. The refresh interval is the lower bound that the create test checks. Errors must be
    // logged, because refusals are told apart by their text.
    TemRequest()
    {
        local->LsrId = kIngress;
        local->intake.refreshInterval = 30000;
        local->frame.debugSwitch = RSVP_DBG_ERROR;
    }

    // Runs the two steps of a create: decoding the TLVs, then filling in the common part from
    // local settings. The request bytes are gone after the decode, so the message must not depend
    // on them. A failed decode marks the test as failed but still returns the message.
    RSVP_MSG_OWNER Create(const std::string &hex)
    {
        RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
        EXPECT_EQ(RSVP_DecTlvSubCreateLsp(Value(hex).tlv, msg.get(), local), RSVP_OK);
        RSVP_FillPathComPartFromTem(msg.get(), local);
        return msg;
    }

    // Clears the log after looking, so that a text from one table row cannot satisfy the next. Ask
    // once per request, as a second call no longer finds the text.
    bool HasLogged(const std::string &text)
    {
        bool isFound = !logs.TextsWith(text).empty();
        logs.Clear();
        return isFound;
    }

    // Adds the path state that a Resv request is answered from. The attribute flags decide the
    // style: with the default the Resv becomes SE, with 0 it becomes FF.
    RSVP_PSB_S *AddEgress(TestLsp want, uint8_t attributeFlags = RSVP_ATTR_SE_STYLE)
    {
        want.role = RSVP_LSR_EGRESS;
        RSVP_PSB_S *psb = AddPsb(want);
        psb->sessionAttr = RSVP_CreateSessionAttr(0, local);
        psb->sessionAttr->flags = attributeFlags;
        // Presence is kept in an object mask beside the pointer, so attaching the attribute takes
        // both steps.
        RSVP_SetObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE);
        // Takes the Tspec from a decoded create with 1000 in CT0. That is 1000 kbit/s, or 1000 *
        // 1000 / 8 = 125000 bytes per second, the rate that the Resv test expects.
        psb->lsp->senderTspec = Create(kKey + kAttribute + "00030008 01000000 000003e8")->path.senderTspec;
        return psb;
    }

    // A leaf that came in sub-group 7 and is known as sub-group 9 towards downstream.
    RSVP_PSB_S *AddLeafInSubGroups()
    {
        // Leaf and sub-group match kSubGroup7, so requests built from that string find this state.
        RSVP_PSB_S *psb = AddEgress({.cType = RSVP_SESSION_P2MP, .leaf = 0x0A000005, .subGroup = 7});
        const RSVP_SUBGROUP_KEY_S inKey{0, 7, kIngress};
        RSVP_IN_SUBGROUP_S *in = nullptr;
        RSVP_CreateInSubGroup(&in, &inKey, local);
        RSVP_AddInSubGroupToLspNode(psb->lsp, in, local);
        RSVP_AddPsbToInSubGroup(in, psb, local);
        // Number and origin both differ from the incoming key (9 and kOwnAddr against 7 and
        // kIngress), so a test can see which of the two sub-groups a message was built from.
        const RSVP_SUBGROUP_KEY_S outKey{RSVP_SUBGROUP_REUSED, 9, kOwnAddr};
        RSVP_CreateOutSubGroup(&psb->outSubGroup, &outKey, local);
        RSVP_AddOutSubGroupToLspNode(psb->lsp, psb->outSubGroup, local);
        // The link between leaf and outgoing sub-group is set in both directions, and the number
        // is kept in the leaf as well.
        psb->outSubGroup->psb = psb;
        psb->outSubGroupId = 9;
        return psb;
    }
};

// A create with nearly every optional part. TLVs follow each other without padding: the one of
// type 0x63 has two bytes, so the next starts off a word boundary. The bandwidth extension comes
// twice, the second time one word shorter, to show that a later one replaces an earlier one
// completely.
const std::string kFullCreate = kKey +                                                                     //
                                "0002001c 03020600 05000000 00000011 00000022 00000033 68656c6c 6f000000 " // attribute
                                "00030014 05000000 000003e8 ffffffff 000007d0 ffffffff "                   // CT0, CT2
                                "0004001c 00000002 00000000 0a010103 00000020 01000000 0a020000 00000110 " // ERO
                                "00050014 06051002 00000001 00000002 00000004 000003e8 "                   // reroute
                                "00380004 01050000 "                                                       // control
                                "0047000c 00000001 00000001 00000001 00470008 00000064 000000c8 "          // twice
                                "0048000c 00000aaa 00000bbb 00030000 "                                     // path check
                                "00490010 00000001 01010100 0a030303 00000020 "                            // XRO
                                "00630002 ffff 004f0004 09000000";                                         // priority

// Follows the bytes of kFullCreate into the message. Bandwidths arrive in kbit/s and are kept in
// bytes per second: 0x3e8 = 1000 becomes 125000 and 0x7d0 = 2000 becomes 250000.
TEST_F(TemRequest, CreateBecomesThePathOfAnIngress)
{
    const RSVP_MSG_OWNER msg = Create(kFullCreate);
    const RSVP_PATH_PART_S &path = msg->path;
    EXPECT_EQ(msg->mask.words[0], RSVP_PATH_MANDATORY | RSVP_HAS_ADSPEC | RSVP_HAS_SESSION_ATTRIBUTE | RSVP_HAS_ERO |
                                      RSVP_HAS_RRO | RSVP_HAS_FAST_REROUTE | RSVP_HAS_CLASSTYPE);
    // The constants for the second mask word carry more than the object bit in their top byte, so
    // that byte is masked off before the comparison.
    EXPECT_EQ(msg->mask.words[1], (RSVP_HAS_LSP_TYPE | RSVP_HAS_PATH_CHECK | RSVP_HAS_XRO) & 0xFFFFFF);
    EXPECT_EQ(std::tuple(path.session.cType, path.session.destination, path.session.tunnelId, path.session.tunnelExtId),
              std::tuple(7, kEgress, 1, kIngress));
    EXPECT_EQ(std::tuple(path.senderTemplate.cType, path.senderTemplate.sender, path.senderTemplate.lspId),
              std::tuple(7, kIngress, 1));
    // The path starts at this LSR, so it has no incoming interface and no source address, and the
    // TTL is at its maximum of 255.
    EXPECT_EQ(std::tuple(msg->inIfIndex, msg->ipTtl, msg->head.sendTtl, msg->srcAddr, path.hop.cType, path.hop.lih),
              std::tuple(RSVP_NONE, 255, 255, 0u, 1, RSVP_NONE));
    // The period is derived from the interval of 30000 but is not a fixed number, so a range up to
    // a third above it is checked.
    EXPECT_GE(path.refreshPeriod, 30000u);
    EXPECT_LE(path.refreshPeriod, 40000u);
    // Without a label request TLV the protocol is 0x0800, the EtherType of IPv4.
    EXPECT_EQ(path.labelRequest.protocol, 0x0800);

    const RSVP_SESSION_ATTR_S &attr = path.sessionAttr.head;
    EXPECT_EQ(std::tuple(attr.cType, attr.setupPriority, attr.holdingPriority, attr.includeAny, attr.includeAll,
                         attr.excludeAny),
              std::tuple(1, 3, 2, 0x11u, 0x22u, 0x33u));
    EXPECT_EQ(std::string(path.sessionAttr.name, attr.nameLength), "hello");

    const RSVP_TOKEN_BUCKET_S &bucket = path.senderTspec.bucket;
    EXPECT_EQ(std::tuple(bucket.rate, bucket.peakRate, bucket.size, bucket.minPolicedUnit, bucket.maxPacketSize),
              std::tuple(125000.f, 125000.f, 1000.f, 1u, 0x7FFFFFFFu));
    // Bits 0 and 2 of the leading byte 05 give a count of two class types. The class type object
    // carries number 2 and its bandwidth sits at index 2, not at the next free position.
    EXPECT_EQ(std::tuple(path.classType.count, path.classType.classType, path.classType.bandwidth[2]),
              std::tuple(2, 2, 250000.f));
    EXPECT_EQ(path.adspec.generalParams[RSVP_ADSPEC_BANDWIDTH].value, std::bit_cast<uint32_t>(1250000.f));

    // The request has two hops. The LSR's own address is put in front of them as a /32.
    EXPECT_EQ(RouteText(RSVP_ListFirst(path.s2lList)->ero), "a000001/32, a010103/32, loose a020000/16, ");
    const RSVP_XRO_ENTRY_S &avoided = path.xro->entries[0];
    // The loose mark is kept as 0x80, the top bit of a subobject type byte, just as RouteText
    // finds a loose prefix under type 0x81.
    EXPECT_EQ(std::tuple(avoided.type, avoided.loose, avoided.attribute, avoided.isSent, avoided.address),
              std::tuple(1, 0x80, 1, 1, 0x0A030303u));
    const RSVP_FAST_REROUTE_S &frr = path.fastReroute;
    // The word 06051002 gives setup priority 6, hop limit 0x10 = 16 and flags 2. The affinities
    // follow in the order include-any, include-all, exclude-any; a bypass report has the last two
    // the other way round.
    EXPECT_EQ(std::tuple(frr.setupPriority, frr.hopLimit, frr.flags, frr.includeAny, frr.includeAll, frr.excludeAny,
                         frr.bandwidth),
              std::tuple(6, 16, 2, 1u, 2u, 4u, 125000.f));
    // The first bandwidth extension set all three values to 1. The second has just 100 and 200, so
    // the last value must be 0 and not a leftover 1.
    EXPECT_EQ(std::tuple(path.bandwidthExt.pir, path.bandwidthExt.cbs, path.bandwidthExt.pbs),
              std::tuple(100u, 200u, 0u));
    EXPECT_EQ(std::tuple(path.pathCheck.left, path.pathCheck.right, path.pathCheck.type),
              std::tuple(0xAAAu, 0xBBBu, 3));
    EXPECT_EQ(std::tuple(path.cspfRouteQuery, path.lspType, path.servicePriority), std::tuple(1, 5u, 9));
}

// Covers two ways to the plain attribute type: three zero affinity words in the request, and the
// local switch, which drops even the non-zero affinities of kFullCreate.
TEST_F(TemRequest, AffinitiesAreLeftOutWhenThereAreNoneOrTheyAreNotWanted)
{
    EXPECT_EQ(Create(kLeast)->path.sessionAttr.head.cType, RSVP_ATTRIBUTE_PLAIN);
    local->tunnel.sessionAttrNoAffinity = 1;
    const RSVP_MSG_OWNER msg = Create(kFullCreate);
    EXPECT_EQ(msg->path.sessionAttr.head.cType, RSVP_ATTRIBUTE_PLAIN);
    EXPECT_EQ(msg->path.sessionAttr.head.excludeAny, 0u);
}

// The policy TLV has 4 + 12 + 18 = 34 = 0x22 bytes, and its strings carry a terminating zero. The
// generalized route of 40 = 0x28 bytes nests an IP hop TLV of 16 bytes, a label of 12 and a path
// key of 12.
const std::string kGmplsCreate = kLeast + kLabelRequest +                                                   //
                                 "00310004 80112205 00340004 00000064 00350004 000000c8 00460004 0000012c " // labels
                                 "00360004 80000004 00370004 0a000001 "                                     //
                                 "00320022 00000003 00330008 00000107 61626300 "                            // user
                                 "0033000e 00000208 31323334 35363738 3900 " // credential
                                 "00430028 0004000c 00000000 0a010103 00000020 00440008 80020000 00000011 "
                                 "00450008 00090000 0a0a0a0a";

TEST_F(TemRequest, GmplsCreateKeepsItsLabelsPolicyAndGeneralizedRoute)
{
    const RSVP_MSG_OWNER msg = Create(kGmplsCreate);
    const RSVP_PATH_PART_S &path = msg->path;
    // The label request TLV is what sets this create apart from a plain one: session flag, hop
    // type, label request type and Tspec type all change with it.
    EXPECT_EQ(std::tuple(path.session.flags, path.hop.cType, path.labelRequest.cType, path.labelRequest.protocol),
              std::tuple(RSVP_SESSION_GMPLS, RSVP_HOP_IF_ID, 4, 0x21));
    EXPECT_EQ(std::tuple(path.senderTspec.cType, path.senderTspec.ethernet.switchingGranularity,
                         path.senderTspec.ethernet.mtu),
              std::tuple(RSVP_TSPEC_ETHERNET, 1, 1500));
    EXPECT_EQ(std::tuple(path.localLabel, path.upstreamLabel.label, path.remoteLabel, path.suggestedLabel),
              std::tuple(100u, RSVP_NONE, 200u, 300u));
    // The request has 80112205. The third byte is cleared and the others are kept.
    EXPECT_EQ(ToHex(&path.protection, 4), "80110005");
    EXPECT_EQ(std::tuple(path.adminStatus, path.notifyNode), std::tuple(0x80000004u, kIngress));
    // Attribute lengths count a 4-byte header and the text without its zero: 4 + 3 = 7 and 4 + 9 =
    // 13. The element adds its own header and rounds both up to whole words: 4 + 8 + 16 = 28.
    EXPECT_EQ(std::tuple(path.policy.elementType, path.policy.elementLength, path.policy.option.length,
                         path.policy.password.length, path.policy.password.flag),
              std::tuple(3, 28, 7, 13, 8));
    EXPECT_STREQ(path.policy.passwordText, "123456789");
    // The nested hops keep their order, and the LSR's own address leads as in a plain route.
    EXPECT_EQ(RouteText(RSVP_ListFirst(path.s2lList)->ero),
              "a000001/32, a010103/32, label 17 type 2 flags 80, key 9 of a0a0a0a, ");

    // Of two passwords the last one wins, and the first must not stay in the element length: 4 for
    // the header plus 5 rounded up to 8 makes 12.
    const RSVP_MSG_OWNER twice = Create(kLeast + "00320018 00000003 00330006 00000200 6100 00330006 00000200 6200");
    EXPECT_STREQ(twice->path.policy.passwordText, "b");
    EXPECT_EQ(twice->path.policy.elementLength, 12);
}

// Length 0x54 = 84 is 8 for the sub-group, 52 for the first leaf and 24 for the second. The first
// leaf has two route TLVs and the second has none, but an administrative status and a traffic
// operation instead.
const std::string kTreeCreate = kLeastTree + kOneHop + "002c0054 0a000001 00000007 002d0030 0a000005 " + kOneHop +
                                "00040010 00000001 00000000 0a0a0a0a 00000020 00060000 "
                                "002d0014 0a000006 00360004 00000001 004e0004 00000002";

// The tree-wide sub-group goes into the sender template, while what a leaf TLV holds goes into
// that leaf's descriptor. The hop 0a0a0a0a of the first leaf's second route TLV must not show up
// in its route.
TEST_F(TemRequest, TreeCreateHasADescriptorPerLeaf)
{
    const RSVP_MSG_OWNER msg = Create(kTreeCreate);
    const RSVP_SENDER_TEMPLATE_KEY_S &sender = msg->path.senderTemplate;
    EXPECT_EQ(std::tuple(sender.cType, sender.subGroupId, sender.subGroupOrigId), std::tuple(12, 7, kIngress));
    ASSERT_EQ(RSVP_ListSize(msg->path.s2lList), 2u);
    EXPECT_EQ(RouteText(RSVP_ListFirst(msg->path.s2lList)->ero), "a000001/32, a010103/32, ");
    const RSVP_S2L_DESC_NODE_S *second = RSVP_ListLast(msg->path.s2lList);
    EXPECT_EQ(std::tuple(second->destination, second->adminStatus, second->trafficOper),
              std::tuple(0x0A000006u, 1u, 2u));
    EXPECT_TRUE(RSVP_IsPresent(msg.get(), RSVP_HAS_RRO));

    // The key of a refused leaf is put together from both places: the sub-group from the message
    // and the destination from the descriptor.
    RSVP_S2L_LEAF_KEY_S refused;
    RSVP_FillS2lLspKeyForTem(msg.get(), second, &refused, local);
    EXPECT_EQ(std::tuple(refused.subLsp.subGroupId, refused.subLsp.leafDest), std::tuple(7, 0x0A000006u));
}

// The result tells refusals apart as well: RSVP_TEM_MALFORMED for some broken TLVs, RSVP_ERR for
// others such as repeated or missing ones, so the code is checked along with the text.
TEST_F(TemRequest, BadCreatesAreRefusedWithTheirReason)
{
    // Lengths in the texts leave out what was already read. In the row with length 38 the request
    // has 66 bytes, of which the key took 28. In the row with three hops the TLV has 14 bytes, of
    // which the count took 4, leaving 10.
    const struct {
        std::string request;
        uint32_t result;
        const char *reason;
    } rows[] = {
        {kKey, RSVP_ERR, "Mandatory objects miss.(ObjMask = 1025)"},
        {kKey + kAttribute, RSVP_ERR, "Mandatory objects miss."},
        {kKey + kNoBandwidth, RSVP_ERR, "Mandatory objects miss."},
        {kLeast + "00630004 0000", RSVP_ERR, "Invalid total length: 38."},
        {kLeast + kAttribute, RSVP_ERR, "TLV Session Attribute repeat input"},
        {kKey + "0002001b 07070400 05000000 00000000 00000000 00000000 68656c6c 6f0000", RSVP_ERR,
         "Corrupted packet. TLV length:27, SessionName length:5"},
        {kLeast + kNoBandwidth, RSVP_ERR, "TLV DsTe repeat input"},
        {kKey + "0003000d 03000000 00000001 00000001 00", RSVP_ERR, "Dste [2] is not divide into the length[9]."},
        {kKey + "00030006 01000000 0001", RSVP_ERR, "Invalid DsteBandwidth length:2."},
        {kKey + "00030001 01", RSVP_ERR, "Invalid DsteBandwidth length:1."},
        {kLeast + "00050000 00050000", RSVP_ERR, "TLV Fast Reroute repeat input"},
        {kLeast + "00480000 00480000", RSVP_ERR, "TLV Path Check repeat input"},
        {kLeast + "004f0001 09", RSVP_TEM_MALFORMED, "Invalid TLV length:1"},

        {kLeast + kOneHop + "00430004 00040000", RSVP_ERR, "TLV EroHop repeat input"},
        {kLeast + "00040002 0000", RSVP_TEM_MALFORMED, "Invalid TLV length:2"},
        {kLeast + "00040004 00000000", RSVP_TEM_MALFORMED, "Error:EroHopNum can't be zero."},
        {kLeast + "0004000e 00000003 00000000 00000000 0000", RSVP_TEM_MALFORMED,
         "The number of EroHop [3] is not divide into the length[10]."},
        {kLeast + "00040007 00000001 000000", RSVP_TEM_MALFORMED, "TLV DECODE ERR(ErrCode = 21). Tlv type is 4."},
        {kLeast + "00430008 00040000 00050000", RSVP_TEM_MALFORMED, "Unknown sub TLV type, Type = 5."},
        {kLeast + "00430006 00040004 0000", RSVP_TEM_MALFORMED, "Error:EroHopNum can't be zero."},
        {kLeast + "0049000c 00000001 01000000 0a030303", RSVP_TEM_MALFORMED, "Tlv type is 73."},
        {kFullCreate + "00490000", RSVP_ERR, "TLV XroHop repeat input"},

        {kLeastTree + "002c0008 0a000001 00000007", RSVP_ERR, "Invalid SubGroupID TLV length:8."},
        {kLeastTree + "002c0010 0a000001 00000007 002e0004 0a000005", RSVP_ERR, "Invalid Leaf TLV Type:46"},
        {kLeastTree + "002c0010 0a000001 00000007 002d0008 0a000005 00060000", RSVP_ERR, "Invalid total length"},
        {kLeastTree + "002c0014 0a000001 00000007 002d0008 0a000005 00050000", RSVP_ERR, "Traffic oper TLV Type:5"},
        {kLeastTree + "002c001c 0a000001 00000007 002d0008 0a000005 00040000 002d0004 0a000006", RSVP_TEM_MALFORMED,
         "Tlv type is 44."},
        {kTreeCreate + kOneHop, RSVP_ERR, "TLV EroHop repeat input"},

        {kLeast + kLabelRequest + kLabelRequest, RSVP_ERR, "TLV LabelRequest repeat input"},
        {kLeast + "00310000 00310000", RSVP_ERR, "TLV Protection input"},
        {kLeast + "00360000 00360000", RSVP_ERR, "TLV Admin Status input"},
        {kLeast + "00370000 00370000", RSVP_ERR, "TLV Notify Request input"},
        {kLeast + "00320004 00000003 00320004 00000003", RSVP_ERR, "TLV Policy input"},
        {kLeast + "0032000d 00000003 00330005 00000300 00", RSVP_ERR, "UNKNOWN Policy AuthAttri TYPE: 3"},
        {kLeast + "0032000e 00000003 00330006 00000200 6162", RSVP_ERR, "Decode error(ErrCode 10000 Tlv 51)."},
        {kLeast + "00320022 00000003 0033001a 00000100" + std::string(42, '6') + "00", RSVP_ERR, "Tlv 51)."},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.request);
        // A fresh message for each row, because the checks for repeated TLVs depend on what the
        // message already holds.
        const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
        EXPECT_EQ(RSVP_DecTlvSubCreateLsp(Value(row.request).tlv, msg.get(), local), row.result);
        EXPECT_TRUE(HasLogged(row.reason)) << row.reason;
    }
    // A TLV of type 0 with no value is refused too. Just the result is checked here.
    const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
    EXPECT_EQ(RSVP_DecTlvSubCreateLsp(Value(kLeast + "00000000").tlv, msg.get(), local), RSVP_ERR);
}

// Tries every prefix of three large requests. Those that end between two top-level TLVs are
// skipped, since they can be complete requests; every other cut must be refused without a read
// past the end.
TEST_F(TemRequest, CreateCutInsideASubTlvIsRefused)
{
    for (const std::string &hex : {kFullCreate, kGmplsCreate, kTreeCreate}) {
        const Bytes whole = FromHex(hex);
        // First place where a prefix ends cleanly: right behind the 28-byte key.
        size_t boundary = sizeof(RSVP_P2P_LSP_KEY_S);
        for (size_t size = 0; size < whole.size(); size++) {
            if (size == boundary) {
                // Steps over the TLV that starts here: 4 bytes of header plus the low byte of its
                // length. In kFullCreate the first step goes from 28 to 28 + 4 + 0x1c = 60. The
                // high byte is ignored, so a top-level TLV in these strings must stay below 256
                // bytes.
                boundary += 4u + whole[size + 3];
                continue;
            }
            const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
            const Value cut(Bytes(whole.data(), whole.data() + size));
            EXPECT_NE(RSVP_DecTlvSubCreateLsp(cut.tlv, msg.get(), local), RSVP_OK) << size;
        }
        // Cuts inside the key, sizes 0 to 27, raise an assertion each. Cuts further on must raise
        // none.
        EXPECT_EQ(TakeAssertions(), sizeof(RSVP_P2P_LSP_KEY_S)) << "one for each cut key";
        // The allocation that fails can be the message itself, so a null message counts as an
        // error rather than being decoded.
        ForEachFailedAllocation([&] {
            const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
            return msg ? RSVP_DecTlvSubCreateLsp(Value(whole).tlv, msg.get(), local) : RSVP_ERR;
        });
    }
}

// The TLV is accepted in both cases. Without a block it leaves no mark in the message.
TEST_F(TemRequest, DiagnosisIsRememberedOnlyWhereThereIsADiagnosisBlock)
{
    const std::string request = kLeast + "004d0008 00000005 01020000";
    EXPECT_EQ(Create(request)->path.hasDiagnoseInfo, 0);

    RSVP_ORLU_INFO_S orlu{.isTimedOut = 1};
    // The block must be in place before the request is decoded, because the decoder already looks
    // at it. The fill step then copies the values and the LSP key and clears the old timeout mark.
    local->distributed.orlu = &orlu;
    RSVP_FillOrluDiagnoseInfo(Create(request).get(), local);
    // The block lives on the stack, so the pointer is taken back before the test ends and the
    // block goes away.
    local->distributed.orlu = nullptr;
    EXPECT_EQ(std::tuple(orlu.diagType, orlu.adapterType, orlu.modifyType, orlu.isDiagnosing, orlu.isTimedOut),
              std::tuple(5u, 1, 2, 1, 0));
    EXPECT_EQ(std::tuple(orlu.diagLspKey.destination, orlu.diagLspKey.lspId), std::tuple(kEgress, 1));
}

// The service comes from the ADSPEC of the path: controlled load (5) is preferred when both are
// offered, guaranteed (2) is used when it stands alone, and 1 when there is neither. A guaranteed
// flowspec is three words longer, 10 instead of 7, for its rate and slack. A path MTU of 0 in the
// ADSPEC becomes 1500.
TEST_F(TemRequest, ResvReservesWhatThePathOffers)
{
    const struct {
        const char *name;
        std::optional<RSVP_ADSPEC_S> adspec;
        uint8_t service;
        uint16_t words;
        uint32_t mtu;
        float guaranteedRate;
    } rows[] = {
        {"no ADSPEC", std::nullopt, 5, 7, 0x7FFFFFFF},
        {"controlled load", RSVP_ADSPEC_S{.hasGuaranteed = 1, .hasControlledLoad = 1}, 5, 7, 1500},
        {"guaranteed", RSVP_ADSPEC_S{.generalParams = {{}, {}, {}, {{}, 9000}}, .hasGuaranteed = 1}, 2, 10, 9000,
         125000},
        {"neither", RSVP_ADSPEC_S{}, 1, 7, 1500},
    };
    RSVP_PSB_S *psb = AddEgress({});
    psb->lsp->adspec = RSVP_New<RSVP_ADSPEC_S>(RSVP_MEM_SIGNAL, local);
    // The row without an ADSPEC has to stay first: the presence bit is set by the second row and
    // is not cleared again.
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        if (row.adspec) {
            *psb->lsp->adspec = *row.adspec;
            RSVP_SetObject(psb->lsp->pathObjects, RSVP_HAS_ADSPEC);
        }
        const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
        ASSERT_EQ(RSVP_DecTlvSubSndResv(Value(kKey + kOneHop + "00340004 00000064").tlv, msg.get(), local), RSVP_OK);
        const RSVP_FLOWSPEC_S &spec = RSVP_ListFirst(msg->resv.flowList)->flowSpec;
        EXPECT_EQ(std::tuple(spec.bucket.service.service, spec.bucket.message.words, spec.bucket.maxPacketSize,
                             spec.guaranteedRate, spec.bucket.rate),
                  std::tuple(row.service, row.words, row.mtu, row.guaranteedRate, 125000.f));
        EXPECT_EQ(std::tuple(msg->resv.label, msg->resv.style.style, msg->resv.isLocallyFormed, msg->ipTtl),
                  std::tuple(100u, RSVP_STYLE_SE, 1, 1));
        // A confirmation is requested when egressResv is set, which this test leaves off and the
        // tree test turns on.
        EXPECT_FALSE(RSVP_IsPresent(msg.get(), RSVP_HAS_RESV_CONFIRM));
    }
}

// The request names incoming sub-group 7, but the filter must carry sub-group 9 with this LSR as
// origin, as the path state has it.
TEST_F(TemRequest, ResvOfATreeNamesOneLeafByItsOutSubGroup)
{
    local->resv.egressResv = 1;
    // Without the SE flag in the session attribute the style becomes FF, which is checked below.
    AddLeafInSubGroups()->sessionAttr->flags = 0;
    const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
    ASSERT_EQ(RSVP_DecTlvSubSndResv(Value(kTreeKey + kSubGroup7).tlv, msg.get(), local), RSVP_OK);
    const RSVP_FILTER_SPEC_NODE_S *filter = RSVP_ListFirst(RSVP_ListFirst(msg->resv.flowList)->filterList);
    EXPECT_EQ(std::tuple(filter->filterSpec.cType, filter->filterSpec.subGroupId, filter->filterSpec.subGroupOrigId),
              std::tuple(12, 9, kOwnAddr));
    EXPECT_EQ(RSVP_ListFirst(filter->s2lList)->destination, 0x0A000005u);
    EXPECT_EQ(std::tuple(msg->resv.style.style, msg->resv.confirmReceiver), std::tuple(RSVP_STYLE_FF, local->LsrId));

    // Three refusals: two leaves in one request, a point-to-point key for which no session exists,
    // and two stray bytes at the end. The last logs 20 + 2 = 22, the length behind the key.
    for (const auto &[request, reason] : {std::pair(kTreeKey + kTwoLeaves, "Tlv type is 44."),
                                          {kKey, "Failed to Get SessionEntry !"},
                                          {kTreeKey + kSubGroup7 + "0034", "Invalid total length: 22."}}) {
        const RSVP_MSG_OWNER refused = RSVP_NewMsg(RSVP_MSG_RESV, local);
        EXPECT_EQ(RSVP_DecTlvSubSndResv(Value(request).tlv, refused.get(), local), RSVP_ERR);
        EXPECT_TRUE(HasLogged(reason)) << reason;
    }
}

// The request type picks the message: 9 builds a PathTear, which keeps the incoming sub-group 7,
// and 8 builds a ResvTear, which uses the outgoing sub-group 9.
TEST_F(TemRequest, DeleteOfALeafBecomesATear)
{
    // The ResvTear takes its style from the session, so the style is set there and not through the
    // attribute flags.
    AddLeafInSubGroups()->lsp->session->style.style = RSVP_STYLE_SE;
    RSVP_SESSION_KEY_S *session = nullptr;
    const RSVP_MSG_OWNER pathTear = RSVP_NewMsg(RSVP_MSG_PATHTEAR, local);
    ASSERT_EQ(RSVP_CreateTearFromTemMsg(pathTear.get(), Value(kTreeKey + kSubGroup7, 9).tlv, &session, local), RSVP_OK);
    EXPECT_EQ(std::tuple(session->cType, pathTear->inIfIndex, pathTear->pathTear.senderTemplate.subGroupId,
                         RSVP_ListFirst(pathTear->pathTear.s2lList)->destination),
              std::tuple(13, RSVP_NONE, 7, 0x0A000005u));

    const RSVP_MSG_OWNER resvTear = RSVP_NewMsg(RSVP_MSG_RESVTEAR, local);
    ASSERT_EQ(RSVP_CreateTearFromTemMsg(resvTear.get(), Value(kTreeKey + kSubGroup7, 8).tlv, &session, local), RSVP_OK);
    const RSVP_FILTER_SPEC_NODE_S *filter = RSVP_ListFirst(RSVP_ListFirst(resvTear->resvTear.flowList)->filterList);
    EXPECT_EQ(std::tuple(resvTear->head.msgType, resvTear->resvTear.style.style, filter->filterSpec.subGroupId,
                         RSVP_ListFirst(filter->s2lList)->destination),
              std::tuple(RSVP_MSG_RESVTEAR, RSVP_STYLE_SE, 9, 0x0A000005u));

    // Each refused delete is counted. Two leaves, and a sub-group TLV that claims 0x40 = 64 bytes
    // but has 4, count as failed builds. A well-formed key without a session has its own counter.
    EXPECT_EQ(RSVP_ProcTemDeleteMsg(Value(kTreeKey + kTwoLeaves, 9).tlv, local), RSVP_ERR);
    EXPECT_EQ(RSVP_ProcTemDeleteMsg(Value(kTreeKey + "002c0040 0a000001", 9).tlv, local), RSVP_ERR);
    EXPECT_EQ(RSVP_ProcTemDeleteMsg(Value(kKey, 9).tlv, local), RSVP_ERR);
    EXPECT_EQ(std::tuple(local->tunnel.received.tearBuildFail, local->tunnel.received.tearWithoutSession),
              std::tuple(2u, 1u));
}

// The error spec follows the key as 8 bytes: the node, one byte of flags, one of code and two of
// value, so 04180006 reads as 4, 24 and 6. The first request lacks the last byte.
TEST_F(TemRequest, PathErrRequestNeedsItsWholeErrorSpec)
{
    const RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATHERR, local);
    EXPECT_EQ(RSVP_DecTlvPathErr(Value(kKey + "0a000009 041800").tlv, msg.get(), local), RSVP_ERR);
    ASSERT_EQ(RSVP_DecTlvPathErr(Value(kKey + "0a000009 04180006").tlv, msg.get(), local), RSVP_OK);
    const RSVP_ERROR_SPEC_S &error = msg->pathErr.errorSpec;
    EXPECT_EQ(std::tuple(error.node, error.flags, error.code, error.value), std::tuple(kEgress, 4, 24, 6));
    EXPECT_EQ(std::tuple(msg->pathErr.senderTemplate.lspId, RSVP_ListFirst(msg->pathErr.s2lList)->destination),
              std::tuple(1, kEgress));
}

// Bypass reports

const std::string kBypass = "07000064 0a000003 0a000001 06051003 ffffffff 00000001 00000002 00000004 "
                            "00000009 00000077 00000088 000005dc 0a020000 ";
// Length 0x24 = 36 is a count plus two hops of 16 bytes: two flag words, address and prefix
// length. A 1 in the first flag word becomes 0x20, a 1 in the second becomes 0x40.
const std::string kTwoHops =
    "00060024 00000002 00000001 00000000 0a000002 00000020 00000000 00000001 0a010103 00000018 ";
// A leading word and eight 64-bit bandwidths, 4 + 8 * 8 = 68 = 0x44 bytes. The value 1000 starts
// at byte 4 + 2 * 8 = 20, the place of CT2.
const std::string kOnlyCt2 = "00000000" + std::string(32, '0') + "00000000 000003e8" + std::string(80, '0') + " ";

// Owns what the decoder allocates into a report, also when the decode stops halfway, so tests need
// no cleanup for refused reports.
struct BypassReport : RSVP_BYPASS_REPORT_S {
    // Zeroes the whole base. Otherwise the destructor would free stray pointers after a decode
    // that failed early.
    BypassReport() : RSVP_BYPASS_REPORT_S{} {}
    ~BypassReport()
    {
        RSVP_FreeRroInfo(&rro);
        RSVP_Free(&protIfs, nullptr);
    }
};

TEST_F(TemRequest, BypassReportIsDecodedWithAllItsParts)
{
    const Value whole(kBypass + "0003000d 05000000 000003e8 00000000 00 " + kTwoHops +
                      "001a0014 00020000 00000003 ffffffff 00000004 ffffffff 00630001 00 00510044" + kOnlyCt2);
    BypassReport report;
    ASSERT_EQ(RSVP_DecTlvBypassInfo(whole.tlv, &report, local), RSVP_OK);
    const RSVP_BYPASS_ATTR_S &attr = report.attr;
    EXPECT_EQ(std::tuple(report.key.tunnelId, report.key.destination, report.key.tunnelExtId),
              std::tuple(100, 0x0A000003u, kIngress));
    // The words 1, 2, 4 are include-any, exclude-any, include-all in a report, unlike the order in
    // the fast reroute TLV of a create.
    EXPECT_EQ(
        std::tuple(attr.setupPriority, attr.hopLimit, attr.flags, attr.includeAny, attr.excludeAny, attr.includeAll),
        std::tuple(6, 16, 3, 1u, 2u, 4u));
    EXPECT_EQ(std::tuple(attr.availableCount, attr.ftid, attr.mtu, attr.notifyFlags, attr.createType),
              std::tuple(9u, 0x77u, 1500u, 10u, 2));
    EXPECT_EQ(std::tuple(report.frrBandwidth.count, report.frrBandwidth.lastIndex, report.frrBandwidth.bandwidth[0]),
              std::tuple(2, 0, 125000.));
    EXPECT_EQ(std::tuple(report.cfgBandwidth.count, report.cfgBandwidth.lastIndex, report.cfgBandwidth.bandwidth[2]),
              std::tuple(1, 2, 125000.));
    // Every protected interface takes 8 bytes, and the first word of each pair is the index. The
    // words ffffffff are not kept.
    EXPECT_EQ(std::vector(report.protIfs, report.protIfs + report.protIfCount), (std::vector{3u, 4u}));
    const RSVP_RRO_ENTRY_S *hops = report.rro->entries;
    EXPECT_EQ(std::tuple(report.rro->count, hops[0].flags, hops[1].flags, hops[1].address, hops[1].prefixLength),
              std::tuple(2u, 0x20, 0x40, 0x0A010103u, 24u));

    // All TLVs behind the fixed part are optional, so a prefix that ends between two of them is a
    // good report. The fixed part has 52 bytes, and the TLVs add 17, 40, 24 and 5: 69, 109, 133,
    // 138.
    const std::set<size_t> boundaries{52, 69, 109, 133, 138};
    for (size_t size = 0; size < whole.bytes.size(); size++) {
        BypassReport cut;
        const Value prefix(Bytes(whole.bytes.data(), whole.bytes.data() + size));
        EXPECT_EQ(RSVP_DecTlvBypassInfo(prefix.tlv, &cut, local) == RSVP_OK, boundaries.contains(size)) << size;
    }
}

TEST_F(TemRequest, BadBypassReportsAreRefusedWithTheirReason)
{
    // Several rows give a count that the length cannot hold. Two interfaces need 2 * 8 = 16 bytes
    // where 4 are left, and a hop count of ffffffff must be refused rather than wrap round in the
    // size calculation.
    const struct {
        std::string report;
        uint32_t result;
        const char *reason;
    } rows[] = {
        {"0d" + kBypass.substr(2), RSVP_ERR, "Invalid Session Ctype."},
        {kBypass + "00030007 01000000 000001", RSVP_ERR, "Invalid DsteBandwidth length:3."},
        {kBypass + "00400004 00000000", RSVP_ERR, "FRR_BANDWIDTH failed(type = 64, length = 4)."},
        {kBypass + "00060004 00000000", RSVP_TEM_MALFORMED, "RroHopNum can't be zero."},
        {kBypass + "00060004 ffffffff", RSVP_TEM_MALFORMED, "is not right(4)"},
        {kBypass + "00060007 00000002 000000", RSVP_TEM_MALFORMED, "is not right(7)"},
        {kBypass + "001a0004 00000000", RSVP_TEM_MALFORMED, "ProtectedIfNum can't be zero."},
        {kBypass + "001a0008 00020000 00000003", RSVP_TEM_MALFORMED, "Length is not Enough(8 < 8)."},
        {kBypass + "00630004 0000", RSVP_ERR, "Wrong pkt! Type is 99"},
    };
    for (const auto &row : rows) {
        BypassReport report;
        EXPECT_EQ(RSVP_DecTlvBypassInfo(Value(row.report).tlv, &report, local), row.result) << row.reason;
        EXPECT_TRUE(HasLogged(row.reason)) << row.reason;
    }
}

// Both entries point to the same array, so a copy that took over the pointers would share it with
// the source.
TEST_F(TemRequest, CopyOfAnRroOwnsItsSrlgs)
{
    uint32_t srlgs[] = {0x51, 0x52};
    auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, 2, local);
    rro->entries[0] = rro->entries[1] = {.type = RSVP_SUBOBJ_SRLG, .srlgCount = 2, .srlg = srlgs};
    RSVP_RRO_INFO_S *copy = nullptr;
    // The loop ends with a run in which no allocation fails, and the copy from that run is used
    // below.
    ForEachFailedAllocation([&] { return RSVP_CopyRroInfo(&copy, rro, local); });
    // Changes the source after copying; the copy must still have the old value.
    srlgs[1] = 0;
    EXPECT_EQ(copy->entries[1].srlg[1], 0x52u);
    RSVP_FreeRroInfo(&copy);
    // Frees just the route block. Its SRLG array is on the stack, so the source must not go
    // through RSVP_FreeRroInfo as the copy does.
    RSVP_Free(&rro, local);
}

// TE-MIB

TEST_F(TemRequest, TunnelTableListsTransitLspsInTheOrderOfTheMib)
{
    // Tunnel 10 is added first and must be listed last. The two LSPs of tunnel 2 differ in their
    // ingress, which is the next thing the order goes by. The egress LSP gets no row, yet the call
    // reports success.
    for (const TestLsp &lsp : {TestLsp{.tunnel = 10, .lspId = 0},
                               {.tunnel = 2, .ingress = kIngress + 1},
                               {.tunnel = 2},
                               {.tunnel = 3, .role = RSVP_LSR_EGRESS}})
        EXPECT_EQ(RSVP_TEMIB_CreateTunnelTable(AddPsb(lsp), local), RSVP_OK);
    std::vector<std::pair<uint16_t, uint32_t>> rows;
    for (const RSVP_TEMIB_TUNNEL_S &row : local->tunnel.temibTunnelTree)
        rows.emplace_back(row.key.tunnelId, row.key.ingress);
    EXPECT_EQ(rows, (decltype(rows){{2, kIngress}, {2, kIngress + 1}, {10, kIngress}}));
    RSVP_TEMIB_DestroyTunnelTableTree(local);
}

// A tree has one row, which points to one of its leaves. The first leaf creates it and the others
// get an error because it is already there.
TEST_F(TemRequest, TunnelTableKeepsTheRowOfATreeUntilItsLastLeafGoes)
{
    RSVP_PSB_S *leaves[3];
    for (uint32_t i = 0; i < 3; i++) {
        leaves[i] = AddPsb({.cType = RSVP_SESSION_P2MP, .leaf = kEgress + i, .subGroup = 1});
        Connect(leaves[i]);
        EXPECT_EQ(RSVP_TEMIB_CreateTunnelTable(leaves[i], local), i == 0 ? RSVP_OK : RSVP_ERR);
    }
    const auto &table = local->tunnel.temibTunnelTree;
    // The row points to the leaf that is deleted here, so it must be handed to another leaf of the
    // tree or it would keep a dangling pointer. The last one added takes it over.
    RSVP_DeletePsb(&leaves[0], local);
    EXPECT_EQ(RSVP_TreeFirst(table)->psb, leaves[2]);
    RSVP_DeletePsb(&leaves[2], local);
    EXPECT_EQ(RSVP_TreeFirst(table)->psb, leaves[1]);
    RSVP_DeletePsb(&leaves[1], local);
    EXPECT_TRUE(RSVP_TreeIsEmpty(table));
}

// The leaves share the tunnel but have different senders, so both get a row of their own. Deleting
// the first must remove its row instead of handing it to the second leaf, and the table must end
// up empty.
TEST_F(TemRequest, TunnelTableHandsNoRowToTheLeafOfAnotherSender)
{
    RSVP_PSB_S *leaves[2];
    for (uint32_t i = 0; i < 2; i++) {
        leaves[i] = AddPsb({.cType = RSVP_SESSION_P2MP, .leaf = kEgress + i, .subGroup = 1});
        // The sender is changed before the leaf is connected and gets its row, so that the row is
        // made for the new sender.
        leaves[i]->leafKey.sender += i;
        Connect(leaves[i]);
        EXPECT_EQ(RSVP_TEMIB_CreateTunnelTable(leaves[i], local), RSVP_OK);
    }
    for (RSVP_PSB_S *&leaf : leaves)
        RSVP_DeletePsb(&leaf, local);
    EXPECT_TRUE(RSVP_TreeIsEmpty(local->tunnel.temibTunnelTree));
}
} // namespace
