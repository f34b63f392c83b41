// The last ten packets that the intake or a decoder refused, one for each pair of message type and kind of fault. Ten a
// minute are also dumped to the diagnostic log. Digests and passwords are masked in both places.
#include "basic/maintain/rsvp_bas_maintain_errpkt.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/maintain/rsvp_bas_ring.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_maintain.h"
#include "include/rsvp_type_msg.h"
#include "platform/calendar.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/text.h"

// Turns a refused packet into a record in local->maintain.errPktList and, when allowed, into a
// line of the diagnostic log. RSVP_RecordErrorPacket filters unusable input and repeated faults,
// counts the fault, takes a record from the ring and stores a masked copy of the first bytes. It
// then calls RSVP_WriteErrPktInfoToDiagLog, which formats the packet held in
// local->codec.rcvPacket. That structure also carries the bits that tell which faults of the
// packet have been recorded. Stored and logged copies both go through CopyMasked, so masking is
// done in one place.
static constexpr RSVP_SOURCE_S kSource{1030, "rsvp_bas_maintain_errpkt"};

// Names

// clang-format off
const RSVP_NUMBER_NAME_S g_RsvpPktErrTypeMap[RSVP_ERRPKT_KINDS] = {
    {RSVP_ERRPKT_LENGTH,          "Length-Error"},
    {RSVP_ERRPKT_MSG_TYPE,        "Unsupport-Message-Type"},
    {RSVP_ERRPKT_SOURCE,          "Source-Address-Error"},
    {RSVP_ERRPKT_DESTINATION,     "Destination-Address-Error"},
    {RSVP_ERRPKT_VERSION,         "Packet-Version-Error"},
    {RSVP_ERRPKT_TTL,             "Packet-TTL-Error"},
    {RSVP_ERRPKT_CHECKSUM,        "Packet-Checksum-Error"},
    {RSVP_ERRPKT_CTYPE,           "C_Type-Error"},
    {RSVP_ERRPKT_ADDRESS,         "IPv4-Address-Error"},
    {RSVP_ERRPKT_FLOWSPEC_NUMBER, "Resv-FlowSpec-Number-Error"},
    {RSVP_ERRPKT_FILTER_SPEC,     "Resv-FilterSpec-Error"},
    {RSVP_ERRPKT_OBJECT,          "Unsupport-Object"},
    {RSVP_ERRPKT_STYLE,           "Style-Error"},
    {RSVP_ERRPKT_MANDATORY,       "Missing-Mandatory-Object"},
    {RSVP_ERRPKT_CLASS,           "Class-Number-Error"},
    {RSVP_ERRPKT_DOUBLE_LABEL,    "Double-Label-Object"},
    {RSVP_ERRPKT_TIME_VALUES,     "TimeValue_Too_Small"},
    {RSVP_ERRPKT_TSPEC,           "Tspec_Object_Bad_Error"},
    {RSVP_ERRPKT_ERO_LENGTH,      "Ero_Length_Error"},
    {RSVP_ERRPKT_ERO_TYPE,        "Unsupport_Ero_Type_Error"},
    {RSVP_ERRPKT_ERO_ADDRESS,     "Invalid_Ero_Ipaddr_Error"},
    {RSVP_ERRPKT_RRO_NUMBER,      "Rro_Sub_Num_Error"},
    {RSVP_ERRPKT_RRO_ADDRESS,     "Invalid_Rro_Ipaddr_Error"},
    {RSVP_ERRPKT_RRO_TYPE,        "Unsupport_Rro_Type_Error"},
    {RSVP_ERRPKT_FRR_PRIORITY,    "FastReroute_Prio_Error"},
    {RSVP_ERRPKT_FLOWSPEC,        "FlowSpec_Object_Bad_Error"},
    {RSVP_ERRPKT_ADSPEC,          "Adspec_Object_Bad_Error"},
    {RSVP_ERRPKT_LABEL_REQUEST,   "Label_Request_Ctype_Error"},
    {RSVP_ERRPKT_XRO_LENGTH,      "Xro_Object_Length_Error"},
    {RSVP_ERRPKT_XRO_TYPE,        "Unsupport_Xro_Type_Error"},
    {RSVP_ERRPKT_XRO_ADDRESS,     "Invalid_Xro_Ipaddr_Error"},
};
// The rows are searched by number, so gaps between the types need no filling. The array size is
// repeated in the header and has to change with the rows.
const RSVP_NUMBER_NAME_S g_RsvpMsgTypeMap[14] = {
    {RSVP_MSG_PATH,          "PATH"},
    {RSVP_MSG_RESV,          "RESV"},
    {RSVP_MSG_PATHERR,       "PATHERR"},
    {RSVP_MSG_RESVERR,       "RESVERR"},
    {RSVP_MSG_PATHTEAR,      "PATHTEAR"},
    {RSVP_MSG_RESVTEAR,      "RESVTEAR"},
    {RSVP_MSG_RESVCONF,      "RESVCONF"},
    {RSVP_MSG_BUNDLE,        "BUNDLE"},
    {RSVP_MSG_ACK,           "ACK"},
    {RSVP_MSG_SREFRESH,      "SRFRESH"},
    {RSVP_MSG_HELLO,         "HELLO"},
    {RSVP_MSG_CHALLENGE,     "CHALLENGE"},
    {RSVP_MSG_RESPONSE,      "RESPONSE"},
    {RSVP_MSG_RECOVERY_PATH, "RECOVERYPATH"},
};
// clang-format on

