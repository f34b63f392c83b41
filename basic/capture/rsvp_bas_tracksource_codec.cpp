/*
 * Writes and reads the neighbour info object of track source: a vendor word, then TLVs. A Path
 * carries the ability, a Hello the request for a trace. Encoding and decoding share the Wire
 * functions, which keeps both sides to one layout. A decoded ability goes into the message, while
 * a decoded request is kept in local->capture, one at a time, for later work.
 */
#include "basic/capture/rsvp_bas_tracksource_codec.h"

#include "basic/codec/rsvp_bas_encode.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_trksrc.h"
#include "platform/calendar.h"

static constexpr RSVP_SOURCE_S kSource{1227, "rsvp_bas_tracksource_codec"};

enum : uint16_t {
    TLV_ABILITY = 1,
    TLV_REQUEST = 2,
};
static constexpr uint16_t kAbilityLength = 4;
// Must match WireRequest: six words (24), two MAC addresses (12), three words (12), two 16-bit ids
// (4), and the type with its padding (4) make 56.
static constexpr uint16_t kRequestLength = 56;

// The interface and the label controller's own word do not leave the router.
static void WireRequest(auto &io, auto &info)
{
    // The order of these lines is the wire format. On receipt, the fields that are not listed keep
    // the value that the caller gave them.
    WIRE_U32(info.lsrId);
    WIRE_U32(info.feiPid);
    WIRE_U32(info.sequence);
    WIRE_U32(info.uiInlabel);
    WIRE_U32(info.nextHop);
    WIRE_U32(info.prevHop);
    WIRE_BYTES(info.srcMac);
    WIRE_BYTES(info.dstMac);
    WIRE_U32(info.destination);
    WIRE_U32(info.tunnelExtId);
    WIRE_U32(info.sender);
    WIRE_U16(info.tunnelId);
    WIRE_U16(info.lspId);
    WIRE_U8(info.lspType);
    WIRE_SKIP(3);
}

struct TLV_HEAD_S {
    // The head is not part of the length: an ability TLV says 4 and takes 8 bytes.
    uint16_t type;
    uint16_t length; // of the value
};
static void WireHead(auto &io, auto &head)
{
    WIRE_U16(head.type);
    WIRE_U16(head.length);
}

// Encoding

void RSVP_EncPktTrkSrcAbilityTlvProc(RSVP_WRITER_S &io)
{
    const uint32_t ability = 1;
    const TLV_HEAD_S head{TLV_ABILITY, kAbilityLength};
    WireHead(io, head);
    WIRE_U32(ability);
}

void RSVP_EncPktTrkSrcReqTlvProc(RSVP_WRITER_S &out, const RSVP_TRKSRC_INFO_S &info)
{
    const TLV_HEAD_S head{TLV_REQUEST, kRequestLength};
    WireHead(out, head);
    WireRequest(out, info);
}

uint32_t RSVP_EncNbrInfoTrkSrcObjProc(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, place, length, local}))
        return RSVP_ERR;
    const RSVP_LOCAL_CAPTURE_S &capture = local->capture;
    const bool isAble = msg->head.msgType == RSVP_MSG_PATH && msg->path.trackSourceAbility == RSVP_TRKSRC_ABLE;
    // The test for trkSrcDropped guards the dereference below. As the message types differ, an
    // object never carries both TLVs.
    const bool isRequest =
        msg->head.msgType == RSVP_MSG_HELLO && capture.isTrkSrcRequestPending == 1 && capture.trkSrcDropped;
    // Nothing to say is no error: neither the place nor the length is touched.
    if (!RSVP_IsPresent(msg, RSVP_HAS_NEIGHBOUR_INFO) || (!isAble && !isRequest))
        return RSVP_OK;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_NBR_INFO, RSVP_NBR_INFO_CTYPE);
    WIRE_U32(RSVP_VENDOR_CODE);
    if (isAble)
        RSVP_EncPktTrkSrcAbilityTlvProc(io);
    if (isRequest)
        RSVP_EncPktTrkSrcReqTlvProc(io, *capture.trkSrcDropped);
    return RSVP_CloseObject(io, place, length);
}

// Decoding

