/*
 * Takes raw RSVP packets from the socket pipes and brings them, checked and described, to the
 * neighbour side. A pipe event leads to a batch of reads; each packet is copied into one flat
 * block and goes through RSVP_ProcSocketData to TakePacket, where known paths and waiting packets
 * join. There the order is fixed: RSVP_CheckSocketData establishes the minimum length,
 * RSVP_FillPktInfo the header lengths, and only then may later code read the message. While a
 * packet is being worked on, local->codec.rcvPacket describes it; the entry points into the packet
 * and is emptied before the bytes go.
 */
#include "scheduler/rsvp_sch_pipe.h"

#include <algorithm>
#include <cstring>

#include "basic/maintain/rsvp_bas_maintain_errpkt.h"
#include "core/intake/rsvp_cor_proc.h"
#include "core/lsp/rsvp_cor_act.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_packet.h"
#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/sockets.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1102, "rsvp_sch_pipe"};

static constexpr uint32_t kCopyPiece = 2048;

enum : uint32_t { // states of a pipe event
    PIPE_DATA = 0,
    PIPE_FLUSH = 2,
};

// Fields of the IP header
static uint32_t IpHeadLength(const uint8_t *packet)
{
    // The low four bits of the first byte give the header length in words of 32 bits: 0x45 yields
    // 5 * 4 = 20 bytes, and the largest value, 15, yields 60.
    return (packet[0] & 0x0Fu) * 4;
}
// This and the two address readers below use fixed offsets of the IPv4 header, so the caller must
// know that at least RSVP_IP_HEAD bytes are there.
static uint8_t Ttl(const uint8_t *packet)
{
    return packet[8];
}
static uint32_t Source(const uint8_t *packet)
{
    return LoadBe32(packet + 12);
}
static uint32_t Destination(const uint8_t *packet)
{
    return LoadBe32(packet + 16);
}

// Reads until MaxReadPipeNum packets are taken or one read does not succeed, which may mean an
// empty pipe or an error. The limit keeps a busy pipe from holding up other work without end.
static void ReadBatch(uint32_t pipe, uint32_t handle, RSVP_LOCAL_DATA_S *local)
{
    uint32_t count = 0;
    while (count < local->socket.MaxReadPipeNum && RSVP_PipeDataProc(pipe, handle, local) == RSVP_OK)
        count++;
    // Asked once after the whole batch instead of after each packet, and not at all if nothing was
    // read.
    if (count != 0 && RSVP_HasUnblockedWork(local))
        RSVP_StartRestartUnblockedWorkJob(local);
}

void RSVP_PipeRecv(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || local->socket.sockCmptState < RSVP_SOCK_CMPT_UP)
        return;
    if (state == PIPE_DATA)
        ReadBatch(pipe, handle, local);
    else if (state == PIPE_FLUSH)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Should not receive this state pipe flush.\r\n");
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown pipe State [%u] from pipe recv.\r\n", state);
    // Counts every event that gets past the check at the top, including those with a flush or
    // unknown state.
    RSVP_CountUp(local->socket.pipeEventCount);
    RSVP_DbgClearContext(local);
}

// One packet

struct MBUF_OWNER_S {
    MBUF_S *buf;
    MBUF_OWNER_S() : buf(nullptr) {}
    // Copying is ruled out because two owners would destroy the same buffer twice.
    MBUF_OWNER_S(const MBUF_OWNER_S &) = delete;
    MBUF_OWNER_S &operator=(const MBUF_OWNER_S &) = delete;
    // Runs on every return from RSVP_PipeDataProc, so none of its error paths has to release the
    // buffer itself.
    ~MBUF_OWNER_S() { MBUF_Destroy_fl(buf, __func__, __LINE__); }
};

// Gives RSVP_Free the form that RSVP_OWNER_S expects of its release function.
static void ReleaseBytes(uint8_t **ref, RSVP_LOCAL_DATA_S *local)
{
    RSVP_Free(ref, local);
}
using BYTES_OWNER = RSVP_OWNER_S<uint8_t, ReleaseBytes>;

static bool CopyOut(MBUF_S *buf, uint8_t *packet, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    // The buffer may be a chain of fragments, so only one piece at a time is made contiguous. A
    // packet of 5000 bytes is copied as 2048, 2048 and 904, at offsets 0, 2048 and 4096.
    for (uint32_t offset = 0; offset < length; offset += kCopyPiece) {
        uint32_t size = std::min(kCopyPiece, length - offset);
        const uint8_t *piece = MBUF_MakeMemoryContinuous_fl(buf, offset, size, local->RsvpCid, __func__, __LINE__);
        if (!piece)
            return false;
        memcpy(packet + offset, piece, size);
    }
    return true;
}

