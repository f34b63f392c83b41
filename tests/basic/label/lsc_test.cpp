// The requests to the label switching controller as they arrive there, the batch update, and the decoders.
#include "basic/label/rsvp_bas_mmgr_lsc.h"

#include <functional>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/label/rsvp_bas_encdec_lsci_batch.h"
#include "basic/label/rsvp_bas_encdec_lsci_encode.h"
#include "basic/label/rsvp_bas_mmgr_lsc_channel.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "lab/tlv.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "tests/support/lsc_channel.h"

using namespace std::chrono_literals;

namespace
{
// The state of an LSP that is reserved and has asked for label and bandwidth. A connect request is
// written only while something is still asked for; with RSVP_PSB_RESERVED alone it is dropped.
constexpr uint8_t kAskedToConnect = RSVP_PSB_RESERVED | RSVP_PSB_LABEL_ASKED | RSVP_PSB_BANDWIDTH_ASKED;
// The three LSPs share tunnel and LSP number and differ in their kind, which shows in the key TLV
// of a request: type 4 for this one, 5 for the tree and 72 for GMPLS.
constexpr TestLsp kP2p{.tunnel = 5, .lspId = 7};
constexpr TestLsp kP2mp{.tunnel = 5, .lspId = 7, .cType = RSVP_SESSION_P2MP, .leaf = 0x0A000063, .subGroup = 3};
constexpr TestLsp kGmpls{.tunnel = 5, .lspId = 7, .flags = RSVP_SESSION_GMPLS};

// A TLV has two bytes of type and two of length, and the length leaves out these four. The last
// word of this key is 0 for the LSP itself and the index of the cross-connect for a detour.
const std::string kP2pKey = "0004 0014 0a000009 0007 0005 0a000001 0a000001 00000000";
const std::string kP2mpKey = "0005 0010 0a000009 0007 0005 0a000001 0a000001";
// The in-segment that AddUp sets up: address, interface 1, label 0x10 = 16.
const std::string kInSegment = "0017 0014 00 00 0000 0a010101 00000001 00000010 00000000";
// The out-segment that AddUp sets up: MTU 0x5dc = 1500, interface 2, next hop, label 0x11 = 17.
// The MTU starts at byte 4 of the value and the label at byte 16, which the tests use to cut
// single fields out of SentValue.
const std::string kOutSegment = "0018 0018 00 00 0000 000005dc 00000002 0a010103 00000011 00 000000";
// The length 0x28 = 40 covers seven zero words and a nested TLV of 4 + 8 bytes.
const std::string kNoBandwidth = "0009 0028 00000000 00000000 00000000 00000000 00000000 00000000 00000000"
                                 "0041 0008 00 000000 00000000";

// Brings the expected text into the form that ToHex gives to the sent bytes, so the tests can
// space their bytes by field.
std::string Hex(const std::string &text)
{
    const Bytes bytes = FromHex(text);
    return ToHex(bytes.data(), bytes.size());
}

TestLsp As(TestLsp lsp, uint32_t role)
{
    lsp.role = role;
    return lsp;
}

// "22(4 9 24 82)": the types of the TLVs, those of reverse segments marked with '<'.
std::string Shape(const std::vector<Tlv> &tlvs)
{
    std::string text;
    for (const Tlv &tlv : tlvs) {
        text += (text.empty() ? "" : " ") + std::to_string(tlv.type);
        // The first byte of a segment's value is 1 when the segment belongs to the reverse
        // direction.
        if ((tlv.type == 23 || tlv.type == 24) && tlv.U8(0) == 1)
            text += "<";
        // These types hold other TLVs. Type 22 has 8 bytes of its own in front of them, the rest
        // begin with the first inner TLV at once.
        if (tlv.type == 22 || tlv.type == 30 || tlv.type == 31 || tlv.type == 39 || tlv.type == 43)
            text += "(" + Shape(tlv.Inner(tlv.type == 22 ? 8 : 0)) + ")";
    }
    return text;
}
} // namespace

// Fixture for the tests below. AddUp, Bind and AddDetour build the state of an LSP, Ask makes a
// request from it, and the Sent functions return what has arrived at the far end since the last
// look. Looking empties the record, so each check sees just the messages that came after the one
// before.
class Lsc : public LscChannelTest
{
  protected:
    Lsc()
    {
        // With no label set for egresses, an egress asks for its own label; the test of the null
        // label sets 3 here.
        local->resv.egressLabel = RSVP_NONE;
        // The number of PSBs one batch message may take; it is high enough here that the message
        // size is what ends a message.
        local->peers.haCfg.LscBatchUpdateSliceNum = 300;
        local->smooth.lscActive.state = RSVP_SMOOTH_NORMAL;
    }

    // Connected from label 16 on interface 1 to label 17 on interface 2.
    RSVP_PSB_S *AddUp(const TestLsp &lsp)
    {
        RSVP_PSB_S *psb = AddPsb(lsp);
        LinkHops(psb);
        Connect(psb);
        psb->LabelToUpStream = 16;
        psb->LabelFromDownStream = 17;
        psb->outBranch->mtu = 1500;
        return psb;
    }
    // Ties the LSP to a bypass tunnel. Label 99 and the key turn up in TLV 12 of the fast reroute
    // requests and of the batch, 99 as 0x63.
    RSVP_FRR_INFO_S *Bind(RSVP_PSB_S *psb)
    {
        psb->frrInfo = RSVP_New<RSVP_FRR_INFO_S>(RSVP_MEM_FRR, local);
        psb->frrInfo->psb = psb;
        psb->frrInfo->mergePointLabel = 99;
        psb->frrInfo->bypassKey = {.destination = 0x03030303, .tunnelId = 9, .tunnelExtId = 0x02020202};
        return psb->frrInfo;
    }
    // A detour that passes, connected from label 30 to label 31.
    RSVP_PSB_NBR_NODE_S *AddDetour(RSVP_PSB_S *psb, uint32_t nextHop = 0x0A010104)
    {
        RSVP_PSB_NBR_NODE_S *node = RSVP_AddPsbInDownStreamNbr(psb, Nbr(nextHop), local);
        node->downDetour = RSVP_New<RSVP_DOWNSTREAM_DETOUR_INFO_S>(RSVP_MEM_DETOUR, local);
        RSVP_InitDownStreamDetourInfo(node->downDetour);
        node->downDetour->OutIfIndex = 2;
        node->downDetour->NextHopAddr = nextHop;
        node->downDetour->LabelFromDownStream = 31;
        node->downDetour->RecvMtu = 1500;
        // Marks that a Resv has come for the detour. Without it a batch does not describe the
        // detour.
        node->ResvState = 1;
        RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
        xc->LabelToUpStream = 30;
        RSVP_AddDownStreamNbrInDetourXc(xc, node, local);
        return node;
    }
    // Asks on behalf of the LSP itself: cross-connect index 0 and the main downstream neighbour.
    // Tests of detours call RSVP_SendLscMsgTommgr with their own index and node.
    uint32_t Ask(RSVP_PSB_S *psb, uint32_t request, uint16_t xcFlags = 0, uint8_t frrRequest = 0)
    {
        return RSVP_SendLscMsgTommgr(psb, request, xcFlags, frrRequest, 0, RSVP_GetPsbMainDownStreamNbrNode(psb, local),
                                     local);
    }
    std::string SentShape()
    {
        std::string text;
        // Messages are separated by a bar and the TLVs within one by a space, so the text shows
        // whether requests shared a message. The TLVs start behind a header of 12 bytes.
        for (const Bytes &message : Sent())
            text += (text.empty() ? "" : " | ") + Shape(Tlvs(message, 12));
        return text;
    }
    // The value of one TLV inside the one request that has been sent.
    std::string SentValue(uint16_t type)
    {
        const std::vector<Bytes> messages = Sent();
        // With any other number of messages the count is returned as text, which makes the
        // comparison fail and says why.
        if (messages.size() != 1)
            return std::to_string(messages.size()) + " messages";
        const Tlv request = Tlvs(messages[0], 12).at(0);
        const std::optional<Tlv> tlv = request.Find(type, request.type == 22 ? 8 : 0);
        return tlv ? ToHex(tlv->value.data(), tlv->value.size()) : "none";
    }
    void Reset()
    {
        // Taking LSPs down sends requests of its own, so the record of sent messages is emptied
        // afterwards and not before.
        TakeDown();
        Sent();
    }
    void StartBatch()
    {
        // The batch goes straight to the channel because RSVP_LsciSendBatchCtrlTommgr refuses this
        // type of message.
        RSVP_SendOnChannel(local->peers.lsc.inst, RSVP_LSC_BATCH_UPDATE,
                           RSVP_LSCI_BATCH_S{.keyKind = RSVP_LSCI_KEY_BATCH}, local);
    }
};

