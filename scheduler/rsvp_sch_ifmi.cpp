// Intake from the interface manager: walks the records of its messages, hands each item to the interface, loopback,
// LSR-ID or TE link that it is about, and confirms answered requests to the channel (rsvp_bas_mmgr_ifm). A record that
// does not fit ends the walk; what came before it stays applied.
#include "scheduler/rsvp_sch_ifmi.h"

#include <cstring>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/interface/rsvp_bas_mmgr_ifm.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "core/interface/rsvp_cor_if.h"
#include "core/interface/rsvp_cor_if_gmpls.h"
#include "core/interface/rsvp_cor_loopback.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/smooth/rsvp_cor_ha_smooth_ifm.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "platform/bytes.h"
#include "platform/host.h"

static constexpr RSVP_SOURCE_S kSource{1098, "rsvp_sch_ifmi"};

// The part of the 20-byte header that is used here: four bytes, with 16 more skipped behind them.
struct IFM_HEADER_S {
    uint16_t length;
    uint8_t flags;
    uint8_t type; // IFM_MSG_
};
// Four bytes, so the first key or record begins at byte 24 of the message. 'progress' is only
// traced.
struct RECORD_COUNTS_S { // after the header of a batch update or query response
    uint16_t records;
    uint8_t itemsEach;
    uint8_t progress; // percent
};

// The parameter has to be called 'io', the name under which the WIRE_ macros find the stream.
static void WireHeader(auto &io, auto &header)
{
    WIRE_U16(header.length);
    WIRE_U8(header.flags);
    WIRE_U8(header.type);
    WIRE_SKIP(16); // the client library's
}

// Returns a reader for what follows the header.
static RSVP_READER_S ReadHeader(const uint8_t *msg, IFM_HEADER_S *header)
{
    // The message's own length field sets the end, and all later reads are held against it. A
    // length of 60 leaves 40 bytes for the body.
    RSVP_READER_S in{msg, msg + LoadBe16(msg), true};
    WireHeader(in, *header);
    return in;
}

static IFM_HEADER_S HeaderOf(const uint8_t *msg)
{
    IFM_HEADER_S header{};
    ReadHeader(msg, &header);
    return header;
}

static RSVP_READER_S BodyOf(const uint8_t *msg)
{
    IFM_HEADER_S header{};
    return ReadHeader(msg, &header);
}

static RECORD_COUNTS_S ReadCounts(RSVP_READER_S &io)
{
    RECORD_COUNTS_S counts{};
    WIRE_U16(counts.records);
    WIRE_U8(counts.itemsEach);
    WIRE_U8(counts.progress);
    return counts;
}

// The value counts only while the reader is still ok, which callers test before they use it.
static uint32_t ReadIfIndex(RSVP_READER_S &io)
{
    uint32_t ifIndex = 0;
    WIRE_U32(ifIndex);
    return ifIndex;
}

static void Count(RSVP_IFM_FLOW counter, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(local->maintain.flowStat[counter]);
}

// Registration

static uint32_t StartSmoothing(RSVP_LOCAL_DATA_S *local)
{
    switch (uint32_t ret = RSVP_HA_StartSmoothToIfmBkgdJob(local)) {
    // Only a job that really starts raises the version and sets the start tick.
    case RSVP_OK:
        local->interface.ifmVersion++;
        RSVP_IfmBlackBox(local, "[SMOOTH]<INFO>[IFM]Increase global version to %u.\r\n", local->interface.ifmVersion);
        RSVP_HA_SetIfmSmoothState(RSVP_HA_SMOOTHING, local);
        QOD_GetCpuTick(&local->smooth.ifmStartTick);
        return RSVP_OK;
    // A job is already running: its version, state and start tick stay as they are.
    case RSVP_EXISTS:
        return RSVP_OK;
    case RSVP_BKGD_COMPLETE: // no interface to subscribe to
        RSVP_HA_SetIfmSmoothState(RSVP_HA_SMOOTH_DONE, local);
        return RSVP_OK;
    // Back to the state from which RSVP_ProcIfmRegisterAck lets a later registration start the
    // work again.
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Start smooth to IFM background task failed, (Err=%u).", ret);
        RSVP_HA_SetIfmSmoothState(RSVP_HA_SMOOTH_NONE, local);
        return RSVP_ERR;
    }
}

