// What Path processing does to one PSB where the lab has no peer for it: computed routes, merge points, GMPLS links,
// detours, and the messages that wait in a session's queue.
#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_path.h"
#include "core/path/rsvp_cor_path_cspf.h"
#include "core/path/rsvp_cor_path_detour.h"
#include "core/path/rsvp_cor_path_gmpls.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_reeval.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/path/rsvp_cor_path_update.h"
#include "core/path/rsvp_cor_ptear.h"
#include "core/path/rsvp_cor_ptear_queue.h"
#include "include/rsvp_type_if.h"
#include "platform/sim/topology.h"
#include "tests/support/model.h"

namespace
{
constexpr uint32_t kLsrId = 0x02020202;
constexpr uint32_t kInAddr = 0x0A000102;  // of interface 1
constexpr uint32_t kOutAddr = 0x0A000201; // of interface 2
constexpr uint32_t kNext = 0x0A000202;
constexpr uint32_t kFar = 0x09090909;

class PathState : public ModelTest
{
  protected:
    PathState()
    {
        local->LsrId = kLsrId;
        RSVP_InitLastError(local);
        AddAddress(local->interface.addrTree, kInAddr, 1);
        outIf = AddAddress(local->interface.addrTree, kOutAddr, 2);
    }

    RSVP_IFENTRY_S *AddAddress(auto &tree, uint32_t address, uint32_t ifIndex)
    {
        RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
        RSVP_ADDR_S *addr = addresses.emplace_back(RSVP_NewAddr(address, 30, ifIndex, local));
        RSVP_TreeInsert(tree, addr);
        RSVP_ListPushFront(ifEntry->addrList, addr);
        ifEntry->MainIpAddr = address;
        ifEntry->IfState = ifEntry->teLinkEnable = ifEntry->rsvpEnable = 1;
        return ifEntry;
    }
    ~PathState() override
    {
        TakeDown();
        for (RSVP_ADDR_S *addr : addresses)
            RSVP_DeleteAddr(addr, local);
        for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree) // so that they can go
            ifEntry.teLinkEnable = ifEntry.rsvpEnable = 0;
    }

    RSVP_PSB_S *Transit(const TestLsp &lsp = {})
    {
        RSVP_PSB_S *psb = AddPsb(lsp);
        psb->InIfIndex = 1;
        return psb;
    }
    RSVP_ERO_INFO_S *Ero(std::initializer_list<uint32_t> hops)
    {
        auto *ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, static_cast<uint32_t>(hops.size()), local);
        std::transform(hops.begin(), hops.end(), ero->entries,
                       [](uint32_t hop) { return RSVP_EroHostHop(hop, false); });
        return ero;
    }
    std::string LastError() const { return local->maintain.lastErrNode ? local->maintain.lastErrNode->text : ""; }

    RSVP_IFENTRY_S *outIf;
    std::vector<RSVP_ADDR_S *> addresses;
};

std::string Text(const RSVP_ERO_INFO_S *ero)
{
    std::string text;
    for (uint32_t i = 0; ero && i < ero->count; i++) {
        const RSVP_ERO_ENTRY_S &hop = ero->entries[i];
        text += hop.type == RSVP_SUBOBJ_LABEL ? " label " + std::to_string(hop.label)
                                              : (hop.type == 0x81 ? " loose " : " ") + AddressText(hop.address);
    }
    return text.empty() ? text : text.substr(1);
}

RSVP_CSPF_HOP_S At(uint32_t address, uint8_t inclusion = 2, uint8_t hopType = 3, uint8_t addressType = 1)
{
    return {.inclusion = inclusion, .hopType = hopType, .addressType = addressType, .address = address};
}

RSVP_CSPF_ROUTE_RSP_S Answer(std::vector<RSVP_CSPF_HOP_S> &hops)
{
    return {.result = 1, .hopCount = static_cast<uint16_t>(hops.size()), .hops = hops.data()};
}
} // namespace

