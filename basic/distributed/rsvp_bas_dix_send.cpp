/*
 * Carries root causes to other routers and reports those that arrive to the tunnel manager. On the
 * way out, RSVP_SendDiagInfoToPeer sends a cause at once when the peer is available and otherwise
 * queues it in the peer's pendingList, which RSVP_SendAllDiagInfoToPeer later packs into batches.
 * On the way in, RSVP_ProcDixPeerDataMsg turns each LSP record that decodes into a report. The
 * counts per time window live in sendLimit and receiveLimit, and the checks themselves restart a
 * window that is over. A queue owns its entries and their buffers.
 */
#include "basic/distributed/rsvp_bas_dix_send.h"

#include <algorithm>

#include "basic/distributed/rsvp_bas_dix.h"
#include "basic/distributed/rsvp_bas_dix_cause.h"
#include "basic/distributed/rsvp_bas_dix_decode.h"
#include "basic/distributed/rsvp_bas_dix_encode.h"
#include "basic/distributed/rsvp_bas_dix_msg.h"
#include "basic/distributed/rsvp_bas_mmgr_dix.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_diag.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1143, "rsvp_bas_dix_send"};

static constexpr uint32_t kWindowSec = 60;
static constexpr uint32_t kMessagesPerWindow = 10;
static constexpr uint32_t kMostPeers = 10;
static constexpr uint32_t kMostBytesPerPeer = 10240;

// Limits

static bool IsWindowOver(const RSVP_DIX_MSG_LIMIT_S &limit)
{
    // The 60th second still belongs to the window: one that started at 100 holds at 160 and is
    // over at 161.
    return QOD_SecondNow() - limit.start > kWindowSec;
}

static uint32_t CountPeers(const RSVP_ORLU_INFO_S &orlu)
{
    uint32_t count = 0;
    for ([[maybe_unused]] const RSVP_DIX_PEER_S &peer : orlu.dixPeerTree)
        count++;
    return count;
}

// Only asks, with 1 for yes; it is RSVP_SendDixMsgLimit that counts a message. The size test
// leaves room for the head of the LSP record: with a 32-byte key that is 40 bytes, so a cause may
// have up to 984.
uint32_t RSVP_CanSendDiagInfo(uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || length + RSVP_DIX_LSP_HEAD > RSVP_DIX_MAX_DATA)
        return 0;
    const RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    if (!orlu) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP Can Send Diag Info orlu info null");
        return 0;
    }
    RSVP_DIX_MSG_LIMIT_S &limit = *orlu->sendLimit;
    if (IsWindowOver(limit)) { // a new one begins here: without a batch nothing else would bound the peers
        limit.start = QOD_SecondNow();
        limit.count = 0;
        return 1;
    }
    if (limit.count >= kMessagesPerWindow) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP Can Send Diag Info orlu info send dix num reach max: %u", limit.count);
        return 0;
    }
    const uint32_t peers = CountPeers(*orlu);
    // Ten peers still pass, since the test is for more than kMostPeers.
    if (peers > kMostPeers) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP dix peer num reach max: %u", peers);
        return 0;
    }
    return 1;
}

// The answer is the other way round from RSVP_CanSendDiagInfo: 0 lets a message go and counts it,
// 1 holds it back. Without the state that keeps the count, nothing goes.
uint32_t RSVP_SendDixMsgLimit(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return 1;
    RSVP_DIX_MSG_LIMIT_S &limit = *local->distributed.orlu->sendLimit;
    if (IsWindowOver(limit)) {
        limit.start = QOD_SecondNow();
        limit.count = 0;
    }
    if (limit.count >= kMessagesPerWindow)
        return 1;
    limit.count++;
    return 0;
}

// Every router on the path tells its part when an LSP that is diagnosed does not come up.
static bool ExpectsManyMessages(const RSVP_ORLU_INFO_S &orlu)
{
    constexpr uint32_t kAfterTimeoutSec = 9;
    return orlu.isTimedOut == 1 && QOD_SecondNow() - orlu.timeoutTime <= kAfterTimeoutSec;
}

