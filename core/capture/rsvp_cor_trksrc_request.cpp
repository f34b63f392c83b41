/*
 * Moves a trace of dropped packets across one router, between its label controller and its
 * upstream neighbours. A notice from the controller enters at RSVP_ProcLscMsgNotifyTrackSource,
 * passes RSVP_StartTrackSource with 0 and leaves as a Hello to the neighbours on the incoming
 * interface. A request brought by a Hello enters at RSVP_ProcLabelTrackSourceReqFromHello, passes
 * RSVP_StartTrackSource with 1 and leaves as a message to the controller. The steps share
 * local->capture, where the record being traced and the pending flag are set just around the calls
 * they serve and cleared afterwards.
 */
#include "core/capture/rsvp_cor_trksrc_request.h"

#include <algorithm>

#include "basic/capture/rsvp_bas_tracksource.h"
#include "basic/capture/rsvp_bas_tracksource_print.h"
#include "basic/hello/rsvp_bas_hello.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/label/rsvp_bas_encdec_lsci.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "core/config/rsvp_cor_cfg.h"
#include "core/hello/rsvp_cor_hello.h"
#include "core/hello/rsvp_cor_hello_timer.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_trksrc.h"

static constexpr RSVP_SOURCE_S kSource{1227, "rsvp_cor_trksrc_request"};

// With the label controller

struct SEND_ENTRY_S {
    // Its transaction number is 0 in a request of ours, and the number of the answered notice in
    // an acknowledgement.
    RSVP_LSCI_TRACK_SOURCE_KEY_S key;
    bool isAck;
    RSVP_TRKSRC_INFO_S info;
};

// Reads or writes, depending on whether 'io' is a reader or a writer, so both directions keep one
// field order. Moving or adding a field here changes what the label controller has to send and
// understand.
static void WireInfo(auto &io, auto &info)
{
    WIRE_U16(info.lspType);
    WIRE_SKIP(2);
    WIRE_U32(info.destination);
    WIRE_U16(info.lspId);
    WIRE_U16(info.tunnelId);
    WIRE_U32(info.tunnelExtId);
    WIRE_U32(info.sender);
    // The type has been wired by now and decides the layout. Both branches take four bytes, so the
    // fields behind stay at the same offsets. When a P2MP record is read, keyWord keeps what it
    // held, which is zero in the fresh records of the callers.
    if (info.lspType == RSVP_TRKSRC_P2MP)
        WIRE_SKIP(4);
    else
        WIRE_U32(info.keyWord);
    WIRE_U32(info.uiInlabel);
    WIRE_U32(info.uiInIfindex);
    WIRE_BYTES(info.srcMac);
    WIRE_BYTES(info.dstMac);
    WIRE_U32(info.feiPid);
    WIRE_U32(info.sequence);
    WIRE_U32(info.lsrId);
    WIRE_U32(info.nextHop);
    WIRE_U32(info.prevHop);
}

// False for any other TLV, and for one that is too short.
static bool ReadInfo(const RSVP_PEER_TLV_S &tlv, RSVP_TRKSRC_INFO_S *info)
{
    // A copy of the reader, so the TLV itself stays at its start.
    RSVP_READER_S in = tlv.value;
    if (tlv.type == TLV_LSCI_DROP_PACKET_INFO)
        WireInfo(in, *info);
    return tlv.type == TLV_LSCI_DROP_PACKET_INFO && in.ok;
}

static void WriteTlv(RSVP_WRITER_S &out, const RSVP_TRKSRC_INFO_S &info)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_LSCI_DROP_PACKET_INFO);
    WireInfo(out, info);
}

// Sets the message length only when everything fitted; on MMGR_TOO_SHORT the caller's length is
// left untouched.
static uint32_t Finish(const RSVP_WRITER_S &out, const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (!out.ok) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[TRACK SOURCE]Encode fail:msgLen is larger than bufferLen(%d).\r\n", msg.size);
        return MMGR_TOO_SHORT;
    }
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return RSVP_OK;
}

uint32_t RSVP_EncTrackSourceToLscTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    WriteTlv(out, static_cast<const SEND_ENTRY_S *>(msg.data)->info);
    return Finish(out, msg, local);
}

uint32_t RSVP_EncTrackSourceToLscMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const auto *entry = static_cast<const SEND_ENTRY_S *>(msg.data);
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    {
        // An acknowledgement repeats the transaction number of the notice, while a request takes
        // the number that comes with 'msg'. The block ends the life of 'message' before Finish
        // looks at the writer.
        auto message = entry->isAck ? RSVP_BeginPeerResponse(out, RSVP_LSCI_MSG_NOTIFY, entry->key.transNo)
                                    : RSVP_BeginPeerRequest(out, RSVP_LSCI_MSG_NOTIFY, msg.number);
        WriteTlv(out, entry->info);
    }
    return Finish(out, msg, local);
}