uint32_t RSVP_ProcIfmRegisterAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // A repeated answer would otherwise subscribe and start the smoothing a second time.
    if (local->interface.ifmRegistered == 1) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP has registered to IFM, but recv IFM registerRsp again, drop it!\r\n");
        return RSVP_OK;
    }
    if ((HeaderOf(msg).flags & IFM_FLAG_ANSWER) == 0)
        return RSVP_FAIL("ERR: We Can only receive Register ACK Msg , but not Register Msg!\r\n");

    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP Registered to ifm!");
    local->interface.ifmRegistered = 1;
    QOD_GetCpuTick(&local->peers.ifm.statusTick);
    // Both ticks are cleared, and StartSmoothing sets the first again if it starts a job. When it
    // finds nothing to do, they stay cleared.
    local->smooth.ifmStartTick = local->smooth.ifmEndTick = {};

    const uint32_t state = local->smooth.ifm.state;
    // Smoothing is under way, so neither subscriptions nor a job are added. The registration
    // itself, noted above, stands.
    if (state != RSVP_HA_SMOOTH_NONE && state != RSVP_HA_SMOOTH_DONE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Unexpected smooth state, (RsvpToIfmSmoothState=%u)!", state);
        return RSVP_OK;
    }
    // 0 means that no LSR-ID is configured, so there is no address to ask about.
    if (local->LsrId != 0)
        RSVP_SubsIfInfoByIpAddr(local->LsrId, local);
    // TE links are asked for by type, not by index; ApplyTeLinkItem confirms the request by the
    // same key.
    RSVP_SubsIfInfoByPhyType(RSVP_IF_TE_LINK, local);
    return StartSmoothing(local);
}

// Items

// Nothing when there is neither a loopback nor an interface of that index.
static std::optional<uint32_t> ApplyItem(const RSVP_IFM_ITEM_S *item, uint32_t ifIndex, uint8_t *infoMask,
                                         RSVP_LOCAL_DATA_S *local)
{
    // Loopbacks are looked up first, and an index found there is not sought among the interfaces.
    // The mask is read after the update, so it includes the item just applied.
    if (RSVP_LOOPBACK_S *loopback = RSVP_GetLoopback(ifIndex, local)) {
        const uint32_t ret = RSVP_ProcLoopbackUpdate(loopback, item, local);
        *infoMask = loopback->infoMask;
        return ret;
    }
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    // Kept apart from an error code, so that callers can count a missing entry separately from a
    // failed update.
    if (!ifEntry)
        return std::nullopt;
    const uint32_t ret = RSVP_ProcIfUpdate(ifEntry, item, local);
    *infoMask = ifEntry->infoMask;
    return ret;
}

uint32_t RSVP_ProcIfmUpdateIfIdx(const RSVP_IFM_ITEM_S *item, uint32_t ifIndex, uint16_t keyType,
                                 RSVP_IFM_FLOW missCounter, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({item, local}))
        return RSVP_ERR;
    // Stays 0, and so incomplete, when no entry is found.
    uint8_t infoMask = 0;
    const std::optional<uint32_t> ret = ApplyItem(item, ifIndex, &infoMask, local);
    if (!ret) {
        // The caller names the counter, which keeps batch updates and query responses apart.
        Count(missCounter, local);
        return RSVP_FAIL("Failed to get IfEntry (IfIndex = 0x%x).", ifIndex);
    }
    // The information on an interface comes in several items. Only when all kinds of it are there
    // is the request taken as answered; until then it stays open.
    if (infoMask == RSVP_IF_INFO_ALL)
        RSVP_VerificationIfmMsg(operation, ifIndex, keyType, local);
    return *ret;
}

uint32_t RSVP_ProcIfmRealUpdateIfIndex(const RSVP_IFM_ITEM_S *item, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({item, local}))
        return RSVP_ERR;
    uint8_t infoMask = 0;
    // Unlike RSVP_ProcIfmUpdateIfIdx this confirms no request, since the manager sends real-time
    // updates of its own accord and the mask is of no interest.
    if (const std::optional<uint32_t> ret = ApplyItem(item, ifIndex, &infoMask, local))
        return *ret;
    Count(RSVP_FLOW_IFM_NO_ENTRY, local);
    return RSVP_FAIL("Failed to get IfEntry (IfIndex = 0x%x)", ifIndex);
}

static uint32_t ApplyTeLinkItem(const RSVP_IFM_ITEM_S *item, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    // Confirmed by the link type, the key of the subscription. The index in 'ifIndex' belongs to
    // the single link and would match no request.
    RSVP_VerificationIfmMsg(IFM_MSG_SUBSCRIBE, RSVP_IF_TE_LINK, IFM_KEY_PHY_TYPE, local);
    return RSVP_UpdateGmplsTeLink(ifIndex, item, local);
}

