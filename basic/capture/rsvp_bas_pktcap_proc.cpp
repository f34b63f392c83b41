#include "basic/capture/rsvp_bas_pktcap_proc.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/capture/rsvp_bas_pktcap_event.h"
#include "basic/capture/rsvp_bas_pktcap_sock.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_orlu.h"

static constexpr RSVP_SOURCE_S kSource{1223, "rsvp_bas_pktcap_proc"};

static constexpr size_t kRsvpHead = 8;

// What became of a packet

uint32_t RSVP_ProcCapResultForCapPktEntry(const RSVP_CAP_PKT_KEY_S *key, const RSVP_SOCK_DETECT_PKT_S *packet,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, packet, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp cap result: " RSVP_CAP_PKT_FMT " error[%u]", RSVP_CAP_PKT_ARGS(*key),
               packet->error);
    RSVP_CAP_PKT_ENTRY_S *capture = RSVP_FindCapPktEntry(key, local);
    if (!capture) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "fail to find cap pkt entry.");
        return RSVP_OK;
    }
    if (capture->ucCapState == RSVP_CAPPKT_ENDED) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "cap pkt entry state end.");
        return RSVP_OK;
    }
    if (packet->error != 0) {
        capture->uiResult = RSVP_CAPRESULT_DISCARDED;
        capture->auiSockResult[0] = packet->error;
        capture->auiSockResult[1] = packet->subError;
        capture->auiSockResult[2] = packet->component;
    } else {
        capture->uiResult = RSVP_CAPRESULT_PROCESSED;
        std::copy(std::begin(packet->times), std::end(packet->times), capture->astPktTime);
    }
    return RSVP_OK;
}

static RSVP_CAP_PKT_KEY_S KeyOf(const RSVP_SOCK_DETECT_PKT_S *packet, uint8_t msgType)
{
    RSVP_CAP_PKT_KEY_S key{};
    key.ucDirection = packet->direction;
    key.ucMsgType = msgType;
    key.uiCapAddr = packet->destination;
    return key;
}

// Objects. The neighbour side has judged, or will judge, the packet itself: what is broken here is passed over.

struct LSP_OBJECTS_S {
    RSVP_SESSION_KEY_S session;
    RSVP_SENDER_TEMPLATE_KEY_S sender;
};

static uint32_t ReadSession(const RSVP_OBJECT_S &object, RSVP_SESSION_KEY_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (session->cType != 0)
        return RSVP_FAIL("in one msg, decode session object two times.");
    RSVP_READER_S in = RSVP_ObjectReader(object.body, object.head);
    RSVP_WireSession(in, *session);
    if (!in.ok)
        return RSVP_FAIL("encounter invalid object length.");
    if (object.head.cType != RSVP_SESSION_P2P && object.head.cType != RSVP_SESSION_P2MP)
        return RSVP_FAIL("unknow session ctype(%u).", object.head.cType);
    if (object.head.cType == RSVP_SESSION_P2P && !RSVP_IsUnicast(session->destination))
        return RSVP_FAIL("invalid session dest addr, addr=%u.", session->destination);
    session->cType = object.head.cType;
    return RSVP_OK;
}

static uint32_t ReadSender(const RSVP_OBJECT_S &object, RSVP_SENDER_TEMPLATE_KEY_S *sender, RSVP_LOCAL_DATA_S *local)
{
    if (sender->cType != 0)
        return RSVP_FAIL("repeat process sender template.");
    RSVP_READER_S in = RSVP_ObjectReader(object.body, object.head);
    if (object.head.cType == RSVP_SENDER_P2MP)
        RSVP_WireP2mpSender(in, *sender);
    else if (object.head.cType == RSVP_SENDER_P2P)
        RSVP_WireP2pSender(in, *sender);
    else
        return RSVP_FAIL("encounter invalid sender template ctype(%u).", object.head.cType);
    if (!in.ok)
        return RSVP_FAIL("encounter invalid object length.");
    if (!RSVP_IsUnicast(sender->sender))
        return RSVP_FAIL("sender template sender addr is wrong, ip addr = %u.", sender->sender);
    sender->cType = object.head.cType;
    return RSVP_OK;
}

// In the form by which captures are kept: with the ingress as the sender, whoever sends the message.
static void RecordForLsp(const LSP_OBJECTS_S &lsp, uint8_t msgType, const RSVP_SOCK_DETECT_PKT_S *packet,
                         RSVP_LOCAL_DATA_S *local)
{
    RSVP_CAP_PKT_KEY_S key = KeyOf(packet, msgType);
    key.unKey.stLspKey = {
        .cType = lsp.session.cType,
        .tunnelId = lsp.session.tunnelId,
        .lspId = lsp.sender.lspId,
        .destination = lsp.session.destination,
        .sender = lsp.session.tunnelExtId,
        .tunnelExtId = lsp.session.tunnelExtId,
        .subLsp = {.leafDest = lsp.session.destination},
    };
    RSVP_ProcCapResultForCapPktEntry(&key, packet, local);
}