void RSVP_GetMsgTypeStr(uint32_t msgType, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({text, local}))
        snprintf_truncated_s(text, size, "%s", RSVP_NameOf(g_RsvpMsgTypeMap, msgType, "Unknown"));
}

void RSVP_GetErrTypeStr(uint32_t kind, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({text, local}))
        snprintf_truncated_s(text, size, "%s", RSVP_NameOf(g_RsvpPktErrTypeMap, kind, "Unknown"));
}

void RSVP_GetHopAddrStr(uint32_t address, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({text, local}))
        return;
    if (address == 0)
        snprintf_truncated_s(text, size, "Unknown");
    else
        snprintf_truncated_s(text, size, RSVP_DOTTED_FMT, RSVP_DOTTED_ARGS(address));
}

// The text of a packet

static size_t IpHeaderLength(std::span<const uint8_t> packet)
{
    // The low four bits of the first byte give the header length in units of 4 bytes: 0x45 gives 5
    // * 4 = 20, and 0x4F gives 60. The cap keeps the callers' parts inside the data when the
    // packet is shorter than that. front() needs at least one byte.
    return std::min<size_t>((packet.front() & 0x0Fu) * 4, packet.size());
}

// Fills 'room' with the first RSVP_ERRPKT_BYTES of a packet that is not empty.
static std::span<const uint8_t> CopyMasked(uint8_t *room, const uint8_t *packet, uint32_t length)
{
    std::span<uint8_t> copy(room, std::min(length, RSVP_ERRPKT_BYTES));
    std::memcpy(room, packet, copy.size());
    // Masking does not start before RSVP_IP_HEAD, even if the length field claims a shorter
    // header. If the header takes up the whole copy, no message is left and there is nothing to
    // mask.
    size_t message = std::max<size_t>(IpHeaderLength(copy), RSVP_IP_HEAD);
    if (message < copy.size())
        RSVP_MaskSecrets(room + message, copy.size() - message);
    return copy;
}

static void AppendDump(char *text, const char *title, std::span<const uint8_t> bytes)
{
    constexpr size_t kPerLine = 16;
    constexpr char kDigits[] = "0123456789abcdef";
    // The dump goes behind the text already there, which must therefore be terminated. This is how
    // the message follows the IP header.
    size_t used = std::strlen(text);
    auto put = [&](char c) {
        // One place is held back for the closing zero, so a dump that does not fit is cut and
        // still terminated. No size is passed in: the buffer must really have
        // RSVP_ERRPKT_TEXT_SIZE bytes.
        if (used + 1 < RSVP_ERRPKT_TEXT_SIZE)
            text[used++] = c;
    };
    for (; *title != '\0'; title++)
        put(*title);
    for (size_t i = 0; i < bytes.size(); i++) {
        put(' ');
        put(kDigits[bytes[i] >> 4]);
        put(kDigits[bytes[i] & 0x0F]);
        // A byte takes three characters, 0x4F becoming " 4f", so a full line takes 16 * 3 + 2 =
        // 50. The second condition ends a short last line; for a multiple of 16 both hold at once
        // and still write one line end.
        if ((i + 1) % kPerLine == 0 || i + 1 == bytes.size()) {
            put('\r');
            put('\n');
        }
    }
    text[used] = '\0';
}

void RSVP_EncodeRsvpErrPktData(char *text, const uint8_t *message, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({text, message, local}))
        AppendDump(text, "\r\nRSVP message packet:\r\n", {message, length});
}

// What the common header announces, as far as it is there.
static uint32_t MessageLength(std::span<const uint8_t> message)
{
    // If the common header cannot be read, the bytes held are dumped in full. Otherwise the
    // announced length is capped by what is there: 500 announced with 200 held gives 200, while
    // 100 announced leaves the other 100 out.
    RSVP_READER_S in{message.data(), message.data() + message.size(), true};
    RSVP_MSG_HEAD_S head{};
    RSVP_WireMsgHead(in, head);
    auto held = static_cast<uint32_t>(message.size());
    return in.ok ? std::min<uint32_t>(head.length, held) : held;
}

void RSVP_EncodeErrPktData(char *text, const uint8_t *packet, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({text, packet, local}))
        return;
    // AppendDump searches for the end of the text, so it has to be set first. An empty packet thus
    // yields an empty text, and returns before CopyMasked, which needs at least one byte.
    text[0] = '\0';
    if (length == 0)
        return;
    uint8_t room[RSVP_ERRPKT_BYTES];
    // Masking must come before the split, because RSVP_EncodeRsvpErrPktData prints the message as
    // it is given. Both parts are views into 'room' and end with this call.
    std::span<const uint8_t> copy = CopyMasked(room, packet, length);
    std::span<const uint8_t> message = copy.subspan(IpHeaderLength(copy));
    AppendDump(text, "\r\nIP header:\r\n", copy.first(IpHeaderLength(copy)));
    RSVP_EncodeRsvpErrPktData(text, message.data(), MessageLength(message), local);
}