static uint32_t SendToLsc(uint32_t operation, const SEND_ENTRY_S &entry, RSVP_LOCAL_DATA_S *local)
{
    // A controller that is not ready counts as a failed send. Callers see RSVP_ERR for either
    // failure; the exact code appears in the trace alone.
    const uint32_t ret =
        RSVP_IsLscReady(local) ? RSVP_SendOnChannel(local->peers.lsc.inst, operation, entry, local) : RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[TRACK SOURCE]send track source msg to lsc [ret = %u], [operCode = 0x%x]", ret,
               operation);
    return ret == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_SendTrackSourceToLSC(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return RSVP_ERR;
    return SendToLsc(RSVP_LSC_TRACK_SOURCE, {{RSVP_LSCI_KEY_TRACK_SOURCE, 0, info->uiInlabel}, false, *info}, local);
}

uint32_t RSVP_ProcLscMsgNotifyTrackSource(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    if (RSVP_Left(tlvs) == 0)
        return RSVP_FAIL("[TRACK SOURCE]No TLV in LSC notify message(TotalTlvLength = %u)!", head.length);
    RSVP_TRKSRC_INFO_S first{};
    bool hasFirst = false;
    RSVP_PEER_TLV_S tlv;
    // An unreadable TLV is skipped and does not stop the others. With TLVs A, B and C where A is
    // unreadable, B and C are traced and one acknowledgement goes back, with the record of B and
    // the number of the notice.
    while (RSVP_NextPeerTlv(tlvs, &tlv)) {
        RSVP_TRKSRC_INFO_S info{};
        if (!ReadInfo(tlv, &info)) {
            RSVP_TRACE(RSVP_DBG_ERROR, "[TRACK SOURCE]RSVP Dec TLV_LSCI_DROP_PACKET_INFO failed (length = %u).",
                       tlv.length);
            continue;
        }
        // Copied before the trace starts, because that may write nextHop and prevHop into 'info'.
        // The acknowledgement thus returns the record as it came.
        if (!hasFirst)
            first = info;
        hasFirst = true;
        // Must be cleared after the call, since 'info' ends with this pass of the loop and the
        // pointer would dangle.
        local->capture.trkSrcDropped = &info;
        RSVP_StartTrackSource(&info, 0, local);
        local->capture.trkSrcDropped = nullptr;
    }
    // The traces of readable TLVs have already been started here; a broken remainder merely
    // withholds the acknowledgement.
    if (!tlvs.ok || !hasFirst)
        return RSVP_FAIL("[TRACK SOURCE]msg length error(%u).\r\n", head.length);
    return SendToLsc(RSVP_LSC_TRACK_SOURCE_ACK,
                     {{RSVP_LSCI_KEY_TRACK_SOURCE, head.number, first.uiInlabel}, true, first}, local);
}

uint32_t RSVP_DecLsciMsgNotifyTrackSourceAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    RSVP_PEER_TLV_S tlv;
    RSVP_TRKSRC_INFO_S info{};
    if (!RSVP_NextPeerTlv(tlvs, &tlv) || !ReadInfo(tlv, &info))
        return RSVP_ERR;
    // Rebuilds the entry as RSVP_SendTrackSourceToLSC made it, with transaction number 0 and isAck
    // false, so the check below is made for the operation of the request and not for that of an
    // acknowledgement.
    const SEND_ENTRY_S wanted{{RSVP_LSCI_KEY_TRACK_SOURCE, 0, info.uiInlabel}, false, info};
    SEND_ENTRY_S *probe = RSVP_NewSendEntry(local->peers.lsc.inst, wanted, local);
    if (!probe)
        return RSVP_ERR;
    const uint32_t ret = APPMMGR_VerifyMsg(local->peers.lsc.inst, RSVP_LSC_TRACK_SOURCE, probe, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[TRACK SOURCE]This notify track source ack msg check is %s,[ret = %u], [operCode = 0x%x]",
               ret == RSVP_OK ? "ok" : "error", ret, uint32_t{RSVP_LSC_TRACK_SOURCE});
    return ret;
}

// One hop of a trace

static bool IsOrdinaryLabel(uint32_t label)
{
    // 0 and 3 are the reserved null labels of MPLS. Many LSPs can share them, so they do not tell
    // which LSP lost the packets.
    constexpr uint32_t kExplicitNull = 0;
    constexpr uint32_t kImplicitNull = 3;
    return label != kExplicitNull && label != kImplicitNull && label != RSVP_NONE;
}

