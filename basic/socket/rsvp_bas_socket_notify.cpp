#include "basic/socket/rsvp_bas_socket_notify.h"

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/capture/rsvp_bas_pktcap_proc.h"
#include "basic/capture/rsvp_bas_pktcap_sock.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_wire.h"

static constexpr RSVP_SOURCE_S kSource{1215, "rsvp_bas_socket_notify"};

static constexpr uint32_t kHeadSize = 28; // of both notices; items follow

// As long as it says: the caller has held that length against what was received.
static RSVP_READER_S NoticeReader(const uint8_t *msg, uint16_t *length)
{
    RSVP_READER_S io{msg, msg + sizeof(*length), true};
    WIRE_U16(*length);
    return {msg, msg + *length, true};
}

// Capture

struct DETECT_NOTICE_S {
    uint32_t item;
    uint32_t socketId;
    uint32_t isReceive; // 1: packets that came in
};

static void WireDetectNotice(auto &io, DETECT_NOTICE_S &notice)
{
    WIRE_SKIP(12);
    WIRE_U32(notice.item);
    WIRE_U32(notice.socketId);
    WIRE_SKIP(4);
    WIRE_U32(notice.isReceive);
}

uint32_t RSVP_ProcSockDetectOptAck(const SOCK_PARSED_S *parsed, RSVP_CAP_SOCK_ENTRY_S *capSock,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, capSock, local}))
        return RSVP_ERR;
    RSVP_TRACE(
        RSVP_DBG_PKTCAP,
        "rsvp proc set sock detect option ack (SocketId[%u]LocalStartSN[%u]LocalStopSN[%u]RetSN[%u]CapState[%u]).",
        parsed->socketId, capSock->uiStartSn, capSock->uiStopSn, parsed->sequence, capSock->ucCapState);
    if (capSock->ucCapState == RSVP_CAPSTATE_START_REQUESTED && capSock->uiStartSn == parsed->sequence) {
        RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_STARTED, local);
        return RSVP_OK;
    }
    if (capSock->ucCapState == RSVP_CAPSTATE_STOP_REQUESTED && capSock->uiStopSn == parsed->sequence) {
        RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_STOPPED, local);
        return RSVP_OK;
    }
    return RSVP_ERR;
}

void RSVP_ProcSetSockOptionAckMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}))
        return;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp proc set sock option ack (SocketId[%u]).", parsed->socketId);
    for (uint8_t direction : {RSVP_CAPDIR_RECEIVE, RSVP_CAPDIR_SEND}) {
        const RSVP_CAP_SOCK_KEY_S key{direction, parsed->socketId, parsed->pipeId};
        RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(&key, local);
        if (capSock && RSVP_ProcSockDetectOptAck(parsed, capSock, local) == RSVP_OK)
            return;
    }
}

uint32_t RSVP_ProcSocketNotifyDetectMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kCaptureItem = 0x00010010;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    uint16_t length = 0;
    RSVP_READER_S in = NoticeReader(msg, &length);
    DETECT_NOTICE_S notice{};
    WireDetectNotice(in, notice);
    RSVP_TRACE(RSVP_DBG_SOCKET, "proc socket notify detect msg %u).", length);
    if (!in.ok)
        return RSVP_FAIL("msg len error %u", length);
    if (notice.item != kCaptureItem)
        return RSVP_ERR;
    uint32_t socketId = notice.socketId;
    const RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(socketId, local);
    if (!socket)
        return RSVP_FAIL("find socketCb(SocketId=%u) err.", socketId);

    uint8_t direction = notice.isReceive == 1 ? RSVP_CAPDIR_RECEIVE : RSVP_CAPDIR_SEND;
    const RSVP_CAP_SOCK_KEY_S key{direction, socketId, socket->pipeId};
    RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(&key, local);
    if (!capSock)
        return RSVP_FAIL("cap pkt sock entry (SocketId[%u], direc[%u]) do not find.", socketId, direction);
    if (capSock->ucCapState != RSVP_CAPSTATE_STOPPED)
        return RSVP_FAIL("cap pkt sock entry (SocketId[%u], direc[%u]) not in wait result[%u].", socketId, direction,
                         capSock->ucCapState);
    RSVP_ProcSocketDetectResult(msg + kHeadSize, length - kHeadSize, capSock, length, local);
    return RSVP_OK;
}

// Socket paths

static constexpr uint32_t kItemHead = 4; // type and length of the value, two bytes each

enum : uint16_t {
    ITEM_PATH = 0,
    ITEM_GLOBAL_PATH = 3,
    ITEM_SUB_PATH = 14,
};

struct ITEM_HEAD_S {
    uint16_t type;
    uint16_t length;
};

static ITEM_HEAD_S ReadItemHead(const uint8_t *tlv, uint32_t left)
{
    RSVP_READER_S io{tlv, tlv + (left >= kItemHead ? left : 0), true};
    ITEM_HEAD_S head{};
    WIRE_U16(head.type);
    WIRE_U16(head.length);
    return head;
}

// The item lies within the message and, where 'length' is given, is just as long.
static bool IsSoundItem(const uint8_t *tlv, uint32_t left, uint32_t length = 0)
{
    const ITEM_HEAD_S head = ReadItemHead(tlv, left);
    if (left >= kItemHead + head.length && (length == 0 || head.length == length))
        return true;
    RSVP_ASSERT("Ttype:%u, TLen:%u, rmnLen:%u", head.type, head.length, left - kItemHead);
    return false;
}

