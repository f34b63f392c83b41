#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_bypass.h"

#include <bit>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_basobj.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1004, "rsvp_bas_encdec_rsvphai_bypass"};

// Field lists

static void WireDouble(auto &io, auto &value)
{
    const auto bits = std::bit_cast<uint64_t>(value);
    auto high = static_cast<uint32_t>(bits >> 32);
    auto low = static_cast<uint32_t>(bits);
    WIRE_U32(high);
    WIRE_U32(low);
    if constexpr (requires { value = 0; })
        value = std::bit_cast<double>(uint64_t{high} << 32 | low);
}

static void WireBandwidth(auto &io, auto &bandwidth)
{
    WIRE_U8(bandwidth.count);
    WIRE_U8(bandwidth.lastIndex);
    WIRE_SKIP(2);
    for (auto &value : bandwidth.bandwidth)
        WireDouble(io, value);
}

// 'bypass' is a bypass tunnel or its record here. What stands between the two is written as zeros.
static constexpr size_t kOldBandwidth = 36;
static void WireBeforeBandwidth(auto &io, auto &bypass)
{
    WIRE_U32(bypass.key.destination);
    WIRE_SKIP(2);
    WIRE_U16(bypass.key.tunnelId);
    WIRE_U32(bypass.key.tunnelExtId);
    WIRE_U16(bypass.state);
    WIRE_U16(bypass.flags);
    WIRE_U8(bypass.attr.setupPriority);
    WIRE_U8(bypass.attr.holdingPriority);
    WIRE_U8(bypass.attr.hopLimit);
    WIRE_U8(bypass.attr.flags);
    WIRE_U32(bypass.attr.includeAny);
    WIRE_U32(bypass.attr.excludeAny);
    WIRE_U32(bypass.attr.includeAll);
    WIRE_U32(bypass.attr.availableCount);
    WIRE_U32(bypass.attr.ftid);
    WIRE_U32(bypass.attr.reserved);
    WIRE_U32(bypass.attr.mtu);
}
static void WireAfterBandwidth(auto &io, auto &bypass)
{
    WIRE_U32(bypass.bindSeqHigh);
    WIRE_U32(bypass.bindSeqLow);
}

// Writer

static void WriteProtIfs(RSVP_WRITER_S &io, const RSVP_BYPASS_TUNNEL_S *bypass)
{
    uint32_t count = 0;
    for ([[maybe_unused]] const RSVP_BYPASS_PROT_IF_INFO_S &protIf : bypass->protIfTree)
        count++;
    auto tlv = RSVP_BeginPeerTlv(io, RSVP_HAI_TLV_BYPASS_IFS);
    WIRE_U32(count);
    for (const RSVP_BYPASS_PROT_IF_INFO_S &protIf : bypass->protIfTree)
        WIRE_U32(protIf.ifIndex);
}

static void WriteBandwidth(RSVP_WRITER_S &out, uint16_t type, const RSVP_FRR_BW_S &bandwidth)
{
    auto tlv = RSVP_BeginPeerTlv(out, type);
    WireBandwidth(out, bandwidth);
}

void RSVP_HA_EncTlv_BypassInfo(RSVP_WRITER_S &io, const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    auto tlv = RSVP_BeginPeerTlv(io, RSVP_HAI_TLV_BYPASS);
    WireBeforeBandwidth(io, *bypass);
    WIRE_SKIP(kOldBandwidth);
    WireAfterBandwidth(io, *bypass);
    WriteProtIfs(io, bypass);
    WriteBandwidth(io, RSVP_HAI_TLV_BYPASS_BW, bypass->frrBandwidth);
    WriteBandwidth(io, RSVP_HAI_TLV_BYPASS_CFG_BW, bypass->cfgBandwidth);
    {
        auto type = RSVP_BeginPeerTlv(io, RSVP_HAI_TLV_BYPASS_CREATE_TYPE);
        WIRE_U8(bypass->attr.createType);
        WIRE_SKIP(3);
    }
    if (bypass->rro)
        RSVP_HA_EncTlv_Rro(io, bypass->rro, local);
}

// Reader

// One that comes without the bandwidth's own TLV has the high words here.
static void ReadOldBandwidth(RSVP_READER_S &io, RSVP_FRR_BW_S *bandwidth)
{
    WIRE_U8(bandwidth->count);
    WIRE_U8(bandwidth->lastIndex);
    WIRE_SKIP(2);
    for (double &value : bandwidth->bandwidth) {
        uint32_t high = 0;
        WIRE_U32(high);
        value = std::bit_cast<double>(uint64_t{high} << 32);
    }
}

