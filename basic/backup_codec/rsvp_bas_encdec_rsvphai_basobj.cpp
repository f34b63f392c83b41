/*
 * Turns signalling objects into sub-TLVs for the backup partner and back: hops, traffic and label
 * objects, attributes and the three kinds of route. A Wire function gives a layout for both
 * directions; a Put function sets the sub-TLV head before it and serves both to count the bytes
 * and to write them. A reader gets one TLV whose type the caller has already looked at. Objects
 * with a variable tail work out their lengths from the TLV, are allocated while reading and then
 * belong to the caller.
 */
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_basobj.h"

#include <cstring>

#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1165, "rsvp_bas_encdec_rsvphai_basobj"};

// Lets a reader log and leave in one statement. The text goes through %s, so a percent sign in it
// is printed as it stands.
static uint32_t Refuse(const char *text, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "%s", text);
    return RSVP_HA_MALFORMED;
}

// Of one fixed layout

static void WireHop(auto &io, auto &hop)
{
    // The value takes 20 bytes. The fill byte at offset 9 puts tlvType at 10 and tlvAddress at 12.
    WIRE_U32(hop.address);
    WIRE_U32(hop.lih);
    WIRE_U8(hop.cType);
    WIRE_SKIP(1);
    WIRE_U16(hop.tlvType);
    WIRE_U32(hop.tlvAddress);
    WIRE_SKIP(4);
}

// One layout for the objects that are a single 32-bit value. Only the sub-TLV type tells an admin
// status from a notify request.
static void WireWord(auto &io, auto &word)
{
    WIRE_U32(word);
}

static void WireTspec(auto &io, auto &tspec)
{
    // cType has to come first: when reading, the branch below goes by the value that has just come
    // in.
    WIRE_U8(tspec.cType);
    WIRE_SKIP(3);
    if (tspec.cType != RSVP_TSPEC_ETHERNET)
        return RSVP_WireTokenBucket(io, tspec.bucket);
    RSVP_WireEthernetTspec(io, tspec.ethernet);
    // These fill bytes are part of the layout. WireFlowSpec puts the guaranteed part right behind,
    // and without them it would move.
    WIRE_SKIP(4);
}

// A flow spec has the members of a Tspec, so WireTspec works on it as it stands. The guaranteed
// part follows whichever form the Tspec took.
static void WireFlowSpec(auto &io, auto &flowSpec)
{
    WireTspec(io, flowSpec);
    RSVP_WireGuaranteed(io, flowSpec);
}

// The value takes 24 bytes: 8 for priorities, hop limit, flags and fill, then four words.
static void WireFastReroute(auto &io, auto &fast)
{
    WIRE_U8(fast.setupPriority);
    WIRE_U8(fast.holdingPriority);
    WIRE_U16(fast.hopLimit);
    WIRE_U8(fast.flags);
    WIRE_SKIP(3);
    WIRE_F32(fast.bandwidth);
    WIRE_U32(fast.excludeAny);
    WIRE_U32(fast.includeAny);
    WIRE_U32(fast.includeAll);
}

static void WireBwExt(auto &io, auto &bwExt)
{
    WIRE_U32(bwExt.pir);
    WIRE_U32(bwExt.cbs);
    WIRE_U32(bwExt.pbs);
}

// reserved is carried and not skipped, so the partner gets its value unchanged. With the C-Type,
// its fill and the second word the value takes 12 bytes.
static void WireProtection(auto &io, auto &protection)
{
    WIRE_U8(protection.protectionFlags);
    WIRE_U8(protection.lspFlags);
    WIRE_U8(protection.reserved);
    WIRE_U8(protection.linkFlags);
    WIRE_U8(protection.cType);
    WIRE_SKIP(3);
    WIRE_U32(protection.second);
}

static void WireDataLinks(auto &io, auto &links)
{
    WIRE_U32(links.inKind);
    WIRE_U32(links.inAddr);
    WIRE_U32(links.outKind);
    WIRE_U32(links.outAddr);
}

