/*
 * Turns a packet into text in the shared log buffer local->frame.logBuffer and hands that text to
 * the debug output. RSVP_DbgSocketMsg applies the switches and filters, then RSVP_DbgPrintPacket
 * emits the IP header first and the content second, as a byte dump or object by object. Since both
 * parts use the same buffer, each must be put out before the next one is written. In the object
 * print a single 'room' count passes through the header and object steps, and the first answer
 * other than RSVP_OK ends it. Secret bytes are zeroed in the text or in a copy, so the packet
 * itself stays unchanged.
 */
#include "scheduler/rsvp_bas_dbg_packet.h"

#include <algorithm>
#include <cstring>

#include "basic/codec/rsvp_bas_decode_walk.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_dbg.h"
#include "include/rsvp_type_packet.h"
#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/number.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_dbg_classcont.h"

// This is both the greatest text length and the index of the buffer's last byte, which
// CheckTextEnd uses as a marker.
static constexpr uint32_t kMostText = RSVP_LOG_BUFFER_SIZE - 1; // the last byte of the buffer stays 0
static constexpr uint32_t kCommonHeader = 8;
static constexpr uint32_t kBytesPerLine = 8;

// The RSVP message of a packet: empty when the lengths do not fit together.
static RSVP_READER_S MessageOf(const RSVP_PKT_INFO_S *pkt)
{
    const uint8_t *end = pkt->pucPkt + pkt->usPktLen;
    // The header length is capped at the packet length, so the start cannot pass the end. A packet
    // of 100 bytes with a header of 20 leaves 80; with a claimed header of 120 the start moves to
    // 100 and nothing is left.
    return {pkt->pucPkt + std::min(pkt->usIpHdrLen, pkt->usPktLen), end, true};
}

// False without a buffer: then nothing is printed.
static bool ClearText(RSVP_LOCAL_DATA_S *local)
{
    char *text = local->frame.logBuffer;
    if (!text)
        return false;
    // The first 0 makes the text empty for the appending steps, which find its end with strlen.
    // The second sets the marker for CheckTextEnd.
    text[0] = text[kMostText] = '\0';
    return true;
}

static void CheckTextEnd(RSVP_LOCAL_DATA_S *local)
{
    // This finds an overrun after the fact and prevents none; the limits are kept by the steps
    // that append.
    if (local->frame.logBuffer[kMostText] != '\0')
        RSVP_ASSERT("log buffer overrun");
}

// Writes three characters without a terminator, 0x3f as " 3f", and returns the new end. Callers
// must have the space and close the text themselves. The masking below relies on this width.
static char *PutHex(char *out, uint8_t byte)
{
    static constexpr char kDigits[] = "0123456789abcdef";
    out[0] = ' ';
    out[1] = kDigits[byte >> 4];
    out[2] = kDigits[byte & 0xF];
    return out + 3;
}

static char *PutText(char *out, const char *text)
{
    return std::copy_n(text, std::strlen(text), out);
}

void RSVP_DbgGetIpHdrContent(const RSVP_PKT_INFO_S *pkt, int32_t *room, char *text, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kLeastIpHeader = 20;
    // The packet pointer is tested in a second call because the list is evaluated before the call:
    // in one list, a null 'pkt' would be dereferenced.
    if (RSVP_AnyNull({pkt, room, text, local}) || RSVP_AnyNull({pkt->pucPkt}) || pkt->usPktLen < kLeastIpHeader)
        return;
    char source[32];
    char destination[32];
    // Fixed offsets of the IPv4 header: source at 12, destination at 16, TTL at 8. The minimum of
    // 20 bytes covers them all.
    QOD_IpAddrToStr(LoadBe32(pkt->pucPkt + 12), source);
    QOD_IpAddrToStr(LoadBe32(pkt->pucPkt + 16), destination);
    char lines[256];
    int length = snprintf_truncated_s(lines, sizeof(lines),
                                      "\r\n  Src Addr: %s\r\n  Dest Addr: %s\r\n  In IfIndex: %u\r\n  Out IfIndex: %u"
                                      "\r\n  TTL: %u\r\n  Patcket Len: %u\r\n  IpHeader Len: %u",
                                      source, destination, pkt->uiInIfIndex, pkt->uiOutIfIndex, pkt->pucPkt[8],
                                      pkt->usPktLen, pkt->usIpHdrLen);
    if (length > 0)
        RSVP_FillDbgBuffer(text, room, lines, static_cast<uint32_t>(length));
}

