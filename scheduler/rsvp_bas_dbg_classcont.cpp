/*
 * Turns the objects of an RSVP packet into readable lines for the debug output.
 * RSVP_DbgGetObjContent picks a formatter by class number; the formatter hands its rule and its
 * line writer to Format, which checks length and C-Type, lets the lines gather in an OBJ_TEXT_S
 * and appends them to the caller's text with RSVP_FillDbgBuffer. The caller's 'room' runs through
 * these calls and shrinks with each object that is appended. An object that shows nothing still
 * gives RSVP_OK, while RSVP_DBG_NO_ROOM reports a full text and RSVP_ERR a null argument or a
 * malformed object.
 */
#include "scheduler/rsvp_bas_dbg_classcont.h"

#include <bit>
#include <cstdarg>
#include <cstring>

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/number.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_dbg_packet.h"

// RSVP_WriteLog prints the number of a source in the debug output and its name in the file log.
static constexpr RSVP_SOURCE_S kSource{1213, "rsvp_bas_dbg_classcont"};

// Runs at compile time and gives one entry for each value of an 8-bit class number, so a lookup by
// such a number needs no range check.
static consteval std::array<const char *, 256> ObjNames()
{
    struct NAME_S {
        uint8_t classNum;
        const char *text;
    };
    constexpr NAME_S kNames[] = {
        {RSVP_CLASS_SESSION, "\r\nSESSION:"},
        {RSVP_CLASS_HOP, "\r\nHOP:"},
        {RSVP_CLASS_INTEGRITY, "\r\nINTEGRITY:"},
        {RSVP_CLASS_TIME_VALUES, "\r\nTIME_VALUES:"},
        {RSVP_CLASS_ERROR_SPEC, "\r\nERROR_SPEC:"},
        {RSVP_CLASS_SCOPE, "\r\nSCOPE:"},
        {RSVP_CLASS_STYLE, "\r\nSTYLE:"},
        {RSVP_CLASS_FLOWSPEC, "\r\nFLOWSPEC:"},
        {RSVP_CLASS_FILTER_SPEC, "\r\nFILTERSPEC:"},
        {RSVP_CLASS_SENDER_TEMPLATE, "\r\nSENDER_TEMPLATE:"},
        {RSVP_CLASS_SENDER_TSPEC, "\r\nSENDER_TSPEC:"},
        {RSVP_CLASS_ADSPEC, "\r\nADSPEC:"},
        {RSVP_CLASS_RESV_CONFIRM, "\r\nRESV_CONFIRM:"},
        {RSVP_CLASS_LABEL, "\r\nLABEL:"},
        {RSVP_CLASS_LABEL_REQUEST, "\r\nLABEL_REQUEST:"},
        {RSVP_CLASS_ERO, "\r\nEXPLICIT_ROUTE:"},
        {RSVP_CLASS_RRO, "\r\nRECORD_ROUTE:"},
        {RSVP_CLASS_HELLO, "\r\nHELLO:"},
        {RSVP_CLASS_MESSAGE_ID, "\r\nMESSAGE_ID:"},
        {RSVP_CLASS_MESSAGE_ID_ACK, "\r\nMESSAGE_ID_ACK/NACK:"},
        {RSVP_CLASS_MESSAGE_ID_LIST, "\r\nMESSAGE_ID_LIST:"},
        {RSVP_CLASS_RECOVERY_LABEL, "\r\nRECOVERY_LABEL:"},
        {RSVP_CLASS_CLASSTYPE, "\r\nCLASSTYPE:"},
        {RSVP_CLASS_EXT_CLASSTYPE, "\r\nEXTENDEDCLASSTYPE:"},
        {RSVP_CLASS_SUGGESTED_LABEL, "\r\nSUGGESTED_LABEL:"},
        {RSVP_CLASS_RESTART_CAP, "\r\nRESTART_CAP:"},
        {RSVP_CLASS_CAPABILITY, "\r\nCAPABILITY:"},
        {RSVP_CLASS_LSP_ATTRIBUTES, "\r\nLSP_ATTRIUBTES:"},
        {RSVP_CLASS_FAST_REROUTE, "\r\nFAST_REROUTE:"},
        {RSVP_CLASS_SESSION_ATTRIBUTE, "\r\nSESSION_ATTRIBUTE:"},
    };
    std::array<const char *, 256> names{};
    // Must come before the loop: classes without a name keep this text, and no entry is left null.
    names.fill("\r\nUNKNOWN:");
    for (const NAME_S &name : kNames)
        names[name.classNum] = name.text;
    return names;
}

