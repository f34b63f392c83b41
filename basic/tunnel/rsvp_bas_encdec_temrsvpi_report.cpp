// Encoders of the Path report, which tells the tunnel manager of the egress about a new LSP, and of the Resv report,
// which tells that of the ingress that its LSP is up. Both are written from the record that
// rsvp_bas_mmgr_tem_report took of the PSB; the RRO (RFC 3209 4.4, RFC 4561, RFC 8001) is told from ingress to egress.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"

#include <span>

#include "basic/tunnel/rsvp_bas_encdec_gmpls.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_psb.h"
#include "platform/number.h"

// Turns a queued RSVP_TEM_SIGNAL_INFO_S into the bytes of a Path or a Resv report.
// RSVP_EncodePathToTem and RSVP_EncodeResvMsgToTem take the record from the channel message and
// hand RSVP_WriteTemMsg a callback, which opens the report TLV, writes the common fields and then
// the inner TLVs that the record calls for. Sizes come from a dry run of the same encoders, so a
// field added to an encoder is counted as well. The record is only read here. The number of hops
// goes out ahead of the hops, so the counting and the filling functions must agree.
static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi_report"};

// Recorded route

static std::span<const RSVP_RRO_ENTRY_S> EntriesOf(const RSVP_RRO_INFO_S *rro)
{
    // A null RRO reads as an empty one, so the loops below need no null check of their own.
    return rro ? std::span(rro->entries, rro->count) : std::span<const RSVP_RRO_ENTRY_S>();
}

// What the other routers of the LSP have recorded.
static std::span<const RSVP_RRO_ENTRY_S> RemoteEntries(const RSVP_TEM_SIGNAL_INFO_S &info)
{
    // The Resv has come from the routers towards the egress, the Path from those towards the
    // ingress; each end therefore needs just the one RRO that reached it.
    return EntriesOf(info.lsrRole == RSVP_LSR_INGRESS ? info.resvRro : info.pathRro);
}

static bool IsEndOfLsp(const RSVP_TEM_SIGNAL_INFO_S &info)
{
    return info.lsrRole == RSVP_LSR_INGRESS || info.lsrRole == RSVP_LSR_EGRESS;
}

// The bounds check is part of the test, so callers may ask about index + 1 at the last entry.
static bool IsLabelAt(std::span<const RSVP_RRO_ENTRY_S> entries, size_t index)
{
    return index < entries.size() && entries[index].type == RSVP_SUBOBJ_LABEL;
}

// The hop of the address at 'index', with the label that follows it.
static RSVP_TEM_HOP_S HopAt(std::span<const RSVP_RRO_ENTRY_S> entries, size_t index)
{
    const RSVP_RRO_ENTRY_S &entry = entries[index];
    // Only an entry directly behind the address counts as its label; with anything else there the
    // hop is told with RSVP_NONE.
    return {.isNodeId = (entry.flags & RSVP_RRO_NODE_ID) != 0,
            .address = entry.address,
            .prefixLength = entry.prefixLength,
            .label = IsLabelAt(entries, index + 1) ? entries[index + 1].label : RSVP_NONE,
            .flags = entry.flags};
}

// Keeps the stored order of the Resv RRO. Address A, label 100, address B becomes two hops: A with
// label 100 and B with RSVP_NONE.
uint32_t RSVP_FillRsbRroHopForTem(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *resvRro)
{
    auto entries = EntriesOf(resvRro);
    for (size_t i = 0; i < entries.size(); i++) {
        // A label behind an address is consumed together with it below, so a label met here has no
        // address directly in front of it. Hops already written stay in the writer; the caller has
        // to give up the report.
        if (IsLabelAt(entries, i)) // of no address
            return RSVP_ERR;
        if (entries[i].type != RSVP_SUBOBJ_IPV4)
            continue;
        RSVP_TEM_HOP_S hop = HopAt(entries, i);
        if ((hop.flags & RSVP_TEM_RRO_INCOMING) != 0)
            hop.mark = RSVP_TEM_HOP_INCOMING;
        RSVP_WireTemHop(out, hop);
        // Steps over the label that HopAt has just used; without this the next round would take it
        // for a stray one and fail.
        if (IsLabelAt(entries, i + 1))
            i++;
    }
    return RSVP_OK;
}

