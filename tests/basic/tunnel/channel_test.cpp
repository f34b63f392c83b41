// The channel to the tunnel manager, seen from its stand-in: the bytes of every report, the checks of what it sends,
// and the batch update. Bind requests are read from their TLV writers.
#include <gtest/gtest.h>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/tunnel/rsvp_bas_encdec_batchupd.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bind.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_diag.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "lab/lab.h"
#include "tests/support/hex.h"
#include "tests/support/leftovers.h"

using namespace std::chrono_literals;

namespace
{
// In words, as the expectations are written.
std::string Words(ByteView bytes)
{
    // Each group of up to four bytes is followed by a space, the last one too, and a shorter last
    // group is kept as it is. Strings from several calls can therefore be joined with + and still
    // compare equal to the Words of all the bytes together.
    std::string text;
    for (size_t at = 0; at < bytes.size(); at += 4)
        text += ToHex(&bytes[at], std::min<size_t>(4, bytes.size() - at)) + " ";
    return text;
}
std::string Words(const std::string &hex)
{
    // The round trip through bytes regroups hand-spaced hex, so the spaces in the constants and
    // expectations only serve the reader.
    return Words(FromHex(hex));
}

// Tunnel 5, LSP 2, from 1.1.1.1 to 3.3.3.3; as a tree with the leaf 4.4.4.4 in sub-group 7.
const std::string kKey = " 07000005 03030303 01010101 01010101 00000002 00000000 03030303 ";
// 0d is the C-Type 13 of a P2MP session. Sub-group 7 shares a word with LSP 2, and the sub-group's
// originator and the leaf fill the two words that end a key.
const std::string kTreeKey = " 0d000005 03030303 01010101 01010101 00070002 01010101 04040404 ";
// TLV 44 with TLV 45 nested in it. The outer length 0x10 covers the originator, the sub-group and
// the whole inner TLV: 4 + 4 + 8 = 16.
const std::string kLeaf = " 002c0010 01010101 00000007 002d0004 04040404 ";
// The three words of psb.downReason in the fixture below.
const std::string kDownReason = " 02020202 0a000102 05000007 ";
// Written as 02020202 04180005: the node, then flags 4, code 24 (0x18) and value 5.
constexpr RSVP_ERROR_SPEC_S kError{0x02020202, 4, 24, 5};

RSVP_RRO_ENTRY_S Address(uint32_t address, uint8_t flags = 0)
{
    return {.type = RSVP_SUBOBJ_IPV4, .flags = flags, .address = address, .prefixLength = 32};
}
RSVP_RRO_ENTRY_S Label(uint32_t label)
{
    return {.type = RSVP_SUBOBJ_LABEL, .label = label};
}
// The entry points into 'values' and copies nothing, so the vector must outlive every use of the
// route. The non-const reference keeps temporaries out.
RSVP_RRO_ENTRY_S Srlgs(std::vector<uint32_t> &values)
{
    return {.type = RSVP_SUBOBJ_SRLG, .srlgCount = static_cast<uint32_t>(values.size()), .srlg = values.data()};
}

// Runs a lab of two nodes and watches what A says to its tunnel manager. Most tests hand the
// senders a PSB built by hand, so an expected byte can be traced to a field of this class; others
// create real LSPs through the tunnel manager.
class TemChannel : public testing::Test
{
  protected:
    TemChannel()
    {
        // What A sends while starting up is not under test: it gets a second for that, and 'seen'
        // then skips those messages. The numbering of the reports still starts at 1 in the tests.
        lab.RunFor(1s);
        seen = tem.Requests().size();
        // Answers of A are collected apart from its requests, over the whole test. Received() does
        // not clear them.
        tem.OnAnswer([this](const Bytes &answer) { answers.push_back(Words(answer)); });
        // The PSB refers to members of the fixture, so a test may assign a new value to
        // 'attribute' or 'lsp' and the PSB sees it at once.
        psb.lsp = &lsp;
        psb.sessionAttr = &attribute.head;
    }

    // The messages that the tunnel manager got since the last call.
    std::vector<Bytes> Received(Loop::Time time = 10ms)
    {
        // Simulated time has to pass before a message arrives. With 0ms the call only discards
        // what is already there.
        lab.RunFor(time);
        std::vector<Bytes> messages(tem.Requests().begin() + static_cast<long>(seen), tem.Requests().end());
        seen = tem.Requests().size();
        return messages;
    }
    std::string Types(Loop::Time time = 10ms)
    {
        std::string text;
        // Byte 3 of the header is the message type. Bytes 0 and 1 are the length, and byte 7 is
        // the low byte of the message number.
        for (const Bytes &message : Received(time))
            text += std::to_string(message[3]) + " ";
        return text;
    }
    // Those that 'send' causes, and only their TLVs.
    std::string Sent(auto send)
    {
        // 'send' may make several calls. No time passes between them, which is what lets their
        // events end up in one message.
        Call(send);
        std::string text;
        for (const Bytes &message : Received())
            text += Words(message);
        return text;
    }
    // Drops the text of one 12-byte header, three words of nine characters. If nothing was sent
    // the erase leaves the empty string, so a test can compare with "" to say that no report went
    // out. With several messages only the first header goes.
    std::string SentTlvs(auto send) { return Sent(send).erase(0, Words(Bytes(12)).size()); }
    void Call(auto call)
    {
        // Code of A that a test calls directly runs within the scope of A's master, as the lab is
        // not running it at that moment.
        Component::Scope scope(lab["A"].Master());
        call();
    }
    std::string Written(auto write)
    {
        // For encoders that are tested without sending: the text begins at the first TLV, with no
        // header. The expectation inside also requires the encoder to succeed.
        uint8_t buffer[400];
        RSVP_WRITER_S out{buffer, buffer + sizeof(buffer), true};
        Call([&] { EXPECT_EQ(write(out), RSVP_OK); });
        return Words(ByteView(buffer, out.next));
    }

    void MakeTree()
    {
        // Only the C-Type and the tail of the key change, which turns kKey into kTreeKey. It stays
        // so for the rest of the test.
        psb.leafKey.cType = RSVP_SESSION_P2MP;
        psb.leafKey.subLsp = {0, 7, 0x01010101, 0x04040404};
    }
    RSVP_RRO_INFO_S *Rro(const std::vector<RSVP_RRO_ENTRY_S> &entries)
    {
        // Room for 8 bytes of head and 16 for each entry, in 64-bit units so that the pointers in
        // the entries are aligned. There is one room only: a further call overwrites the route
        // that an earlier one returned.
        rroRoom.assign(1 + 2 * entries.size(), 0);
        auto *rro = static_cast<RSVP_RRO_INFO_S *>(static_cast<void *>(rroRoom.data()));
        rro->count = static_cast<uint32_t>(entries.size());
        std::copy(entries.begin(), entries.end(), rro->entries);
        return rro;
    }
    std::string PathReport()
    {
        // The Path report is asked for in the role of the egress, the Resv report in that of the
        // ingress. The helpers set the role each time, so a test can mix them.
        psb.LsrRole = RSVP_LSR_EGRESS;
        return SentTlvs([&] { RSVP_ReliableSendTemPathMsg(&psb, RSVP_TEM_REPORT, local); });
    }
    std::string ResvReport()
    {
        psb.LsrRole = RSVP_LSR_INGRESS;
        return SentTlvs([&] { RSVP_ReliableSendTemResvMsg(&psb, RSVP_TEM_REPORT, local); });
    }