// Batch updates and query responses

// Returns the result of the batch so far, which was 'ret' before this item.
static uint32_t ApplyBatchItem(const RSVP_IFM_KEY_S &key, uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, uint32_t ret,
                               RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "Got one if info[key type = %u, ifidx = %u, info type = %u].", key.type, ifIndex,
               item->type);
    // The key tells how the subscription was made, and the confirmation has to use that same key.
    switch (key.type) {
    case IFM_KEY_IF_INDEX:
        return RSVP_ProcIfmUpdateIfIdx(item, ifIndex, key.type, RSVP_FLOW_IFM_BATCH_NO_ENTRY, IFM_MSG_SUBSCRIBE, local);
    case IFM_KEY_ADDRESS:
        ret |= RSVP_OnLsrIdInterfaceInfo(key.value, ifIndex, local);
        // The request was for the address, so it is confirmed by key.value, not by the interface
        // found for it.
        RSVP_VerificationIfmMsg(IFM_MSG_SUBSCRIBE, key.value, key.type, local);
        return ret;
    case IFM_KEY_PHY_TYPE:
        return ret | ApplyTeLinkItem(item, ifIndex, local);
    default:
        Count(RSVP_FLOW_IFM_BATCH_UNKNOWN_KEY, local);
        return RSVP_FAIL("Proc ifm msg failed: IfIndex = 0x%x, KeyType = 0x%x", ifIndex, key.type);
    }
}

static void ForEachItem(RSVP_READER_S &in, uint32_t count, auto apply)
{
    // Stops as soon as the reader has failed, so a wrong count cannot run on past the message.
    for (uint32_t i = 0; i < count && in.ok; i++) {
        const RSVP_IFM_ITEM_S item = RSVP_ReadIfmItem(in);
        // An item cut short by the end of the message is not applied; the reader's state then ends
        // the caller's loop as well.
        if (in.ok)
            apply(&item);
    }
}

uint32_t RSVP_ProcIfmBatchUpdate(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Processing Batch Notify Msg from IFM.");
    RSVP_READER_S in = BodyOf(msg);
    const RECORD_COUNTS_S counts = ReadCounts(in);
    // One key serves the whole batch and stands before the first record. In a query response each
    // record brings its own.
    const RSVP_IFM_KEY_S key = RSVP_ReadIfmKey(in);
    uint32_t ret = RSVP_OK;
    for (uint32_t i = 0; i < counts.records && in.ok; i++) {
        const uint32_t ifIndex = ReadIfIndex(in);
        ForEachItem(in, counts.itemsEach,
                    [&](const RSVP_IFM_ITEM_S *item) { ret = ApplyBatchItem(key, ifIndex, item, ret, local); });
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "ucProgress[%u]", counts.progress);
    return ret;
}

static uint32_t ApplyQueryItem(uint16_t keyType, uint32_t ifIndex, const RSVP_IFM_ITEM_S *item,
                               RSVP_LOCAL_DATA_S *local)
{
    // Queries are answered by interface index alone; any other key is counted and refused.
    if (keyType == IFM_KEY_IF_INDEX)
        return RSVP_ProcIfmUpdateIfIdx(item, ifIndex, keyType, RSVP_FLOW_IFM_NO_ENTRY, IFM_MSG_QUERY, local);
    Count(RSVP_FLOW_IFM_UNKNOWN_KEY, local);
    return RSVP_FAIL("Proc IFM query resp msg failed: IfIndex = 0x%x, KeyType = 0x%x", ifIndex, keyType);
}

uint32_t RSVP_ProcIfmQueryResponse(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_READER_S in = BodyOf(msg);
    const RECORD_COUNTS_S counts = ReadCounts(in);
    // Declared outside the loop, and set only by an index key. A record with another key has no
    // index of its own, and ApplyQueryItem uses the value for its trace only.
    uint32_t ifIndex = RSVP_NO_IF;
    uint32_t ret = RSVP_OK;
    for (uint32_t i = 0; i < counts.records && in.ok; i++) {
        const RSVP_IFM_KEY_S key = RSVP_ReadIfmKey(in);
        if (key.type == IFM_KEY_IF_INDEX)
            ifIndex = key.value;
        ForEachItem(in, counts.itemsEach,
                    [&](const RSVP_IFM_ITEM_S *item) { ret = ApplyQueryItem(key.type, ifIndex, item, local); });
    }
    return ret;
}