// Requests

TEST_F(Lsc, ConnectCarriesEveryAttribute)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    psb->PsbReserveState = kAskedToConnect;
    psb->sessionAttr = RSVP_CreateSessionAttr(4, local);
    *psb->sessionAttr = {.cType = 1,
                         .excludeAny = 0xE1,
                         .includeAny = 0xA1,
                         .includeAll = 0xA2,
                         .setupPriority = 6,
                         .holdingPriority = 3,
                         .flags = RSVP_ATTR_SE_STYLE,
                         .nameLength = 4};
    // The class bandwidths are sent as 125000 * 8 / 1000 = 1000 and 250 * 8 / 1000 = 2. The class
    // in the middle has none, so it is left out and the mask before the values is 0x05, bits 0 and
    // 2.
    psb->lsp->classType = {.count = 2, .classType = 2, .bandwidth = {125000, 0, 250}};
    psb->lsp->bwExt = RSVP_New<RSVP_BW_EXT_S>(RSVP_MEM_SIGNAL, local);
    *psb->lsp->bwExt = {1, 2, 3};
    psb->resvLspAttr = RSVP_New<RSVP_LSP_ATTR_INFO_S>(RSVP_MEM_SIGNAL, local);
    psb->resvLspAttr->attrFlags = RSVP_ATTR_FLAG_ENTROPY_LABEL;
    psb->lspType = 2;
    RSVP_SetObject(psb->pathObjects, RSVP_HAS_LSP_TYPE);

    EXPECT_EQ(Ask(psb, RSVP_LSC_CONNECT), RSVP_OK);
    // The outer length 0xb4 = 180 is made of the 12 byte header, 4 bytes of TLV header and 0xa4 =
    // 164 bytes of value.
    EXPECT_EQ(SentHex(), Hex("00b4 01 04 00000001 00000000  0016 00a4 00000001 02 01 0000" + kP2pKey +
                             "0009 002c 06 03 02 00 000000e1 000000a1 000000a2 00000000 00000000 00000000"
                             "0041 000c 05 000000 000003e8 00000002"
                             "007f 000c 00000001 00000002 00000003" +
                             kInSegment + kOutSegment + "0052 0004 01 000000  009d 0004 00400000"));
    // The calculated length is an estimate that leaves room to spare: the TLV above takes 4 + 164
    // = 168 bytes.
    EXPECT_EQ(RSVP_CalcReserveLspXcLen(psb), 192u);

    psb->SoftPreempted = 1; // keeps its class types; a style that a Resv has brought counts before the wish
    psb->lsp->session->style.style = RSVP_STYLE_FF;
    RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_PLAIN, local);
    EXPECT_EQ(SentValue(9), Hex("06 03 01 00 000000e1 000000a1 000000a2 00000000 00000000 00000000"
                                "0041 000c 05 000000 00000000 00000000"));
}

TEST_F(Lsc, ReserveOfATreeAndOfABidirectionalLsp)
{
    // A transit LSP reserves with its out-segment alone. For a tree the key is followed by TLV 6,
    // which names the subgroup, 3, and the leaf.
    RSVP_PSB_S *leaf = AddUp(kP2mp);
    leaf->PsbReserveState = RSVP_PSB_RESERVE_ASKED;
    Ask(leaf, RSVP_LSC_RESERVE);
    EXPECT_EQ(SentHex(), Hex("0084 01 03 00000001 00000000  0016 0074 00000001 02 00 0000" + kP2mpKey +
                             "0006 000c 02 00 0003 0a000001 0a000063" + kNoBandwidth + kOutSegment));

    // A bidirectional LSP sends four segments, two for each direction, and those of the reverse
    // direction begin with 01.
    RSVP_PSB_S *psb = AddUp(kGmpls);
    psb->PsbReserveState = RSVP_PSB_RESERVE_ASKED;
    psb->pathHop.tlvAddress = 0x0B000001;
    psb->gmplsNextHop = 0x0B000003;
    // The reverse direction enters at the downstream side and leaves at the upstream side: label
    // 40 = 0x28 appears in the out-segment on interface 1, label 41 = 0x29 in the in-segment on
    // interface 2.
    psb->inBranch->LabelFromUpstream = 40;
    psb->outBranch->reverseLabel = 41;
    psb->suggestedLabel = 42;
    psb->lsp->switchingKind = 2;
    Ask(psb, RSVP_LSC_RESERVE);
    EXPECT_EQ(SentHex(), Hex("00d4 01 03 00000002 00000000  0016 00c4 00000002 02 00 0000"
                             "0048 0014 0a000009 0007 0005 0a000001 0a000001 00000000" +
                             kNoBandwidth +
                             "0017 0014 00 00 0000 0b000001 00000001 00000010 00000000"
                             "0018 0018 01 00 0000 000005dc 00000001 0b000001 00000028 00000000"
                             "0018 0018 00 00 0000 000005dc 00000002 0b000003 00000011 00000000"
                             "0017 0014 01 00 0000 0b000003 00000002 00000029 00000000"
                             "007d 0004 1e 000000  007e 0004 0000002a"));
    // Both figures exceed what was written above: 120 and 200 bytes once the 12 byte message
    // header is taken off.
    EXPECT_EQ(RSVP_CalcReserveLspXcLen(leaf), 172u);
    EXPECT_EQ(RSVP_CalcReserveLspXcLen(psb), 228u);
}