TEST_F(PathState, AComputedRouteBecomesTheEroFromTheNextHopOn)
{
    RSVP_PSB_S *psb = Transit();
    RSVP_SetPsbEro(psb, Ero({kOutAddr, kFar}), local);
    outIf->ownerPid = 77;
    std::vector hops{At(kLsrId), At(kOutAddr), At(kNext), At(kFar, 1)};
    const RSVP_CSPF_ROUTE_RSP_S answer = Answer(hops);
    ASSERT_EQ(RSVP_UpdateCspfEroInPsb(&answer, psb, local), RSVP_OK);
    EXPECT_EQ(Text(psb->ero), "10.0.2.2 loose 9.9.9.9");
    EXPECT_EQ(Text(psb->recvEro), "9.9.9.9");
    EXPECT_EQ(std::tuple(psb->OutIfIndex, psb->OutIfAddr, psb->NextHopAddr, psb->downNmPid),
              std::tuple(2u, kOutAddr, kNext, 77u));
    psb->downNmPid = local->RsvpPid;

    psb->xro = RSVP_NewRoute<RSVP_XRO_INFO_S>(RSVP_MEM_SIGNAL, 1, local);
    for (int32_t result : {4, 1}) { // only a partial route leaves something to exclude downstream
        RSVP_UpdateXroInfoAfterCspfQuery(psb, result, local);
        EXPECT_EQ(psb->xro->isSent != 0, result == 4);
    }
}

TEST_F(PathState, AComputedRouteWithoutAWayOutIsRefused)
{
    struct {
        std::vector<RSVP_CSPF_HOP_S> hops;
        const char *lastError;
        uint8_t RSVP_IFENTRY_S::*lacking;
    } rows[] = {
        {{}, "After cspf calculate, ero hop num is zero."},
        {{At(kFar, 2, 4, 2)}, "After cspf calculate, excluded node (0x9090909) founded."},
        {{At(kOutAddr), At(kNext, 2, 3, 2)}, "After cspf calculate, unsupported ip type(2)"},
        {{At(kLsrId), At(kOutAddr)}, "After cspf calculate, all ero is lcoal ip."},
        {{At(kNext)}, "After cspf calculate, first ero is not local ip."},
        {{At(kOutAddr), At(kNext, 1)}, "Unable to get out-if and next-hop"},
        {{At(kInAddr), At(kNext)}, "Unable to get out-if and next-hop"},
        {{At(kLsrId), At(kNext)}, "Unable to get out-if and next-hop"},
        {{At(kOutAddr), At(kNext)}, "After cspf calculate, outifindex(0x2) is down.", &RSVP_IFENTRY_S::IfState},
        {{At(kOutAddr), At(kNext)}, "After cspf calculate, outifindex(0x2) no rsvp-te", &RSVP_IFENTRY_S::rsvpEnable},
        {{At(kOutAddr), At(kNext)}, "After cspf calculate, outifindex(0x2) no mpls te.", &RSVP_IFENTRY_S::teLinkEnable},
    };
    RSVP_PSB_S *psb = Transit();
    for (auto &row : rows) {
        SCOPED_TRACE(row.lastError);
        if (row.lacking)
            outIf->*row.lacking = 0;
        const RSVP_CSPF_ROUTE_RSP_S answer = Answer(row.hops);
        EXPECT_EQ(RSVP_UpdateCspfEroInPsb(&answer, psb, local), RSVP_ERR);
        EXPECT_EQ(LastError(), row.lastError);
        EXPECT_EQ(psb->ero, nullptr);
        EXPECT_EQ(psb->OutIfIndex, RSVP_NONE);
    }
}

TEST_F(PathState, ReEvaluationReportsOnlyAnotherRouteAndKeepsTheOneInUse)
{
    RSVP_PSB_S *psb = Transit({.role = RSVP_LSR_INGRESS}); // its PathErr needs no packet
    RSVP_SetPsbEro(psb, Ero({kNext, kFar}), local);
    for (uint32_t lastHop : {kFar, kFar + 1}) {
        std::vector hops{At(kOutAddr), At(kNext), At(lastHop)};
        const RSVP_CSPF_ROUTE_RSP_S answer = Answer(hops);
        EXPECT_EQ(RSVP_CheckPreferPathForInterAreaReopt(&answer, psb, local), RSVP_OK);
        EXPECT_EQ(psb->downReason.lastError, lastHop == kFar ? 0u : 63u);
        EXPECT_EQ(Text(psb->ero), "10.0.2.2 9.9.9.9");
        EXPECT_EQ(psb->OutIfAddr, 0u);
    }
}

