#include "basic/capture/rsvp_bas_pktcap_cause.h"

#include <algorithm>
#include <iterator>

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/capture/rsvp_bas_pktcap_log.h"
#include "basic/distributed/rsvp_bas_dix_cause.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_orlu.h"

static constexpr RSVP_SOURCE_S kSource{1149, "rsvp_bas_pktcap_cause"};

uint32_t RSVP_GetCapResultBaseValue(const RSVP_CAP_PKT_ENTRY_S *capture, uint32_t *base, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capture, base, local}))
        return RSVP_ERR;
    const RSVP_CAP_PKT_KEY_S &key = capture->stKey;
    *base = uint32_t{key.ucMsgType} << RSVP_CAPRESULT_MSG_SHIFT;
    if (key.ucDirection == RSVP_CAPDIR_SEND)
        *base |= RSVP_CAPRESULT_SENT;
    return RSVP_OK;
}

// A discarded packet says more than a processed one. That nothing came, or too much, counts when it is said last.
static bool IsBetter(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, uint32_t found)
{
    constexpr uint32_t kSentPath = RSVP_CAPRESULT_SENT | uint32_t{RSVP_CAPMSG_PATH} << RSVP_CAPRESULT_MSG_SHIFT;
    const uint32_t current = timeOut->uiResult;
    const bool hasLeft = timeOut->stKey.ucType == RSVP_CAPTIMEOUT_CREATE && timeOut->uiResultBase == kSentPath &&
                         current == RSVP_CAPRESULT_PROCESSED; // then what came back matters
    return hasLeft || current == RSVP_CAPRESULT_NONE || (found < current && found <= RSVP_CAPRESULT_PROCESSED) ||
           (found > current && found >= RSVP_CAPRESULT_NOTHING);
}

uint32_t RSVP_DecideTimeOutCapPktResult(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, const RSVP_CAP_PKT_ENTRY_S *capture,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timeOut, capture, local}))
        return RSVP_ERR;
    if (capture->uiResult == RSVP_CAPRESULT_NONE || !IsBetter(timeOut, capture->uiResult))
        return RSVP_OK;
    timeOut->uiResult = capture->uiResult;
    std::copy(std::begin(capture->auiSockResult), std::end(capture->auiSockResult), timeOut->auiSockResult);
    std::copy(std::begin(capture->astPktTime), std::end(capture->astPktTime), timeOut->astPktTime);
    return RSVP_GetCapResultBaseValue(capture, &timeOut->uiResultBase, local);
}

uint32_t RSVP_SendCapPktResultToIngress(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, const RSVP_S2L_LEAF_KEY_S *lsp,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timeOut, lsp, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP,
               "RSVP send cappkt result: TimeOutKey: " RSVP_CAP_TIMEOUT_FMT "LspIn[%x]LspSs[%u]LspId[%u]",
               RSVP_CAP_TIMEOUT_ARGS(timeOut->stKey), lsp->sender, lsp->tunnelId, lsp->lspId);
    RSVP_ROOT_CAUSE_S cause{
        .kind = timeOut->uiCause,
        .isFlap = timeOut->uiCause != RSVP_CAUSE_CREATE_TIMEOUT,
        .lsrId = local->LsrId,
        .time = timeOut->stTimeOutSysTime,
        .address = timeOut->uiRemoteAddr,
        .key = *lsp,
    };
    cause.capture = {timeOut->uiResult,         timeOut->uiMaxStayTime,    timeOut->auiSockResult[0],
                     timeOut->auiSockResult[1], timeOut->auiSockResult[2], timeOut->ucRecentErrPkt};
    std::copy(std::begin(timeOut->astPktTime), std::end(timeOut->astPktTime), cause.capture.times);
    RSVP_RecordOrluLog(&cause, local);
    return RSVP_DeliverRootCause(&cause, lsp->tunnelExtId == local->LsrId, local);
}

uint32_t RSVP_SendCapPktResultForTimeOutEntry(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timeOut, local}))
        return RSVP_ERR;
    if (timeOut->uiResult == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp cap pkt timeout has no result.");
        return RSVP_OK;
    }
    if (timeOut->uiCause == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp cap pkt has no timeout error value.");
        return RSVP_OK;
    }
    if (timeOut->stKey.ucType != RSVP_CAPTIMEOUT_HELLO)
        return RSVP_SendCapPktResultToIngress(timeOut, &timeOut->stKey.unKey.stLspKey, local);
    for (uint32_t i = 0; i < timeOut->uiLspKeyNum; i++)
        RSVP_SendCapPktResultToIngress(timeOut, &timeOut->pstLspKeys[i], local);
    return RSVP_OK;
}
