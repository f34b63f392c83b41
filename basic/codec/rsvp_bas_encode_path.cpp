/*
 * Builds a Path packet from a message record. EncodePath checks the record, then walks
 * kPathObjects, whose row order is the sending order: a row is skipped when its object is absent,
 * otherwise its encoder writes behind the objects already there and adds to the running length.
 * That length is the state the encoders share, and it must come in as 0 for the first object to
 * follow the common head directly. RSVP_FinishMessage comes after the objects, and the IP head
 * last, since it takes the total length.
 */
#include "basic/codec/rsvp_bas_encode_path.h"

#include <iterator>

#include "basic/capture/rsvp_bas_tracksource_codec.h"
#include "basic/codec/rsvp_bas_encdec_dste.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/codec/rsvp_bas_encode_obj.h"
#include "basic/hello/rsvp_bas_gr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_route.h"
#include "platform/host.h"
#include "platform/number.h"

static constexpr RSVP_SOURCE_S kSource{1020, "rsvp_bas_encode_path"};

static bool IsGmpls(const RSVP_PATH_PART_S &path)
{
    return (path.session.flags & RSVP_SESSION_GMPLS) != 0;
}

// A hop takes 8 bytes: type and length, then 6 bytes that each case must fill. IPv4 has 4 + 1 + 1,
// a label 1 + 1 + 4 and a path key 2 + 4, so a form of another size would need a length of its
// own.
static void WriteEroEntry(RSVP_WRITER_S &io, const RSVP_ERO_ENTRY_S &entry)
{
    static constexpr uint8_t kLength = 8;
    WIRE_U8(entry.type);
    WIRE_U8(kLength);
    // The loose bit is sent within the type byte but has no part in choosing the form: 0x81 goes
    // out as 0x81 and is handled as type 1.
    switch (entry.type & ~RSVP_SUBOBJ_LOOSE) {
    case RSVP_SUBOBJ_IPV4:
        WIRE_U32(entry.address);
        WIRE_U8(entry.prefixLength);
        RSVP_WireReserved<1>(io);
        break;
    case RSVP_SUBOBJ_LABEL:
        WIRE_U8(entry.labelFlags);
        WIRE_U8(entry.labelCType);
        WIRE_U32(entry.label);
        break;
    case RSVP_SUBOBJ_PATH_KEY:
        WIRE_U16(entry.pathKey);
        WIRE_U32(entry.pceId);
        break;
    default:
        // Type and length are already written here, so the writer is marked as failed; this ends
        // the caller's loop and keeps a half-written hop from being sent.
        io.ok = false;
        break;
    }
}

uint32_t RSVP_EncERObjProc(const RSVP_ERO_INFO_S *ero, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_EncERObjProc_Ex(ero, place, length, 0, local);
}

// Primary and secondary routes have the same hops in the same layout; a nonzero isSecondary
// changes the class and C-Type in the head. The first hop that cannot be written ends the loop,
// and the object is refused.
uint32_t RSVP_EncERObjProc_Ex(const RSVP_ERO_INFO_S *ero, uint8_t *place, uint16_t *length, uint32_t isSecondary,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ero, place, length, local}))
        return RSVP_ERR;
    if (ero->count == 0)
        (void)RSVP_ASSERT("explicit route without a hop");
    RSVP_WRITER_S io = isSecondary != 0 ? RSVP_OpenObject(place, *length, RSVP_CLASS_SERO, RSVP_SECONDARY_ROUTE)
                                        : RSVP_OpenObject(place, *length, RSVP_CLASS_ERO, RSVP_CTYPE_IPV4);
    for (uint32_t i = 0; i < ero->count && io.ok; i++)
        WriteEroEntry(io, ero->entries[i]);
    return RSVP_CloseObject(io, place, length);
}

