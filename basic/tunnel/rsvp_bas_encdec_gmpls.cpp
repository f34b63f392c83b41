// What a GMPLS LSP has beyond a packet LSP (RFC 3471, RFC 3473) travels between the tunnel manager and RSVP as TLVs of
// one word each; only the policy (RFC 2750, RFC 3182) is longer. A shorter value reads as if it were filled with zeros.
#include "basic/tunnel/rsvp_bas_encdec_gmpls.h"

#include <cstring>

#include "include/rsvp_log.h"
#include "include/rsvp_type_msg.h"

static constexpr RSVP_SOURCE_S kSource{1180, "rsvp_bas_encdec_gmpls"};

static void WireLabelRequest(auto &io, auto &request)
{
    WIRE_U8(request.encodingType);
    WIRE_U8(request.switchingType);
    WIRE_U16(request.protocol);
}

static void WireProtection(auto &io, auto &protection)
{
    WIRE_U8(protection.protectionFlags);
    WIRE_U8(protection.lspFlags);
    WIRE_SKIP(1);
    WIRE_U8(protection.linkFlags);
}

uint32_t RSVP_DecTlvGmplsLabelRequest(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_LABEL_REQUEST))
        return RSVP_FAIL("TLV LabelRequest repeat input\r\n");
    msg->path.labelRequest = {.cType = RSVP_LABEL_REQUEST_GMPLS};
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireLabelRequest(io, msg->path.labelRequest); });
    msg->path.session.flags = RSVP_SESSION_GMPLS;
    RSVP_MarkPresent(msg, RSVP_HAS_LABEL_REQUEST);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsProtection(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_PROTECTION))
        return RSVP_FAIL("TLV Protection input\r\n");
    msg->path.protection = {.cType = RSVP_CTYPE_IPV4};
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireProtection(io, msg->path.protection); });
    RSVP_MarkPresent(msg, RSVP_HAS_PROTECTION);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsAdminStatus(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_ADMIN_STATUS))
        return RSVP_FAIL("TLV Admin Status input\r\n");
    if (msg->head.msgType == RSVP_MSG_PATH)
        msg->path.adminStatus = RSVP_ReadTemWord(tlv.value);
    else if (msg->head.msgType == RSVP_MSG_RESV)
        msg->resv.adminStatus = RSVP_ReadTemWord(tlv.value);
    RSVP_MarkPresent(msg, RSVP_HAS_ADMIN_STATUS);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsNotifyRequest(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_NOTIFY_REQUEST))
        return RSVP_FAIL("TLV Notify Request input\r\n");
    msg->path.notifyNode = RSVP_ReadTemWord(tlv.value);
    RSVP_MarkPresent(msg, RSVP_HAS_NOTIFY_REQUEST);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsLocalLabel(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (msg->head.msgType == RSVP_MSG_PATH)
        msg->path.localLabel = RSVP_ReadTemWord(tlv.value);
    else if (msg->head.msgType == RSVP_MSG_RESV)
        msg->resv.label = RSVP_ReadTemWord(tlv.value);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsRemoteLabel(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    msg->path.remoteLabel = RSVP_ReadTemWord(tlv.value);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsSuggestLabel(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    msg->path.suggestedLabel = RSVP_ReadTemWord(tlv.value);
    return RSVP_OK;
}

// Policy

static constexpr uint16_t kPolicyHeadSize = 4; // of the element, and of each attribute

static uint32_t StoreUser(const char *text, size_t length, RSVP_POLICY_DATA_S *policy)
{
    if (length > sizeof(policy->optionValue))
        return RSVP_ERR;
    std::memset(policy->optionValue, 0, sizeof(policy->optionValue));
    std::memcpy(policy->optionValue, text, length);
    return RSVP_OK;
}

// The text stays as it came, encrypted: the POLICY_DATA encoder decrypts it.
static uint32_t StoreCredential(const char *text, size_t length, RSVP_POLICY_DATA_S *policy, RSVP_LOCAL_DATA_S *local)
{
    char *copy = RSVP_NewArray<char>(RSVP_MEM_GMPLS, length + 1, local);
    if (!copy)
        return RSVP_FAIL("MemAlloc Policy Password Failed!\r\n");
    std::memcpy(copy, text, length);
    RSVP_FreeSecret(&policy->passwordText, local);
    policy->passwordText = copy;
    return RSVP_OK;
}

uint32_t RSVP_DecTlvGmplsPolicyAuthAttri(const RSVP_PEER_TLV_S &tlv, RSVP_POLICY_DATA_S *policy,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({policy, local}))
        return RSVP_ERR;
    RSVP_READER_S io = tlv.value;
    RSVP_POLICY_ATTR_S attribute;
    WIRE_SKIP(2);
    WIRE_U8(attribute.type);
    WIRE_U8(attribute.flag);
    if (attribute.type != RSVP_POLICY_OPTION && attribute.type != RSVP_POLICY_PASSWORD)
        return RSVP_FAIL("UNKNOWN Policy AuthAttri TYPE: %d\r\n", attribute.type);
    const auto *text = static_cast<const char *>(static_cast<const void *>(io.next));
    size_t length = strnlen(text, RSVP_Left(io));
    if (length == RSVP_Left(io)) // not terminated
        return RSVP_ERR;

    bool isUser = attribute.type == RSVP_POLICY_OPTION;
    if ((isUser ? StoreUser(text, length, policy) : StoreCredential(text, length, policy, local)) != RSVP_OK)
        return RSVP_ERR;
    attribute.length = static_cast<uint16_t>(kPolicyHeadSize + length);
    (isUser ? policy->option : policy->password) = attribute;
    return RSVP_OK;
}

static uint32_t PaddedLength(const RSVP_POLICY_ATTR_S &attribute)
{
    return (attribute.length + 3u) & ~3u;
}

uint32_t RSVP_DecTlvGmplsPolicy(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_POLICY_DATA))
        return RSVP_FAIL("TLV Policy input\r\n");
    RSVP_POLICY_DATA_S &policy = msg->path.policy;
    RSVP_READER_S io = tlv.value;
    WIRE_SKIP(2);
    WIRE_U16(policy.elementType);

    for (RSVP_PEER_TLV_S attribute; RSVP_NextPeerTlv(io, &attribute);) {
        if (attribute.type != TLV_TEM_RSVPI_POLICY_ATTR)
            RSVP_TRACE(RSVP_DBG_ERROR, "UNKNOWN TLV TYPE: %d", attribute.type);
        else if (uint32_t ret = RSVP_DecTlvGmplsPolicyAuthAttri(attribute, &policy, local); ret != RSVP_OK)
            return RSVP_FAIL("Decode error(ErrCode %u Tlv %d).", ret, attribute.type);
    }
    if (!io.ok)
        return RSVP_FAIL("Invalid total length: %u.", tlv.length);
    policy.elementLength =
        static_cast<uint16_t>(kPolicyHeadSize + PaddedLength(policy.option) + PaddedLength(policy.password));
    RSVP_MarkPresent(msg, RSVP_HAS_POLICY_DATA);
    return RSVP_OK;
}

// Encoders

void RSVP_EncTlvGmplsLabelRequest(RSVP_WRITER_S &out, const RSVP_LABEL_REQUEST_S &request)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_LABEL_REQUEST);
    WireLabelRequest(out, request);
}

void RSVP_EncTlvGmplsProtection(RSVP_WRITER_S &out, const RSVP_PROTECTION_S &protection)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_PROTECTION);
    WireProtection(out, protection);
}

void RSVP_EncTlvGmplsUpstreamLabel(RSVP_WRITER_S &out, uint32_t label)
{
    RSVP_WritePeerWordTlv(out, TLV_TEM_RSVPI_LOCAL_LABEL, label);
}

void RSVP_EncTlvGmplsAdminStatus(RSVP_WRITER_S &out, uint32_t adminStatus)
{
    RSVP_WritePeerWordTlv(out, TLV_TEM_RSVPI_ADMIN_STATUS, adminStatus);
}

void RSVP_EncTlvGmplsSuggestLabel(RSVP_WRITER_S &out, uint32_t label)
{
    RSVP_WritePeerWordTlv(out, TLV_TEM_RSVPI_SUGGESTED_LABEL, label);
}