// Makes three functions from one layout: size, writer and reader, named in that order. The
// readers' names do not always match the writers', as RSVP_HA_DecTlv_IsTspec and
// RSVP_HA_DecTlv_FastRoute show, so look for them by the sub-TLV type.
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_Hop, RSVP_HA_EncTlv_Hop, RSVP_HA_DecTlv_Hop, RSVP_HOP_S, RSVP_HAI_SUB_HOP, WireHop)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_TimeValues, RSVP_HA_EncTlv_TimeValues, RSVP_HA_DecTlv_TimeValues, uint32_t,
                     RSVP_HAI_SUB_TIME_VALUES, WireWord)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_SenderTspec, RSVP_HA_EncTlv_SenderTspec, RSVP_HA_DecTlv_IsTspec,
                     RSVP_SENDER_TSPEC_S, RSVP_HAI_SUB_SENDER_TSPEC, WireTspec)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_Flowspec, RSVP_HA_EncTlv_Flowspec, RSVP_HA_DecTlv_Flowspec, RSVP_FLOWSPEC_S,
                     RSVP_HAI_SUB_FLOWSPEC, WireFlowSpec)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_ResvConf, RSVP_HA_EncTlv_ResvConf, RSVP_HA_DecTlv_ResvConf, uint32_t,
                     RSVP_HAI_SUB_RESV_CONFIRM, WireWord)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_FastReroute, RSVP_HA_EncTlv_FastReroute, RSVP_HA_DecTlv_FastRoute,
                     RSVP_FAST_REROUTE_S, RSVP_HAI_SUB_FAST_REROUTE, WireFastReroute)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_BwExtInfo, RSVP_HA_EncTlv_BwExtInfo, RSVP_HA_DecTlv_BwExtInfo, RSVP_BW_EXT_S,
                     RSVP_HAI_SUB_BANDWIDTH_EXT, WireBwExt)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_P2mpLeafAdminStatus, RSVP_HA_EncTlv_P2mpLeafAdminStatus,
                     RSVP_HA_DecTlv_P2mpLeafAdminStatus, uint32_t, RSVP_HAI_SUB_LEAF_ADMIN_STATUS, WireWord)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_P2mpLeafTrafficOper, RSVP_HA_EncTlv_P2mpLeafTrafficOper,
                     RSVP_HA_DecTlv_P2mpLeafTrafficOper, uint32_t, RSVP_HAI_SUB_TRAFFIC_OPERATION, WireWord)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_ProtectionInfo, RSVP_HA_GMPLS_EncTlv_Protection, RSVP_HA_GMPLS_DecTlv_Protection,
                     RSVP_PROTECTION_S, RSVP_HAI_SUB_PROTECTION, WireProtection)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_GMPLS_CalcTlv_IfDateLinkId, RSVP_HA_GMPLS_EncTlv_IfDateLinkId,
                     RSVP_HA_GMPLS_DecTlv_IfDateLinkId, RSVP_HA_DATA_LINKS_S, RSVP_HAI_SUB_DATA_LINKS, WireDataLinks)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_GMPLS_CalcTlv_NotifyRequest, RSVP_HA_GMPLS_EncTlv_NotifyRequest,
                     RSVP_HA_GMPLS_DecTlv_NotifyRequest, uint32_t, RSVP_HAI_SUB_NOTIFY_REQUEST, WireWord)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_GMPLS_CalcTlv_AdminStatus, RSVP_HA_GMPLS_EncTlv_AdminStatus,
                     RSVP_HA_GMPLS_DecTlv_AdminStatus, uint32_t, RSVP_HAI_SUB_ADMIN_STATUS, WireWord)

// ADSPEC

static void WireParams(auto &io, auto &params)
{
    // Goes over the whole array, whether its slots are used or not. The array's length is
    // therefore part of the layout, and changing it moves whatever stands behind.
    for (auto &param : params)
        RSVP_WireAdspecParam(io, param);
}

// The slots of a service are written even when hasGuaranteed or hasControlledLoad is 0, so a field
// keeps its offset. The two counts tell how many of the slots in guaranteedMore and
// controlledLoadParams are in use.
static void WireAdspec(auto &io, auto &adspec)
{
    WIRE_U8(adspec.version);
    WIRE_U8(adspec.reserved);
    WIRE_U16(adspec.words);
    RSVP_WireServiceHead(io, adspec.general);
    WireParams(io, adspec.generalParams);
    WIRE_U32(adspec.hasGuaranteed);
    RSVP_WireServiceHead(io, adspec.guaranteed);
    WireParams(io, adspec.guaranteedParams);
    WIRE_U32(adspec.guaranteedMoreCount);
    WireParams(io, adspec.guaranteedMore);
    WIRE_U32(adspec.hasControlledLoad);
    RSVP_WireServiceHead(io, adspec.controlledLoad);
    WIRE_U32(adspec.controlledLoadCount);
    WireParams(io, adspec.controlledLoadParams);
}

static void PutAdspec(auto &io, const RSVP_ADSPEC_S &adspec)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_ADSPEC);
    WireAdspec(io, adspec);
}

// The size and the writer both come from the one Put function, so they cannot disagree.
// RSVP_HA_CalcTlv_Ero and RSVP_HA_EncTlv_Ero show such a pair written out.
RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_Adspec, RSVP_HA_EncTlv_Adspec, PutAdspec, const RSVP_ADSPEC_S &)

uint32_t RSVP_HA_DecTlv_Adspec(const RSVP_PEER_TLV_S &tlv, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireAdspec(io, *adspec); });
    // The counts belong to arrays of fixed size: a count may equal the size but not pass it. By
    // now *adspec is overwritten, so its content must not be used after a refusal.
    if (adspec->guaranteedMoreCount > std::size(adspec->guaranteedMore) ||
        adspec->controlledLoadCount > std::size(adspec->controlledLoadParams))
        return Refuse("An ADSPEC with too many parameters.", local);
    return RSVP_OK;
}

// LABEL_REQUEST

static bool IsKnownLabelRequest(uint8_t cType)
{
    return cType == RSVP_LABEL_REQUEST_PLAIN || cType == RSVP_LABEL_REQUEST_GMPLS;
}

