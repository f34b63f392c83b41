#include "basic/cspf/rsvp_bas_cspf_reorder.h"

#include <algorithm>
#include <utility>

#include "basic/cspf/rsvp_bas_cspf.h"
#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/display/rsvp_bas_smp.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_psb.h"
#include "platform/config.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1003, "rsvp_bas_cspf_reorder"};

// Requests

void RSVP_InitRROReorderCB(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, local}))
        return;
    RSVP_FreeRroInfo(&request->result);
    request->request = nullptr;
    request->response = nullptr;
    request->continued = nullptr;
    request->sequence = 0;
    request->descriptor = 0;
}

void RSVP_RemoveRROReorderInfo(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "RRO reorder Result need to free receive msg");
    RSVP_StopTimer(&request->timer, local);
    RSVP_TreeRemove(local->cspf.rroReorderTree, request);
    RSVP_InitRROReorderCB(request, local);
    RSVP_Free(&request, local);
}

static uint32_t Keep(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_TreeInsert(local->cspf.rroReorderTree, request))
        return RSVP_ASSERT("display %u waits already", request->sequence);
    if (RSVP_CreateRROReorderTimer(request, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TreeRemove(local->cspf.rroReorderTree, request);
    return RSVP_ERR;
}

uint32_t RSVP_SaveRROCalcInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_RRO_REORDER_CB_S &current = local->cspf.currRroReorder;
    uint8_t *copy = std::exchange(current.request, nullptr);
    psb->rroReorderKey = local->cspf.rroReorderSeq++;
    auto *request = RSVP_New<RSVP_RRO_REORDER_CB_S>(RSVP_MEM_SIGNAL, local);
    if (!request) {
        DMS_MsgFree(copy);
        return RSVP_FAIL("malloc for cspf RRO calc failed");
    }
    *request = {.sequence = psb->rroReorderKey,
                .request = copy,
                .requesterCid = current.requesterCid,
                .response = current.response,
                .recordsPerAnswer = current.recordsPerAnswer};
    if (Keep(request, local) == RSVP_OK)
        return RSVP_OK;
    DMS_MsgFree(copy);
    RSVP_Free(&request, local);
    return RSVP_ERR;
}

uint32_t RSVP_TriggerCspfRROReorder(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (uint32_t ret = RSVP_SaveRROCalcInfo(psb, local); ret != RSVP_OK)
        return RSVP_FAIL("Save RRO calc node failed(ErrCode = %u).\r\n", ret);
    if (!local->peers.cspf.inst || local->peers.cspf.status != RSVP_PEER_AVAILABLE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The cspf is not ready, RRO reorder is not available.");
        RSVP_GiveUpCspfRequest({.service = RSVP_CSPF_SERVICE_RRO_REORDER, .key = psb->leafKey}, psb, local);
        return RSVP_OK;
    }
    uint32_t ret = RSVP_SendMsgToCspf(RSVP_TECI_QUERY_ROUTE, psb, RSVP_CSPF_SERVICE_RRO_REORDER, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Send msg to CSPF failed(ErrCode = %u).\r\n", ret);
}

// Answers

void RSVP_ComposeRROReorderByCspfandRro(RSVP_RRO_INFO_S *result, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                        const RSVP_RRO_ENTRY_S *recorded, uint32_t recordedCount,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({result, answer, recorded, local}))
        return;
    const RSVP_RRO_ENTRY_S *end = recorded + recordedCount;
    uint32_t labelsLeft = RSVP_GetLabelNumInRRO(recorded, recordedCount, local);
    result->count = 0;
    for (uint32_t i = 0; i < answer->hopCount; i++) {
        const RSVP_CSPF_HOP_S &hop = answer->hops[i];
        RSVP_TRACE(RSVP_DBG_EVENT, "Hop %u info:0x%x", i, hop.address);
        const RSVP_RRO_ENTRY_S *known = std::find_if(recorded, end, [&hop](const RSVP_RRO_ENTRY_S &entry) {
            return entry.type == RSVP_SUBOBJ_IPV4 && entry.address == hop.address;
        });
        const uint8_t ownFlags = hop.incomingType == RSVP_CSPF_HOP_INCOMING ? uint8_t{RSVP_RRO_INCOMING} : uint8_t{0};
        result->entries[result->count++] = {
            .type = RSVP_SUBOBJ_IPV4, .flags = known != end ? known->flags : ownFlags, .address = hop.address};
        if (labelsLeft == 0 || end - known < 2 || known[1].type != RSVP_SUBOBJ_LABEL)
            continue;
        labelsLeft--;
        result->entries[result->count++] = known[1];
        RSVP_TRACE(RSVP_DBG_EVENT, "Add label info:%u", known[1].label);
    }
}

// Null when memory is short.
static RSVP_RRO_INFO_S *NewResult(const RSVP_CSPF_ROUTE_RSP_S *answer, const RSVP_RRO_ENTRY_S *recorded, uint32_t count,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (answer->hopCount != 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Use CSPF RRO reorder hop.");
        const uint32_t room = answer->hopCount + RSVP_GetLabelNumInRRO(recorded, count, local);
        auto *result = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, room, local);
        if (result)
            RSVP_ComposeRROReorderByCspfandRro(result, answer, recorded, count, local);
        return result;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Cspf compute failed, use RSVP local RRO.");
    auto *result = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
    if (result && RSVP_CopyRroNodes(result->entries, recorded, count, local) != RSVP_OK) // it may outlive the PSB
        RSVP_FreeRroInfo(&result);
    return result;
}

uint32_t RSVP_CopyRROReorderResult2Local(RSVP_RRO_REORDER_CB_S *request, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                         RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, answer, psb, local}))
        return RSVP_ERR;
    request->descriptor = static_cast<uint32_t>(answer->result);
    if (!psb->pathRro && !psb->resvRro)
        return RSVP_FAIL("Psb RRO error.");

    RSVP_RRO_ENTRY_S *recorded = nullptr;
    uint32_t count = 0;
    RSVP_GetWholeRro(&recorded, &count, psb, local);
    RSVP_FreeRroInfo(&request->result);
    request->result = recorded ? NewResult(answer, recorded, count, local) : nullptr;
    RSVP_Free(&recorded, local);
    if (request->result)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Copy RRO Reorder Result to Local: memalloc fail for erhop \r\n");
    return RSVP_NO_MEMORY;
}

uint32_t RSVP_ProcRROReorderResult(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, answer, local}))
        return RSVP_ERR;
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(key, local);
    if (!psb) {
        RSVP_TRACE(RSVP_DBG_FRR, "Failed to get psb from cspf RRO reorder msg!");
        return RSVP_ERR;
    }
    RSVP_RRO_REORDER_CB_S *request = RSVP_TreeFind(local->cspf.rroReorderTree, answer->reorderKey);
    if (!request) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Receive RRO Reoder result but can not find node in tree, SeqNum=%u",
                   answer->reorderKey);
        return RSVP_OK;
    }
    if (!request->request || !request->response ||
        RSVP_CopyRROReorderResult2Local(request, answer, psb, local) != RSVP_OK)
        return RSVP_OK; // it has been answered, or its timer will
    if (CMF_AddQueryRec(&request->response, RSVP_OK) != RSVP_OK)
        return RSVP_FAIL("add query rec fail");
    return RSVP_FillRROReorderResult(request, psb, nullptr, local);
}
