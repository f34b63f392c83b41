// Encoders of the bind requests of facility backup (RFC 4090 6.2). The tunnel manager owns the bypass tunnels: the PLR
// asks it to bind an LSP to one that exists, or tells it all that it needs to set up one to the MP.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bind.h"

#include <bit>
#include <numeric>
#include <utility>

#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bypass.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi_bind"};

// Bandwidth

// What is to be protected of each class type that has a bandwidth.
static RSVP_TEM_BANDWIDTHS_S ProtectedBandwidths(const RSVP_LSP_NODE_S *lsp, float lspSum)
{
    const float share = RSVP_ProtectedShare(lsp, lspSum);
    RSVP_TEM_BANDWIDTHS_S bandwidths{};
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++)
        if (float bandwidth = lsp->classType.bandwidth[ct]; !RSVP_IsZeroBandwidth(bandwidth))
            RSVP_AddTemBandwidth(bandwidths, ct, RSVP_TemKbps(bandwidth * share + RSVP_HALF_KBIT));
    return bandwidths;
}

static RSVP_TEM_BANDWIDTHS_S WithoutZeros(const RSVP_TEM_BANDWIDTHS_S &all)
{
    RSVP_TEM_BANDWIDTHS_S bandwidths{};
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++)
        if (all.kbps[ct] != 0)
            RSVP_AddTemBandwidth(bandwidths, ct, all.kbps[ct]);
    return bandwidths;
}

static uint32_t SizeOfValues(const RSVP_TEM_BANDWIDTHS_S &bandwidths)
{
    return static_cast<uint32_t>(std::popcount(bandwidths.mask)) * uint32_t{sizeof(bandwidths.kbps[0])};
}

static float SumOfBandwidths(const RSVP_LSP_NODE_S *lsp)
{
    return std::accumulate(std::begin(lsp->classType.bandwidth), std::end(lsp->classType.bandwidth), 0.0f);
}

uint32_t RSVP_CalDsteSize(const RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, local}))
        return 0;
    return SizeOfValues(WithoutZeros(ProtectedBandwidths(lsp, SumOfBandwidths(lsp))));
}

uint32_t RSVP_EncTlvDsteForBypassBind(RSVP_WRITER_S &out, const RSVP_PSB_S *psb)
{
    if (RSVP_AnyNull({psb->frrInfo}))
        return RSVP_ERR;
    RSVP_WriteTemBandwidths(out, TEM_RSVPI_DSTE_BANDWIDTH,
                            WithoutZeros(ProtectedBandwidths(psb->lsp, psb->frrInfo->bandwidth)));
    return RSVP_OK;
}

// The bandwidth that the interface configures for its automatic bypasses goes to the LSP's first class type.
static RSVP_TEM_BANDWIDTHS_S ConfiguredBandwidth(const RSVP_LSP_NODE_S *lsp, uint32_t kbps)
{
    RSVP_TEM_BANDWIDTHS_S bandwidths{};
    uint8_t used = ProtectedBandwidths(lsp, 0).mask;
    if (kbps != 0)
        RSVP_AddTemBandwidth(bandwidths, used != 0 ? static_cast<uint8_t>(std::countr_zero(used)) : 0, kbps);
    return bandwidths;
}

void RSVP_EncTlvDsteOnInterfaceForBypassBind(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint32_t kbps,
                                             RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:RSVP query TEM router encode bypass bandwidth:0x%x", kbps);
    RSVP_WriteTemBandwidths(out, TLV_TEM_RSVPI_FRR_CFG_BANDWIDTH, ConfiguredBandwidth(psb->lsp, kbps));
}

uint32_t RSVP_EncTlvAutoBypassBwForBypassBind(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, bool isBandwidthProtected)
{
    if (RSVP_AnyNull({psb->frrInfo}))
        return RSVP_ERR;
    RSVP_TEM_BANDWIDTHS_S bandwidths = ProtectedBandwidths(psb->lsp, psb->frrInfo->bandwidth);
    if (!isBandwidthProtected) // the class types are named all the same
        bandwidths = {.mask = bandwidths.mask};
    RSVP_WriteTemBandwidths(out, TLV_TEM_RSVPI_FRR_CFG_BANDWIDTH, bandwidths);
    return RSVP_OK;
}

