// A transit or egress router keeps the RRO of an LSP that goes down, as text, so that the diagnostic log can tell where
// the LSP ran. basic/maintain/rsvp_bas_event_log writes the records out.
#include "core/lsp/rsvp_cor_lsp_path.h"

#include <cstdio>
#include <cstring>

#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/maintain/rsvp_bas_names.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_maintain.h"
#include "platform/number.h"

static constexpr RSVP_SOURCE_S kSource{1152, "rsvp_cor_lsp_path"};

static constexpr uint32_t kTextSize = 1024;
static constexpr uint32_t kMaxRecords = 100; // in one period of the timer

bool RSVP_AppendRouteItem(char *text, uint32_t size, uint32_t value, bool isAddress)
{
    char item[sizeof("255.255.255.255")];
    if (isAddress)
        QOD_IpAddrToStr(value, item);
    else
        snprintf(item, sizeof(item), "%u", value);
    size_t used = strlen(text);
    size_t length = strlen(item);
    if (used + length + 1 >= size)
        return false;
    memcpy(text + used, item, length);
    memcpy(text + used + length, " ", sizeof(" "));
    return true;
}

uint32_t RSVP_RroToString(RSVP_PSB_S *psb, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, text, local}))
        return RSVP_ERR;
    RSVP_RRO_ENTRY_S *entries = nullptr;
    uint32_t count = 0;
    RSVP_GetWholeRro(&entries, &count, psb, local);
    if (!entries)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "Start Rro info To String, path rro num:%u.\n", count);
    for (uint32_t i = 0; i < count; i++) {
        const RSVP_RRO_ENTRY_S &entry = entries[i];
        if (entry.type == RSVP_SUBOBJ_SRLG) // neither a hop nor a label
            continue;
        RSVP_TRACE(RSVP_DBG_EVENT, "Start Rro info To String, rro ucType:%u,rro stRroIPAddr:0x%x,rro uiLabel:%u,.\n",
                   entry.type, entry.address, entry.label);
        bool isAddress = entry.type == RSVP_SUBOBJ_IPV4;
        if (!RSVP_AppendRouteItem(text, size, isAddress ? entry.address : entry.label, isAddress))
            break;
    }
    RSVP_Free(&entries, local);
    return RSVP_OK;
}

RSVP_LSP_DOWN_PATH_LOG_S *RSVP_CreateLspPathLogNode(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return nullptr;
    auto *record = RSVP_New<RSVP_LSP_DOWN_PATH_LOG_S>(RSVP_MEM_LOG, local);
    if (!record)
        return nullptr;
    record->pathText = RSVP_NewArray<char>(RSVP_MEM_SIGNAL, kTextSize, local);
    if (!record->pathText) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Record DownPath MemAlloc Failed!\r\n");
        RSVP_Free(&record, local);
        return nullptr;
    }
    RSVP_RroToString(psb, record->pathText, kTextSize, local);
    record->role = psb->LsrRole;
    record->leafKey = psb->leafKey;
    return record;
}

void RSVP_DeleteLogLspDownPathListNode(void *record)
{
    auto *node = static_cast<RSVP_LSP_DOWN_PATH_LOG_S *>(record);
    if (!node)
        return;
    RSVP_Free(&node->pathText, nullptr);
    RSVP_Free(&node, nullptr);
}

uint32_t RSVP_CheckLspPathLogAlreadyExist(const RSVP_LSP_DOWN_PATH_LOG_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return 0;
    for (const RSVP_LSP_DOWN_PATH_LOG_S &kept : local->maintain.lspDownPathList)
        if (RSVP_CompareS2LLeafKey(&kept.leafKey, &record->leafKey) == 0 && kept.role == record->role &&
            strcmp(kept.pathText, record->pathText) == 0)
            return 1;
    return 0;
}

void RSVP_RecordLspPathWhenPsbDown(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_RecordLspPathWhenPsbDown\r\n");
    if (RSVP_IsIngress(psb) || RSVP_IsP2mp(psb) || !RSVP_IsFullyConnected(psb) || (!psb->pathRro && !psb->resvRro))
        return;
    auto &records = local->maintain.lspDownPathList;
    if (RSVP_StartLspDownLogTimer(local) != RSVP_OK || RSVP_SListSize(records) >= kMaxRecords)
        return;
    if (RSVP_LSP_DOWN_PATH_LOG_S *record = RSVP_CreateLspPathLogNode(psb, local))
        RSVP_SListPushBack(records, record);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "create lsp path log node Failed!\r\n");
}
