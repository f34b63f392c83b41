// Segments and attributes of a cross-connect, from the PSB, its branches and its detours. Which of them a request
// holds is decided by rsvp_bas_encdec_lsci_encode and rsvp_bas_encdec_lsci_batch.
#include "basic/label/rsvp_bas_encdec_lsci_segment.h"

#include <algorithm>
#include <iterator>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/interface/rsvp_cor_if_enable.h"
#include "core/resv/rsvp_cor_resv_mtu.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_session.h"
#include "platform/number.h"

// Turns the state of a PSB into the TLVs of one cross-connect: its in- and out-segments,
// bandwidth, constraints and further attributes. The writers clear a local value, let a fill
// function set it from the PSB, its branches or a detour, and then append it to the message. Which
// source applies depends on the cross-connect index and on the roles of the downstream node.
// Writing also changes the PSB's branches: a forward in-segment can clear the new-segment mark,
// and an out-segment can store the MTU it worked out. The content of a later message for the same
// PSB can therefore depend on an earlier one.
static constexpr RSVP_SOURCE_S kSource{1023, "rsvp_bas_encdec_lsci_segment"};

// Serves both the forward in-segment and the reverse out-segment, so the two name the same
// upstream neighbour. A GMPLS LSP takes the address from the TLV of its hop object instead of the
// plain previous hop.
static uint32_t PrevHop(const RSVP_PSB_S *psb)
{
    return RSVP_IsGmpls(psb) ? psb->pathHop.tlvAddress : psb->PrevHopAddr;
}

static uint32_t NextHop(const RSVP_PSB_S *psb)
{
    return RSVP_IsGmpls(psb) ? psb->gmplsNextHop : psb->NextHopAddr;
}

// A null node has no role, so callers can pass the downstream node of an egress without checking
// it first.
static bool HasRole(const RSVP_PSB_NBR_NODE_S *node, uint8_t role)
{
    return node && (node->FrrRole & role) != 0;
}

// In-segments

bool RSVP_IsTrafficOperActive(const RSVP_PSB_S *psb)
{
    // Both bits must be set in the same word: 0x80000001 counts as active, 0x80000000 or
    // 0x00000001 alone does not, nor does one bit in the current word and the other in the next.
    // Either word is enough by itself.
    constexpr uint32_t kActive = 0x80000001;
    return !RSVP_IsIngress(psb) &&
           ((psb->trafficOper & kActive) == kActive || (psb->nextTrafficOper & kActive) == kActive);
}

// Until it is up, the egress of a packet P2P LSP asks for the null label that is configured (RFC 3032 2.1).
static uint32_t InLabel(const RSVP_PSB_S *psb, uint32_t ownLabel, const RSVP_LOCAL_DATA_S *local)
{
    // RSVP_NONE as the configured label means that no null label is wanted, and the LSP's own
    // label is then sent. The same holds once the LSP is fully connected, so the label in this
    // segment can change between two messages.
    bool asksForNull = RSVP_IsEgress(psb) && !RSVP_IsFullyConnected(psb) && local->resv.egressLabel != RSVP_NONE &&
                       !RSVP_IsGmpls(psb) && !RSVP_IsP2mp(psb);
    return asksForNull ? local->resv.egressLabel : ownLabel;
}

// Without an in-branch the flag follows the traffic operation alone. With one, the branch must
// also still be marked as new. The first call that finds the operation inactive clears the mark,
// so an operation that turns active afterwards no longer sets the flag; while it stays active,
// repeated calls keep sending it.
void RSVP_SetMplsInLspInfoInsegmentFlag(RSVP_PSB_S *psb, RSVP_LSCI_IN_SEGMENT_S *segment)
{
    RSVP_IN_BRANCH_S *inBranch = psb->inBranch;
    bool isSet = (!inBranch || inBranch->isNewSegment != 0) && RSVP_IsTrafficOperActive(psb);
    segment->ucInsegmentFlag = isSet;
    if (inBranch && !isSet) // the branch never sends the flag again
        inBranch->isNewSegment = 0;
}