// RSVP_OK means that a packet was taken from the pipe, not that it was accepted; ReadBatch uses
// this to decide whether to go on reading.
uint32_t RSVP_PipeDataProc(uint32_t pipe, uint32_t handle, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    MBUF_OWNER_S owner;
    SOCK_RECV_S info{};
    uint32_t ret = SOCK_RecvMbuf_fl(pipe, 0, &owner.buf, &info, &handle, local->socket.pipeTokens, __func__, __LINE__);
    if (ret == SOCK_RECV_ERROR)
        return RSVP_FAIL(" read buff Failed. PipeId = 0x%x, uiHandle=0x%x, uiRet = 0x%x", pipe, handle, ret);
    if (ret != SOCK_RECV_OK || !owner.buf)
        return RSVP_ERR; // nothing waits
    const auto *arrival = static_cast<const SOCK_RECV_S *>(MBUF_GetControlInfo(owner.buf, MBUF_CTRL_RECV));
    if (!arrival)
        return RSVP_FAIL("get control info error!\r\n");
    // The interface comes from the control information attached to the buffer, and it is what the
    // later steps record as the incoming one.
    info.ifIndex = arrival->ifIndex;

    uint32_t length = MBUF_GetTotalDataLength(owner.buf);
    if (length == 0)
        return RSVP_ERR;
    const BYTES_OWNER packet{RSVP_NewArray<uint8_t>(RSVP_MEM_SOCKET, length, local), local};
    if (!packet)
        return RSVP_FAIL("malloc buf failed!\r\n");
    if (!CopyOut(owner.buf, packet.get(), length, local))
        return RSVP_FAIL("make mbuf continuous error!\r\n");
    // The result is dropped on purpose of the batch: a refused packet must not keep the ones
    // behind it from being read.
    RSVP_ProcSocketData(packet.get(), length, &info, local);
    explicit_bzero(packet.get(), length); // it may hold a password
    return RSVP_OK;
}

static void TraceReceived(const uint8_t *packet, uint32_t length, const SOCK_RECV_S *info, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PKT_TRACE_REC_S record{
        .cid = local->RsvpCid,
        .sockPid = local->socket.sockSvcPid,
        .sequence = info->traceSequence,
        .six = 6,
        .direction = 1,
    };
    SSP_ProtocolPacketTrace(info->traceHandle, &record, length, packet);
}

// What the decoders need to know of the packet in hand. Its header lies inside the packet.
static RSVP_RCV_PACKET_S Describe(const uint8_t *packet, uint32_t length, uint32_t ifIndex)
{
    // The message type is the second byte of the RSVP header, at offset 21 behind a plain 20-byte
    // IP header. The caller must have made sure that this byte lies within the packet.
    return {
        .dest = Destination(packet),
        .source = Source(packet),
        .length = length,
        .packet = packet,
        .msgType = packet[IpHeadLength(packet) + 1],
        .inIfIndex = ifIndex,
    };
}

static uint32_t HandToNeighbourSide(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    const uint8_t *ip = pkt->pucPkt;
    RSVP_TRACE(RSVP_DBG_PKT_VERBOSE,
               "RecvPacket[MyPid=0x%x, RSVP0_Pid=0x%x]: uiSrcAddr = 0x%x, uiDstAddr = 0x%x, uiIfindex = 0x%x, ucTtl = "
               "0x%x,ip_stSrc.uiIP4Addr = 0x%x,ip_stDst.uiIP4Addr = 0x%x,pstIpPktLen = 0x%x, pstIpHdrLen = 0x%x, "
               "MsgType = %u",
               local->RsvpPid, local->Rsvp0Pid, pkt->uiSrcAddr, pkt->uiDstAddr, pkt->uiInIfIndex, pkt->ucTtl,
               Source(ip), Destination(ip), LoadBe16(ip + 2), ip[0] & 0x0F, pkt->ucMsgType);
    // Set only for the duration of the call. It holds a pointer into the caller's bytes, which
    // would dangle if it stayed behind after they are released.
    local->codec.rcvPacket = Describe(ip, pkt->usPktLen, pkt->uiInIfIndex);
    uint32_t ret = RSVP_NmCommProcessMsg(pkt, local);
    local->codec.rcvPacket = {};
    return ret;
}

static uint32_t TakePacket(RSVP_PKT_INFO_S *pkt, uint8_t *packet, uint32_t length, const SOCK_RECV_S *info,
                           RSVP_LOCAL_DATA_S *local)
{
    // If the check fails, pkt keeps the values that the caller gave it, and RSVP_ProcSocketData
    // then counts a packet of type 0.
    uint32_t ret = RSVP_CheckSocketData(packet, length, info, local);
    if (ret == RSVP_OK)
        ret = RSVP_FillPktInfo(pkt, packet, length, info);
    return ret == RSVP_OK ? HandToNeighbourSide(pkt, local) : ret;
}

