// One log site serves two outputs: the platform's debug output, switched by category and narrowed by conditions, and
// the file log, which takes every line while it is on. Works with the debug switches of the display front end.
#include "scheduler/rsvp_bas_dbg.h"

#include <bit>
#include <cstdio>
#include <cstring>

#include "basic/model/rsvp_bas_data_key.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_dbg.h"
#include "platform/calendar.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/text.h"

// Zero switches the file log off. RSVP_LogInfo and RSVP_WriteLog test it before they format a line
// for the file, so a log site costs little while it is off.
uint32_t g_rsvpLogEnable;
// An empty text means that the path is not built yet. LogToFile then calls BuildLogPath, and later
// lines reuse the result.
char g_acRSVPCurrentFileName[512];

static constexpr uint32_t kDebugItem = 0x9040100; // plus the position of the category, from 1
static constexpr uint32_t kDebugMark = 0x91DBC001;

void RSVP_DbgSetSession(const RSVP_SESSION_KEY_S *session, RSVP_LOCAL_DATA_S *local)
{
    // Values are stored together with their flags. Conditions and condition text look at a value
    // only when its flag is set, so a new field needs a flag, too.
    RSVP_DBG_CONTEXT_S &context = local->frame.dbgContext;
    context.sessionId = session->tunnelId;
    context.ingress = session->tunnelExtId;
    context.flags |= RSVP_DBGCTX_SESSION | RSVP_DBGCTX_INGRESS;
    // A P2MP session is named by an identifier and not by one egress address, so its destination
    // must not count as egress. RSVP_DbgSetS2lDest tells the leaf instead.
    if (session->cType == RSVP_SESSION_P2MP)
        return;
    context.egress = session->destination;
    context.flags |= RSVP_DBGCTX_EGRESS;
}

void RSVP_DbgSetLsp(const RSVP_S2L_LEAF_KEY_S *leafKey, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S session = RSVP_SessionOfLeafKey(*leafKey);
    RSVP_DbgSetSession(&session, local);
    RSVP_DbgSetLspId(leafKey->lspId, local);
    if (leafKey->cType == RSVP_SESSION_P2MP)
        RSVP_DbgSetS2lDest(leafKey->subLsp.leafDest, local);
}

void RSVP_DbgSetLspId(uint16_t lspId, RSVP_LOCAL_DATA_S *local)
{
    local->frame.dbgContext.lspId = lspId;
    local->frame.dbgContext.flags |= RSVP_DBGCTX_LSP;
}

void RSVP_DbgSetS2lDest(uint32_t leafDest, RSVP_LOCAL_DATA_S *local)
{
    local->frame.dbgContext.s2lDest = leafDest;
    local->frame.dbgContext.flags |= RSVP_DBGCTX_S2L;
}

void RSVP_DbgSetNbr(uint32_t nbrAddr, RSVP_LOCAL_DATA_S *local)
{
    local->frame.dbgContext.nbrAddr = nbrAddr;
    local->frame.dbgContext.flags |= RSVP_DBGCTX_NBR;
}

void RSVP_DbgClearContext(RSVP_LOCAL_DATA_S *local)
{
    // Flags outside RSVP_DBGCTX_ALL do not belong to the message in hand. They are saved here
    // because the next assignment sets the whole record to zero.
    uint32_t others = local->frame.dbgContext.flags & ~static_cast<uint32_t>(RSVP_DBGCTX_ALL);
    local->frame.dbgContext = {};
    local->frame.dbgContext.flags = others;
}

// The category comes first in the order, which puts the conditions of one category side by side;
// PassesCategory counts on that. A null key compares as equal.
int32_t RSVP_CompareDebugSwtKey(const RSVP_DEBUG_COND_KEY_S *a, const RSVP_DEBUG_COND_KEY_S *b)
{
    if (RSVP_AnyNull({a, b}))
        return 0;
    using KEY = RSVP_DEBUG_COND_KEY_S;
    int32_t order = RSVP_OrderBy(a, b, &KEY::category, &KEY::type);
    if (order != 0)
        return order;
    // Category and type are equal from here on. Only the fields that belong to the type decide, so
    // stray values in the others do not make two conditions differ.
    if (a->type == RSVP_DBGCOND_NBR)
        return RSVP_Order(a->nbrAddr, b->nbrAddr);
    return a->type == RSVP_DBGCOND_LSP ? RSVP_OrderBy(a, b, &KEY::sessionId, &KEY::lspId, &KEY::egress, &KEY::ingress)
                                       : 0;
}

