/*
 * Turns single records of an RSVP message into objects in wire form. The usual encoder checks its
 * pointers and values, opens a writer at place, writes the body fields in wire order and closes
 * the object, which adds its size to the running length. A refusal before the close leaves length
 * alone, so the next object can take the same place. Several encoders first pick a P2P, P2MP,
 * Intserv or Ethernet form by C-Type. Objects kept as received go through RSVP_EncStoredObject
 * instead, where length grows before the checks.
 */
#include "basic/codec/rsvp_bas_encode_obj.h"

#include <cstring>

#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"
#include "basic/codec/rsvp_bas_encdec_p2p.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "platform/host.h"
#include "platform/secrets.h"

static constexpr RSVP_SOURCE_S kSource{1020, "rsvp_bas_encode_obj"};

uint32_t RSVP_EncSessionObjProc(const RSVP_SESSION_KEY_S *session, uint8_t *place, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, place, length, local}))
        return RSVP_ERR;
    if (session->cType == RSVP_SESSION_P2P)
        return RSVP_P2P_EncSessionObjProc(session, place, length, local);
    if (session->cType == RSVP_SESSION_P2MP)
        return RSVP_P2MP_EncSessionObjProc(session, place, length, local);
    return RSVP_ERR;
}

uint32_t RSVP_EncSenderTemplateObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place, uint16_t *length,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sender, place, length, local}))
        return RSVP_ERR;
    if (sender->cType == RSVP_SENDER_P2P)
        return RSVP_P2P_EncSenderTemplateObjProc(sender, place, length, local);
    if (sender->cType == RSVP_SENDER_P2MP)
        return RSVP_P2MP_EncSenderTemplateObjProc(sender, place, length, local);
    return RSVP_ASSERT("sender template of C-Type %u", sender->cType);
}

// Takes the record type of the sender template, since a filter spec names a sender in the same
// form. Each C-Type other than P2P goes to the P2MP encoder, so a new sender type needs a branch
// here.
uint32_t RSVP_EncFilterspecObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({filterSpec, place, length, local}))
        return RSVP_ERR;
    return filterSpec->cType == RSVP_SENDER_P2P ? RSVP_P2P_EncFilterspecObjProc(filterSpec, place, length, local)
                                                : RSVP_P2MP_EncFilterSpecObjProc(filterSpec, place, length, local);
}

uint32_t RSVP_P2P_EncFilterspecObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec, uint8_t *place, uint16_t *length,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({filterSpec, place, length, local}))
        return RSVP_ERR;
    if (!RSVP_IsUnicast(filterSpec->sender))
        return RSVP_FAIL("Invalid Sender address.(Address = 0x%x)", filterSpec->sender);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_FILTER_SPEC, RSVP_SENDER_P2P);
    RSVP_WireP2pSender(io, *filterSpec);
    return RSVP_CloseObject(io, place, length);
}