void RSVP_DbgIpPacketHdr(const RSVP_PKT_INFO_S *pkt, uint32_t direction, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}) || !ClearText(local))
        return;
    // The size given is one less than the buffer, so even a cut text ends before the marker byte.
    // A direction other than RSVP_DBG_RECEIVED shows as SEND.
    int length = snprintf_truncated_s(local->frame.logBuffer, kMostText,
                                      "\nTYPE: %s\nIP Header:", direction == RSVP_DBG_RECEIVED ? "RECV" : "SEND");
    int32_t room = static_cast<int32_t>(kMostText) - length;
    RSVP_DbgGetIpHdrContent(pkt, &room, local->frame.logBuffer, local);
}

void RSVP_DbgMsgFullMsgHex(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    static constexpr size_t kShownWhole = 895;
    static constexpr size_t kLastShown = 892; // of a longer message
    if (RSVP_AnyNull({pkt, local}) || RSVP_AnyNull({pkt->pucPkt}) || !ClearText(local))
        return;
    const RSVP_READER_S msg = MessageOf(pkt);
    const size_t length = RSVP_Left(msg);
    // The loop below does not check for space, so these limits alone bound the text. 895 bytes
    // give 2685 characters plus 112 line breaks of two, 2909 in all. 896 bytes are cut to 893,
    // which with the dots also gives 2909.
    const size_t shown = length > kShownWhole ? kLastShown + 1 : length;
    char *out = local->frame.logBuffer;
    for (size_t i = 0; i < shown; i++) {
        if (i % kBytesPerLine == 0)
            out = PutText(out, "\r\n");
        out = PutHex(out, msg.next[i]);
    }
    if (shown < length)
        out = PutText(out, " .. ..");
    *out = '\0';
    // Masking comes last because it overwrites digits that must already stand in the text; the
    // dump holds the secrets until then.
    RSVP_DbgSetIntegrityInfoToMask(msg.next, static_cast<uint32_t>(length), local->frame.logBuffer, local);
}

// Finds the secrets in the message and overwrites their digits in the dump. The positions are
// computed, so 'text' must begin with the dump exactly as RSVP_DbgMsgFullMsgHex lays it out; a
// title in front would shift them.
void RSVP_DbgSetIntegrityInfoToMask(const uint8_t *msg, uint32_t length, char *text, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, text, local}) || length <= kCommonHeader)
        return;
    const size_t textLength = std::strlen(text);
    RSVP_READER_S objects{msg + kCommonHeader, msg + length, true};
    for (RSVP_READER_S secret = RSVP_NextSecret(objects); secret.ok; secret = RSVP_NextSecret(objects)) {
        for (; secret.next < secret.end; secret.next++) {
            auto index = static_cast<size_t>(secret.next - msg);
            // Each byte takes three characters and each line starts with a break of two. Byte 0
            // has its digits at 0 + 2 + 1 = 3, byte 8 at 24 + 4 + 1 = 29.
            size_t digits = 3 * index + 2 * (index / kBytesPerLine + 1) + 1; // behind the blank of the byte
            // In a cut dump, byte 893 would have its digits at 2904, where the first dot stands.
            // Positions behind the dots are caught by the length.
            if (digits + 2 > textLength || text[digits] == '.')
                return; // the dump was cut before this byte
            text[digits] = text[digits + 1] = '0';
        }
    }
}

uint32_t RSVP_OuputHexContent(uint32_t count, const uint8_t *bytes, int32_t *room, char *out, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kShownWhole = 40;
    static constexpr uint32_t kShownOfMore = 38;
    if (RSVP_AnyNull({bytes, room, out, local}) || RSVP_AnyNull({local->frame.logBuffer}))
        return RSVP_ERR;
    char text[256];
    char *end = text;
    // Unlike in the full dump, no break precedes the first line, so the bytes follow a name or
    // title directly. Both 40 bytes and 38 with the dots give at most 128 characters, which fits
    // the local text.
    for (uint32_t i = 0; i < (count > kShownWhole ? kShownOfMore : count); i++) {
        if (i != 0 && i % kBytesPerLine == 0)
            end = PutText(end, "\r\n");
        end = PutHex(end, bytes[i]);
    }
    if (count > kShownWhole)
        end = PutText(end, " .. ..");
    *end = '\0';
    // 'out' must be the true end of the text in the log buffer, as the space is measured from
    // there, apart from the count in 'room'. With 100 characters left, a dump of 128 is refused
    // whole and nothing is written.
    if (end - text > local->frame.logBuffer + kMostText - out)
        return RSVP_DBG_NO_ROOM;
    return RSVP_FillDbgBuffer(out, room, text, static_cast<uint32_t>(end - text));
}

