// What a single PSB decides about its reservation, in states that are hard to reach between whole routers: shared
// branches half-way through a connection, repaired LSPs, GMPLS.
#include <cstring>
#include <span>
#include <utility>

#include <gtest/gtest.h>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/resv/rsvp_cor_entry.h"
#include "core/resv/rsvp_cor_rerr.h"
#include "core/resv/rsvp_cor_resv.h"
#include "core/resv/rsvp_cor_resv_cfg.h"
#include "core/resv/rsvp_cor_resv_connect.h"
#include "core/resv/rsvp_cor_resv_mtu.h"
#include "core/resv/rsvp_cor_resv_obj.h"
#include "core/resv/rsvp_cor_resv_rro.h"
#include "core/resv/rsvp_cor_resv_s2l.h"
#include "core/resv/rsvp_cor_resv_send.h"
#include "core/resv/rsvp_cor_resv_store.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"
#include "platform/sim/topology.h"
#include "tests/support/model.h"

namespace
{
constexpr uint32_t kLsrId = 0x02020202;
constexpr uint32_t kMergePoint = 0x04040404;
constexpr uint32_t kMergeAddr = 0x0A050502;
constexpr uint32_t kBypassAddr = 0x0A040401; // this router's, at either end of a bypass
constexpr uint32_t kPlr = 0x05050505;

class ResvPsb : public ModelTest
{
  protected:
    ResvPsb() { local->LsrId = kLsrId; }

    RSVP_PSB_S *UpPsb(const TestLsp &lsp = {})
    {
        RSVP_PSB_S *psb = AddPsb(lsp);
        Connect(psb);
        psb->InIfAddr = 0x0A000102;
        psb->OutIfAddr = 0x0A000201;
        psb->PrevHopAddr = kPrevHop;
        psb->NextHopAddr = kNextHop;
        psb->LabelToUpStream = psb->inBranch->labelToUpstream = 16;
        return psb;
    }

    RSVP_FRR_INFO_S *Protect(RSVP_PSB_S *psb, uint8_t method, uint8_t inUse)
    {
        psb->lsp->fastReroute.flags = method;
        RSVP_SetObject(psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE);
        psb->FastRerouteInUseFlag = inUse;
        psb->frrInfo = RSVP_New<RSVP_FRR_INFO_S>(RSVP_MEM_FRR, local);
        psb->frrInfo->psb = psb;
        psb->frrInfo->mpSender.sender = psb->frrInfo->bypassKey.destination = method == RSVP_FRR_FACILITY;
        return psb->frrInfo;
    }

    // A Resv with the label that the PSB has.
    uint32_t Receive(RSVP_PSB_S *psb, uint32_t sender, uint32_t hop, uint32_t label = 17)
    {
        RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
        msg->inIfIndex = arrivalIf;
        msg->resv.session = psb->lsp->session->key;
        msg->resv.hop = {.cType = 1, .address = hop, .lih = 2};
        RSVP_FLOW_DESC_NODE_S *flow = RSVP_AppendFlowDesc(&msg->resv.flowList, {.cType = 2}, local);
        RSVP_FILTER_SPEC_NODE_S *filter = RSVP_AppendFilterSpec(flow, local);
        filter->filterSpec = {.cType = 7, .sender = sender, .lspId = 1};
        filter->label = {1, label};
        RSVP_S2L_FLOW_NODE_S *s2l = RSVP_AppendS2LFlowNode(filter, kEgress, local);
        RSVP_PSB_S *found = nullptr;
        RSVP_PSB_NBR_NODE_S *node = nullptr;
        if (RSVP_CoreCheckIsValidS2LResvMsg(msg.get(), filter, psb->lsp, s2l, &found, &node, local) != RSVP_OK)
            return RSVP_ERR;
        return isOnlyChecked ? RSVP_OK : RSVP_CoreProcS2LResvMsg(msg.get(), flow, filter, psb->lsp, s2l, local);
    }
    // The PSB's next hop is its neighbour.
    RSVP_PSB_S *LinkedPsb()
    {
        RSVP_PSB_S *psb = UpPsb();
        psb->OutIfAddr = kOwnAddr;
        RSVP_AddPsbInDownStreamNbr(psb, Nbr(kNextHop), local)->FrrRole |= RSVP_ROLE_MAIN;
        return psb;
    }

