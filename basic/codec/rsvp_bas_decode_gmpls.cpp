#include "basic/codec/rsvp_bas_decode_gmpls.h"

#include <algorithm>
#include <cstring>

#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"

static constexpr RSVP_SOURCE_S kSource{1009, "rsvp_bas_decode_gmpls"};

static constexpr uint16_t kWordObject = 8; // the length of an object of one word

// The bandwidth profiles of an Ethernet LSP. Only the first one is kept.
static uint32_t DecodeProfiles(RSVP_OBJ_HEAD_S head, const RSVP_ETHERNET_TSPEC_S &tspec, const char *name,
                               RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kTlvType = 2;
    static constexpr uint16_t kTlvLength = 24;
    uint32_t size = head.length - uint32_t{kWordObject};
    if (size == 0 || size % kTlvLength != 0)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP_GMPLS_ETH_SENDER_TSPEC_TLV_S Num is %d!\r\n", size / kTlvLength);
    if (tspec.tlvType != kTlvType || tspec.tlvLength != kTlvLength)
        return RSVP_FAIL("Don't spport this enternet %s TLV!Type %d, Length %d.\r\n", name, tspec.tlvType,
                         tspec.tlvLength);
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsEthSenderTSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ETHERNET_TSPEC_S *tspec,
                                           RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kLeastMtu = 46;
    if (RSVP_AnyNull({body, tspec, ctx, local}))
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    RSVP_WireEthernetTspec(io, *tspec);
    if (!io.ok)
        return RSVP_FAIL("encounter invalid object length.");
    if (tspec->mtu < kLeastMtu)
        return RSVP_FAIL("The MTU field is received with a value smaller(MTU:%d)!\r\n", tspec->mtu);
    if (DecodeProfiles(head, *tspec, "sender tspec", local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_MarkPresent(ctx, RSVP_HAS_SENDER_TSPEC);
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsEthFlowSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ETHERNET_TSPEC_S *tspec,
                                        RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, tspec, ctx, local}))
        return RSVP_ERR;
    if (head.length < kWordObject)
        return RSVP_FAIL("Obj length is not correct.\r\n");
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    RSVP_WireEthernetTspec(io, *tspec);
    if (!io.ok || DecodeProfiles(head, *tspec, "Flow Spec", local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_MarkPresent(ctx, RSVP_HAS_FLOWSPEC);
    return RSVP_OK;
}

// Refuses an object of another C-Type, and one without room for a word.
static uint32_t CheckWordObject(RSVP_OBJ_HEAD_S head, uint8_t cType, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (head.cType != cType)
        return RSVP_Refuse(RSVP_UNKNOWN_CTYPE, head, ctx, local);
    if (head.length < kWordObject)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsUpStreamLabelObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_S *label,
                                          RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, label, ctx, local}) || RSVP_IsPresent(ctx, RSVP_HAS_UPSTREAM_LABEL) ||
        CheckWordObject(head, RSVP_LABEL_GENERALIZED, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(label->label);
    label->cType = head.cType;
    if (label->label > RSVP_LABEL_MAX)
        return RSVP_REFUSE(RSVP_BAD_LABEL, "UnAccept gmpls upstream label(value = 0x%x) while decode path msg!",
                           label->label);
    RSVP_MarkPresent(ctx, RSVP_HAS_UPSTREAM_LABEL);
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsProtectionObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_PROTECTION_S *protection,
                                       RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kOneWord = 1;
    static constexpr uint8_t kTwoWords = 2;
    if (RSVP_AnyNull({body, protection, ctx, local}) || RSVP_IsPresent(ctx, RSVP_HAS_PROTECTION) ||
        CheckWordObject(head, head.cType == kTwoWords ? kTwoWords : kOneWord, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    *protection = {};
    protection->cType = head.cType;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U8(protection->protectionFlags);
    WIRE_U8(protection->lspFlags);
    WIRE_U8(protection->reserved);
    WIRE_U8(protection->linkFlags);
    if (head.cType == kTwoWords)
        WIRE_U32(protection->second);
    if (!io.ok)
        return RSVP_ERR;
    RSVP_MarkPresent(ctx, RSVP_HAS_PROTECTION);
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsNotifyRequestObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *notifyNode,
                                          RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, notifyNode, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_NOTIFY_REQUEST))
        return RSVP_OK; // the first one counts
    if (CheckWordObject(head, RSVP_CTYPE_IPV4, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(*notifyNode);
    if (!RSVP_IsUnicast(*notifyNode))
        return RSVP_Refuse(RSVP_BAD_ADDRESS, head, ctx, local);
    RSVP_MarkPresent(ctx, RSVP_HAS_NOTIFY_REQUEST);
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsAdminStatusObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *adminStatus,
                                        RSVP_DECODE_CTX_S *ctx, uint32_t isPerLeaf, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, adminStatus, ctx, local}) ||
        (isPerLeaf != 1 && RSVP_IsPresent(ctx, RSVP_HAS_ADMIN_STATUS)) ||
        CheckWordObject(head, 1, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(*adminStatus);
    RSVP_TRACE(RSVP_DBG_OBJECT, "Decode admin status object [AdminValue=0x%x].", *adminStatus);
    RSVP_MarkPresent(ctx, RSVP_HAS_ADMIN_STATUS);
    return RSVP_OK;
}

uint32_t RSVP_DecodePolicyPassword(const uint8_t *value, RSVP_POLICY_DATA_S *policy, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({value, policy, local}) || policy->password.length < sizeof(policy->password))
        return RSVP_ERR;
    size_t size = policy->password.length - sizeof(policy->password);
    auto *text = RSVP_NewArray<char>(RSVP_MEM_GMPLS, size + 1, local);
    if (!text)
        return RSVP_FAIL("MemAlloc Policy Password Failed!\r\n");
    // Nothing stands behind a zero byte, so that a wipe reaches all of it.
    std::copy(value, std::find(value, value + size, uint8_t{0}), text);
    RSVP_FreeSecret(&policy->passwordText, local);
    policy->passwordText = text;
    policy->isPasswordPlain = 1;
    return RSVP_OK;
}