// Recording

// A line may take 5 kB, and anybody can send damaged packets. Each line tells how many there have been.
static bool MayWriteLine(RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kWindowSec = 60;
    constexpr uint32_t kLinesPerWindow = 10;
    RSVP_LOCAL_MAINTAIN_S &own = local->maintain;
    const uint32_t now = QOD_SecondNow();
    // Unsigned subtraction keeps the age right when the seconds wrap around. In a window begun at
    // 1000, a line at 1060 still belongs to it and one at 1061 opens the next. A window begins
    // with the first request after the old one has expired, not at fixed minutes.
    if (now - own.errPktLogStart > kWindowSec) {
        own.errPktLogStart = now;
        own.errPktLogCount = 0;
    }
    if (own.errPktLogCount == kLinesPerWindow)
        return false;
    own.errPktLogCount++;
    return true;
}

void RSVP_WriteErrPktInfoToDiagLog(uint32_t kind, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09061089;
    constexpr uint32_t kBusyPercent = 70;
    if (RSVP_AnyNull({local}))
        return;
    const RSVP_RCV_PACKET_S &rcv = local->codec.rcvPacket;
    // The order matters: MayWriteLine uses up one of the window's lines when it agrees, so it is
    // asked last, once a missing packet and a high load have been ruled out. A load of exactly 70
    // still passes.
    if (!rcv.packet || ZIB_CpupUseRateGet() > kBusyPercent || !MayWriteLine(local))
        return;

    char type[16];
    char fault[32];
    char hop[16];
    char dump[RSVP_ERRPKT_TEXT_SIZE];
    RSVP_GetMsgTypeStr(rcv.msgType, type, sizeof(type), local);
    RSVP_GetErrTypeStr(kind, fault, sizeof(fault), local);
    RSVP_GetHopAddrStr(rcv.hopAddr, hop, sizeof(hop), local);
    RSVP_EncodeErrPktData(dump, rcv.packet, rcv.length, local);
    SSP_DiagLog(local->RsvpCid, kLogId, "%s%s%_T_4%_ipv4%_ipv4%s%u%u%s", type, fault, &rcv.inIfIndex, &rcv.source,
                &rcv.dest, hop, rcv.length, local->maintain.errPktCount, dump);
}

// One packet may hold thousands of objects with the same fault.
static bool IsFirstOfItsKind(uint32_t kind, const uint8_t *packet, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RCV_PACKET_S &rcv = local->codec.rcvPacket;
    // The packet in hand is recognised by its address, not its content. For any other packet no
    // bits are kept, so it counts as new each time.
    if (packet != rcv.packet)
        return true;
    // Each kind has one bit, kind 12 for example 0x1000. RSVP_RecordErrorPacket lets kinds up to
    // 30 through, which keeps the shift within 32 bits; many more kinds would need a wider type.
    bool isFirst = (rcv.recordedFaults & 1u << kind) == 0;
    rcv.recordedFaults |= 1u << kind;
    return isFirst;
}

static RSVP_ERR_PKT_NODE_S *FindRecord(uint32_t msgType, uint32_t kind, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_ERR_PKT_NODE_S &record : local->maintain.errPktList)
        if (record.msgType == msgType && record.kind == kind)
            return &record;
    return nullptr;
}

void RSVP_RecordErrorPacket(uint32_t msgType, uint32_t kind, uint32_t source, uint32_t destination,
                            const uint8_t *packet, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    constexpr RSVP_RING_S kRing{.capacity = 10, .isNewestFirst = false};
    if (RSVP_AnyNull({local}))
        return;
    // The steps below depend on these checks: an empty packet has no first byte for
    // IpHeaderLength, and RSVP_ERRPKT_NONE would shift far beyond the fault bits. Such calls are
    // not counted either.
    if (!packet || length == 0 || msgType > RSVP_MSG_RECOVERY_PATH || kind >= RSVP_ERRPKT_KINDS)
        return;
    if (!IsFirstOfItsKind(kind, packet, local))
        return;

    // Counted before the ring is asked for room, so the total includes faults whose record could
    // not be allocated, and the log line already includes this one. A packet in hand with 500
    // faults of one kind and one of another adds 2.
    RSVP_CountUp(local->maintain.errPktCount);
    // Handing over the record of the same message type and fault, if there is one, keeps a
    // frequent fault from filling the ten places and pushing out the rarer ones.
    RSVP_ERR_PKT_NODE_S *record =
        RSVP_RingAdd(local->maintain.errPktList, kRing, local, FindRecord(msgType, kind, local));
    if (!record) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
        return;
    }
    ZIB_GMT_SystimeGet(&record->time);
    record->kind = kind;
    record->destination = destination;
    record->source = source;
    record->msgType = static_cast<uint8_t>(msgType);
    CopyMasked(record->packet, packet, length);
    // Reached with a record in place: after a failed allocation there is no log line either.
    RSVP_WriteErrPktInfoToDiagLog(kind, local);
}