// Both forms take 8 bytes, but the protocol lies at offset 6 for GMPLS and at offset 4 otherwise.
// An unknown C-Type is read in the plain form, too, and refused afterwards.
static void WireLabelRequest(auto &io, auto &request)
{
    WIRE_U8(request.cType);
    WIRE_SKIP(1);
    if (request.cType == RSVP_LABEL_REQUEST_GMPLS) {
        WIRE_SKIP(2);
        WIRE_U8(request.encodingType);
        WIRE_U8(request.switchingType);
        WIRE_U16(request.protocol);
    } else {
        WIRE_U16(request.reserved);
        WIRE_U16(request.protocol);
        WIRE_SKIP(2);
    }
}

static void PutLabelRequest(auto &io, const RSVP_LABEL_REQUEST_S &request)
{
    // Without this test an unknown C-Type would go out in the plain form and the partner would
    // refuse it. As it is, not even a head is written and the size is 0.
    if (!IsKnownLabelRequest(request.cType))
        return;
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_LABEL_REQUEST);
    WireLabelRequest(io, request);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_LabelRequest, RSVP_HA_EncTlv_LabelRequest, PutLabelRequest,
                  const RSVP_LABEL_REQUEST_S &)

uint32_t RSVP_HA_DecTlv_LabelRequest(const RSVP_PEER_TLV_S &tlv, RSVP_LABEL_REQUEST_S *request,
                                     RSVP_LOCAL_DATA_S *local)
{
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireLabelRequest(io, *request); });
    if (IsKnownLabelRequest(request->cType))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "include unkown LABEL_REQUEST, C-Type: %d.", request->cType);
    return RSVP_HA_MALFORMED;
}

// Class types. A class type without bandwidth has no place in the list, but it counts: the tunnel manager names as many
// of them in its next Path.

static uint8_t BandwidthMask(const RSVP_CLASSTYPE_S &classType)
{
    // Bit i stands for class type i: bandwidth for class types 0 and 2 gives the mask 5.
    uint8_t mask = 0;
    for (uint8_t i = 0; i < std::size(classType.bandwidth); i++)
        if (!RSVP_IsZeroBandwidth(classType.bandwidth[i]))
            mask = static_cast<uint8_t>(mask | 1 << i);
    return mask;
}

static void PutClassType(auto &io, const RSVP_CLASSTYPE_S &classType)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_CLASS_TYPE);
    const uint8_t mask = BandwidthMask(classType);
    WIRE_U8(mask);
    // Sent beside the mask because it can be larger than the number of bits set there.
    WIRE_U8(classType.count);
    WIRE_U8(classType.classType);
    WIRE_SKIP(1);
    // The values stand close together in ascending order of class type. Mask 5 gives 4 bytes of
    // head and two floats, 12 bytes in all.
    for (uint8_t i = 0; i < std::size(classType.bandwidth); i++)
        if ((mask >> i & 1) != 0)
            WIRE_F32(classType.bandwidth[i]);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_ClassType, RSVP_HA_EncTlv_ClassType, PutClassType, const RSVP_CLASSTYPE_S &)

uint32_t RSVP_HA_DecTlv_ClassType(const RSVP_PEER_TLV_S &tlv, RSVP_CLASSTYPE_S *classType, RSVP_LOCAL_DATA_S *local)
{
    uint8_t mask = 0;
    RSVP_READER_S io = tlv.value;
    WIRE_U8(mask);
    WIRE_U8(classType->count);
    WIRE_U8(classType->classType);
    WIRE_SKIP(1);

    const auto carried = static_cast<uint8_t>(std::popcount(mask));
    // Mask 5 gives a count of 2 and class type 2, its highest bit. An empty mask leaves the count
    // at 0, which is refused below.
    if (classType->count == 0) { // an older master leaves both to the mask
        classType->count = carried;
        classType->classType = static_cast<uint8_t>(mask == 0 ? 0 : std::bit_width(mask) - 1);
    }
    if (classType->count == 0)
        return Refuse("Decode TLV fails: There is no CT.", local);
    // Asks for at least 4 bytes for each value carried. The subtraction in the loop relies on
    // this: a stride below sizeof(float) would wrap around.
    if (!io.ok || RSVP_Left(io) < carried * sizeof(float) || classType->classType >= std::size(classType->bandwidth) ||
        classType->count > std::size(classType->bandwidth))
        return Refuse(RSVP_HAI_STRAY_IN_OBJECT, local);

    // The width of an entry follows from the length, so entries wider than a float can be read as
    // well: two values in 16 bytes give a stride of 8, a float and 4 bytes to skip. With no value
    // carried, the test avoids a division by zero.
    const size_t stride = carried != 0 ? RSVP_Left(io) / carried : 0;
    // A class type whose bit is not set keeps the bandwidth that the caller had in *classType.
    for (uint8_t i = 0; i < std::size(classType->bandwidth); i++) {
        if ((mask >> i & 1) == 0)
            continue;
        WIRE_F32(classType->bandwidth[i]);
        WIRE_SKIP(stride - sizeof(float));
    }
    return RSVP_OK;
}