// Each router puts itself in front of the RRO of a Path, so the ingress is its last entry.
uint32_t RSVP_FillPsbRroHopForTem(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *pathRro)
{
    auto entries = EntriesOf(pathRro);
    // Going backwards tells the ingress first. The test comes before the decrement takes effect in
    // the body, so i runs from size - 1 to 0 and an empty RRO is never indexed. Address B, label
    // 20, address A, label 10 goes out as A with 10, then B with 20.
    for (size_t i = entries.size(); i-- > 0;) {
        // Walking backwards, a label is met before its address. It is refused if it is the very
        // first entry or if another label follows it, as two labels cannot share one address.
        if (IsLabelAt(entries, i) && (i == 0 || IsLabelAt(entries, i + 1)))
            return RSVP_ERR;
        // A well-formed label is passed over here as well; HopAt picks it up once the loop reaches
        // the address in front of it.
        if (entries[i].type != RSVP_SUBOBJ_IPV4)
            continue;
        RSVP_TEM_HOP_S hop = HopAt(entries, i);
        // In a Path RRO the label itself marks the incoming side, whereas the Resv variant goes by
        // a flag of the entry.
        if (IsLabelAt(entries, i + 1))
            hop.mark = RSVP_TEM_HOP_INCOMING;
        RSVP_WireTemHop(out, hop);
    }
    return RSVP_OK;
}

// Writes one hop on the ingress and two on the egress. RSVP_CalRroInfoNodeNum has these numbers
// built in, so a hop added here must be added there too.
void RSVP_FillLocalRroHopForTem(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kHost = 32;
    if (info.lsrRole == RSVP_LSR_INGRESS) {
        bool isRepaired = (info.frrInUseFlags & RSVP_FRR_PLR_IN_USE) != 0;
        // A repair in use counts as protection even if the availability flag is not set. With
        // neither, the hop is told with flags 0, whatever else rroFlags holds.
        bool isProtected = isRepaired || (info.rroFlags & RSVP_RRO_PROTECTION_AVAILABLE) != 0;
        const RSVP_TEM_HOP_S outgoing{.mark = RSVP_TEM_HOP_OUTGOING,
                                      .address = isRepaired ? info.plrOutIfAddr : info.outIfAddr,
                                      .prefixLength = kHost,
                                      .label = RSVP_NONE,
                                      .flags = isProtected ? info.rroFlags : 0u};
        RSVP_WireTemHop(out, outgoing);
    } else if (info.lsrRole == RSVP_LSR_EGRESS) {
        // The interface comes before the node ID, which ends the route; the node hop has neither a
        // mark nor a label.
        const RSVP_TEM_HOP_S incoming{
            .mark = RSVP_TEM_HOP_INCOMING, .address = info.inIfAddr, .prefixLength = kHost, .label = info.inLabel};
        const RSVP_TEM_HOP_S node{.isNodeId = 1, .address = local->LsrId, .prefixLength = kHost, .label = RSVP_NONE};
        RSVP_WireTemHop(out, incoming);
        RSVP_WireTemHop(out, node);
    } else {
        RSVP_ASSERT("own hops in role %u", info.lsrRole);
    }
}

// Must give exactly the number of hops that the fill functions write after it. On the ingress, a
// Resv RRO of address, label, address gives 1 + 2 = 3.
uint32_t RSVP_CalRroInfoNodeNum(const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    if (!IsEndOfLsp(info)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Lsr role independent in dyn: %c", static_cast<char>(info.lsrRole));
        return 0;
    }
    uint32_t count = info.lsrRole == RSVP_LSR_INGRESS ? 1 : 2; // this router's own
    // Labels are not counted, since each travels inside the hop of its address; SRLG entries have
    // a TLV of their own.
    for (const RSVP_RRO_ENTRY_S &entry : RemoteEntries(info))
        if (entry.type == RSVP_SUBOBJ_IPV4)
            count++;
    return count;
}