static const RSVP_IFENTRY_S *FindOutInterface(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (RSVP_AnyNull({ifEntry}))
        RSVP_TRACE(RSVP_DBG_ERROR, "BYPASS_ATTR:Encode bypass bandwith for TEM,IfEntry can not find");
    return ifEntry;
}

uint32_t RSVP_EncTlvAutoBypassBw(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, bool isBandwidthProtected,
                                 RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = FindOutInterface(psb, local);
    if (!ifEntry)
        return RSVP_ERR;
    if (!ifEntry->frrAttr)
        return RSVP_EncTlvAutoBypassBwForBypassBind(out, psb, isBandwidthProtected);
    RSVP_EncTlvDsteOnInterfaceForBypassBind(out, psb, ifEntry->frrAttr->bandwidth, local);
    return RSVP_OK;
}

uint32_t RSVP_CalAutoBwDsteSize(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp}))
        return 0;
    const RSVP_IFENTRY_S *ifEntry = FindOutInterface(psb, local);
    if (!ifEntry)
        return 0;
    return SizeOfValues(ifEntry->frrAttr ? ConfiguredBandwidth(psb->lsp, ifEntry->frrAttr->bandwidth)
                                         : ProtectedBandwidths(psb->lsp, SumOfBandwidths(psb->lsp)));
}

// An existing bypass

static void WriteRequestHead(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    WIRE_SKIP(4);
    WIRE_U32(bindingId);
    RSVP_WriteTemLspKey(io, psb->leafKey, local);
}

// The sessions follow.
static void WriteSessionCount(RSVP_WRITER_S &io, uint32_t count)
{
    WIRE_U16(count);
    WIRE_SKIP(2);
}

void RSVP_EncTlvFrrReqManualInfo(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    WriteRequestHead(io, psb, bindingId, local);
    WIRE_SKIP(4);
}

uint32_t RSVP_WriteTemBinding(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, const RSVP_TEM_BINDING_S &binding,
                              RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_BIND_EXISTING);
    RSVP_EncTlvFrrReqManualInfo(io, psb, binding.bindingId, local);
    {
        auto sessions = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_BYPASS_SESSION);
        WriteSessionCount(io, 1);
        RSVP_WireTemBypassSession(io, binding.bypassKey);
    }
    bool isBandwidthProtected = psb->frrInfo && psb->lsp->classType.count != 0 &&
                                (binding.protectType & psb->frrInfo->desiredType & RSVP_PROTECT_BANDWIDTH) != 0;
    return isBandwidthProtected ? RSVP_EncTlvDsteForBypassBind(io, psb) : RSVP_OK;
}

uint32_t RSVP_EncTlvFrrRequestExsistBypass(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb->tempBind}))
        return RSVP_ERR;
    const RSVP_BYPASS_INFO_S &slot = psb->tempBind->main;
    return RSVP_WriteTemBinding(out, psb, {slot.bindingId, slot.bypassKey, slot.protectType}, local);
}

// An automatic bypass

enum : uint8_t { // where its attributes come from
    FROM_FAST_REROUTE = 1,
    FROM_INTERFACE = 2,
    FROM_DEFAULTS = 3,
};

static uint8_t ChooseAttributes(const RSVP_LSP_NODE_S *lsp, const RSVP_IFENTRY_S *ifEntry, RSVP_FRR_ATTR_INFO_S &attr,
                                RSVP_LOCAL_DATA_S *local)
{
    if (ifEntry->frrAttr) {
        attr = *ifEntry->frrAttr;
        RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:Proc RSVP_TEM bypass attribute on interface.");
        return FROM_INTERFACE;
    }
    if (RSVP_HasObject(lsp->pathObjects, RSVP_HAS_FAST_REROUTE)) {
        const RSVP_FAST_REROUTE_S &frr = lsp->fastReroute;
        attr = {.setupPriority = frr.setupPriority,
                .holdPriority = frr.holdingPriority,
                .hopLimit = frr.hopLimit,
                .includeAny = frr.includeAny,
                .excludeAny = frr.excludeAny,
                .includeAll = frr.includeAll};
        RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:Proc RSVP_TEM bypass attribute fast reroute.");
        return FROM_FAST_REROUTE;
    }
    attr = {.setupPriority = 7, .holdPriority = 7, .hopLimit = 32};
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:Proc RSVP_TEM bypass attribute default.");
    return FROM_DEFAULTS;
}

