/*
 * Decodes single objects of reservation messages into typed fields, and checks afterwards whether
 * a message had what its style needs. The style, confirm and label decoders read through a bounded
 * reader, judge the value, and mark the object present only once it is accepted. LSP attributes
 * take another path: the raw body is copied, the flags are parsed from that copy, and the copy can
 * later be duplicated for each sender. The two mask checks belong after the walk, since they rely
 * on the style and presence bits that decoding leaves in the context.
 */
#include "basic/codec/rsvp_bas_decode_resv.h"

#include <algorithm>

#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"

static constexpr RSVP_SOURCE_S kSource{1167, "rsvp_bas_decode_resv"};

uint32_t RSVP_DecodeStyleObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_STYLE_S *style, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kStyleBits = 0x1F;
    if (RSVP_AnyNull({body, style, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_STYLE))
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "repeat process style object");
    if (head.cType != 1)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "unkown style ctype, ctype = %d", head.cType);

    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    uint32_t optionVector = 0;
    // The WIRE macros read through the local reader, which has to be named io. One look at io.ok
    // after the last read covers both fields.
    WIRE_U8(style->flags);
    WIRE_U24(optionVector);
    if (!io.ok)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    // Only the lowest five bits of the 24-bit option vector name the style, and the rest are
    // ignored: 0xABCD32 & 0x1F gives 0x12.
    style->style = static_cast<uint8_t>(optionVector & kStyleBits);
    // Stored before the style is judged, so that RSVP_CheckMaskForResvMsg can still tell a refused
    // WF from an unknown style.
    ctx->style = style->style;
    if (style->style != RSVP_STYLE_FF && style->style != RSVP_STYLE_SE)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "Not support style:%d.\r\n", style->style);
    RSVP_MarkPresent(ctx, RSVP_HAS_STYLE);
    return RSVP_OK;
}

uint32_t RSVP_DecodeResvConfObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *receiver, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, receiver, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_RESV_CONFIRM))
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "repeat process resvconf object.");
    if (head.cType != RSVP_CTYPE_IPV4)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "unknown resvconf ctype, ctype=%d.", head.cType);

    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(*receiver);
    if (!io.ok)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    // A zero address that fails the unicast test is traced but still accepted and marked present.
    // Other addresses that fail it are refused, though *receiver has already been overwritten by
    // then.
    if (!RSVP_IsUnicast(*receiver)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "wrong resvconf ip addr, ip addr=%u.", *receiver);
        if (*receiver != 0)
            return RSVP_Refuse(RSVP_BAD_CTYPE, head, ctx, local);
    }
    RSVP_MarkPresent(ctx, RSVP_HAS_RESV_CONFIRM);
    return RSVP_OK;
}

// There is no test for a repeated label here, unlike for style and confirm: a later label
// overwrites what 'label' held.
uint32_t RSVP_DecodeLabelObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_S *label, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, label, ctx, local}))
        return RSVP_ERR;
    if (head.cType != RSVP_LABEL_MPLS && head.cType != RSVP_LABEL_GENERALIZED)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "Unknown label ctype(type = %d) while decode resv msg.", head.cType);
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(label->label);
    if (!io.ok)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    label->cType = head.cType;
    // The same upper limit applies to both label types, so a generalized label is not free to use
    // all 32 bits.
    if (label->label > RSVP_LABEL_MAX)
        return RSVP_REFUSE(RSVP_BAD_LABEL, "UnAccept label(value = 0x%x) while decode resv msg!", label->label);
    RSVP_MarkPresent(ctx, RSVP_HAS_LABEL);
    return RSVP_OK;
}