// Unlike in WriteEroEntry, type and length are written inside the cases, because an SRLG entry
// must leave no byte behind. The type is compared whole, with no loose bit masked off.
static void WriteRroEntry(RSVP_WRITER_S &io, const RSVP_RRO_ENTRY_S &entry)
{
    static constexpr uint8_t kLength = 8;
    switch (entry.type) {
    case RSVP_SUBOBJ_IPV4:
        WIRE_U8(entry.type);
        WIRE_U8(kLength);
        WIRE_U32(entry.address);
        WIRE_U8(entry.prefixLength);
        WIRE_U8(entry.flags);
        // Joined with the old value, so a unicast address cannot revive a writer that has already
        // failed. An address that is not unicast refuses the whole object.
        io.ok = io.ok && RSVP_IsUnicast(entry.address);
        break;
    case RSVP_SUBOBJ_LABEL:
        WIRE_U8(entry.type);
        WIRE_U8(kLength);
        WIRE_U8(entry.flags);
        WIRE_U8(entry.labelCType);
        WIRE_U32(entry.label);
        break;
    case RSVP_SUBOBJ_SRLG: // kept for this router alone
        break;
    default:
        io.ok = false;
        break;
    }
}

uint32_t RSVP_EncRRObjProc(const RSVP_RRO_INFO_S *rro, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_EncRRObjProc_Ex(rro, place, length, 0, local);
}