uint32_t RSVP_EncTlvBypassAttriForBypassBind(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, bool isSrlgProtected,
                                             RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (RSVP_AnyNull({ifEntry}))
        return RSVP_ERR;
    RSVP_FRR_ATTR_INFO_S attr;
    uint8_t source = ChooseAttributes(psb->lsp, ifEntry, attr, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "BYPASS_ATTR:Update psb frr by bypass attr:bypass:ExcludeAnyGroup:0x%x,HopLimit:%u,SetPrio:%u,"
               "HoldPrio:%u,IncludeAllGroup:0x%x,IncludeAnyGroup:0x%x.",
               attr.excludeAny, attr.hopLimit, attr.setupPriority, attr.holdPriority, attr.includeAll, attr.includeAny);
    WIRE_U8(attr.setupPriority);
    WIRE_U8(attr.holdPriority);
    WIRE_U8(attr.hopLimit);
    WIRE_SKIP(1);
    WIRE_U8(isSrlgProtected);
    WIRE_U8(source);
    WIRE_SKIP(2);
    WIRE_U32(attr.includeAny);
    WIRE_U32(attr.excludeAny);
    WIRE_U32(attr.includeAll);
    return RSVP_OK;
}

// What the bypass must avoid: the slot's own list, or else the protected link and, on the way to a next-next hop, the
// next hop.
static void WriteExcludedAddresses(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, const RSVP_BYPASS_INFO_S &slot,
                                   RSVP_LOCAL_DATA_S *local)
{
    uint32_t addresses[std::extent_v<decltype(slot.excluded)>];
    uint32_t count = 0;
    for (uint32_t address : slot.excluded) {
        if (address == 0)
            continue;
        addresses[count++] = address;
        RSVP_TRACE(RSVP_DBG_FRR, "Nhop Addr 0x%x, Add Nhop as exclude addr.", address);
    }
    if (count == 0) {
        addresses[count++] = psb->OutIfAddr;
        if (psb->NextHopAddr != slot.mergePoint) {
            addresses[count++] = psb->NextHopAddr;
            RSVP_TRACE(RSVP_DBG_FRR, "Nhop Addr 0x%x, MpLsrId 0x%x. Add Nhop as exclude addr.", psb->NextHopAddr,
                       slot.mergePoint);
        }
        if (slot.excludedRouter != 0)
            addresses[count++] = slot.excludedRouter;
    }

    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_EXCLUDE_ADDR);
    WIRE_U32(count);
    for (uint32_t i = 0; i < count; i++)
        WIRE_U32(addresses[i]);
}

static void WriteProtectedInterface(RSVP_WRITER_S &io, uint32_t ifIndex)
{
    constexpr uint32_t kCount = 1;
    auto tlv = RSVP_BeginPeerTlv(io, TEM_RSVPI_BYPASS_PROTECTED_INTERFACE);
    WIRE_U32(kCount);
    WIRE_U32(ifIndex);
}

static bool HasAutoBypasses(const RSVP_PROT_IF_INFO_S *protIf, const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local)
{
    uint8_t autoType = protIf->autoType;
    bool isOn = autoType == RSVP_AUTO_FRR_GLOBAL ? local->bypass.GlobalAutoType != RSVP_AUTO_FRR_OFF
                                                 : autoType < RSVP_AUTO_FRR_OFF;
    return isOn && (!RSVP_IsP2mp(psb) || local->bypass.p2mpAutoFrr != 0);
}

// An automatic bypass that selection has seen and turned down: the tunnel manager must not offer it again.
static bool WasTurnedDown(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if ((bypass->flags & RSVP_BYPASS_AUTO) == 0 || bypass->state != RSVP_BYPASS_UP || bypass->attr.availableCount == 0)
        return false;
    const RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    if (bind && std::pair(bind->bindSeqHigh, bind->bindSeqLow) < std::pair(bypass->bindSeqHigh, bypass->bindSeqLow)) {
        const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
        RSVP_TRACE(RSVP_DBG_FRR,
                   "Skip New bypass !PSB[ingress:0x%x, egress:0x%x, TnlId:%u, LspId:%u] SeqNo (seq high = %d, seq low "
                   "= %d);BypassTunnel[TnlId:%u] SeqNo(seq high = %d, seq low = %d)",
                   key.sender, key.destination, key.tunnelId, key.lspId, bind->bindSeqHigh, bind->bindSeqLow,
                   bypass->key.tunnelId, bypass->bindSeqHigh, bypass->bindSeqLow);
        return false;
    }
    return bypass->rro != nullptr;
}