// SESSION_ATTRIBUTE

static void WireSessionAttr(auto &io, auto &attr)
{
    WIRE_U8(attr.cType);
    WIRE_SKIP(3);
    // Either the three affinity words or 12 fill bytes, so the priorities start at offset 16 for
    // both forms.
    if (attr.cType == RSVP_ATTRIBUTE_AFFINITY) {
        WIRE_U32(attr.excludeAny);
        WIRE_U32(attr.includeAny);
        WIRE_U32(attr.includeAll);
    } else {
        WIRE_SKIP(12);
    }
    WIRE_U8(attr.setupPriority);
    WIRE_U8(attr.holdingPriority);
    WIRE_U8(attr.flags);
    WIRE_U8(attr.nameLength);
}

static void PutSessionAttr(auto &io, const RSVP_SESSION_ATTR_S &attr)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_SESSION_ATTRIBUTE);
    WireSessionAttr(io, attr);
    RSVP_WireBytes(io, "name", RSVP_SessionName(&attr), attr.nameLength);
    // nameLength does not include the padding, but the reader insists on it and refuses a TLV that
    // lacks it.
    WIRE_SKIP(RSVP_HaiPadding(attr.nameLength));
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_SessionAttribute, RSVP_HA_EncTlv_SessionAttribute, PutSessionAttr,
                  const RSVP_SESSION_ATTR_S &)

uint32_t RSVP_HA_DecTlv_SessionAttribute(const RSVP_PEER_TLV_S &tlv, RSVP_SESSION_ATTR_S **out,
                                         RSVP_LOCAL_DATA_S *local)
{
    // Read into a local first, since the length of the name must be known before the object can be
    // allocated.
    RSVP_SESSION_ATTR_S head{};
    RSVP_READER_S io = tlv.value;
    WireSessionAttr(io, head);
    // The rest must be the name and its padding to the byte, so a longer value is refused just
    // like a shorter one.
    if (!io.ok || RSVP_Left(io) != head.nameLength + RSVP_HaiPadding(head.nameLength))
        return Refuse(RSVP_HAI_STRAY, local);
    // *out is set only when the object is complete; on a refusal or lack of memory it keeps its
    // old value.
    RSVP_SESSION_ATTR_S *attr = RSVP_CreateSessionAttr(head.nameLength, local);
    if (!attr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "alloc memory failed.\r\n");
        return RSVP_NO_MEMORY;
    }
    *attr = head;
    RSVP_WireBytes(io, "name", RSVP_SessionName(attr), head.nameLength);
    *out = attr;
    return RSVP_OK;
}

// Objects that this router only passes on

static void PutBody(auto &io, const auto &object)
{
    WIRE_U16(object.length);
    WIRE_U8(object.classNum);
    WIRE_U8(object.cType);
    // length counts the 4 bytes of the head, too: a length of 12 means a body of 8. With 4 or less
    // there is no body to write.
    if (object.length > sizeof(RSVP_OBJ_HEAD_S))
        RSVP_WireBytes(io, "body", object.body, object.length - sizeof(RSVP_OBJ_HEAD_S));
}

// The object's length must be that of the value.
static uint32_t ReadBody(RSVP_READER_S io, auto *object, const char *refusal, RSVP_LOCAL_DATA_S *local)
{
    // Taken before the head is read, because object->length covers the head while io moves past
    // it. io is a copy, so the caller's TLV stays where it was.
    const size_t size = RSVP_Left(io);
    WIRE_U16(object->length);
    WIRE_U8(object->classNum);
    WIRE_U8(object->cType);
    if (!io.ok || object->length != size)
        return Refuse(refusal, local);
    // A bare head is a whole object. body then stays as the caller set it up.
    if (RSVP_Left(io) == 0)
        return RSVP_OK;
    // The body belongs to the object from here on. Once it is allocated the answer is RSVP_OK, so
    // a failing ReadBody leaves no body behind.
    object->body = RSVP_NewArray<uint8_t>(RSVP_MEM_SIGNAL, RSVP_Left(io), local);
    if (!object->body) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory");
        return RSVP_NO_MEMORY;
    }
    RSVP_WireBytes(io, "body", object->body, RSVP_Left(io));
    return RSVP_OK;
}

static void PutUnknownObj(auto &io, const RSVP_UNKNOWN_OBJ_S &object)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_UNKNOWN_OBJECT);
    PutBody(io, object);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_UnknownObj, RSVP_HA_EncTlv_UnknownObj, PutUnknownObj, const RSVP_UNKNOWN_OBJ_S &)