void RSVP_DbgHeadNameInit(RSVP_LOCAL_DATA_S *local)
{
    // Static, because the record keeps a bare pointer to the table beyond this call.
    static constexpr std::array<const char *, 256> kObjNames = ObjNames();
    if (!RSVP_AnyNull({local}))
        local->frame.dbgObjNames = kObjNames.data();
}

// Appends the whole text or nothing. 'room' counts the free characters without the terminating 0,
// so the buffer needs one byte more than it tells. 'length' must be the length of 'text': with
// room for 100, a text of 30 leaves 70.
uint32_t RSVP_FillDbgBuffer(char *out, int32_t *room, const char *text, uint32_t length)
{
    if (RSVP_AnyNull({out, room, text}))
        return RSVP_ERR;
    // The sign is tested before the cast, which would turn -1 into a huge number.
    if (*room < 0 || static_cast<uint32_t>(*room) < length)
        return RSVP_DBG_NO_ROOM;
    // The end is searched anew each time, so 'out' must hold a terminated string before the first
    // call.
    char *end = out + std::strlen(out);
    int error = strncat_s(end, static_cast<size_t>(*room) + 1, text, std::strlen(text));
    if (error != 0)
        RSVP_ASSERT("strncat_s error, return value is %d", error);
    *room -= static_cast<int32_t>(length);
    return RSVP_OK;
}

// One object while its lines are written. Fields are read by their offset from the first byte of the object. A line
// that asks for a field outside the object is left out, so that a short object shows what it has and no byte behind it.
struct OBJ_TEXT_S {
    // Borrowed from the caller for the time of one Format call.
    const uint8_t *object;
    size_t length;
    // Format has checked it against the rule, so a line writer meets only the types that its rule
    // names.
    uint8_t cType;
    bool isFieldMissing; // since the last line
    bool isMalformed;    // ends the whole print
    // Characters in 'text' without the terminating 0; stays below the size of 'text'.
    uint32_t used;
    char text[512];
};

// Never gives null: for a field outside the object it points to zeros, four of them because the
// widest read takes four bytes. In an object of 12 bytes, a field of 4 at offset 8 ends at 12 and
// is inside; at offset 10 it would end at 14 and is missing.
static const uint8_t *FieldAt(OBJ_TEXT_S &obj, size_t offset, size_t width)
{
    static constexpr uint8_t kMissing[4] = {};
    bool isInside = offset + width <= obj.length;
    // Stays set until the next Line, so one missing field among several is enough to drop the
    // line.
    obj.isFieldMissing = obj.isFieldMissing || !isInside;
    return isInside ? obj.object + offset : kMissing;
}
static uint32_t U8(OBJ_TEXT_S &obj, size_t offset)
{
    return *FieldAt(obj, offset, 1);
}
static uint32_t U16(OBJ_TEXT_S &obj, size_t offset)
{
    // Numbers in the packet are in network byte order, whatever the order of the machine.
    return LoadBe16(FieldAt(obj, offset, 2));
}
static uint32_t U32(OBJ_TEXT_S &obj, size_t offset)
{
    return LoadBe32(FieldAt(obj, offset, 4));
}

// Returned by value, so that the text lives until the Line call that prints it has ended. Several
// fields can stand in one call without sharing a buffer.
struct FIELD_TEXT_S {
    char text[64];
};
static FIELD_TEXT_S Addr(OBJ_TEXT_S &obj, size_t offset)
{
    FIELD_TEXT_S field;
    QOD_IpAddrToStr(U32(obj, offset), field.text);
    return field;
}
static FIELD_TEXT_S Float(OBJ_TEXT_S &obj, size_t offset)
{
    FIELD_TEXT_S field;
    // The four bytes are the bit pattern of an IEEE float; a plain conversion would turn the
    // pattern into a number instead.
    ZIB_Float2String(std::bit_cast<float>(U32(obj, offset)), field.text, sizeof(field.text));
    return field;
}