// Real-time updates

// The acknowledgement is the update itself, marked as an answer. It goes outside the reliable channel.
static uint32_t SendBack(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kEmptyMsg = 21;
    constexpr uint32_t kNoBuffer = 120;
    constexpr uint32_t kSendOption = 6;
    constexpr uint16_t kChannel = 0x0309;
    IFM_HEADER_S header = HeaderOf(msg);
    // Tested before a buffer of that length is asked for.
    if (header.length == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Error: msg packet length is 0");
        return kEmptyMsg;
    }
    // The answer is built in a buffer of its own, so the received message stays unchanged for
    // RSVP_ProcIfmRealUpdate, which reads it afterwards.
    uint8_t *ack = ZIB_MsgAlloc_F(local->RsvpPid, header.length, __FILE__, __LINE__);
    if (!ack) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Fails to allocate memory for message!");
        return kNoBuffer;
    }
    std::memcpy(ack, msg, header.length);
    // Set in the local header, and from there written over the first three bytes of the copy. The
    // type and all behind it stay as received.
    header.flags |= IFM_FLAG_ANSWER;
    RSVP_WRITER_S io{ack, ack + header.length, true};
    WIRE_U16(header.length);
    WIRE_U8(header.flags);

    const uint32_t ret = ZIB_SEND_MSG(local->peers.ifm.pid, kSendOption, kChannel, ack, header.length);
    if (ret != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to send message(ErrCode = %u).", ret);
    return ret;
}

uint32_t RSVP_ReplyRealUpdateAckToIfm(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const uint32_t ret = SendBack(msg, local);
    // Counted as well as returned, since Dispatch does not look at the result.
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Reply RealUpdate ACK to IFM failed(ErrCode = %u).\r\n", ret);
        Count(RSVP_FLOW_IFM_ACK_FAILED, local);
    }
    return ret;
}

static uint32_t ApplyRealItem(const RSVP_IFM_KEY_S &key, uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, uint32_t ret,
                              RSVP_LOCAL_DATA_S *local)
{
    // Results are combined with those of the items before, so an earlier failure is not lost when
    // a later item succeeds.
    switch (key.type) {
    case IFM_KEY_IF_INDEX:
        return ret | RSVP_ProcIfmRealUpdateIfIndex(item, ifIndex, local);
    case IFM_KEY_ADDRESS:
        return ret | RSVP_OnLsrIdInterfaceInfo(key.value, ifIndex, local);
    case IFM_KEY_PHY_TYPE:
        return ret | ApplyTeLinkItem(item, ifIndex, local);
    default:
        Count(RSVP_FLOW_IFM_UNKNOWN_KEY, local);
        return RSVP_FAIL("Proc IFM real msg failed: IfIndex = 0x%x, KeyType = 0x%x", ifIndex, key.type);
    }
}

uint32_t RSVP_ProcIfmRealUpdate(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_OK;
    // There are no counts here: triples of key, index and item follow each other until the message
    // is used up. A triple that does not fit ends the loop unapplied.
    for (RSVP_READER_S in = BodyOf(msg); in.ok && RSVP_Left(in) != 0;) {
        const RSVP_IFM_KEY_S key = RSVP_ReadIfmKey(in);
        const uint32_t ifIndex = ReadIfIndex(in);
        const RSVP_IFM_ITEM_S item = RSVP_ReadIfmItem(in);
        if (in.ok)
            ret = ApplyRealItem(key, ifIndex, &item, ret, local);
    }
    return ret;
}

// Ends of subscriptions