TEST_F(PathState, TheRecordedRouteTellsWhetherABypassEndsHere)
{
    constexpr uint8_t kLink = 0x01, kNode = 0x09, kId = 0x20;
    struct {
        const char *name;
        std::vector<uint8_t> flags; // of its addresses, from the previous hop on
        bool isMp;
    } rows[] = {
        {"previous hop protects the link", {kLink, kId}, true},
        {"and says so in its node ID", {0, kId | kLink}, true},
        {"previous hop protects this node", {kNode, kId}, false},
        {"the one before protects that", {0, kId, 0, kNode, kId}, true},
        {"the one before protects its link", {0, kId, 0, kLink, kId}, false},
        {"too far away", {0, kId, 0, kId, kNode, kId}, false},
    };
    RSVP_PSB_S *psb = Transit();
    for (const auto &row : rows) {
        auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, static_cast<uint32_t>(row.flags.size()), local);
        for (uint32_t i = 0; i < rro->count; i++)
            rro->entries[i] = {.type = RSVP_SUBOBJ_IPV4, .flags = row.flags[i]};
        RSVP_ChkRroForMpAvail(psb, rro, local);
        EXPECT_EQ(psb->FastRerouteInUseFlag, row.isMp ? RSVP_FRR_MP_AVAILABLE : 0) << row.name;
        RSVP_Free(&rro, local);
    }
}

TEST_F(PathState, OverABypassHopRouteAndSenderChangeButNotTheHandle)
{
    RSVP_PSB_S *psb = Transit();
    Connect(psb);
    psb->OutIfIndex = 2;
    psb->pathIpTtl = psb->pathSendTtl = 250;
    RSVP_SetPsbEro(psb, Ero({kNext, kFar}), local);
    psb->lsp->fastReroute.flags = RSVP_FRR_FACILITY;
    psb->lsp->adspec = RSVP_New<RSVP_ADSPEC_S>(RSVP_MEM_SIGNAL, local);
    RSVP_SetObject(psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE | RSVP_HAS_ADSPEC);
    psb->frrInfo = RSVP_New<RSVP_FRR_INFO_S>(RSVP_MEM_FRR, local);
    *psb->frrInfo = {.psb = psb,
                     .plrSender = {.sender = kLsrId, .lspId = 1},
                     .plrOutIfIndex = 1,
                     .plrOutIfAddr = kInAddr,
                     .route = Ero({kFar}),
                     .bypassKey = {.destination = kFar},
                     .bypassMtu = 1200};
    psb->FastRerouteInUseFlag = RSVP_FRR_PLR_IN_USE;

    RSVP_MSG_OWNER path = RSVP_NewMsg(RSVP_MSG_PATH, local);
    const RSVP_S2L_DESC_NODE_S *s2l = RSVP_AppendS2L(path->path.s2lList, kEgress, local);
    ASSERT_EQ(RSVP_FormPathMsg(psb, path.get(), local), RSVP_OK);
    EXPECT_EQ(Text(s2l->ero), "9.9.9.9");
    EXPECT_EQ(path->path.adspec.generalParams[RSVP_ADSPEC_MTU].value, 1200u);
    RSVP_MSG_OWNER tear = RSVP_NewMsg(RSVP_MSG_PATHTEAR, local);
    ASSERT_EQ(RSVP_FormPathTearMsg(psb, tear.get(), local), RSVP_OK);
    for (auto [hop, sender] : {std::pair(path->path.hop, path->path.senderTemplate),
                               std::pair(tear->pathTear.hop, tear->pathTear.senderTemplate)})
        EXPECT_EQ(std::tuple(hop.address, hop.lih, sender.sender), std::tuple(kInAddr, 2u, kLsrId));
    psb->FastRerouteInUseFlag = 0;
}

