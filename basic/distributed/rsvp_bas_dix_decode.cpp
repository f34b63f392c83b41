/*
 * Takes a diagnosis message of another router apart, from the outside in. RSVP_DecDixDiagInfoMsg
 * checks the component and the digest and hands out the value of the data record;
 * RSVP_DecRootCauseTLVForDixMsg then turns one root cause record into a root cause. Both step
 * through records with RSVP_NextDixRecord, which cuts a reader to each value, so that a nested
 * record is read within its parent. Readers are views into the message, which has to outlive them.
 * Hop lists are allocated, and a root cause is freed again when one of its parts fails.
 */
#include "basic/distributed/rsvp_bas_dix_decode.h"

#include <algorithm>

#include "basic/distributed/rsvp_bas_dix_auth.h"
#include "basic/distributed/rsvp_bas_dix_cause.h"
#include "basic/distributed/rsvp_bas_dix_msg.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/dix.h"

static constexpr RSVP_SOURCE_S kSource{1207, "rsvp_bas_dix_decode"};

// Records

RSVP_READER_S RSVP_DixRecords(const uint8_t *msg, uint32_t length)
{
    RSVP_READER_S in{msg, msg + length, true};
    RSVP_Pass(in, sizeof(uint32_t)); // the component
    return in;
}

// RSVP_STEP_END leaves 'record' as it was, while RSVP_STEP_BAD has already filled in type and
// length, which RefuseRecord logs. With 12 bytes left, a length of 4 fits exactly and gives a
// part; a length of 5 is bad. WIRE_U32 names no stream but works on the one called 'io', so the
// parameter has to keep that name.
RSVP_STEP RSVP_NextDixRecord(RSVP_READER_S &io, RSVP_DIX_RECORD_S &record)
{
    if (!io.ok || RSVP_Left(io) <= RSVP_DIX_RECORD_HEAD)
        return RSVP_STEP_END;
    WIRE_U32(record.type);
    WIRE_U32(record.length);
    if (record.length > RSVP_Left(io))
        return RSVP_STEP_BAD;
    record.value = RSVP_Nested(io, record.length);
    return RSVP_STEP_PART;
}

// The first record of the type.
static uint32_t FindRecord(const uint8_t *msg, uint32_t length, uint32_t type, RSVP_DIX_RECORD_S *record,
                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_READER_S in = RSVP_DixRecords(msg, length);
    while (RSVP_NextDixRecord(in, *record) == RSVP_STEP_PART) {
        // A record without a value fails the search, even when it stands before the type that is
        // sought. Records behind the match are not looked at.
        if (record->length == 0)
            return RSVP_FAIL("uiLength = 0x%x", record->length);
        if (record->type == type)
            return RSVP_OK;
    }
    return RSVP_ERR;
}

uint32_t RSVP_GetDiagInfoSendAddr(const uint8_t *msg, uint32_t length, uint32_t *sender, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DIX_RECORD_S record{};
    if (RSVP_AnyNull({msg, sender, local}) || FindRecord(msg, length, RSVP_DIXREC_SENDER, &record, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S &io = record.value;
    WIRE_U32(*sender);
    return io.ok ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_DecDixDiagInfoMsg(const uint8_t *msg, uint32_t length, RSVP_READER_S *lspRecords,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, lspRecords, local}))
        return RSVP_ERR;
    // The component is read here by hand, because RSVP_DixRecords, with which FindRecord starts,
    // skips it.
    RSVP_READER_S io{msg, msg + length, true};
    uint32_t component = 0;
    WIRE_U32(component);
    if (component != DIX_SERVICE_RSVP)
        return RSVP_FAIL("The CompType[0x%x][%u] In Msg Is Not RSVP[0x%x][%u] ", component, component, DIX_SERVICE_RSVP,
                         DIX_SERVICE_RSVP);
    RSVP_DIX_RECORD_S data{};
    // The digest comes first, so that no record of a message that fails it reaches the caller.
    // 'lspRecords' is written on success only.
    if (RSVP_CheckAuthInfoInDixDiagInfoMsg(msg, length, local) != RSVP_OK ||
        FindRecord(msg, length, RSVP_DIXREC_DATA, &data, local) != RSVP_OK)
        return RSVP_ERR;
    *lspRecords = data.value;
    return RSVP_OK;
}

// Root causes

uint32_t RSVP_DecBasicRootCauseTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *)
{
    // A value with bytes left over is refused just like a short one.
    RSVP_WireBasicCause(value, *cause);
    return value.ok && RSVP_Left(value) == 0 ? RSVP_OK : RSVP_ERR;
}

// The rest of the record, which must be 'count' hops; null otherwise. The list is the caller's.
static uint32_t *ReadHops(RSVP_READER_S &io, uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    // Twelve bytes go with a count of 3 and no other; 13 bytes go with none. Dividing what is
    // left, instead of multiplying the count, keeps a huge count from wrapping, and the allocation
    // is bounded by bytes that are really there.
    if (!io.ok || count == 0 || RSVP_Left(io) % sizeof(uint32_t) != 0 || RSVP_Left(io) / sizeof(uint32_t) != count)
        return nullptr;
    auto *hops = RSVP_NewArray<uint32_t>(RSVP_MEM_LOG, count, local);
    for (uint32_t i = 0; hops && i < count; i++)
        WIRE_U32(hops[i]);
    return hops;
}