uint32_t RSVP_ReceiveDixMsgLimit(RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kMessagesAfterTimeout = 64;
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return 1;
    const RSVP_ORLU_INFO_S &orlu = *local->distributed.orlu;
    RSVP_DIX_MSG_LIMIT_S &limit = *orlu.receiveLimit;
    if (IsWindowOver(limit)) {
        limit.start = QOD_SecondNow();
        limit.count = 0;
    }
    // The ceiling is chosen anew for each message while the count runs on. After 30 messages soon
    // after a timeout the next one passes, but once the 9 seconds are over it is refused until the
    // window ends.
    if (limit.count >= (ExpectsManyMessages(orlu) ? kMessagesAfterTimeout : kMessagesPerWindow))
        return 1;
    limit.count++;
    return 0;
}

// What waits at a peer

uint32_t RSVP_GetTotalMsgLengthInMsgList(const RSVP_DIX_PEER_S *peer)
{
    uint32_t length = 0;
    for (const RSVP_DIAG_INFO_MSG_ENTRY_S &entry : peer->pendingList)
        length += entry.length;
    return length;
}

uint32_t RSVP_AddDiagInfoLimit(const RSVP_DIX_PEER_S *peer, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, local}) || length + RSVP_DIX_LSP_HEAD > RSVP_DIX_MAX_DATA)
        return 1;
    // The new cause counts as it will be stored, head included: with 10200 bytes waiting, a cause
    // of 1 byte makes 1 + 40 + 10200 = 10241 and is refused.
    return length + RSVP_DIX_LSP_HEAD + RSVP_GetTotalMsgLengthInMsgList(peer) > kMostBytesPerPeer;
}

uint32_t RSVP_AddDiagInfoToMsgList(RSVP_DIX_PEER_S *peer, const RSVP_S2L_LEAF_KEY_S *lspKey, const uint8_t *cause,
                                   uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, lspKey, cause, local}) || RSVP_AddDiagInfoLimit(peer, length, local) != 0)
        return RSVP_ERR;
    uint32_t recordLength = 0;
    // The record holds its own copy of the cause. It belongs to the entry once there is one; until
    // then a failure has to free it here.
    uint8_t *record = RSVP_GetDiagDownReasonTLVMsg(lspKey, cause, length, &recordLength, local);
    if (!record)
        return RSVP_ERR;
    auto *entry = RSVP_New<RSVP_DIAG_INFO_MSG_ENTRY_S>(RSVP_MEM_LOG, local);
    if (!entry) {
        RSVP_Free(&record, local);
        return RSVP_ERR;
    }
    entry->buffer = record;
    entry->length = recordLength;
    RSVP_ListPushBack(peer->pendingList, entry);
    return RSVP_OK;
}

uint32_t RSVP_CheckDiagInfoMsgEntry(const RSVP_DIAG_INFO_MSG_ENTRY_S *entry)
{
    return entry && entry->buffer && entry->length != 0 ? RSVP_OK : RSVP_ERR;
}

void RSVP_FreeDiagInfoMsgEntry(RSVP_DIX_PEER_S *peer, RSVP_DIAG_INFO_MSG_ENTRY_S **entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, entry, *entry, local}))
        return;
    // Unlinked first, so that the list does not hold a freed entry. The loops that empty a queue
    // take its first entry each time and come to an end only because this removes it.
    RSVP_ListRemove(peer->pendingList, *entry);
    RSVP_Free(&(*entry)->buffer, local);
    RSVP_Free(entry, local);
}

uint32_t RSVP_DestroyMsgSendListInPeer(RSVP_DIX_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, local}))
        return RSVP_ERR;
    while (RSVP_DIAG_INFO_MSG_ENTRY_S *entry = RSVP_ListFirst(peer->pendingList))
        RSVP_FreeDiagInfoMsgEntry(peer, &entry, local);
    return RSVP_OK;
}

// Sending

static uint32_t SendRecords(const RSVP_DIX_PEER_KEY_S *key, const uint8_t *records, uint32_t length,
                            RSVP_LOCAL_DATA_S *local)
{
    uint32_t msgLength = 0;
    uint8_t *msg = RSVP_EncDixDiagInfoMsg(key, records, length, &msgLength, local);
    if (!msg)
        return RSVP_ERR;
    // The message is freed right after this call, so the callee may not keep the pointer. Its
    // outcome is not looked at: RSVP_OK means built and handed over.
    RSVP_SendDiagInfoToDix(key, msg, msgLength, local);
    RSVP_Free(&msg, local);
    return RSVP_OK;
}