// The value is the count and then six 32-bit words for each hop: three hops take 4 + 3 * 24 = 76
// bytes. The WIRE_ macros are given no stream, which is why functions that use them call theirs
// 'io'.
uint32_t RSVP_EncTlvRroHop(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_RRO_HOP);
    WIRE_U32(RSVP_CalRroInfoNodeNum(info, local));
    switch (info.lsrRole) {
    // This router is the start of the route, so its own hop precedes those of the Resv.
    case RSVP_LSR_INGRESS:
        RSVP_FillLocalRroHopForTem(io, info, local);
        return RSVP_FillRsbRroHopForTem(io, info.resvRro);
    case RSVP_LSR_EGRESS:
        // Here it is the end, so its own hops come last, and only if the Path RRO could be
        // described.
        if (RSVP_FillPsbRroHopForTem(io, info.pathRro) != RSVP_OK)
            return RSVP_ERR;
        RSVP_FillLocalRroHopForTem(io, info, local);
        return RSVP_OK;
    // Leaves a TLV with a count of 0 and no hops, which agrees with RSVP_CalRroInfoNodeNum for
    // such a role. In WriteRecordedRoute the SRLG encoder then refuses the same role, so the
    // report fails after all.
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "UNKNOWN Lsr role: %c\r\n", static_cast<char>(info.lsrRole));
        return RSVP_OK;
    }
}

// Entries of other types, and SRLG entries without an array, yield nothing. Counting and writing
// both go through here and so cannot differ.
static std::span<const uint32_t> SrlgsOf(const RSVP_RRO_ENTRY_S &entry)
{
    bool hasSrlgs = entry.type == RSVP_SUBOBJ_SRLG && entry.srlg;
    return hasSrlgs ? std::span<const uint32_t>(entry.srlg, entry.srlgCount) : std::span<const uint32_t>();
}

uint32_t RSVP_CalRroInfoSrlgNum(const RSVP_TEM_SIGNAL_INFO_S &info)
{
    size_t count = 0;
    // Values are not compared with each other: an SRLG that two routers recorded is counted, and
    // told, twice.
    for (const RSVP_RRO_ENTRY_S &entry : RemoteEntries(info))
        count += SrlgsOf(entry).size();
    return static_cast<uint32_t>(count);
}

uint32_t RSVP_EncTlvRroSrlg(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info)
{
    if (!IsEndOfLsp(info))
        return RSVP_ERR;
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_SRLG);
    WIRE_U8(RSVP_CalRroInfoSrlgNum(info)); // beyond 255 only the length tells
    WIRE_SKIP(3);
    for (const RSVP_RRO_ENTRY_S &entry : RemoteEntries(info))
        for (uint32_t srlg : SrlgsOf(entry))
            WIRE_U32(srlg);
    return RSVP_OK;
}

// Without an RRO in the mask neither TLV is written, and that is a success. With one, both are
// written, the SRLG TLV even if its count is 0.
static uint32_t WriteRecordedRoute(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsPresent(&info, RSVP_HAS_RRO))
        return RSVP_OK;
    if (RSVP_EncTlvRroHop(out, info, local) != RSVP_OK)
        return RSVP_FAIL("Encode Rro Hop error\r\n");
    if (RSVP_EncTlvRroSrlg(out, info) != RSVP_OK)
        return RSVP_FAIL("Encode Rro Srlg error\r\n");
    return RSVP_OK;
}

// P2MP

void RSVP_TEMRSVPI_EncTlvS2lSubLSPByPsbKey(RSVP_WRITER_S &out, const RSVP_S2L_SUB_LSP_KEY_S &key)
{
    RSVP_WritePeerWordTlv(out, TLV_TEM_RSVPI_S2L_SUB_LSP, key.leafDest);
}

// Only names the leaf. RSVP_TEMRSVPI_EncTlvSubGroupID has the same framing but puts the recorded
// route into the leaf's TLV.
void RSVP_TEMRSVPI_EncTlvSubGroupIDByPsbKey(RSVP_WRITER_S &out, const RSVP_S2L_SUB_LSP_KEY_S &key)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_SUB_GROUP);
    RSVP_WireTemSubGroup(out, key);
    RSVP_TEMRSVPI_EncTlvS2lSubLSPByPsbKey(out, key);
}