// A field narrows the output only when the message has told it and the condition asks for a value
// other than 0. With ingress 7 and lspId 0 in the condition, a message from ingress 7 passes with
// any LSP, one from ingress 8 is held back, and one whose ingress is still unknown passes.
static bool PassesLspCond(const RSVP_DBG_COND_S &cond, const RSVP_DBG_CONTEXT_S &context)
{
    auto differs = [&context](uint32_t flag, uint32_t wanted, uint32_t actual) {
        return (context.flags & flag) != 0 && wanted != 0 && wanted != actual;
    };
    if (differs(RSVP_DBGCTX_INGRESS, cond.key.ingress, context.ingress) ||
        differs(RSVP_DBGCTX_EGRESS, cond.key.egress, context.egress) ||
        differs(RSVP_DBGCTX_LSP, cond.key.lspId, context.lspId))
        return false;
    // For the session, 0 is no wildcard: hasSessionId tells whether the condition asks for one, so
    // that session 0 can be asked for, too.
    return (context.flags & RSVP_DBGCTX_SESSION) == 0 || cond.hasSessionId != 1 ||
           cond.key.sessionId == context.sessionId;
}

static bool PassesNbrCond(const RSVP_DBG_COND_S &cond, const RSVP_DBG_CONTEXT_S &context)
{
    // Four ways to pass: a condition of another type, no neighbour told yet, no neighbour asked
    // for, or the same address.
    return cond.key.type != RSVP_DBGCOND_NBR || (context.flags & RSVP_DBGCTX_NBR) == 0 || cond.key.nbrAddr == 0 ||
           cond.key.nbrAddr == context.nbrAddr;
}

uint32_t RSVP_DbgCheckOneCond(uint32_t mask, const RSVP_DBG_COND_S *cond, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cond, local}))
        return RSVP_ERR;
    const RSVP_DBG_CONTEXT_S &context = local->frame.dbgContext;
    bool passes = true;
    // An LSP condition is compared only for categories in RSVP_DBG_BY_LSP. Under a neighbour
    // category it passes, because PassesNbrCond lets other types through. A category in neither
    // group passes with any condition.
    if ((mask & RSVP_DBG_BY_LSP) != 0 && cond->key.type == RSVP_DBGCOND_LSP)
        passes = PassesLspCond(*cond, context);
    else if ((mask & RSVP_DBG_BY_NBR) != 0)
        passes = PassesNbrCond(*cond, context);
    return passes ? RSVP_OK : RSVP_ERR;
}

// The conditions of one category lie side by side. True without any, too.
static bool PassesCategory(uint32_t category, RSVP_LOCAL_DATA_S *local)
{
    // Set by active conditions only, so a category whose conditions are all inactive prints as if
    // it had none.
    bool isFiltered = false;
    RSVP_DEBUG_COND_KEY_S first = {};
    first.category = category;
    // The other fields of the key are 0, so the search starts at the front of the category. The
    // loop ends at the first condition of another one.
    RSVP_DBG_COND_S *cond = RSVP_TreeFindOrNext(local->frame.dbgCondTree, first);
    for (; cond && cond->key.category == category; cond = RSVP_TreeNext(local->frame.dbgCondTree, cond)) {
        if (cond->isActive == 0)
            continue;
        isFiltered = true;
        // Conditions of one category are alternatives: a single one that fits is enough.
        if (RSVP_DbgCheckOneCond(category, cond, local) == RSVP_OK)
            return true;
    }
    return !isFiltered;
}

uint32_t RSVP_DbgCheckAllCond(uint32_t mask, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if ((mask & RSVP_DBG_ALL) == 0)
        return RSVP_OK;
    // A single category is not compared with debugSwitch here; RSVP_WriteLog does that before the
    // call.
    if (std::has_single_bit(mask))
        return PassesCategory(mask, local) ? RSVP_OK : RSVP_ERR;
    // A site with several categories prints for each that is on.
    for (uint32_t left = mask & local->frame.debugSwitch; left != 0; left &= left - 1)
        if (PassesCategory(left & -left, local))
            return RSVP_OK;
    // Also reached when none of the categories is on. The loop above takes the lowest bit with
    // left & -left and then removes it: 0b1010 is checked as 0b0010, then as 0b1000.
    return RSVP_ERR;
}

void RSVP_DestroyDbgCondTree(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        RSVP_FreeAll(local->frame.dbgCondTree, local);
}