// Walks the TLVs up to the first one of type 1 and takes its flags; other well-formed types are
// stepped over. Any TLVs behind the flags are not looked at.
uint32_t RSVP_ParseAttributeFlag(RSVP_LSP_ATTR_INFO_S *attributes, uint32_t bodyLength, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kAttributeFlags = 1;
    static constexpr uint32_t kLeastLength = 8; // a TLV with a value, which comes in words
    static constexpr char kBadLength[] = "sub obj len is not correct.";
    // The elements of the list are evaluated before the call, so 'attributes' has to be tested
    // inside the expression before its body is read.
    if (RSVP_AnyNull({attributes, attributes ? attributes->body : nullptr, local}))
        return RSVP_ERR;
    if (bodyLength < kLeastLength || bodyLength % 4 != 0)
        return RSVP_FAIL(kBadLength);

    RSVP_READER_S tlvs{attributes->body, attributes->body + bodyLength, true};
    RSVP_PART_S tlv{};
    while (RSVP_NextPart(tlvs, RSVP_TLV_FORM, tlv) == RSVP_STEP_PART) {
        // The type is big-endian: the bytes 0x00 0x01 give 0 << 8 | 1 = 1.
        auto type = static_cast<uint16_t>(tlv.head[0] << 8 | tlv.head[1]);
        RSVP_TRACE(RSVP_DBG_OBJECT, "Dec attribute sub obj type:%u", type);
        RSVP_TRACE(RSVP_DBG_OBJECT, "Dec attribute sub obj length:%zu", tlv.length);
        if (tlv.length < kLeastLength || tlv.length % 4 != 0)
            return RSVP_FAIL(kBadLength);
        if (type != kAttributeFlags)
            continue;
        RSVP_READER_S io = tlv.body;
        // Takes the first word of the value only, so a longer flags TLV loses the rest here. The
        // length test above ensures that this word exists.
        WIRE_U32(attributes->attrFlags);
        RSVP_TRACE(RSVP_DBG_OBJECT, "Dec attribute flags tlv:0x%x", attributes->attrFlags);
        return RSVP_OK;
    }
    // Reached when the TLVs run out without a flags TLV as well as when one does not fit, so
    // attributes without flags count as a failure.
    return RSVP_FAIL("sub len exceed the total length.");
}

// Replaces what 'attributes' held by a copy of the object.
static uint32_t StoreAttributes(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LSP_ATTR_INFO_S *attributes,
                                RSVP_LOCAL_DATA_S *local)
{
    RSVP_Free(&attributes->body, local);
    // Object lengths include the 4-byte header, so a length of 12 stores 8 bytes. Callers must
    // rule out shorter lengths first, because a length below 4 would wrap around in this unsigned
    // subtraction.
    size_t size = head.length - sizeof(head);
    *attributes = {0, head.length, head.classNum, head.cType, RSVP_NewArray<uint8_t>(RSVP_MEM_SIGNAL, size, local)};
    if (!attributes->body)
        return RSVP_FAIL("malloc memory failed");
    std::copy(body, body + size, attributes->body);
    return RSVP_OK;
}

// 4 bytes of object header plus the 8 bytes of the shortest TLV with a value.
static constexpr uint16_t kLeastAttributes = 12; // with the flags alone

uint32_t RSVP_DecodeLspAttributesObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LSP_ATTR_INFO_S *attributes,
                                     const RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList, RSVP_OBJECT_SET_S *mask,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, attributes, unknownList, mask, local}))
        return RSVP_ERR;
    if (head.length < kLeastAttributes || head.length % 4 != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "ObjLen is not correct.");
    } else {
        RSVP_TRACE(RSVP_DBG_OBJECT, "Dec attribute flags tlv, class: %u, Ctype:%u, Len:%u", head.classNum, head.cType,
                   head.length);
        uint32_t bodyLength = head.length - uint32_t{sizeof(head)};
        // The body is stored first because the parser reads from the stored copy, not from the
        // packet. The bit is set only when both steps succeed.
        if (StoreAttributes(body, head, attributes, local) == RSVP_OK &&
            RSVP_ParseAttributeFlag(attributes, bodyLength, local) == RSVP_OK) {
            RSVP_SetObject(*mask, RSVP_HAS_LSP_ATTRIBUTES);
            return RSVP_OK;
        }
    }
    // Bad length, lack of memory and bad TLVs all end here, so after a failure 'attributes' is
    // zeroed and owns nothing.
    RSVP_Free(&attributes->body, local);
    *attributes = {};
    return RSVP_ERR;
}

uint32_t RSVP_DecodeFurtherLspAttributes(const uint8_t *body, RSVP_OBJ_HEAD_S head,
                                         RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList, RSVP_DECODE_CTX_S *ctx,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, unknownList, ctx, local}))
        return RSVP_ERR;
    if (head.cType == 1) {
        // A trial decode into throwaway variables: it rejects a malformed object without replacing
        // the attributes already accepted or marking the context. C-types other than 1 skip the
        // trial.
        RSVP_LSP_ATTR_INFO_S attributes{};
        RSVP_OBJECT_SET_S mask{};
        const uint32_t ret = RSVP_DecodeLspAttributesObj(body, head, &attributes, unknownList, &mask, local);
        RSVP_Free(&attributes.body, local);
        if (ret != RSVP_OK)
            return ret;
    }
    return RSVP_DecodeUnknownObj(body, head, unknownList, ctx, local);
}

