// Requests, acknowledgements and control messages to the label switching controller. The channel calls the writers when
// it can send, and again for each repetition: they look the PSB up by the entry's key, so that a request always carries
// the state of that moment. A request is one outer TLV; a message is the header and any number of them.
#include "basic/label/rsvp_bas_encdec_lsci_encode.h"

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_teardown.h"
#include "include/rsvp_log.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1022, "rsvp_bas_encdec_lsci_encode"};

// Keys

static RSVP_LSCI_LSP_KEY_S ToLsciKey(const RSVP_S2L_LEAF_KEY_S &key, uint32_t xcIndex)
{
    return {key.destination, key.lspId, key.tunnelId, key.tunnelExtId, key.sender, xcIndex};
}

void RSVP_EncTlvLsciP2pLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key, uint16_t type, uint32_t xcIndex)
{
    RSVP_WriteLsciTlv(out, type, RSVP_LSCI_P2P_KEY_S{ToLsciKey(key, xcIndex)});
}

void RSVP_EncTlvLsciP2mpLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key)
{
    RSVP_WriteLsciTlv(out, TLV_LSCI_P2MP_LSP_KEY, RSVP_LSCI_P2MP_KEY_S{ToLsciKey(key, 0)});
}

static void EncLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key, uint32_t xcIndex)
{
    if ((key.flags & RSVP_SESSION_GMPLS) != 0)
        RSVP_EncTlvLsciP2pLspKey(out, key, TLV_LSCI_GMPLS_P2P_LSP_KEY, xcIndex);
    else if (key.cType == RSVP_SESSION_P2P)
        RSVP_EncTlvLsciP2pLspKey(out, key, TLV_LSCI_P2P_LSP_KEY, xcIndex);
    else
        RSVP_EncTlvLsciP2mpLspKey(out, key);
}

// Updates and fast reroute know packet LSPs only: a GMPLS LSP has an empty TLV in the place of its key.
static void EncPacketLspKey(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint32_t xcIndex)
{
    if (RSVP_IsGmpls(psb))
        RSVP_WireSkip(out, RSVP_PEER_TLV_HEAD_SIZE);
    else
        EncLspKey(out, psb->leafKey, xcIndex);
}

void RSVP_FillTlvP2mpSubLspKey(RSVP_WRITER_S &out, const RSVP_PSB_S *psb)
{
    RSVP_WriteLsciTlv(out, TLV_LSCI_P2MP_SUB_LSP_KEY,
                      RSVP_LSCI_SUB_LSP_KEY_S{static_cast<uint8_t>(psb->LsrRole), psb->leafKey.subLsp});
}

void RSVP_FillTlvP2pReserve(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc)
{
    EncLspKey(out, xc.psb->leafKey, xc.xcIndex);
}

void RSVP_FillTlvP2mpReserve(RSVP_WRITER_S &out, const RSVP_PSB_S *psb)
{
    RSVP_EncTlvLsciP2mpLspKey(out, psb->leafKey);
    RSVP_FillTlvP2mpSubLspKey(out, psb);
}

static uint8_t EndOrTransitRole(const RSVP_PSB_S *psb)
{
    return static_cast<uint8_t>(RSVP_IsIngress(psb) || RSVP_IsEgress(psb) ? psb->LsrRole : uint32_t{RSVP_LSR_TRANSIT});
}

void RSVP_FillTlvP2mpLeaf(RSVP_WRITER_S &out, const RSVP_PSB_S *psb)
{
    RSVP_WriteLsciTlv(out, TLV_LSCI_P2MP_LEAF, RSVP_LSCI_LEAF_S{EndOrTransitRole(psb), psb->leafKey.subLsp.leafDest});
}

// Sizes

static uint32_t LspKeySize(const RSVP_PSB_S *psb)
{
    return RSVP_IsP2mp(psb) ? RSVP_LsciTlvSize<RSVP_LSCI_P2MP_KEY_S>() : RSVP_LsciTlvSize<RSVP_LSCI_P2P_KEY_S>();
}

static uint32_t SegmentsSize(const RSVP_PSB_S *psb)
{
    uint32_t directions = RSVP_IsGmpls(psb) ? 2 : 1;
    return directions * (RSVP_LsciTlvSize<RSVP_LSCI_IN_SEGMENT_S>() + RSVP_LsciTlvSize<RSVP_LSCI_OUT_SEGMENT_S>());
}