uint32_t RSVP_DecPktTrkSrcAbilityTlv(RSVP_READER_S io, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}) || msg->head.msgType != RSVP_MSG_PATH)
        return RSVP_ERR;
    uint32_t ability = 0;
    WIRE_U32(ability);
    // Only bit 0 counts: 3 means able, 2 does not. A value that is too short leaves the message as
    // it was.
    if (io.ok && (ability & 1) != 0)
        msg->path.trackSourceAbility = RSVP_TRKSRC_ABLE;
    return RSVP_OK;
}

uint32_t RSVP_DecPktTrkSrcReqTlvProc(RSVP_READER_S value, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kPauseSec = 30;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_LOCAL_CAPTURE_S &capture = local->capture;
    // A request in hand is never overwritten; the new one is dropped.
    if (const RSVP_TRKSRC_INFO_S *present = capture.trkSrcRequest) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]track soure is processinguiInlabel[%u]uiInIfindex[%u].",
                   present->uiInlabel, present->uiInIfindex);
        return RSVP_ERR;
    }
    RSVP_TRKSRC_INFO_S info{};
    // Read into a local first, so that a truncated request never reaches the capture data.
    WireRequest(value, info);
    // A time of 0 means no earlier request. With 1000 on record, a request at 1029 is ignored and
    // one at 1030 is taken.
    if (!value.ok || msg->head.msgType != RSVP_MSG_HELLO ||
        (capture.trkSrcRequestTime != 0 && QOD_SecondNow() - capture.trkSrcRequestTime < kPauseSec))
        return RSVP_OK;
    capture.trkSrcRequest = RSVP_New<RSVP_TRKSRC_INFO_S>(RSVP_MEM_SIGNAL, local);
    if (!capture.trkSrcRequest) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]Alloc upTrackSrcPtr Fail.");
        return RSVP_ERR;
    }
    *capture.trkSrcRequest = info;
    // Set only once the request is filled in, so the flag never stands without its data.
    capture.isTrkSrcRequestNew = 1;
    return RSVP_OK;
}

uint32_t RSVP_DecNbrInfoTrkSrcObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    // Only the first object that is accepted counts; further ones in the same message are skipped
    // without an error.
    if (RSVP_IsPresent(ctx, RSVP_HAS_NEIGHBOUR_INFO) || head.cType != RSVP_NBR_INFO_CTYPE)
        return RSVP_OK;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    uint32_t vendor = 0;
    WIRE_U32(vendor);
    // 12 bytes are the object head, the vendor word and one TLV head, 4 each.
    if (!io.ok || head.length < 12) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[TRACK SOURCE]encounter invalid object length(%u).", head.length);
        return RSVP_OK;
    }
    if (vendor != RSVP_VENDOR_CODE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[TRACK SOURCE]enterprise code invalid(%u).", vendor);
        return RSVP_OK;
    }
    // Marked only after the vendor check, so another vendor's object does not hide ours further
    // on.
    RSVP_MarkPresent(ctx, RSVP_HAS_NEIGHBOUR_INFO);
    // With 4 bytes or fewer left there is no room for a head and a value, and the loop ends.
    while (RSVP_Left(io) > sizeof(TLV_HEAD_S)) {
        TLV_HEAD_S tlv{};
        WireHead(io, tlv);
        // A length of 56 with 4 bytes left ends the decoding here; what earlier TLVs have set
        // remains.
        if (tlv.length > RSVP_Left(io)) {
            RSVP_TRACE(RSVP_DBG_ERROR,
                       "[TRACK SOURCE]remain length small than tlv length type(%u) length(%u) remainlength(%u).",
                       tlv.type, tlv.length, static_cast<uint32_t>(RSVP_Left(io)));
            return RSVP_OK;
        }
        // Each value gets a reader of its own, so its decoder cannot run into the next TLV.
        const RSVP_READER_S value = RSVP_Nested(io, tlv.length);
        if (tlv.type == TLV_ABILITY)
            RSVP_DecPktTrkSrcAbilityTlv(value, msg, local);
        else if (tlv.type == TLV_REQUEST)
            RSVP_DecPktTrkSrcReqTlvProc(value, msg, local);
        else
            RSVP_TRACE(RSVP_DBG_ERROR, "[TRACK SOURCE]encounter unknown tlv type(%u).length(%u)", tlv.type, tlv.length);
    }
    return RSVP_OK;
}