void RSVP_FillTlvMplsInLspInfo(RSVP_PSB_S *psb, RSVP_LSCI_DIRECTION direction, RSVP_LSCI_IN_SEGMENT_S *segment,
                               RSVP_LOCAL_DATA_S *local)
{
    segment->direction = direction;
    // Reverse traffic enters from the downstream neighbour, so the next hop and the outgoing
    // interface of the PSB become the previous hop and incoming interface here. The in-segment
    // flag is left alone in this direction, so that writing a reverse segment cannot use up the
    // branch's new-segment mark.
    if (direction == RSVP_LSCI_REVERSE) {
        segment->stPrevHop = NextHop(psb);
        segment->uiInIfIndex = psb->OutIfIndex;
        segment->uiLabel = psb->outBranch ? psb->outBranch->reverseLabel : RSVP_NONE;
    } else {
        segment->stPrevHop = PrevHop(psb);
        segment->uiInIfIndex = psb->InIfIndex;
        segment->uiLabel = InLabel(psb, psb->LabelToUpStream, local);
        RSVP_SetMplsInLspInfoInsegmentFlag(psb, segment);
    }
    RSVP_TRACE(RSVP_DBG_OBJECT,
               "Fill Tlv MplsInLspInfo:[uiLabel=0x%x],[uiInIfIndex=0x%x],[stPrevHop=0x%x],[ucInsegmentFlag=0x%x]",
               segment->uiLabel, segment->uiInIfIndex, segment->stPrevHop, segment->ucInsegmentFlag);
}

// Sets the interface and the label only. The previous hop and the direction keep the zeros of the
// cleared value, and the trace shows that zero previous hop.
uint32_t RSVP_FillTlvMplsInDetourLspInfo(const RSVP_PSB_S *psb, const RSVP_DETOUR_XC_S *detourXc,
                                         RSVP_LSCI_IN_SEGMENT_S *segment, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsGmpls(psb) || RSVP_IsP2mp(psb))
        return RSVP_ASSERT("only a packet P2P LSP has detours");
    segment->uiInIfIndex = RSVP_NONE; // detours that have merged arrive on any interface
    segment->uiLabel = InLabel(psb, detourXc->LabelToUpStream, local);
    RSVP_TRACE(RSVP_DBG_OBJECT, "Fill Tlv MplsInDetourLspInfo:[uiLabel=0x%x],[uiInIfIndex=0x%x],[stPrevHop=0x%x]",
               segment->uiLabel, segment->uiInIfIndex, segment->stPrevHop);
    return RSVP_OK;
}

// Index 0 reads the PSB itself and any other index looks up a detour, for which the direction is
// ignored. A lookup that finds nothing returns before the write, whereas a detour on the wrong
// kind of LSP still gets its TLV, together with an error code.
uint32_t RSVP_EncTlvMplsInLspInfo(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LSCI_DIRECTION direction,
                                  RSVP_LOCAL_DATA_S *local)
{
    RSVP_LSCI_IN_SEGMENT_S segment{};
    uint32_t ret = RSVP_OK;
    if (xc.xcIndex == 0)
        RSVP_FillTlvMplsInLspInfo(xc.psb, direction, &segment, local);
    else if (const RSVP_DETOUR_XC_S *detourXc = RSVP_GetDetourXc(xc.psb, xc.xcIndex, local))
        ret = RSVP_FillTlvMplsInDetourLspInfo(xc.psb, detourXc, &segment, local);
    else
        return RSVP_ERR;
    RSVP_WriteLsciTlv(out, TLV_LSCI_MPLS_IN_LSP_INFO, segment);
    return ret;
}

// Out-segments