uint32_t RSVP_CalcReserveLspXcLen(const RSVP_PSB_S *psb)
{
    uint32_t size = RSVP_LsciTlvSize<RSVP_LSCI_RESERVE_S>() + LspKeySize(psb) + SegmentsSize(psb) +
                    RSVP_LsciTlvSize<RSVP_LSCI_DSTE_BW_S>() +
                    RSVP_LsciTlvSize(RSVP_LSCI_SUB_DSTE_BW_S{.count = RSVP_LSCI_CLASS_TYPES});
    if (RSVP_IsP2mp(psb))
        size += RSVP_LsciTlvSize<RSVP_LSCI_SUB_LSP_KEY_S>();
    else // the CRC-error and attribute flags, or the GMPLS label request and suggested label
        size += RSVP_LsciTlvSize<RSVP_LSCI_NUMBER_S<uint8_t>>() + RSVP_LsciTlvSize<RSVP_LSCI_NUMBER_S<uint32_t>>();
    return psb->lsp->bwExt ? size + RSVP_LsciTlvSize<RSVP_BW_EXT_S>() : size;
}

uint32_t RSVP_CalcLscReleaseMsgLen(const RSVP_PSB_S *psb)
{
    return RSVP_PEER_TLV_HEAD_SIZE + LspKeySize(psb) + SegmentsSize(psb);
}

uint32_t RSVP_CalcLscDeleteMsgLen()
{
    return RSVP_PEER_TLV_HEAD_SIZE + RSVP_LsciTlvSize<RSVP_LSCI_P2MP_KEY_S>() + RSVP_LsciTlvSize<RSVP_LSCI_LEAF_S>();
}

uint32_t RSVP_CalcLscReSwitchMsgLen(const RSVP_PSB_S *psb)
{
    return RSVP_PEER_TLV_HEAD_SIZE + RSVP_LsciTlvSize<RSVP_LSCI_FRR_INFO_S>() + LspKeySize(psb) +
           RSVP_LsciTlvSize<RSVP_LSCI_OUT_SEGMENT_S>();
}

// From a TLV to a message

static const RSVP_LSCI_USERDATA_S &EntryOf(const RSVP_CHANNEL_MSG_S &msg)
{
    return *static_cast<const RSVP_LSCI_USERDATA_S *>(msg.data);
}

static uint32_t AppendBytes(const RSVP_CHANNEL_MSG_S &msg, const uint8_t *tlv, size_t size, RSVP_LOCAL_DATA_S *local)
{
    if (size > msg.size) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Encode fail:usMsgLen is larger than usBufferLen(%d > %d).\r\n",
                   static_cast<int>(size), static_cast<int>(msg.size));
        return RSVP_NO_ROOM;
    }
    std::memcpy(msg.buffer, tlv, size);
    *msg.length = static_cast<uint16_t>(size);
    return RSVP_OK;
}

static uint32_t AppendStored(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendBytes(msg, RSVP_LsciStoredTlv(&EntryOf(msg)), EntryOf(msg).bodyLength, local);
}

// The TLV is written aside first: that tells its size, and leaves the message alone when it does not fit.
static uint32_t Append(const RSVP_CHANNEL_MSG_S &msg, auto write, RSVP_LOCAL_DATA_S *local)
{
    uint8_t tlv[RSVP_LSCI_LONGEST_TLV];
    RSVP_WRITER_S out{tlv, tlv + sizeof(tlv), true};
    write(out);
    return out.ok ? AppendBytes(msg, tlv, static_cast<size_t>(out.next - tlv), local) : MMGR_NONE;
}