    bool isOnlyChecked = false;
    uint32_t arrivalIf = 2;
};

std::string Text(const RSVP_RRO_ENTRY_S *entries, uint32_t count)
{
    std::string text;
    for (const RSVP_RRO_ENTRY_S &entry : std::span(entries, count)) {
        char flags[8];
        std::snprintf(flags, sizeof(flags), "/%02x ", entry.flags);
        text +=
            entry.type == RSVP_SUBOBJ_LABEL ? std::to_string(entry.label) + " " : AddressText(entry.address) + flags;
    }
    return text;
}
} // namespace

TEST_F(ResvPsb, AsksForAConnectionOnlyWhenNobodyOnItsBranchesHas)
{
    constexpr uint8_t kFree = RSVP_BRANCH_FREE, kReserved = RSVP_BRANCH_RESERVED;
    constexpr uint8_t kConnecting = RSVP_BRANCH_CONNECTING, kConnected = RSVP_BRANCH_CONNECTED;
    constexpr uint8_t kAsked = RSVP_PSB_LABEL_ASKED | RSVP_PSB_BANDWIDTH_ASKED;
    constexpr uint8_t kRefused = 0xFF;
    struct {
        const char *name;
        uint32_t role;
        uint8_t inState, outState;
        bool isSoftPreempted;
        uint8_t request, newBits;
    } rows[] = {
        // clang-format off
        {"first of both",    RSVP_LSR_TRANSIT, kFree,       kReserved,   false, RSVP_TC_CONNECT, kAsked},
        {"waits",            RSVP_LSR_TRANSIT, kConnecting, kConnecting, false, 0, kAsked},
        {"joins",            RSVP_LSR_TRANSIT, kConnected,  kConnected,  false, 0, RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH},
        {"new out-branch",   RSVP_LSR_TRANSIT, kConnected,  kFree,       false, RSVP_TC_CONNECT_BANDWIDTH,
                             RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH_ASKED},
        {"soft-preempted",   RSVP_LSR_TRANSIT, kConnected,  kConnected,  true,  RSVP_TC_CONNECT_BANDWIDTH,
                             RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH_ASKED},
        {"egress",           RSVP_LSR_EGRESS,  kFree,       kReserved,   false, RSVP_TC_CONNECT_LABEL,
                             RSVP_PSB_LABEL_ASKED | RSVP_PSB_BANDWIDTH},
        {"still reserving",  RSVP_LSR_TRANSIT, kFree,       RSVP_BRANCH_RESERVING, false, kRefused},
        {"ingress, no mark", RSVP_LSR_INGRESS, kConnected,  kReserved,   false, kRefused},
        // clang-format on
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        RSVP_PSB_S *psb = UpPsb({.role = row.role});
        psb->PsbReserveState = RSVP_PSB_RESERVED;
        psb->LabelToUpStream = RSVP_NONE;
        psb->inBranch->state = row.inState;
        psb->outBranch->state = row.outState;
        psb->outBranch->isSoftPreempted = row.isSoftPreempted;

        uint8_t request = 0;
        bool isTaken = RSVP_ConnectBandwidthCheck(psb, &request, local) == RSVP_OK &&
                       RSVP_ConnectLabelCheck(psb, &request, local) == RSVP_OK;
        EXPECT_EQ(isTaken ? request : kRefused, row.request);
        if (isTaken) {
            EXPECT_EQ(psb->PsbReserveState, RSVP_PSB_RESERVED | row.newBits);
            EXPECT_EQ(psb->LabelToUpStream, row.inState == kConnected ? 16 : RSVP_NONE);
            EXPECT_EQ(psb->inBranch->state == kConnecting, (row.newBits & RSVP_PSB_LABEL_ASKED) != 0);
            EXPECT_EQ(psb->outBranch->state == kConnecting, (row.newBits & RSVP_PSB_BANDWIDTH_ASKED) != 0);
        }
        TakeDown();
    }
}

