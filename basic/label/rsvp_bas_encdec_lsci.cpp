// Decoders of what the label switching controller sends: answers to registration, reservation and connection,
// preemption lists and notify events. Keys and answers that are shorter than their layout read as if zeros followed;
// what is longer is skipped.
#include "basic/label/rsvp_bas_encdec_lsci.h"

#include <algorithm>

#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "scheduler/rsvp_bas_dbg.h"

// Messages come in as a header followed by TLVs, some of which hold TLVs themselves.
// RSVP_DecLscMsg sends preemptions and notify events to their decoders, which fill an
// RSVP_LSC_COMM_MSG_S; for a notify event that is only the kind, and the LSP is read from the TLV
// by a second call. Answers to reservations and connections are taken one TLV at a time by
// RSVP_DecLscReserveRspMsg. All of them read LSP keys through the same few functions, which turn
// the wire layout into an RSVP_S2L_LEAF_KEY_S. Output records must be cleared beforehand, since
// parts that the message lacks are left untouched.
static constexpr RSVP_SOURCE_S kSource{1154, "rsvp_bas_encdec_lsci"};

// An unknown TLV counts twice: for its kind of message and in the total of the peer.
static void CountUnknownTlv(uint32_t &ofMessageType, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(ofMessageType);
    RSVP_CountUp(local->peers.lsc.msgCnt.unknownTlv);
}

// Keys

void RSVP_LSCI_FillP2mpLspKey(const RSVP_LSCI_LSP_KEY_S &lsp, RSVP_S2L_LEAF_KEY_S *leafKey)
{
    // Sub-LSP and flags are not written, so a sub-LSP key decoded earlier or later survives.
    leafKey->cType = RSVP_SESSION_P2MP;
    leafKey->tunnelId = lsp.tunnelId;
    leafKey->lspId = lsp.lspId;
    leafKey->destination = lsp.destination;
    leafKey->sender = lsp.sender;
    leafKey->tunnelExtId = lsp.tunnelExtId;
}

void RSVP_LSCI_FillP2pLspKey(const RSVP_LSCI_LSP_KEY_S &lsp, RSVP_S2L_LEAF_KEY_S *leafKey)
{
    *leafKey = {.subLsp = {.leafDest = lsp.destination}};
    // The assignment above clears the whole key and makes the destination the leaf as well. It
    // must come first, and the session type must be set last, because the P2MP function called
    // here writes its own.
    RSVP_LSCI_FillP2mpLspKey(lsp, leafKey);
    leafKey->cType = RSVP_SESSION_P2P;
}

void RSVP_LSCI_FillP2mpSubLspKey(const RSVP_LSCI_SUB_LSP_KEY_S &subLsp, RSVP_S2L_LEAF_KEY_S *leafKey)
{
    // The role of the LSR is read from the wire but has no place in the leaf key.
    leafKey->subLsp = subLsp.subLsp;
}

void RSVP_DecTlvLsciP2pLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key)
{
    RSVP_LSCI_LSP_KEY_S lsp{};
    RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireLsciP2pKey(io, lsp); });
    RSVP_LSCI_FillP2pLspKey(lsp, &key->leafKey);
    // Only the P2P layout carries a cross-connect index; the P2MP decoder leaves key->xcIndex
    // alone.
    key->xcIndex = lsp.xcIndex;
}

void RSVP_DecTlvLsciP2mpLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key)
{
    RSVP_LSCI_LSP_KEY_S lsp{};
    RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireLsciP2mpKey(io, lsp); });
    RSVP_LSCI_FillP2mpLspKey(lsp, &key->leafKey);
}

void RSVP_DecTlvLsciP2mpSubLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key)
{
    // DecEventKey passes whatever TLV follows a P2MP key, so another type has to be ignored here.
    if (tlv.type != TLV_LSCI_P2MP_SUB_LSP_KEY)
        return;
    RSVP_LSCI_SUB_LSP_KEY_S subLsp{};
    RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireLsciSubLspKey(io, subLsp); });
    RSVP_LSCI_FillP2mpSubLspKey(subLsp, &key->leafKey);
}