// Messages

uint32_t RSVP_ProcSockCapPathMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S objects, RSVP_LOCAL_DATA_S *local)
{
    LSP_OBJECTS_S lsp{};
    RSVP_OBJECT_S object{};
    while (RSVP_NextObject(objects, object) == RSVP_STEP_PART) {
        uint32_t ret = RSVP_OK;
        if (object.head.classNum == RSVP_CLASS_SESSION)
            ret = ReadSession(object, &lsp.session, local);
        else if (object.head.classNum == RSVP_CLASS_SENDER_TEMPLATE)
            ret = ReadSender(object, &lsp.sender, local);
        if (ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP fail to get lsp key from cap path msg, ignore this packet");
            return RSVP_ERR;
        }
    }
    RecordForLsp(lsp, RSVP_CAPMSG_PATH, packet, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcSockCapResvMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S objects, RSVP_LOCAL_DATA_S *local)
{
    LSP_OBJECTS_S lsp{};
    RSVP_OBJECT_S object{};
    while (RSVP_NextObject(objects, object) == RSVP_STEP_PART) {
        if (object.head.classNum == RSVP_CLASS_SESSION && ReadSession(object, &lsp.session, local) != RSVP_OK)
            return RSVP_ERR;
        if (object.head.classNum != RSVP_CLASS_FILTER_SPEC)
            continue;
        lsp.sender = {}; // each of them names an LSP
        if (ReadSender(object, &lsp.sender, local) != RSVP_OK)
            return RSVP_ERR;
        RecordForLsp(lsp, RSVP_CAPMSG_RESV, packet, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_ProcSockCapHelloMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CAP_PKT_KEY_S key = KeyOf(packet, RSVP_CAPMSG_HELLO);
    key.unKey.stNbrKey = {.localAddr = packet->destination, .nbrAddr = packet->source};
    return RSVP_ProcCapResultForCapPktEntry(&key, packet, local);
}

// Several LSPs may wait for the same identifier.
static void RecordForMsgId(uint32_t epoch, uint32_t msgId, const RSVP_SOCK_DETECT_PKT_S *packet,
                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_CAP_PKT_KEY_S first = KeyOf(packet, RSVP_CAPMSG_SREFRESH);
    first.unKey.stSrefreshKey = {packet->destination, packet->source, epoch, msgId, {}};
    const RSVP_TREE_S<RSVP_CAP_PKT_ENTRY_S, RSVP_CAP_PKT_KEY_S> &captures = local->distributed.orlu->capPktTree;
    for (RSVP_CAP_PKT_ENTRY_S *capture = RSVP_TreeFindOrNext(captures, first); capture;
         capture = RSVP_TreeNext(captures, capture)) {
        const RSVP_CAP_PKT_KEY_S &key = capture->stKey;
        const RSVP_CAP_SREFRESH_KEY_S &named = key.unKey.stSrefreshKey;
        if (key.ucDirection != first.ucDirection || key.ucMsgType != first.ucMsgType || named.uiEpoch != epoch ||
            named.uiMsgId != msgId || named.uiLocalAddr != packet->destination || named.uiRemoteAddr != packet->source)
            return;
        RSVP_ProcCapResultForCapPktEntry(&key, packet, local);
    }
}

// Only the first list of a message counts.
uint32_t RSVP_ProcSockCapSrefreshMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S objects,
                                     RSVP_LOCAL_DATA_S *local)
{
    RSVP_OBJECT_S object{};
    while (RSVP_NextObject(objects, object) == RSVP_STEP_PART) {
        if (object.head.classNum != RSVP_CLASS_MESSAGE_ID_LIST)
            continue;
        if (object.head.cType != 1 || (local->config.CapFlag & RSVP_CAP_SREFRESH) == 0)
            return RSVP_OK;
        RSVP_READER_S io = RSVP_ObjectReader(object.body, object.head);
        RSVP_MESSAGE_ID_S list{};
        RSVP_WireMessageId(io, list);
        uint32_t msgId = 0;
        for (WIRE_U32(msgId); io.ok; WIRE_U32(msgId))
            RecordForMsgId(list.epoch, msgId, packet, local);
        return RSVP_OK;
    }
    return RSVP_OK;
}

struct RSVP_HEAD_S {
    uint8_t msgType;
    uint16_t length;
};
static RSVP_HEAD_S ReadHead(RSVP_READER_S &io)
{
    RSVP_HEAD_S head{};
    WIRE_SKIP(1);
    WIRE_U8(head.msgType);
    WIRE_SKIP(4);
    WIRE_U16(head.length);
    return head;
}

uint32_t RSVP_ProcSockCapCommonMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, local}))
        return RSVP_ERR;
    const RSVP_HEAD_S head = ReadHead(msg);
    if (!msg.ok)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp proc socket common msg: Dire[%u] PktLen[%u] msgtype[%u].", packet->direction,
               head.length, head.msgType);
    switch (head.msgType) {
    case RSVP_MSG_PATH:
        return RSVP_ProcSockCapPathMsg(packet, msg, local);
    case RSVP_MSG_RESV:
        return RSVP_ProcSockCapResvMsg(packet, msg, local);
    case RSVP_MSG_HELLO:
        return RSVP_ProcSockCapHelloMsg(packet, local);
    case RSVP_MSG_SREFRESH:
        return RSVP_ProcSockCapSrefreshMsg(packet, msg, local);
    default:
        RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP socket don't detect this rsvp msg(%u), ignore this packet", head.msgType);
        return RSVP_ERR;
    }
}

