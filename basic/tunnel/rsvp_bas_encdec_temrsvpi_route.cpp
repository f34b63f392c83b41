// The routes of a create request become the ERO (RFC 3209 4.3, RFC 3473 5.1, RFC 5553) and the XRO (RFC 4874) of its
// Path. A list of hops tells their number, not their size: a hop may be longer or shorter than the fields known here.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_route.h"

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_msg.h"

// Decodes the hop lists of a create request into newly allocated routes and puts these in the
// caller's pointer. The plain ERO and the XRO share ReadHopList, which checks the list and works
// out the size of a hop; the generalized ERO is walked twice instead, once to count its TLVs and
// once to decode them. An ERO gets one entry more than was sent, for this router; an XRO does not.
// The old route is freed only once the new one is complete.
static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi_route"};

// Any other value of the flag on the wire means a strict hop.
static constexpr uint8_t kLoose = 1;

// Result of ReadHopList: 'hops' stands at the first hop, and 'count' is not zero. All of it is
// meaningful only if RSVP_OK was returned.
struct HOP_LIST_S {
    RSVP_READER_S hops;
    uint16_t count;
    uint32_t hopSize;
};

// 'name' is "Ero" or "Xro".
static uint32_t ReadHopList(const RSVP_PEER_TLV_S &tlv, const char *name, uint32_t shortestHop, HOP_LIST_S &list,
                            RSVP_LOCAL_DATA_S *local)
{
    // A copy, so the TLV's own reader does not move.
    RSVP_READER_S io = tlv.value;
    WIRE_SKIP(2);
    WIRE_U16(list.count);
    if (!io.ok)
        return RSVP_TEM_REFUSE("Invalid TLV length:%u", tlv.length);
    // Must come before the division below, which would otherwise be by zero.
    if (list.count == 0)
        return RSVP_TEM_REFUSE("Error:%sHopNum can't be zero.", name);
    auto region = static_cast<uint32_t>(RSVP_Left(io));
    // The hops have to be of equal size: 36 bytes for 3 hops make 12 each, while 36 bytes for 5
    // hops are refused.
    if (region % list.count != 0)
        return RSVP_TEM_REFUSE("The number of %sHop [%u] is not divide into the length[%u].", name, list.count, region);
    list.hops = io;
    list.hopSize = region / list.count;
    // Also catches a count without any hops behind it: 0 bytes divide evenly by every count and
    // give a hop size of 0.
    return list.hopSize < shortestHop ? RSVP_TEM_MALFORMED : RSVP_OK;
}

// Explicit route

void RSVP_DecTlvEroIpAddr(const RSVP_READER_S &hop, RSVP_ERO_ENTRY_S &entry)
{
    uint8_t looseFlag;
    // The fields take 12 bytes, but RSVP_DecTlvEroHop accepts hops from 4 bytes on, so the address
    // and the prefix may be missing from the input.
    RSVP_ReadPadded(hop, [&](auto &io) {
        WIRE_U8(looseFlag);
        WIRE_SKIP(3);
        WIRE_U32(entry.address);
        WIRE_U32(entry.prefixLength);
    });
    // In an ERO entry looseness is part of the type, so code that compares the type must reckon
    // with the added bit.
    entry.type = looseFlag == kLoose ? RSVP_SUBOBJ_IPV4 | RSVP_SUBOBJ_LOOSE : RSVP_SUBOBJ_IPV4;
}

void RSVP_DecTlvEroLabel(const RSVP_READER_S &hop, RSVP_ERO_ENTRY_S &entry)
{
    entry.type = RSVP_SUBOBJ_LABEL;
    RSVP_ReadPadded(hop, [&](auto &io) {
        WIRE_U8(entry.labelFlags);
        WIRE_U8(entry.labelCType);
        WIRE_SKIP(2);
        WIRE_U32(entry.label);
    });
}