TEST_F(PathState, AGmplsEroLeavesByItsTeLinkAndCarriesTheRemoteLabel)
{
    constexpr uint32_t kTeLink = 0x0B000001;
    AddAddress(local->interface.teLinkTree, kTeLink, 2)->LmpPeerAddr = kEgress;
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
    msg->path.remoteLabel = 40;
    RSVP_ERO_INFO_S *ero = RSVP_AppendS2L(msg->path.s2lList, kEgress, local)->ero =
        Ero({kTeLink, kNext, kFar, kFar + 1});

    RSVP_PSB_S *transit = Transit({.flags = RSVP_SESSION_GMPLS});
    ASSERT_EQ(RSVP_FillGmplsEroInPsb(msg.get(), ero, transit, local), RSVP_OK);
    EXPECT_EQ(Text(transit->ero), "10.0.2.2 9.9.9.9 9.9.9.10");
    RSVP_HOP_S hop;
    RSVP_AddressDownstream(msg.get(), &hop, transit, local);
    EXPECT_EQ(std::tuple(hop.cType, hop.address, hop.tlvAddress, msg->dstAddr),
              std::tuple(3, kLsrId, kTeLink, kEgress));

    RSVP_PSB_S *ingress = AddPsb({.tunnel = 2, .flags = RSVP_SESSION_GMPLS, .role = RSVP_LSR_INGRESS});
    ASSERT_EQ(RSVP_FillGmplsEroInPsb(msg.get(), ero, ingress, local), RSVP_OK);
    EXPECT_EQ(Text(ingress->ero), "10.0.2.2 9.9.9.9 label 40 9.9.9.10");
    RSVP_UpdateGmplsPsbEroLabel(41, ingress, local);
    EXPECT_EQ(Text(ingress->ero), "10.0.2.2 9.9.9.9 label 41 9.9.9.10");
}

TEST_F(PathState, AResentPathKeepsAPsbUnlessItIsStuck)
{
    struct {
        uint32_t role;
        uint8_t state;
        uint32_t isCreatedAnew;
    } rows[] = {
        {RSVP_LSR_TRANSIT, 0, 1},
        {RSVP_LSR_TRANSIT, RSVP_PSB_RESERVED, 0},
        {RSVP_LSR_TRANSIT, RSVP_PSB_RESERVED | RSVP_PSB_LABEL, 1},
        {RSVP_LSR_TRANSIT, RSVP_PSB_RESERVED | RSVP_PSB_BANDWIDTH, 1},
        {RSVP_LSR_EGRESS, RSVP_PSB_RESERVED | RSVP_PSB_BANDWIDTH, 1},
        {RSVP_LSR_EGRESS, RSVP_PSB_RESERVED | RSVP_PSB_BANDWIDTH | RSVP_PSB_LABEL_ASKED, 0},
        {RSVP_LSR_INGRESS, RSVP_PSB_RESERVED | RSVP_PSB_LABEL, 0},
    };
    for (const auto &row : rows) {
        const RSVP_PSB_S psb{.LsrRole = row.role, .PsbReserveState = row.state};
        EXPECT_EQ(RSVP_CoreCheckNeedCreateNewPsb(&psb, 1, local), row.isCreatedAnew) << row.role << " " << +row.state;
        EXPECT_EQ(RSVP_CoreCheckNeedCreateNewPsb(&psb, 0, local), 1u);
    }
}

