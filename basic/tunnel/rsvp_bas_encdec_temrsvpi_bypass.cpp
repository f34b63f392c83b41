// Decoder of the tunnel manager's report of one bypass tunnel (RFC 4090 3.2): session and attributes, then sub-TLVs
// with its bandwidths, its recorded route and the interfaces that it protects. rsvp_sch_temrsvpi_frr applies it.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bypass.h"

#include "basic/model/rsvp_bas_data_del.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "basic/tunnel/rsvp_bas_tem.h"
#include "include/rsvp_log.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi_bypass"};

// Bandwidths

static void SetBandwidth(RSVP_FRR_BW_S &record, uint8_t classType, int64_t kbps)
{
    record.bandwidth[classType] = double{RSVP_BYTES_PER_KBIT} * static_cast<double>(kbps);
    if (kbps == 0)
        return;
    record.count++;
    record.lastIndex = classType;
}

uint32_t RSVP_DecTlvFrrDsteBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    RSVP_READER_S in = tlv.value;
    uint8_t mask;
    RSVP_WireTemClassTypeMask(in, mask);
    if (!in.ok)
        return RSVP_FAIL("Dec TLV- TEM_RSVPI_DSTE_BANDWIDTH failed(type = %u, length = %u).", tlv.type, tlv.length);
    if (mask == 0)
        return RSVP_OK;
    uint32_t count = RSVP_CountDsteNumber(mask, local);
    auto entrySize = static_cast<uint8_t>(RSVP_Left(in) / count);
    if (entrySize < sizeof(uint32_t))
        return RSVP_FAIL("Invalid DsteBandwidth length:%d.", entrySize);

    report->frrBandwidth = {};
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++)
        if ((mask >> ct & 1) != 0)
            SetBandwidth(report->frrBandwidth, ct, RSVP_ReadTemWord(RSVP_Nested(in, entrySize)));
    report->frrBandwidth.count = static_cast<uint8_t>(count); // also those of 0 kbit/s
    return RSVP_OK;
}

// Eight values of 64 bits. False when the value is too short.
static bool ReadBandwidths(RSVP_READER_S io, RSVP_FRR_BW_S &record)
{
    record = {};
    WIRE_SKIP(4);
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++) {
        uint64_t high;
        uint64_t low;
        WIRE_U32(high);
        WIRE_U32(low);
        SetBandwidth(record, ct, static_cast<int64_t>(high << 32 | low));
    }
    return io.ok;
}

uint32_t RSVP_DecTlvFrrBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    if (!ReadBandwidths(tlv.value, report->frrBandwidth))
        return RSVP_FAIL("Dec TLV_TEM_RSVPI_FRR_BANDWIDTH failed(type = %u, length = %u).", tlv.type, tlv.length);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvFrrCfgBandWidth(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    if (!ReadBandwidths(tlv.value, report->cfgBandwidth))
        return RSVP_FAIL("BYPASS_ATTR:Dec TLV_TEM_RSVPI_FRR_CFG_BANDWIDTH failed(type = %u, length = %u).", tlv.type,
                         tlv.length);
    for (uint32_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++)
        RSVP_TRACE(RSVP_DBG_ERROR, "BYPASS_ATTR:RSVP decode bypass cfg bandwith:%f, llCt:%u.",
                   report->cfgBandwidth.bandwidth[ct], ct);
    return RSVP_OK;
}

// Recorded route

static void DecodeHop(const RSVP_READER_S &value, RSVP_RRO_ENTRY_S &entry)
{
    RSVP_TEM_HOP_S hop;
    RSVP_ReadPadded(value, [&](auto &io) { RSVP_WireTemHop(io, hop); });
    entry.type = RSVP_SUBOBJ_IPV4;
    if (hop.isNodeId != 0)
        entry.flags |= RSVP_RRO_NODE_ID;
    if (hop.mark != 0)
        entry.flags |= RSVP_TEM_RRO_INCOMING;
    entry.address = hop.address;
    entry.prefixLength = hop.prefixLength;
}

uint32_t RSVP_DecTlvRroHop(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    RSVP_READER_S io = tlv.value;
    uint32_t count;
    WIRE_U32(count);
    if (!io.ok)
        return RSVP_TEM_REFUSE("Dec TLV- TLV_TEM_RSVPI_RRO_HOP_S failed(type = %u, length = %u).", tlv.type,
                               tlv.length);
    if (count == 0)
        return RSVP_TEM_REFUSE("Error: RroHopNum can't be zero.");
    size_t hopSize = RSVP_Left(io) / count;
    if (hopSize == 0 || RSVP_Left(io) % count != 0) // hops of no size would let any count through
        return RSVP_TEM_REFUSE("The length of TLV is not right(%u) when dec rro hop tlv.\r\n", tlv.length);

    auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_FRR, count, local);
    if (!rro)
        return RSVP_ERR;
    for (uint32_t i = 0; i < count; i++)
        DecodeHop(RSVP_Nested(io, hopSize), rro->entries[i]);
    RSVP_FreeRroInfo(&report->rro);
    report->rro = rro;
    return RSVP_OK;
}