uint32_t RSVP_EncRRObjProc_Ex(const RSVP_RRO_INFO_S *rro, uint8_t *place, uint16_t *length, uint32_t isSecondary,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({rro, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = isSecondary != 0 ? RSVP_OpenObject(place, *length, RSVP_CLASS_SRRO, RSVP_SECONDARY_ROUTE)
                                        : RSVP_OpenObject(place, *length, RSVP_CLASS_RRO, RSVP_CTYPE_IPV4);
    for (uint32_t i = 0; i < rro->count && io.ok; i++)
        WriteRroEntry(io, rro->entries[i]);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncXRObjProc(const RSVP_XRO_INFO_S *xro, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kLength = 8;
    if (RSVP_AnyNull({xro, place, length, local}))
        return RSVP_ERR;
    if (xro->count == 0)
        (void)RSVP_ASSERT("exclude route without an address");
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_XRO, RSVP_CTYPE_IPV4);
    for (uint32_t i = 0; i < xro->count && io.ok; i++) {
        const RSVP_XRO_ENTRY_S &entry = xro->entries[i];
        // loose is joined in as it stands, so the record must hold it in its final bit position
        // and not as a plain yes or no.
        auto type = static_cast<uint8_t>(entry.loose | entry.type);
        WIRE_U8(type);
        WIRE_U8(kLength);
        WIRE_U32(entry.address);
        WIRE_U8(entry.prefixLength);
        WIRE_U8(entry.attribute);
    }
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncDetourObjProc(const RSVP_DETOUR_INFO_S *detour, uint8_t *place, uint16_t *length,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({detour, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_DETOUR, RSVP_DETOUR_IPV4);
    for (uint32_t i = 0; i < detour->count && io.ok; i++) {
        WIRE_U32(detour->entries[i].plr);
        WIRE_U32(detour->entries[i].avoidNode);
    }
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncLabelRequestObjProc(const RSVP_LABEL_REQUEST_S *request, uint8_t *place, uint16_t *length,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_LABEL_REQUEST, request->cType);
    if (request->cType == RSVP_LABEL_REQUEST_PLAIN) {
        WIRE_U16(request->reserved);
    } else if (request->cType == RSVP_LABEL_REQUEST_GMPLS) {
        WIRE_U8(request->encodingType);
        WIRE_U8(request->switchingType);
    } else {
        // The object is open but not closed, so length has not grown by it.
        return RSVP_ERR;
    }
    WIRE_U16(request->protocol);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncSessionAttribObjProc(const RSVP_SESSION_ATTR_S *attr, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kPadding[3] = {};
    if (RSVP_AnyNull({attr, place, length, local}))
        return RSVP_ERR;
    if (attr->cType != RSVP_ATTRIBUTE_AFFINITY && attr->cType != RSVP_ATTRIBUTE_PLAIN)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_SESSION_ATTRIBUTE, attr->cType);
    if (attr->cType == RSVP_ATTRIBUTE_AFFINITY) {
        WIRE_U32(attr->excludeAny);
        WIRE_U32(attr->includeAny);
        WIRE_U32(attr->includeAll);
    }
    WIRE_U8(attr->setupPriority);
    WIRE_U8(attr->holdingPriority);
    WIRE_U8(attr->flags);
    WIRE_U8(attr->nameLength);
    RSVP_WireBytes(io, "name", RSVP_SessionName(attr), attr->nameLength);
    // nameLength is sent without the padding. A length of 5 gives 4 - 1 = 3 zero bytes; a length
    // of 8 gives 4, which the outer modulo turns into 0. Three bytes are the most that can be
    // needed, hence the size of kPadding.
    RSVP_WireBytes(io, "padding", kPadding, (4 - attr->nameLength % 4) % 4);
    return RSVP_CloseObject(io, place, length);
}

// Bandwidth as older routers read it: kilobits per second as a whole number.
static uint32_t CompatibleBandwidth(float bytesPerSecond)
{
    static constexpr float kBytesPerKilobit = 125;
    // The division is done when the check returns 0; otherwise 0 is sent. 1250000 bytes per second
    // give 10000 kilobits per second.
    return ZIB_FPCLASSIFY_Check(bytesPerSecond, kBytesPerKilobit) == 0
               ? ZIB_Float2Uint32(bytesPerSecond / kBytesPerKilobit)
               : 0;
}

uint32_t RSVP_EncFastRerouteObjProc(const RSVP_FAST_REROUTE_S *fastReroute, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kPriorities = 8;
    if (RSVP_AnyNull({fastReroute, place, length, local}))
        return RSVP_ERR;
    if (fastReroute->setupPriority >= kPriorities || fastReroute->holdingPriority >= kPriorities)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_FAST_REROUTE, 1);
    WIRE_U8(fastReroute->setupPriority);
    WIRE_U8(fastReroute->holdingPriority);
    WIRE_U8(fastReroute->hopLimit);
    WIRE_U8(fastReroute->flags);
    // With bwCompatible at 1 the same 4 bytes hold a whole number instead of a float. The object
    // keeps its size, and no other field is written differently to tell the two forms apart, so
    // both ends must agree on one.
    if (local->bypass.bwCompatible == 1)
        WireUint<4>(io, "bandwidth", CompatibleBandwidth(fastReroute->bandwidth));
    else
        WIRE_F32(fastReroute->bandwidth);
    // Here includeAny comes first, while a session attribute starts with excludeAny. The orders
    // belong to the two objects and must not be made alike.
    WIRE_U32(fastReroute->includeAny);
    WIRE_U32(fastReroute->excludeAny);
    WIRE_U32(fastReroute->includeAll);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncLspTypeObjProc(uint32_t lspType, uint32_t isCompatible, uint8_t *place, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({place, length, local}))
        return RSVP_ERR;
    uint8_t classNum = isCompatible == 1 ? RSVP_CLASS_PRIVATE : RSVP_CLASS_LSP_TYPE;
    uint8_t cType = isCompatible == 1 ? RSVP_PRIVATE_LSP_TYPE : RSVP_LSP_TYPE_CTYPE;
    RSVP_TRACE(RSVP_DBG_OBJECT, "CRC classnum is %u, classtype is %u!", classNum, cType);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, classNum, cType);
    // The private form puts the enterprise code in front, so its body has 8 bytes against 4 for
    // the other one.
    if (isCompatible == 1)
        WIRE_U32(local->codec.enterpriseCode);
    WIRE_U32(lspType);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncPathCheckObjProc(const RSVP_PATH_CHECK_S *check, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kMark = 0x4B5A4B5A;           // "KZKZ"
    static constexpr uint32_t kDiscriminators = 0x000C0001; // 12 bytes, type 1
    static constexpr uint32_t kType = 0x00080002;           // 8 bytes, type 2
    if (RSVP_AnyNull({check, place, length, local}))
        return RSVP_ERR;
    uint32_t typeWord = check->type; // its low-order byte is what a receiver keeps
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_PATH_CHECK, 1);
    // The body is the mark and two TLVs whose lengths count their own first word: 12 covers that
    // word and the two discriminators, 8 covers it and the type word. With the mark this makes 24
    // bytes.
    WIRE_U32(kMark);
    WIRE_U32(kDiscriminators);
    WIRE_U32(check->left);
    WIRE_U32(check->right);
    WIRE_U32(kType);
    WIRE_U32(typeWord);
    return RSVP_CloseObject(io, place, length);
}

// A record without this object is a success, so the row in kPathObjects can be unconditional. The
// record is not const because a leave-out mark is cleared here.
uint32_t RSVP_EncOrluAbilityObjProc(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kLeaveOut = 0x01;
    if (RSVP_AnyNull({msg, place, length, local}))
        return RSVP_ERR;
    RSVP_PATH_PART_S &path = msg->path;
    if (!RSVP_IsPresent(msg, RSVP_HAS_DIAGNOSE))
        return RSVP_OK;
    // The mark works once: this Path goes without the object, and the next one encoded from the
    // same record carries it unless the bit is set anew.
    if ((path.orluControl & kLeaveOut) != 0) {
        path.orluControl = static_cast<uint8_t>(path.orluControl & ~kLeaveOut);
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "rsvp don't carry orlu obj when encode orlu object.(sessionId = %u, ingressLsrId = 0x%x, "
                   "egressLsrId = 0x%x, lspId = %u)",
                   path.session.tunnelId, path.session.tunnelExtId, path.session.destination,
                   path.senderTemplate.lspId);
        return RSVP_OK;
    }
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_PRIVATE, RSVP_PRIVATE_ORLU);
    WIRE_U8(path.orluAbility);
    RSVP_WireReserved<3>(io);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncP2mpTrafficOperObjProc(const uint32_t *trafficOper, uint8_t *place, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({trafficOper, place, length, local}))
        return RSVP_ERR;
    uint32_t sent = *trafficOper & RSVP_ADMIN_STATUS_BITS;
    RSVP_TRACE(RSVP_DBG_PATH, "Encode Traffic Oper object [AdminValue=0x%x].", sent);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_PRIVATE, RSVP_PRIVATE_TRAFFIC_OPER);
    WIRE_U32(sent);
    return RSVP_CloseObject(io, place, length);
}