uint32_t RSVP_DbgGetMsgHdrContent(const RSVP_COMMON_HEAD_S *head, int32_t *room, char *text, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({head, room, text, local}))
        return RSVP_ERR;
    char type[32];
    // The number serves as the name unless a case below replaces it, so types without a case still
    // show.
    snprintf_truncated_s(type, sizeof(type), "%d", head->msgType);
    const char *name = type;
    switch (head->msgType) {
    case RSVP_MSG_PATH:
        name = "PATH";
        break;
    case RSVP_MSG_RESV:
        name = "RESV";
        break;
    case RSVP_MSG_PATHERR:
        name = "PATHERR";
        break;
    case RSVP_MSG_RESVERR:
        name = "RESVERR";
        break;
    case RSVP_MSG_PATHTEAR:
        name = "PATHTEAR";
        break;
    case RSVP_MSG_RESVTEAR:
        name = "RESVTEAR";
        break;
    case RSVP_MSG_HELLO:
        name = "HELLO";
        break;
    }
    char lines[256];
    int length =
        snprintf_truncated_s(lines, sizeof(lines), "\r\n  Type: %s\r\n  Checksum: 0x%04x\r\n  TTL: %d\r\n  Length: %d",
                             name, head->checksum, head->sendTtl, head->length);
    return length > 0 ? RSVP_FillDbgBuffer(text, room, lines, static_cast<uint32_t>(length)) : RSVP_ERR;
}

uint32_t RSVP_DbgGetMsgHdr(const uint8_t *msg, const RSVP_COMMON_HEAD_S *head, int32_t *room, char *text,
                           RSVP_LOCAL_DATA_S *local)
{
    static constexpr char kTitle[] = "\nRSVP Header:";
    if (RSVP_AnyNull({msg, head, room, text, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_FillDbgBuffer(text, room, kTitle, sizeof(kTitle) - 1);
    // The end is looked up again because the title has just moved it. 'msg' must have the eight
    // header bytes readable.
    if (ret == RSVP_OK)
        ret = RSVP_OuputHexContent(kCommonHeader, msg, room, text + std::strlen(text), local);
    return ret == RSVP_OK ? RSVP_DbgGetMsgHdrContent(head, room, text, local) : ret;
}

uint32_t RSVP_DbgGetObjHead(const uint8_t *object, const RSVP_OBJ_HEAD_S *head, int32_t *room, char *out,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({object, head, room, out, local}) || RSVP_AnyNull({local->frame.dbgObjNames}))
        return RSVP_ERR;
    const char *name = local->frame.dbgObjNames[head->classNum];
    uint32_t ret = RSVP_FillDbgBuffer(out, room, name, static_cast<uint32_t>(std::strlen(name)));
    if (ret != RSVP_OK)
        return ret;

    uint8_t shown[40]; // as many as are ever shown
    // A copy is needed because the packet is read-only and secrets must be zeroed before they
    // become text. Its 40 bytes match the limit in RSVP_OuputHexContent: an object of 60 bytes is
    // copied up to 40 and printed up to 38. Raising that limit requires a larger copy.
    std::copy_n(object, std::min<size_t>(head->length, sizeof(shown)), shown);
    RSVP_READER_S objects{object, object + head->length, true};
    for (RSVP_READER_S secret = RSVP_NextSecret(objects); secret.ok; secret = RSVP_NextSecret(objects))
        for (auto at = secret.next - object; at < std::min<ptrdiff_t>(secret.end - object, sizeof(shown)); at++)
            shown[at] = 0;
    return RSVP_OuputHexContent(head->length, shown, room, out + std::strlen(out), local);
}

static bool PrintCommonHeader(RSVP_READER_S &in, int32_t *room, RSVP_LOCAL_DATA_S *local)
{
    // The caller makes sure that more than eight bytes are left. Taking them moves 'in' to the
    // first object.
    const uint8_t *msg = RSVP_Take(in, kCommonHeader);
    // The values follow the order of the struct, not of the wire: the length at offset 6 comes
    // before the TTL at offset 4.
    RSVP_COMMON_HEAD_S head{msg[1], LoadBe16(msg + 2), LoadBe16(msg + 6), msg[4]};
    uint32_t ret = RSVP_DbgGetMsgHdr(msg, &head, room, local->frame.logBuffer, local);
    CheckTextEnd(local);
    return ret == RSVP_OK;
}

// False when the print ends here: nothing is left, no room is left, or the object is malformed.
static bool PrintNextObject(RSVP_READER_S &in, int32_t *room, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OBJECT_S object{};
    RSVP_STEP step = RSVP_NextObject(in, object);
    if (step == RSVP_STEP_END)
        return false;
    const uint8_t *start = object.body - sizeof(RSVP_OBJ_HEAD_S);
    char *text = local->frame.logBuffer;
    RSVP_OBJ_HEAD_S shown = object.head;
    // The dump must not read past the message. An object that claims 100 bytes where 60 are left
    // is shown with 60.
    shown.length = static_cast<uint16_t>(std::min<ptrdiff_t>(shown.length, in.end - start));
    uint32_t ret = RSVP_DbgGetObjHead(start, &shown, room, text + std::strlen(text), local);
    CheckTextEnd(local);
    // A malformed object has its name and bytes printed by now, which helps to find the cause, but
    // its fields are not read. The formatter below thus gets the unchanged head of an object that
    // lies whole in the message.
    if (ret != RSVP_OK || step == RSVP_STEP_BAD)
        return false;
    ret = RSVP_DbgGetObjContent(start, &object.head, room, text + std::strlen(text), local);
    CheckTextEnd(local);
    return ret == RSVP_OK;
}

void RSVP_DbgMsgPacketVerbose(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}) || RSVP_AnyNull({pkt->pucPkt}) || !ClearText(local))
        return;
    RSVP_READER_S in = MessageOf(pkt);
    // The buffer was just emptied, so all of it is free. The same variable goes to each step by
    // pointer and is not reset between objects.
    auto room = static_cast<int32_t>(kMostText);
    if (RSVP_Left(in) > kCommonHeader && !PrintCommonHeader(in, &room, local))
        return;
    while (PrintNextObject(in, &room, local))
        continue;
}