// False when the line was left out: a field is missing, or the text is full.
[[gnu::format(printf, 2, 3)]] static bool Line(OBJ_TEXT_S &obj, const char *format, ...)
{
    char piece[128];
    va_list args;
    va_start(args, format);
    int written = vsnprintf_truncated_s(piece, sizeof(piece), format, args);
    va_end(args);
    // Strictly less, to keep a byte for the terminating 0: with 500 characters used, 11 more fit
    // and 12 do not. A later, shorter line may still fit after one was left out.
    bool isShown = !obj.isFieldMissing && written > 0 && obj.used + static_cast<uint32_t>(written) < sizeof(obj.text);
    // Cleared for shown and dropped lines alike, so that the next line is judged by its own
    // fields. A field read ahead of a Line call counts towards whichever line comes next.
    obj.isFieldMissing = false;
    if (!isShown)
        return false;
    std::memcpy(obj.text + obj.used, piece, static_cast<size_t>(written) + 1);
    obj.used += static_cast<uint32_t>(written);
    return true;
}

// Which objects a formatter shows.
struct OBJ_RULE_S {
    // Counts the whole object, with its head of 4 bytes.
    uint32_t leastLength; // 0: any
    const char *name;     // in the log line about a shorter one
    uint8_t cTypes[2];    // 0: no second one
};

// The text of the packet stands in the log buffer, so this line is written in another one.
static void LogTooShort(const OBJ_RULE_S &rule, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    char ownBuffer[RSVP_LOG_BUFFER_SIZE];
    char *packetText = local->frame.logBuffer;
    local->frame.logBuffer = ownBuffer;
    RSVP_TRACE(RSVP_DBG_ERROR, "Proc %s obj now, expect length is %u, actual length is %u.", rule.name,
               rule.leastLength, length);
    // Must happen before the return, because the other buffer lives on this function's stack.
    local->frame.logBuffer = packetText;
}

// Common path of the formatters. An object that is too short or of another C-Type adds no text and
// gives RSVP_OK, so it does not count as a failure of the print.
static uint32_t Format(const OBJ_RULE_S &rule, void (*writeLines)(OBJ_TEXT_S &obj), const uint8_t *object,
                       const RSVP_OBJ_HEAD_S *head, int32_t *room, char *out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({object, head, room, out, local}))
        return RSVP_ERR;
    if (head->length < rule.leastLength) {
        LogTooShort(rule, head->length, local);
        return RSVP_OK;
    }
    // C-Type 0 is refused by itself, as it would otherwise match the 0 that stands for no second
    // type.
    if (head->cType == 0 || (head->cType != rule.cTypes[0] && head->cType != rule.cTypes[1]))
        return RSVP_OK;

    // The text is left unset here. It becomes a valid string with the first line that is shown,
    // which is why 'used' is tested before it is appended.
    OBJ_TEXT_S obj;
    obj.object = object;
    obj.length = head->length;
    obj.cType = head->cType;
    obj.isFieldMissing = obj.isMalformed = false;
    obj.used = 0;
    writeLines(obj);
    // The lines gathered so far are dropped with the object.
    if (obj.isMalformed)
        return RSVP_ERR;
    // The object goes out as one piece, so a text without room for it gets none of its lines.
    return obj.used == 0 ? RSVP_OK : RSVP_FillDbgBuffer(out, room, obj.text, obj.used);
}

// Defines an exported formatter: its rule, then the lines that it writes.
#define FORMATTER(name, ...)                                                                                           \
    static void name##Lines(OBJ_TEXT_S &obj);                                                                          \
    uint32_t name(const uint8_t *object, const RSVP_OBJ_HEAD_S *head, int32_t *room, char *out,                        \
                  RSVP_LOCAL_DATA_S *local)                                                                            \
    {                                                                                                                  \
        static constexpr OBJ_RULE_S kRule{__VA_ARGS__};                                                                \
        return Format(kRule, name##Lines, object, head, room, out, local);                                             \
    }                                                                                                                  \
    static void name##Lines(OBJ_TEXT_S &obj)

// The rule reads: least length, name for the log, accepted C-Types. Here the last field ends at
// byte 16, the least length, so no line is lost for want of bytes.
FORMATTER(RSVP_DbgGetSessionObjContent, 16, "session", {RSVP_SESSION_P2P})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "IPv4 Lsp");
    Line(obj, "\r\n  Destination: %s", Addr(obj, 4).text);
    Line(obj, "\r\n  Tunnel Id: %u", U16(obj, 10));
    Line(obj, "\r\n  Extended Tunnel Id: %s", Addr(obj, 12).text);
}