TEST_F(Lsc, ARequestHoldsTheSegmentsThatItIsAbout)
{
    constexpr uint16_t kBoth = RSVP_XC_IN_SEGMENT | RSVP_XC_OUT_SEGMENT;
    constexpr uint8_t kUp = RSVP_PSB_RESERVED | RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH;
    // The role decides which segments exist: an ingress has no in-segment and an egress no
    // out-segment, even if the flags name both. The state bits decide whether a reserve or connect
    // is still wanted, and for the tree with just its label asked, the connect holds the
    // in-segment alone. A release follows its flags; an out label released on its own names the
    // segment for a tree, while for P2P the key is enough.
    const struct {
        const char *name;
        TestLsp lsp;
        uint8_t state;
        uint32_t request;
        uint16_t xcFlags;
        const char *shape;
    } rows[] = {
        // clang-format off
        {"reserve at the ingress", As(kP2p, RSVP_LSR_INGRESS), RSVP_PSB_RESERVE_ASKED, RSVP_LSC_RESERVE, 0, "22(4 9 24 82)"},
        {"reserve at the egress",  As(kP2p, RSVP_LSR_EGRESS),  RSVP_PSB_RESERVE_ASKED, RSVP_LSC_RESERVE, 0, "22(4 9 82)"},
        {"no longer to reserve",   kP2p,                       RSVP_PSB_RESERVED,      RSVP_LSC_RESERVE, 0, ""},
        {"connect at the ingress", As(kP2p, RSVP_LSR_INGRESS), kAskedToConnect,        RSVP_LSC_CONNECT, 0, "22(4 9 24 82)"},
        {"connect at the egress",  As(kP2p, RSVP_LSR_EGRESS),  kAskedToConnect,        RSVP_LSC_CONNECT, 0, "22(4 9 23 82)"},
        {"connect the label",      kP2mp,                      RSVP_PSB_LABEL_ASKED,   RSVP_LSC_CONNECT, 0, "22(5 6 9 23)"},
        {"no longer to connect",   kP2p,                       RSVP_PSB_RESERVED,      RSVP_LSC_CONNECT, 0, ""},
        {"release",                kP2p,                       kUp, RSVP_LSC_RELEASE, kBoth,              "30(4 23 24)"},
        {"release at the ingress", As(kP2p, RSVP_LSR_INGRESS), kUp, RSVP_LSC_RELEASE, RSVP_XC_IN_SEGMENT, "30(4)"},
        {"release at the egress",  As(kP2p, RSVP_LSR_EGRESS),  kUp, RSVP_LSC_RELEASE, kBoth,              "30(4 23)"},
        {"release both ways",      kGmpls,                     kUp, RSVP_LSC_RELEASE, kBoth,              "30(72 23 24< 24 23<)"},
        {"a label alone, P2P",     kP2p,                       kUp, RSVP_LSC_RELEASE, RSVP_XC_OUT_LABEL,  "30(4)"},
        {"a label alone, P2MP",    kP2mp,                      kUp, RSVP_LSC_RELEASE, RSVP_XC_OUT_LABEL,  "30(5 24)"},
        // clang-format on
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        RSVP_PSB_S *psb = AddUp(row.lsp);
        psb->PsbReserveState = row.state;
        // The request is accepted even when its state no longer calls for it. That is found out
        // when the message is written, so such a row returns RSVP_OK and sends nothing.
        EXPECT_EQ(Ask(psb, row.request, row.xcFlags), RSVP_OK);
        EXPECT_EQ(SentShape(), row.shape);
        // The rows use the same keys again, so the LSP of this one has to go, along with the
        // requests that its removal causes.
        Reset();
    }
}

TEST_F(Lsc, RequestsShareAMessageAndThoseOfGonePsbsAreDropped)
{
    RSVP_PSB_S *psbs[4];
    for (uint16_t i = 0; i < 4; i++) {
        // The second is an egress, so its request has no out-segment and the shapes tell which
        // requests have survived.
        psbs[i] = AddUp({.tunnel = i, .role = i == 1 ? RSVP_LSR_EGRESS : RSVP_LSR_TRANSIT});
        psbs[i]->PsbReserveState = RSVP_PSB_RESERVE_ASKED;
        Ask(psbs[i], RSVP_LSC_RESERVE);
    }
    // The requests are still waiting to be written at this point. One loses its whole PSB, the
    // next just its downstream neighbour, and neither may appear in the message.
    RSVP_DeletePsb(&psbs[2], local);
    RSVP_DeletePsbInDownStreamNbr(psbs[3], local);
    EXPECT_EQ(SentShape(), "22(4 9 24 82) 22(4 9 82)");

    loop.RunFor(6s); // unanswered, each is repeated on its own
    EXPECT_EQ(SentShape(), "22(4 9 24 82) | 22(4 9 82)");
}

TEST_F(Lsc, AnEgressAsksForTheNullLabelUntilItIsUp)
{
    local->resv.egressLabel = 3;
    // P2P takes the configured label 3, while the tree keeps asking for its own label, 0x10 = 16.
    for (const auto &[lsp, label] : {std::pair{kP2p, "00000003"}, {kP2mp, "00000010"}}) {
        RSVP_PSB_S *psb = AddUp(As(lsp, RSVP_LSR_EGRESS));
        Ask(psb, RSVP_LSC_RELEASE, RSVP_XC_IN_SEGMENT);
        // Bytes 12 to 15 of the in-segment hold the label. An LSP that is already up is released
        // with the label it really has, whatever is set for egresses.
        EXPECT_EQ(SentValue(23).substr(24, 8), "00000010");
        psb->PsbReserveState = kAskedToConnect;
        Ask(psb, RSVP_LSC_CONNECT);
        EXPECT_EQ(SentValue(23).substr(24, 8), label);
    }
}

TEST_F(Lsc, ReleaseAndDeleteOutliveTheirPsb)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    // The release is read after the PSB has been deleted, so its key and segments must have been
    // saved when it was asked for. Reserve and connect requests are dropped in that case.
    RSVP_DeletePsb(&psb, local);
    EXPECT_EQ(SentHex(), Hex("005c 01 05 00000001 00000000  001e 004c" + kP2pKey + kInSegment + kOutSegment));

    RSVP_PSB_S *leaf = AddUp(As(kP2mp, RSVP_LSR_INGRESS));
    // The label now differs from the one that was connected. The release of bandwidth, marked 01
    // in the second byte, still names 0x11 = 17, and the release of the label names 0x12 = 18.
    leaf->LabelFromDownStream = 18;
    Ask(leaf, RSVP_LSC_RELEASE, RSVP_XC_OUT_BANDWIDTH);
    Ask(leaf, RSVP_LSC_RELEASE, RSVP_XC_OUT_LABEL);
    Ask(leaf, RSVP_LSC_DELETE_LEAF);
    // The two releases share one message and one transaction number; the deletion of the leaf has
    // another type and travels in a message of its own.
    EXPECT_EQ(SentHex(), Hex("0074 01 05 00000002 00000000"
                             "001e 0030" +
                             kP2mpKey +
                             "0018 0018 00 01 0000 000005dc 00000002 0a010103 00000011 00000000"
                             "001e 0030" +
                             kP2mpKey +
                             "0018 0018 00 00 0000 000005dc 00000002 0a010103 00000012 00000000"
                             "0030 01 0a 00000003 00000000  0042 0020" +
                             kP2mpKey + "0024 0008 01 000000 0a000063"));

    // Registration is not complete in this state: a request is refused at once, nothing is kept
    // for later.
    local->peers.lsc.cmptState = RSVP_CMPT_AVAILABLE;
    EXPECT_EQ(Ask(leaf, RSVP_LSC_RELEASE, RSVP_XC_OUT_SEGMENT), RSVP_ERR);
    EXPECT_EQ(RSVP_LsciSendUpdateMsgTommgr(leaf, RSVP_LSC_UPDATE_PLAIN, local), RSVP_ERR);
    EXPECT_EQ(SentHex(), "");
}

TEST_F(Lsc, Updates)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_PLAIN, local);
    EXPECT_EQ(SentHex(), Hex("004c 01 09 00000001 00000000  0027 003c" + kP2pKey + kOutSegment + "0052 0004 00000000"));
    RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_TRAFFIC_OPER, local);
    EXPECT_EQ(SentShape(), "39(4 24 23 82)");
    // RSVP_NONE stands for an unknown MTU. The first update works out 1400 = 0x578 and keeps it in
    // the out-branch, so the 1300 of the second round has no effect.
    psb->outBranch->mtu = RSVP_NONE;
    for (uint32_t resvMtu : {1400u, 1300u}) { // an unknown MTU is worked out, a known one is not
        psb->resvMtu = resvMtu;
        RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_PLAIN, local);
        EXPECT_EQ(SentValue(24).substr(8, 8), "00000578");
    }
    Reset();

    RSVP_PSB_S *gmpls = AddUp(kGmpls);
    RSVP_LsciSendUpdateMsgTommgr(gmpls, RSVP_LSC_UPDATE_PLAIN, local);
    EXPECT_EQ(SentShape(), "39(0 24)");

    TestLsp otherLeaf = kP2mp;
    otherLeaf.leaf++;
    RSVP_PSB_S *leaving = AddUp(kP2mp);
    RSVP_PSB_S *staying = AddUp(otherLeaf);
    RSVP_AddPsbInLeaf(staying->lsp, staying, local);
    // Drops what building the tree has sent, so that the update below is the first message.
    Sent();
    // The leaving PSB asks, but the update must speak for the tree through a leaf that stays: TLV
    // 36 names the other one.
    RSVP_LsciSendUpdateMsgTommgr(leaving, RSVP_LSC_UPDATE_BY_OTHER_PSB, local);
    RSVP_DeletePsb(&leaving, local);
    const std::vector<Bytes> messages = Sent();
    ASSERT_FALSE(messages.empty());
    // Only the first message is examined, as deleting the PSB may send more after the update.
    const Tlv update = Tlvs(messages[0], 12).at(0);
    EXPECT_EQ(Shape({update}), "39(5 24 36)");
    EXPECT_EQ(update.Find(36)->U32(4), otherLeaf.leaf);
}