// Preemption

static constexpr uint32_t kMalformed = 21;

// The head of a preemption list: 4 bytes for P2P, 8 for P2MP. With P2P the interface stays 0 from
// the initialisation.
struct PREEMPT_LIST_S {
    uint16_t count;
    uint32_t outIfIndex; // P2MP only
};

static void WireP2pPreemptList(auto &io, auto &list)
{
    WIRE_SKIP(2);
    WIRE_U16(list.count);
}

static void WireP2mpPreemptList(auto &io, auto &list)
{
    WireP2pPreemptList(io, list);
    WIRE_U32(list.outIfIndex);
}

// The entries are all of one length, and each begins with the LSP's key.
static uint32_t DecPreempted(RSVP_READER_S entries, const PREEMPT_LIST_S &list,
                             RSVP_SLIST_S<RSVP_LSCI_PREEMPTED_S> &decoded, RSVP_LOCAL_DATA_S *local)
{
    // The count from the wire is limited to the bytes that are left, which keeps the loop bounded
    // and the stride at 1 or more. The test for zero protects the division.
    size_t count = std::min<size_t>(list.count, RSVP_Left(entries));
    if (count == 0)
        return kMalformed;
    // The length of an entry is worked out, not assumed: 3 entries in 60 bytes give 20 each. The
    // key takes the first 16 and the other 4 are skipped; with a stride of 12 the sender would
    // read as zero.
    size_t stride = RSVP_Left(entries) / count;
    for (size_t i = 0; i < count; i++) {
        auto *preempted = RSVP_New<RSVP_LSCI_PREEMPTED_S>(RSVP_MEM_DECODE, local);
        if (!preempted) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Malloc failed in RSVP_DecTlvP2pPreempt!");
            // Entries decoded so far stay in the list, and RSVP_FREELscCommMsg frees them.
            return RSVP_NO_MEMORY;
        }
        // P2P lists are read with the P2MP layout too, so a cross-connect index in an entry is not
        // taken over.
        RSVP_ReadPadded(RSVP_Nested(entries, stride), [&](auto &io) { RSVP_WireLsciP2mpKey(io, preempted->lsp); });
        preempted->outIfIndex = list.outIfIndex;
        RSVP_SListPushBack(decoded, preempted);
    }
    return RSVP_OK;
}

uint32_t RSVP_DecTlvP2pPreempt(RSVP_PEER_TLV_S tlv, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP Decode preepmt \r\n");
    PREEMPT_LIST_S list{};
    // Reading the head moves the reader on, so that what remains in tlv.value is just the entries.
    // The TLV is passed by value, and the caller's copy does not move.
    WireP2pPreemptList(tlv.value, list);
    if (!tlv.value.ok)
        RSVP_TRACE(RSVP_DBG_ERROR, "Dec TLV_LSCI_P2P_PREEMPT_LSP_XC_S failed (length = %u).", tlv.length);
    else if (list.count == 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "Error:The number of preempt lsp can't be zero.");
    // The checks above only choose a trace. A count of zero is refused in DecPreempted, with
    // kMalformed.
    return DecPreempted(tlv.value, list, decoded->p2pPreempted, local);
}

uint32_t RSVP_DecTlvP2mpPreempt(RSVP_PEER_TLV_S tlv, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP Decode preepmt \r\n");
    PREEMPT_LIST_S list{};
    // The outgoing interface stands once in the head and is copied to each entry of the list.
    WireP2mpPreemptList(tlv.value, list);
    if (!tlv.value.ok)
        RSVP_TRACE(RSVP_DBG_ERROR, "Dec TLV_LSCI_P2MP_PREEMPT_LSP_XC_S failed (length = %u).", tlv.length);
    else if (list.count == 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "Error:The number of preempt p2mp lsp can't be zero.");
    return DecPreempted(tlv.value, list, decoded->p2mpPreempted, local);
}