FORMATTER(RSVP_DbgGetHopObjContent, 12, "hop", {RSVP_CTYPE_IPV4})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "IPv4");
    Line(obj, "\r\n  IPv4 Address: %s", Addr(obj, 4).text);
    Line(obj, "\r\n  Lih: 0x%x", U32(obj, 8));
}

FORMATTER(RSVP_DbgGetIntergrityObjContent, 20, "intergrity", {1})
{
    uint32_t flags = U8(obj, 4);
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    // The highest bit alone decides the wording; the other flags show only in the number.
    Line(obj, "\r\n  Flag: %x - %s", flags, (flags & 0x80) != 0 ? "Handshake Enabled" : "Handshake Disabled");
    Line(obj, "\r\n  Seq Number: 0x%x%x", U32(obj, 12), U32(obj, 16));
}

FORMATTER(RSVP_DbgGetTimeObjContent, 8, "time", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  Refresh Period: %u ms", U32(obj, 4));
}

FORMATTER(RSVP_DbgGetErrorSpecObjContent, 12, "error spec", {RSVP_CTYPE_IPV4})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "IPv4");
    Line(obj, "\r\n  Error Node: %s", Addr(obj, 4).text);
    // Byte 8 holds the flags of the error and is not shown.
    Line(obj, "\r\n  Error Code: %u", U8(obj, 9));
    Line(obj, "\r\n  Error Value: %u", U16(obj, 10));
}

FORMATTER(RSVP_DbgGetScopeObjContent, 0, "scope", {RSVP_CTYPE_IPV4})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "IPv4 Address");
    // At most three addresses are shown. An object of 12 bytes has two: the third would end at
    // byte 16, so its line is left out.
    for (size_t offset : {4, 8, 12})
        Line(obj, "\r\n  Src Address: %s", Addr(obj, offset).text);
    if (obj.length >= 16)
        Line(obj, ", ...");
}

static const char *StyleName(uint32_t style)
{
    // The low five bits carry the style. 0x12 gives SE, and so does 0x32, since the higher bits
    // are masked off.
    switch (style & 0x1F) {
    case 0x12:
        return "SE";
    case 0x0A:
        return "FF";
    case 0x11:
        return "WF";
    // An empty text and not null, as the result is printed with %s.
    default:
        return "";
    }
}

FORMATTER(RSVP_DbgGetStyleObjContent, 0, "style", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    // Read after the C-Type line, so that a missing byte drops the style line and not the one
    // before it.
    uint32_t style = U8(obj, 7);
    Line(obj, "\r\n  Style: %u - %s", style, StyleName(style));
}

// Token bucket of FLOWSPEC and SENDER_TSPEC.
static void TokenBucketLines(OBJ_TEXT_S &obj)
{
    // The five values fill bytes 16 to 35, which is why both callers demand at least 36 bytes. The
    // first three are floats, the last two integers.
    Line(obj, "\r\n  Token Bucket Rate: %s", Float(obj, 16).text);
    Line(obj, "\r\n  Token Bucket Size: %s", Float(obj, 20).text);
    Line(obj, "\r\n  Peak Data Rate: %s", Float(obj, 24).text);
    Line(obj, "\r\n  Min Policed Unit: %u", U32(obj, 28));
    Line(obj, "\r\n  Max Packet Size: %u", U32(obj, 32));
}

enum : uint32_t { // services of FLOWSPEC and ADSPEC
    SERVICE_DEFAULT = 1,
    SERVICE_GUARANTEED = 2,
    SERVICE_CONTROLLED_LOAD = 5,
};