uint32_t RSVP_EncTlvExcludeBypassSession(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PROT_IF_INFO_S *protIf = RSVP_TreeFind(local->bypass.protIfTree, psb->OutIfIndex);
    if (RSVP_AnyNull({protIf}))
        return RSVP_ERR;
    if (!HasAutoBypasses(protIf, psb, local))
        return RSVP_OK;
    uint32_t count = 0;
    for (const RSVP_PROT_IF_BYPASS_S &node : protIf->bypassList)
        count += WasTurnedDown(node.bypass, psb, local);
    if (count == 0)
        return RSVP_OK;

    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_EXCLUDE_BYPASS);
    WriteSessionCount(io, count);
    for (const RSVP_PROT_IF_BYPASS_S &node : protIf->bypassList)
        if (WasTurnedDown(node.bypass, psb, local))
            RSVP_WireTemBypassSession(io, node.bypass->key);
    return RSVP_OK;
}

uint32_t RSVP_CalcExcludeBypassSessionTlvLen(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    uint32_t size =
        RSVP_TemDryRun([&](RSVP_WRITER_S &out) { RSVP_EncTlvExcludeBypassSession(out, psb, local); }, local);
    return size != 0 ? size - RSVP_PEER_TLV_HEAD_SIZE : 0;
}

uint32_t RSVP_EncTlvFrrRequestAuto(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, const RSVP_BYPASS_INFO_S &slot,
                                   RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_BIND_AUTO);
    WriteRequestHead(io, psb, slot.bindingId, local);
    if (RSVP_EncTlvBypassAttriForBypassBind(io, psb, (slot.protectType & RSVP_PROTECT_SRLG) != 0, local) != RSVP_OK)
        return RSVP_ERR;
    WIRE_SKIP(8);
    WIRE_U32(slot.mergePoint);
    WIRE_SKIP(4);
    WriteExcludedAddresses(io, psb, slot, local);
    WriteProtectedInterface(io, psb->OutIfIndex);

    bool isBandwidthProtected = (slot.protectType & RSVP_PROTECT_BANDWIDTH) != 0;
    if (isBandwidthProtected && RSVP_EncTlvDsteForBypassBind(io, psb) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_EncTlvAutoBypassBw(io, psb, isBandwidthProtected, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_EncTlvExcludeBypassSession(io, psb, local);
}

// The messages

uint32_t RSVP_EncodeFrrBindEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    const auto &request = RSVP_TemRecord<RSVP_TEM_BIND_S>(msg.data);
    RSVP_DbgSetLsp(&request.leafKey, local);
    const RSVP_LSP_NODE_S *lsp = RSVP_FindLspNode(&request.leafKey, local);
    if (!lsp)
        return RSVP_ERR;
    RSVP_PSB_S *psb = RSVP_GetPsb(lsp, &request.leafKey.subLsp, local);
    if (!psb)
        return RSVP_FAIL("can't find psb when encode apply auto event");
    if (!psb->tempBind)
        return RSVP_FAIL("can't find psb bypass info when encode apply auto event");
    const RSVP_BYPASS_INFO_S *slot = RSVP_GetBypassInfoByBindingId(psb, request.bindingId, local);
    if (!slot)
        return RSVP_ERR;

    auto write = [&](RSVP_WRITER_S &out) {
        return slot->bypassKey.destination != 0 ? RSVP_EncTlvFrrRequestExsistBypass(out, psb, local)
                                                : RSVP_EncTlvFrrRequestAuto(out, psb, *slot, local);
    };
    if (uint32_t ret = RSVP_WriteTemMsg(msg, mode, write); ret != RSVP_TEM_TOO_SHORT)
        return ret;
    uint32_t needed = RSVP_TemHeadSize(mode) + RSVP_TemDryRun(write, local);
    RSVP_TRACE(RSVP_DBG_ERROR | RSVP_DBG_FRR, "Buffer length %d not enough, set to %d", msg.size, needed);
    return RSVP_AskForTemBuffer(msg.data, needed, local);
}

uint32_t RSVP_EncodeUnBindEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    auto write = [&](RSVP_WRITER_S &out) {
        RSVP_WritePeerWordTlv(out, TLV_TEM_RSVPI_UNBIND, RSVP_TemRecord<uint32_t>(msg.data));
    };
    return RSVP_PackTemMsg(msg, mode, RSVP_DBG_FRR, write, local);
}