uint32_t RSVP_DecLscPreemptMsg(const uint8_t *msg, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, decoded, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    // Adds up the header and every TLV walked, to be compared with the length that the header
    // claims. A difference is only traced and does not discard what was decoded.
    uint32_t walked = RSVP_PEER_HEAD_SIZE;
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv); walked += RSVP_PEER_TLV_HEAD_SIZE + tlv.length) {
        if (tlv.type == TLV_LSCI_P2P_PREEMPT_LSP_XC_S) {
            // The result is dropped on purpose of the final test: one bad list does not stop the
            // others from being read.
            RSVP_DecTlvP2pPreempt(tlv, decoded, local);
        } else if (tlv.type == TLV_LSCI_P2MP_PREEMPT_LSP_XC_S) {
            RSVP_DecTlvP2mpPreempt(tlv, decoded, local);
        } else {
            RSVP_TRACE(RSVP_DBG_ERROR, "Encounter unknown TLV type %d while decode reempt msg!", tlv.type);
            CountUnknownTlv(local->label.unknownPreemptTlv, local);
        }
    }
    if (walked != head.length)
        RSVP_TRACE(RSVP_DBG_ERROR, "preempt msg len is wrong(%u != %u)", walked, head.length);
    // Success depends on the lists alone, so entries left over from an earlier message would count
    // as well. One decoded LSP is enough, even if another TLV failed.
    return RSVP_SListFirst(decoded->p2pPreempted) || RSVP_SListFirst(decoded->p2mpPreempted) ? RSVP_OK : RSVP_ERR;
}

void RSVP_FREELscCommMsg(RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({decoded, local}))
        return;
    for (RSVP_SLIST_S<RSVP_LSCI_PREEMPTED_S> *list : {&decoded->p2pPreempted, &decoded->p2mpPreempted}) {
        while (RSVP_LSCI_PREEMPTED_S *preempted = RSVP_SListFirst(*list)) {
            // The link lies inside the entry, so it is taken off the list before its memory goes.
            // Both lists end up empty, and a second call finds nothing to free.
            RSVP_SListRemove(*list, preempted);
            RSVP_Free(&preempted, local);
        }
    }
}

// Notify events

uint32_t RSVP_DecLscNotifyEventMsg(const uint8_t *msg, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, decoded, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    // Only the first TLV matters here, so a message too short for even one TLV head is refused at
    // once.
    if (RSVP_Left(tlvs) < RSVP_PEER_TLV_HEAD_SIZE)
        return RSVP_FAIL("No TLV in LSC Notify event message!");

    RSVP_PEER_TLV_S first{};
    RSVP_NextPeerTlv(tlvs, &first); // one that does not fit has an empty value, which its handler refuses
    switch (first.type) {
    case TLV_LSCI_MISORDER:
        // Misordering is the one event whose content is read here; a value that is too short gives
        // kind 0. It then falls through to be recorded like the rest.
        RSVP_ReadPadded(first.value, [&](auto &io) { WIRE_U16(decoded->misorderKind); });
        [[fallthrough]];
    case TLV_LSCI_LSP_ERROR:
    case TLV_LSCI_UNUSED_EVENT:
    case TLV_LSCI_REGISTER_ERROR:
    case TLV_LSCI_TOKEN_EXCEED:
    case TLV_LSCI_DROP_PACKET_INFO:
        decoded->eventType = first.type;
        break;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "Encounter unknown TLV type(%u) while decode Notify event rsp!", first.type);
        // An unknown event still returns RSVP_OK. The caller can tell it only by eventType, which
        // stays 0 from the clearing.
        CountUnknownTlv(local->label.unknownNotifyTlv, local);
    }
    return RSVP_OK;
}

