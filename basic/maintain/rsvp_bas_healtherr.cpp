/*
 * Turns an event of a known kind into a line of text, keeps it under that kind and writes it to
 * the diagnostic log. RSVP_StoreOrluHealthErrorInfo drives this: it finds or creates the node of
 * the kind in local->maintain.healthErrorTree, has the table's row format the text, appends that
 * as a detail and logs the newest detail. The node's logTimer decides between storing and merely
 * counting, so it is tested before a new detail is made. The nodes own their details and the
 * details own their texts, which sets the order in which they are freed.
 */
#include "basic/maintain/rsvp_bas_healtherr.h"

#include "core/config/rsvp_cor_cfg.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_maintain.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_timer_health.h"

static constexpr RSVP_SOURCE_S kSource{1201, "rsvp_bas_healtherr"};

static constexpr uint32_t kDiagHealthError = 0x09061072;
static constexpr uint32_t kMostDetails = 2; // of one kind

// clang-format off
constinit const std::array<RSVP_HEALTHERR_ROW_S, 4> g_RsvpGetOrluHealthErrInfoTable = {{
    {RSVP_HEALTHERR_SLOW_ROUTE_QUERY,  1, "COMPUTE_PATH_LONG_TIME", RSVP_OrluHealthErrCspfComputeLong},
    {RSVP_HEALTHERR_LSP_LIMIT,         1, "RSVPLSP_NUM_EXD",        RSVP_OrluHealthErrRsvpLspNumExd},
    {RSVP_HEALTHERR_FLOWCTL_LSC_OCCUR, 1, "FLOWCTL_LSC_OCCUR",      RSVP_OrluHealthFlowCtrlOccur},
    {RSVP_HEALTHERR_FLOWCTL_LSC_TOTAL, 0, "FLOWCTL_LSC_TOTAL",      RSVP_OrluHealthFlowCtrlTotal},
}};
// clang-format on

static const RSVP_HEALTHERR_ROW_S *FindRow(uint32_t kind)
{
    // A kind without a row, such as RSVP_HEALTHERR_UNKNOWN_COMPONENT, gives a null pointer, and
    // each caller then falls back to no text, no timer or no name. The rows are static, so the
    // pointer stays valid.
    for (const RSVP_HEALTHERR_ROW_S &row : g_RsvpGetOrluHealthErrInfoTable)
        if (row.kind == kind)
            return &row;
    return nullptr;
}

int32_t RSVP_CompareOrluHealthErrorKey(const uint32_t *a, const uint32_t *b)
{
    // A null key compares as equal (0) instead of being read.
    return RSVP_AnyNull({a, b}) ? 0 : RSVP_Order(*a, *b);
}

// Texts

static void AddLength(int written, const char *text, uint32_t *length, RSVP_LOCAL_DATA_S *local)
{
    // A negative result must not reach the unsigned sum, where it would wrap to a huge length.
    // Left out, it keeps the length at 0, which RSVP_CreateOrluHealthErrDetailListNode takes as
    // "no text".
    if (written > 0)
        *length += static_cast<uint32_t>(written);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "%s", text);
}

// The suppressed count closes the parenthesis of the first two.
void RSVP_OrluHealthErrCspfComputeLong(const void *info, const uint32_t *kind, char *text, uint32_t *length,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, text, length, local}))
        return;
    // Nothing here can check what 'info' points to: the kind alone decides the type, so whoever
    // raises the event must pass the structure listed beside that kind in the header.
    const auto *key = static_cast<const RSVP_S2L_LEAF_KEY_S *>(info);
    int written = snprintf_truncated_s(text, RSVP_HEALTHERR_TEXT_SIZE,
                                       "CSPF computation consumed more than 15 seconds.(MsgType:QueryRoute "
                                       "LSPKey:0x%x:%u:0x%x:%u",
                                       key->sender, key->tunnelId, key->destination, key->lspId);
    AddLength(written, text, length, local);
}