uint32_t RSVP_HA_DecTlv_UnknownObj(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *list,
                                   RSVP_LOCAL_DATA_S *local)
{
    auto *object = RSVP_New<RSVP_UNKNOWN_OBJ_S>(RSVP_MEM_SIGNAL, local);
    if (!object) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
        return RSVP_NO_MEMORY;
    }
    const uint32_t ret = ReadBody(tlv.value, object, RSVP_HAI_STRAY_IN_OBJECT, local);
    // Freeing the object alone is enough, as ReadBody holds no body when it fails. Only a complete
    // object gets into the list, at its end, so the list keeps the order of arrival.
    if (ret != RSVP_OK)
        RSVP_Free(&object, local);
    else
        RSVP_SListPushBack(*list, object);
    return ret;
}

static void PutAttributeObj(auto &io, const RSVP_LSP_ATTR_INFO_S &attr)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_ATTRIBUTE_OBJECT);
    PutBody(io, attr);
}

void RSVP_HA_EncTlv_AttributesTlvSubObj(RSVP_WRITER_S &out, const RSVP_LSP_ATTR_INFO_S &attr)
{
    PutAttributeObj(out, attr);
}

static void PutLspAttributes(auto &io, const RSVP_LSP_ATTR_INFO_S &attr)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_LSP_ATTRIBUTES);
    WIRE_U32(attr.attrFlags);
    // Without a body there is no inner TLV and the value is just the 4 bytes of flags, which the
    // reader accepts.
    if (attr.body)
        PutAttributeObj(io, attr);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_LspAttributesObj, RSVP_HA_EncTlv_LspAttributes, PutLspAttributes,
                  const RSVP_LSP_ATTR_INFO_S &)

uint32_t RSVP_HA_DecTlv_AttributesTlvObj(const RSVP_PEER_TLV_S &tlv, RSVP_LSP_ATTR_INFO_S *attr,
                                         RSVP_LOCAL_DATA_S *local)
{
    return ReadBody(tlv.value, attr, RSVP_HAI_STRAY_IN_OBJECT, local);
}

uint32_t RSVP_HA_DecTlv_LspAttributes(const RSVP_PEER_TLV_S &tlv, RSVP_LSP_ATTR_INFO_S **out, RSVP_LOCAL_DATA_S *local)
{
    RSVP_READER_S io = tlv.value;
    uint32_t attrFlags = 0;
    WIRE_U32(attrFlags);
    if (!io.ok) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode attributes length not correct: %u.\r\n", tlv.length);
        return RSVP_HA_MALFORMED;
    }
    auto *attr = RSVP_New<RSVP_LSP_ATTR_INFO_S>(RSVP_MEM_SIGNAL, local);
    if (!attr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to malloc lsp attributes.");
        return RSVP_NO_MEMORY;
    }
    attr->attrFlags = attrFlags;

    uint32_t ret = RSVP_OK;
    const size_t left = RSVP_Left(io);
    RSVP_PEER_TLV_S object;
    // Fewer bytes than a TLV head and an object head cannot hold an object. They are traced and
    // passed over, and the answer stays RSVP_OK.
    if (left >= RSVP_PEER_TLV_HEAD_SIZE + sizeof(RSVP_OBJ_HEAD_S))
        ret = RSVP_NextPeerTlv(io, &object) ? RSVP_HA_DecTlv_AttributesTlvObj(object, attr, local) : RSVP_HA_MALFORMED;
    else if (left != 0) // the flags are whole
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode TLV fails: TLV length and TLV value mismatchs, UnDecLen: %u!",
                   static_cast<uint32_t>(left));
    // An inner object that cannot be read costs the flags as well: the whole TLV fails.
    if (ret != RSVP_OK)
        RSVP_FreeLspAttr(&attr, local);
    *out = attr;
    return ret;
}

// Routes

// Reads the hops one after the other. 'readHop' answers RSVP_ERR for a sub-TLV that is none, which is left out.
template <class Route>
static uint32_t ReadRoute(const RSVP_PEER_TLV_S &tlv, Route **out, const char *strayText, auto readHop,
                          RSVP_LOCAL_DATA_S *local)
{
    *out = nullptr;
    // Counted before anything is read. A sub-TLV adds at most one hop, so entries[count] stays
    // within the route. Four sub-TLVs of which one is unknown give room for 4 and a count of 3.
    const uint32_t room = RSVP_HA_CalcSubTlvNum(tlv);
    // An empty TLV stands for no route: *out is null and the answer RSVP_OK. The Put functions of
    // the routes write one for a null pointer.
    if (tlv.length == 0)
        return RSVP_OK;
    Route *route = RSVP_NewRoute<Route>(RSVP_MEM_SIGNAL, room, local);
    if (!route) {
        RSVP_TRACE(RSVP_DBG_ERROR, "alloc meory failed.");
        return RSVP_NO_MEMORY;
    }

    // count is the number of hops read so far and also the index of the next free entry, which the
    // readHop lambdas fill.
    route->count = 0;
    *out = route; // whoever asked frees it, also when the rest cannot be read
    RSVP_HAI_PARTS_S parts{.in = tlv.value, .strayText = strayText};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);) {
        // After RSVP_ERR the count stands still, so the next hop takes the same entry. Another
        // error, such as lack of memory, goes into the result for the whole route.
        const uint32_t ret = readHop(part, route);
        if (ret == RSVP_OK)
            route->count++;
        else if (ret != RSVP_ERR)
            parts.result = ret;
    }
    return parts.result;
}

