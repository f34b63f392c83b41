// Writes the black box. Its records stand in a tree by sequence number, from which a display goes on in its next batch.
#include "basic/maintain/rsvp_bas_black_box.h"

#include <cstring>

#include "include/rsvp_assert.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_local.h"
#include "include/rsvp_order.h"
#include "include/rsvp_result.h"
#include "platform/log.h"
#include "platform/text.h"

int32_t RSVP_CompareBlackBoxKey(const uint32_t *a, const uint32_t *b)
{
    return RSVP_AnyNull({a, b}) ? 0 : RSVP_Order(*a, *b);
}

void RSVP_InitBlackBoxInfo(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TREE_INIT(local->maintain.blackBoxTree, RSVP_CompareBlackBoxKey, sequence, treeNode);
    local->maintain.blackBoxLast = 1;
    local->maintain.blackBoxCount = 0;
}

void RSVP_DeInitBlackBoxInfo(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if (local->maintain.blackBoxCount != 0)
        RSVP_FreeAll(local->maintain.blackBoxTree, local);
    RSVP_InitBlackBoxInfo(local);
}

// A new record while the ring fills, then the oldest one. Null when memory is short.
static RSVP_BLACK_BOX_RECORD_S *NextSlot(RSVP_LOCAL_DATA_S *local)
{
    RSVP_LOCAL_MAINTAIN_S &own = local->maintain;
    if (own.blackBoxCount >= RSVP_BLACK_BOX_CAPACITY) {
        RSVP_BLACK_BOX_RECORD_S *next = RSVP_TreeFindOrNext(own.blackBoxTree, own.blackBoxLast + 1);
        return next ? next : RSVP_TreeFirst(own.blackBoxTree);
    }
    auto *record = RSVP_New<RSVP_BLACK_BOX_RECORD_S>(RSVP_MEM_LOG, local);
    if (!record)
        return nullptr;
    record->sequence = own.blackBoxLast + 1;
    RSVP_TreeInsert(own.blackBoxTree, record);
    own.blackBoxCount++;
    return record;
}

static uint32_t Store(const uint8_t *tag, uint8_t kind, const char *text, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BLACK_BOX_RECORD_S *last = RSVP_TreeFind(local->maintain.blackBoxTree, local->maintain.blackBoxLast);
    RSVP_BLACK_BOX_RECORD_S *record = NextSlot(local);
    if (!record)
        return RSVP_BLACK_BOX_NOT_STORED;
    record->number = last ? last->number + 1 : 1;
    local->maintain.blackBoxLast = record->sequence;
    record->kind = kind;
    ZIB_GMT_SystimeGet(&record->time);
    std::memcpy(record->tag, tag, sizeof(record->tag));
    snprintf_truncated_s(record->text, sizeof(record->text), "%s", text);
    return RSVP_OK;
}

uint32_t RSVP_RecoredBlackBox(RSVP_LOCAL_DATA_S *local, const uint8_t *tag, const char *text)
{
    return RSVP_AnyNull({local, tag, text}) ? RSVP_BLACK_BOX_NOT_STORED : Store(tag, *tag, text, local);
}

uint32_t RSVP_RecoredBlackBoxSafe(RSVP_LOCAL_DATA_S *local, const uint8_t *tag, const char *text, uint32_t size)
{
    if (RSVP_AnyNull({local, tag, text}))
        return RSVP_BLACK_BOX_NOT_STORED;
    if (std::strlen(text) <= size)
        return Store(tag, *tag, text, local);
    RSVP_ASSERT("a text is longer than its buffer of %u bytes", size);
    Store(tag, 0, "", local);
    return RSVP_BLACK_BOX_NOT_STORED;
}

void RSVP_RecoredMemErrDiagLog(const uint32_t words[4], RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09061072;
    if (RSVP_AnyNull({words, local}))
        return;
    char text[100];
    snprintf_truncated_s(text, sizeof(text), "Reserved memory is corrupted, T=[%08x %08x %08x %08x].", words[0],
                         words[1], words[2], words[3]);
    SSP_DiagLog(local->RsvpCid, kLogId, "%s%s", "Error", text);
}