// An IPv4 hop has a body of 8 bytes, address and lih. The RSVP_HOP_IF_ID form adds a TLV of 8
// bytes, which makes 16, or 20 with the object head of 4.
uint32_t RSVP_EncRsvpHopObjProc(const RSVP_HOP_S *hop, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kTlvAddress = 1;
    static constexpr uint16_t kTlvLength = 8;
    if (RSVP_AnyNull({hop, place, length, local}))
        return RSVP_ERR;
    if ((hop->cType != RSVP_CTYPE_IPV4 && hop->cType != RSVP_HOP_IF_ID) || !RSVP_IsUnicast(hop->address))
        return RSVP_ERR;
    bool hasTlv = hop->cType == RSVP_HOP_IF_ID;
    // Type 1 is the TLV whose word is tested as an address. With another tlvType the word is sent
    // as it is.
    if (hasTlv && hop->tlvType == kTlvAddress && !RSVP_IsUnicast(hop->tlvAddress))
        return RSVP_FAIL("rsvp enc datalink failed, %u.", hop->tlvAddress);

    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_HOP, hop->cType);
    WIRE_U32(hop->address);
    WIRE_U32(hop->lih);
    if (hasTlv) {
        WIRE_U16(hop->tlvType);
        // The TLV length counts its own head: 2 bytes of type, 2 of length and 4 of address make
        // 8.
        WIRE_U16(kTlvLength);
        WIRE_U32(hop->tlvAddress);
    }
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncTimeValuesObjProc(const uint32_t *refreshPeriod, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({refreshPeriod, place, length, local}) || *refreshPeriod == 0)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_TIME_VALUES, RSVP_CTYPE_IPV4);
    WIRE_U32(*refreshPeriod);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncErrorSpecObjProc(const RSVP_ERROR_SPEC_S *error, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({error, place, length, local}))
        return RSVP_ERR;
    if (!RSVP_IsUnicast(error->node))
        return RSVP_FAIL("Invalid error node address(Address = 0x%x)", error->node);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_ERROR_SPEC, RSVP_CTYPE_IPV4);
    RSVP_WireErrorSpec(io, *error);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncStyleObjProc(const RSVP_STYLE_S *style, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({style, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_STYLE, 1);
    // One byte of flags and a 24-bit option vector, which the record splits into its upper 16 and
    // lower 8 bits. Fixed filter style, 0x0A, with the rest 0 goes out as 00 00 00 0A.
    WIRE_U8(style->flags);
    WIRE_U16(style->optionHigh);
    WIRE_U8(style->style);
    return RSVP_CloseObject(io, place, length);
}

// Writes the token bucket alone: no object head, no running length. The end of the writer is
// reckoned from body and not from a size passed in, so the caller must provide 32 bytes there.
uint32_t RSVP_FillFlowspecObjTSpec(uint8_t *body, const RSVP_FLOWSPEC_S *flowSpec, RSVP_LOCAL_DATA_S *)
{
    static constexpr uint32_t kTokenBucketBytes = 32;
    if (RSVP_AnyNull({body, flowSpec}))
        return RSVP_ERR;
    RSVP_WRITER_S io{body, body + kTokenBucketBytes, true};
    RSVP_WireTokenBucket(io, flowSpec->bucket);
    return RSVP_OK;
}

// The Ethernet form goes to its own encoder. The Intserv form is the token bucket, and the number
// inside it tells the service: 5, controlled load, ends there, while 2, guaranteed, has its own
// parameters behind the bucket.
uint32_t RSVP_EncFlowSpecObjProc(const RSVP_FLOWSPEC_S *flowSpec, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kGuaranteed = 2;
    static constexpr uint8_t kControlledLoad = 5;
    if (RSVP_AnyNull({flowSpec, place, length, local}))
        return RSVP_ERR;
    if (flowSpec->cType == RSVP_TSPEC_ETHERNET)
        return RSVP_EncGmplsEthFlowSpecObjProc(&flowSpec->ethernet, place, length, local);
    if (flowSpec->cType != RSVP_TSPEC_INTSERV)
        return RSVP_FAIL("Invalid FlowSpec c-type Obj(c-type = %u)", flowSpec->cType);

    uint8_t service = flowSpec->bucket.service.service;
    if (service != kGuaranteed && service != kControlledLoad)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_FLOWSPEC, RSVP_TSPEC_INTSERV);
    RSVP_WireTokenBucket(io, flowSpec->bucket);
    if (service == kGuaranteed)
        RSVP_WireGuaranteed(io, *flowSpec);
    return RSVP_CloseObject(io, place, length);
}

// Chooses by C-Type as RSVP_EncFlowSpecObjProc does, but does not test the service number in the
// bucket, and no guaranteed part follows.
uint32_t RSVP_EncSenderTspecObjProc(const RSVP_SENDER_TSPEC_S *tspec, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tspec, place, length, local}))
        return RSVP_ERR;
    if (tspec->cType == RSVP_TSPEC_ETHERNET)
        return RSVP_EncGmplsEthSenderTspecObjProc(&tspec->ethernet, place, length, local);
    if (tspec->cType != RSVP_TSPEC_INTSERV)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_SENDER_TSPEC, RSVP_TSPEC_INTSERV);
    RSVP_WireTokenBucket(io, tspec->bucket);
    return RSVP_CloseObject(io, place, length);
}

// Sender TSpec and flow spec share this Ethernet body and differ in classNum alone. There is no
// null check here, so the callers make it first.
static uint32_t EncodeEthernetTspec(uint8_t classNum, const RSVP_ETHERNET_TSPEC_S *tspec, uint8_t *place,
                                    uint16_t *length)
{
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, classNum, RSVP_TSPEC_ETHERNET);
    RSVP_WireEthernetTspec(io, *tspec);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncGmplsEthSenderTspecObjProc(const RSVP_ETHERNET_TSPEC_S *tspec, uint8_t *place, uint16_t *length,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tspec, place, length, local}))
        return RSVP_ERR;
    return EncodeEthernetTspec(RSVP_CLASS_SENDER_TSPEC, tspec, place, length);
}

uint32_t RSVP_EncGmplsEthFlowSpecObjProc(const RSVP_ETHERNET_TSPEC_S *tspec, uint8_t *place, uint16_t *length,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tspec, place, length, local}))
        return RSVP_ERR;
    return EncodeEthernetTspec(RSVP_CLASS_FLOWSPEC, tspec, place, length);
}