TEST_F(Lsc, TheInSegmentFlagOnceClearedStaysSo)
{
    RSVP_PSB_S *psb = AddUp(kP2mp);
    // Returns the second byte of the in-segment's value as two hex digits.
    const auto flag = [&](uint32_t trafficOper) {
        psb->trafficOper = trafficOper;
        RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_TRAFFIC_OPER, local);
        return SentValue(23).substr(2, 2);
    };
    EXPECT_EQ(flag(0x80000001), "01");
    EXPECT_EQ(flag(0x80000000), "00");
    // The same value gave 01 at first. Once a 00 has been sent the flag is not raised again for
    // this tree.
    EXPECT_EQ(flag(0x80000001), "00");
}

TEST_F(Lsc, ARevertTellsOfItsMomentAndOtherFrrRequestsOfTheSending)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    Ask(psb, RSVP_LSC_FRR, 0, RSVP_LSC_FRR_BIND);
    // A revert saves its data when it is asked for, so it fails at once without a binding. The
    // bind before it is accepted, and is dropped when the message is to be written.
    EXPECT_EQ(Ask(psb, RSVP_LSC_FRR, 0, RSVP_LSC_FRR_REVERT), RSVP_ERR);
    EXPECT_EQ(SentHex(), ""); // nothing is bound

    RSVP_FRR_INFO_S *frr = Bind(psb);
    Ask(psb, RSVP_LSC_FRR, 0, RSVP_LSC_FRR_SWITCH);
    Ask(psb, RSVP_LSC_FRR, 0, RSVP_LSC_FRR_REVERT);
    // The label changes after both requests but before either is written. The switch is built at
    // sending and carries 100 = 0x64; the revert has kept 99 = 0x63.
    frr->mergePointLabel = 100;
    EXPECT_EQ(SentHex(), Hex("0064 01 06 00000001 00000000  001f 0054"
                             "000c 001c 03 000000 00000002 0a010103 00000064 03030303 0000 0009 02020202" +
                             kP2pKey + kOutSegment +
                             "0064 01 06 00000002 00000000  001f 0054"
                             "000c 001c 05 000000 00000002 0a010103 00000063 03030303 0000 0009 02020202" +
                             kP2pKey + kOutSegment));
}

TEST_F(Lsc, ADetourHasItsOwnLabelsAndMtu)
{
    RSVP_PSB_S *psb = AddUp(As(kP2p, RSVP_LSR_INGRESS));
    RSVP_PSB_NBR_NODE_S *node = AddDetour(psb);
    RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(2, local);
    // Less than the 1500 that the detour has received, so the connect must carry 1400 = 0x578.
    outIf->IfMtu = 1400;
    RSVP_SendLscMsgTommgr(psb, RSVP_LSC_CONNECT, 0, 0, node->DetourXCIndex, node, local);
    // The in-segment is there although the LSP begins here, as the detour has a label of its own
    // towards upstream, 30 = 0x1e. Its address and interface are unset, and the key ends with the
    // index of the cross-connect, 1.
    EXPECT_EQ(SentHex(), Hex("0098 01 04 00000001 00000000  0016 0088 00000001 02 00 0000"
                             "0004 0014 0a000009 0007 0005 0a000001 0a000001 00000001" +
                             kNoBandwidth +
                             "0017 0014 00 00 0000 00000000 ffffffff 0000001e 00000000"
                             "0018 0018 00 00 0000 00000578 00000002 0a010104 0000001f 01 000000  0052 0004 00000000"));

    // The MTU is the smallest of several values. The received 1500 bounds every row, as in the
    // last one, where an MPLS MTU of 0 counts as not set and 9000 is cut to 1500. The link MTU
    // bounds the MPLS MTU unless the two are independent: 1450 over a link of 1400 gives 1400, or
    // 1450 = 0x5aa when they are.
    const struct {
        uint32_t mplsMtu;
        uint32_t linkMtu;
        uint8_t isIndependent;
        const char *sent;
    } rows[] = {{1400, 1500, 0, "00000578"},
                {1450, 1400, 0, "00000578"},
                {1450, 1400, 1, "000005aa"},
                {0, 9000, 1, "000005dc"}};
    for (const auto &row : rows) {
        outIf->MplsMtu = row.mplsMtu;
        outIf->IfMtu = row.linkMtu;
        local->interface.MtuIndependent = row.isIndependent;
        RSVP_LsciSendUpdateDetourLspMsgTommgr(psb, node->DetourXCIndex, node, local);
        EXPECT_EQ(SentValue(24).substr(8, 8), row.sent) << row.mplsMtu << " " << row.linkMtu;
    }
}

TEST_F(Lsc, TheDetourThatBeginsHereTakesTheConstraintsOfFastReroute)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    RSVP_PSB_NBR_NODE_S *node = AddDetour(psb);
    psb->mainXc = RSVP_New<RSVP_MAIN_XC_INFO_S>(RSVP_MEM_DETOUR, local);
    // The tree has to be set up before a neighbour can be added to this hand-made cross-connect.
    RSVP_TREE_INIT(psb->mainXc->MainFrrUpStreamNbr, RSVP_CompareNbr, nbrKey, xcNode);
    RSVP_AddDownStreamNbrInMainXc(psb->mainXc, node, local);
    // The order on the wire differs from the order here: after the two priorities come excludeAny
    // 5, includeAny 6 and includeAll 7.
    psb->lsp->fastReroute = {
        .setupPriority = 4, .holdingPriority = 2, .includeAny = 6, .excludeAny = 5, .includeAll = 7};

    RSVP_SendLscMsgTommgr(psb, RSVP_LSC_CONNECT, 0, 0, 0, node, local);
    EXPECT_EQ(SentValue(9).substr(0, 32), Hex("04 02 00 00 00000005 00000006 00000007"));
    // Reading the attributes has emptied the record, so the request is made once more for its
    // shape. There is no in-segment, since this detour starts from the main cross-connect with
    // index 0.
    RSVP_SendLscMsgTommgr(psb, RSVP_LSC_CONNECT, 0, 0, 0, node, local);
    EXPECT_EQ(SentShape(), "22(4 9 24 82)");
    // The last byte checked is the role of the out-segment behind label 31 = 0x1f; it changes from
    // 02 to 06 while traffic runs over the detour.
    for (const auto &[inUse, role] : {std::pair{0, "02"}, {RSVP_FRR_PLR_IN_USE, "06"}}) {
        psb->FastRerouteInUseFlag = static_cast<uint8_t>(inUse);
        RSVP_LsciSendUpdateDetourLspMsgTommgr(psb, 0, node, local);
        EXPECT_EQ(SentValue(24).substr(32, 10), std::string("0000001f") + role);
    }
    // The cross-connect was made by hand, so it is undone by hand: first the neighbour leaves it,
    // then it is freed.
    psb->FastRerouteInUseFlag = 0;
    RSVP_DeleteDownStreamNbr(psb, node, 0, local);
    RSVP_Free(&psb->mainXc, local);
}