void RSVP_DbgPrintPacket(const RSVP_PKT_INFO_S *pkt, uint32_t direction, uint32_t category, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}) || !local->frame.logBuffer)
        return;
    RSVP_DbgIpPacketHdr(pkt, direction, local);
    // The header goes out here because the next step clears the buffer.
    RSVP_DbgOutput(category, local);
    if (category == RSVP_DBG_PKT_HEX)
        RSVP_DbgMsgFullMsgHex(pkt, local);
    else
        RSVP_DbgMsgPacketVerbose(pkt, local);
    RSVP_DbgOutput(category, local);
}

// In the conditions 0 stands for any value; an empty list lets everything through.
static bool PassesTunnelFilter(const RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DBG_CONTEXT_S &context = local->frame.dbgContext;
    auto fits = [](uint32_t wanted, uint32_t actual) { return wanted == 0 || wanted == actual; };
    bool isEmpty = true;
    for (const RSVP_DBG_TNNL_COND_S &cond : local->maintain.dbgTnnlList) {
        isEmpty = false;
        // The four fields of one condition must all fit, while one fitting condition is enough.
        // With lspId 5 and zeros elsewhere, a condition accepts LSP 5 of each session, ingress and
        // egress.
        if (fits(cond.egress, context.egress) && fits(cond.ingress, context.ingress) &&
            fits(cond.lspId, context.lspId) && fits(cond.sessionId, context.sessionId))
            return true;
    }
    return isEmpty;
}

static bool PassesNbrFilter(const RSVP_LOCAL_DATA_S *local)
{
    bool isEmpty = true;
    for (const RSVP_DBG_NBR_COND_S &cond : local->maintain.dbgNbrList) {
        isEmpty = false;
        if (cond.nbrAddr == 0 || cond.nbrAddr == local->frame.dbgContext.nbrAddr)
            return true;
    }
    // Reached only without a match: true if the loop had nothing to visit, false if conditions
    // exist and none fits.
    return isEmpty;
}

void RSVP_DbgSocketMsg(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}))
        return;
    uint32_t categories = local->frame.debugSwitch & (RSVP_DBG_PKT_HEX | RSVP_DBG_PKT_VERBOSE);
    if (categories == 0)
        return;
    // These three types are judged by the neighbour address, the others by the tunnel fields. Both
    // filters read local->frame.dbgContext, which must describe this packet before the call.
    bool isByNbr =
        pkt->ucMsgType == RSVP_MSG_HELLO || pkt->ucMsgType == RSVP_MSG_CHALLENGE || pkt->ucMsgType == RSVP_MSG_RESPONSE;
    if (isByNbr ? !PassesNbrFilter(local) : !PassesTunnelFilter(local))
        return;
    // One packet is printed once. With both categories on, the byte dump wins and the object print
    // is left out.
    RSVP_DbgPrintPacket(pkt, RSVP_DBG_RECEIVED,
                        (categories & RSVP_DBG_PKT_HEX) != 0 ? RSVP_DBG_PKT_HEX : RSVP_DBG_PKT_VERBOSE, local);
}