// 'appendTlv' is null for a message that is its header alone.
static uint32_t EncMsg(const RSVP_CHANNEL_MSG_S &msg, uint8_t type, RSVP_CHANNEL_WRITER appendTlv,
                       RSVP_LOCAL_DATA_S *local)
{
    if (msg.size < RSVP_PEER_HEAD_SIZE)
        return RSVP_NO_ROOM;
    uint16_t tlvLength = 0;
    RSVP_CHANNEL_MSG_S rest{
        msg.op, msg.data, msg.number, msg.buffer + RSVP_PEER_HEAD_SIZE, msg.size - RSVP_PEER_HEAD_SIZE, &tlvLength};
    if (uint32_t ret = appendTlv ? appendTlv(rest, local) : RSVP_OK; ret != RSVP_OK)
        return ret;

    bool isResponse =
        (msg.op & MMGR_RESPONSE) != 0 || msg.op == RSVP_LSC_SMOOTH_REQUEST || msg.op == RSVP_LSC_BATCH_REQUEST;
    const RSVP_PEER_MSG_HEAD_S head{.length = static_cast<uint16_t>(RSVP_PEER_HEAD_SIZE + tlvLength),
                                    .flags = isResponse ? RSVP_PEER_FLAG_RESPONSE : RSVP_PEER_FLAG_REQUEST,
                                    .type = type,
                                    .number = msg.number};
    RSVP_WRITER_S out{msg.buffer, rest.buffer, true};
    RSVP_WirePeerHead(out, head);
    *msg.length = head.length;
    return RSVP_OK;
}

static uint32_t DropWithoutPsb(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get psb from userData!");
    return MMGR_NONE;
}

static uint32_t DropWithoutNode(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get Nbr node from userData!");
    return MMGR_NONE;
}

// Reserve and connect

static uint8_t DetourRoles(const RSVP_LSCI_XC_S &xc)
{
    return xc.downNode ? xc.downNode->FrrRole & (RSVP_ROLE_MAIN_XC | RSVP_ROLE_DETOUR_XC) : 0;
}

static bool RunsOverDetour(const RSVP_PSB_S *psb)
{
    return RSVP_IsOneToOneProtected(psb) && RSVP_IsPlrInUse(psb);
}

bool RSVP_IsPsbStateConsistentForLsciMsg(const RSVP_LSCI_XC_S &xc, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = xc.psb;
    if (operation == RSVP_LSC_RESERVE)
        return (psb->PsbReserveState & RSVP_PSB_RESERVE_ASKED) != 0;
    if (operation != RSVP_LSC_CONNECT)
        return true;
    uint8_t roles = DetourRoles(xc);
    if (roles == 0)
        return RunsOverDetour(psb) || (psb->PsbReserveState & (RSVP_PSB_LABEL_ASKED | RSVP_PSB_BANDWIDTH_ASKED)) != 0;
    if (!RSVP_MayBeConnected(xc.downNode)) // a detour that has begun anew since: its release would not cover this
        return false;
    if (xc.xcIndex == 0)
        return (roles & RSVP_ROLE_MAIN_XC) != 0 && psb->mainXc;
    return (roles & RSVP_ROLE_DETOUR_XC) != 0 && RSVP_GetDetourXc(psb, xc.xcIndex, local);
}

bool RSVP_IsMplsInLspMatchCondition(const RSVP_LSCI_XC_S &xc)
{
    uint8_t roles = DetourRoles(xc);
    if ((roles & RSVP_ROLE_DETOUR_XC) != 0 && xc.xcIndex != 0)
        return true;
    if ((roles & RSVP_ROLE_MAIN_XC) != 0 || RSVP_IsIngress(xc.psb))
        return false;
    return (xc.psb->PsbReserveState & RSVP_PSB_LABEL_ASKED) != 0 || RSVP_IsGmpls(xc.psb);
}

bool RSVP_IsMplsOutLspMatchCondition(const RSVP_LSCI_XC_S &xc)
{
    if (DetourRoles(xc) != 0)
        return true;
    if (RSVP_IsEgress(xc.psb))
        return false;
    return (xc.psb->PsbReserveState & (RSVP_PSB_RESERVE_ASKED | RSVP_PSB_BANDWIDTH_ASKED)) != 0 ||
           RunsOverDetour(xc.psb) || RSVP_IsGmpls(xc.psb);
}

void RSVP_FillTlvReserveLspXc(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, const RSVP_LOCAL_DATA_S *local)
{
    uint8_t role = xc.xcIndex == 0 ? EndOrTransitRole(xc.psb) : uint8_t{RSVP_LSR_TRANSIT};
    RSVP_WireLsciValue(out, RSVP_LSCI_RESERVE_S{local->label.TlvRsvpLsciTransNo, role, RSVP_GetLspCrcErrFlag(xc.psb)});
}