TEST_F(Lsc, ControlMessages)
{
    const RSVP_LSCI_EVENT_KEY_S p2p{LeafKey(kP2p), 4};
    const RSVP_LSCI_EVENT_KEY_S p2mp{LeafKey(kP2mp)};
    MmgrInst *inst = local->peers.lsc.inst;
    // Our own requests take running transaction numbers, and a row that sends nothing uses none
    // up. Answers, marked 80, repeat the number they are given, such as 0x55, and the keep-alive
    // has 0. In the last row the control message is removed again before it has been written.
    const struct {
        std::function<void()> send;
        std::string bytes;
    } rows[] = {
        // clang-format off
        {[&] { RSVP_RegisterToLsc(local); },                               "000c 01 02 00000001 00000000"},
        {[&] { RSVP_LsciSendBatchCtrlTommgr(13, local); },                 "000c 01 0d 00000002 00000000"},
        {[&] { RSVP_LsciSendBatchCtrlTommgr(14, local); },                 "0014 01 0e 00000003 00000000 0040 0004 00000000"},
        {[&] { RSVP_LsciSendSnError(inst, 4, 9, local); },                 "0014 01 13 00000004 00000000 003b 0004 0014 0000"},
        {[&] { RSVP_LsciSendSnError(inst, 3, 9, local); },                 ""},
        {[&] { RSVP_SendLscRspMsgTommgr(12, 1, 0x55, local); },            "0014 80 0c 00000055 00000000 002a 0004 0001 0000"},
        {[&] { RSVP_LsciSendNotifyMisorderAck(2, 0x56, local); },          "0014 80 13 00000056 00000000 003b 0004 000f 0000"},
        {[&] { RSVP_LsciSendNotifyMisorderAck(3, 0x57, local); },          "0014 80 13 00000057 00000000 003b 0004 0014 0000"},
        {[&] { RSVP_LsciSendNotifyMisorderAck(4, 0x58, local); },          ""},
        {[&] { RSVP_LsciSendNotifyLspErrorAck(p2p, 0x59, local); },        "0028 80 13 00000059 00000000 002d 0018"
                                                                           "0004 0014 0a000009 0007 0005 0a000001 0a000001 00000004"},
        {[&] { RSVP_LsciSendNotifyTokenExceedAck(p2mp, 0x5A, local); },    "0024 80 13 0000005a 00000000 0095 0014" + kP2mpKey},
        {[&] { RSVP_LsciMmgrKeekliveProc(inst, 0, local); },               "000c 01 14 00000000 00000000"},
        {[&] { RSVP_LsciSendBatchCtrlTommgr(13, local); RSVP_ClearLscSmoothCtlMsg(local); }, ""},
        // clang-format on
    };
    for (const auto &row : rows) {
        row.send();
        EXPECT_EQ(SentHex(), Hex(row.bytes));
    }
    // A batch update is not a control message; the attempt is refused and raises an assertion.
    EXPECT_EQ(RSVP_LsciSendBatchCtrlTommgr(RSVP_LSC_BATCH_UPDATE, local), RSVP_ERR);
    EXPECT_EQ(TakeAssertions(), 1u);
}

TEST_F(Lsc, NothingIsWrittenIntoABufferThatIsTooShort)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    // Without the asked bit a reserve would be skipped as out of date, and the row for it could
    // not succeed.
    psb->PsbReserveState |= RSVP_PSB_RESERVE_ASKED;
    Bind(psb);
    RSVP_LSCI_USERDATA_S entry{.keyKind = RSVP_LSCI_KEY_LSP, .leafKey = psb->leafKey, .nbrKey = {kOwnAddr, kNextHop}};
    // The second number is the smallest buffer that is accepted. For the update, 76 = 0x4c, and
    // the fast reroute request, 100 = 0x64, it is the length of the message seen in the tests
    // above.
    const std::pair<uint32_t, uint32_t> rows[] = {
        {RSVP_LSC_RESERVE, 188},  {RSVP_LSC_UPDATE, 76},         {RSVP_LscFrrOp(1), 100},      {RSVP_LSC_REGISTER, 12},
        {RSVP_LSC_BATCH_END, 20}, {RSVP_LSC_REGISTER_ERROR, 16}, {RSVP_LSC_LSP_ERROR_ACK, 40},
    };
    for (const auto &[op, needed] : rows) {
        for (uint32_t size = 1; size <= needed; size++) {
            Bytes buffer(size);
            uint16_t length = 0;
            uint32_t ret = RSVP_PackMsgCallBack(nullptr, op, &entry, 1, buffer.data(), size, &length, local);
            ASSERT_EQ(ret, size < needed ? RSVP_NO_ROOM : RSVP_OK) << op << " in " << size;
            // The buffer starts as zeros. Where there is no room it must still be all zeros, so
            // not even a header may have been written; at the needed size it must have changed.
            ASSERT_EQ(buffer == Bytes(size), size < needed) << op << " in " << size;
        }
    }
}

TEST_F(Lsc, WhatANewerRequestReplaces)
{
    // The body of a stored request lies directly behind its entry, and bodyLength tells how much
    // of it there is. Here one word plays the body, so a and b are requests of the same type with
    // different contents.
    struct Stored {
        RSVP_LSCI_USERDATA_S entry{.keyKind = RSVP_LSCI_KEY_LSP, .bodyLength = 4};
        uint32_t tlv;
    };
    const Stored a{.tlv = 1};
    const Stored b{.tlv = 2};
    const auto merges = [&](uint32_t newOp, uint32_t oldOp, const Stored &old) {
        return RSVP_MergeCallBack(nullptr, newOp, &a, oldOp, &old, local) == MMGR_MERGE;
    };
    EXPECT_TRUE(merges(RSVP_LSC_RELEASE, RSVP_LSC_RELEASE, a));
    EXPECT_FALSE(merges(RSVP_LSC_RELEASE, RSVP_LSC_RELEASE, b)); // of another part
    EXPECT_FALSE(merges(RSVP_LSC_RELEASE, RSVP_LSC_CONNECT, a));
    // Unbinding makes a waiting bind pointless and replaces it, while a switch still needs the
    // bind to go first.
    EXPECT_TRUE(merges(RSVP_LscFrrOp(RSVP_LSC_FRR_UNBIND), RSVP_LscFrrOp(RSVP_LSC_FRR_BIND), a));
    EXPECT_FALSE(merges(RSVP_LscFrrOp(RSVP_LSC_FRR_SWITCH), RSVP_LscFrrOp(RSVP_LSC_FRR_BIND), a));
    EXPECT_TRUE(merges(RSVP_LSC_BATCH_UPDATE, RSVP_LSC_RELEASE, a));
    // Just the release that the batch update replaced is counted; the release that gave way to a
    // like one above is not.
    EXPECT_EQ(local->label.absorbedReleases, 1u);
}

TEST_F(Lsc, TheAnswerToAnEarlierPsbOfTheSameKeyCountsForNothing)
{
    const auto reserve = [&] {
        RSVP_PSB_S *psb = AddUp(As(kP2p, RSVP_LSR_EGRESS));
        psb->PsbReserveState = RSVP_PSB_RESERVE_ASKED;
        Ask(psb, RSVP_LSC_RESERVE);
        return psb;
    };
    reserve();
    // Reading lets the first request go out, so it holds transaction number 1 and the one for the
    // second PSB gets 2.
    Sent();
    TakeDown();
    RSVP_PSB_S *psb = reserve();
    // The key fits the new PSB, so the number is all that shows the answer to be an old one.
    EXPECT_NE(RSVP_VerificationLsciTrans(RSVP_LSC_RESERVE, psb, 1, local), RSVP_OK);
    Sent();
    // The right number with the wrong type is refused too, and this must not use up the
    // transaction, as the proper answer is still accepted next.
    EXPECT_NE(RSVP_VerificationLsciTrans(RSVP_LSC_CONNECT, psb, 2, local), RSVP_OK);
    EXPECT_EQ(RSVP_VerificationLsciTrans(RSVP_LSC_RESERVE, psb, 2, local), RSVP_OK);
    // Unanswered requests are repeated within a few seconds; silence shows that this one is
    // settled.
    loop.RunFor(10s);
    EXPECT_EQ(SentHex(), "");
}