FORMATTER(RSVP_DbgGetFlowSpecObjContent, 36, "flow spec", {2})
{
    uint32_t service = U8(obj, 8);
    // Another service may lay out its parameters differently, so nothing is shown for it, not even
    // the C-Type.
    if (service != SERVICE_GUARANTEED && service != SERVICE_CONTROLLED_LOAD)
        return;
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  Service Header: %u - %s", service,
         service == SERVICE_GUARANTEED ? "Guaranteed Load" : "Controlled Load");
    TokenBucketLines(obj);
    if (service != SERVICE_GUARANTEED)
        return;
    // These two reach up to byte 48, beyond the least length of 36. In a shorter object their
    // lines are left out and the token bucket still shows.
    Line(obj, "\r\n  Guaranteed Rate: %s", Float(obj, 40).text);
    Line(obj, "\r\n  Slack: %u", U32(obj, 44));
}

FORMATTER(RSVP_DbgGetFilterSpecObjContent, 12, "filter spec", {RSVP_SENDER_P2P})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "IPv4 Address");
    Line(obj, "\r\n  Sender IPv4 Address: %s", Addr(obj, 4).text);
    Line(obj, "\r\n  Sender Lsp Id: %u", U16(obj, 10));
}

FORMATTER(RSVP_DbgGetSendTspecObjContent, 36, "sender tspec", {2})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "IntServ");
    TokenBucketLines(obj);
}

FORMATTER(RSVP_DbgGetAdspecObjContent, 36, "ad spec", {RSVP_ADSPEC_INTSERV})
{
    // An object that ends before byte 45 gives 0, which is neither service, so the test below
    // shows nothing for it.
    uint32_t second = obj.length > 44 ? U8(obj, 44) : 0; // behind the fragment of the general parameters
    if (U8(obj, 8) != SERVICE_DEFAULT || (second != SERVICE_GUARANTEED && second != SERVICE_CONTROLLED_LOAD))
        return;
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  Service Header 1: %u - %s", SERVICE_DEFAULT, "Default General Parameters");
    Line(obj, "\r\n  IS Hot Count: %u", U32(obj, 16));
    Line(obj, "\r\n  Path Bw Estimate: %s", Float(obj, 24).text);
    Line(obj, "\r\n  Service Header 2: %u - %s", second,
         second == SERVICE_GUARANTEED ? "Guaranteed Service" : "Controlled Service");
}

FORMATTER(RSVP_DbgGetResvConfObjContent, 0, "resv confirm", {RSVP_CTYPE_IPV4})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  Receiver Address: %s", Addr(obj, 4).text);
}

// Recovery and suggested labels come here, too, through the table of formatters.
FORMATTER(RSVP_DbgGetLabelObjContent, 8, "label", {RSVP_LABEL_MPLS})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "Packet Label");
    Line(obj, "\r\n  Label: %x", U32(obj, 4));
}

FORMATTER(RSVP_DbgGetLabelRequestContent, 8, "label request", {RSVP_LABEL_REQUEST_PLAIN})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  L3Pid: 0x%x - %s", U16(obj, 6), "IP");
}

static constexpr size_t kSubObject = 8; // an address with its prefix, or a label: the kinds that are shown

FORMATTER(RSVP_DbgGetExplicitPathContent, 8, "explicit route", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  Hop Type  Node Addr");
    // Steps by a fixed size and not by the length in the sub-object. An object of 20 bytes is read
    // at 4 and 12; a rest of fewer than 8 bytes is passed over.
    for (size_t at = 4; at + kSubObject <= obj.length; at += kSubObject) {
        // The byte holds the loose flag and the type together, so the type is compared below
        // without the highest bit.
        uint32_t kind = U8(obj, at);
        const char *hopType = (kind & RSVP_SUBOBJ_LOOSE) != 0 ? "Loose" : "Strict";
        bool isShown = false;
        if ((kind & 0x7F) == RSVP_SUBOBJ_IPV4)
            isShown = Line(obj, "\r\n  %-9.10s Addr :%-18.15s", hopType, Addr(obj, at + 2).text);
        else if ((kind & 0x7F) == RSVP_SUBOBJ_LABEL)
            isShown = Line(obj, "\r\n  %-9.10s Label:%-18.0u", hopType, U32(obj, at + 4));
        // Another kind may have another size, after which the fixed step would land in the middle
        // of a sub-object. A full text ends the list as well.
        if (!isShown)
            return;
    }
}