TEST_F(ResvPsb, ResvWaitsForAConnectionThatIsUnderWayOrAsksForIt)
{
    RSVP_PSB_S *psb = LinkedPsb();
    RSVP_SESSIONENTRY_S *session = psb->lsp->session;
    Nbr(kNextHop)->gr.version = 3;
    psb->PsbReserveState = RSVP_PSB_RESERVED;
    psb->outBranch->state = RSVP_BRANCH_CONNECTING; // for another leaf
    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_OK);
    EXPECT_TRUE(RSVP_TreeIsEmpty(session->actionTree));
    EXPECT_EQ(psb->downGrVer, 3);

    psb->outBranch->state = RSVP_BRANCH_RESERVED;
    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_OK);
    EXPECT_FALSE(RSVP_TreeIsEmpty(session->actionTree));
    EXPECT_NE(session->monitorTimer, 0u);
}

TEST_F(ResvPsb, ALeafMayBeAskedToWaitMoreOftenThanAnLsp)
{
    for (auto [cType, waits] : {std::pair{RSVP_SESSION_P2P, 5u}, {RSVP_SESSION_P2MP, 125u}}) {
        RSVP_PSB_S *psb = UpPsb({.cType = cType, .role = RSVP_LSR_EGRESS});
        RSVP_SESSIONENTRY_S *session = psb->lsp->session;
        ASSERT_EQ(RSVP_ConnectResource(session, psb, RSVP_XC_INDEX_MAIN, nullptr, RSVP_TC_CONNECT_LABEL, local),
                  RSVP_OK);
        EXPECT_EQ(RSVP_TreeFirst(session->actionTree)->waitCount, waits);
    }
}

TEST_F(ResvPsb, SendsNoResvWhileItsDelayRunsOrADetourMergesHere)
{
    RSVP_PSB_S *psb = UpPsb();
    psb->delaySendTimer = 1;
    EXPECT_EQ(RSVP_SendResvMsgToNm(psb, local), RSVP_OK);
    psb->delaySendTimer = 0;
    Protect(psb, RSVP_FRR_ONE_TO_ONE, RSVP_FRR_MP_IN_USE);
    EXPECT_EQ(RSVP_SendS2LResvMsg(psb, local), RSVP_OK);
    EXPECT_EQ(psb->resvSubGroupId, 0u); // which its first Resv takes
}

TEST_F(ResvPsb, ADetourLeavesTheLspNodeAlone)
{
    RSVP_PSB_S *psb = UpPsb();
    RSVP_MSG_OWNER path = RSVP_NewMsg(RSVP_MSG_PATH, local);
    path->path.cspfRouteQuery = 1;
    RSVP_MarkPresent(path.get(), RSVP_HAS_DETOUR);
    EXPECT_EQ(RSVP_UpdateLspNodeInfo(path.get(), psb->lsp, local), RSVP_OK);
    EXPECT_EQ(psb->lsp->cspfRouteQuery, 0u);
}

TEST_F(ResvPsb, TakesAResvOnlyByItsOutInterfaceAndForItsSender)
{
    isOnlyChecked = true;
    RSVP_PSB_S *psb = LinkedPsb();
    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_OK);
    EXPECT_EQ(Receive(psb, kPlr, kNextHop), RSVP_ERR);
    arrivalIf = 1;
    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_ERR);
}