uint32_t RSVP_EncReserveLead(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FillTlvReserveLspXc(out, xc, local);
    if (RSVP_IsP2mp(xc.psb))
        RSVP_FillTlvP2mpReserve(out, xc.psb);
    else
        RSVP_FillTlvP2pReserve(out, xc);
    uint32_t ret = RSVP_EncTlvDsteBw(out, xc, local);
    if (xc.psb->lsp->bwExt)
        RSVP_EncTlvBwExt(out, xc.psb, local);
    return ret;
}

static void EncPacketP2pFlags(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsP2mp(psb) || RSVP_IsGmpls(psb))
        return;
    RSVP_EncTlvCrcErrLspInfo(out, psb, local);
    RSVP_EncTlvLscAttributeFlag(out, psb, local);
}

uint32_t RSVP_EncTlvReserveMsg(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DbgSetLsp(&xc.psb->leafKey, local);
    RSVP_TRACE(RSVP_DBG_PATH,
               "Encode reserve msg [Engress=0x%x, TunnelId=%u, TunnelExtId=0x%x, SenderAddr=0x%x, LSPID=%u, "
               "LeafAddr=0x%x, SubGroupId=0x%x, SubGroupOrigId=0x%x, XCIndex=%u]\r\n",
               RSVP_LSCI_TRACE_ARGS(xc.psb->leafKey), xc.xcIndex);
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_RESERVE_LSP_XC);
    if (RSVP_EncReserveLead(out, xc, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_IsMplsInLspMatchCondition(xc))
        RSVP_EncUpstreamSegments(out, xc, local);
    if (RSVP_IsMplsOutLspMatchCondition(xc))
        RSVP_EncDownstreamSegments(out, xc, 0, local);
    EncPacketP2pFlags(out, xc.psb, local);
    if (RSVP_IsGmpls(xc.psb)) {
        RSVP_EncTlvLscGmplsLabelRequest(out, xc.psb, local);
        RSVP_EncTlvLscGmplsSuggestLabel(out, xc.psb, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_EncLscReserveOrConnectTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_LSCI_USERDATA_S &entry = EntryOf(msg);
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&entry.leafKey, local);
    if (!psb)
        return DropWithoutPsb(local);
    RSVP_LSCI_XC_S xc{psb, entry.xcIndex, RSVP_GetPsbDownStreamNbrNode(psb, &entry.nbrKey, local)};
    if (!xc.downNode && !RSVP_IsEgress(psb))
        return DropWithoutNode(local);
    if (!RSVP_IsPsbStateConsistentForLsciMsg(xc, msg.op, local)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Psb state[%d] not consistent for lsci msg[%d], will not send.",
                   psb->PsbReserveState, msg.op);
        return MMGR_NONE;
    }
    if (msg.size < RSVP_CalcReserveLspXcLen(psb))
        return RSVP_NO_ROOM;

    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    if (RSVP_EncTlvReserveMsg(out, xc, local) != RSVP_OK || !out.ok)
        return MMGR_NONE;
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return RSVP_OK;
}

uint32_t RSVP_EncLscReserveOrConnectMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, static_cast<uint8_t>(msg.op), RSVP_EncLscReserveOrConnectTlv, local);
}

// Update

void RSVP_EncTlvUpdateMsg(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, uint32_t updateKind, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = xc.psb;
    RSVP_TRACE(RSVP_DBG_PATH,
               "Encode LSCI Update msg [Engress=0x%x, TunnelId=%u, TunnelExtId=0x%x, SenderAddr=0x%x, LSPID=%u, "
               "LeafAddr=0x%x, SubGroupId=0x%x, SubGroupOrigId=0x%x]",
               RSVP_LSCI_TRACE_ARGS(psb->leafKey));
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_UPDATE_LSP_XC);
    EncPacketLspKey(out, psb, xc.xcIndex);
    if (!RSVP_IsEgress(psb))
        RSVP_EncTlvMplsOutLspInfo(out, xc, RSVP_LSCI_FORWARD, 0, local);
    if (RSVP_IsTrafficOperActive(psb) || updateKind == RSVP_LSC_UPDATE_TRAFFIC_OPER)
        RSVP_EncTlvMplsInLspInfo(out, xc, RSVP_LSCI_FORWARD, local);
    if (RSVP_IsP2mp(psb) && psb->leaf)
        RSVP_FillTlvP2mpLeaf(out, psb);
    EncPacketP2pFlags(out, psb, local);
    if (psb->SoftPreempted != 0)
        RSVP_EncTlvDsteBw(out, xc, local);
    if (psb->lsp->bwExt)
        RSVP_EncTlvBwExt(out, psb, local);
}