static void WirePathItem(auto &io, RSVP_SOCKET_PATH_KEY_S &key)
{
    WIRE_SKIP(kItemHead + 12);
    WIRE_U32(key.srcAddr);
    WIRE_SKIP(12);
    WIRE_U32(key.destAddr);
    WIRE_SKIP(12);
    WIRE_U32(key.outIfIndex);
}

static void WireSubPathItem(auto &io, uint32_t &activeState, uint16_t &invalidType)
{
    WIRE_SKIP(kItemHead);
    WIRE_U32(activeState);
    WIRE_SKIP(62);
    WIRE_U16(invalidType);
}

struct PATH_NOTICE_S {
    uint32_t socketId;
    uint32_t sockHandle;
    uint32_t pathId;
};

static void WirePathNotice(auto &io, PATH_NOTICE_S &notice)
{
    WIRE_SKIP(12);
    WIRE_U32(notice.socketId);
    WIRE_U32(notice.sockHandle);
    WIRE_U32(notice.pathId);
    WIRE_SKIP(4);
}

uint32_t RSVP_ParseSockPathTlv(const uint8_t *tlv, uint32_t left, RSVP_SOCKET_PATH_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, key, local}) || !IsSoundItem(tlv, left, 52))
        return RSVP_ERR;
    RSVP_READER_S in{tlv, tlv + left, true};
    WirePathItem(in, *key);
    RSVP_TRACE(RSVP_DBG_EVENT, "Parse Socket path TLV:TlvType:%u, srcAddr:0x%x, destAddr:0x%x, ifIndex:%u.",
               ReadItemHead(tlv, left).type, key->srcAddr, key->destAddr, key->outIfIndex);
    return RSVP_OK;
}

uint32_t RSVP_ParseSockSubPathInfoTlv(const uint8_t *tlv, uint32_t left, uint32_t *activeState, uint16_t *invalidType,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, activeState, invalidType, local}) || !IsSoundItem(tlv, left, 68))
        return RSVP_ERR;
    RSVP_READER_S in{tlv, tlv + left, true};
    WireSubPathItem(in, *activeState, *invalidType);
    RSVP_TRACE(RSVP_DBG_EVENT, "Parse sub path Info TLV:TlvType:%u, activeState:%u, pathInvalidType:%u.",
               ReadItemHead(tlv, left).type, *activeState, *invalidType);
    return RSVP_OK;
}

uint32_t RSVP_ParseSockDefaultTlv(const uint8_t *tlv, uint32_t left, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}) || !IsSoundItem(tlv, left))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "proc sock path noitfy msg, default branch, TlvType:%u, TlvLen:%u.",
               ReadItemHead(tlv, left).type, ReadItemHead(tlv, left).length);
    return RSVP_OK;
}

uint32_t RSVP_ParseSocketPathNotifyMsg(const uint8_t *items, uint32_t length, RSVP_SOCKET_PATH_KEY_S *key,
                                       uint32_t *activeState, uint16_t *invalidType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({items, key, activeState, invalidType, local}))
        return RSVP_ERR;
    bool hasPath = false;
    bool hasState = false;
    for (uint32_t left = length; left >= kItemHead;) {
        const uint8_t *tlv = items + (length - left);
        uint32_t ret = RSVP_OK;
        switch (ReadItemHead(tlv, left).type) {
        case ITEM_PATH:
        case ITEM_GLOBAL_PATH:
            ret = RSVP_ParseSockPathTlv(tlv, left, key, local);
            hasPath = true;
            break;
        case ITEM_SUB_PATH:
            ret = RSVP_ParseSockSubPathInfoTlv(tlv, left, activeState, invalidType, local);
            hasState = true;
            break;
        default:
            ret = RSVP_ParseSockDefaultTlv(tlv, left, local);
        }
        if (ret != RSVP_OK)
            return RSVP_ERR;
        left -= kItemHead + ReadItemHead(tlv, left).length;
    }
    if (hasPath && hasState)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "pathTlvFlag = %u, subPathInfoTlvFlag = %u.", hasPath, hasState);
    return RSVP_ERR;
}

void RSVP_ProcSocketPathNotifyMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    uint16_t length = 0;
    RSVP_READER_S in = NoticeReader(msg, &length);
    PATH_NOTICE_S notice{};
    WirePathNotice(in, notice);
    if (!in.ok) {
        RSVP_ASSERT("msg len:%u", length);
        return;
    }
    const auto [socketId, sockHandle, pathId] = notice;
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(socketId, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Can't find out socketCb when process path notify msg, handle:0x%x, sockid:%u",
                   sockHandle, socketId);
        return;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc sock path notify msg: handle:0x%x, sockid:%u, pathId:%u.", sockHandle, socketId,
               pathId);
    RSVP_SOCKET_PATH_KEY_S key{};
    uint32_t activeState = 1;
    uint16_t invalidType = 0;
    if (RSVP_ParseSocketPathNotifyMsg(msg + kHeadSize, length - kHeadSize, &key, &activeState, &invalidType, local) ==
        RSVP_OK)
        RSVP_UpdateSocketPathInfoBySocketNotify(socket, &key, pathId, activeState, invalidType, local);
}