// A refused object is left out; the others follow.
uint32_t RSVP_EncGmplsInfoInPathMsg(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, place, length, local}))
        return RSVP_ERR;
    const RSVP_PATH_PART_S &path = msg->path;
    uint16_t start = *length;
    // place stays where it is, and the next object goes as far behind it as length has grown. With
    // start at 100 and an upstream label of 8 bytes, length is 108 and the next object is written
    // at place + 8. An encoder that adds nothing to length has its bytes overwritten.
    auto next = [&] { return place + (*length - start); };
    if (RSVP_IsPresent(msg, RSVP_HAS_UPSTREAM_LABEL))
        (void)RSVP_EncGmplsUpStreamLabelObjProc(&path.upstreamLabel, next(), length, local);
    if (RSVP_IsPresent(msg, RSVP_HAS_NOTIFY_REQUEST))
        (void)RSVP_EncGmplsNotifyRequestObjProc(&path.notifyNode, next(), length, local);
    if (RSVP_IsPresent(msg, RSVP_HAS_ADMIN_STATUS))
        (void)RSVP_EncGmplsAdminStatusObjProc(&path.adminStatus, next(), length, local);
    if (RSVP_IsPresent(msg, RSVP_HAS_POLICY_DATA))
        (void)RSVP_EncGmplsPolicyObjProc(&path.policy, next(), length, local);
    return RSVP_OK;
}

static uint32_t WriteAdspecParams(RSVP_WRITER_S &io, const RSVP_ADSPEC_PARAM_S (&params)[4], uint32_t count)
{
    // Tested before the first write, because the counts of guaranteedMore and controlledLoadParams
    // come from the record and could exceed the 4 entries.
    if (count > std::size(params))
        return RSVP_ERR;
    for (uint32_t i = 0; i < count; i++)
        RSVP_WireAdspecParam(io, params[i]);
    return RSVP_OK;
}

