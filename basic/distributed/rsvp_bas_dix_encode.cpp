/*
 * Builds diagnosis messages from the inside out: a root cause record, an LSP record around it, and
 * a message around one or more of those. Each layer is written to a buffer on the stack and then
 * copied to a block of the exact size. RECORD_SCOPE_S stores the lengths, so a record is complete
 * only when its scope has ended. A writer that runs out of room shows it in 'ok', and the layer
 * then yields no block. The field layouts come from the same templates that the decoder uses.
 */
#include "basic/distributed/rsvp_bas_dix_encode.h"

#include <cstring>

#include "basic/distributed/rsvp_bas_dix_auth.h"
#include "basic/distributed/rsvp_bas_dix_msg.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_local.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "platform/bytes.h"
#include "platform/dix.h"

// Writes the head of a record at once, and its length when it closes.
struct RECORD_SCOPE_S {
    RSVP_WRITER_S &out;
    uint8_t *start;

    RECORD_SCOPE_S(RSVP_WRITER_S &writer, uint32_t type) : out(writer), start(writer.next)
    {
        RSVP_EncDIXMSgTLVHead(out, type, 0);
    }
    // A copy would store the length a second time when it ends, and by then the writer may have
    // moved on.
    RECORD_SCOPE_S(const RECORD_SCOPE_S &) = delete;
    RECORD_SCOPE_S &operator=(const RECORD_SCOPE_S &) = delete;
    ~RECORD_SCOPE_S()
    {
        // A sender record ends 12 bytes after its start, so 12 - 8 stores a length of 4. After a
        // failed write the head itself may be missing, so nothing is stored.
        if (out.ok)
            StoreBe32(start + sizeof(uint32_t), static_cast<uint32_t>(out.next - start) - RSVP_DIX_RECORD_HEAD);
    }
};

// What 'write' writes, in a block of its own. No record is longer than the data of one message.
static uint8_t *NewRecord(auto write, uint32_t *length, RSVP_LOCAL_DATA_S *local)
{
    uint8_t buffer[RSVP_DIX_MAX_DATA];
    RSVP_WRITER_S out{buffer, buffer + sizeof(buffer), true};
    // The scopes inside 'write' have ended when it returns, so all lengths are stored before the
    // copy is made.
    write(out);
    if (!out.ok)
        return nullptr;
    const auto size = static_cast<uint32_t>(out.next - buffer);
    auto *record = RSVP_NewArray<uint8_t>(RSVP_MEM_LOG, size, local);
    if (RSVP_AnyNull({record}))
        return nullptr;
    std::memcpy(record, buffer, size);
    *length = size;
    return record;
}

// Root causes

void RSVP_EncDIXMSgTLVHead(RSVP_WRITER_S &io, uint32_t type, uint32_t length)
{
    WIRE_U32(type);
    WIRE_U32(length);
}

void RSVP_EncBasicRootCauseTLVForDixMsg(RSVP_WRITER_S &out, const RSVP_ROOT_CAUSE_S &cause)
{
    RECORD_SCOPE_S record(out, RSVP_DIXREC_BASIC);
    RSVP_WireBasicCause(out, cause);
}

static void WriteHops(RSVP_WRITER_S &io, const uint32_t *hops, uint32_t count)
{
    for (uint32_t i = 0; i < count && io.ok; i++)
        WIRE_U32(hops[i]);
}

void RSVP_EncLspPathTLVForDixMsg(RSVP_WRITER_S &io, const RSVP_ROOT_CAUSE_S &cause)
{
    // An empty path is left out, since the decoder refuses a path record without hops and the
    // whole root cause with it.
    if (!cause.hops || cause.hopCount == 0)
        return;
    RECORD_SCOPE_S record(io, RSVP_DIXREC_PATH);
    WIRE_U32(cause.hopCount);
    WriteHops(io, cause.hops, cause.hopCount);
}

void RSVP_EncCapPktResultTLVForDixMsg(RSVP_WRITER_S &out, const RSVP_ROOT_CAUSE_S &cause)
{
    if (cause.capture.result == 0)
        return;
    RECORD_SCOPE_S record(out, RSVP_DIXREC_CAPTURE);
    RSVP_WireCaptureResult(out, cause.capture);
}

static void WriteRootCause(RSVP_WRITER_S &out, const RSVP_ROOT_CAUSE_S &cause)
{
    // This scope outlives those of the parts, so its length covers their heads and values.
    RECORD_SCOPE_S record(out, RSVP_DIXREC_ROOT_CAUSE);
    RSVP_EncBasicRootCauseTLVForDixMsg(out, cause);
    RSVP_EncLspPathTLVForDixMsg(out, cause);
    RSVP_EncCapPktResultTLVForDixMsg(out, cause);
}

uint32_t RSVP_GetRootCauseTlvLength(const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cause, local}))
        return 0;
    uint8_t buffer[RSVP_DIX_MAX_DATA];
    RSVP_WRITER_S out{buffer, buffer + sizeof(buffer), true};
    // Writes the record for real instead of adding up sizes, so that the answer agrees with
    // RSVP_EncRootCauseForDixMsg.
    WriteRootCause(out, *cause);
    return out.ok ? static_cast<uint32_t>(out.next - buffer) : 0;
}