TEST_F(Lsc, FlowControlIsTimed)
{
    // An end without a beginning changes nothing.
    RSVP_MmgrLscFlowCtrl(nullptr, 0, local);
    EXPECT_EQ(local->label.flowCtrlState, RSVP_FLOWCTRL_NEVER);
    for (int i = 0; i < 2; i++) { // the second report changes nothing
        RSVP_MmgrLscFlowCtrl(nullptr, 1, local);
        loop.RunFor(4s);
    }
    EXPECT_NE(local->label.flowCtrlLogTimer, 0u);
    RSVP_MmgrLscFlowCtrl(nullptr, 0, local);
    EXPECT_EQ(local->label.flowCtrlState, RSVP_FLOWCTRL_ENDED);
    // Two rounds of 4 seconds, counted from the first report: the second one must not start the
    // time again.
    EXPECT_EQ(local->label.flowCtrlSeconds, 8u);
    EXPECT_EQ(local->label.flowCtrlLogTimer, 0u);
    // The sampling timer is still running after flow control has ended, unlike the one for the
    // log.
    EXPECT_EQ(RSVP_StopTimer(&local->label.flowCtrlSampleTimer, local), RSVP_OK);
}

TEST_F(Lsc, HowMuchOfASharedOutBranchIsReleased)
{
    RSVP_PSB_S *leaves[3];
    for (uint32_t i = 0; i < 3; i++)
        leaves[i] = AddUp({.cType = RSVP_SESSION_P2MP, .leaf = i + 1, .subGroup = 1});
    // Makes a leaf look as if its traffic ran over the bypass, and marks the out-branch it shares
    // with the others.
    const auto switchOver = [&](RSVP_PSB_S *psb) {
        Bind(psb)->bypassKey = {};
        psb->FastRerouteInUseFlag = RSVP_FRR_PLR_IN_USE;
        psb->outBranch->ucFrrState = RSVP_OUTBRANCH_FRR_INUSE;
    };
    switchOver(leaves[0]);
    // Asked for one leaf, the answer depends on the others: it is 1 when every other leaf on the
    // branch has switched over. Here leaves[1] has not, so it is 0.
    EXPECT_EQ(RSVP_JudgeWhetherReleaseOutBwOnly(leaves[2], local), 0u);
    switchOver(leaves[1]);
    EXPECT_EQ(RSVP_JudgeWhetherReleaseOutBwOnly(leaves[2], local), 1u);
    // For leaves[1] the others are leaves[0], which has switched, and leaves[2], which has not.
    EXPECT_EQ(RSVP_JudgeWhetherReleaseOutBwOnly(leaves[1], local), 0u);

    leaves[0]->LabelFromDownStream = 18;
    EXPECT_EQ(RSVP_JudgeWhetherOutlabelOnlyInOutbranch(leaves[2], local), 0u);
    // With label 18 behind the same address the answer for leaves[2] was 0; it becomes 1 when
    // leaves[0] has another address as well.
    leaves[0]->OutIfAddr++;
    EXPECT_EQ(RSVP_JudgeWhetherOutlabelOnlyInOutbranch(leaves[2], local), 1u);
    EXPECT_EQ(RSVP_JudgeWhetherOutlabelOnlyInOutbranch(leaves[1], local), 0u);
    // The address and the state of the branch are put back before the fixture takes the leaves
    // down.
    leaves[0]->OutIfAddr--;
    leaves[0]->outBranch->ucFrrState = 0;
}

// The batch update

TEST_F(Lsc, ABatchDescribesWhatIsConnected)
{
    // With nothing connected a batch sends no message at all.
    StartBatch();
    EXPECT_EQ(SentHex(), "");

    RSVP_PSB_S *bound = AddUp(kP2p);
    Bind(bound);
    // The version is stamped on each PSB that the batch describes, which the check on lscSmoothVer
    // relies on.
    local->smooth.lscActive.version = 3;
    StartBatch();
    // The binding follows as TLV 12 beside the description and not inside it, which makes 0xa4 =
    // 164: 4 + 128 for the description and 4 + 28 for the binding.
    EXPECT_EQ(SentHex(), Hex("00b4 01 0f 00000001 00000000  002b 00a4  0016 0080 00000001 02 00 0000" + kP2pKey +
                             kNoBandwidth + kInSegment + kOutSegment +
                             "000c 001c 04 000000 00000002 0a010103 00000063 03030303 0000 0009 02020202"));
    EXPECT_EQ(bound->lscSmoothVer, 3u);
    Reset();

    AddUp({.tunnel = 1, .role = RSVP_LSR_INGRESS});
    AddUp({.tunnel = 2, .role = RSVP_LSR_EGRESS});
    // Reserved but not connected, so it has no place in the expected text. Tunnel 4 below appears
    // twice, once for the LSP and once for its detour.
    AddUp({.tunnel = 3})->PsbReserveState = RSVP_PSB_RESERVED;
    AddDetour(AddUp({.tunnel = 4}));
    AddUp(kGmpls);
    StartBatch();
    EXPECT_EQ(SentShape(), "43(22(4 9 24)) 43(22(4 9 23)) 43(22(4 9 23 24)) 43(22(4 9 23 24)) "
                           "43(22(72 9 23 24< 24 23<))");
}

TEST_F(Lsc, ABatchLeavesOutAnLspThatWaitsForItsResvBesideADetour)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    const RSVP_PSB_NBR_NODE_S *down = AddDetour(psb);
    RSVP_AddPsbInUpStreamNbr(psb, Nbr(0x0A010105), local);
    RSVP_PSB_NBR_NODE_S *up = RSVP_GetPsbNbrNodeFromUpStreamNbr(psb, Nbr(0x0A010105), local);
    up->ResvState = 1;
    // The detour now has an upstream neighbour besides its downstream one, both with a Resv, so it
    // is connected in its own right.
    RSVP_AddUpStreamNbrInDetourXc(RSVP_DetourXcOf(psb, down), up, local);
    // The LSP itself is only reserved. The one description that is sent is therefore that of the
    // detour.
    psb->PsbReserveState = RSVP_PSB_RESERVED;
    StartBatch();
    EXPECT_EQ(SentShape(), "43(22(4 9 23 24))");
}

TEST_F(Lsc, ABatchRepeatsTheRequestThatAConnectedPsbWaitsFor)
{
    RSVP_PSB_S *psb = AddUp(kP2p);
    RSVP_PSB_NBR_NODE_S *node = AddDetour(psb);
    // Without a Resv the detour is left out of the batch, which leaves the waiting action as the
    // sole reason to send anything about it.
    node->ResvState = 0;
    auto *action = RSVP_New<RSVP_TC_ACTION_S>(RSVP_MEM_ACTION, local);
    RSVP_TcInit(action, RSVP_TC_CONNECT, psb->lsp->session, psb, local);
    // Neighbour and index tie the action to the detour and not to the LSP. Its connect is sent as
    // an ordinary request behind the batch, recognisable by TLV 82.
    action->nbrKey = node->nbrKey;
    action->connectValue = node->DetourXCIndex;
    StartBatch();
    EXPECT_EQ(SentShape(), "43(22(4 9 23 24)) | 22(4 9 23 24 82)");
    RSVP_TcFree(action, local);
}