void RSVP_DecTlvEroPathKey(const RSVP_READER_S &hop, RSVP_ERO_ENTRY_S &entry)
{
    entry.type = RSVP_SUBOBJ_PATH_KEY;
    RSVP_ReadPadded(hop, [&](auto &io) {
        WIRE_U16(entry.pathKey);
        WIRE_SKIP(2);
        WIRE_U32(entry.pceId);
    });
}

// With this router as its first hop, and room for 'count' more.
static RSVP_ERO_INFO_S *NewEro(uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kHostPrefix = 32;
    // One more entry than hops; decoded hops therefore start at index 1.
    auto *ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, count + 1, local);
    if (!ero) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Memory shortage.");
        return nullptr;
    }
    ero->entries[0].type = RSVP_SUBOBJ_IPV4;
    ero->entries[0].address = local->LsrId;
    ero->entries[0].prefixLength = kHostPrefix;
    return ero;
}

uint32_t RSVP_AddEroHopInMsg(RSVP_ERO_INFO_S **ero, RSVP_READER_S hops, uint32_t hopSize, uint32_t count,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ero, local}))
        return RSVP_ERR;
    // Keeps count + 1 from wrapping and the size of that many entries within 32 bits. The TLV's
    // own count has 16 bits; this is for callers that pass another.
    if (count >= UINT32_MAX / sizeof(RSVP_ERO_ENTRY_S))
        return RSVP_FAIL("No ero info in creat lsp message");
    RSVP_ERO_INFO_S *route = NewEro(count, local);
    if (!route)
        return RSVP_ERR;
    for (uint32_t i = 1; i <= count; i++)
        RSVP_DecTlvEroIpAddr(RSVP_Nested(hops, hopSize), route->entries[i]);
    RSVP_Free(ero, local);
    *ero = route;
    return RSVP_OK;
}

uint32_t RSVP_DecTlvEroHop(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_INFO_S **ero, RSVP_LOCAL_DATA_S *local)
{
    // Just the loose flag and its padding.
    constexpr uint32_t kShortestHop = 4;
    if (RSVP_AnyNull({ero, local}))
        return RSVP_ERR;
    HOP_LIST_S list;
    if (uint32_t ret = ReadHopList(tlv, "Ero", kShortestHop, list, local); ret != RSVP_OK)
        return ret;
    return RSVP_AddEroHopInMsg(ero, list.hops, list.hopSize, list.count, local);
}

// First of two passes over the same bytes; it also counts types that DecodeGenHop will not know.
// The reader is passed by value, so the caller can start again from the front.
uint32_t RSVP_GetGenEroNum(RSVP_READER_S hops)
{
    uint32_t count = 0;
    for (RSVP_PEER_TLV_S hop; RSVP_NextPeerTlv(hops, &hop);)
        count++;
    return hops.ok ? count : 0;
}

static bool DecodeGenHop(const RSVP_PEER_TLV_S &hop, RSVP_ERO_ENTRY_S &entry, RSVP_LOCAL_DATA_S *local)
{
    switch (hop.type) {
    case TLV_TEM_RSVPI_ERO_HOP:
        RSVP_DecTlvEroIpAddr(hop.value, entry);
        return true;
    case TLV_TEM_RSVPI_ERO_LABEL:
        RSVP_DecTlvEroLabel(hop.value, entry);
        return true;
    case TLV_TEM_RSVPI_ERO_PATH_KEY:
        RSVP_DecTlvEroPathKey(hop.value, entry);
        return true;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown sub TLV type, Type = %u.", hop.type);
        return false;
    }
}