// False when the first of the TLVs is no LSP key; 'keyType' gets its type in either case.
static bool DecEventKey(RSVP_READER_S tlvs, RSVP_LSCI_EVENT_KEY_S *key, uint16_t *keyType)
{
    RSVP_PEER_TLV_S tlv{};
    bool isWhole = RSVP_NextPeerTlv(tlvs, &tlv);
    *keyType = tlv.type;
    // Both P2P types share one layout; the caller tells them apart by 'keyType'.
    if (isWhole && (tlv.type == TLV_LSCI_P2P_LSP_KEY || tlv.type == TLV_LSCI_GMPLS_P2P_LSP_KEY)) {
        RSVP_DecTlvLsciP2pLspKey(tlv, key);
        return true;
    }
    if (!isWhole || tlv.type != TLV_LSCI_P2MP_LSP_KEY)
        return false;
    RSVP_DecTlvLsciP2mpLspKey(tlv, key);
    // The sub-LSP key is optional. Without it the P2MP key stands alone and the sub-LSP stays as
    // the caller cleared it.
    if (RSVP_NextPeerTlv(tlvs, &tlv))
        RSVP_DecTlvLsciP2mpSubLspKey(tlv, key);
    return true;
}

void RSVP_DecLscNotifyErrLspMsg(RSVP_PEER_TLV_S tlv, RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    uint16_t keyType = 0;
    if (RSVP_AnyNull({key, local}) || !DecEventKey(tlv.value, key, &keyType))
        return;
    // This and the flags have to follow the decoding, because the P2P key function rewrites the
    // whole leaf key.
    key->leafKey.tunnelExtId = key->leafKey.sender; // the LSC does not fill this field in a report of a failure
    if (keyType == TLV_LSCI_GMPLS_P2P_LSP_KEY)
        key->leafKey.flags = RSVP_SESSION_GMPLS;
}

void RSVP_DecLscNotifyTokenExceedMsg(RSVP_PEER_TLV_S tlv, RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    uint16_t keyType = 0;
    // Unlike the decoder of LSP errors, this one keeps tunnelExtId as received and sets no GMPLS
    // flag. What goes on below is a TLV that begins with no LSP key.
    if (RSVP_AnyNull({key, local}) || DecEventKey(tlv.value, key, &keyType))
        return;
    RSVP_ASSERT();
    RSVP_TRACE(RSVP_DBG_ERROR, "Not support this tlv type %u.", keyType);
}

uint32_t RSVP_DecLscMsg(const uint8_t *msg, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, decoded, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    // Opened only for the type; the decoder chosen opens the message again from its start.
    RSVP_OpenPeerMsg(msg, &head);
    switch (head.type) {
    case RSVP_LSCI_MSG_PREEMPT:
        return RSVP_DecLscPreemptMsg(msg, decoded, local);
    case RSVP_LSCI_MSG_NOTIFY:
        return RSVP_DecLscNotifyEventMsg(msg, decoded, local);
    case RSVP_LSCI_MSG_RESERVE:
    case RSVP_LSCI_MSG_CONNECT:
        return RSVP_ERR; // decoded TLV by TLV
    default:
        return RSVP_FAIL("Encounter unknown LSC message type: %u.", head.type);
    }
}

// Answers

uint32_t RSVP_DecLscRegisterRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kRefused = 1;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    // An answer without any TLV counts as accepted.
    if (RSVP_Left(tlvs) == 0)
        return RSVP_OK;

    RSVP_PEER_TLV_S tlv;
    RSVP_NextPeerTlv(tlvs, &tlv);
    if (tlv.type != TLV_LSCI_REGISTER_RESULT) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Encounter unknown TLV type(%u) while decode Register rsp!", tlv.type);
        CountUnknownTlv(local->label.unknownRegisterTlv, local);
        return kRefused;
    }
    // The WIRE_ macros work on a reader called 'io', hence the alias.
    RSVP_READER_S &io = tlv.value;
    uint32_t result = 0;
    WIRE_U32(result);
    // Here a short value is not padded: zeros would read as acceptance, so it counts as refused. A
    // complete value is returned as it came.
    return io.ok ? result : kRefused;
}