static uint32_t ReadProtIfs(RSVP_READER_S io, RSVP_HA_BYPASS_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    uint32_t count = 0;
    WIRE_U32(count);
    const size_t left = RSVP_Left(io);
    if (!io.ok) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Invalid TLV length: %zu", left);
        return RSVP_HA_MALFORMED;
    }
    if (count == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Bypass tunnel protect interface NO. is zero.");
        return RSVP_OK;
    }
    if (left < count || left % count != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The number of protect[%u] interface is not divide into the length[%zu].", count,
                   left);
        return RSVP_HA_MALFORMED;
    }
    bypass->protIfs = io;
    bypass->protIfSize = static_cast<uint32_t>(left / count);
    return RSVP_OK;
}

static uint32_t ReadPart(const RSVP_PEER_TLV_S &part, RSVP_HA_BYPASS_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    switch (part.type) {
    case RSVP_HAI_TLV_BYPASS_IFS:
        return ReadProtIfs(part.value, bypass, local);
    case RSVP_HAI_TLV_BYPASS_BW:
        RSVP_ReadPadded(part.value, [=](RSVP_READER_S &in) { WireBandwidth(in, bypass->frrBandwidth); });
        return RSVP_OK;
    case RSVP_HAI_TLV_BYPASS_CFG_BW:
        RSVP_ReadPadded(part.value, [=](RSVP_READER_S &in) { WireBandwidth(in, bypass->cfgBandwidth); });
        return RSVP_OK;
    case RSVP_HAI_TLV_BYPASS_CREATE_TYPE:
        if (part.length < 4) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Invalid TLV length: %u", part.length);
            return RSVP_HA_MALFORMED;
        }
        bypass->attr.createType = *part.value.next;
        return RSVP_OK;
    case RSVP_HAI_SUB_RRO:
        if (bypass->rro) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Duplicate route of a bypass tunnel");
            return RSVP_HA_MALFORMED;
        }
        return RSVP_HA_DecTlv_Rro(part, &bypass->rro, local);
    default:
        RSVP_TRACE(RSVP_DBG_EVENT, "\r\nUnknown TLV type %d!\r\n", part.type);
        return RSVP_OK;
    }
}

uint32_t RSVP_HA_DecTlv_BackupBypass(const RSVP_PEER_TLV_S *tlv, RSVP_HA_BYPASS_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kShortest = 93;
    if (RSVP_AnyNull({tlv, bypass, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Decode Tlv backup bypass.");
    if (tlv->type != RSVP_HAI_TLV_BYPASS || tlv->length < kShortest)
        return RSVP_FAIL("Decode hai bypass tunnel failed(type = %u, length = %u).", tlv->type, tlv->length);
    *bypass = {.key = {.cType = RSVP_SESSION_P2P}};
    RSVP_READER_S in = tlv->value;
    WireBeforeBandwidth(in, *bypass);
    ReadOldBandwidth(in, &bypass->frrBandwidth);
    WireAfterBandwidth(in, *bypass);

    while (RSVP_Left(in) >= RSVP_PEER_TLV_HEAD_SIZE) {
        RSVP_PEER_TLV_S part{};
        uint32_t ret = RSVP_NextPeerTlv(in, &part) ? ReadPart(part, bypass, local) : RSVP_ERR;
        if (ret == RSVP_OK)
            continue;
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode hai bypass tunnel failed(ErrCode = %u), type is %d", ret, part.type);
        RSVP_FreeRroInfo(&bypass->rro);
        return ret;
    }
    return RSVP_OK;
}

bool RSVP_HA_NextProtIf(RSVP_HA_BYPASS_S &bypass, uint32_t *ifIndex)
{
    if (bypass.protIfSize == 0 || RSVP_Left(bypass.protIfs) == 0)
        return false;
    const RSVP_READER_S entry = RSVP_Nested(bypass.protIfs, bypass.protIfSize);
    RSVP_ReadPadded(entry, [=](RSVP_READER_S &io) { WIRE_U32(*ifIndex); });
    return bypass.protIfs.ok;
}

// Deletion

static void WireKey(auto &io, auto &key)
{
    WIRE_U32(key.destination);
    WIRE_U32(key.tunnelExtId);
    WIRE_U16(key.tunnelId);
    WIRE_SKIP(2);
}

void RSVP_HA_EncTlv_BypassDelete(RSVP_WRITER_S &out, const RSVP_SESSION_KEY_S &key, RSVP_LOCAL_DATA_S *)
{
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_BYPASS_DELETE);
    WireKey(out, key);
}

uint32_t RSVP_HA_DecTlv_BypassDelete(const RSVP_PEER_TLV_S *tlv, RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, key, local}))
        return RSVP_ERR;
    *key = {.cType = RSVP_SESSION_P2P};
    RSVP_ReadPadded(tlv->value, [=](RSVP_READER_S &in) { WireKey(in, *key); });
    return RSVP_OK;
}