// Protected interfaces

uint32_t RSVP_DecTlvProtIntfCheck(const RSVP_PEER_TLV_S &tlv, uint32_t *count, RSVP_READER_S *entries,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({count, entries, local}))
        return RSVP_ERR;
    if (!tlv.value.ok)
        return RSVP_TEM_REFUSE("Dec TLV- TEM_RSVPI_BYPASS_PROTECTED_INTERFACE failed(type = %u, length = %u).",
                               tlv.type, tlv.length);
    RSVP_READER_S io = tlv.value;
    WIRE_U16(*count);
    WIRE_SKIP(2);
    if (*count == 0)
        return RSVP_TEM_REFUSE("Error:ProtectedIfNum can't be zero.");
    uint32_t needed = *count * uint32_t{sizeof(uint32_t)};
    if (RSVP_Left(io) < needed)
        return RSVP_TEM_REFUSE("Length is not Enough(%u < %u).\r\n", tlv.length, needed);
    *entries = io;
    return RSVP_OK;
}

uint32_t RSVP_DecTlvProtIntf(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    uint32_t count;
    RSVP_READER_S entries;
    if (uint32_t ret = RSVP_DecTlvProtIntfCheck(tlv, &count, &entries, local); ret != RSVP_OK)
        return ret;
    auto *ifIndexes = RSVP_NewArray<uint32_t>(RSVP_MEM_FRR, count, local);
    if (!ifIndexes)
        return RSVP_NO_MEMORY;

    size_t entrySize = RSVP_Left(entries) / count;
    for (uint32_t i = 0; i < count; i++)
        ifIndexes[i] = RSVP_ReadTemWord(RSVP_Nested(entries, entrySize));
    RSVP_Free(&report->protIfs, local);
    report->protIfs = ifIndexes;
    report->protIfCount = count;
    return RSVP_OK;
}

// The whole report

uint32_t RSVP_DecTlvBypassInfoExt(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    if (tlv.type == TLV_TEM_RSVPI_FRR_CFG_BANDWIDTH)
        return RSVP_DecTlvFrrCfgBandWidth(tlv, report, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "\r\nUnknown TLV type %d!\r\n", tlv.type);
    return tlv.value.ok ? RSVP_OK : RSVP_FAIL("Wrong pkt! Type is %d \r\n", tlv.type);
}

static uint32_t DecodeSubTlv(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    switch (tlv.type) {
    case TEM_RSVPI_DSTE_BANDWIDTH:
        return RSVP_DecTlvFrrDsteBandWidth(tlv, report, local);
    case TLV_TEM_RSVPI_RRO_HOP:
        return RSVP_DecTlvRroHop(tlv, report, local);
    case TEM_RSVPI_BYPASS_PROTECTED_INTERFACE:
        return RSVP_DecTlvProtIntf(tlv, report, local);
    case TLV_TEM_RSVPI_FRR_BANDWIDTH:
        return RSVP_DecTlvFrrBandWidth(tlv, report, local);
    default:
        return RSVP_DecTlvBypassInfoExt(tlv, report, local);
    }
}

static void WireBypassAttr(auto &io, auto &attr)
{
    WIRE_U8(attr.setupPriority);
    WIRE_U8(attr.holdingPriority);
    WIRE_U8(attr.hopLimit);
    WIRE_U8(attr.flags);
    WIRE_SKIP(4);
    WIRE_U32(attr.includeAny);
    WIRE_U32(attr.excludeAny);
    WIRE_U32(attr.includeAll);
    WIRE_U32(attr.availableCount);
    WIRE_U32(attr.ftid);
    WIRE_U32(attr.reserved);
    WIRE_U32(attr.mtu);
    WIRE_U8(attr.notifyFlags);
    WIRE_U8(attr.createType);
    WIRE_SKIP(2);
}

uint32_t RSVP_DecTlvBypassInfo(const RSVP_PEER_TLV_S &tlv, RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    RSVP_READER_S in = tlv.value;
    RSVP_WireTemBypassSession(in, report->key);
    WireBypassAttr(in, report->attr);
    if (!in.ok)
        return RSVP_FAIL("Dec TLV- TEM_RSVPI_BYPASS_INFO failed.Invalid TLV length:%u.\r\n", tlv.length);
    if (report->key.cType != RSVP_SESSION_P2P)
        return RSVP_FAIL("Dec TLV- TEM_RSVPI_BYPASS_INFO failed.Invalid Session Ctype.\r\n");
    RSVP_DbgSetSession(&report->key, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:RSVP decode bypass create type :%u.", report->attr.createType);

    while (RSVP_Left(in) != 0) {
        RSVP_PEER_TLV_S sub{};
        RSVP_NextPeerTlv(in, &sub); // one that does not fit is refused by its decoder
        if (uint32_t ret = DecodeSubTlv(sub, report, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Decode TLV_TEM_RSVPI_BYPASS_INFO failed(ErrCode = %u).\r\n", ret);
            return ret;
        }
    }
    return RSVP_OK;
}