uint32_t RSVP_FillTlvMplsOutLspInfo(RSVP_PSB_S *psb, RSVP_LSCI_DIRECTION direction, uint16_t xcFlags,
                                    RSVP_LSCI_OUT_SEGMENT_S *segment, RSVP_LOCAL_DATA_S *local)
{
    // This check and the next one come before the first assignment, so a failing call leaves the
    // value as the caller cleared it.
    if (!psb->lsp || !psb->lsp->session)
        return RSVP_FAIL("pstSessionEntry in PSB is NULL(" RSVP_S2L_FMT ").\r\n", RSVP_LEAF_ARGS(psb->leafKey));
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    // A forward segment needs the out-branch for its label. A reverse segment can do without one,
    // and its MTU then stays 0.
    if (direction == RSVP_LSCI_FORWARD && !outBranch)
        return RSVP_ERR;

    segment->direction = direction;
    if (direction == RSVP_LSCI_REVERSE) {
        segment->outifindex = psb->InIfIndex;
        segment->nexthop = PrevHop(psb);
        segment->outlabel = psb->inBranch ? psb->inBranch->LabelFromUpstream : RSVP_NONE;
    } else {
        segment->outifindex = psb->OutIfIndex;
        segment->nexthop = NextHop(psb);
        // A release that names the out-label takes the label held in the PSB; every other request
        // takes the one in the branch's key. The two can differ, which is why the trace below
        // prints both.
        segment->outlabel = (xcFlags & RSVP_XC_OUT_LABEL) != 0 ? psb->LabelFromDownStream : outBranch->key.label;
    }
    if (outBranch) {
        // RSVP_NONE marks an MTU that has not been worked out yet. The result is kept in the
        // branch and reused by later messages for as long as it is not set back to RSVP_NONE.
        if (outBranch->mtu == RSVP_NONE)
            outBranch->mtu = RSVP_GetOutBranchMtu(psb, local);
        segment->uiMtu = outBranch->mtu;
    }
    // True when the flags name the out-bandwidth without the out-segment. Naming both, or passing
    // 0 as requests other than a release do, gives false.
    segment->isBandwidthOnly = (xcFlags & (RSVP_XC_OUT_SEGMENT | RSVP_XC_OUT_BANDWIDTH)) == RSVP_XC_OUT_BANDWIDTH;
    RSVP_TRACE(RSVP_DBG_OBJECT,
               "Fill Tlv MplsOutLspInfo:[outlabel=0x%x],[outifindex=0x%x],[nexthop=0x%x],[uiMtu=0x%x][usXcFlag=%u],"
               "[pstPsb->outlabel=0x%x]",
               segment->outlabel, segment->outifindex, segment->nexthop, segment->uiMtu, xcFlags,
               psb->LabelFromDownStream);
    return RSVP_OK;
}

uint32_t RSVP_FillTlvMplsOutDetourLspInfo(const RSVP_DOWNSTREAM_DETOUR_INFO_S *detour, RSVP_LSCI_OUT_SEGMENT_S *segment,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({detour}))
        return RSVP_ERR;
    const RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(detour->OutIfIndex, local);
    // An unknown interface counts as MTU 0, which must not enter the minimum. With 1500 on the
    // interface and 1400 received the segment gets 1400; with 0 on the interface it also gets 1400
    // rather than 0.
    uint32_t ifMtu = outIf ? RSVP_EffectiveMtu(outIf, local) : 0;
    segment->outlabel = detour->LabelFromDownStream;
    segment->outifindex = detour->OutIfIndex;
    segment->nexthop = detour->NextHopAddr;
    segment->uiMtu = ifMtu != 0 ? std::min(ifMtu, detour->RecvMtu) : detour->RecvMtu;
    RSVP_TRACE(RSVP_DBG_OBJECT,
               "Fill Tlv MplsOutDetourLspInfo:[outlabel=0x%x],[outifindex=0x%x],[nexthop=0x%x],[uiMtu=0x%x]"
               "[pstPsb->outlabel=0x%x]",
               segment->outlabel, segment->outifindex, segment->nexthop, segment->uiMtu, detour->LabelFromDownStream);
    return RSVP_OK;
}

// The index is tested first, so a detour cross-connect has the detour role whatever its downstream
// node says. For index 0, a missing node or one without the main role is plain; otherwise the
// in-use flag of the PSB tells whether the PLR has switched over.
static uint8_t ProtectRole(const RSVP_LSCI_XC_S &xc)
{
    if (xc.xcIndex != 0)
        return RSVP_LSCI_ROLE_DETOUR;
    if (!HasRole(xc.downNode, RSVP_ROLE_MAIN_XC))
        return RSVP_LSCI_ROLE_PLAIN;
    bool isInUse = (xc.psb->FastRerouteInUseFlag & RSVP_FRR_PLR_IN_USE) != 0;
    return isInUse ? RSVP_LSCI_ROLE_PLR_IN_USE : RSVP_LSCI_ROLE_PLR_DETOUR;
}