FORMATTER(RSVP_DbgGetRecordRouteContent, 8, "record route", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    size_t told = 4; // position by the lengths that the sub-objects tell
    // Two positions run side by side: 'at' reads in fixed steps, 'told' only decides when to stop.
    // In an object of 20 bytes whose first sub-object tells a length of 16, 'told' becomes 20 and
    // the loop ends after one line, although 'at' would allow a second.
    for (size_t at = 4; at + kSubObject <= obj.length && told < obj.length; at += kSubObject) {
        bool isShown = false;
        // The type is compared as a whole byte here; a recorded route has no loose flag.
        if (U8(obj, at) == RSVP_SUBOBJ_IPV4)
            isShown = Line(obj, "\r\n  Addr :%-18.15s Flags: 0x%x", Addr(obj, at + 2).text, U8(obj, at + 7));
        else if (U8(obj, at) == RSVP_SUBOBJ_LABEL)
            isShown = Line(obj, "\r\n  Label:%-18.0u Flags: 0x%x", U32(obj, at + 4), U8(obj, at + 2));
        uint32_t length = U8(obj, at + 1);
        if (!isShown || length < 2) // shorter than its own head
            return;
        told += length;
    }
}

FORMATTER(RSVP_DbgGetSessionAttrContent, 8, "session attribute", {RSVP_ATTRIBUTE_PLAIN, RSVP_ATTRIBUTE_AFFINITY})
{
    // Where the part common to both C-Types begins: at 4, or at 16 behind the three affinity
    // words. So the name length stands at 7 or 19 and the name starts at 8 or 20.
    size_t fields = 4;
    if (obj.cType == RSVP_ATTRIBUTE_AFFINITY) {
        Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "With RA");
        Line(obj, "\r\n  Exclude Any: %u", U32(obj, 4));
        Line(obj, "\r\n  Include Any: %u", U32(obj, 8));
        Line(obj, "\r\n  Include All: %u", U32(obj, 12));
        fields = 16;
    } else {
        Line(obj, "\r\n  C-Type: %d - %s", obj.cType, "No RA");
    }
    Line(obj, "\r\n  Setup Priority: %u", U8(obj, fields));
    Line(obj, "\r\n  Hold Priority: %u", U8(obj, fields + 1));
    // Ends with a line break and an indent, since the name follows character by character.
    Line(obj, "\r\n  Flags: %02x \r\n  ", U8(obj, fields + 2));

    // A missing length byte reads as 0, and then no name is printed.
    uint32_t nameLength = U8(obj, fields + 3);
    // Three limits end the name: the length it tells, the end of the object and a 0 byte. The
    // bytes are read without FieldAt, so the test against the object's length must stay ahead of
    // the read.
    for (size_t at = fields + 4; nameLength > 0 && at < obj.length && obj.object[at] != 0; at++, nameLength--)
        if (!Line(obj, "%c", obj.object[at]))
            return;
}

FORMATTER(RSVP_DbgGetClassTypeContent, 0, "class type", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    // Three bits, so a class type from 0 to 7.
    Line(obj, "\r\n  CT: %x", U8(obj, 7) & 7);
}

FORMATTER(RSVP_DbgGetExtenClassContent, 8, "extended class type", {1})
{
    static constexpr size_t kEntry = 8;
    // The least length of 8 keeps the subtraction from going below zero. 20 bytes give (20 - 4) /
    // 8 = 2 entries, at 4 and 12; 8 bytes give none, and nothing is shown.
    size_t count = (obj.length - 4) / kEntry;
    if (count < 1 || count > 8)
        return;
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    for (size_t at = 4; count > 0; at += kEntry, count--) {
        Line(obj, "\r\n  CT: %u", U8(obj, at + 3) & 7);
        // Starts with a tab and no line break, to stand beside its class type.
        Line(obj, "\t  BW: %u", U32(obj, at + 4));
    }
}

FORMATTER(RSVP_DbgGetHelloClassContent, 12, "hello", {RSVP_HELLO_REQUEST, RSVP_HELLO_ACK})
{
    // The rule admits just these two types, so whatever is no request is an acknowledgement.
    // MESSAGE_ID_ACK does the same with Ack and Nack.
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, obj.cType == RSVP_HELLO_REQUEST ? "Request" : "Ack");
    Line(obj, "\r\n  Src-Instance: 0x%X", U32(obj, 4));
    Line(obj, "\r\n  Dest-Instance: 0x%X", U32(obj, 8));
}