static void NoteUnknownHop(uint16_t type, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "include unkown sub TLV type, Type = %u.", type);
}

// ERO

static uint8_t HopType(const RSVP_ERO_ENTRY_S &entry)
{
    // Loose and strict hops so take the same branch in PutEroHop. For an address the bit is not
    // lost, since WireEroAddress sends the type as it stands.
    return entry.type & static_cast<uint8_t>(~RSVP_SUBOBJ_LOOSE);
}

static void WireEroAddress(auto &io, auto &entry)
{
    WIRE_U32(entry.address);
    WIRE_U8(entry.type);
    WIRE_U8(entry.prefixLength);
    WIRE_SKIP(2);
}
static void WireEroLabel(auto &io, auto &entry)
{
    WIRE_U8(entry.labelFlags);
    WIRE_U8(entry.labelCType);
    WIRE_SKIP(2);
    WIRE_U32(entry.label);
}
static void WireEroPathKey(auto &io, auto &entry)
{
    WIRE_U16(entry.pathKey);
    WIRE_SKIP(2);
    WIRE_U32(entry.pceId);
}

static void PutEroHop(auto &io, const RSVP_ERO_ENTRY_S &entry, RSVP_LOCAL_DATA_S *local)
{
    if (HopType(entry) == RSVP_SUBOBJ_IPV4) {
        auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_ERO_ADDRESS);
        WireEroAddress(io, entry);
    } else if (HopType(entry) == RSVP_SUBOBJ_LABEL) {
        auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_ERO_LABEL);
        WireEroLabel(io, entry);
    } else if (HopType(entry) == RSVP_SUBOBJ_PATH_KEY) {
        auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_ERO_PATH_KEY);
        WireEroPathKey(io, entry);
    } else {
        // The hop is left out and the rest of the route still goes. The size function leaves it
        // out as well, so the lengths agree.
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP unknown ero type :%d.", HopType(entry));
    }
}

// The last argument names a further parameter, which is passed through to PutEroHop.
RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_EroSubObj, RSVP_HA_EncTlv_EroSubObj, PutEroHop, const RSVP_ERO_ENTRY_S &, local)

static void PutEro(auto &io, uint16_t type, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    // Begun even when ero is null, so that the partner gets an empty TLV and reads it as no route.
    auto tlv = RSVP_BeginHaiTlv(io, type);
    for (uint32_t i = 0; ero && i < ero->count; i++)
        RSVP_PutHai<RSVP_HA_CalcTlv_EroSubObj, RSVP_HA_EncTlv_EroSubObj>(io, ero->entries[i], local);
}

// The sub-TLV type is an argument here, so this layout can serve more than one route. The caller
// must give the same type to the size function and the writer.
size_t RSVP_HA_CalcTlv_Ero(uint16_t type, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_SizeOfHai([&](auto &io) { PutEro(io, type, ero, local); });
}

void RSVP_HA_EncTlv_Ero(RSVP_WRITER_S &out, uint16_t type, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    PutEro(out, type, ero, local);
}

// The type comes in with the value, loose bit included, unlike in the two readers below.
void RSVP_HA_DecTlv_EroSubobj(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_ENTRY_S &entry)
{
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireEroAddress(io, entry); });
}

void RSVP_HA_DecTlv_EroLabelSubobj(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_ENTRY_S &entry)
{
    // The layout has no field for the type, so it follows from the sub-TLV's type.
    entry.type = RSVP_SUBOBJ_LABEL;
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireEroLabel(io, entry); });
}

void RSVP_HA_DecTlv_EroPathKeySubobj(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_ENTRY_S &entry)
{
    entry.type = RSVP_SUBOBJ_PATH_KEY;
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireEroPathKey(io, entry); });
}

uint32_t RSVP_HA_DecTlv_Ero(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_INFO_S **out, RSVP_LOCAL_DATA_S *local)
{
    auto readHop = [local](const RSVP_PEER_TLV_S &hop, RSVP_ERO_INFO_S *ero) {
        RSVP_ERO_ENTRY_S &entry = ero->entries[ero->count];
        if (hop.type == RSVP_HAI_SUB_ERO_ADDRESS)
            RSVP_HA_DecTlv_EroSubobj(hop, entry);
        else if (hop.type == RSVP_HAI_SUB_ERO_LABEL)
            RSVP_HA_DecTlv_EroLabelSubobj(hop, entry);
        else if (hop.type == RSVP_HAI_SUB_ERO_PATH_KEY)
            RSVP_HA_DecTlv_EroPathKeySubobj(hop, entry);
        else
            return NoteUnknownHop(hop.type, local), RSVP_ERR;
        return uint32_t{RSVP_OK};
    };
    const uint32_t ret = ReadRoute(tlv, out, "Decode TLV failed: TLV length and TLV value mismatchs.", readHop, local);
    // A route without a single known hop is freed as well, though the answer stays RSVP_OK. The
    // ERO readers allocate nothing for a hop, so RSVP_Free is enough.
    if (ret != RSVP_OK || (*out && (*out)->count == 0))
        RSVP_Free(out, local);
    return ret;
}