TEST_F(ResvPsb, FilterSpecNeedsItsReceiveCacheAndTheIngressOfItsSession)
{
    RSVP_LSP_NODE_S *lsp = UpPsb()->lsp;
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
    RSVP_FLOW_DESC_NODE_S *flow = RSVP_AppendFlowDesc(&msg->resv.flowList, {.cType = 2}, local);
    RSVP_FILTER_SPEC_NODE_S *filter = RSVP_AppendFilterSpec(flow, local);
    filter->filterSpec = {.cType = 7, .sender = kIngress, .lspId = 1};
    auto take = [&] { return RSVP_CoreProcFilterSpecNode(msg.get(), lsp->session, flow, filter, local); };

    msg->corePid = local->RsvpPid;
    EXPECT_EQ(take(), RSVP_ERR);
    msg->corePid++; // the cache is with another instance
    EXPECT_EQ(take(), RSVP_OK);
    lsp->session->key.tunnelExtId = kPlr;
    EXPECT_EQ(take(), RSVP_ERR);
    lsp->session->key.tunnelExtId = 0;
    EXPECT_EQ(take(), RSVP_OK);
    lsp->session->key.tunnelExtId = kIngress;
}

TEST_F(ResvPsb, PutsTheProtectionFlagsOnTheOutgoingAddressOrElseOnTheOthers)
{
    struct {
        RSVP_RRO_POLICY_S policy;
        uint32_t role;
        const char *route;
    } rows[] = {
        {{{3, 5, 1}}, RSVP_LSR_TRANSIT, "10.0.2.1/19 2.2.2.2/20 10.0.1.2/40 "},
        {{{5, 1, 0}}, RSVP_LSR_TRANSIT, "2.2.2.2/29 10.0.1.2/49 "},
        {{{2, 6, 4}}, RSVP_LSR_TRANSIT, "10.0.1.2/40 16 2.2.2.2/20 16 10.0.2.1/19 16 "},
        {{{0, 7, 0}}, RSVP_LSR_TRANSIT, ""},
        {{{5, 0, 0}, {2, 5}}, RSVP_LSR_EGRESS, "10.0.1.2/40 16 2.2.2.2/20 "},
        {{{2, 6, 4}, {2, 6}}, RSVP_LSR_INGRESS, ""},
    };
    for (const auto &row : rows) {
        RSVP_PSB_S *psb = UpPsb({.role = row.role});
        psb->RROFlag = RSVP_RRO_PROTECTION_AVAILABLE | RSVP_RRO_NODE_PROTECTION;
        psb->SoftPreempted = 1;
        psb->sessionAttr = RSVP_CreateSessionAttr(4, local);
        psb->sessionAttr->flags = RSVP_ATTR_LABEL_RECORDING;
        RSVP_SetObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE);
        local->resv.rroPolicy = row.policy;

        RSVP_RRO_ENTRY_S entries[RSVP_OWN_RRO_MAX];
        uint32_t count = 0;
        RSVP_ConstructResvRroByRroPolicy(psb, entries, &count, nullptr, false, local);
        EXPECT_EQ(Text(entries, count), row.route);
        TakeDown();
    }
}

TEST_F(ResvPsb, ComparesRecordedSrlgsByValue)
{
    auto route = [&](uint32_t srlg) {
        auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, 1, local);
        rro->entries[0].type = RSVP_SUBOBJ_SRLG;
        rro->entries[0].srlgCount = 1;
        rro->entries[0].srlg = RSVP_NewArray<uint32_t>(RSVP_MEM_SIGNAL, 1, local);
        rro->entries[0].srlg[0] = srlg;
        return rro;
    };
    RSVP_PSB_S *psb = UpPsb();
    const std::pair<uint32_t, bool> rows[] = {{7, true}, {7, false}, {8, true}, {0, true}, {0, false}};
    for (auto [srlg, isChange] : rows) {
        RSVP_S2L_FLOW_NODE_S s2l{.rro = srlg != 0 ? route(srlg) : nullptr};
        bool isChanged = false;
        RSVP_UpdateResvRRO(&s2l, psb, &isChanged, local);
        EXPECT_EQ(isChanged, isChange) << srlg;
        EXPECT_EQ(RSVP_HasObject(psb->resvObjects, RSVP_HAS_RRO), srlg != 0);
        if (s2l.rro)
            RSVP_FreeRroInfo(&s2l.rro);
    }
}