// The three service writers append to an ADSPEC object that is already open; they neither close it
// nor touch the running length. The general service has a fixed count of 4 parameters.
uint32_t RSVP_GeneralServiceProc(const RSVP_ADSPEC_S *adspec, RSVP_WRITER_S *io, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({adspec, io}))
        return RSVP_ERR;
    RSVP_WireServiceHead(*io, adspec->general);
    return WriteAdspecParams(*io, adspec->generalParams, 4);
}

// Four fixed parameters come first, then up to 4 further ones. The result of the first call can be
// dropped, as a count of 4 is not refused.
uint32_t RSVP_GuaranteedServiceProc(const RSVP_ADSPEC_S *adspec, RSVP_WRITER_S *io, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({adspec, io}))
        return RSVP_ERR;
    RSVP_WireServiceHead(*io, adspec->guaranteed);
    (void)WriteAdspecParams(*io, adspec->guaranteedParams, 4);
    return WriteAdspecParams(*io, adspec->guaranteedMore, adspec->guaranteedMoreCount);
}

uint32_t RSVP_ControlledServiceProc(const RSVP_ADSPEC_S *adspec, RSVP_WRITER_S *io, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({adspec, io}))
        return RSVP_ERR;
    RSVP_WireServiceHead(*io, adspec->controlledLoad);
    return WriteAdspecParams(*io, adspec->controlledLoadParams, adspec->controlledLoadCount);
}

uint32_t RSVP_EncAdSpecObjProc(const RSVP_ADSPEC_S *adspec, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kGeneralService = 1;
    if (RSVP_AnyNull({adspec, place, length, local}) || adspec->general.service != kGeneralService)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_ADSPEC, RSVP_ADSPEC_INTSERV);
    WIRE_U8(adspec->version);
    WIRE_U8(adspec->reserved);
    // words is sent as the record has it and is not recomputed, so it has to match the services
    // written below; leaving one out means changing it too.
    WIRE_U16(adspec->words);
    if (RSVP_GeneralServiceProc(adspec, &io, local) != RSVP_OK)
        return RSVP_ERR;
    if (adspec->hasGuaranteed == 1 && RSVP_GuaranteedServiceProc(adspec, &io, local) != RSVP_OK)
        return RSVP_ERR;
    if (adspec->hasControlledLoad == 1 && RSVP_ControlledServiceProc(adspec, &io, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_CloseObject(io, place, length);
}

static uint32_t EncodeLspType(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_EncLspTypeObjProc(msg->path.lspType, msg->path.isCompatLspType, place, length, local);
}

// Writes its own log line, which is why its row has HAS_TOLD. A refused object has already been
// added to length, so the Path must not go on after it.
static uint32_t EncodeUnknownObjects(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_EncKeptObjects(msg, place, length, local) != RSVP_OK)
        return RSVP_FAIL("Encode Unknown Object Fail");
    return RSVP_OK;
}

// A Path asks for one kind of protection: FAST_REROUTE stands in for DETOUR.
static uint32_t EncodeDetour(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsPresent(msg, RSVP_HAS_FAST_REROUTE))
        return RSVP_OK;
    return RSVP_EncDetourObjProc(msg->path.detour, place, length, local);
}

static uint32_t EncodeGmplsObjects(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    return IsGmpls(msg->path) ? RSVP_EncGmplsInfoInPathMsg(msg, place, length, local) : RSVP_OK;
}

static uint32_t EncodeClassType(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_CLASSTYPE_S &classType = msg->path.classType;
    // Class type 0 is the default of DS-TE, so alone it is not sent. Two to eight class types use
    // the extended object. A count of 0 or above 8 is reported, and the Path goes on without the
    // object because the row is LEFT_OUT.
    if (classType.count == 1)
        return classType.classType != 0 ? RSVP_EncClassTypeObjProc(&msg->path.classType, place, length, local)
                                        : RSVP_OK;
    if (classType.count >= 2 && classType.count <= 8)
        return RSVP_EncExtendedClassTypeObjProc(&msg->path.classType, place, length, local);
    return RSVP_ASSERT("%u class types", classType.count);
}