uint32_t RSVP_EncTlvMplsOutLspInfo(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LSCI_DIRECTION direction,
                                   uint16_t xcFlags, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LSCI_OUT_SEGMENT_S segment{};
    uint8_t role = ProtectRole(xc);
    // Only the plain role reads the PSB. The PLR roles belong to index 0 but still describe the
    // detour of the downstream node, as a detour cross-connect does. The direction and the release
    // flags have no effect on those.
    uint32_t ret =
        role == RSVP_LSCI_ROLE_PLAIN
            ? RSVP_FillTlvMplsOutLspInfo(xc.psb, direction, xcFlags, &segment, local)
            : RSVP_FillTlvMplsOutDetourLspInfo(xc.downNode ? xc.downNode->downDetour : nullptr, &segment, local);
    // Setting the role only after success keeps the value of a failed fill entirely zero.
    if (ret == RSVP_OK)
        segment.protectRole = role;
    RSVP_WriteLsciTlv(out, TLV_LSCI_MPLS_OUT_LSP_INFO, segment);
    return ret;
}

// The result codes are dropped, so one segment that cannot be filled does not stop the rest of the
// message. The reverse out-segment gets flags 0 because release flags concern the downstream side.
void RSVP_EncUpstreamSegments(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local)
{
    RSVP_EncTlvMplsInLspInfo(out, xc, RSVP_LSCI_FORWARD, local);
    if (RSVP_IsGmpls(xc.psb))
        RSVP_EncTlvMplsOutLspInfo(out, xc, RSVP_LSCI_REVERSE, 0, local);
}

// Mirrors the upstream pair: forward traffic leaves on this link and reverse traffic of a GMPLS
// LSP enters on it. The release flags apply to the forward segment alone.
void RSVP_EncDownstreamSegments(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, uint16_t xcFlags,
                                RSVP_LOCAL_DATA_S *local)
{
    RSVP_EncTlvMplsOutLspInfo(out, xc, RSVP_LSCI_FORWARD, xcFlags, local);
    if (RSVP_IsGmpls(xc.psb))
        RSVP_EncTlvMplsInLspInfo(out, xc, RSVP_LSCI_REVERSE, local);
}

// Bandwidth (RFC 4124)

static uint32_t ToKbps(float bytesPerSecond)
{
    // 125 bytes are 1000 bits, so 1,250,000 bytes per second become 10,000 kbps. A value that the
    // check does not pass becomes 0, which the caller treats as no bandwidth for that class type.
    constexpr float kBytesPerKbit = 125;
    return ZIB_FPCLASSIFY_Check(bytesPerSecond, kBytesPerKbit) == 0 ? ZIB_Float2Uint32(bytesPerSecond / kBytesPerKbit)
                                                                    : 0;
}

// A soft-preempted LSP keeps its class types and gives its bandwidth up (RFC 5712 6.1).
void RSVP_EncTlvSubDsteBw(RSVP_WRITER_S &out, const RSVP_CLASSTYPE_S &classType, bool isSoftPreempted)
{
    RSVP_LSCI_SUB_DSTE_BW_S bandwidth{};
    // The class type is the highest index to read from the bandwidth array, so it has to be in
    // range before the loop runs. If it is not, the TLV is still written, with an empty mask and
    // one zero entry.
    bool isValid = classType.classType < RSVP_LSCI_CLASS_TYPES;
    if (!isValid)
        RSVP_ASSERT("class type %u", classType.classType);
    for (uint32_t ct = 0; isValid && ct <= classType.classType; ct++) {
        uint32_t kbps = ToKbps(classType.bandwidth[ct]);
        if (kbps == 0)
            continue;
        // The mask tells which class types the packed entries belong to. Class type 2 with 125000,
        // 0 and 250000 bytes per second gives mask 0x5, count 2 and entries 1000 and 2000. After
        // soft preemption the mask and count are the same and both entries are 0, because the skip
        // above tests the bandwidth before it is given up.
        bandwidth.classTypeMask |= static_cast<uint8_t>(1u << ct);
        bandwidth.kbps[bandwidth.count++] = isSoftPreempted ? 0 : kbps;
    }
    // An LSP without any bandwidth still sends one entry, of 0 kbps, under a mask of 0.
    bandwidth.count = std::max<uint8_t>(bandwidth.count, 1);
    RSVP_WriteLsciTlv(out, TLV_LSCI_SUB_DSTE_BW, bandwidth);
}