uint32_t RSVP_ProcIfmUnsubscribeAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const IFM_HEADER_S header = HeaderOf(msg);
    // Checked before the keys are looked at, as a request has nothing to confirm.
    if ((header.flags & IFM_FLAG_ANSWER) == 0) {
        Count(RSVP_FLOW_IFM_UNSUBSCRIBE_REQUEST, local);
        return RSVP_FAIL("ERR: We Can only receive UnsubscribeACK Msg , but not Unsubscribe Msg!\r\n");
    }
    const void *keys = nullptr;
    uint16_t count = 0;
    if (IFM_ParseUnsubscribeMsg(msg, &keys, &count) != ZIB_OK) {
        Count(RSVP_FLOW_IFM_UNSUBSCRIBE_BAD, local);
        return RSVP_FAIL("Parse Unsubscribe Msg Failed!\r\n");
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Parsed Unsubscribe Msg! KeyType=%u, KeyCount=%u.", keys ? LoadBe16(keys) : 0, count);

    // The library says where the keys begin, but the end is that of the message, so a count too
    // high makes the reader fail instead of running on.
    RSVP_READER_S in{static_cast<const uint8_t *>(keys), msg + header.length, true};
    uint32_t ret = RSVP_OK;
    for (uint32_t i = 0; i < count; i++) {
        const RSVP_IFM_KEY_S key = RSVP_ReadIfmKey(in);
        // Ends the walk at a key cut short or of another kind. The callbacks for the keys before
        // it have run and are not undone.
        if (!in.ok || (key.type != IFM_KEY_IF_INDEX && key.type != IFM_KEY_ADDRESS))
            return RSVP_ERR;
        ret = key.type == IFM_KEY_IF_INDEX ? RSVP_UnsubsIfInfoByIfIdxCallback(key.value, local)
                                           : RSVP_UnsubsIfInfoByIpAddrCallback(key.value, local);
    }
    return ret;
}

// Dispatch

static uint32_t ProcRegisterAnswer(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    // A message that is no answer must not use up the request, or it would never be repeated.
    const bool isAnswer = (HeaderOf(msg).flags & IFM_FLAG_ANSWER) != 0;
    // Registration has no key, hence the zeros. A message without the answer flag skips this check
    // and is left to RSVP_ProcIfmRegisterAck.
    if (isAnswer && RSVP_VerificationIfmMsg(IFM_MSG_REGISTER, 0, 0, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_ProcIfmRegisterAck(msg, local);
}

// Nothing for a type that has no handler.
static std::optional<uint32_t> Dispatch(uint8_t type, const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    switch (type) {
    case IFM_MSG_UNSUBSCRIBE:
        return RSVP_ProcIfmUnsubscribeAck(msg, local);
    case IFM_MSG_BATCH_UPDATE:
        return RSVP_ProcIfmBatchUpdate(msg, local);
    case IFM_MSG_KEEPALIVE:
        return RSVP_ProcIfmKeepAlive(msg, local);
    case IFM_MSG_UPDATE:
        // The acknowledgement goes out before the update is applied, and the update is applied
        // even if sending failed.
        RSVP_ReplyRealUpdateAckToIfm(msg, local);
        return RSVP_ProcIfmRealUpdate(msg, local);
    case IFM_MSG_QUERY:
        return RSVP_ProcIfmQueryResponse(msg, local);
    case IFM_MSG_REGISTER:
        return ProcRegisterAnswer(msg, local);
    default:
        // Distinct from RSVP_ERR, so that an unknown type is not counted as a message that failed
        // to decode.
        return std::nullopt;
    }
}

uint32_t RSVP_ProcIfmMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const uint8_t type = HeaderOf(msg).type;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_IFM_MSG_CHECK_BYTEORDER_EQUAL_NET is %u.", 1);
    RSVP_TRACE(RSVP_DBG_EVENT, "Processing IFM Msg, MsgType is %d. My Pid is 0x%x!\r\n", type, local->RsvpPid);
    // Dropped with success but counted.
    if (local->peers.ifm.status != RSVP_PEER_AVAILABLE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "The ifm state is unavailable when proc ifm msg.");
        Count(RSVP_FLOW_IFM_UNAVAILABLE, local);
        return RSVP_OK;
    }
    // The client library sees each message first and keeps what belongs to its own channel. Only
    // IFM_LIB_NOT_MINE lets a message through to Dispatch; a library failure is logged and not
    // passed to the caller.
    if (uint32_t ret = IFM_LIB_MsgProc(local->interface.ifmLib, msg); ret != IFM_LIB_NOT_MINE) {
        if (ret != ZIB_OK)
            RSVP_IfmBlackBox(local, "IFM LIB Proc failed, uiRet = %u.\r\n", ret);
        return RSVP_OK;
    }

    const std::optional<uint32_t> ret = Dispatch(type, msg, local);
    if (!ret) { // only the first part of a packed message knows its sender, which is the manager in any case
        RSVP_EventLogRcvErrMsg(1, local->peers.ifm.pid, local);
        Count(RSVP_FLOW_IFM_UNKNOWN_MSG, local);
        return RSVP_ERR;
    }
    // Only this code counts as a decoding failure; other results are returned without being
    // counted.
    if (*ret == RSVP_ERR)
        RSVP_CountUp(local->peers.ifm.msgCnt.decodeFail);
    return *ret;
}