uint32_t RSVP_EncRootCauseForDixMsg(const RSVP_ROOT_CAUSE_S *cause, uint8_t **out, uint32_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cause, out, length, local}))
        return RSVP_ERR;
    *out = NewRecord([&](RSVP_WRITER_S &writer) { WriteRootCause(writer, *cause); }, length, local);
    return *out ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_CalDiagRroHopDixMsgLen(uint32_t hopCount)
{
    RSVP_SIZER_S size{};
    const RSVP_DIX_RRO_HEAD_S head{};
    RSVP_WireRroHead(size, head);
    // Two heads, those of the root cause and the RRO record, then the fixed fields and 4 bytes for
    // each hop: 3 hops take 16 + 12 bytes besides the fixed fields.
    return hopCount == 0
               ? 0
               : 2 * RSVP_DIX_RECORD_HEAD + static_cast<uint32_t>(size.size) + hopCount * uint32_t{sizeof(uint32_t)};
}

uint8_t *RSVP_EncodeDiagRroHopDixMsg(const RSVP_PSB_S *psb, const uint32_t *hops, uint32_t hopCount, uint32_t *length,
                                     RSVP_LOCAL_DATA_S *local)
{
    enum : uint32_t { NEVER_UP = 1, UP = 2, WAS_UP = 3 };
    if (RSVP_AnyNull({psb, hops, length, local}) || hopCount == 0)
        return nullptr;
    // The hop count has to match the hops written below, or the decoder's ReadHops refuses the
    // record.
    RSVP_DIX_RRO_HEAD_S head{.hopCount = hopCount, .lsrId = local->LsrId};
    // Being connected now goes before a recorded upTime; only an LSP with neither is NEVER_UP.
    head.state = RSVP_IsFullyConnected(psb) ? UP : psb->upTime != 0 ? WAS_UP : NEVER_UP;
    ZIB_GMT_SystimeGet(&head.time);
    auto write = [&](RSVP_WRITER_S &out) {
        RECORD_SCOPE_S cause(out, RSVP_DIXREC_ROOT_CAUSE);
        RECORD_SCOPE_S record(out, RSVP_DIXREC_RRO);
        RSVP_WireRroHead(out, head);
        WriteHops(out, hops, hopCount);
    };
    return NewRecord(write, length, local);
}

// What stands around them

uint8_t *RSVP_GetDiagDownReasonTLVMsg(const RSVP_S2L_LEAF_KEY_S *key, const uint8_t *cause, uint32_t causeLength,
                                      uint32_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, cause, length, local}))
        return nullptr;
    auto write = [&](RSVP_WRITER_S &out) {
        RECORD_SCOPE_S record(out, RSVP_DIXREC_LSP);
        RSVP_WireLeafKey(out, *key);
        RSVP_WireBytes(out, "cause", cause, causeLength);
    };
    return NewRecord(write, length, local);
}

uint8_t *RSVP_EncDixDiagInfoMsg(const RSVP_DIX_PEER_KEY_S *peer, const uint8_t *records, uint32_t recordsLength,
                                uint32_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, records, length, local}))
        return nullptr;
    const RSVP_CFG_AUTH_S *auth = RSVP_FindDixAuth(peer->peerAddr, local);
    uint8_t digest[RSVP_DIX_DIGEST_MAX] = {};
    const uint32_t digestLength = auth ? RSVP_GetDixDigestLength(auth, local) : 0;
    // A key without a digest length stops the message, instead of letting it go out without a
    // digest.
    if (auth && digestLength == 0)
        return nullptr;

    uint8_t buffer[DIX_MAX_DATA];
    RSVP_WRITER_S io{buffer, buffer + sizeof(buffer), true};
    WIRE_U32(DIX_SERVICE_RSVP);
    // The digest covers the whole message, so its place is set aside now and filled in last. A
    // digest of 16 bytes would take 24 here.
    uint8_t *digestRecord = io.next;
    if (auth)
        WIRE_SKIP(RSVP_DIX_RECORD_HEAD + digestLength);
    {
        // The braces end each scope, and so store its length, before the next record starts and
        // before the digest is computed.
        RECORD_SCOPE_S record(io, RSVP_DIXREC_SENDER);
        WIRE_U32(local->LsrId);
    }
    {
        RECORD_SCOPE_S record(io, RSVP_DIXREC_DATA);
        RSVP_WireBytes(io, "records", records, recordsLength);
    }
    const auto size = static_cast<uint32_t>(io.next - buffer);
    if (!io.ok || (auth && RSVP_GetAuthDigest(buffer, size, auth, digest, local) != digestLength))
        return nullptr;
    if (auth) {
        // This writer is bounded by the place set aside, so the digest cannot run into the sender
        // record.
        RSVP_WRITER_S out{digestRecord, digestRecord + RSVP_DIX_RECORD_HEAD + digestLength, true};
        RSVP_EncDIXMSgTLVHead(out, RSVP_DIXREC_DIGEST, digestLength);
        RSVP_WireBytes(out, "digest", digest, digestLength);
    }
    auto *msg = RSVP_NewArray<uint8_t>(RSVP_MEM_LOG, size, local);
    if (RSVP_AnyNull({msg}))
        return nullptr;
    std::memcpy(msg, buffer, size);
    *length = size;
    return msg;
}