// These two were counted when they came.

uint32_t RSVP_ProcKnownPath(uint8_t *packet, uint32_t length, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, local}))
        return RSVP_ERR;
    const SOCK_RECV_S info{.ifIndex = ifIndex};
    // RSVP_FillPktInfo leaves ucIsKnown alone, so the mark set here reaches the neighbour side.
    RSVP_PKT_INFO_S pkt{.ucIsKnown = 1};
    return TakePacket(&pkt, packet, length, &info, local);
}

// Runs a stored packet through the same checks as a fresh one. The entry and its bytes are not
// released here.
uint32_t RSVP_ProcWaitingPacket(RSVP_WAITING_PACKET_S *waiting, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({waiting, local}))
        return RSVP_ERR;
    const SOCK_RECV_S info{.ifIndex = waiting->ifIndex};
    RSVP_PKT_INFO_S pkt{};
    return TakePacket(&pkt, waiting->packet, waiting->length, &info, local);
}

uint32_t RSVP_ProcSocketData(uint8_t *packet, uint32_t length, const SOCK_RECV_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, info, local}))
        return RSVP_ERR;
    // Without an LSR id the packet is dropped before anything else and appears only in
    // noLsrIdDrops, not among the received ones.
    if (local->LsrId == 0) {
        RSVP_CountUp(local->socket.noLsrIdDrops);
        return RSVP_OK;
    }
    RSVP_PKT_INFO_S pkt{};
    uint32_t ret = RSVP_OK;
    if (RSVP_IsSlave(local)) {
        RSVP_CountUp(local->socket.slaveDrops);
    } else {
        if (info->traceHandle != 0)
            TraceReceived(packet, length, info, local);
        ret = TakePacket(&pkt, packet, length, info, local);
    }
    // Packets dropped on a slave or refused by the checks are counted here too, with whatever pkt
    // holds by then.
    if (pkt.ucMsgType != RSVP_MSG_BUNDLE) // the neighbour side counts its parts
        RSVP_NmCountReceived(&pkt, local);
    return ret;
}

uint32_t RSVP_CheckSocketData(const uint8_t *packet, uint32_t length, const SOCK_RECV_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, info, local}))
        return RSVP_ERR;
    // RSVP lengths are multiples of four bytes. The upper limit is there because the length is
    // later kept in 16 bits: 65536 would become 0.
    if (length < RSVP_IP_HEAD + RSVP_COMMON_HEAD || length % 4 != 0 || length > UINT16_MAX)
        return RSVP_FAIL("ERR: Packet Length(= %u) is not legal!\r\n", length);
    if (Ttl(packet) != 0)
        return RSVP_OK;
    // The header length has not been checked yet. A 28-byte packet that claims a header of 60
    // bytes would put the type at offset 61, so it is refused without being recorded.
    if (IpHeadLength(packet) + 1 < length) {
        RSVP_RCV_PACKET_S &current = local->codec.rcvPacket;
        current = Describe(packet, length, info->ifIndex);
        RSVP_RecordErrorPacket(current.msgType, RSVP_ERRPKT_TTL, current.source, current.dest, packet, length, local);
        current = {};
    }
    return RSVP_FAIL("ERR: Packet Ttl is zero!\r\n");
}

uint32_t RSVP_FillPktInfo(RSVP_PKT_INFO_S *pkt, uint8_t *packet, uint32_t length, const SOCK_RECV_S *info)
{
    if (RSVP_AnyNull({pkt, packet, info}))
        return RSVP_ERR;
    pkt->uiInIfIndex = info->ifIndex;
    pkt->uiOutIfIndex = RSVP_NO_IF;
    pkt->uiDstAddr = Destination(packet);
    pkt->uiSrcAddr = Source(packet);
    // The cast loses nothing, provided that RSVP_CheckSocketData has passed the length first, as
    // TakePacket arranges.
    pkt->usPktLen = static_cast<uint16_t>(length);
    pkt->usIpHdrLen = static_cast<uint16_t>(IpHeadLength(packet));
    pkt->ucIsReceived = 1;
    pkt->ucTtl = Ttl(packet);
    pkt->pucPkt = packet;
    // With 28 bytes, a header of 20 just fits the 8 of the RSVP header, while one of 24 would need
    // 32 and is refused. The type is read only afterwards, so it stays as it was on refusal.
    if (pkt->usIpHdrLen < RSVP_IP_HEAD || pkt->usIpHdrLen + RSVP_COMMON_HEAD > length)
        return RSVP_ERR; // every reader behind this point relies on both headers
    pkt->ucMsgType = packet[pkt->usIpHdrLen + 1];
    return RSVP_OK;
}