// RRO

static void WireRroAddress(auto &io, auto &entry)
{
    // The entry's type is not sent. RSVP_HA_DecTlv_Rro sets it from the type of the sub-TLV.
    WIRE_U32(entry.address);
    WIRE_U8(entry.prefixLength);
    WIRE_U8(entry.flags);
    WIRE_SKIP(2);
}
// The label comes first here but last in WireEroLabel. Both layouts take 8 bytes, yet they cannot
// be exchanged.
static void WireRroLabel(auto &io, auto &entry)
{
    WIRE_U32(entry.label);
    WIRE_U8(entry.flags);
    WIRE_U8(entry.labelCType);
    WIRE_SKIP(2);
}
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_IpAddrSubobj, RSVP_HA_EncTlv_IpAddrSubobj, RSVP_HA_DecTlv_IpAddrSubobj,
                     RSVP_RRO_ENTRY_S, RSVP_HAI_SUB_RRO_ADDRESS, WireRroAddress)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_LabelSubobj, RSVP_HA_EncTlv_LabelSubobj, RSVP_HA_DecTlv_LabelSubobj,
                     RSVP_RRO_ENTRY_S, RSVP_HAI_SUB_RRO_LABEL, WireRroLabel)

static void PutSrlgs(auto &io, const RSVP_RRO_ENTRY_S &entry)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_RRO_SRLG);
    WIRE_U8(entry.srlgFlags);
    WIRE_SKIP(3);
    // No count is sent, as the length tells it: two groups make 4 + 8 = 12 bytes.
    for (uint32_t i = 0; i < entry.srlgCount; i++)
        WIRE_U32(entry.srlg[i]);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_SrlgSubobj, RSVP_HA_EncTlv_SrlgSubobj, PutSrlgs, const RSVP_RRO_ENTRY_S &)

uint32_t RSVP_HA_DecTlv_RroSrlgSubobj(const RSVP_PEER_TLV_S &tlv, RSVP_RRO_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    entry->type = RSVP_SUBOBJ_SRLG;
    RSVP_READER_S io = tlv.value;
    WIRE_U8(entry->srlgFlags);
    WIRE_SKIP(3);
    // After the 4 bytes of flags and fill, a value of 12 bytes gives 8 / 4 = 2 groups. A rest of
    // up to 3 bytes is passed over.
    const auto count = static_cast<uint32_t>(RSVP_Left(io) / sizeof(uint32_t));
    if (count == 0)
        return RSVP_OK;
    // The array belongs to the entry and needs a free of its own. srlgCount is set only after this
    // has worked, so it does not announce an array that is not there.
    entry->srlg = RSVP_NewArray<uint32_t>(RSVP_MEM_SIGNAL, count, local);
    if (!entry->srlg)
        return RSVP_NO_MEMORY;
    entry->srlgCount = count;
    for (uint32_t i = 0; i < count; i++)
        WIRE_U32(entry->srlg[i]);
    return RSVP_OK;
}

static void PutRro(auto &io, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_RRO);
    // A null rro gives an empty TLV, as with the ERO. Entries of an unknown type are traced and
    // left out.
    for (uint32_t i = 0; rro && i < rro->count; i++) {
        const RSVP_RRO_ENTRY_S &entry = rro->entries[i];
        if (entry.type == RSVP_SUBOBJ_IPV4)
            RSVP_PutHai<RSVP_HA_CalcTlv_IpAddrSubobj, RSVP_HA_EncTlv_IpAddrSubobj>(io, entry);
        else if (entry.type == RSVP_SUBOBJ_LABEL)
            RSVP_PutHai<RSVP_HA_CalcTlv_LabelSubobj, RSVP_HA_EncTlv_LabelSubobj>(io, entry);
        else if (entry.type == RSVP_SUBOBJ_SRLG)
            RSVP_PutHai<RSVP_HA_CalcTlv_SrlgSubobj, RSVP_HA_EncTlv_SrlgSubobj>(io, entry);
        else
            RSVP_TRACE(RSVP_DBG_ERROR, "RSVP unknown rro type :%d.", entry.type);
    }
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_Rro, RSVP_HA_EncTlv_Rro, PutRro, const RSVP_RRO_INFO_S *, local)