TEST_F(ResvPsb, BranchMtuIsTheSmallestOfItsConnectedLeaves)
{
    RSVP_PSB_S *leaves[3];
    const uint32_t mtus[] = {1600, 1400, 1300};
    for (uint32_t i = 0; i < 3; i++) {
        leaves[i] = UpPsb({.cType = RSVP_SESSION_P2MP, .leaf = kEgress + i});
        leaves[i]->resvMtu = mtus[i];
    }
    leaves[2]->PsbReserveState = RSVP_PSB_RESERVED;
    EXPECT_EQ(RSVP_GetResvFinalMtu(leaves[0], local), 1500u); // of the Path
    EXPECT_EQ(RSVP_GetOutBranchMtu(leaves[0], local), 1400u);
    EXPECT_EQ(RSVP_GetOutBranchMtu(leaves[2], local), 1300u); // counts for itself before it is connected
    EXPECT_EQ(RSVP_GetLspFinalMtu(leaves[0]->lsp, local), 1400u);
    leaves[0]->outBranch->mtu = 1400;
    EXPECT_EQ(RSVP_GetOutBranchMtuAfterDelPsb(leaves[0], local), 1400u);
    EXPECT_EQ(RSVP_GetOutBranchMtuAfterDelPsb(leaves[1], local), 1500u);
    leaves[1]->PsbReserveState = RSVP_PSB_RESERVED;
    EXPECT_EQ(RSVP_GetOutBranchMtuAfterDelPsb(leaves[0], local), 0u);
}

TEST_F(ResvPsb, MergePointAnswersThePlrUnderItsSender)
{
    RSVP_PSB_S *psb = UpPsb();
    RSVP_FRR_INFO_S *frr = Protect(psb, RSVP_FRR_FACILITY, RSVP_FRR_MP_IN_USE);
    frr->mpSender = {.cType = 7, .sender = kPlr, .lspId = 1};
    frr->mpInIfIndex = 2;
    frr->mpLocalAddr = kBypassAddr;
    frr->mpPrevHopAddr = kPlr;

    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
    ASSERT_EQ(RSVP_FormResvMsg(psb, msg.get(), local), RSVP_OK);
    EXPECT_EQ(msg->dstAddr, kPlr);
    EXPECT_EQ(msg->outIfIndex, 2u);
    EXPECT_EQ(msg->resv.hop.address, kBypassAddr);
    EXPECT_EQ(RSVP_ListFirst(RSVP_ListFirst(msg->resv.flowList)->filterList)->filterSpec.sender, kPlr);

    RSVP_RRO_ENTRY_S entries[RSVP_OWN_RRO_MAX];
    uint32_t count = 0;
    RSVP_FillResvRroByRroPolicy(RSVP_RRO_POLICY_IN_IF, entries, &count, psb, local);
    EXPECT_EQ(Text(entries, count), "10.4.4.1/40 ");

    RSVP_FILTER_SPEC_NODE_S *filter = RSVP_ListFirst(RSVP_ListFirst(msg->resv.flowList)->filterList);
    filter->filterSpec.sender = kIngress; // a ResvErr that is still from before the repair is no failure
    EXPECT_EQ(RSVP_CoreProcS2LResvErrMsg(msg.get(), filter, psb->lsp, RSVP_ListFirst(filter->s2lList), local), RSVP_OK);
}