uint32_t RSVP_TEMRSVPI_EncTlvS2lSubLSP(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_S2L_SUB_LSP);
    WIRE_U32(info.leafKey.subLsp.leafDest);
    if (WriteRecordedRoute(io, info, local) != RSVP_OK)
        return RSVP_ERR;
    // The leaf's own status, apart from gmplsAdminStatus. It hangs on info.reportKind, so a record
    // for a Resv report must have that field set, whichever encoder is called.
    if (info.lspAdminStatus != 0 && info.reportKind == RSVP_MSG_RESV)
        RSVP_EncTlvGmplsAdminStatus(io, info.lspAdminStatus);
    return RSVP_OK;
}

uint32_t RSVP_TEMRSVPI_EncTlvSubGroupID(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info,
                                        RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_SUB_GROUP);
    RSVP_WireTemSubGroup(out, info.leafKey.subLsp);
    return RSVP_TEMRSVPI_EncTlvS2lSubLSP(out, info, local);
}

// The other parts

void RSVP_EncTlvReportCommAttr(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info, uint8_t reportKind,
                               RSVP_LOCAL_DATA_S *local)
{
    // These fields have no TLV header of their own; they open the value of the report and must
    // stay ahead of its inner TLVs.
    RSVP_WriteTemLspKey(io, info.leafKey, local);
    WIRE_SKIP(8);
    WIRE_U32(reportKind == RSVP_MSG_PATH ? info.inIfIndex : info.outIfIndex);
    WIRE_U32(info.mtu);
    WIRE_U32(info.upTime);
    // The parameter decides here, not info.reportKind. A Path goes on with the LSP type and its
    // padding, 4 bytes more than a Resv.
    if (reportKind != RSVP_MSG_PATH)
        return;
    uint32_t lspType = 0;
    if (RSVP_IsPresent(&info, RSVP_HAS_LSP_TYPE)) {
        lspType = info.lspType;
        RSVP_TRACE(RSVP_DBG_PATH, "lsp type :%u", lspType);
    }
    WIRE_U8(lspType);
    WIRE_SKIP(3);
}

// An absent attribute gives an all-zero one instead of an error, so that the TLV can be written in
// every Path report.
RSVP_SESSION_ATTR_S RSVP_FillSessionAttrForTem(const RSVP_TEM_SIGNAL_INFO_S &info)
{
    if (!RSVP_IsPresent(&info, RSVP_HAS_SESSION_ATTRIBUTE))
        return {};
    RSVP_SESSION_ATTR_S attr = info.sessionAttr.head;
    // The three affinity masks belong to that C-Type alone; for another one they are cleared so
    // that no leftovers are told.
    if (attr.cType != RSVP_ATTRIBUTE_AFFINITY)
        attr.includeAny = attr.includeAll = attr.excludeAny = 0;
    return attr;
}

void RSVP_EncTlvReportSessionAttr(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info)
{
    const RSVP_SESSION_ATTR_S attr = RSVP_FillSessionAttrForTem(info);
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_SESSION_ATTR);
    RSVP_WireTemSessionAttr(out, attr);
    // The length is taken from 'attr', not from the record: if the attribute is absent it is 0 and
    // no byte of the stored name goes out.
    RSVP_WireBytes(out, "name", info.sessionAttr.name, attr.nameLength);
    RSVP_WireSkip(out, RSVP_TemNamePadding(attr));
}

// Only the class types in the mask get a word, in ascending order. With mask 0x05 the words are
// kbps[0] and kbps[2], so a reader needs the mask to place them.
void RSVP_WriteTemBandwidths(RSVP_WRITER_S &io, uint16_t tlvType, const RSVP_TEM_BANDWIDTHS_S &bandwidths)
{
    auto tlv = RSVP_BeginPeerTlv(io, tlvType);
    RSVP_WireTemClassTypeMask(io, bandwidths.mask);
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++)
        if ((bandwidths.mask >> ct & 1) != 0)
            WIRE_U32(bandwidths.kbps[ct]);
}