uint32_t RSVP_SendCurrentDiagInfoMsg(const RSVP_DIX_PEER_KEY_S *key, const uint8_t *batch, uint32_t length,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, batch, local}) || !RSVP_GetDixPeer(key, local))
        return RSVP_ERR;
    // A batch over the limit is dropped and still gives RSVP_OK, so the caller goes on with the
    // rest of its queue.
    return RSVP_SendDixMsgLimit(local) != 0 ? RSVP_OK : SendRecords(key, batch, length, local);
}

uint32_t RSVP_SendAllDiagInfoToPeer(const RSVP_DIX_PEER_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DIX_PEER_S *peer = RSVP_GetDixPeer(key, local);
    if (!peer)
        return RSVP_OK;
    uint8_t batch[RSVP_DIX_MAX_DATA];
    uint32_t length = 0;
    // With entries of 600, 300 and 200 bytes the first two make 900 and the third would make 1100,
    // so 900 bytes go out and the batch starts again with 200.
    while (RSVP_DIAG_INFO_MSG_ENTRY_S *entry = RSVP_ListFirst(peer->pendingList)) {
        // An entry that is empty or larger than a batch is freed unsent. As a valid one fits by
        // itself, the test below cannot be true while the batch is empty.
        const bool isValid = RSVP_CheckDiagInfoMsgEntry(entry) == RSVP_OK && entry->length <= sizeof(batch);
        if (isValid && length + entry->length > sizeof(batch)) {
            // An error throws away all entries that are left, the current one included.
            if (RSVP_SendCurrentDiagInfoMsg(key, batch, length, local) != RSVP_OK)
                return RSVP_DestroyMsgSendListInPeer(peer, local);
            length = 0;
        }
        if (isValid) {
            std::copy_n(entry->buffer, entry->length, batch + length);
            length += entry->length;
        }
        RSVP_FreeDiagInfoMsgEntry(peer, &entry, local);
    }
    if (length != 0)
        RSVP_SendCurrentDiagInfoMsg(key, batch, length, local);
    return RSVP_OK;
}

static uint32_t SendAtOnce(RSVP_DIX_PEER_S *peer, const RSVP_S2L_LEAF_KEY_S *lspKey, const uint8_t *cause,
                           uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    uint32_t recordLength = 0;
    uint8_t *record = RSVP_GetDiagDownReasonTLVMsg(lspKey, cause, length, &recordLength, local);
    if (!record)
        return RSVP_ERR;
    const uint32_t ret = SendRecords(&peer->key, record, recordLength, local);
    RSVP_Free(&record, local);
    if (ret != RSVP_OK)
        return ret;
    // The queue goes out before the peer is deleted, because RSVP_SendAllDiagInfoToPeer looks the
    // peer up by its key. After RSVP_DelDixPeer neither 'peer' nor its key may be used.
    RSVP_SendAllDiagInfoToPeer(&peer->key, local);
    if (peer->type == RSVP_DIXPEER_ORDINARY)
        RSVP_DelDixPeer(&peer->key, local);
    return RSVP_OK;
}

uint32_t RSVP_SendDiagInfoToPeer(const RSVP_DIX_PEER_KEY_S *key, const RSVP_S2L_LEAF_KEY_S *lspKey,
                                 const uint8_t *cause, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    // The limits are asked before RSVP_AddDixPeer, so that a refused cause adds no peer.
    if (RSVP_AnyNull({key, lspKey, cause, local}) || RSVP_CanSendDiagInfo(length, local) == 0)
        return RSVP_ERR;
    RSVP_DIX_PEER_S *peer = RSVP_AddDixPeer(key, local);
    if (!peer)
        return RSVP_ERR;
    if (peer->state == RSVP_DIXPEER_AVAILABLE)
        return SendAtOnce(peer, lspKey, cause, length, local);
    if (peer->state != RSVP_DIXPEER_DELETING) // nothing reaches it any more
        RSVP_AddDiagInfoToMsgList(peer, lspKey, cause, length, local);
    // This also covers a cause that a full queue refused or that was left out for a peer being
    // deleted.
    return RSVP_OK;
}

// Reports to the tunnel manager

static RSVP_P2P_LSP_KEY_S ReportedKey(const RSVP_S2L_LEAF_KEY_S &key)
{
    return {
        .cType = key.cType,
        .tunnelId = key.tunnelId,
        .destination = key.destination,
        .tunnelExtId = key.tunnelExtId,
        .sender = key.sender,
        .subGroupId = key.subLsp.subGroupId,
        .lspId = key.lspId,
        .subGroupOrigId = key.subLsp.subGroupOrigId,
        .leafDest = key.subLsp.leafDest,
    };
}