// A style already known in the session wins over the wish in the session attributes. Any session
// style other than 0 and SE is reported as FF; with neither source the style is unknown.
static uint8_t Style(const RSVP_SESSIONENTRY_S *session, const RSVP_SESSION_ATTR_S *attr)
{
    if (session->style.style != 0)
        return session->style.style == RSVP_STYLE_SE ? RSVP_LSCI_STYLE_SE : RSVP_LSCI_STYLE_FF;
    if (!attr)
        return RSVP_LSCI_STYLE_UNKNOWN;
    return (attr->flags & RSVP_ATTR_SE_STYLE) != 0 ? RSVP_LSCI_STYLE_SE : RSVP_LSCI_STYLE_FF;
}

// From a SESSION_ATTRIBUTE or a FAST_REROUTE object.
static void TakeConstraints(const auto &object, RSVP_LSCI_DSTE_BW_S *dste)
{
    dste->setupPriority = object.setupPriority;
    dste->holdingPriority = object.holdingPriority;
    dste->excludeAny = object.excludeAny;
    dste->includeAny = object.includeAny;
    dste->includeAll = object.includeAll;
}

uint32_t RSVP_FillTlvDsteBw(const RSVP_LSCI_XC_S &xc, const RSVP_SESSION_ATTR_S *attr, RSVP_LSCI_DSTE_BW_S *dste)
{
    const RSVP_LSP_NODE_S *lsp = xc.psb->lsp;
    if (!lsp->session)
        return RSVP_ASSERT("the LSP is in no session");
    // A node with the main role gets the out-segment of its detour, so the constraints sent with
    // it are those of the FAST_REROUTE object. With no such role and no attributes they stay 0.
    // The style comes from the session or its attributes in every case.
    if (HasRole(xc.downNode, RSVP_ROLE_MAIN_XC))
        TakeConstraints(lsp->fastReroute, dste);
    else if (attr)
        TakeConstraints(*attr, dste);
    dste->style = Style(lsp->session, attr);
    return RSVP_OK;
}

// What came with the Path of a detour that passes this router; null for any other cross-connect.
static const RSVP_UPSTREAM_DETOUR_INFO_S *DetourPathOf(const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local)
{
    if (!HasRole(xc.downNode, RSVP_ROLE_DETOUR_XC))
        return nullptr;
    // The detour's Path is stored with the upstream node, so the downstream node has to be mapped
    // back to it. A null result makes the caller fall back to the attributes and class types of
    // the LSP itself.
    const RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetUpStreamNbrNodeByDownStream(xc.psb, xc.downNode, local);
    return upNode ? upNode->upDetour : nullptr;
}

uint32_t RSVP_EncTlvDsteBw(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_UPSTREAM_DETOUR_INFO_S *detour = DetourPathOf(xc, local);
    RSVP_LSCI_DSTE_BW_S dste{};
    // Constraints and class types are taken from the same Path. A detour whose Path had no session
    // attributes therefore sends zero constraints, not those of the protected LSP.
    uint32_t ret = RSVP_FillTlvDsteBw(xc, detour ? detour->sessionAttr : xc.psb->sessionAttr, &dste);

    // The sub-TLV with the bandwidth is nested in this one, so the object returned here has to
    // stay in scope until it has been written.
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_DSTE_BW);
    RSVP_WireLsciValue(out, dste);
    RSVP_EncTlvSubDsteBw(out, detour ? detour->classType : xc.psb->lsp->classType, xc.psb->SoftPreempted != 0);
    return ret;
}

void RSVP_EncTlvBwExt(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BW_EXT_S *bwExt = psb->lsp->bwExt;
    if (!bwExt) {
        RSVP_TRACE(RSVP_DBG_ERROR, "No need to Encode bw ext.\r\n");
        return;
    }
    RSVP_WriteLsciTlv(out, TLV_LSCI_BW_EXT, *bwExt);
    RSVP_TRACE(RSVP_DBG_OBJECT, "Encode bw ext: Pir=%u,Cbs=%u,Pbs=%u.\r\n", bwExt->pir, bwExt->cbs, bwExt->pbs);
}

// Other attributes