TEST_F(ResvPsb, FirstResvOverABypassMovesThePsbToTheHopThatSentIt)
{
    RSVP_PSB_S *psb = UpPsb();
    RSVP_FRR_INFO_S *frr = Protect(psb, RSVP_FRR_FACILITY, RSVP_FRR_PLR_IN_USE | RSVP_FRR_DOWN_RECORDED);
    frr->plrOutIfIndex = 2;
    frr->plrOutIfAddr = kOwnAddr;
    frr->mergePoint = kMergePoint;
    RSVP_AddPsbInDownStreamNbr(psb, Nbr(kMergePoint), local)->FrrRole |= RSVP_ROLE_MAIN;
    Nbr(kMergePoint)->NbrNodeId = kMergePoint;

    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_ERR);    // late, from the failed link
    EXPECT_EQ(Receive(psb, kLsrId, kMergeAddr, 99), RSVP_OK); // the merge point's label is another one

    EXPECT_EQ(psb->FastRerouteInUseFlag, RSVP_FRR_PLR_IN_USE);
    EXPECT_EQ(frr->plrNextHopAddr, kMergeAddr);
    EXPECT_EQ(psb->outBranch->key.label, 17u);
    const RSVP_PSB_NBR_NODE_S *node = RSVP_GetPsbMainDownStreamNbrNode(psb, local);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->FrrRole, RSVP_ROLE_DOWNSTREAM | RSVP_ROLE_MAIN);
    EXPECT_EQ(RSVP_GetNbr(&kOwnAddr, &kMergeAddr, local)->NbrNodeId, kMergePoint);
    EXPECT_FALSE(RSVP_GetNbr(&kOwnAddr, &kMergePoint, local));
}

TEST_F(ResvPsb, OnlyAPsbOnItsDetourTakesBackANextHopThatItHasLost)
{
    isOnlyChecked = true;
    RSVP_PSB_S *psb = UpPsb();
    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_ERR);
    Protect(psb, RSVP_FRR_ONE_TO_ONE, RSVP_FRR_PLR_IN_USE);
    EXPECT_EQ(Receive(psb, kIngress, kNextHop), RSVP_OK);
    EXPECT_EQ(Receive(psb, kIngress, kMergeAddr), RSVP_ERR);
}

TEST_F(ResvPsb, GmplsTransitPassesOnWhatDownstreamAsksUnderTheLabelOfUpstream)
{
    RSVP_PSB_S *psb = UpPsb({.flags = RSVP_SESSION_GMPLS});
    psb->pathHop = {.cType = 3, .tlvType = 1, .address = kIngress, .lih = 7, .tlvAddress = 0x0B000001};
    psb->inBranch->LabelFromUpstream = 300;
    RSVP_MSG_OWNER resv = RSVP_NewMsg(RSVP_MSG_RESV, local);
    resv->resv.adminStatus = 0x80000001;
    resv->resv.notifyNode = kEgress;
    RSVP_MarkPresent(resv.get(), RSVP_HAS_ADMIN_STATUS | RSVP_HAS_NOTIFY_REQUEST);
    RSVP_FLOWSPEC_S flowSpec{.cType = RSVP_TSPEC_ETHERNET};
    flowSpec.ethernet = {.mtu = 9000, .cir = 1, .cbs = 2, .eir = 3, .ebs = 4};
    RSVP_FLOW_DESC_NODE_S *flow = RSVP_AppendFlowDesc(&resv->resv.flowList, flowSpec, local);
    RSVP_FILTER_SPEC_NODE_S *filter = RSVP_AppendFilterSpec(flow, local);
    RSVP_S2L_FLOW_NODE_S *s2l = RSVP_AppendS2LFlowNode(filter, kEgress, local);
    bool isChanged = false;
    RSVP_FillResvInfoInLspNode(resv.get(), flow, psb->lsp, local);
    RSVP_FillResvInfoInPsb(resv.get(), flow, filter, s2l, psb, &isChanged, local);
    EXPECT_EQ(std::exchange(psb->lsp->isResvChanged, 0), 1);

    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
    ASSERT_EQ(RSVP_FormResvMsg(psb, msg.get(), local), RSVP_OK);
    const RSVP_HOP_S &hop = msg->resv.hop;
    EXPECT_EQ(std::tuple(hop.cType, hop.address, hop.lih, hop.tlvAddress), std::tuple(3, kLsrId, 7u, 0x0B000001u));
    EXPECT_EQ(msg->resv.adminStatus, 0x80000001);
    EXPECT_EQ(msg->resv.notifyNode, kEgress);
    const RSVP_FLOW_DESC_NODE_S *sent = RSVP_ListFirst(msg->resv.flowList);
    EXPECT_EQ(std::memcmp(&sent->flowSpec, &flowSpec, sizeof(flowSpec)), 0);
    const RSVP_LABEL_S &label = RSVP_ListFirst(sent->filterList)->label;
    EXPECT_EQ(std::tuple(label.cType, label.label), std::tuple(RSVP_LABEL_GENERALIZED, 300u));

    RSVP_ClearObject(resv->mask, RSVP_HAS_NOTIFY_REQUEST); // is no reason to send a Resv
    RSVP_FillResvInfoInLspNode(resv.get(), flow, psb->lsp, local);
    EXPECT_EQ(psb->lsp->isResvChanged, 0);
    EXPECT_EQ(psb->lsp->gmpls->resvNotifyAddr, 0u);
    RSVP_ClearObject(resv->mask, RSVP_HAS_ADMIN_STATUS);
    RSVP_FillResvInfoInLspNode(resv.get(), flow, psb->lsp, local);
    EXPECT_EQ(std::exchange(psb->lsp->isResvChanged, 0), 1);
}