uint32_t RSVP_ProcSockCapBundleMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, local}))
        return RSVP_ERR;
    for (RSVP_Pass(msg, kRsvpHead); RSVP_Left(msg) != 0;) {
        RSVP_READER_S start = msg;
        const RSVP_HEAD_S head = ReadHead(start);
        if (!start.ok)
            return RSVP_FAIL("Invalid rsvp msg length.");
        if (head.length <= kRsvpHead || head.length % 4 != 0 || head.length > RSVP_Left(msg))
            return RSVP_FAIL("Invalid sub-message length.");
        const RSVP_READER_S inner = RSVP_Nested(msg, head.length);
        if (head.msgType == RSVP_MSG_BUNDLE)
            RSVP_TRACE(RSVP_DBG_ERROR, "Enhance bundle sub message while proc bundle message!");
        else
            RSVP_ProcSockCapCommonMsg(packet, inner, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_ProcSocketDetectPkt(RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kShortest = 32;
    constexpr uint8_t kProtocol = 46;
    if (RSVP_AnyNull({packet, local}))
        return RSVP_ERR;
    RSVP_READER_S io = packet->packet;
    const size_t length = RSVP_Left(io);
    if (length < kShortest || length % 4 != 0)
        return RSVP_ERR;
    uint8_t version = 0;
    uint8_t protocol = 0;
    WIRE_U8(version);
    WIRE_SKIP(8);
    WIRE_U8(protocol);
    WIRE_SKIP(2);
    WIRE_U32(packet->source);
    WIRE_U32(packet->destination);
    const size_t ipHead = (version & 0x0F) * size_t{4};
    if (protocol != kProtocol || (ipHead != 20 && ipHead != 24))
        return RSVP_ERR;
    WIRE_SKIP(ipHead - 20);
    RSVP_READER_S start = io;
    return ReadHead(start).msgType == RSVP_MSG_BUNDLE ? RSVP_ProcSockCapBundleMsg(packet, io, local)
                                                      : RSVP_ProcSockCapCommonMsg(packet, io, local);
}

// Times

uint32_t RSVP_GetTimeBetweenInAndOut(uint64_t out, uint64_t in)
{
    return out < in ? 0 : static_cast<uint32_t>(std::min<uint64_t>(out - in, UINT32_MAX));
}

uint32_t RSVP_GetPktStayInSockTime(RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local)
{
    static constexpr const char *kNames[] = {"InTime2", "OutTime2", "InTime1", "OutTime1"};
    if (RSVP_AnyNull({packet, local}) || packet->error != 0)
        return 0;
    uint64_t ms[std::size(kNames)];
    for (size_t i = 0; i < std::size(ms); i++) {
        uint32_t high = 0;
        uint32_t low = 0;
        if (QOD_SystimeMsSince1970(&packet->times[i], &high, &low) != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_PKTCAP, "Get %s MsSince ERR", kNames[i]);
            return 0;
        }
        ms[i] = uint64_t{high} << 32 | low;
    }
    const uint32_t second = RSVP_GetTimeBetweenInAndOut(ms[1], ms[0]);
    const uint32_t first = RSVP_GetTimeBetweenInAndOut(ms[3], ms[2]);
    packet->stayTime = RSVP_GetTimeBetweenInAndOut(uint64_t{first} + second, 0);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp get pkt stay in sock time: T1Ms[%u] T2Ms[%u] Total[%u]", first, second,
               packet->stayTime);
    return packet->stayTime;
}