uint32_t RSVP_HA_DecTlv_Rro(const RSVP_PEER_TLV_S &tlv, RSVP_RRO_INFO_S **out, RSVP_LOCAL_DATA_S *local)
{
    auto readHop = [local](const RSVP_PEER_TLV_S &hop, RSVP_RRO_INFO_S *rro) {
        RSVP_RRO_ENTRY_S &entry = rro->entries[rro->count];
        if (hop.type == RSVP_HAI_SUB_RRO_ADDRESS) {
            entry.type = RSVP_SUBOBJ_IPV4;
            RSVP_HA_DecTlv_IpAddrSubobj(hop, entry);
        } else if (hop.type == RSVP_HAI_SUB_RRO_LABEL) {
            entry.type = RSVP_SUBOBJ_LABEL;
            RSVP_HA_DecTlv_LabelSubobj(hop, entry);
        } else if (hop.type == RSVP_HAI_SUB_RRO_SRLG) {
            // The one hop reader here that can run out of memory. Its answer goes through
            // ReadRoute and becomes that of the whole RRO.
            return RSVP_HA_DecTlv_RroSrlgSubobj(hop, &entry, local);
        } else {
            NoteUnknownHop(hop.type, local);
            // The lambda names no return type, so its returns must agree on one; uint32_t matches
            // the SRLG reader above.
            return uint32_t{RSVP_ERR};
        }
        return uint32_t{RSVP_OK};
    };
    const uint32_t ret = ReadRoute(tlv, out, RSVP_HAI_STRAY_IN_OBJECT, readHop, local);
    // Hops read before a failure may already own SRLG arrays, so the route goes to
    // RSVP_FreeRroInfo and not to RSVP_Free.
    if (ret != RSVP_OK || (*out && (*out)->count == 0))
        RSVP_FreeRroInfo(out);
    return ret;
}

// XRO

static void WireXroHop(auto &io, auto &entry)
{
    // type and loose are bytes of their own here, while an ERO hop has the loose bit within its
    // type.
    WIRE_U8(entry.type);
    WIRE_U8(entry.loose);
    WIRE_U8(entry.attribute);
    WIRE_U8(entry.isSent);
    WIRE_U32(entry.address);
    WIRE_U8(entry.prefixLength);
    WIRE_SKIP(3);
}
// isSent of the XRO as a whole; WireXroHop carries another one for each hop.
static void WireXroHead(auto &io, auto &isSent)
{
    WIRE_U8(isSent);
    WIRE_SKIP(3);
}
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_XroSubObj, RSVP_HA_EncTlv_XroSubObj, RSVP_HA_DecTlv_XroSubobj, RSVP_XRO_ENTRY_S,
                     RSVP_HAI_SUB_XRO_ADDRESS, WireXroHop)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_XroExtend, RSVP_HA_EncTlv_XroExtend, RSVP_HA_DecTlv_XroExtend, uint8_t,
                     RSVP_HAI_SUB_XRO_HEAD, WireXroHead)

static void PutXro(auto &io, const RSVP_XRO_INFO_S *xro, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_XRO);
    // Leaves the TLV empty, which reads back as no XRO. An XRO that is there gets its head sub-TLV
    // even when it has no hops.
    if (!xro)
        return;
    RSVP_PutHai<RSVP_HA_CalcTlv_XroExtend, RSVP_HA_EncTlv_XroExtend>(io, xro->isSent);
    for (uint32_t i = 0; i < xro->count; i++) {
        const RSVP_XRO_ENTRY_S &entry = xro->entries[i];
        if (entry.type != RSVP_SUBOBJ_IPV4) {
            RSVP_TRACE(RSVP_DBG_ERROR, "RSVP unknown xro type :%d.", entry.type);
            continue;
        }
        RSVP_PutHai<RSVP_HA_CalcTlv_XroSubObj, RSVP_HA_EncTlv_XroSubObj>(io, entry);
        RSVP_TRACE(RSVP_DBG_OBJECT, "Encode XRO, Type:%u, L:0x%x, Attr:%u, Send:%u, Addr0x%x, Prefix:%u", entry.type,
                   entry.loose, entry.attribute, entry.isSent, entry.address, entry.prefixLength);
    }
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_Xro, RSVP_HA_EncTlv_Xro, PutXro, const RSVP_XRO_INFO_S *, local)

uint32_t RSVP_HA_DecTlv_Xro(const RSVP_PEER_TLV_S &tlv, RSVP_XRO_INFO_S **out, RSVP_LOCAL_DATA_S *local)
{
    auto readHop = [local](const RSVP_PEER_TLV_S &hop, RSVP_XRO_INFO_S *xro) {
        if (hop.type == RSVP_HAI_SUB_XRO_ADDRESS)
            return RSVP_HA_DecTlv_XroSubobj(hop, xro->entries[xro->count]), uint32_t{RSVP_OK};
        // The head fills a field of the XRO and is no hop. It ends in RSVP_ERR like an unknown
        // sub-TLV, so ReadRoute does not count it: a head and two addresses give room for 3 and a
        // count of 2.
        if (hop.type == RSVP_HAI_SUB_XRO_HEAD)
            RSVP_HA_DecTlv_XroExtend(hop, xro->isSent);
        else
            NoteUnknownHop(hop.type, local);
        return uint32_t{RSVP_ERR};
    };
    const uint32_t ret = ReadRoute(tlv, out, "Decode TLV failed: TLV length and TLV value mismatchs.", readHop, local);
    // An XRO of which only the head came has a count of 0 and is freed, its isSent included.
    if (ret != RSVP_OK || (*out && (*out)->count == 0))
        RSVP_Free(out, local);
    return ret;
}