TEST_F(Lsc, ABatchNamesEachPsbOnceAndEnds)
{
    // Spread over LSP numbers 1 to 3, with 40, 40 and 20 leaves, and with the leaf addresses
    // falling as i grows.
    constexpr uint32_t kLeaves = 100; // one session that fills four messages
    for (uint32_t i = 0; i < kLeaves; i++)
        AddUp(
            {.lspId = static_cast<uint16_t>(1 + i / 40), .cType = RSVP_SESSION_P2MP, .leaf = 1000 - i, .subGroup = 1});
    for (uint16_t tunnel = 1; tunnel <= 50; tunnel++)
        AddUp({.tunnel = tunnel});
    RSVP_PSB_S *huge = FindPsb({.tunnel = 10});
    for (uint32_t i = 0; i < 40; i++) // fits no message: the others must not wait for it
        AddDetour(huge, 0x0A020000 + i);

    for (uint32_t psbLimit : {300u, 1u}) {
        local->peers.haCfg.LscBatchUpdateSliceNum = static_cast<uint16_t>(psbLimit);
        StartBatch();
        std::map<std::string, int> named;
        const std::vector<Bytes> messages = Sent();
        for (const Bytes &message : messages)
            for (const Tlv &tlv : Tlvs(message, 12))
                named[ToHex(&tlv.value[12], 36)]++;
        // 100 leaves and 49 of the 50 tunnels: the LSP with 40 detours is missing.
        EXPECT_EQ(named.size(), kLeaves + 49);
        EXPECT_TRUE(std::all_of(named.begin(), named.end(), [](const auto &entry) { return entry.second == 1; }));
        // With a limit of 1 each of the 49 tunnels has a message of its own, and the tree still
        // takes four as before.
        EXPECT_EQ(messages.size(), psbLimit == 1 ? 49u + 4 : 7u); // the limit never splits a session
    }
}

TEST_F(Lsc, ABatchGoesOnWhenItsNextPsbHasGone)
{
    for (uint16_t tunnel = 1; tunnel <= 4; tunnel++)
        AddUp({.tunnel = tunnel, .lspId = static_cast<uint16_t>(10 - tunnel)});
    // The same entry is passed to every call, as it keeps the place where the next message has to
    // go on.
    RSVP_LSCI_BATCH_S entry{.keyKind = RSVP_LSCI_KEY_BATCH};
    const auto nextTunnels = [&] {
        // A description takes 4 + 4 + 128 = 136 bytes, so two with the header make 284, and a
        // third would need 420.
        Bytes buffer(400); // for two
        uint16_t length = 0;
        RSVP_PackMsgCallBack(nullptr, RSVP_LSC_BATCH_UPDATE, &entry, 1, buffer.data(), 400, &length, local);
        buffer.resize(length);
        std::string tunnels;
        for (const Tlv &tlv : Tlvs(buffer, 12))
            tunnels += std::to_string(tlv.U16(22));
        return tunnels;
    };
    uint32_t intervalMs = 0;
    const auto resend = [&] {
        return RSVP_MsgIsNeedResendCallBack(nullptr, RSVP_LSC_BATCH_UPDATE, &entry, &intervalMs, local);
    };
    EXPECT_EQ(nextTunnels(), "12");
    local->smooth.lscActive.state = RSVP_SMOOTH_VERIFYING; // is in no hurry
    EXPECT_EQ(resend(), MMGR_BUILD_LATER);
    EXPECT_EQ(resend(), RSVP_CALLBACK_NO);
    // This is the PSB with which the next message would have begun. The batch has to find its
    // successor by key order, not by a pointer, and goes on with tunnel 4.
    RSVP_PSB_S *next = FindPsb({.tunnel = 3, .lspId = 7});
    RSVP_DeletePsb(&next, local);
    EXPECT_EQ(nextTunnels(), "4");
    EXPECT_EQ(resend(), RSVP_CALLBACK_NO);
}

// Decoders

TEST_F(Lsc, AnAnswerGivesItsKeyResultsAndLabels)
{
    // TLV 0x63 is unknown and empty and must be skipped. The out-segment has 8 bytes instead of
    // 24, yet its status 2 and result 0x42 = 66 are read.
    const Bytes value = FromHex("00000021 0005 0000 0044 0000" + kP2mpKey +
                                "0006 000c 02 00 0003 0a000001 0a000063  0063 0000"
                                "0017 0014 00 00 0000 0000 0001 00000001 000003e8 00000009"
                                "0018 0008 00 00 0002 0000 0042  007e 0004 0000002a");
    RSVP_LSCI_RESERVE_RSP_S answer{};
    RSVP_S2L_LEAF_KEY_S key{};
    const auto decode = [&](const Bytes &bytes) {
        // The answer is cleared here but the key is not, so the decoder has to clear the key
        // itself: the loop below expects none after a shorter value.
        answer = {};
        const RSVP_PEER_TLV_S tlv{
            29, static_cast<uint16_t>(bytes.size()), {bytes.data(), bytes.data() + bytes.size(), true}};
        return RSVP_DecLscReserveRspMsg(tlv, &answer, &key, local);
    };
    ASSERT_EQ(decode(value), RSVP_OK);
    const RSVP_S2L_LEAF_KEY_S wanted = LeafKey(kP2mp);
    EXPECT_EQ(ToHex(&key, sizeof(key)), ToHex(&wanted, sizeof(wanted)));
    EXPECT_EQ(std::tuple(answer.transNo, answer.result, answer.suggestedLabel), std::tuple(0x21u, 68, 42u));
    const auto &[in, out] = std::pair{answer.inSegment, answer.outSegment};
    EXPECT_EQ(std::tuple(in.status, in.result, in.label, in.dataLinkId), std::tuple(5, 1, 1000u, 9u));
    EXPECT_EQ(std::tuple(out.status, out.result), std::tuple(2, 66));

    for (size_t size = 0; size < value.size(); size++) {
        decode(Bytes(value.begin(), value.begin() + static_cast<long>(size)));
        // The key is complete with 12 bytes of fixed fields and a TLV of 4 + 16, that is from 32
        // bytes on.
        EXPECT_EQ(key.cType != 0, size >= 32) << size;
        // The suggested label is the last TLV, so each shortened value must lose it.
        EXPECT_EQ(answer.suggestedLabel, 0u);
    }
}

TEST_F(Lsc, PreemptionLists)
{
    const std::string first = "0a000009 0007 0005 0a000001 0a000002";
    const std::string second = "0a000009 0008 0006 0a000001 0a000002";
    // An entry is read with or without its last word: in the first row (44 - 4) / 2 = 20 bytes
    // each, in the second (36 - 4) / 2 = 16. The decoded text gives tunnel and LSP number, and the
    // interface behind @ where the list names one.
    const struct {
        const char *name;
        std::string tlvs;
        const char *decoded;
    } rows[] = {
        // clang-format off
        {"whole entries",     "0020 002c 0000 0002" + first + "00000000" + second + "00000000", "5/7 6/8 "},
        {"short entries",     "0020 0024 0000 0002" + first + second,                           "5/7 6/8 "},
        {"two interfaces",    "0049 0018 0000 0001 00000002" + first +
                              "0049 0018 0000 0001 00000003" + second,                          "5/7@2 6/8@3 "},
        {"behind an unknown", "0063 0000  0020 0014 0000 0001" + first,                         "5/7 "},
        {"a count of 0",      "0020 0014 0000 0000" + first,                                    ""},
        {"no room for any",   "0049 0006 0000 0001 0000  0020 0004 0000 ffff",                  ""},
        {"more than there are bytes", "0020 0006 0000 ffff 0a0b",                               "0/0 0/0 "},
        {"longer than the message",   "0020 0018 0000 0001" + first,                            ""},
        // clang-format on
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Bytes message = FromHex("0000 01 07 00000001 00000000" + row.tlvs);
        // The length goes into the low byte alone, which is enough as these messages stay below
        // 256 bytes.
        message[1] = static_cast<uint8_t>(message.size());
        RSVP_LSC_COMM_MSG_S decoded{};
        // A message from which no entry could be read is an error; an empty text in the row stands
        // for that.
        EXPECT_EQ(RSVP_DecLscMsg(message.data(), &decoded, local), *row.decoded ? RSVP_OK : RSVP_ERR);
        std::string text;
        for (const auto *list : {&decoded.p2pPreempted, &decoded.p2mpPreempted})
            for (const RSVP_LSCI_PREEMPTED_S &entry : *list)
                text += std::to_string(entry.lsp.tunnelId) + "/" + std::to_string(entry.lsp.lspId) +
                        (entry.outIfIndex ? "@" + std::to_string(entry.outIfIndex) : "") + " ";
        EXPECT_EQ(text, row.decoded);
        // The decoder allocates the lists, so they are freed for every row, also after an error.
        RSVP_FREELscCommMsg(&decoded, local);
    }
    EXPECT_EQ(local->label.unknownPreemptTlv, 1u);
}