// With ingress 7 and session 5 told, the text is ingr=7&egr=ALL&sess=5&lspid=ALL&s2ldest=ALL. A
// part that nobody has told reads ALL.
void RSVP_DbgGetConditionStr(uint32_t mask, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    const RSVP_DBG_CONTEXT_S &context = local->frame.dbgContext;
    char *text = local->frame.dbgCondStr;
    size_t used = 0;
    text[0] = '\0';

    auto add = [&](const char *name, uint32_t flag, uint32_t value) {
        char *at = text + used;
        size_t room = sizeof(local->frame.dbgCondStr) - used;
        int written = (context.flags & flag) != 0 ? snprintf_truncated_s(at, room, "%s=%u", name, value)
                                                  : snprintf_truncated_s(at, room, "%s=ALL", name);
        // A failed write adds nothing, so the next part starts at the same place.
        used += written > 0 ? static_cast<size_t>(written) : 0;
    };
    // A neighbour category shows the neighbour alone, even when the mask is in RSVP_DBG_BY_LSP as
    // well.
    if ((mask & RSVP_DBG_ALL) != 0 && (mask & RSVP_DBG_BY_NBR) != 0)
        return add("nbrAddr", RSVP_DBGCTX_NBR, context.nbrAddr);
    uint32_t known = (mask & RSVP_DBG_ALL) != 0 ? uint32_t{RSVP_DBGCTX_ALL} : 0; // other masks name no message
    add("ingr", RSVP_DBGCTX_INGRESS & known, context.ingress);
    add("&egr", RSVP_DBGCTX_EGRESS & known, context.egress);
    add("&sess", RSVP_DBGCTX_SESSION & known, context.sessionId);
    add("&lspid", RSVP_DBGCTX_LSP & known, context.lspId);
    add("&s2ldest", RSVP_DBGCTX_S2L & known, context.s2lDest);
}

void RSVP_DbgOutput(uint32_t mask, RSVP_LOCAL_DATA_S *local)
{
    // The lowest category that is both on and in the mask gives the item: a common bit 0x8 has
    // three zeros below it, so the position is 4 and the item 0x9040104. The caller must make sure
    // that a common bit exists, as RSVP_WriteLog does.
    uint32_t position = 1 + static_cast<uint32_t>(std::countr_zero(local->frame.debugSwitch & mask));
    // Must come before SSP_Debug, which is handed this text.
    RSVP_DbgGetConditionStr(mask, local);
    SSP_Debug(local->RsvpCid, kDebugItem + position, local->frame.dbgCondStr, kDebugMark, "%s%_VSID",
              local->frame.logBuffer, local->VrId);
}

struct LOG_PLACE_S { // of a log site, for the report of a text that cannot be formatted
    const char *file;
    uint32_t line;
    const char *operation;
};

// Appends to a text that begins with 'head' characters, or none when that is negative. Gives the whole length.
[[gnu::format(printf, 4, 0)]] static size_t AppendText(char *text, size_t size, int head, const char *format,
                                                       va_list args, const LOG_PLACE_S &place)
{
    size_t used = head > 0 ? static_cast<size_t>(head) : 0;
    int written = vsnprintf_truncated_s(text + used, size - used, format, args);
    if (written >= 0)
        return used + static_cast<size_t>(written);
    ZIB_Assert(place.file, place.line, "%s error, return value is %d", place.operation, written);
    return used;
}

struct TIME_OF_DAY_S {
    uint32_t hour;
    uint32_t minute;
    uint32_t second;
    uint32_t ms;
};

static TIME_OF_DAY_S TimeOfDay()
{
    Systime now = {};
    ZIB_GMT_SystimeGet(&now);
    // Hour, minute and second are single bytes at 4 to 6 of the system time, which is GMT.
    return {now.bytes[4], now.bytes[5], now.bytes[6], QOD_SystimeMilliseconds(&now)};
}

static void BuildLogPath()
{
    char *path = g_acRSVPCurrentFileName;
    // With the root /opt the two dots are skipped and the path becomes
    // /opt/var/log/RSVP_LOGOUT.log. Without a root it stays relative to the working directory, and
    // the buffer is emptied first because strncat_s appends to what stands there.
    const char *tail = "../var/log/RSVP_LOGOUT.log";
    if (ZIB_GetCommonRootPath(path, sizeof(g_acRSVPCurrentFileName)) == ZIB_OK)
        tail += 2; // below the root directory
    else
        path[0] = '\0';
    int error = strncat_s(path, sizeof(g_acRSVPCurrentFileName), tail, std::strlen(tail));
    if (error != 0)
        RSVP_ASSERT("strncat_s error, return value is %d", error);
}