// Its value fits its place: no longer attribute is let through.
static uint32_t StorePolicyAttribute(const RSVP_PART_S &part, RSVP_POLICY_DATA_S *policy, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_POLICY_ATTR_S attribute{static_cast<uint16_t>(part.length), part.head[2], part.head[3]};
    RSVP_READER_S io = part.body;
    switch (attribute.type) {
    case RSVP_POLICY_OPTION:
        policy->option = attribute;
        RSVP_WireBytes(io, "optionValue", policy->optionValue, RSVP_Left(io));
        return RSVP_OK;
    case RSVP_POLICY_PASSWORD:
        policy->password = attribute;
        return RSVP_DecodePolicyPassword(io.next, policy, local);
    case RSVP_POLICY_THIRD:
        policy->third = attribute;
        if (RSVP_Left(io) < sizeof(policy->thirdWords))
            return RSVP_OK;
        RSVP_WireReserved<2>(io);
        WIRE_U16(policy->thirdWords[1]);
        RSVP_WireBytes(io, "thirdValue", policy->thirdValue, RSVP_Left(io));
        return RSVP_OK;
    default:
        return RSVP_ERR;
    }
}

// An attribute whose length cannot be leaves the object unmarked, but does not refuse the message.
static uint32_t DecodePolicyAttributes(RSVP_READER_S element, RSVP_POLICY_DATA_S *policy, RSVP_DECODE_CTX_S *ctx,
                                       RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_PART_FORM_S kAttributeForm{4, 0, 2, 0, 1};
    static constexpr size_t kLongest = sizeof(RSVP_POLICY_ATTR_S) + sizeof(policy->optionValue);
    while (RSVP_Left(element) != 0) {
        RSVP_PART_S part{};
        RSVP_STEP step = RSVP_NextPart(element, kAttributeForm, part);
        if (step == RSVP_STEP_END)
            return RSVP_ERR;
        if (step == RSVP_STEP_BAD || part.length > kLongest) {
            (void)RSVP_FAIL("encounter invalid object length.");
            return RSVP_OK;
        }
        if (StorePolicyAttribute(part, policy, local) != RSVP_OK)
            return RSVP_ERR;
        size_t padding = (0 - part.length) % 4;
        (void)RSVP_Take(element, std::min(padding, RSVP_Left(element)));
    }
    RSVP_MarkPresent(ctx, RSVP_HAS_POLICY_DATA);
    return RSVP_OK;
}

uint32_t RSVP_DecodeGmplsPolicyObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_POLICY_DATA_S *policy,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kElementHead = 4;
    static constexpr uint16_t kElementType = 2;
    if (RSVP_AnyNull({body, policy, ctx, local}) || RSVP_IsPresent(ctx, RSVP_HAS_POLICY_DATA))
        return RSVP_ERR;
    if (head.cType != 1)
        return RSVP_Refuse(RSVP_UNKNOWN_CTYPE, head, ctx, local);

    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U16(policy->dataOffset);
    WIRE_U16(policy->reserved);
    WIRE_U16(policy->elementLength);
    WIRE_U16(policy->elementType);
    if (!io.ok || head.length < policy->dataOffset)
        return RSVP_ERR;
    // The element stands here whatever the offset tells, so it must also end within the object.
    if (policy->elementLength < kElementHead || policy->elementLength > head.length - policy->dataOffset ||
        policy->elementLength - size_t{kElementHead} > RSVP_Left(io))
        return RSVP_FAIL("encounter invalid object length.");
    if (policy->elementType != kElementType)
        return RSVP_ERR;
    return DecodePolicyAttributes(RSVP_Nested(io, policy->elementLength - size_t{kElementHead}), policy, ctx, local);
}