void RSVP_OrluHealthErrRsvpLspNumExd(const void *info, const uint32_t *kind, char *text, uint32_t *length,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, text, length, local}))
        return;
    int written = snprintf_truncated_s(text, RSVP_HEALTHERR_TEXT_SIZE,
                                       "The number of Auto bypass tunnels reached a specified upper limit."
                                       "(UpperLimitValue=%u",
                                       *static_cast<const uint32_t *>(info));
    AddLength(written, text, length, local);
}

// Wraps the array because C++ cannot return a bare array from a function by value.
struct COMPONENT_NAME_S {
    char text[RSVP_COMPONENT_NAME_SIZE];
};
// The result is a temporary that lives until the end of the full expression. The callers may
// therefore use .text as an argument of the formatting call, but must not keep the pointer beyond
// it.
static COMPONENT_NAME_S NameOf(const RSVP_FLOWCTRL_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    COMPONENT_NAME_S name;
    uint32_t kind = 0; // of the health error; known here
    RSVP_GetOrluHealthFlowCtrlComponetStrName(peer->componentType, name.text, &kind, local);
    return name;
}

void RSVP_OrluHealthFlowCtrlOccur(const void *info, const uint32_t *kind, char *text, uint32_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, text, length, local}))
        return;
    const auto *peer = static_cast<const RSVP_FLOWCTRL_PEER_S *>(info);
    int written =
        snprintf_truncated_s(text, RSVP_HEALTHERR_TEXT_SIZE,
                             "Flow control between the RSVP and %s(0X%X) components took more than 20s at one time.",
                             NameOf(peer, local).text, peer->pid);
    AddLength(written, text, length, local);
}

void RSVP_OrluHealthFlowCtrlTotal(const void *info, const uint32_t *kind, char *text, uint32_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, text, length, local}))
        return;
    const auto *peer = static_cast<const RSVP_FLOWCTRL_PEER_S *>(info);
    int written = snprintf_truncated_s(text, RSVP_HEALTHERR_TEXT_SIZE,
                                       "Flow control between the RSVP and %s(0X%X) components took more than 6 minutes "
                                       "within an interval of 10 minutes.",
                                       NameOf(peer, local).text, peer->pid);
    AddLength(written, text, length, local);
}

// The entry to the four text functions above. For a kind without a row neither 'text' nor 'length'
// is touched, so the caller has to set the length to 0 first to notice it.
void RSVP_GetOrluHealthErrTableFunc(const void *info, const uint32_t *kind, char *text, uint32_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, text, length, local}))
        return;
    if (const RSVP_HEALTHERR_ROW_S *row = FindRow(*kind))
        row->text(info, kind, text, length, local);
}

uint32_t RSVP_GetOrluHealthErrTableIfCreateTimer(uint32_t kind, RSVP_LOCAL_DATA_S *)
{
    const RSVP_HEALTHERR_ROW_S *row = FindRow(kind);
    return row ? row->hasTimer : 0;
}

// 'name' must have room for RSVP_HEALTHERR_NAME_SIZE characters. It is left as it was for an
// unknown kind, so the caller should hand in an empty string.
void RSVP_GetOrluHealthErrTableOrluTypeName(uint32_t kind, char *name, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({name, local}))
        return;
    if (const RSVP_HEALTHERR_ROW_S *row = FindRow(kind))
        snprintf_truncated_s(name, RSVP_HEALTHERR_NAME_SIZE, "[%s]", row->name);
}

// Storing

RSVP_ORLU_HEALTH_ERROR_NODE_S *RSVP_CreateOrluHealthErrTreeNode(const uint32_t *kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({kind, local}))
        return nullptr;
    auto *node = RSVP_New<RSVP_ORLU_HEALTH_ERROR_NODE_S>(RSVP_MEM_LOG, local);
    if (RSVP_AnyNull({node}))
        return nullptr;
    // The kind is the key of the tree, so it has to be set before the insertion; the list is
    // prepared first as well, so that no node without a usable list can be found in the tree.
    node->kind = *kind;
    RSVP_LIST_INIT(node->detailList, listNode);
    RSVP_TreeInsert(local->maintain.healthErrorTree, node);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "ORLU_HEALTH : Create a RSVP_ORLU_HEALTH_ERROR_NODE_S.(OrluType=%u)", *kind);
    return node;
}