uint32_t RSVP_DecTlvGenEro(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_INFO_S **ero, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ero, local}))
        return RSVP_ERR;
    uint32_t count = RSVP_GetGenEroNum(tlv.value);
    if (count == 0)
        return RSVP_TEM_REFUSE("Error:EroHopNum can't be zero.");
    RSVP_ERO_INFO_S *route = NewEro(count, local);
    if (!route)
        return RSVP_NO_MEMORY;

    RSVP_READER_S hops = tlv.value;
    uint32_t filled = 1;
    // An unknown hop does not advance 'filled', so the next one takes its slot. The index stays
    // within the route because this pass meets no more hops than were counted.
    for (RSVP_PEER_TLV_S hop; RSVP_NextPeerTlv(hops, &hop);)
        if (DecodeGenHop(hop, route->entries[filled], local))
            filled++;
    // Of three hops with one unknown, 'filled' ends at 3 while the route has 4 entries, and the
    // new route is given up.
    if (filled != route->count) { // a route with a hop left out is another route
        RSVP_Free(&route, local);
        return RSVP_TEM_MALFORMED;
    }
    RSVP_Free(ero, local);
    *ero = route;
    return RSVP_OK;
}

// Excluded route

static void DecodeXroHop(RSVP_READER_S io, RSVP_XRO_ENTRY_S &entry, RSVP_LOCAL_DATA_S *local)
{
    // The highest attribute that is accepted.
    constexpr uint8_t kNodeAttribute = 1;
    WIRE_U8(entry.type);
    WIRE_U8(entry.loose);
    WIRE_U8(entry.attribute);
    WIRE_SKIP(1);
    WIRE_U32(entry.address);
    WIRE_U32(entry.prefixLength);

    entry.isSent = 1;
    // Unlike in an ERO entry, looseness keeps a field of its own; the wire value is replaced by
    // the bit of the subobject.
    entry.loose = entry.loose == kLoose ? RSVP_SUBOBJ_LOOSE : 0;
    // An unexpected type or attribute does not drop the hop: the field is set to 0 and the entry
    // stays, so the route still has as many entries as the list.
    if (entry.type != RSVP_SUBOBJ_IPV4) {
        RSVP_ASSERT("excluded hop of type %u", entry.type);
        entry.type = 0;
    }
    if (entry.attribute > kNodeAttribute) {
        RSVP_ASSERT("excluded hop with attribute %u", entry.attribute);
        entry.attribute = 0;
    }
    RSVP_TRACE(RSVP_DBG_OBJECT, "Decode TEM XRO, Type:%u, L:0x%x, Attr:%u, Send:%u, Addr0x%x, Prefix:%u", entry.type,
               entry.loose, entry.attribute, entry.isSent, entry.address, entry.prefixLength);
}

uint32_t RSVP_AddXroHopInMsg(RSVP_XRO_INFO_S **xro, RSVP_READER_S hops, uint32_t hopSize, uint32_t count,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({xro, local}))
        return RSVP_ERR;
    // Exactly 'count' entries, filled from index 0, since this router is not put into the list of
    // exclusions.
    auto *route = RSVP_NewRoute<RSVP_XRO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
    if (!route)
        return RSVP_FAIL("Memory shortage.");
    route->isSent = 1;
    for (uint32_t i = 0; i < count; i++)
        DecodeXroHop(RSVP_Nested(hops, hopSize), route->entries[i], local);
    RSVP_Free(xro, local);
    *xro = route;
    return RSVP_OK;
}

uint32_t RSVP_DecTlvXroHop(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    // The size of all the fields that DecodeXroHop reads, 4 + 4 + 4. It reads them without
    // padding, so a shorter hop must be refused beforehand.
    constexpr uint32_t kShortestHop = 12;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // A second XRO in one request is an error and leaves the first in place.
    if (RSVP_IsPresent(msg, RSVP_HAS_XRO))
        return RSVP_FAIL("TLV XroHop repeat input\r\n");
    HOP_LIST_S list;
    if (uint32_t ret = ReadHopList(tlv, "Xro", kShortestHop, list, local); ret != RSVP_OK)
        return ret;
    RSVP_MarkPresent(msg, RSVP_HAS_XRO);
    return RSVP_AddXroHopInMsg(&msg->path.xro, list.hops, list.hopSize, list.count, local);
}