void RSVP_FillTlvFrrInfo(const RSVP_PSB_S *psb, uint8_t frrRequest, RSVP_LSCI_FRR_INFO_S *info)
{
    info->frrRequest = frrRequest;
    info->outIfIndex = psb->OutIfIndex;
    info->nextHop = psb->NextHopAddr;
    const RSVP_FRR_INFO_S *frr = psb->frrInfo;
    // Without FRR information the label and the three bypass fields stay 0, while the request,
    // interface and next hop are still sent.
    if (!frr)
        return;
    info->mergePointLabel = frr->mergePointLabel;
    info->bypassDest = frr->bypassKey.destination;
    info->bypassTunnelId = frr->bypassKey.tunnelId;
    // An ingress may put its own address in the extended tunnel ID (RFC 3209), which lets that ID
    // stand for the source of the bypass.
    info->bypassSource = frr->bypassKey.tunnelExtId;
}

void RSVP_EncTlvFrrInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint8_t frrRequest)
{
    RSVP_LSCI_FRR_INFO_S info{};
    RSVP_FillTlvFrrInfo(psb, frrRequest, &info);
    RSVP_WriteLsciTlv(out, TLV_LSCI_FRR_INFO, info);
}

// Gives 1 for role 1 or 2 when the Path held the LSP type object, and 0 otherwise. A role above 2
// is reported and counts as 0.
uint8_t RSVP_GetLspCrcErrFlag(const RSVP_PSB_S *psb)
{
    constexpr uint32_t kLastLspRole = 2;
    if (psb->lspType > kLastLspRole) {
        RSVP_ASSERT("LSP role %u", psb->lspType);
        return 0;
    }
    return psb->lspType != 0 && RSVP_HasObject(psb->pathObjects, RSVP_HAS_LSP_TYPE);
}

// Written even when the flag is 0, unlike the attribute flags below.
void RSVP_EncTlvCrcErrLspInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    uint8_t flag = RSVP_GetLspCrcErrFlag(psb);
    RSVP_WriteLsciTlv(out, TLV_LSCI_CRC_ERR_LSP_INFO, RSVP_LSCI_NUMBER_S<uint8_t>{flag});
    RSVP_TRACE(RSVP_DBG_OBJECT, "lsp crc err flag:%u", flag);
}

void RSVP_EncTlvLscAttributeFlag(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    uint32_t flags = psb->resvLspAttr ? psb->resvLspAttr->attrFlags : 0;
    if ((flags & RSVP_ATTR_FLAG_ENTROPY_LABEL) == 0) {
        RSVP_TRACE(RSVP_DBG_OBJECT, "No need send attributs tlv.");
        return;
    }
    // The entropy-label bit decides whether the TLV is sent, but the value is the whole word, with
    // any other flags that are set.
    RSVP_WritePeerWordTlv(out, TLV_LSCI_ATTRIBUTE_FLAG, flags);
    RSVP_TRACE(RSVP_DBG_OBJECT, "Encode lsc attributes flag:0x%x", flags);
}

void RSVP_EncTlvLscGmplsLabelRequest(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kSwitchingTypes[] = {0, 125, 30}; // by kind: none, DCSC (RFC 6002), EVPL (RFC 6004)
    // Used as an index into the table above, so the order of the table must follow the kinds. Kind
    // 1 gives 125 and kind 2 gives 30; a kind past the end, such as 3, gives 0 instead of reading
    // beyond the table.
    uint16_t kind = psb->lsp->switchingKind;
    uint8_t type = kind < std::size(kSwitchingTypes) ? kSwitchingTypes[kind] : 0;
    RSVP_WriteLsciTlv(out, TLV_LSCI_GMPLS_LABEL_REQUEST, RSVP_LSCI_NUMBER_S<uint8_t>{type});
    RSVP_TRACE(RSVP_DBG_OBJECT, "lsp gmpls label request switching type:%u", type);
}

// The label is written whatever its value, so the caller has to decide whether there is one to
// suggest.
void RSVP_EncTlvLscGmplsSuggestLabel(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WritePeerWordTlv(out, TLV_LSCI_GMPLS_SUGGEST_LABEL, psb->suggestedLabel);
    RSVP_TRACE(RSVP_DBG_OBJECT, "lsp gmpls suggest label:%u", psb->suggestedLabel);
}