// Returns a detail that belongs to no list yet; the caller has to link it. The text is formatted
// before the detail is allocated, so that a kind without a text costs no node.
RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *RSVP_CreateOrluHealthErrDetailListNode(const void *info, const uint32_t *kind,
                                                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, local}))
        return nullptr;
    char *text = RSVP_NewArray<char>(RSVP_MEM_SIGNAL, RSVP_HEALTHERR_TEXT_SIZE, local);
    if (RSVP_AnyNull({text}))
        return nullptr;
    uint32_t length = 0;
    RSVP_GetOrluHealthErrTableFunc(info, kind, text, &length, local);
    // A length of 0 means that no text was written, which is a quiet end. Only a failed allocation
    // after a successful text raises the assertion. In both cases the text buffer is still owned
    // here and is freed.
    auto *detail = length != 0 ? RSVP_New<RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S>(RSVP_MEM_LOG, local) : nullptr;
    if (!detail) {
        if (length != 0)
            RSVP_ASSERT("no memory for a health error");
        RSVP_Free(&text, local);
        return nullptr;
    }
    ZIB_GMT_SystimeGet(&detail->time);
    detail->text = text;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "ORLU_HEALTH : Create a RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S.(OrluType=%u)", *kind);
    return detail;
}

// The count belongs to the newest detail, as that is the one whose line was logged last and is
// formatted by RSVP_GetLastOrluHealthExceptionInfo.
void RSVP_IncOrluHealthErrDetailNodeSuppressedNum(RSVP_ORLU_HEALTH_ERROR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, local}))
        return;
    // The list may be empty although the timer runs, because the timer is started before the
    // detail is created and that creation can fail.
    RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *newest = RSVP_ListLast(node->detailList);
    if (!newest)
        return;
    RSVP_CountUp(newest->suppressed);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "ORLU_HEALTH : The Timer Is Not NULL Suppressed Num[%u]", newest->suppressed);
}

static void DropOldDetails(RSVP_ORLU_HEALTH_ERROR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    // The newest are at the end, so the oldest go first. With a limit of 2, a third event pushes
    // out the first one.
    while (RSVP_ListSize(node->detailList) > kMostDetails) {
        RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *oldest = RSVP_ListFirst(node->detailList);
        RSVP_TRACE(RSVP_DBG_PKTCAP,
                   "ORLU_HEALTH : Delete a RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S.(ExceptionOrlu=%s, Type=%u)",
                   oldest->text, node->kind);
        RSVP_ListRemove(node->detailList, oldest);
        // The text is an allocation of its own and is reached only through the detail, so it is
        // freed before it. The trace above also needs it intact.
        RSVP_Free(&oldest->text, local);
        RSVP_Free(&oldest, local);
    }
}