uint32_t RSVP_CopyLspAttributeToFilterSpecNode(const RSVP_LSP_ATTR_INFO_S *attributes,
                                               RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local)
{
    // The length test also protects the subtraction in StoreAttributes, and turns away a zeroed
    // structure left by a failed decode.
    if (RSVP_AnyNull({attributes, flowList, local}) || attributes->length < kLeastAttributes)
        return RSVP_ERR;
    RSVP_OBJ_HEAD_S head{attributes->length, attributes->classNum, attributes->cType};
    for (RSVP_FLOW_DESC_NODE_S &flow : *flowList) {
        for (RSVP_FILTER_SPEC_NODE_S &filter : flow.filterList) {
            // Each filter needs its own buffer, because RSVP_FREEFilteSpecList frees the body
            // filter by filter; a shared one would be freed twice. Attributes that a filter
            // already had are replaced. A failed copy does not change the RSVP_OK returned at the
            // end.
            if (StoreAttributes(attributes->body, head, &filter.lspAttributes, local) != RSVP_OK)
                continue; // this sender goes without
            // StoreAttributes resets the flags to 0, so they are set after it.
            filter.lspAttributes.attrFlags = attributes->attrFlags;
            RSVP_MarkPresent(&filter, RSVP_HAS_LSP_ATTRIBUTES);
        }
    }
    return RSVP_OK;
}

uint32_t RSVP_DecDownReasonObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_DOWN_REASON_S *reason,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, reason, local}))
        return RSVP_ERR;
    if (head.cType != RSVP_DOWN_REASON_CTYPE) {
        RSVP_TRACE(RSVP_DBG_OBJECT, "unknown c-type in down reason object:%u", head.cType);
        return RSVP_ERR;
    }
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    RSVP_WireDownReason(io, *reason);
    return io.ok ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_DecodeDownReasonOrUnknown(RSVP_OBJECT_S object, RSVP_DOWN_REASON_S *reason, RSVP_COMM_MSG_S *msg,
                                        RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kLength = 16;
    RSVP_OBJ_HEAD_S head = object.head;
    // Class, C-type and the full length, 4 header bytes plus 12 of body, must all match. An object
    // of this class with another length is therefore handled as unknown instead of being decoded.
    if (head.classNum != RSVP_CLASS_DOWN_REASON || head.cType != RSVP_DOWN_REASON_CTYPE || head.length != kLength)
        return RSVP_DecodeUnknownObj(object.body, head, &msg->unknownList, ctx, local);
    RSVP_MarkPresent(ctx, RSVP_HAS_DOWN_REASON);
    return RSVP_DecDownReasonObj(object.body, head, reason, local);
}

uint32_t RSVP_CheckMaskForResvMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, local}))
        return RSVP_ERR;
    uint32_t present = ctx->mask.words[0];
    if (ctx->style == RSVP_STYLE_WF)
        RSVP_TRACE(RSVP_DBG_ERROR, "can't support WF style\r\n");
    else if (ctx->style != RSVP_STYLE_FF && ctx->style != RSVP_STYLE_SE)
        RSVP_TRACE(RSVP_DBG_ERROR, "unknow style:%d.\r\n", ctx->style);
    else if ((present & RSVP_RESV_MANDATORY) != RSVP_RESV_MANDATORY)
        RSVP_TRACE(RSVP_DBG_ERROR, "some indispensability objects absencent[0x%x]\r\n", present);
    else
        return RSVP_OK;
    // The three failures above share this counter, so a missing object is counted as a style error
    // too.
    RSVP_RecordRcvPacket(RSVP_ERRPKT_STYLE, local);
    return RSVP_MSG_REFUSED;
}

uint32_t RSVP_CheckMaskByStyle(uint32_t common, const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, local}))
        return RSVP_ERR;
    bool isKnown = ctx->style == RSVP_STYLE_FF || ctx->style == RSVP_STYLE_SE || ctx->style == RSVP_STYLE_WF;
    // WF covers any sender and so needs a FLOWSPEC where the other styles need a FILTER_SPEC. An
    // unknown style also gets the FILTER_SPEC bit here, but isKnown refuses it anyway.
    uint32_t needed = common | (ctx->style == RSVP_STYLE_WF ? RSVP_HAS_FLOWSPEC : RSVP_HAS_FILTER_SPEC);
    if (isKnown && (ctx->mask.words[0] & needed) == needed)
        return RSVP_OK;
    RSVP_RecordRcvPacket(RSVP_ERRPKT_STYLE, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "miss object, style = %d", ctx->style);
    return RSVP_MSG_REFUSED;
}
