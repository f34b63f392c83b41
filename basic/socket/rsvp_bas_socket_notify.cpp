#include "basic/socket/rsvp_bas_socket_notify.h"

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_orlu.h"
#include "platform/bytes.h"

static constexpr RSVP_SOURCE_S kSource{1215, "rsvp_bas_socket_notify"};

static constexpr uint32_t kHeadSize = 28; // of both notices; items follow

// Capture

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
    uint32_t length = LoadBe16(msg);
    RSVP_TRACE(RSVP_DBG_SOCKET, "proc socket notify detect msg %u).", length);
    if (length < kHeadSize)
        return RSVP_FAIL("msg len error %u", length);
    if (LoadBe32(msg + 12) != kCaptureItem)
        return RSVP_ERR;
    uint32_t socketId = LoadBe32(msg + 16);
    const RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(socketId, local);
    if (!socket)
        return RSVP_FAIL("find socketCb(SocketId=%u) err.", socketId);

    uint8_t direction = LoadBe32(msg + 24) == 1 ? RSVP_CAPDIR_RECEIVE : RSVP_CAPDIR_SEND;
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

// The item lies within the message and, where 'length' is given, is just as long.
static bool IsSoundItem(const uint8_t *tlv, uint32_t left, uint32_t length = 0)
{
    uint32_t type = left >= kItemHead ? LoadBe16(tlv) : 0;
    uint32_t told = left >= kItemHead ? LoadBe16(tlv + 2) : 0;
    if (left >= kItemHead + told && (length == 0 || told == length))
        return true;
    RSVP_ASSERT("Ttype:%u, TLen:%u, rmnLen:%u", type, told, left - kItemHead);
    return false;
}

uint32_t RSVP_ParseSockPathTlv(const uint8_t *tlv, uint32_t left, RSVP_SOCKET_PATH_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, key, local}) || !IsSoundItem(tlv, left, 52))
        return RSVP_ERR;
    *key = {LoadBe32(tlv + 16), LoadBe32(tlv + 32), LoadBe32(tlv + 48)};
    RSVP_TRACE(RSVP_DBG_EVENT, "Parse Socket path TLV:TlvType:%u, srcAddr:0x%x, destAddr:0x%x, ifIndex:%u.",
               LoadBe16(tlv), key->srcAddr, key->destAddr, key->outIfIndex);
    return RSVP_OK;
}

uint32_t RSVP_ParseSockSubPathInfoTlv(const uint8_t *tlv, uint32_t left, uint32_t *activeState, uint16_t *invalidType,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, activeState, invalidType, local}) || !IsSoundItem(tlv, left, 68))
        return RSVP_ERR;
    *activeState = LoadBe32(tlv + 4);
    *invalidType = LoadBe16(tlv + 70);
    RSVP_TRACE(RSVP_DBG_EVENT, "Parse sub path Info TLV:TlvType:%u, activeState:%u, pathInvalidType:%u.", LoadBe16(tlv),
               *activeState, *invalidType);
    return RSVP_OK;
}

uint32_t RSVP_ParseSockDefaultTlv(const uint8_t *tlv, uint32_t left, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}) || !IsSoundItem(tlv, left))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "proc sock path noitfy msg, default branch, TlvType:%u, TlvLen:%u.", LoadBe16(tlv),
               LoadBe16(tlv + 2));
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
        switch (LoadBe16(tlv)) {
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
        left -= kItemHead + LoadBe16(tlv + 2);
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
    uint32_t length = LoadBe16(msg);
    if (length < kHeadSize) {
        RSVP_ASSERT("msg len:%u", length);
        return;
    }
    uint32_t socketId = LoadBe32(msg + 12);
    uint32_t sockHandle = LoadBe32(msg + 16);
    uint32_t pathId = LoadBe32(msg + 20);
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