TEST_F(ResvPsb, LspNodeKeepsOnlyTheLastPolicyPassword)
{
    RSVP_LSP_NODE_S *lsp = AddPsb({.flags = RSVP_SESSION_GMPLS})->lsp;
    for (bool hasPolicy : {true, true, false, true}) { // a password that is left over shows as a leak
        RSVP_MSG_OWNER path = RSVP_NewMsg(RSVP_MSG_PATH, local);
        char *password = hasPolicy ? RSVP_NewArray<char>(RSVP_MEM_GMPLS, 8, local) : nullptr;
        path->path.policy.passwordText = password;
        RSVP_MarkObject(path->mask, RSVP_HAS_POLICY_DATA, hasPolicy);
        RSVP_FillGmplsInfoInLspNode(path.get(), lsp, local);
        EXPECT_EQ(lsp->gmpls->policy.passwordText, password);
        EXPECT_EQ(RSVP_HasObject(lsp->pathObjects, RSVP_HAS_POLICY_DATA), hasPolicy);
    }
}

TEST_F(ResvPsb, PsbKeepsItsOutBranchWhenThereIsNoMemoryForTheLabelledOne)
{
    RSVP_PSB_S *psb = UpPsb();
    psb->outBranch->reverseLabel = 33;
    const RSVP_LABEL_S label{1, 18};
    ForEachFailedAllocation([&] {
        EXPECT_EQ(psb->outBranch->key.label, 17u);
        return RSVP_UpdateOutBranchWhenRecvValidOutLabel(psb, &label, local);
    });
    EXPECT_EQ(psb->outBranch->key.label, 18u);
    EXPECT_EQ(psb->outBranch->reverseLabel, 33u);
    EXPECT_EQ(RSVP_TreeFirst(psb->lsp->outBranchTree), psb->outBranch);
}

TEST_F(ResvPsb, EntropyLabelJobTakesAHundredSessionsPerRun)
{
    for (uint16_t tunnel = 1; tunnel <= 250; tunnel++)
        AddPsb({.tunnel = tunnel, .role = tunnel == 7 ? RSVP_LSR_TRANSIT : RSVP_LSR_EGRESS});
    local->resv.EntropyLabelCap = 1;
    RSVP_JOB_CB_S job{};
    EXPECT_EQ(RSVP_ProcEntropyLabelCapUpdateJob(&job, local), RSVP_BKGD_CONTINUE);
    EXPECT_TRUE(FindPsb({.tunnel = 100})->resvLspAttr);
    EXPECT_FALSE(FindPsb({.tunnel = 101})->resvLspAttr);
    EXPECT_EQ(RSVP_ProcEntropyLabelCapUpdateJob(&job, local), RSVP_BKGD_CONTINUE);
    EXPECT_EQ(RSVP_ProcEntropyLabelCapUpdateJob(&job, local), RSVP_BKGD_COMPLETE);
    EXPECT_TRUE(FindPsb({.tunnel = 250})->resvLspAttr);
    EXPECT_FALSE(FindPsb({.tunnel = 7})->resvLspAttr);
}