FORMATTER(RSVP_DbgGetRescapeClassContent, 12, "restart cap", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    Line(obj, "\r\n  Restart time: %u", U32(obj, 4));
    Line(obj, "\r\n  Recovery time: %u", U32(obj, 8));
}

FORMATTER(RSVP_DbgGetCaplityClassContent, 0, "capability", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    uint32_t flags = U32(obj, 4);
    // The flags are the three lowest bits: a value of 6 shows T: 1  R: 1  S: 0.
    Line(obj, "\r\n  T: %u  R: %u  S: %u", flags >> 2 & 1, flags >> 1 & 1, flags & 1);
}

// Epoch and identifier, the same in MESSAGE_ID and its acknowledgement.
static void MsgIdLines(OBJ_TEXT_S &obj)
{
    // The first byte of this word is the flags, which the callers print themselves. 0x01000005 has
    // flags 1 and epoch 0x5.
    Line(obj, "\r\n  Epoch: 0x%x", U32(obj, 4) & 0xFFFFFF);
    Line(obj, "\r\n  Message-Id: %u", U32(obj, 8));
}

FORMATTER(RSVP_DbgGetMsgIdClassContent, 0, "message id", {1})
{
    Line(obj, "\r\n  C-Type: %d", obj.cType);
    uint32_t flags = U8(obj, 4);
    // Only the lowest bit has a wording; the number shows the others.
    if ((flags & 1) != 0)
        Line(obj, "\r\n  Flags: %u - %s", flags, "Ack Desired");
    else
        Line(obj, "\r\n  Flags: %u %s", flags, "");
    MsgIdLines(obj);
}

FORMATTER(RSVP_DbgGetMsgIdAckClassContent, 0, "message id ack", {RSVP_MESSAGE_ID_ACK, RSVP_MESSAGE_ID_NACK})
{
    Line(obj, "\r\n  C-Type: %d - %s", obj.cType, obj.cType == RSVP_MESSAGE_ID_ACK ? "Ack" : "Nack");
    Line(obj, "\r\n  Flags: %u", U8(obj, 4));
    MsgIdLines(obj);
}

FORMATTER(RSVP_DbgGetMsgIdListClassContent, 0, "message id list", {1})
{
    Line(obj, "\r\n  C-Type: %d ", obj.cType);
    Line(obj, "\r\n  Flags: %u", U8(obj, 4));
    Line(obj, "\r\n  Epoch: 0x%x", U32(obj, 4) & 0xFFFFFF);
    Line(obj, "\r\n  Message-Id:");
    // The result of Line ends the loop: it is false for the first identifier outside the object or
    // when the text is full. An object of 16 bytes shows those at 8 and 12 and stops at 16.
    for (size_t at = 8; Line(obj, "\r\n    0x%-10.8x", U32(obj, at)); at += 4)
        continue;
}

FORMATTER(RSVP_DbgGetLspAttributesClassContent, 8, "lsp attribute class", {1})
{
    static constexpr uint32_t kAttributeFlags = 1; // type of the TLV
    static constexpr uint32_t kEntropyLabel = 0x00400000;
    Line(obj, "\r\n  C-Type: %d - Attrbutes TLV", obj.cType);
    uint32_t length = 0;
    // The step is the length that the body has just read from the TLV, so a 'continue' goes on to
    // the next one.
    for (size_t at = 4; at + 4 <= obj.length; at += length) {
        length = U16(obj, at + 2);
        // A length of 0 would keep the loop in place for ever, and an odd one would lose the
        // 4-byte alignment of the TLVs. Format then gives RSVP_ERR, and nothing of the object is
        // shown.
        if (length < 4 || length % 4 != 0) {
            obj.isMalformed = true;
            return;
        }
        if (U16(obj, at) != kAttributeFlags)
            continue;
        uint32_t flags = U32(obj, at + 4);
        // The flags must lie inside the object and inside their TLV, whose 4 bytes of head and 4
        // of flags make 8. Otherwise the C-Type line stands alone.
        if (obj.isFieldMissing || length < 8)
            return;
        Line(obj, "\r\n  Sub-type: %u - Attribute flags", kAttributeFlags);
        Line(obj, "\r\n  Attribute flags: 0x%x ", flags);
        if ((flags & kEntropyLabel) != 0)
            Line(obj, "- Entropy label capability set ");
        // Further TLVs are not looked at once the attribute flags are shown.
        return;
    }
}

