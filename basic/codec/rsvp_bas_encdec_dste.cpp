#include "basic/codec/rsvp_bas_encdec_dste.h"

#include <algorithm>

#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encode.h"

static constexpr RSVP_SOURCE_S kSource{1011, "rsvp_bas_encdec_dste"};

static constexpr uint8_t kClassTypes = 8;
static constexpr uint8_t kClassTypeBits = 7;

static bool HasBandwidth(float bandwidth)
{
    static constexpr float kNothing = 1e-6F;
    return !(bandwidth > -kNothing && bandwidth < kNothing);
}

uint32_t RSVP_EncClassTypeObjProc(RSVP_CLASSTYPE_S *classType, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({classType, place, length, local}))
        return RSVP_ERR;
    classType->reserved = 0;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_CLASSTYPE, 1);
    RSVP_WireReserved<3>(io);
    WIRE_U8(classType->classType);
    return RSVP_CloseObject(io, place, length);
}

// One class type of the extended object.
struct BANDWIDTH_S {
    uint8_t type;
    uint16_t length;
    uint8_t classType;
    float bandwidth;
};
static constexpr uint16_t kBandwidthLength = 8;

static void WireBandwidth(auto &io, auto &entry)
{
    WIRE_U8(entry.type);
    WIRE_U16(entry.length);
    WIRE_U8(entry.classType);
    WIRE_F32(entry.bandwidth);
}

uint32_t RSVP_EncExtendedClassTypeObjProc(const RSVP_CLASSTYPE_S *classType, uint8_t *place, uint16_t *length,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({classType, place, length, local}) || classType->classType >= kClassTypes)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_EXT_CLASSTYPE, 1);
    for (uint8_t i = 0; i <= classType->classType; i++) {
        const BANDWIDTH_S entry{1, kBandwidthLength, i, classType->bandwidth[i]};
        if (HasBandwidth(entry.bandwidth))
            WireBandwidth(io, entry);
    }
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_DecodeClassTypeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, classType, ctx, local}))
        return RSVP_ERR;
    return local->codec.strictClassType == 1 ? RSVP_DecodeClassTypeObj_Ex(body, head, classType, ctx, local)
                                             : RSVP_DecodeClassType_Loose(body, head, classType, ctx, local);
}

uint32_t RSVP_DecodeClassTypeObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                    RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_REFUSAL_S kInvalidClassType{RSVP_ERRPKT_NONE, RSVP_ERR_DSTE, 3};
    if (RSVP_AnyNull({body, classType, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_CLASSTYPE))
        return RSVP_DecodeClassType_Loose(body, head, classType, ctx, local);

    uint32_t result = RSVP_DecodeClassType_Loose(body, head, classType, ctx, local);
    if (result != RSVP_OK || classType->classType != 0)
        return result;
    RSVP_ClearObject(ctx->mask, RSVP_HAS_CLASSTYPE);
    return RSVP_REFUSE(kInvalidClassType, "CT0 is unsupported in classtype object.");
}

uint32_t RSVP_DecodeClassType_Loose(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                    RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kLength = 8;
    if (RSVP_AnyNull({body, classType, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_CLASSTYPE)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Duplicated received object.(ObjType = ClassType)");
        return RSVP_OK;
    }
    if (head.cType != 1)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "Invalid Ctype of ClassType object.(Ctype = %u)", head.cType);
    if (head.length < kLength)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    classType->count = 1;
    classType->classType = body[3] & kClassTypeBits;
    RSVP_MarkPresent(ctx, RSVP_HAS_CLASSTYPE);
    return RSVP_OK;
}

// The class type that an entry is for: some senders swap the two single bytes.
static uint32_t FindClassType(const BANDWIDTH_S &entry, uint8_t *classType, RSVP_LOCAL_DATA_S *local)
{
    auto last = static_cast<uint8_t>(entry.classType & kClassTypeBits);
    if (entry.type != 1 && last != 1)
        return RSVP_FAIL("wrong extended class type :%d, %d", entry.type, last);
    *classType = entry.type == 1 ? last : entry.type;
    return RSVP_OK;
}

uint32_t RSVP_DecodeExtendedClassTypeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                         RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, classType, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_CLASSTYPE)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "classtype is process");
        return RSVP_OK;
    }
    if (head.cType != 1)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "unknown extended class type ctype:%d", head.cType);
    if (head.length <= sizeof(head) || (head.length - sizeof(head)) % kBandwidthLength != 0)
        return RSVP_ERR;

    uint8_t stored = 0;
    classType->classType = 0;
    size_t entries = std::min<size_t>((head.length - sizeof(head)) / kBandwidthLength, kClassTypes);
    RSVP_READER_S io{body, body + entries * kBandwidthLength, true};
    for (size_t i = 0; i < entries; i++) {
        BANDWIDTH_S entry{};
        WireBandwidth(io, entry);
        if (entry.type >= kClassTypes)
            return RSVP_ERR;
        if (entry.length != kBandwidthLength)
            return RSVP_FAIL("wrong extended class type subobject len:%d", entry.length);
        if (!HasBandwidth(entry.bandwidth))
            continue;
        uint8_t index = 0;
        if (FindClassType(entry, &index, local) != RSVP_OK)
            return RSVP_ERR;
        if (HasBandwidth(classType->bandwidth[index]))
            continue; // the first value stays
        classType->bandwidth[index] = entry.bandwidth;
        classType->classType = std::max(classType->classType, index);
        stored++;
    }
    classType->count = stored;
    if (stored != 0)
        RSVP_MarkPresent(ctx, RSVP_HAS_CLASSTYPE);
    return RSVP_OK;
}