TEST_F(PathState, ATearTakesItsLeafOutOfWaitingMessages)
{
    RSVP_SESSIONENTRY_S *session = Transit()->lsp->session;
    const auto queue = [&](uint8_t type, uint16_t lspId, std::initializer_list<uint32_t> leaves) {
        auto *node = RSVP_New<RSVP_SESSION_QUEUE_NODE_S>(RSVP_MEM_SIGNAL, local);
        node->msg = RSVP_NewMsg(type, local).release();
        RSVP_ListPushBack(session->msgQueue, node);
        local->lsp.queuedMsgCount++;
        const RSVP_SENDER_TEMPLATE_KEY_S sender{.sender = kIngress, .lspId = lspId};
        if (type == RSVP_MSG_PATH) {
            node->msg->path.senderTemplate = sender;
            for (uint32_t leaf : leaves)
                RSVP_AppendS2L(node->msg->path.s2lList, leaf, local);
            return;
        }
        auto *flow = RSVP_New<RSVP_FLOW_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
        auto *filter = RSVP_New<RSVP_FILTER_SPEC_NODE_S>(RSVP_MEM_SIGNAL, local);
        filter->filterSpec = sender;
        RSVP_ListPushBack(node->msg->resv.flowList, flow);
        RSVP_ListPushBack(flow->filterList, filter);
        for (uint32_t leaf : leaves) {
            auto *s2l = RSVP_New<RSVP_S2L_FLOW_NODE_S>(RSVP_MEM_SIGNAL, local);
            s2l->destination = leaf;
            RSVP_ListPushBack(filter->s2lList, s2l);
        }
    };
    const auto waitingAfter = [&](uint32_t cause, uint16_t lspId, uint32_t leaf) {
        const RSVP_S2L_SUB_LSP_KEY_S key{.leafDest = leaf};
        RSVP_ClearLspMsgQueue(cause, session, lspId, &key, kIngress, local);
        EXPECT_EQ(RSVP_ListSize(session->msgQueue), local->lsp.queuedMsgCount);
        return local->lsp.queuedMsgCount;
    };
    queue(RSVP_MSG_PATH, 1, {1, 2});
    queue(RSVP_MSG_PATH, 2, {1});
    queue(RSVP_MSG_RESV, 1, {1, 2});
    EXPECT_EQ(waitingAfter(RSVP_MSG_PATHTEAR, 1, 1), 3u);
    EXPECT_EQ(waitingAfter(RSVP_MSG_RESVTEAR, 1, 2), 2u); // a Path stays
    EXPECT_EQ(waitingAfter(RSVP_MSG_PATHTEAR, 1, 2), 1u);
    EXPECT_EQ(waitingAfter(RSVP_MSG_PATHTEAR, 2, 1), 0u);
}

TEST_F(PathState, ADetourWaitsUntilItsLspIsUpAndThenJoinsItsPsb)
{
    constexpr uint32_t kDetourHop = 0x0A000101;
    RSVP_PSB_S *psb = Transit();
    LinkHops(psb)->FrrRole |= RSVP_ROLE_MAIN;
    psb->lsp->fastReroute.flags = RSVP_FRR_ONE_TO_ONE;
    RSVP_SetObject(psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE);
    const RSVP_NBR_KEY_S upKey{kOwnAddr, kDetourHop};
    Nbr(kDetourHop, 1);

    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
    msg->inIfIndex = 1;
    msg->inIfAddr = upKey.localAddr;
    msg->path.hop.address = upKey.nbrAddr;
    msg->path.detour = RSVP_NewRoute<RSVP_DETOUR_INFO_S>(RSVP_MEM_SIGNAL, 1, local);
    msg->path.detour->entries[0] = {kIngress, kFar};
    RSVP_S2L_DESC_NODE_S *s2l = RSVP_AppendS2L(msg->path.s2lList, kEgress, local);
    s2l->ero = Ero({kInAddr, kOutAddr, kNext});
    EXPECT_EQ(RSVP_CoreProcUpdatePsbForDetourPath(msg.get(), s2l, &psb, local), RSVP_ERR);
    EXPECT_EQ(RSVP_GetPsbUpStreamNbrNode(psb, &upKey, local), nullptr);

    uint32_t queryKind = 0;
    ASSERT_EQ(RSVP_FillPathInfoInDetourPsb(msg.get(), psb, local), RSVP_OK);
    ASSERT_EQ(RSVP_UpdatePathEroInDetourPsb(msg.get(), psb, s2l, &queryKind, local), RSVP_OK);
    RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetPsbUpStreamNbrNode(psb, &upKey, local);
    EXPECT_EQ(upNode->FrrRole, 0x11);
    EXPECT_EQ(upNode->upDetour->DetourInfoCnt, 1u);
    EXPECT_EQ(Text(upNode->upDetour->ero), "10.0.2.1 10.0.2.2");
    EXPECT_EQ(queryKind, RSVP_QUERY_RM);

    // It may not leave by the hop of the LSP itself.
    outIf->MainIpAddr = kOwnAddr;
    std::vector hops{At(kOutAddr), At(kNextHop)};
    const RSVP_CSPF_ROUTE_RSP_S answer = Answer(hops);
    RSVP_PSB_NBR_NODE_S *downNode = nullptr;
    EXPECT_EQ(RSVP_ProcessCspfEroInDetourPsb(&answer, psb, upNode, &downNode, local), RSVP_ERR);
    EXPECT_EQ(Text(upNode->upDetour->ero), "10.0.2.1 10.0.2.2");
}