// The intake

TEST_F(Lsc, WhatIsRefusedIsCounted)
{
    // The fourth byte tells a request, 01, from an answer, 80, and the type is behind it. The
    // state is looked at first: the same type 05 is passed over while the controller is away, and
    // refused once it is registered.
    const struct {
        const char *name;
        uint32_t state;
        const char *message;
        uint32_t result;
    } rows[] = {
        // clang-format off
        {"away",                 RSVP_CMPT_DOWN,       "0000 01 05 00000001 00000000",                     RSVP_OK},
        {"not registered",       RSVP_CMPT_AVAILABLE,  "0000 01 0b 00000001 00000000",                     RSVP_OK},
        {"keep-alive",           RSVP_CMPT_REGISTERED, "0000 01 14 00000001 00000000",                     RSVP_OK},
        {"a type of our own",    RSVP_CMPT_REGISTERED, "0000 01 05 00000001 00000000",                     RSVP_ERR},
        {"half a header",        RSVP_CMPT_REGISTERED, "0000 01 0b 0000",                                  RSVP_ERR},
        {"answered smoothing",   RSVP_CMPT_REGISTERED, "0000 80 0b 00000001 00000000",                     RSVP_OK},
        {"nobody began a batch", RSVP_CMPT_REGISTERED, "0000 80 0d 00000001 00000000",                     MMGR_NONE},
        {"an empty event",       RSVP_CMPT_REGISTERED, "0000 01 13 00000001 00000000",                     RSVP_ERR},
        {"an event of no use",   RSVP_CMPT_REGISTERED, "0000 01 13 00000001 00000000 003c 0000",           RSVP_OK},
        {"misorder of nothing",  RSVP_CMPT_REGISTERED, "0000 01 13 00000001 00000000 003b 0002 0010",      RSVP_ERR},
        {"answered misorder",    RSVP_CMPT_REGISTERED, "0000 80 13 00000001 00000000 003b 0004 0014 0000", RSVP_OK},
        {"a short BC model",     RSVP_CMPT_REGISTERED, "0000 01 2f 00000001 00000000 0001 0004 000001",    RSVP_ERR},
        {"a short mapping",      RSVP_CMPT_REGISTERED, "0000 01 30 00000001 00000000 0001 0008 000000ff",  RSVP_ERR},
        // clang-format on
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        local->peers.lsc.cmptState = row.state;
        // Each row counts from 0, so the check below sees whether this message alone was counted,
        // once, as a failure.
        local->peers.lsc.msgCnt.decodeFail = 0;
        EXPECT_EQ(FromLsc(FromHex(row.message)), row.result);
        EXPECT_EQ(local->peers.lsc.msgCnt.decodeFail, row.result == RSVP_OK ? 0u : 1u);
        EXPECT_EQ(SentHex(), "");
    }
    // From the event of no use: it returns RSVP_OK but leaves its trace in this counter.
    EXPECT_EQ(local->label.unknownNotifyTlv, 1u);
}

TEST_F(Lsc, AMessageThatIsCutShortCostsNoLsp)
{
    AddUp(kP2p);
    const std::string messages[] = {
        "0000 01 07 00000001 00000000  0020 0018 0000 0001 0a000009 0007 0005 0a000001 0a000001 00000000",
        "0000 01 13 00000001 00000000  002d 0018" + kP2pKey,
        "0000 01 13 00000001 00000000  0095 0018" + kP2pKey,
        "0000 01 13 00000001 00000000  003b 0004 0014 0000",
        "0000 80 04 00000001 00000000  001d 0024 00000001 0001 0000 000a 0000" + kP2pKey,
    };
    for (const std::string &text : messages) {
        const Bytes message = FromHex(text);
        // The whole message is never fed, just its beginnings from 4 bytes up. Each of them must
        // leave the LSP alone and draw no answer.
        for (size_t size = 4; size < message.size(); size++) {
            FromLsc(Bytes(message.begin(), message.begin() + static_cast<long>(size)));
            // The LSP is added once for all messages, so the test stops when it is gone: later
            // cuts would have nothing to harm.
            ASSERT_TRUE(FindPsb(kP2p)) << text << " cut to " << size;
            ASSERT_EQ(SentHex(), "") << text << " cut to " << size;
        }
    }
    TakeAssertions(); // of the lengths that do not add up
}

TEST_F(Lsc, AnEventEndsOneLeafOrTheWholeTree)
{
    // An error event ends the leaf it names, or the tree if it names none. An event about the
    // budget ends the whole tree even though it names one leaf. The tree is found whatever the
    // extended tunnel id, but another LSP number, 8 instead of 7, finds nothing.
    const struct {
        const char *name;
        std::string event;
        uint32_t leavesLeft;
    } rows[] = {
        {"a leaf has failed", "002d 0024" + kP2mpKey + "0006 000c 02 00 0003 0a000001 00000002", 2},
        {"the tree has failed", "002d 0014" + kP2mpKey, 0},
        {"whatever its extended tunnel id", "002d 0014  0005 0010 0a000009 0007 0005 00000000 0a000001", 0},
        {"another tree has", "002d 0014  0005 0010 0a000009 0008 0005 0a000001 0a000001", 3},
        {"a leaf is over the budget", "0095 0024" + kP2mpKey + "0006 000c 02 00 0003 0a000001 00000002", 0},
    };
    const RSVP_S2L_LEAF_KEY_S key = LeafKey(kP2mp);
    Bytes packetBuffer(RSVP_PACKET_BUFFER_SIZE); // for the tears
    // The buffer is lent to the frame for the length of this test; the pointer is cleared at the
    // end, before the memory goes.
    local->frame.packetBuffer = packetBuffer.data();
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        TestLsp leaf = kP2mp;
        for (leaf.leaf = 1; leaf.leaf <= 3; leaf.leaf++)
            AddUp(leaf);
        const Bytes event = FromHex("0000 01 13 00000042 00000000" + row.event);
        EXPECT_EQ(FromLsc(event), RSVP_OK);
        const RSVP_LSP_NODE_S *lsp = RSVP_FindLspNode(&key, local);
        // The node disappears with its last leaf, so a missing node counts as 0 leaves.
        EXPECT_EQ(lsp ? lsp->psbCount : 0, row.leavesLeft);
        const std::vector<Bytes> messages = Sent();
        ASSERT_FALSE(messages.empty());
        // The answer comes last, behind whatever the removal has sent. It repeats the transaction
        // number 0x42 and the type of the event's TLV, bytes 12 and 13, and it is sent even if no
        // LSP was found.
        EXPECT_EQ(ToHex(messages.back().data(), 14), Hex("0024 80 13 00000042 00000000") + ToHex(&event[12], 2));
        Reset();
    }
    local->frame.packetBuffer = nullptr;
}