static uint32_t EncodeLeaves(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    return msg->path.session.cType == RSVP_SESSION_P2MP
               ? RSVP_P2MP_EncSubLspDescriptorList(&msg->path.s2lList, place, length, local)
               : RSVP_OK;
}

static const RSVP_S2L_DESC_NODE_S *FirstLeaf(const RSVP_COMM_MSG_S *msg)
{
    return RSVP_ListFirst(msg->path.s2lList);
}

// The objects of a Path in the order in which they are sent.
struct PATH_OBJECT_S {
    uint32_t has;   // sent when the record holds this object; 0: always
    uint32_t error; // told in the log when the Path fails for it; or one of the following
    uint32_t (*encode)(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
};
enum : uint32_t {
    LEFT_OUT = 0, // a refused object does not stop the Path
    HAS_TOLD = 1, // the encoder has written its own log line
};
// clang-format off
#define ROW(has, error, encoder, component) \
    {has, error, [](RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local) -> uint32_t { \
        return encoder(component, place, length, local); }}
// The component of a row is pasted into its lambda and evaluated when the row runs, so
// FirstLeaf(msg)->ero is not touched unless the ERO bit is set. Moving a row moves the object in
// the packet. Taking the XRO row as an example: without RSVP_HAS_XRO it is skipped; with it, a
// refusal stops the Path and 521 is logged.
static constexpr PATH_OBJECT_S kPathObjects[] = {
    // when the record has          error     encoder                            component
    ROW(0,                          260,      RSVP_EncSessionObjProc,            &msg->path.session),
    ROW(0,                          258,      RSVP_EncRsvpHopObjProc,            &msg->path.hop),
    ROW(0,                          241,      RSVP_EncTimeValuesObjProc,         &msg->path.refreshPeriod),
    ROW(RSVP_HAS_ERO,               244,      RSVP_EncERObjProc,                 FirstLeaf(msg)->ero),
    ROW(RSVP_HAS_XRO,               521,      RSVP_EncXRObjProc,                 msg->path.xro),
    ROW(0,                          246,      RSVP_EncLabelRequestObjProc,       &msg->path.labelRequest),
    ROW(RSVP_HAS_SESSION_ATTRIBUTE, 250,      RSVP_EncSessionAttribObjProc,      &msg->path.sessionAttr.head),
    ROW(0,                          242,      RSVP_EncSenderTemplateObjProc,     &msg->path.senderTemplate),
    ROW(0,                          LEFT_OUT, RSVP_EncSenderTspecObjProc,        &msg->path.senderTspec),
    ROW(RSVP_HAS_RECOVERY_LABEL,    518,      RSVP_EncRecoveryLabelObjProc,      &msg->path.recoveryLabel),
    ROW(RSVP_HAS_LSP_TYPE,          520,      EncodeLspType,                     msg),
    ROW(0,                          522,      RSVP_EncOrluAbilityObjProc,        msg),
    ROW(0,                          LEFT_OUT, RSVP_EncNbrInfoTrkSrcObjProc,      msg),
    ROW(RSVP_HAS_UNKNOWN,           HAS_TOLD, EncodeUnknownObjects,              msg),
    ROW(RSVP_HAS_ADSPEC,            243,      RSVP_EncAdSpecObjProc,             &msg->path.adspec),
    ROW(RSVP_HAS_RRO,               245,      RSVP_EncRRObjProc,                 msg->path.rro),
    ROW(RSVP_HAS_FAST_REROUTE,      247,      RSVP_EncFastRerouteObjProc,        &msg->path.fastReroute),
    ROW(RSVP_HAS_DETOUR,            248,      EncodeDetour,                      msg),
    ROW(RSVP_HAS_PROTECTION,        LEFT_OUT, RSVP_EncGmplsProtectionObjProc,    &msg->path.protection),
    ROW(0,                          LEFT_OUT, EncodeGmplsObjects,                msg),
    ROW(RSVP_HAS_CLASSTYPE,         LEFT_OUT, EncodeClassType,                   msg),
    ROW(0,                          244,      EncodeLeaves,                      msg),
    ROW(RSVP_HAS_PATH_CHECK,        LEFT_OUT, RSVP_EncPathCheckObjProc,          &msg->path.pathCheck),
};
#undef ROW
// clang-format on

// What the record says it holds must be there.
static bool HasItsRoutes(const RSVP_COMM_MSG_S *msg)
{
    const RSVP_S2L_DESC_NODE_S *first = FirstLeaf(msg);
    // The ERO hangs on the first leaf, so both the leaf and its route must be there; the ERO row
    // dereferences the leaf without a test. A record marked with neither route passes.
    bool isComplete = (!RSVP_IsPresent(msg, RSVP_HAS_ERO) || (first && first->ero)) &&
                      (!RSVP_IsPresent(msg, RSVP_HAS_XRO) || msg->path.xro);
    if (!isComplete)
        (void)RSVP_ASSERT("a Path without the route that it is marked with");
    return isComplete;
}

static uint32_t EncodePath(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t(&mask)[4] = msg->mask.words;
    if (msg->head.sendTtl == 0)
        return RSVP_FAIL("rsvp msg ttl is zero");
    if ((mask[0] & RSVP_PATH_MANDATORY) != RSVP_PATH_MANDATORY)
        return RSVP_FAIL("rsvp msg miss object, mask is %u, %u, %u, %u.", mask[0], mask[1], mask[2], mask[3]);
    if (!HasItsRoutes(msg))
        return RSVP_ERR;

    // Must stay the same condition as in RSVP_EncodePathCapIpHeard: it sets how much room is left
    // before the objects, and the head written later has to fill exactly that room.
    bool hasAlert = msg->head.msgType == RSVP_MSG_PATH && !IsGmpls(msg->path);
    uint32_t ipHead = hasAlert ? RSVP_IP_HEAD_ALERT : RSVP_IP_HEAD;
    // Objects are written at their final place, behind room for the IP head and the common head,
    // so nothing has to be moved afterwards.
    uint8_t *objects = packet + ipHead + RSVP_COMMON_HEAD;
    for (const PATH_OBJECT_S &object : kPathObjects) {
        if (object.has != 0 && !RSVP_IsPresent(msg, object.has))
            continue;
        // The encoder runs before LEFT_OUT is looked at. A refusal under LEFT_OUT goes on like a
        // success, and the next object is placed by the length as it then stands.
        if (object.encode(msg, objects + *length, length, local) == RSVP_OK || object.error == LEFT_OUT)
            continue;
        return object.error == HAS_TOLD ? RSVP_ERR : RSVP_FAIL("RSVP_COMMON_ERR_PROC[%u]!", object.error);
    }
    // Has to precede the IP head, which takes the total length from the same variable.
    if (RSVP_FinishMessage(msg, packet, ipHead, length, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_EncodePathCapIpHeard(msg, packet, length, &msg->path, local);
    return RSVP_OK;
}

uint32_t RSVP_EncodePathMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    uint32_t result = EncodePath(msg, packet, length, local);
    // Done after a failure too, which is why the result is held back until here.
    if (msg->head.msgType == RSVP_MSG_RECOVERY_PATH)
        msg->path.rro = nullptr; // lent by the path state block: must not be freed with the record
    return result;
}

// Writes the IP head in front of a message that is already complete. A Path without the GMPLS flag
// gets the router alert form, which makes routers on the way look at the packet; a GMPLS Path and
// other message types get the common head. A null argument gives packet back with no head written.
uint8_t *RSVP_EncodePathCapIpHeard(const RSVP_COMM_MSG_S *msg, uint8_t *packet, const uint16_t *totalLength,
                                   const RSVP_PATH_PART_S *path, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, totalLength, path, local}))
        return packet;
    if (msg->head.msgType == RSVP_MSG_PATH && !IsGmpls(*path))
        return RSVP_EncapIpAlertHdr(packet, *totalLength, msg->srcAddr, msg->dstAddr, msg->ipTtl, local);
    return RSVP_EncapCommonIpHdr(packet, *totalLength, msg->srcAddr, msg->dstAddr, msg->ipTtl, local);
}