uint32_t RSVP_EncLscUpdateTlvFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_LSCI_USERDATA_S &entry = EntryOf(msg);
    if (entry.bodyLength != 0)
        return AppendStored(msg, local);
    bool isByOtherPsb = entry.updateKind == RSVP_LSC_UPDATE_BY_OTHER_PSB;
    RSVP_PSB_S *psb = isByOtherPsb ? RSVP_GetPsbFromOutBranchForUpdate(&entry.leafKey, &entry.outBranchKey, local)
                                   : RSVP_GetPsbByLeafKey(&entry.leafKey, local);
    if (!psb && isByOtherPsb) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get Psb from OutBranch from userData!");
        return MMGR_NONE;
    }
    if (!psb)
        return DropWithoutPsb(local);

    // With facility backup the PSB may have moved to its bypass since the update was queued.
    RSVP_LSCI_XC_S xc{psb, entry.xcIndex,
                      RSVP_IsFacilityProtected(psb) ? RSVP_GetPsbMainDownStreamNbrNode(psb, local)
                                                    : RSVP_GetPsbDownStreamNbrNode(psb, &entry.nbrKey, local)};
    if (!xc.downNode)
        return DropWithoutNode(local);
    if (!psb->outBranch && !RSVP_IsDetourNode(xc.downNode)) // a ResvTear has taken its out-segment meanwhile
        return MMGR_NOTHING_TO_SEND;
    auto write = [&](RSVP_WRITER_S &out) { RSVP_EncTlvUpdateMsg(out, xc, entry.updateKind, local); };
    return Append(msg, write, local);
}

uint32_t RSVP_EncLscUpdateMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_UPDATE, RSVP_EncLscUpdateTlvFormmgr, local);
}

// Fast reroute

void RSVP_EncLscFrrLspXcMsg(RSVP_WRITER_S &out, RSVP_PSB_S *psb, uint8_t frrRequest, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_FRR_LSP_XC);
    RSVP_EncTlvFrrInfo(out, psb, frrRequest);
    EncPacketLspKey(out, psb, 0);
    if (!RSVP_IsEgress(psb))
        RSVP_EncTlvMplsOutLspInfo(out, {psb, 0, RSVP_GetPsbMainDownStreamNbrNode(psb, local)}, RSVP_LSCI_FORWARD, 0,
                                  local);
}

uint32_t RSVP_HA_EncLscFrrXcTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_LSCI_USERDATA_S &entry = EntryOf(msg);
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&entry.leafKey, local);
    if (!psb || !RSVP_IsFullyConnected(psb))
        return DropWithoutPsb(local);
    if (!psb->frrInfo)
        return MMGR_NOTHING_TO_SEND;
    auto write = [&](RSVP_WRITER_S &out) { RSVP_EncLscFrrLspXcMsg(out, psb, entry.frrRequest, local); };
    return Append(msg, write, local);
}

uint32_t RSVP_EncLscFrrXcMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_FRR, RSVP_HA_EncLscFrrXcTLV, local);
}

// Release, delete, revert and unbind: encoded when they are queued

void RSVP_EncLscReleaseMsg(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, uint16_t xcFlags, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = xc.psb;
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_RELEASE_LSP_XC);
    EncLspKey(out, psb->leafKey, xc.xcIndex);
    if ((xcFlags & RSVP_XC_IN_SEGMENT) != 0 && (!RSVP_IsIngress(psb) || xc.xcIndex != 0))
        RSVP_EncUpstreamSegments(out, xc, local);
    if (RSVP_IsEgress(psb))
        return;
    if ((xcFlags & RSVP_XC_OUT_SEGMENT) != 0)
        RSVP_EncDownstreamSegments(out, xc, xcFlags, local);
    else if ((xcFlags & RSVP_XC_OUT_BANDWIDTH) != 0 || ((xcFlags & RSVP_XC_OUT_LABEL) != 0 && RSVP_IsP2mp(psb)))
        RSVP_EncTlvMplsOutLspInfo(out, xc, RSVP_LSCI_FORWARD, xcFlags, local);
}