// An object whose body is one 32-bit word.
static uint32_t EncodeWord(uint8_t classNum, uint8_t cType, uint32_t word, uint8_t *place, uint16_t *length)
{
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, classNum, cType);
    WIRE_U32(word);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncLabelObjProc(const RSVP_LABEL_S *label, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({label, place, length, local}))
        return RSVP_ERR;
    return EncodeWord(RSVP_CLASS_LABEL, label->cType, label->label, place, length);
}

uint32_t RSVP_EncGmplsUpStreamLabelObjProc(const RSVP_LABEL_S *label, uint8_t *place, uint16_t *length,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({label, place, length, local}))
        return RSVP_ERR;
    // The C-Type is fixed as generalized; label->cType is not looked at, unlike in
    // RSVP_EncLabelObjProc.
    return EncodeWord(RSVP_CLASS_UPSTREAM_LABEL, RSVP_LABEL_GENERALIZED, label->label, place, length);
}

uint32_t RSVP_EncGmplsNotifyRequestObjProc(const uint32_t *notifyNode, uint8_t *place, uint16_t *length,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({notifyNode, place, length, local}))
        return RSVP_ERR;
    return EncodeWord(RSVP_CLASS_NOTIFY_REQUEST, RSVP_CTYPE_IPV4, *notifyNode, place, length);
}

uint32_t RSVP_EncGmplsAdminStatusObjProc(const uint32_t *adminStatus, uint8_t *place, uint16_t *length,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({adminStatus, place, length, local}))
        return RSVP_ERR;
    // Bits outside the mask are cleared before both the trace and the object, so the log shows
    // what is sent: 0x8000001F becomes 0x80000007.
    uint32_t sent = *adminStatus & RSVP_ADMIN_STATUS_BITS;
    RSVP_TRACE(RSVP_DBG_PATH, "Encode admin status object [AdminValue=0x%x].", sent);
    return EncodeWord(RSVP_CLASS_ADMIN_STATUS, 1, sent, place, length);
}

// The receiver of a confirmation may be left open with 0; any other address must name a node.
static bool IsConfirmReceiver(uint32_t address)
{
    // The first byte decides: 10 and 223 pass, 127 and everything from 224 on are refused. The
    // value 5 is refused as well, because its first byte is 0 while the address as a whole is not.
    uint32_t first = address >> 24;
    return address == 0 || (first != 0 && first != 127 && first < 224);
}

uint32_t RSVP_EncResvConfirmObj(const uint32_t *receiver, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({receiver, place, length, local}) || !IsConfirmReceiver(*receiver))
        return RSVP_ERR;
    return EncodeWord(RSVP_CLASS_RESV_CONFIRM, RSVP_CTYPE_IPV4, *receiver, place, length);
}