// The second word is the status of the segments that carry none, in its upper half; or the identifier of the process
// that has taken the LSP over.
static void WireAnswer(auto &io, auto &answer)
{
    // The fixed part takes 12 bytes, and the nested TLVs start right after it.
    WIRE_U32(answer.transNo);
    WIRE_U32(answer.newPid);
    WIRE_U16(answer.result);
    WIRE_SKIP(2);
}

static void WireSegmentAnswer(auto &io, auto &segment)
{
    // The layout is 20 bytes: status at 2, result at 6, label at 12 and data link at 16.
    WIRE_SKIP(2);
    WIRE_U16(segment.status);
    WIRE_SKIP(2);
    WIRE_U16(segment.result);
    WIRE_SKIP(4);
    WIRE_U32(segment.label);
    WIRE_U32(segment.dataLinkId);
}

static void DecSegment(const RSVP_PEER_TLV_S &tlv, uint16_t commonStatus, RSVP_LSCI_SEGMENT_RSP_S *segment)
{
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireSegmentAnswer(io, *segment); });
    // Zero means that the segment has no status of its own. With a second word of 0x00030000 the
    // common status is 3, and such a segment gets 3.
    if (segment->status == 0)
        segment->status = commonStatus;
}

static void DecAnswerPart(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_RESERVE_RSP_S *answer, RSVP_LSCI_EVENT_KEY_S *key)
{
    // Taken from the fixed part, so WireAnswer must have run before any part is decoded.
    auto commonStatus = static_cast<uint16_t>(answer->newPid >> 16);
    switch (tlv.type) {
    case TLV_LSCI_P2P_LSP_KEY:
    case TLV_LSCI_GMPLS_P2P_LSP_KEY:
        // A P2P key clears the leaf key, including a sub-LSP read before it; a P2MP key keeps it.
        return RSVP_DecTlvLsciP2pLspKey(tlv, key);
    case TLV_LSCI_P2MP_LSP_KEY:
        return RSVP_DecTlvLsciP2mpLspKey(tlv, key);
    case TLV_LSCI_P2MP_SUB_LSP_KEY:
        return RSVP_DecTlvLsciP2mpSubLspKey(tlv, key);
    case TLV_LSCI_MPLS_IN_LSP_INFO:
        return DecSegment(tlv, commonStatus, &answer->inSegment);
    case TLV_LSCI_MPLS_OUT_LSP_INFO:
        return DecSegment(tlv, commonStatus, &answer->outSegment);
    case TLV_LSCI_GMPLS_SUGGEST_LABEL:
        return RSVP_ReadPadded(tlv.value, [&](auto &io) { WIRE_U32(answer->suggestedLabel); });
    default:
        // Other TLVs are passed over without being counted as unknown.
        return;
    }
}

uint32_t RSVP_DecLscReserveRspMsg(RSVP_PEER_TLV_S tlv, RSVP_LSCI_RESERVE_RSP_S *answer, RSVP_S2L_LEAF_KEY_S *leafKey,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, leafKey, local}) || tlv.type != TLV_LSCI_RESERVE_RSP)
        return RSVP_ERR;
    WireAnswer(tlv.value, *answer); // without the whole of it there is no key, and nobody takes the answer
    // Collected in a local record, because the key functions also fill xcIndex, which belongs to
    // the answer and not to the leaf key.
    RSVP_LSCI_EVENT_KEY_S key{};
    for (RSVP_PEER_TLV_S part; RSVP_NextPeerTlv(tlv.value, &part);)
        DecAnswerPart(part, answer, &key);
    *leafKey = key.leafKey;
    // An answer without a key TLV gives a zero leaf key and index and still returns RSVP_OK.
    answer->xcIndex = key.xcIndex;
    RSVP_DbgSetLsp(leafKey, local);
    return RSVP_OK;
}