void RSVP_EncLscDeleteMsg(RSVP_WRITER_S &out, const RSVP_PSB_S *psb)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_DELETE_P2MP_LEAF);
    RSVP_EncTlvLsciP2mpLspKey(out, psb->leafKey);
    RSVP_FillTlvP2mpLeaf(out, psb);
}

uint32_t RSVP_HA_EncLsciReleaseMsgTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendStored(msg, local);
}

uint32_t RSVP_EncLscReleaseMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_RELEASE, AppendStored, local);
}

uint32_t RSVP_EncLsciReSwitchMsgTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendStored(msg, local);
}

uint32_t RSVP_EncLscReSwitchMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_FRR, AppendStored, local);
}

uint32_t RSVP_EncLsciDeleteMsgTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendStored(msg, local);
}

uint32_t RSVP_EncLscDeleteMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_DELETE_LEAF, AppendStored, local);
}

// Control messages

template <class Number>
static uint32_t AppendNumber(const RSVP_CHANNEL_MSG_S &msg, uint16_t type, Number value, RSVP_LOCAL_DATA_S *local)
{
    auto write = [&](RSVP_WRITER_S &out) { RSVP_WriteLsciTlv(out, type, RSVP_LSCI_NUMBER_S<Number>{value}); };
    return Append(msg, write, local);
}

uint32_t RSVP_EncLscRegisterMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_REGISTER, nullptr, local);
}

static uint32_t AppendRegisterError(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    auto write = [](RSVP_WRITER_S &out) { auto empty = RSVP_BeginPeerTlv(out, TLV_LSCI_REGISTER_ERROR); };
    return Append(msg, write, local);
}

uint32_t RSVP_EncLscRegErrMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_NOTIFY, AppendRegisterError, local);
}

uint32_t RSVP_EncLscNullMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, LSCI_MSF_NULL, nullptr, local);
}

static uint32_t AppendRequestAck(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendNumber(msg, TLV_LSCI_REQUEST_ACK, EntryOf(msg).result, local);
}

uint32_t RSVP_EncLscRequestAckMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, static_cast<uint8_t>(msg.op), AppendRequestAck, local);
}

uint32_t RSVP_EncLscBatchBeginMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_BATCH_BEGIN, nullptr, local);
}

// The number of the last batch message, by which the LSC knows that it has them all.
static uint32_t AppendBatchEnd(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t last = 0;
    APPMMGR_GetCurrSN(local->peers.lsc.inst, RSVP_LSC_SEQ_BATCH, &last, local);
    return AppendNumber(msg, TLV_LSCI_BATCH_END_SN, last, local);
}

uint32_t RSVP_EncLscBatchEndMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_BATCH_END, AppendBatchEnd, local);
}

static uint32_t AppendMisorder(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    uint16_t kind = msg.op == RSVP_LSC_BATCH_MISORDER_ACK ? RSVP_LSCI_MISORDER_BATCH : RSVP_LSCI_MISORDER_REALTIME;
    return AppendNumber(msg, TLV_LSCI_MISORDER, kind, local);
}

uint32_t RSVP_EncLscMisorderMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_NOTIFY, AppendMisorder, local);
}

// Acknowledgements of events that name LSPs

static uint32_t AppendEventAck(const RSVP_CHANNEL_MSG_S &msg, uint16_t eventType, RSVP_LOCAL_DATA_S *local)
{
    auto write = [&](RSVP_WRITER_S &out) {
        auto tlv = RSVP_BeginPeerTlv(out, eventType);
        EncLspKey(out, EntryOf(msg).leafKey, EntryOf(msg).xcIndex);
    };
    return Append(msg, write, local);
}

uint32_t RSVP_EncLscLspErrAckTlvFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendEventAck(msg, TLV_LSCI_LSP_ERROR, local);
}

uint32_t RSVP_EncLscLspErrAckMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_NOTIFY, RSVP_EncLscLspErrAckTlvFormmgr, local);
}

uint32_t RSVP_EncLscTokenExceedAckTlvFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendEventAck(msg, TLV_LSCI_TOKEN_EXCEED, local);
}

uint32_t RSVP_EncLscTokenExceedAckMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncMsg(msg, RSVP_LSCI_MSG_NOTIFY, RSVP_EncLscTokenExceedAckTlvFormmgr, local);
}