uint32_t RSVP_TemKbps(float bytesPerSecond)
{
    // Screens the value before it is converted, since converting a float that does not fit an
    // integer is undefined in C++.
    bool isNumber = ZIB_FPCLASSIFY_Check(bytesPerSecond, RSVP_BYTES_PER_KBIT) == 0;
    return isNumber ? ZIB_Float2Uint32(bytesPerSecond / RSVP_BYTES_PER_KBIT) : 0;
}

void RSVP_EncTlvDste(RSVP_WRITER_S &out, const RSVP_CLASSTYPE_S &classType)
{
    // Has to start from zero, because RSVP_AddTemBandwidth ORs into the mask. If every class type
    // comes to 0 kbit/s the TLV is still written, with an empty mask.
    RSVP_TEM_BANDWIDTHS_S bandwidths{};
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++)
        if (uint32_t kbps = RSVP_TemKbps(classType.bandwidth[ct]); kbps != 0)
            RSVP_AddTemBandwidth(bandwidths, ct, kbps);
    RSVP_WriteTemBandwidths(out, TEM_RSVPI_DSTE_BANDWIDTH, bandwidths);
}

void RSVP_EncTlvPathCheck(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info)
{
    const RSVP_PATH_CHECK_S check{info.pathCheckLeft, info.pathCheckRight, static_cast<uint8_t>(info.lspType)};
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_PATH_CHECK);
    RSVP_WireTemPathCheck(out, check);
}

// The reports

static bool IsP2mp(const RSVP_TEM_SIGNAL_INFO_S &info)
{
    return info.leafKey.cType == RSVP_SESSION_P2MP;
}

static bool IsGmpls(const RSVP_TEM_SIGNAL_INFO_S &info)
{
    return (info.leafKey.flags & RSVP_SESSION_GMPLS) != 0;
}

// Needs both a GMPLS session and the object in the mask; either alone writes nothing.
static void WriteGmplsAdminStatus(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info)
{
    if (IsGmpls(info) && RSVP_IsPresent(&info, RSVP_HAS_ADMIN_STATUS))
        RSVP_EncTlvGmplsAdminStatus(out, info.gmplsAdminStatus);
}