void RSVP_DebugSocketDetectBuffer(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kShown = 268; // bytes: some 900 characters
    constexpr size_t kPerLine = 8;
    if (RSVP_AnyNull({packet, local}) || ((local->frame.debugSwitch & RSVP_DBG_PKTCAP) == 0 && g_rsvpLogEnable == 0) ||
        RSVP_Left(packet->packet) == 0)
        return;
    uint8_t bytes[kShown] = {};
    const size_t length = std::min(RSVP_Left(packet->packet), sizeof(bytes));
    std::copy_n(packet->packet.next, length, bytes);
    const size_t ipHead = std::min((bytes[0] & 0x0F) * size_t{4}, length);
    RSVP_MaskSecrets(bytes + ipHead, length - ipHead);
    char text[1024] = "";
    size_t at = 0;
    for (size_t i = 0; i < length; i++)
        at += static_cast<size_t>(
            snprintf(text + at, sizeof(text) - at, "%s %02x", i % kPerLine == 0 ? "\r\n" : "", bytes[i]));
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp proc socket dectect result pkt: \r\n%s.", text);
}

// The result

struct ITEM_HEAD_S {
    uint16_t type;
    uint16_t length;
};
enum : uint16_t {
    ITEM_PACKET = 0, // its length counts all of it
    ITEM_TIMES = 2,  // and this one's; that of any other leaves the head out
};
static constexpr size_t kItemHead = 4;

static ITEM_HEAD_S ReadItemHead(RSVP_READER_S io)
{
    ITEM_HEAD_S head{};
    WIRE_U16(head.type);
    WIRE_U16(head.length);
    return head;
}

static bool ReadPacket(RSVP_READER_S &in, RSVP_SOCK_DETECT_PKT_S *packet)
{
    RSVP_READER_S io = RSVP_Nested(in, ReadItemHead(in).length);
    uint16_t length = 0;
    WIRE_SKIP(kItemHead);
    WIRE_U32(packet->error);
    WIRE_U32(packet->subError);
    WIRE_U32(packet->component);
    WIRE_SKIP(6);
    WIRE_U16(length);
    packet->packet = RSVP_Nested(io, length);
    return in.ok && io.ok;
}

static void ReadStage(RSVP_READER_S &io, Systime *times)
{
    WIRE_SKIP(8);
    WIRE_BYTES(times[0].bytes);
    WIRE_BYTES(times[1].bytes);
    WIRE_SKIP(16);
}

static bool ReadTimes(RSVP_READER_S &in, RSVP_SOCK_DETECT_PKT_S *packet)
{
    RSVP_READER_S io = RSVP_Nested(in, ReadItemHead(in).length);
    WIRE_SKIP(kItemHead);
    ReadStage(io, &packet->times[2]);
    ReadStage(io, &packet->times[0]);
    return in.ok && io.ok;
}

struct DETECT_RESULT_S {
    uint32_t items;
    uint32_t longestStay;
};

// One item, or a packet with its times. False when a length cannot be: nothing after it can be read.
static bool ProcItem(RSVP_READER_S &in, uint8_t direction, DETECT_RESULT_S *result, RSVP_LOCAL_DATA_S *local)
{
    result->items++;
    if (ReadItemHead(in).type != ITEM_PACKET)
        return RSVP_Pass(in, kItemHead + ReadItemHead(in).length);
    RSVP_SOCK_DETECT_PKT_S packet{.direction = direction};
    if (!ReadPacket(in, &packet))
        return false;
    const ITEM_HEAD_S next = ReadItemHead(in);
    if (next.type != ITEM_TIMES)
        return next.length >= kItemHead && RSVP_Pass(in, next.length);
    if (!ReadTimes(in, &packet))
        return false;
    result->longestStay = std::max(result->longestStay, RSVP_GetPktStayInSockTime(&packet, local));
    RSVP_ProcSocketDetectPkt(&packet, local);
    RSVP_DebugSocketDetectBuffer(&packet, local);
    return true;
}

uint32_t RSVP_ProcSocketDetectResult(const uint8_t *body, uint32_t length, const RSVP_CAP_SOCK_ENTRY_S *capSock,
                                     uint32_t msgLength, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kShortestPacket = 24 + 100; // with its times
    constexpr uint32_t kMostItems = 200;
    constexpr uint32_t kOverflow = 60000;
    if (RSVP_AnyNull({body, capSock, local}) || !local->distributed.orlu)
        return RSVP_ERR;
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp proc socket dectect result: Dire[%u] SockId[%u] ResultLen[%u].",
               capSock->stKey.ucDirection, capSock->stKey.uiSockId, length);
    RSVP_READER_S in{body, body + length, true};
    DETECT_RESULT_S result{};
    while (RSVP_Left(in) >= kShortestPacket && ProcItem(in, capSock->stKey.ucDirection, &result, local)) {
    }
    return RSVP_ProcAllCapPktEntryForCapSockEnd(capSock, result.longestStay,
                                                result.items >= kMostItems ? kOverflow : msgLength, local);
}
