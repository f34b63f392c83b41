#include "core/path/rsvp_cor_ptear_diag.h"

#include "basic/distributed/rsvp_bas_dix_cause.h"
#include "basic/distributed/rsvp_bas_dix_encode.h"
#include "basic/distributed/rsvp_bas_dix_send.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_type_route.h"
#include "platform/calendar.h"

static constexpr RSVP_SOURCE_S kSource{1087, "rsvp_cor_ptear_diag"};

static uint32_t *NewChain(const RSVP_RRO_ENTRY_S *upstream, uint32_t upstreamCount, const RSVP_PSB_S *psb,
                          uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    auto *chain = RSVP_NewArray<uint32_t>(RSVP_MEM_LOG, upstreamCount + 2, local);
    if (!chain)
        return nullptr;
    for (uint32_t i = 0; i < upstreamCount; i++)
        chain[i] = upstream[i].address;
    const RSVP_NBR_S *downNbr = RSVP_GetNextHopNbrByPsb(psb, local);
    chain[upstreamCount] = local->LsrId;
    chain[upstreamCount + 1] = downNbr ? downNbr->key.nbrAddr : 0;
    *count = upstreamCount + 2;
    return chain;
}

uint32_t *RSVP_GetRroChain(RSVP_PSB_S *psb, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, count, local}))
        return nullptr;
    RSVP_TRACE(RSVP_DBG_EVENT, "Get RroHop In Path");
    if (RSVP_IsIngress(psb))
        return NewChain(nullptr, 0, psb, count, local);

    RSVP_RRO_ENTRY_S *hops = nullptr;
    uint32_t hopCount = 0;
    RSVP_GetWholeRro(&hops, &hopCount, psb, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Psb Rro Hop Num[%u]", hopCount);
    uint32_t *chain = nullptr;
    for (uint32_t i = 0; hops && i < hopCount; i++) {
        RSVP_TRACE(RSVP_DBG_EVENT, "RroHop In Path: Index[%u] type[%u] IpAddr[0x%x] Local LsrID[%u]", i + 1,
                   hops[i].type, hops[i].address, local->LsrId);
        if (hops[i].type == RSVP_SUBOBJ_IPV4 && RSVP_IsLocalAddr(hops[i].address, local)) {
            chain = NewChain(hops, i, psb, count, local);
            break;
        }
    }
    RSVP_Free(&hops, local);
    return chain;
}

static void ReportToTem(const RSVP_PSB_S *psb, const uint32_t *chain, uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    enum : uint8_t { NEVER_UP = 0, UP = 2, WAS_UP = 3 };
    uint8_t state = RSVP_IsFullyConnected(psb) ? UP : psb->upTime != 0 ? WAS_UP : NEVER_UP;
    const RSVP_DIAG_LSP_STATE_S lsp{local->LsrId, RSVP_LSR_INGRESS, state};
    Systime now{};
    QOD_SystimeGet(&now);
    RSVP_ROOT_CAUSE_S cause{};
    if (RSVP_FillRootCauseForDiagRroMsg(&cause, &now, &lsp, chain, count, local) != RSVP_OK)
        return;
    cause.key = psb->leafKey;
    RSVP_ReportRootCause(&cause, local);
    RSVP_FreeRootCause(&cause, local);
}

static void ReportToIngress(const RSVP_PSB_S *psb, const uint32_t *chain, uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    uint32_t length = 0;
    uint8_t *report = RSVP_EncodeDiagRroHopDixMsg(psb, chain, count, &length, local);
    if (!report)
        return;
    const RSVP_DIX_PEER_KEY_S ingress{psb->leafKey.sender, psb->leafKey.sender};
    RSVP_SendDiagInfoToPeer(&ingress, &psb->leafKey, report, length, local);
    RSVP_Free(&report, local);
}

void RSVP_TryToSendDiagnose(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kYoungestSec = 30;
    constexpr uint32_t kOldestSec = 750;
    if (RSVP_AnyNull({psb, local}))
        return;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Try To Send Diagnose In[0x%x] Eg[0x%x] TunnelID[%u] LspID[%u] ExtId[0x%x] Role[%u] LsrId[0x%x]",
               key.sender, key.destination, key.tunnelId, key.lspId, key.tunnelExtId, psb->LsrRole, local->LsrId);
    if ((psb->OrluAbility & RSVP_ORLU_DIAGNOSING) == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Diagnosing Flag: [%u]", psb->OrluAbility);
        return;
    }
    uint32_t age = QOD_SecondNow() - psb->createSecond;
    if (age < kYoungestSec || age > kOldestSec) {
        RSVP_TRACE(RSVP_DBG_EVENT, "psb exist timer: [%u]", age);
        return;
    }
    uint32_t count = 0;
    uint32_t *chain = RSVP_GetRroChain(psb, &count, local);
    if (!chain)
        return;
    if (RSVP_IsIngress(psb))
        ReportToTem(psb, chain, count, local);
    else
        ReportToIngress(psb, chain, count, local);
    RSVP_Free(&chain, local);
}