uint32_t RSVP_StartTrackSource(RSVP_TRKSRC_INFO_S *info, uint32_t isFromDownstream, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}) || local->capture.trkSrcSwitch != 1)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]RSVP start track source,InIfindex:%d,Inlabel:%d.", info->uiInIfindex,
               info->uiInlabel);
    // A null label, or diagnosis that is off, ends the trace quietly with RSVP_OK, whereas the
    // trace switch above gives RSVP_ERR.
    if (!IsOrdinaryLabel(info->uiInlabel) || RSVP_ORLU_CmdIsOpen(local) != 1) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]track source key,Inlabel:%u.", info->uiInlabel);
        return RSVP_OK;
    }
    // A question from downstream goes to our controller, which knows the incoming label. A drop
    // notice already names that label and goes straight to the neighbours. Failed sends are not
    // reported to the caller.
    if (isFromDownstream != 0) {
        RSVP_PrintUpStreamRSVPInfoByLspKey(info, local);
        RSVP_SendTrackSourceToLSC(info, local);
    } else {
        RSVP_PrintDownStreamRSVPInfoByLspKey(info, local);
        RSVP_SendLabelTrackSourceReqToUpStream(info, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_SendLabelTrackSourceReqToUpStream(RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return RSVP_ERR;
    // Each neighbour on the interface gets its own request, as the label alone does not tell which
    // one sent the packets. The two addresses are overwritten on each match, so afterwards 'info'
    // holds those of the last one. Finding none is still RSVP_OK.
    for (const RSVP_NBR_S &nbr : local->model.nbrTree) {
        if (nbr.ifIndex != info->uiInIfindex)
            continue;
        info->nextHop = nbr.key.localAddr;
        info->prevHop = nbr.key.nbrAddr;
        RSVP_SendLabelTrackSourceByOneNbr(info, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_SendLabelTrackSourceByOneNbr(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return RSVP_ERR;
    const RSVP_NBR_KEY_S key{.localAddr = info->nextHop, .nbrAddr = info->prevHop};
    // Both ends must agree: the neighbour has announced that it takes traces, and our interface
    // runs Hellos to carry them. nextHop is our own address here and prevHop the neighbour's, as
    // filled in by the loop over the neighbours.
    const RSVP_TRKSRC_PEER_S *peer = RSVP_GetTrkSrcPeer(&key, local);
    if (!peer || peer->hasAbility != 1) {
        RSVP_TRACE(RSVP_DBG_HELLO,
                   "[TRACK SOURCE]Peer[local=0x%x Remote=0x%x] has no receive track source req ability.", key.localAddr,
                   key.nbrAddr);
        return RSVP_ERR;
    }
    RSVP_IFENTRY_S *ifEntry = nullptr;
    RSVP_GetIfEntryByAddr(key.localAddr, &ifEntry, local);
    if (!ifEntry || ifEntry->helloEnable != 1) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]Local interface[0x%x] has no rsvp hello ability.", key.localAddr);
        return RSVP_ERR;
    }
    return RSVP_SendTrackSourceReqHello(info, local);
}

uint32_t RSVP_SendTrackSourceReqHello(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return RSVP_ERR;
    const RSVP_HELLO_PEER_S peer = RSVP_FindHelloPeer({info->nextHop, info->prevHop}, local);
    if (!peer.nbr) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]fail to find nbr[local=0x%x Remote=0x%x] to send helllo.",
                   info->nextHop, info->prevHop);
        return RSVP_ERR;
    }
    // The send call does not receive 'info'. While a notice is handled, trkSrcDropped points to
    // that same record, addresses included. The flag is cleared whatever the send returns, or
    // later Hellos would count as requests too.
    local->capture.isTrkSrcRequestPending = 1; // for this Hello alone
    const uint32_t ret = RSVP_SendHelloToPeer(peer, RSVP_HELLO_SEND_REQUEST, local);
    local->capture.isTrkSrcRequestPending = 0;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]send track source req hello to nbr[local=0x%x Remote=0x%x].",
               info->nextHop, info->prevHop);
    return ret;
}

uint32_t RSVP_ProcLabelTrackSourceReqFromHello(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_LOCAL_CAPTURE_S &capture = local->capture;
    if (capture.trkSrcSwitch != 1 || !capture.trkSrcRequest || capture.isTrkSrcRequestNew != 1)
        return RSVP_OK;
    // Noted before diagnosis is checked, so the time moves on even for a request that is then
    // turned down.
    capture.trkSrcRequestTime = std::max(QOD_SecondNow(), 1u); // 0: none was taken yet
    if (RSVP_ORLU_CmdIsOpen(local) != 1)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]Up track Source infouiInlabel[0x%x]uiInIfindex[0x%x].",
               capture.trkSrcRequest->uiInlabel, capture.trkSrcRequest->uiInIfindex);
    RSVP_StartTrackSource(capture.trkSrcRequest, 1, local);
    // Freed only after the trace has used it; the entry for the controller was built from a copy
    // of the record.
    RSVP_Free(&capture.trkSrcRequest, local);
    return RSVP_OK;
}