uint32_t RSVP_DecLspPathTLVForDixMsg(RSVP_READER_S io, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_Left(io) <= sizeof(cause->hopCount))
        return RSVP_ERR;
    if (cause->hopCount != 0) // only the first one counts
        return RSVP_OK;
    uint32_t count = 0;
    WIRE_U32(count);
    cause->hops = ReadHops(io, count, local);
    if (!cause->hops)
        return RSVP_FAIL("Invalid path hop num %u.", count);
    // Set only when the list is in place. A second path record then returns early above and cannot
    // overwrite the pointer.
    cause->hopCount = count;
    return RSVP_OK;
}

// Takes a value of any length: a longer one is cut at the size of the structure, and one of 4
// bytes sets 'result' and leaves the other fields 0.
uint32_t RSVP_DecCapPktResultTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *)
{
    uint8_t whole[sizeof(RSVP_CAP_RESULT_S)] = {}; // a shorter one ends in zeros
    std::copy_n(value.next, std::min(RSVP_Left(value), sizeof(whole)), whole);
    RSVP_READER_S in{whole, whole + sizeof(whole), true};
    RSVP_WireCaptureResult(in, cause->capture);
    return RSVP_OK;
}

uint32_t RSVP_DecDiagRroTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DIX_RRO_HEAD_S head{};
    RSVP_WireRroHead(value, head);
    // ReadHops looks at value.ok too, so a head that was cut short also ends here.
    uint32_t *hops = ReadHops(value, head.hopCount, local);
    if (!hops)
        return RSVP_ERR;
    const RSVP_DIAG_LSP_STATE_S lsp{.lsrId = head.lsrId, .state = static_cast<uint8_t>(head.state)};
    // What earlier parts allocated has to go before the cause is filled anew. The local hop list
    // is freed below whatever the result is, so the cause may not keep that pointer.
    RSVP_FreeRootCause(cause, local);
    const uint32_t ret = RSVP_FillRootCauseForDiagRroMsg(cause, &head.time, &lsp, hops, head.hopCount, local);
    RSVP_Free(&hops, local);
    return ret;
}

uint32_t RSVP_DecRootCauseTLVForDixMsgForDefault(const RSVP_DIX_RECORD_S *record, RSVP_ROOT_CAUSE_S *cause,
                                                 RSVP_LOCAL_DATA_S *local)
{
    if (record->type == RSVP_DIXREC_RRO)
        return RSVP_DecDiagRroTLVForDixMsg(record->value, cause, local);
    // An unknown type counts as read, so a root cause with such a part still decodes.
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP dec root cause unknown tlv type[%u]length[%u]", record->type, record->length);
    return RSVP_OK;
}

static uint32_t ReadPart(const RSVP_DIX_RECORD_S &part, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    switch (part.type) {
    case RSVP_DIXREC_BASIC:
        return RSVP_DecBasicRootCauseTLVForDixMsg(part.value, cause, local);
    case RSVP_DIXREC_PATH:
        return RSVP_DecLspPathTLVForDixMsg(part.value, cause, local);
    case RSVP_DIXREC_CAPTURE:
        return RSVP_DecCapPktResultTLVForDixMsg(part.value, cause, local);
    default:
        return RSVP_DecRootCauseTLVForDixMsgForDefault(&part, cause, local);
    }
}

static uint32_t RefuseRecord(const RSVP_DIX_RECORD_S &record, const RSVP_READER_S &rest, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("RSVP dec root cause invalid tlv type[%u]length[%u]remainlength[%u]", record.type, record.length,
                     static_cast<uint32_t>(RSVP_Left(rest)));
}

uint32_t RSVP_DecRootCauseTLVForDixMsg(RSVP_READER_S in, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cause, local}))
        return RSVP_ERR;
    RSVP_DIX_RECORD_S record{};
    if (RSVP_NextDixRecord(in, record) != RSVP_STEP_PART || record.type != RSVP_DIXREC_ROOT_CAUSE)
        return RefuseRecord(record, in, local);

    RSVP_READER_S parts = record.value;
    RSVP_DIX_RECORD_S part{};
    RSVP_STEP step;
    while ((step = RSVP_NextDixRecord(parts, part)) == RSVP_STEP_PART) {
        if (ReadPart(part, cause, local) == RSVP_OK)
            continue;
        RSVP_FreeRootCause(cause, local);
        return RSVP_FAIL("RSVP dec root cause subtlv failed type[%u]length[%u]", part.type, part.length);
    }
    // The kind is 0 in a cleared cause, so a root cause whose parts set none is refused even if
    // they end properly. The log then shows the last part that was read, or the broken one after
    // RSVP_STEP_BAD.
    if (step == RSVP_STEP_END && cause->kind != 0)
        return RSVP_OK;
    RSVP_FreeRootCause(cause, local);
    return RefuseRecord(part, parts, local);
}