// clang-format off
constinit const std::array<RSVP_DBG_OBJ_ROW_S, 29> g_RsvpDbgGetObjTable = {{
    {RSVP_CLASS_SESSION,           RSVP_DbgGetSessionObjContent},
    {RSVP_CLASS_HOP,               RSVP_DbgGetHopObjContent},
    {RSVP_CLASS_INTEGRITY,         RSVP_DbgGetIntergrityObjContent},
    {RSVP_CLASS_TIME_VALUES,       RSVP_DbgGetTimeObjContent},
    {RSVP_CLASS_ERROR_SPEC,        RSVP_DbgGetErrorSpecObjContent},
    {RSVP_CLASS_SCOPE,             RSVP_DbgGetScopeObjContent},
    {RSVP_CLASS_STYLE,             RSVP_DbgGetStyleObjContent},
    {RSVP_CLASS_FLOWSPEC,          RSVP_DbgGetFlowSpecObjContent},
    {RSVP_CLASS_FILTER_SPEC,       RSVP_DbgGetFilterSpecObjContent},
    {RSVP_CLASS_SENDER_TEMPLATE,   RSVP_DbgGetFilterSpecObjContent},
    {RSVP_CLASS_SENDER_TSPEC,      RSVP_DbgGetSendTspecObjContent},
    {RSVP_CLASS_ADSPEC,            RSVP_DbgGetAdspecObjContent},
    {RSVP_CLASS_RESV_CONFIRM,      RSVP_DbgGetResvConfObjContent},
    {RSVP_CLASS_LABEL,             RSVP_DbgGetLabelObjContent},
    {RSVP_CLASS_RECOVERY_LABEL,    RSVP_DbgGetLabelObjContent},
    {RSVP_CLASS_SUGGESTED_LABEL,   RSVP_DbgGetLabelObjContent},
    {RSVP_CLASS_LABEL_REQUEST,     RSVP_DbgGetLabelRequestContent},
    {RSVP_CLASS_ERO,               RSVP_DbgGetExplicitPathContent},
    {RSVP_CLASS_RRO,               RSVP_DbgGetRecordRouteContent},
    {RSVP_CLASS_SESSION_ATTRIBUTE, RSVP_DbgGetSessionAttrContent},
    {RSVP_CLASS_CLASSTYPE,         RSVP_DbgGetClassTypeContent},
    {RSVP_CLASS_EXT_CLASSTYPE,     RSVP_DbgGetExtenClassContent},
    {RSVP_CLASS_HELLO,             RSVP_DbgGetHelloClassContent},
    {RSVP_CLASS_RESTART_CAP,       RSVP_DbgGetRescapeClassContent},
    {RSVP_CLASS_CAPABILITY,        RSVP_DbgGetCaplityClassContent},
    {RSVP_CLASS_MESSAGE_ID,        RSVP_DbgGetMsgIdClassContent},
    {RSVP_CLASS_MESSAGE_ID_ACK,    RSVP_DbgGetMsgIdAckClassContent},
    {RSVP_CLASS_MESSAGE_ID_LIST,   RSVP_DbgGetMsgIdListClassContent},
    {RSVP_CLASS_LSP_ATTRIBUTES,    RSVP_DbgGetLspAttributesClassContent},
}};
// clang-format on

uint32_t RSVP_DbgGetObjContent(const uint8_t *object, const RSVP_OBJ_HEAD_S *head, int32_t *room, char *out,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({object, head, room, out, local}))
        return RSVP_ERR;
    // Filter spec and sender template share a formatter, as do the three kinds of label. A new
    // class needs a row in the table to be shown, and its name in ObjNames is a separate entry.
    for (const RSVP_DBG_OBJ_ROW_S &row : g_RsvpDbgGetObjTable)
        if (row.classNum == head->classNum && row.formatter)
            return row.formatter(object, head, room, out, local);
    // A class without a formatter adds no text and is no error.
    return RSVP_OK;
}