// The order of the parts is the layout of the report. The recorded route has two places: directly
// in the report ahead of the bandwidths for a point-to-point LSP, and inside the leaf's TLV after
// them for P2MP.
uint32_t RSVP_EncTlvSubPath(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_EncTlvReportCommAttr(out, info, RSVP_MSG_PATH, local);
    RSVP_EncTlvReportSessionAttr(out, info);
    if (!IsP2mp(info) && WriteRecordedRoute(out, info, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_EncTlvDste(out, info.classType);
    if (IsP2mp(info) && RSVP_TEMRSVPI_EncTlvSubGroupID(out, info, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_IsPresent(&info, RSVP_HAS_PROTECTION))
        RSVP_EncTlvGmplsProtection(out, info.protection);
    if (RSVP_IsPresent(&info, RSVP_HAS_PATH_CHECK))
        RSVP_EncTlvPathCheck(out, info);
    // These two hang on the session alone; unlike the protection and the path check they are not
    // looked up in the mask.
    if (IsGmpls(info)) {
        RSVP_EncTlvGmplsLabelRequest(out, info.labelRequest);
        RSVP_EncTlvGmplsUpstreamLabel(out, info.upstreamLabel);
    }
    WriteGmplsAdminStatus(out, info);
    return RSVP_OK;
}

uint32_t RSVP_EncTlvSubResv(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_EncTlvReportCommAttr(out, info, RSVP_MSG_RESV, local);
    uint32_t ret =
        IsP2mp(info) ? RSVP_TEMRSVPI_EncTlvSubGroupID(out, info, local) : WriteRecordedRoute(out, info, local);
    // Written even if the route failed; 'ret' keeps that failure, and the caller turns it into an
    // error.
    WriteGmplsAdminStatus(out, info);
    return ret;
}

uint32_t RSVP_EncTlvPathReport(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_TEM_SIGNAL_INFO_S &info,
                               RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, tlvType);
    return RSVP_EncTlvSubPath(out, info, local) == RSVP_OK ? RSVP_OK : RSVP_FAIL("Encode Sub Path error\r\n");
}

uint32_t RSVP_EncTlvResvReport(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_TEM_SIGNAL_INFO_S &info,
                               RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, tlvType);
    return RSVP_EncTlvSubResv(out, info, local) == RSVP_OK ? RSVP_OK : RSVP_FAIL("Encode Sub Resv error\r\n");
}

// Only TLV_TEM_RSVPI_PATH_REPORT selects the Path encoder; any other type is measured as a Resv
// report. The encoder's result is dropped, so for a record it refuses this is the size up to where
// it stopped.
static uint32_t TlvSize(const RSVP_TEM_SIGNAL_INFO_S &info, uint16_t tlvType, RSVP_LOCAL_DATA_S *local)
{
    auto encode = tlvType == TLV_TEM_RSVPI_PATH_REPORT ? RSVP_EncTlvPathReport : RSVP_EncTlvResvReport;
    return RSVP_TemDryRun([&](RSVP_WRITER_S &out) { encode(out, tlvType, info, local); }, local);
}

// With an empty mask and no RROs the optional parts drop out, which leaves what a report has at
// the least.
static constexpr RSVP_TEM_SIGNAL_INFO_S kShortestReport{};

uint32_t RSVP_PreCalcDynPartSize(const RSVP_TEM_SIGNAL_INFO_S &info, uint16_t tlvType, RSVP_LOCAL_DATA_S *local)
{
    // Both runs contain the fixed fields and the headers of the TLVs that are always there, so
    // these cancel out.
    return TlvSize(info, tlvType, local) - TlvSize(kShortestReport, tlvType, local);
}

uint32_t RSVP_CalcPathReportSize(const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_PEER_HEAD_SIZE + TlvSize(info, TLV_TEM_RSVPI_PATH_REPORT, local);
}

uint32_t RSVP_EncodePathToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    const auto &info = RSVP_TemRecord<RSVP_TEM_SIGNAL_INFO_S>(msg.data);
    uint32_t ret = RSVP_WriteTemMsg(
        msg, mode, [&](RSVP_WRITER_S &out) { return RSVP_EncTlvPathReport(out, RSVP_OpTlvType(msg.op), info, local); });
    // Tested ahead of the general failure, because the buffer is refused with the size it would
    // have needed.
    if (ret == RSVP_TEM_TOO_SHORT) {
        // RSVP_CalcPathReportSize includes a peer header, while this message may have another head
        // depending on 'mode'; the one is taken off and the other added.
        uint32_t needed = RSVP_CalcPathReportSize(info, local) - RSVP_PEER_HEAD_SIZE + RSVP_TemHeadSize(mode);
        return RSVP_RefuseShortTemBuffer(msg, needed, RSVP_DBG_PATH, local);
    }
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Failed to Encode Path message(msgType = %u)", RSVP_OpMsgType(msg.op));
}

uint32_t RSVP_EncodeResvMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    const auto &info = RSVP_TemRecord<RSVP_TEM_SIGNAL_INFO_S>(msg.data);
    uint32_t ret = RSVP_WriteTemMsg(
        msg, mode, [&](RSVP_WRITER_S &out) { return RSVP_EncTlvResvReport(out, RSVP_OpTlvType(msg.op), info, local); });
    if (ret == RSVP_TEM_TOO_SHORT) {
        // The same sum as for a Path, built directly from the head and the TLV. The type is fixed,
        // as another type in the header would not change the length.
        uint32_t needed = RSVP_TemHeadSize(mode) + TlvSize(info, TLV_TEM_RSVPI_RESV_REPORT, local);
        return RSVP_RefuseShortTemBuffer(msg, needed, RSVP_DBG_RESV, local);
    }
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Failed to Encode msg(msgType = %u)", RSVP_OpMsgType(msg.op));
}