static bool AddCaptureResult(const RSVP_CAP_RESULT_S &capture, RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    // Having no result is not a failure: the report then goes without sockDiag. AddLspState and
    // AddHops treat a missing state or hop list alike.
    if (capture.result == 0)
        return true;
    report->sockDiag = RSVP_New<RSVP_TEM_SOCK_DIAG_S>(RSVP_MEM_MMGR, local);
    if (!report->sockDiag)
        return false;
    *report->sockDiag = {{capture.result, capture.stayTime, capture.sockError, capture.sockSubError,
                          capture.sockComponent, capture.recentErrPkt}};
    std::copy(std::begin(capture.times), std::end(capture.times), report->sockDiag->times);
    return true;
}

static bool AddLspState(const RSVP_DIAG_LSP_STATE_S &lsp, RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (lsp.lsrId == 0)
        return true;
    report->lspState = RSVP_New<RSVP_TEM_LSP_STATE_S>(RSVP_MEM_MMGR, local);
    if (!report->lspState)
        return false;
    *report->lspState = {lsp.lsrId, lsp.role, lsp.state};
    return true;
}

static bool AddHops(const RSVP_ROOT_CAUSE_S &cause, RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (!cause.hops || cause.hopCount == 0)
        return true;
    report->hops = RSVP_NewRoute<RSVP_TEM_HOP_LIST_S>(RSVP_MEM_MMGR, cause.hopCount, local);
    for (uint32_t i = 0; report->hops && i < cause.hopCount; i++)
        report->hops->entries[i].address = cause.hops[i];
    return report->hops != nullptr;
}

uint32_t RSVP_FillDiagMsgPara(const RSVP_ROOT_CAUSE_S *cause, RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cause, report, local}))
        return RSVP_ERR;
    *report = {};
    report->result = {
        .adapterType = cause->adapterType,
        .modifyType = cause->modifyType,
        .isFlap = cause->isFlap,
        .errorId = cause->kind,
        .detail = cause->extraCode,
        .lspKey = ReportedKey(cause->key),
        .lsrId = cause->lsrId,
        .ifAddr = cause->address,
        .time = cause->time,
    };
    // Stops at the first failed allocation. The report was cleared above, so the clean-up finds
    // only what this call added; for the same reason a report passed in must own nothing. On
    // success the caller has to free the inner memory.
    if (AddCaptureResult(cause->capture, report, local) && AddLspState(cause->lspState, report, local) &&
        AddHops(*cause, report, local))
        return RSVP_OK;
    RSVP_MmgrFreeDiagReportInnerMem(report, local);
    return RSVP_ERR;
}

uint32_t RSVP_ReportRootCause(const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TEM_DIAG_REPORT_S report{};
    if (RSVP_FillDiagMsgPara(cause, &report, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_ReliableSendTemDiagReportMsg(&report, local);
    RSVP_MmgrFreeDiagReportInnerMem(&report, local);
    return RSVP_OK;
}

// Receiving

static void ProcLspRecord(RSVP_READER_S record, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ROOT_CAUSE_S cause{};
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_WireLeafKey(record, key);
    if (!record.ok || RSVP_DecRootCauseTLVForDixMsg(record, &cause, local) != RSVP_OK)
        return;
    // Set after decoding, which may free and refill the cause on its way.
    cause.key = key;
    RSVP_ReportRootCause(&cause, local);
    RSVP_FreeRootCause(&cause, local);
}

uint32_t RSVP_ProcDixPeerDataMsg(const uint8_t *data, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    RSVP_READER_S records{};
    // The limit comes before decoding, so a message over it costs no digest check, and one that
    // fails to decode has been counted all the same.
    if (RSVP_AnyNull({data, local}) || RSVP_ReceiveDixMsgLimit(local) != 0 ||
        RSVP_DecDixDiagInfoMsg(data, length, &records, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_DIX_RECORD_S record{};
    RSVP_STEP step;
    while ((step = RSVP_NextDixRecord(records, record)) == RSVP_STEP_PART)
        if (record.type == RSVP_DIXREC_LSP)
            ProcLspRecord(record.value, local);
    // An LSP record whose content does not decode is skipped without changing the result. Only a
    // record longer than what is left does that, and by then those before it have been reported.
    return step == RSVP_STEP_END ? RSVP_OK : RSVP_ERR;
}