    // Must stay the first member: 'tem' and 'local' are initialized from it, and it is destroyed
    // after the objects that tests hang on the PSB.
    Lab lab{"A-B"};
    TunnelManager &tem = lab["A"].tem;
    RSVP_LOCAL_DATA_S *local = lab["A"].Master().Local();
    size_t seen = 0;
    std::vector<std::string> answers;

    // A PSB that is in no tree: the senders only read it.
    RSVP_LSP_NODE_S lsp{.lspId = 2};
    // Gives kPlainAttribute: priorities 7 and 6 and flags 4 make the word 07060400. The next four
    // words are the length of the name and three affinity masks, all zero.
    RSVP_SESSION_ATTR_ROOM_S attribute{{.cType = 7, .setupPriority = 7, .holdingPriority = 6, .flags = 4}};
    std::vector<uint64_t> rroRoom;
    // Neighbouring fields have different values where possible, so that a report which takes the
    // wrong one shows it: interface 3 inwards and 2 outwards, label 17 and suggested label 99.
    RSVP_PSB_S psb{.leafKey = {7, 0, 0, 5, 2, 0x03030303, 0x01010101, 0x01010101, {.leafDest = 0x03030303}},
                   .InIfIndex = 3,
                   .OutIfIndex = 2,
                   .InIfAddr = 0x0A000202,
                   .OutIfAddr = 0x0A000101,
                   .NextHopAddr = 0x0A000102,
                   .upTime = 0x100,
                   .downReason = {0x02020202, 0x0A000102, 0x05000007},
                   .LabelToUpStream = 17,
                   .suggestedLabel = 99,
                   .pathMtu = 1500,
                   .resvMtu = 1500};
};

// Interface 3 is the incoming one, 5dc is the MTU of 1500 and 100 the up time.
const std::string kPathCommon = " 00000000 00000000 00000003 000005dc 00000100 ";
// The same layout, but with the outgoing interface 2.
const std::string kResvCommon = " 00000000 00000000 00000002 000005dc 00000100 ";
const std::string kPlainAttribute = " 00020014 07060400 00000000 00000000 00000000 00000000 ";

TEST_F(TemChannel, EventsOfOneMomentShareAMessage)
{
    // Five reports of different types in one go; the TLVs must come out in the order of the calls.
    const auto sendAll = [&] {
        RSVP_ReliableSendTemConnConfEvent(&psb, 0, local);
        RSVP_ReliableSendTemPathErrMsgByPsb(&psb, &kError, local);
        RSVP_ReliableSendTemResvTearMsg(&psb, local);
        RSVP_ReliableSendTemPathTearMsg(&psb, local);
        RSVP_ReliableSendTemResvErrMsg(&psb, &kError, local);
    };
    // One header with number 1 for all five. Its length 0xe0 is 12 for the header plus TLVs of 36,
    // 52, 52, 32 and 40 bytes, which makes 224. The Resv tear reports value 1, as no last error
    // was recorded for the LSP.
    EXPECT_EQ(Sent(sendAll), Words("00e00102 00000001 00000000" //
                                   "00120020" +
                                   kKey + "00000000" +                                     //
                                   "000d0030" + kKey + "02020202 04180005" + kDownReason + //
                                   "00110030" + kKey + "00000000 00170001" + kDownReason + //
                                   "000e001c" + kKey +                                     //
                                   "00100024" + kKey + "02020202 04180005"));
    // With a tree each TLV ends with the leaf, 20 bytes more. Five of them raise the length from
    // 224 to 324, 0x144, and the message number goes on to 2.
    MakeTree();
    EXPECT_EQ(Sent(sendAll), Words("01440102 00000002 00000000" //
                                   "00120034" +
                                   kTreeKey + "00000000" + kLeaf +                                     //
                                   "000d0044" + kTreeKey + "02020202 04180005" + kDownReason + kLeaf + //
                                   "00110044" + kTreeKey + "00000000 00170001" + kDownReason + kLeaf + //
                                   "000e0030" + kTreeKey + kLeaf +                                     //
                                   "00100038" + kTreeKey + "02020202 04180005" + kLeaf));
}

TEST_F(TemChannel, GmplsEventsCarryLabelAndAdminStatus)
{
    // The flag changes which TLVs follow, but not the bytes of the key: the expectations still
    // begin with kKey.
    psb.leafKey.flags = RSVP_SESSION_GMPLS;
    EXPECT_EQ(SentTlvs([&] { RSVP_ReliableSendTemPathErrMsgByPsb(&psb, &kError, local); }),
              Words("000d0038" + kKey + "02020202 04180005" + kDownReason + "00460004 00000063"));
    // The address passed in takes the place of the error's node. The admin status goes along even
    // though it is 0.
    EXPECT_EQ(SentTlvs([&] { RSVP_SendTemNotifyReroute(&psb, 0x0A000101, local); }),
              Words("002f002c" + kKey + "0a000101 002280e8 00360004 00000000"));

    RSVP_COMM_MSG_S notify{};
    // An admin status is filled in but not marked as present. It is sent only after the mark
    // below, when the length grows by 8 from 0x24 to 0x2c.
    notify.notify = {.errorSpec = kError, .adminStatus = 0x80000001};
    const auto send = [&] { RSVP_ReliableSendTemNotifyMsg(&notify, &psb, local); };
    EXPECT_EQ(SentTlvs(send), Words("002f0024" + kKey + "02020202 04180005"));
    RSVP_MarkPresent(&notify, RSVP_HAS_ADMIN_STATUS);
    EXPECT_EQ(SentTlvs(send), Words("002f002c" + kKey + "02020202 04180005 00360004 80000001"));
}

TEST_F(TemChannel, LspDownTellsOnlyItsOwnLastError)
{
    // 'tunnel' is the one that the error is recorded for, while the report is about tunnel 5. A
    // preemption of tunnel 6 must not show: the reason stays the general 1, or 4 if the neighbour
    // is lost. A loop has no reason of its own and gives 1 as well.
    const struct {
        uint32_t lastError;
        uint16_t tunnel;
        uint8_t isNbrLost;
        uint16_t reason;
    } rows[] = {
        {RSVP_LASTERR_PREEMPT, 5, 0, 5},          {RSVP_LASTERR_PREEMPT, 6, 0, 1},
        {RSVP_LASTERR_PREEMPT, 6, 1, 4},          {RSVP_LASTERR_RESV_TIME_OUT, 5, 0, 6},
        {RSVP_LASTERR_FRR_INUSE_UNBIND, 5, 0, 8}, {RSVP_LASTERR_PATH_LOOP, 5, 0, 1},
    };
    for (const auto &row : rows) {
        RSVP_S2L_LEAF_KEY_S key = psb.leafKey;
        key.tunnelId = row.tunnel;
        psb.isNbrLost = row.isNbrLost;
        // The error is recorded just before the tear within the same call, so nothing else can
        // record one in between.
        Sent([&] {
            RSVP_RecordLspLastError(row.lastError, RSVP_NONE, &key, nullptr, local);
            RSVP_ReliableSendTemResvTearMsg(&psb, local);
        });
        EXPECT_EQ(tem.Reports().back().value, row.reason) << row.lastError << " of tunnel " << row.tunnel;
    }
}

TEST_F(TemChannel, PathReportTellsTheRouteFromTheIngressOn)
{
    // Without a recorded route there is no TLV 6, and without a bandwidth TLV 3 holds just an
    // empty mask.
    EXPECT_EQ(PathReport(),
              Words("000c0054" + kKey + kPathCommon + "00000000" + kPlainAttribute + "00030004 00000000"));

    std::vector<uint32_t> srlgs{0x51, 0x52};
    psb.pathRro = Rro({Address(0x0A000201), Label(16), Srlgs(srlgs), Address(0x01010101, RSVP_RRO_NODE_ID)});
    // The masks are told in another order than they are stored: 0x11, 0x22, 0x33. The name is
    // padded to a multiple of four, but the 05 in front is its real length.
    attribute = {{1, {}, 0x33, 0x11, 0x22, 7, 6, 4, 5}, "hello"};
    // Bytes per second become kbit/s: 125000 * 8 / 1000 = 1000 (3e8), and 250000 gives 2000 (7d0).
    // The 100 in the middle is less than one kbit/s and is left out, so the mask is 05, bits 0 and
    // 2.
    lsp.classType = {2, 2, 0, {125000, 100, 250000}};
    psb.lspType = 3;
    psb.pathCheckLeft = 0xAAA;
    psb.pathCheckRight = 0xBBB;
    RSVP_SetObject(psb.pathObjects, RSVP_HAS_LSP_TYPE | RSVP_HAS_PATH_CHECK);
    // In the route TLV an entry takes 24 bytes, so four entries and their count make 100, 0x64.
    // ffffffff stands where an address has no label. The SRLGs are moved out into TLV 66 (0x42).
    EXPECT_EQ(PathReport(), Words("000c00ec" + kKey + kPathCommon +
                                  "03000000"
                                  "0002001c 07060400 05000000 00000011 00000022 00000033 68656c6c 6f000000"
                                  "00060064 00000004"
                                  "  00000001 00000000 01010101 00000020 ffffffff 00000020"
                                  "  00000000 00000001 0a000201 00000020 00000010 00000000"
                                  "  00000000 00000001 0a000202 00000020 00000011 00000000"
                                  "  00000001 00000000 01010101 00000020 ffffffff 00000000"
                                  "0042000c 02000000 00000051 00000052"
                                  "0003000c 05000000 000003e8 000007d0"
                                  "0048000c 00000aaa 00000bbb 00030000"));

    // A route that cannot be written costs the whole report: it is not sent without the route.
    psb.pathRro = Rro({Label(16), Address(0x01010101)});
    EXPECT_EQ(PathReport(), "") << "a label of no address";
}

TEST_F(TemChannel, ResvReportBeginsItsRouteWithTheOwnHop)
{
    // No route is told while neither the RRO object nor a recorded route is there.
    EXPECT_EQ(ResvReport(), Words("000f0030" + kKey + kResvCommon));

    RSVP_SetObject(psb.resvObjects, RSVP_HAS_RRO);
    psb.RROFlag = RSVP_RRO_NODE_PROTECTION;
    EXPECT_EQ(ResvReport(), Words("000f0058" + kKey + kResvCommon +
                                  "0006001c 00000001 00000000 00000002 0a000101 00000020 ffffffff 00000000"
                                  "00420004 00000000"))
        << "nobody else has recorded anything";

    // While the backup is in use the own hop is told by this address instead of OutIfAddr, and its
    // flags become 8 instead of 0.
    RSVP_FRR_INFO_S frr{.plrOutIfAddr = 0x0A000301};
    psb.frrInfo = &frr;
    psb.FastRerouteInUseFlag = RSVP_FRR_PLR_IN_USE;
    psb.resvRro = Rro({Address(0x0A000102, 0x41), Label(16), Address(0x02020202, RSVP_RRO_NODE_ID)});
    psb.resvAdminStatus = 1;
    // For a tree the route, the SRLGs and the admin status go inside the leaf: 80 + 8 + 8 bytes
    // and the address make 100 (0x64) for TLV 45. TLV 44 around it has 8 + 104 = 112 (0x70).
    MakeTree();
    EXPECT_EQ(ResvReport(), Words("000f00a4" + kTreeKey + kResvCommon +
                                  "002c0070 01010101 00000007 002d0064 04040404"
                                  "0006004c 00000003"
                                  "  00000000 00000002 0a000301 00000020 ffffffff 00000008"
                                  "  00000000 00000001 0a000102 00000020 00000010 00000041"
                                  "  00000001 00000000 02020202 00000020 ffffffff 00000020"
                                  "00420004 00000000"
                                  "00360004 00000001"));

    // Label 16 uses up the address before it, so label 17 has none and the whole report fails.
    psb.resvRro = Rro({Address(0x0A000102), Label(16), Label(17)});
    EXPECT_EQ(ResvReport(), "") << "a label of no address";
}

TEST_F(TemChannel, GmplsReportsAddWhatTheEgressNeedsToAnswer)
{
    // The label that the upstream node gave is read from the incoming branch and told as TLV 0x34:
    // 100 is 0x64.
    RSVP_IN_BRANCH_S inBranch{.LabelFromUpstream = 100};
    // Written as 80110005: the third byte, 0x22, is not told.
    RSVP_PROTECTION_S protection{0x80, 0x11, 0x22, 0x05};
    RSVP_GMPLS_INFO_S gmpls{.pathAdminStatus = 4, .resvAdminStatus = 1};
    psb.leafKey.flags = RSVP_SESSION_GMPLS;
    psb.inBranch = &inBranch;
    lsp.labelRequest = {.cType = 4, .encodingType = 2, .switchingType = 125, .protocol = 0x21};
    lsp.protection = &protection;
    lsp.gmpls = &gmpls;
    // The marks are kept per direction. The Path report takes admin status 4, the Resv report 1,
    // both from the GMPLS data of the LSP and not from the PSB.
    RSVP_SetObject(lsp.pathObjects, RSVP_HAS_PROTECTION | RSVP_HAS_ADMIN_STATUS);
    RSVP_SetObject(lsp.resvObjects, RSVP_HAS_ADMIN_STATUS);
    EXPECT_EQ(PathReport(),
              Words("000c0074" + kKey + kPathCommon + "00000000" + kPlainAttribute +
                    "00030004 00000000 00310004 80110005 00300004 027d0021 00340004 00000064 00360004 00000004"));
    EXPECT_EQ(ResvReport(), Words("000f0038" + kKey + kResvCommon + "00360004 00000001"));
}

TEST_F(TemChannel, ReportLargerThanTheUsualBufferGetsOneOfItsOwn)
{
    psb.LsrRole = RSVP_LSR_INGRESS;
    // The sizes follow from 104 + 4 * srlgCount: 12 header, 4 + 48 for the start of the report, 32
    // for the own hop and 8 + 4n for the SRLGs. 974 gives exactly 4000 and 975 is the first above
    // it. 16357 gives 65532, the largest that a 16-bit length can hold, and 16358 would need
    // 65536.
    for (const auto &[srlgCount, size] : {std::pair(974u, 4000u), {975u, 4004u}, {16357u, 65532u}, {16358u, 0u}}) {
        std::vector<uint32_t> srlgs(srlgCount);
        psb.resvRro = Rro({Srlgs(srlgs)});
        // The tear goes first, so a message is already begun when the large report comes. It must
        // arrive in any case: if the report is dropped, the tear's 12 + 32 = 44 bytes are the
        // largest message.
        Call([&] {
            RSVP_ReliableSendTemPathTearMsg(&psb, local);
            RSVP_ReliableSendTemResvMsg(&psb, RSVP_TEM_REPORT, local);
        });
        const std::vector<Bytes> messages = Received(20s);
        size_t largest = 0;
        // Other messages may arrive in the 20 seconds, so only the largest size is compared.
        for (const Bytes &message : messages)
            largest = std::max(largest, message.size());
        EXPECT_EQ(largest, size != 0 ? size : 44) << "one that no message holds is dropped";
    }
}

TEST_F(TemChannel, DiagnosisReportHasItsPartsInOrder)
{
    RSVP_TEM_DIAG_REPORT_S report{{1,
                                   2,
                                   1,
                                   0x05000007,
                                   9,
                                   {7, 0, 5, 0x03030303, 0x01010101, 0x01010101, 0, 2, 0, 0x03030303},
                                   0x02020202,
                                   0x0A000102,
                                   {{0x07, 0xE0, 1, 2, 3, 4, 5, 0, 0, 0, 0, 6}}}};
    const std::string result =
        "01020100 05000007 00000009" + kKey + "02020202 0a000102 05000007 07e00102 03040500 00000006";
    const auto send = [&] { RSVP_ReliableSendTemDiagReportMsg(&report, local); };
    // The plain result: 64 bytes in TLV 0x4a, and 12 + 4 + 64 = 80 is 0x50.
    EXPECT_EQ(Sent(send), Words("00500113 00000001 00000000 004a0040" + result));

    RSVP_TEM_SOCK_DIAG_S capture{{1, 2, 3, 4, 5, 6}};
    RSVP_TEM_LSP_STATE_S state{0x01010101, 1, 2};
    // The optional parts are nested in TLV 0x4a, in the order capture, LSP state, route, whatever
    // the order in which they are set here. Its length becomes 64 + 76 + 12 + 32 = 184, 0xb8.
    Call([&] { report.hops = RSVP_NewRoute<RSVP_TEM_HOP_LIST_S>(RSVP_MEM_DECODE, 1, local); });
    report.hops->entries[0].address = 0x0A000102;
    report.sockDiag = &capture;
    report.lspState = &state;
    EXPECT_EQ(SentTlvs(send),
              Words("004a00b8" + result + "004b0048 00000001 00000002 00000003 00000004 00000005 00000006" +
                    std::string(96, '0') +
                    "004c0008 01010101 01020000"
                    "0006001c 00000001 00000000 00000000 0a000102 00000000 00000000 00000000"));
    // A hop list that is there but empty breaks a rule of the caller: it raises one assertion and
    // nothing is sent. The assertion is expected, so it is cleared again.
    report.hops->count = 0;
    EXPECT_EQ(Sent(send), "");
    EXPECT_EQ(lab["A"].Master().Assertions().size(), 1u);
    lab["A"].Master().ClearAssertions();
    // The list comes from A's own memory and the report does not release it when it is sent.
    // Freeing it is left to the test.
    Call([&] { RSVP_Free(&report.hops, local); });
}

TEST_F(TemChannel, ReportsAreRefusedAndCountedUntilItHasRegistered)
{
    // With the answer to the register held back, A stays unregistered after the restart.
    tem.Ignore(TunnelManager::kRegister);
    tem.Restart();
    EXPECT_EQ(Types(7s), "8 8 ") << "the register alone, repeated";
    psb.LsrRole = RSVP_LSR_INGRESS;
    psb.resvRro = Rro({Address(0x0A000102)});
    // The sender reports the refusal to its caller and also counts it by the kind of report.
    Call([&] { EXPECT_EQ(RSVP_ReliableSendTemResvMsg(&psb, RSVP_TEM_REPORT, local), RSVP_ERR); });
    EXPECT_EQ(local->tunnel.sendFail.resv, 1u);

    // An answer must carry the number of the register that it answers. Raising the low byte of the
    // number makes one that belongs to no request.
    const Bytes repeated = tem.Requests().back();
    Bytes ofAnotherNumber = tem.Accept(repeated);
    ofAnotherNumber[7]++;
    // Two messages that must not make A ready: a request before registration, which is dropped,
    // and an answer with the wrong number, which fails the check.
    tem.Send(tem.Message(TunnelManager::kSmooth, 1));
    tem.Send(ofAnotherNumber);
    EXPECT_EQ(Types(), "");
    EXPECT_EQ(std::tuple(local->tunnel.received.dropped, local->tunnel.received.checkFail), std::tuple(1u, 1u));
    tem.Send(tem.Accept(repeated));
    EXPECT_EQ(Types(), "9 ") << "ready: it asks for the tunnel manager's LSPs";
}

TEST_F(TemChannel, KeepAliveCarriesTheNumberOfTheLastReport)
{
    // Uses number 1. The keep-alive after it repeats this number and does not take a new one.
    Sent([&] { RSVP_ReliableSendTemPathTearMsg(&psb, local); });
    const std::vector<Bytes> messages = Received(31s);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(Words(messages[0]), Words("000c0106 00000001 00000000"));

    // This is number 1 in the other direction, so a keep-alive with 1 agrees with what A has
    // received. One with 2 says that something was sent in between, and A answers with a notice,
    // type 7.
    tem.Request(Fields().Tlv(25, {}), TunnelManager::kTunnelInfo);
    tem.Send(tem.Message(TunnelManager::kKeepAlive, 1));
    EXPECT_EQ(Types(), "");
    tem.Send(tem.Message(TunnelManager::kKeepAlive, 2));
    EXPECT_EQ(Types(), "7 ") << "a request was lost";
}

TEST_F(TemChannel, GapInItsRequestsIsToldAndMendedBySmoothing)
{
    // Set by hand so that it shows whether TLV 25 was carried out, as that clears it.
    local->bypass.isAutoLimitReached = 1;
    const Fields limitEnds = Fields().Tlv(25, {});
    // Number 3 arrives where 1 is due. The message must not take effect, and the notice names the
    // sequence (0) and the number that came (3).
    tem.Send(tem.Message(TunnelManager::kTunnelInfo, 3, limitEnds));
    const std::vector<Bytes> notices = Received();
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_EQ(Words(ByteView(notices[0]).subspan(8)), Words("00000000 00250008 00000000 00000003"));
    EXPECT_EQ(std::tuple(local->bypass.isAutoLimitReached, local->peers.tem.msgCnt.misorder), std::tuple(1, 1u));
    EXPECT_EQ(Types(5s), "7 ") << "until it is acknowledged";

    // Acknowledging takes both the right sequence and the number of the notice. Each of these two
    // has one of them wrong and is only counted, so the sequence stays stopped.
    tem.Send(tem.Accept(notices[0], Fields().Tlv(37, Fields().U16(12)))); // of the other sequence
    Bytes ofAnotherNotice = tem.Accept(notices[0], Fields().Tlv(37, Fields().Zeros(8)));
    ofAnotherNotice[7]++;
    tem.Send(ofAnotherNotice);
    EXPECT_EQ(Types(), "");
    EXPECT_EQ(local->tunnel.received.notifyAckCheckFail, 2u);
    // Only now does the sequence start again. A also begins a smoothing, since it cannot tell what
    // the lost messages said.
    tem.Send(tem.Accept(notices[0], Fields().Tlv(37, Fields().Zeros(8))));
    Received();
    EXPECT_EQ(local->smooth.temPassive.state, RSVP_PAS_BEGINNING) << "it waits for the tunnel manager's batch";
    // Number 1 is accepted again, so the limit is cleared at last and no further notice follows
    // within ten seconds.
    tem.Send(tem.Message(TunnelManager::kTunnelInfo, 1, limitEnds));
    EXPECT_EQ(Types(10s), "");
    EXPECT_EQ(local->bypass.isAutoLimitReached, 0);

    // Batch messages have a sequence of their own, named by their type 12 (0x0c). Its first number
    // would be 1, so 2 is a gap.
    tem.Send(tem.Message(TunnelManager::kBatch, 2, Fields().Tlv(32, Fields().Zeros(28))));
    EXPECT_EQ(Words(ByteView(Received().at(0)).subspan(8)), Words("00000000 00250008 000c0000 00000002"));
}

TEST_F(TemChannel, GapThatItFindsRestartsTheSequenceItNames)
{
    // The second word of the text is the message number: it starts after eight digits and a space,
    // at 9. Each call sends a report and so uses up a number.
    const auto numberOfNextReport = [&] {
        return Sent([&] { RSVP_ReliableSendTemPathTearMsg(&psb, local); }).substr(9, 8);
    };
    EXPECT_EQ(numberOfNextReport(), "00000001");
    // The notice names sequence 12, the batch updates. A sends a new batch, empty here as there
    // are no LSPs, and the numbers of the reports are left alone.
    tem.Send(tem.Message(TunnelManager::kNotify, 77, Fields().Tlv(37, Fields().U16(12).U16(0).U32(5))));
    EXPECT_EQ(Types(), "10 11 ") << "it is told everything again";
    EXPECT_EQ(numberOfNextReport(), "00000002") << "that of the batch updates";
    // Sequence 2 is that of the reports, and the next one starts at 1 again.
    tem.Send(tem.Message(TunnelManager::kNotify, 78, Fields().Tlv(37, Fields().U16(2).U16(0).U16(1))));
    Received();
    EXPECT_EQ(numberOfNextReport(), "00000001");

    // TLV 19 is answered when it comes alone. The notice with two of them, number 79, gets no
    // answer: 0x4f is missing from the list below.
    tem.Send(tem.Message(TunnelManager::kNotify, 79, Fields().Tlv(19, {}).Tlv(19, {})));
    tem.Send(tem.Message(TunnelManager::kNotify, 80, Fields().Tlv(19, {})));
    Received();
    EXPECT_EQ(answers, (std::vector{Words("00188007 0000004d 00000000 00250008 000c0000 00000005"),
                                    Words("00188007 0000004e 00000000 00250008 00020000 00010000"),
                                    Words("00108007 00000050 00000000 00130000")}));
}

TEST_F(TemChannel, RequestsGoOnAfterOneThatFails)
{
    const Lsp lsp1 = tem.Create({.to = "B"});
    lab.RunFor(1s);
    ASSERT_TRUE(lab.Forwards(lsp1));
    const Fields key = TunnelManager::KeyOf(lsp1);
    // One bad part after another around a good one: a create with nothing but its key, an unknown
    // type, type 0, then the delete of the LSP, and at the end two bytes that are too few for a
    // TLV header. The delete has to work, which the empty leftovers show.
    tem.Request(Fields().Tlv(7, key).Tlv(99, {}).Tlv(0, {}).Tlv(9, key).U16(9));
    lab.RunFor(1s);
    EXPECT_EQ(Leftovers(lab), "");
    const RSVP_TEM_RECEIVE_COUNT_S &count = local->tunnel.received;
    EXPECT_EQ(std::tuple(count.createFail, count.unknownTlv[1], count.requestInvalidTlv, count.requestDecodeFail,
                         count.requestLengthError),
              std::tuple(1u, 1u, 1u, 3u, 1u));
}

TEST_F(TemChannel, EveryShorterPrefixOfAMessageChangesNothing)
{
    const Lsp lsp1 = tem.Create({.to = "B"});
    lab.RunFor(10s);
    Received();
    const Fields key = TunnelManager::KeyOf(lsp1);
    // One message of each kind that A takes in. The last three have no TLVs and are cut within the
    // header.
    const Bytes messages[] = {
        tem.Message(TunnelManager::kRequest, 0, Fields().Tlv(9, key)),
        tem.Message(TunnelManager::kTunnelInfo, 0, Fields().Tlv(24, Fields().U8(7).Zeros(47).U8(2).Zeros(3))),
        tem.Message(14, 0, Fields().Tlv(42, Fields().U32(0).Add(key))),
        tem.Message(TunnelManager::kBind, 0, Fields().Tlv(22, Fields().Zeros(56))),
        tem.Message(TunnelManager::kNotify, 0, Fields().Tlv(37, Fields().Zeros(8))),
        tem.Message(TunnelManager::kKeepAlive, 9),
        tem.Message(TunnelManager::kSmooth, 9),
        tem.Message(TunnelManager::kUnbind, 9),
    };
    uint8_t number = 1;
    // Begins at 4 bytes, the least that still has a length and a type, and stops one short of the
    // whole message.
    for (const Bytes &whole : messages) {
        const bool isNumbered = whole[3] == 1 || whole[3] == 5 || whole[3] == 14;
        for (uint8_t size = 4; size < whole.size(); size++) {
            Bytes cut(whole.begin(), whole.begin() + size);
            // The length is made to agree with the cut, so that the parser of the content is
            // tested and not just the comparison of lengths. One byte is enough, as the messages
            // are shorter than 256.
            cut[1] = size;
            // From 14 bytes on the type of the first TLV is there and the message uses up a
            // number. Shorter ones do not, and counting them would make a gap that A reports. The
            // create above took number 1, so this goes on with 2.
            if (isNumbered && size >= 14) // it is taken for what its first TLV says
                cut[7] = ++number;
            tem.Send(cut);
            lab.RunFor(1ms);
        }
    }
    EXPECT_EQ(Types(), "");
    EXPECT_EQ(answers, std::vector<std::string>{});
    EXPECT_TRUE(lab.Forwards(lsp1));
}

TEST_F(TemChannel, GmplsCreateOfAnUnknownSwitchingTypeIsAnswered)
{
    // TLV 0x30 asks for encoding 2, switching type 0x33 and protocol 0x21.
    const Lsp refused = tem.Create({.to = "B", .more = FromHex("00300004 02330021")});
    lab.RunFor(1s);
    EXPECT_EQ(tem.LastError(refused), "PathErr 24/12");
    EXPECT_EQ(Leftovers(lab), "");
}

TEST_F(TemChannel, TreeWithoutLeavesLeavesNothing)
{
    const Fields key = TunnelManager::KeyOf({0x01010101, 9, 1, 1, true});
    local->config.P2mpTeState = 1;
    // The create has its key, attributes and bandwidth, but no leaf TLV. Whatever was set up for
    // the tree before that is noticed must be gone again.
    tem.Request(Fields().Tlv(7, Fields().Add(key).Tlv(2, Fields().Zeros(20)).Tlv(3, Fields().Zeros(4))));
    lab.RunFor(1s);
    EXPECT_EQ(Leftovers(lab), "");
}

TEST_F(TemChannel, EgressAsksForAPathErr)
{
    // The tunnel manager would otherwise react to the failure; the LSP is to stay for its error to
    // be read.
    tem.onFailure = TunnelManager::OnFailure::Keep;
    const Lsp lsp1 = tem.Create({.to = "B"});
    lab.RunFor(1s);
    lab["B"].tem.Request(Fields().Tlv(11, TunnelManager::KeyOf(lsp1).U32(0x02020202).U8(0).U8(2).U16(3)));
    lab.RunFor(1s);
    EXPECT_EQ(tem.LastError(lsp1), "PathErr 2/3");
}

TEST_F(TemChannel, DeleteWaitsForTheLabelController)
{
    const Lsp lsp1 = tem.Create({.to = "B"});
    lab.RunFor(1s);
    // The label controller is away for five seconds. The delete falls into that time, so no
    // PathTear may leave yet, and exactly one once the controller is back.
    lab["A"].lsc.Restart(5s);
    lab.RunFor(1s);
    tem.Delete(lsp1);
    lab.RunFor(1s);
    EXPECT_EQ(lab.PacketCount(RSVP_MSG_PATHTEAR), 0u);
    lab.RunFor(10s);
    EXPECT_EQ(lab.PacketCount(RSVP_MSG_PATHTEAR), 1u);
    EXPECT_EQ(Leftovers(lab), "");
}

// Batch update

TEST_F(TemChannel, ControlAnswersCarryTheirCode)
{
    // Gives the batch sequence its number 1, which the answer to the batch end then names in front
    // of its code.
    tem.Send(tem.Message(TunnelManager::kBatch, 1, Fields().Tlv(32, Fields().Zeros(28))));
    Received();
    // The same code 3 is passed for each type, but its place differs: none for the register (8),
    // 16 bits for type 9 and 8 bits for types 10 and 11.
    Call([&] {
        for (uint32_t type = RSVP_TEM_REGISTER; type <= RSVP_TEM_BATCH_END; type++)
            RSVP_ReliableSendCtrlMsgToTem(type, RSVP_TEM_ANSWER, 0x40 + type, 3, local);
    });
    Received();
    EXPECT_EQ(answers,
              (std::vector{Words("000c8008 00000048 00000000"), Words("00148009 00000049 00000000 00240004 00030000"),
                           Words("0014800a 0000004a 00000000 001d0004 03000000"),
                           Words("0018800b 0000004b 00000000 001f0008 00000001 03000000")}));
}

TEST_F(TemChannel, BatchNamesALeafByItsOutSubGroup)
{
    MakeTree();
    RSVP_OUT_SUBGROUP_S outSubGroup{.key = {0, 9, 0x02020202}};
    psb.outSubGroup = &outSubGroup;
    EXPECT_EQ(Written([&](RSVP_WRITER_S &out) { return RSVP_EncBatchUpdataPathToTem(out, &psb, local); }),
              Words("00210068 0d000005 03030303 01010101 01010101 00090002 02020202 04040404" + kPathCommon +
                    "00000000" + kPlainAttribute + "00030004 00000000 002c0010 02020202 00000009 002d0004 04040404"));
}

TEST_F(TemChannel, BatchTellsEveryLspOnceAlsoOfASessionLargerThanAMessage)
{
    // 120 LSPs of one session, more than a message holds, so the batch has to stop within a
    // session and resume there. The 110 others are sessions of one LSP each.
    for (uint16_t id = 1; id <= 120; id++)
        tem.Create({.to = "B", .id = id});
    tem.CreateMany({.to = "B", .tunnel = 2}, 110);
    lab.RunFor(10s);
    ASSERT_EQ(tem.UpCount(), 230u);
    Received();

    tem.Ask(TunnelManager::kSmooth);
    std::vector<size_t> counts;
    std::set<Bytes> told;
    for (const Bytes &message : Received(1s)) {
        if (message[3] != TunnelManager::kBatch)
            continue;
        counts.push_back(Tlvs(message, 12).size());
        EXPECT_EQ(message[7], counts.size());
        // The first 28 bytes of TLV 34 are the key, so an LSP told twice counts once. A TLV of
        // another type would add an empty key and make the total 231.
        for (const Tlv &tlv : Tlvs(message, 12))
            told.emplace(tlv.value.begin(), tlv.value.begin() + (tlv.type == 34 ? 28 : 0));
    }
    // An LSP takes 52 bytes, and 12 + 76 * 52 = 3964. One more would make 4016, above the usual
    // 4000. 230 LSPs give three full messages and one of 2.
    EXPECT_EQ(counts, (std::vector<size_t>{76, 76, 76, 2}));
    EXPECT_EQ(told.size(), 230u);

    const size_t before = tem.Count(TunnelManager::kBatch);
    tem.Ask(TunnelManager::kSmooth);
    // Stops after the first message of a batch, so the next request meets one that is still going
    // on. It must start over and not continue from there.
    ASSERT_TRUE(lab.RunUntil([&] { return tem.Count(TunnelManager::kBatch) > before; }, 1s));
    Received(0ms);
    tem.Ask(TunnelManager::kSmooth);
    EXPECT_EQ(Types(), "10 12 12 12 12 11 ") << "a whole new one";
    tem.Ask(TunnelManager::kVerify);
    // A verification spreads its messages over time: after 10ms only the first is out, and the
    // rest comes within the next second.
    EXPECT_EQ(Types(), "10 12 ") << "in no hurry";
    EXPECT_EQ(Words(ByteView(Received(1s).back()).subspan(12)), Words("001e0004 00000004")) << "the end names the last";
    EXPECT_EQ(RSVP_ChkSmoothAndVerificationIsOver(local), 1u);

    // The other direction: a tunnel manager that comes back at the egress is told of all the LSPs
    // that end there.
    lab["B"].tem.Restart();
    lab.RunFor(5s);
    EXPECT_EQ(lab["B"].tem.Restated(), 230u);
}

TEST_F(TemChannel, BatchEndsDespiteLspsThatAreHardToTell)
{
    const std::vector<Lsp> lsps = tem.CreateMany({.to = "B"}, 4);
    lab.RunFor(10s);
    ASSERT_EQ(tem.UpCount(), 4u);
    // Looks up the real PSB of a created LSP and gives it a route of 'count' equal entries, as
    // only a real PSB is found by the batch.
    const auto giveRoute = [&](const Lsp &of, uint32_t count, const RSVP_RRO_ENTRY_S &entry) {
        const RSVP_S2L_LEAF_KEY_S key{
            7, 0, 0, of.tunnel, 1, of.destination, of.sender, of.sender, {0, 0, 0, of.destination}};
        RSVP_PSB_S *found = RSVP_GetPsbByLeafKey(&key, local);
        found->resvRro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
        std::fill_n(found->resvRro->entries, count, entry);
    };
    // 3000 entries of 24 bytes are 72000, too many for a 16-bit length. 200 are 4800, above the
    // usual 4000 but possible. The first two LSPs are skipped, the third and the untouched fourth
    // are told, and the batch still comes to its end.
    Call([&] {
        giveRoute(lsps[0], 1, Label(16));       // cannot be written
        giveRoute(lsps[1], 3000, Address(0x1)); // fits no message
        giveRoute(lsps[2], 200, Address(0x1));  // needs a larger one
    });
    tem.Ask(TunnelManager::kSmooth);
    lab.RunFor(1s);
    EXPECT_EQ(tem.Restated(), 2u);
    EXPECT_EQ(RSVP_ChkSmoothAndVerificationIsOver(local), 1u);
}

TEST_F(TemChannel, ItsOwnBatchEndsAtTheFirstTlvThatFails)
{
    const auto create = [](uint16_t tunnel) {
        return TunnelManager::KeyOf({0x01010101, 0x02020202, tunnel, 1}).Tlv(2, Fields().Zeros(20));
    };
    const Fields noBandwidth = Fields().Zeros(4);
    // LSP 1 is complete and the unknown TLV 99 is passed over. LSP 2 lacks its bandwidth and
    // fails, which ends the reading, so LSP 3 is not created though it is complete. Hence two
    // counted and one failed.
    tem.Send(tem.Message(TunnelManager::kBatch, 1,
                         Fields()
                             .Tlv(32, create(1).Tlv(3, noBandwidth))
                             .Tlv(99, {})
                             .Tlv(32, create(2))
                             .Tlv(32, create(3).Tlv(3, noBandwidth))));
    lab.RunFor(1s);
    EXPECT_TRUE(lab.Forwards({0x01010101, 0x02020202, 1, 1}));
    EXPECT_EQ(lab["B"].tem.EgressCount(), 1u);
    EXPECT_EQ(std::tuple(local->tunnel.received.batchLsp, local->tunnel.received.batchLspFail), std::tuple(2u, 1u));
}

// Facility backup

const std::string kBypassSession = " 002b0010 00010000 07000064 02020202 01010101 ";
// The same session as kBypassSession: tunnel 100 is the 0x64 in it.
constexpr RSVP_SESSION_KEY_S kBypassKey{
    .cType = 7, .destination = 0x02020202, .tunnelId = 100, .tunnelExtId = 0x01010101};

TEST_F(TemChannel, UnbindAndStateChangeNameTheBinding)
{
    const auto send = [&] {
        RSVP_ReliableSendTemFrrStateChangeEvent(9, RSVP_TEM_FRR_IN_USE, local);
        RSVP_ReliableSendTemUnBindEvent(9, local);
    };
    // These two do not share a message although they are sent together: they have different
    // message types, but take their numbers from one sequence.
    EXPECT_EQ(Sent(send), Words("00180112 00000001 00000000 00410008 00000009 01000000"
                                "00140104 00000002 00000000 00170004 00000009"));
    EXPECT_EQ(Sent([&] {
                  // A slave sends nothing. The role is put back within the same call, before the
                  // lab runs again.
                  local->RsvpWorkMode = RSVP_ROLE_SLAVE;
                  send();
                  local->RsvpWorkMode = RSVP_ROLE_MASTER;
              }),
              "");
}

TEST_F(TemChannel, BindAnswerCountsOnlyForARequestThatWaits)
{
    // The type in the answer says which request it belongs to. 22 is no request at all. 21, the
    // binding to an existing bypass, is one, but none is waiting, so this answer fails the check
    // too and is also counted as not asked for.
    for (uint32_t requestType : {22u, 21u})
        tem.Send(tem.Message(TunnelManager::kBind, 0, Fields().Tlv(22, Fields().Zeros(46).U16(requestType).Zeros(8))));
    Received();
    EXPECT_EQ(std::tuple(local->tunnel.received.bindCheckFail, local->tunnel.received.bindNotAsked),
              std::tuple(2u, 1u));
}

TEST_F(TemChannel, EachBypassReportWithAStateRaisesTheVersion)
{
    const auto report = [](uint8_t cType, uint8_t state) { return Fields().U8(cType).Zeros(47).U8(state).Zeros(3); };
    // One before the overflow of the low half: the first counted report gives 1 and 0, the second
    // 1 and 1.
    local->bypass.GlobalBypassSeqNoLow = 0xFFFFFFFF;
    // C-Type 13 cannot be decoded and state 0 is no state. Neither raises the version, and neither
    // keeps the two reports behind it from being read.
    tem.Request(Fields().Tlv(24, report(13, 2)).Tlv(24, report(7, 0)).Tlv(24, report(7, 4)).Tlv(24, report(7, 1)),
                TunnelManager::kTunnelInfo);
    Received();
    EXPECT_EQ(std::tuple(local->bypass.GlobalBypassSeqNoHigh, local->bypass.GlobalBypassSeqNoLow), std::tuple(1u, 1u));
    EXPECT_EQ(std::tuple(local->tunnel.received.bypassDecodeFail, local->tunnel.received.bypassWithoutState),
              std::tuple(1u, 1u));
    EXPECT_TRUE(RSVP_TreeIsEmpty(local->bypass.bypassTree)) << "none of them is up";
}

TEST_F(TemChannel, BindingToAnExistingBypassTellsTheBandwidthToProtect)
{
    RSVP_FRR_INFO_S frr{.bypassKey = kBypassKey, .bindingId = 8, .bandwidth = 375000};
    // The new binding has number 9 while the one in frr has 8. The request must name the new one.
    RSVP_TEMP_BIND_INFO_S bind{
        .main = {.bypassKey = kBypassKey, .protectType = RSVP_PROTECT_BANDWIDTH, .bindingId = 9}};
    psb.frrInfo = &frr;
    psb.tempBind = &bind;
    lsp.classType = {2, 2, 0, {125000, 0, 250000}};
    const auto request = [&](RSVP_WRITER_S &out) { return RSVP_EncTlvFrrRequestExsistBypass(out, &psb, local); };
    const std::string binding = "00000000 00000009" + kKey + "00000000" + kBypassSession;
    EXPECT_EQ(Written(request), Words("0015003c" + binding));

    // Until now no bandwidth was told in spite of the protection type. The amounts are those of
    // the LSP's two classes, 1000 and 2000 kbit/s under mask 05.
    frr.desiredType = 7;
    EXPECT_EQ(Written(request), Words("0015004c" + binding + "0003000c 05000000 000003e8 000007d0"));
    RSVP_SetObject(lsp.pathObjects, RSVP_HAS_FAST_REROUTE);
    // The requested backup bandwidth replaces that of the LSP and is divided like it, 125000 to
    // 250000 or one to two. The share of 50 is too small to be told, so the mask is only 04.
    lsp.fastReroute.bandwidth = 150; // a share of 50 and one of 100 bytes per second
    EXPECT_EQ(Written(request), Words("00150048" + binding + "00030008 04000000 00000001"));
    EXPECT_EQ(RSVP_CalDsteSize(&lsp, local), 4u);

    // The batch is about the binding in use: it names number 8 and adds the state in TLV 0x41.
    psb.FastRerouteInUseFlag = RSVP_FRR_PLR_IN_USE;
    EXPECT_EQ(Written([&](RSVP_WRITER_S &out) { return RSVP_EncBatchUpdataBypassToTem(out, &psb, local); }),
              Words("0015003c 00000000 00000008" + kKey + "00000000" + kBypassSession + "00410008 00000008 01000000"));
}

TEST_F(TemChannel, RequestForAnAutomaticBypassTellsWhatToAvoid)
{
    RSVP_FRR_INFO_S frr{.bandwidth = 125000};
    RSVP_TEMP_BIND_INFO_S bind{.bindSeqLow = 5};
    // The merge point is the next hop, so only the link is protected: the bypass has to avoid the
    // own outgoing address and the outgoing interface. Nothing is configured or signalled, so
    // default attributes go out, with bandwidth 0 for class 1 (mask 02).
    RSVP_BYPASS_INFO_S slot{.bindingId = 9, .mergePoint = psb.NextHopAddr};
    RSVP_PROT_IF_INFO_S protIf{.ifIndex = 2, .autoType = 1};
    psb.frrInfo = &frr;
    psb.tempBind = &bind;
    lsp.classType = {1, 1, 0, {0, 125000}};
    RSVP_TreeInsert(local->bypass.protIfTree, &protIf);
    const auto request = [&](RSVP_WRITER_S &out) { return RSVP_EncTlvFrrRequestAuto(out, &psb, slot, local); };
    const std::string head = "00000000 00000009" + kKey;
    const std::string outInterface = "001a0008 00000001 00000002";
    EXPECT_EQ(Written(request), Words("0014006c" + head + "07072000 00030000 00000000 00000000 00000000" +
                                      "00000000 00000000 0a000102 00000000 001b0008 00000001 0a000101" + outInterface +
                                      "00510008 02000000 00000000"));

    slot = {.protectType = RSVP_PROTECT_BANDWIDTH | RSVP_PROTECT_SRLG,
            .bindingId = 9,
            .mergePoint = 0x03030303,
            .excludedRouter = 0x02020202};
    RSVP_SetObject(lsp.pathObjects, RSVP_HAS_FAST_REROUTE);
    // Signalled values replace the defaults: priorities 6 and 5 and hop limit 16 (0x10). 125000
    // bytes per second are told as 1000 kbit/s.
    lsp.fastReroute = {6, 5, 16, 2, 125000, 1, 2, 4};
    EXPECT_EQ(Written(request),
              Words("00140080" + head + "06051000 01010000 00000001 00000002 00000004" +
                    "00000000 00000000 03030303 00000000 001b0010 00000003 0a000101 0a000102 02020202" + outInterface +
                    "00030008 02000000 000003e8 00510008 02000000 000003e8"));

    // Attributes configured on the outgoing interface win over the signalled ones, which are still
    // present. Their bandwidth is told as it is: 500 is 0x1f4.
    RSVP_FRR_ATTR_INFO_S configured{4, 3, 8, 500, 0x10, 0x20, 0x40};
    RSVP_FindIfEntry(2, local)->frrAttr = &configured;
    // Zeros in 'excluded' are gaps and are passed over. The two addresses that remain are the
    // whole list, without those of the link.
    slot = {.bindingId = 9, .mergePoint = 0x03030303, .excluded = {0, 0x0B000001, 0, 0x0B000002}};
    RSVP_BYPASS_TUNNEL_S turnedDown{.key = kBypassKey,
                                    .state = RSVP_BYPASS_UP,
                                    .flags = RSVP_BYPASS_AUTO,
                                    .attr = {.availableCount = 1},
                                    .rro = Rro({Address(1)}),
                                    .bindSeqLow = 5};
    // Both bypasses have the same key, but a single TLV 0x39 is expected. It is for the one whose
    // number equals the 5 of this binding; the one with 6 is not told.
    RSVP_BYPASS_TUNNEL_S newer = turnedDown;
    newer.bindSeqLow = 6;
    RSVP_PROT_IF_BYPASS_S nodes[] = {{.bypass = &newer}, {.bypass = &turnedDown}};
    for (RSVP_PROT_IF_BYPASS_S &node : nodes)
        RSVP_ListPushBack(protIf.bypassList, &node);
    EXPECT_EQ(Written(request),
              Words("00140084" + head + "04030800 00020000 00000010 00000020 00000040" +
                    "00000000 00000000 03030303 00000000 001b000c 00000002 0b000001 0b000002" + outInterface +
                    "00510008 02000000 000001f4" + "00390010 00010000 07000064 02020202 01010101"));
    // These objects live on the stack of the test, so they are taken out of A's data before the
    // lab goes on to shut down.
    RSVP_FindIfEntry(2, local)->frrAttr = nullptr;
    RSVP_TreeRemove(local->bypass.protIfTree, &protIf);
}
} // namespace