// sets points to RSVP_LABEL_SET_ACTIONS records in a row. One object is written, from the first
// record that has a label, and it carries the first element of that record; further elements and
// later actions are not sent.
uint32_t RSVP_EncLabelSetObjProc(const RSVP_LABEL_SET_S *sets, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sets, place, length, local}))
        return RSVP_ERR;
    const RSVP_LABEL_SET_S *set = sets;
    // The end is compared first, so no record behind the array is read. A count without elements
    // is passed over like an empty record.
    while (set != sets + RSVP_LABEL_SET_ACTIONS && (set->count == 0 || !set->elements))
        set++;
    if (set == sets + RSVP_LABEL_SET_ACTIONS)
        return RSVP_ASSERT("label set without a label");

    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_LABEL_SET, 1);
    WIRE_U8(set->action);
    RSVP_WireReserved<2>(io);
    WIRE_U8(set->elements->type);
    WIRE_U32(set->elements->label);
    if (set->action == RSVP_LABEL_SET_RANGE || set->action == RSVP_LABEL_SET_EXCLUDED_RANGE)
        WIRE_U32(set->elements->lastLabel); // half a range would cost the PathErr: its receiver refuses it
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncDownReasonObject(const RSVP_DOWN_REASON_S *reason, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({reason, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_DOWN_REASON, RSVP_DOWN_REASON_CTYPE);
    RSVP_WireDownReason(io, *reason);
    return RSVP_CloseObject(io, place, length);
}

// Returns nothing, so a PathTear cannot fail for this object; a caller sees from the running
// length whether it was added.
void RSVP_EncRsvpDiagnoseInfoObjProc(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                     RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kSent = 3;
    if (RSVP_AnyNull({msg, place, length, local}))
        return;
    uint8_t flag = msg->pathTear.diagnoseFlag;
    RSVP_TRACE(RSVP_DBG_EVENT, "Encode Rsvp Diagnose Info: DiagnoseFlag[%u] LsrId[%u]", flag, local->LsrId);
    // Both low bits must be set: flags 1 and 2 send nothing, 3 sends the word 0x03000000. The flag
    // lands in the first body byte, where RSVP_EncOrluAbilityObjProc puts its value under the same
    // class and C-Type. Widening before the shift keeps a flag of 0x80 out of the sign bit of an
    // int.
    if ((flag & kSent) == kSent)
        (void)EncodeWord(RSVP_CLASS_PRIVATE, RSVP_PRIVATE_ORLU, uint32_t{flag} << 24, place, length);
}

uint32_t RSVP_EncGmplsProtectionObjProc(const RSVP_PROTECTION_S *protection, uint8_t *place, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kWithSecondWord = 2;
    if (RSVP_AnyNull({protection, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_PROTECTION, protection->cType);
    WIRE_U8(protection->protectionFlags);
    WIRE_U8(protection->lspFlags);
    RSVP_WireReserved<1>(io);
    WIRE_U8(protection->linkFlags);
    if (protection->cType == kWithSecondWord)
        WIRE_U32(protection->second);
    return RSVP_CloseObject(io, place, length);
}

// Fills up to a multiple of 4 counted from start, the first byte of the attribute: 10 bytes get 2
// more, 12 get none. Without the test of io.ok, a writer that no longer moves would keep the loop
// running.
static void PadToWord(RSVP_WRITER_S &io, const uint8_t *start)
{
    while (io.ok && (io.next - start) % 4 != 0)
        RSVP_WireReserved<1>(io);
}

// One attribute of a policy element. Its length counts its head and the value, not the padding behind it.
static void WritePolicyAttribute(RSVP_WRITER_S &io, const RSVP_POLICY_ATTR_S &attribute, const void *value, size_t size)
{
    uint8_t *start = io.next;
    // Computed from what is written; the length field of the record is not sent. A value of 5
    // bytes gives 9, and the attribute takes 12 bytes with its padding. RSVP_POLICY_ATTR_S has to
    // keep the size of the 4 head bytes below.
    auto attributeLength = static_cast<uint16_t>(size + sizeof(RSVP_POLICY_ATTR_S));
    WIRE_U16(attributeLength);
    WIRE_U8(attribute.type);
    WIRE_U8(attribute.flag);
    RSVP_WireBytes(io, "value", value, size);
    PadToWord(io, start);
}

// The length of an attribute's value as its record tells it, but never more than the record holds.
static size_t PolicyValueSize(const RSVP_POLICY_ATTR_S &attribute, size_t room)
{
    // A told length shorter than the head counts as an empty value, as the unsigned subtraction
    // would wrap. A length of 20 means 16 bytes, cut to 12 if room is 12.
    size_t size = attribute.length < sizeof(RSVP_POLICY_ATTR_S) ? 0 : attribute.length - sizeof(RSVP_POLICY_ATTR_S);
    return size < room ? size : room;
}

// A received password is passed on as it is. A configured one is opened on the stack alone, and wiped there.
static uint32_t WritePolicyPassword(RSVP_WRITER_S &io, const RSVP_POLICY_DATA_S &policy, RSVP_LOCAL_DATA_S *local)
{
    if (policy.passwordText && policy.isPasswordPlain == 1) {
        WritePolicyAttribute(io, policy.password, policy.passwordText, std::strlen(policy.passwordText));
        return RSVP_OK;
    }
    char text[396] = {};
    uint32_t result = RSVP_ERR;
    if (policy.passwordText) {
        auto storedLength = static_cast<uint32_t>(std::strlen(policy.passwordText)) + 1;
        result = QOD_CRYPT_Decrypt_Sec(policy.passwordText, storedLength, text, sizeof(text), 1, CRYPT_LABEL_POLICY);
    }
    // After a failure the attribute is still written, as a bare head with length 4, so the element
    // keeps its layout.
    WritePolicyAttribute(io, policy.password, text, result == RSVP_OK ? std::strlen(text) : 0);
    // Has to follow the write, which reads text. explicit_bzero is used because a compiler may
    // drop a plain memset of an array that is not read again.
    explicit_bzero(text, sizeof(text));
    return result == RSVP_OK ? RSVP_OK : RSVP_FAIL("Get gmpls password failed");
}

uint32_t RSVP_EncGmplsPolicyObjProc(const RSVP_POLICY_DATA_S *policy, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_PART_FORM_S kElementForm{4, 0, 2, 0, 1};
    static constexpr uint16_t kDataOffset = 8; // whatever the sender told: its options are not passed on
    if (RSVP_AnyNull({policy, place, length, local}))
        return RSVP_ERR;
    uint32_t result = RSVP_OK;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_POLICY_DATA, 1);
    // 8 is the distance from the start of the object to the element: 4 bytes of head, this field
    // and the reserved one.
    WIRE_U16(kDataOffset);
    WIRE_U16(policy->reserved);
    {
        // The braces set the life of element: it ends after the last attribute and before
        // RSVP_CloseObject, so each attribute has to be written inside them.
        RSVP_LENGTH_SCOPE_S element(io, kElementForm);
        RSVP_WireReserved<2>(io); // the element's length
        WIRE_U16(policy->elementType);
        if (policy->option.type == RSVP_POLICY_OPTION)
            WritePolicyAttribute(io, policy->option, policy->optionValue,
                                 PolicyValueSize(policy->option, sizeof(policy->optionValue)));
        if (policy->password.type == RSVP_POLICY_PASSWORD)
            result = WritePolicyPassword(io, *policy, local);
        if (policy->third.type == RSVP_POLICY_THIRD) {
            // The value is two 16-bit words and a byte array. It is assembled here first, because
            // WritePolicyAttribute takes one run of bytes and the words need wire byte order. The
            // WIRE macros name no writer and use io, so the functions are called with words
            // instead.
            uint8_t value[sizeof(policy->thirdWords) + sizeof(policy->thirdValue)];
            RSVP_WRITER_S words{value, value + sizeof(value), true};
            WireUint<2>(words, "thirdWords", policy->thirdWords[0]);
            WireUint<2>(words, "thirdWords", policy->thirdWords[1]);
            RSVP_WireBytes(words, "thirdValue", policy->thirdValue, sizeof(policy->thirdValue));
            WritePolicyAttribute(io, policy->third, value, PolicyValueSize(policy->third, sizeof(value)));
        }
    }
    // If the close fails, the result is RSVP_ERR whatever the password gave. Otherwise result
    // tells about the password alone.
    return RSVP_CloseObject(io, place, length) == RSVP_OK ? result : RSVP_ERR;
}

uint32_t RSVP_EncStoredObject(RSVP_OBJ_HEAD_S head, const uint8_t *body, uint8_t *place, uint32_t room,
                              uint16_t *length)
{
    // Taken before the running length grows, else the object would be charged twice. The
    // comparison keeps the subtraction from going below 0 when length is already past the limit.
    uint32_t left = *length < RSVP_OBJECTS_MAX ? RSVP_OBJECTS_MAX - *length : 0;
    *length = static_cast<uint16_t>(*length + head.length);
    // A length of 4 is a head without a body and is refused, and so is 10, which is no multiple of
    // 4. The object has to fit both the caller's room and the space left under RSVP_OBJECTS_MAX.
    if (head.length <= sizeof(RSVP_OBJ_HEAD_S) || head.length % 4 != 0 || head.length > room || head.length > left)
        return RSVP_ERR;
    RSVP_WRITER_S io{place, place + head.length, true};
    WIRE_U16(head.length);
    WIRE_U8(head.classNum);
    WIRE_U8(head.cType);
    RSVP_WireBytes(io, "body", body, head.length - sizeof(RSVP_OBJ_HEAD_S));
    return RSVP_OK;
}

uint32_t RSVP_EncUnknownObjProc(const RSVP_UNKNOWN_OBJ_S *object, uint8_t *place, uint32_t room, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({object, place, length, local}) || !object->body)
        return RSVP_ERR;
    return RSVP_EncStoredObject({object->length, object->classNum, object->cType}, object->body, place, room, length);
}

// place is this function's own copy, so the pointer moved by RSVP_EncUnknownObjects is lost on
// return; the next place is found from length. With no kept objects this is a success that writes
// nothing.
uint32_t RSVP_EncKeptObjects(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsPresent(msg, RSVP_HAS_UNKNOWN)
               ? RSVP_EncUnknownObjects(msg, &place, RSVP_OBJECTS_MAX - *length, length, local)
               : RSVP_OK;
}

uint32_t RSVP_EncUnknownObjects(const RSVP_COMM_MSG_S *msg, uint8_t **place, uint32_t room, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, place, length, local}))
        return RSVP_ERR;
    for (const RSVP_UNKNOWN_OBJ_S &object : msg->unknownList) {
        if (RSVP_EncUnknownObjProc(&object, *place, room, length, local) != RSVP_OK)
            return RSVP_ERR;
        *place += object.length;
        // Cannot wrap, since an accepted object was no longer than room.
        room -= object.length;
    }
    return RSVP_OK;
}