// Example for RSVP_HEALTHERR_LSP_LIMIT, which has a timer: the first event creates the node,
// starts the timer, stores a detail and logs it. A second event while logTimer is set only raises
// the suppressed count of that detail to 1 more. RSVP_HEALTHERR_FLOWCTL_LSC_TOTAL has no timer, so
// its events do not start one and each is stored and logged.
void RSVP_StoreOrluHealthErrorInfo(const void *info, const uint32_t *kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, kind, local}))
        return;
    // With the command closed the event is dropped before a node, a timer or a count comes into
    // being.
    if (RSVP_ORLU_HealthCmdIsOpen(local) != 1) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "ORLU_HEALTH : Cannot Store orluHealthErrorInfo.");
        return;
    }
    RSVP_ORLU_HEALTH_ERROR_NODE_S *node = RSVP_TreeFind(local->maintain.healthErrorTree, *kind);
    if (!node)
        node = RSVP_CreateOrluHealthErrTreeNode(kind, local);
    if (!node)
        return;
    if (node->logTimer != 0) {
        RSVP_IncOrluHealthErrDetailNodeSuppressedNum(node, local);
        return;
    }

    if (RSVP_GetOrluHealthErrTableIfCreateTimer(*kind, local) != 0)
        RSVP_StartOrluHealthLogTimer(kind, local);
    // For a kind without a text this returns null, and the node stays in the tree without a new
    // detail or log line.
    RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *detail = RSVP_CreateOrluHealthErrDetailListNode(info, kind, local);
    if (!detail)
        return;
    RSVP_ListPushBack(node->detailList, detail);
    // Trimming comes after the append and removes from the front, so the new detail survives and
    // is the one logged next.
    DropOldDetails(node, local);
    RSVP_RecordOrluHealthLog(node, local);
}

void RSVP_CreateAndStoreOrluHealthErrInfo(const void *info, uint32_t kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "The %u num reach the limit.", kind);
    RSVP_StoreOrluHealthErrorInfo(info, &kind, local);
}

// Three forms. Without a timer nothing is ever suppressed and the text stands alone. The text of
// FLOWCTL_LSC_OCCUR is a finished sentence, so the count gets its own parentheses. The others end
// inside an open one: "(UpperLimitValue=500" with three suppressed events becomes
// "(UpperLimitValue=500, SuppressedNum=3)".
void RSVP_GetOrluHealthExceptionInfo(const RSVP_ORLU_HEALTH_ERROR_NODE_S *node,
                                     const RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *detail, char *text, uint32_t size,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_GetOrluHealthErrTableIfCreateTimer(node->kind, local) == 0)
        snprintf_truncated_s(text, size, "%s", detail->text);
    else if (node->kind == RSVP_HEALTHERR_FLOWCTL_LSC_OCCUR)
        snprintf_truncated_s(text, size, "%s(SuppressedNum=%u)", detail->text, detail->suppressed);
    else
        snprintf_truncated_s(text, size, "%s, SuppressedNum=%u)", detail->text, detail->suppressed);
}

void RSVP_GetLastOrluHealthExceptionInfo(const RSVP_ORLU_HEALTH_ERROR_NODE_S *node, char *text, uint32_t size,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, text, local}))
        return;
    if (const RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *newest = RSVP_ListLast(node->detailList))
        RSVP_GetOrluHealthExceptionInfo(node, newest, text, size, local);
    else
        RSVP_TRACE(RSVP_DBG_PKTCAP, "Get Last Orlu Health Exception Info : The Error Detail List Is NULL");
}

void RSVP_RecordOrluHealthLog(RSVP_ORLU_HEALTH_ERROR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, local}))
        return;
    // Both buffers start empty because the two functions leave them alone when there is no detail
    // or no row. The line is then shorter, but never built from uninitialised memory.
    char text[RSVP_HEALTHERR_TEXT_SIZE] = {};
    char name[RSVP_HEALTHERR_NAME_SIZE] = {};
    RSVP_GetLastOrluHealthExceptionInfo(node, text, sizeof(text), local);
    RSVP_GetOrluHealthErrTableOrluTypeName(node->kind, name, local);
    SSP_DiagLog(local->RsvpCid, kDiagHealthError, "%s%s", name, text);
}

void RSVP_DestroyOrluHealthExceptionInfo(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_FreeAll(local->maintain.healthErrorTree, local, [local](RSVP_ORLU_HEALTH_ERROR_NODE_S *node) {
        // The timer is stopped while the node still exists, since its kind is what identifies the
        // timer. The details go next, each giving up its text first.
        RSVP_StopOrluHealthLogTimer(&node->kind, local);
        RSVP_FreeAll(node->detailList, local,
                     [local](RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *detail) { RSVP_Free(&detail->text, local); });
    });
}