[[gnu::format(printf, 5, 0)]] static void LogToFile(const RSVP_LOCAL_DATA_S *local, const char *function,
                                                    const char *file, uint32_t line, const char *format, va_list args)
{
    // The null test must come first, since RSVP_LogInfo may pass no record.
    char role = !local ? 'N' : RSVP_IsSlave(local) ? 'S' : 'M';
    TIME_OF_DAY_S now = TimeOfDay();
    char text[1024];
    int head = snprintf_truncated_s(text, sizeof(text), "\r\n[RSVP %c] [%u:%u:%u:%u] <%s:%s:%u>:", role, now.hour,
                                    now.minute, now.second, now.ms, function, file, line);
    AppendText(text, sizeof(text), head, format, args, {file, line, "vsnprintf_truncated_s"});

    if (g_acRSVPCurrentFileName[0] == '\0')
        BuildLogPath();
    std::FILE *out = std::fopen(g_acRSVPCurrentFileName, "ae"); // closed after each line, so that none is lost
    // A file that cannot be opened costs this one line. The path is kept, and the next line tries
    // again.
    if (!out)
        return;
    std::fprintf(out, "%s \r\n", text);
    std::fclose(out);
}

// The level has no name because it is not used: g_rsvpLogEnable alone decides.
void RSVP_LogInfo(RSVP_LOCAL_DATA_S *local, uint32_t, const char *function, const char *file, uint32_t line,
                  const char *format, ...)
{
    if (g_rsvpLogEnable == 0)
        return;
    va_list args;
    va_start(args, format);
    LogToFile(local, function, file, line, format, args);
    va_end(args);
}

[[gnu::format(printf, 5, 0)]] static void LogToDebug(RSVP_LOCAL_DATA_S *local, uint32_t mask,
                                                     const RSVP_SOURCE_S &source, uint32_t line, const char *format,
                                                     va_list args)
{
    char *text = local->frame.logBuffer;
    size_t size = RSVP_LOG_BUFFER_SIZE - 1; // the last byte stays 0
    int head = snprintf_truncated_s(text, size, "\r\n[RSVP] <%04u%05u>: ", source.number, line);
    AppendText(text, size, head, format, args, {source.name, line, "snprintf_truncated_s"});
    RSVP_DbgOutput(mask, local);
}

void RSVP_WriteLog(RSVP_LOCAL_DATA_S *local, uint32_t mask, const RSVP_SOURCE_S &source, const char *function,
                   uint32_t line, const char *format, ...)
{
    va_list args;
    // The tests run from cheap to dear: the walk through the condition tree comes last. Here
    // 'local' must not be null, unlike in RSVP_LogInfo.
    if ((local->frame.debugSwitch & mask) != 0 && local->frame.logBuffer &&
        RSVP_DbgCheckAllCond(mask, local) == RSVP_OK) {
        va_start(args, format);
        LogToDebug(local, mask, source, line, format, args);
        va_end(args);
    }
    if (g_rsvpLogEnable == 0)
        return;
    // Formatting uses up a va_list, so the file log needs a fresh one after the debug output.
    va_start(args, format);
    LogToFile(local, function, source.name, line, format, args);
    va_end(args);
}

static bool HasTraceBuffer(RSVP_LOCAL_DATA_S *local)
{
    // Allocated with the first event. When that fails, the event is dropped and the next one tries
    // again.
    if (!local->frame.traceBuffer) {
        local->frame.traceBuffer = RSVP_NewArray<char>(RSVP_MEM_LOG, RSVP_TRACE_BUFFER_SIZE, local);
        local->frame.tracePos = 0;
        local->frame.traceWrapped = 0;
    }
    return local->frame.traceBuffer != nullptr;
}

void RSVP_TraceInfoToBuf(RSVP_LOCAL_DATA_S *local, const char *format, ...)
{
    if (!local || !HasTraceBuffer(local))
        return;
    TIME_OF_DAY_S now = TimeOfDay();
    char text[1024];
    int head = snprintf_truncated_s(text, sizeof(text), "\r\nLSC-Trace:[%u:%u:%u:%u]: ", now.hour, now.minute,
                                    now.second, now.ms);
    va_list args;
    va_start(args, format);
    size_t length = AppendText(text, sizeof(text), head, format, args, {__FILE__, __LINE__, "vsnprintf_truncated_s"});
    va_end(args);

    // The terminating 0 must fit as well: with 50 bytes left, a text of 49 is stored here, one of
    // 50 starts again at the front. So tracePos stays below the buffer size.
    if (length >= RSVP_TRACE_BUFFER_SIZE - local->frame.tracePos) {
        local->frame.traceWrapped = 1;
        local->frame.tracePos = 0;
    }
    std::memcpy(local->frame.traceBuffer + local->frame.tracePos, text, length + 1);
    // The terminating 0 is not counted, so the next event overwrites it and the buffer reads as
    // one string up to the newest event. After a wrap, older text remains behind that 0.
    local->frame.tracePos += static_cast<uint32_t>(length);
}
