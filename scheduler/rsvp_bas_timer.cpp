#include "scheduler/rsvp_bas_timer.h"

#include <algorithm>

#include "basic/capture/rsvp_bas_pktcap_event.h"
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/model/rsvp_bas_tool.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/intake/rsvp_cor_cache.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_bfd.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_reorder.h"
#include "platform/timer.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "scheduler/rsvp_sch_timer.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer"};

// One and a half refresh periods: so long before its end a time-out is announced, for the capture of packets.
uint64_t RSVP_PreWarningMs(uint32_t refreshMs)
{
    return uint64_t{refreshMs} + refreshMs / 2;
}

// Timers of the instance

static constexpr RSVP_TIMER_DEF_S kGlobalRefreshTimer{.slot = RSVP_TIMER_GLOBAL_REFRESH,
                                                      .isPeriodic = true,
                                                      .ifRunning = RSVP_TIMER_REFRESH,
                                                      .option = RSVP_TIMER_OPTION_NONE,
                                                      .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_StartGlobalRefreshTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    uint32_t ms = local->intake.CurrRefrIntv;
    uint32_t ret = RSVP_StartTimer(&local->intake.globalRefreshTimer, kGlobalRefreshTimer, {ms}, local);
    if (ret == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_TIMER, "Global refresh timer(current refresh interval:%d) create unsuccessfully.\r\n", ms);
    RSVP_CountUp(local->intake.refreshTimerFail);
    return ret;
}

static constexpr RSVP_TIMER_DEF_S kSoftStateRefreshTimer{
    .slot = RSVP_TIMER_SOFT_STATE_REFRESH,
    .ms = 86400000,
    .isPeriodic = true,
    .refused = "RSVP_SREFR: RSVP create global soft state refresh timer failed(TimeInterval = 86400000)."};

uint32_t RSVP_StartSoftStateRefreshTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (RSVP_IsSlave(local)) {
        RSVP_TRACE(RSVP_DBG_TIMER, "RSVP_SREFR: slave not start refresh time.");
        return RSVP_OK;
    }
    return RSVP_StartTimer(&local->lsp.softStateRefreshTimer, kSoftStateRefreshTimer, local);
}

void RSVP_StopSoftStateRefreshTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || local->lsp.softStateRefreshTimer == 0)
        return;
    if (RSVP_StopTimer(&local->lsp.softStateRefreshTimer, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_SREFR: delete soft state timer falied.");
}

static constexpr RSVP_TIMER_DEF_S kGlobalPulseTimer{
    .slot = RSVP_TIMER_GLOBAL_PULSE, .isPeriodic = true, .option = RSVP_TIMER_OPTION_PULSE};

void RSVP_StartGlobalPulseTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if (local->reliable.pulseTimer != 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "Flowctl check timer with Socket exists.");
    RSVP_StartTimer(&local->reliable.pulseTimer, kGlobalPulseTimer, {local->reliable.pulseInterval}, local);
}

static constexpr RSVP_TIMER_DEF_S kTokenExceedTimer{
    .slot = RSVP_TIMER_TOKEN_EXCEED, .ms = 600000, .refused = "token exceed timer create failed.\r\n"};

uint32_t RSVP_BeginTokenExceedPeriod(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimer(&local->lsp.tokenExceedTimer, kTokenExceedTimer, local);
}

void RSVP_StartTokenExceedTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || local->lsp.tokenExceed != 1 || local->lsp.tokenExceedTimer != 0)
        return;
    RSVP_TRACE(RSVP_DBG_TIMER, "Create token exceed timer when innor smooth.\r\n");
    RSVP_BeginTokenExceedPeriod(local);
}

static constexpr RSVP_TIMER_DEF_S kPromptPrimaryTimer{.slot = RSVP_TIMER_PROMPT_PRIMARY,
                                                      .ifRunning = RSVP_TIMER_REFRESH};

void RSVP_StartPromtPrimaryGlobalDelayTimer(RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint64_t kMsPerPsb = 20;
    static constexpr uint64_t kMostMs = 300000;
    if (RSVP_AnyNull({local}))
        return;
    auto ms = static_cast<uint32_t>(std::min(kMsPerPsb * local->model.PsbCount, kMostMs));
    RSVP_TRACE(RSVP_DBG_EVENT, "Start Promt Primary Global Delay Timer[Delaytime:%u].", ms);
    RSVP_StartTimer(&local->peers.promptPrimaryTimer, kPromptPrimaryTimer, {ms}, local);
}

uint32_t RSVP_ProcGlogalProptPriDelayTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->peers.promptPrimaryTimer = 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "Promt Primary Global Delay time out");
    return RSVP_OK;
}

static constexpr RSVP_TIMER_DEF_S kBlackGapTimer{.slot = RSVP_TIMER_BLACK_GAP, .ms = 30000};

uint32_t RSVP_CreateBlackGapTimer(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : RSVP_StartTimer(&local->hello.blackGapTimer, kBlackGapTimer, local);
}

uint32_t RSVP_ProcBlackGapTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->hello.blackGapTimer = 0;
    return RSVP_OK;
}

static constexpr RSVP_TIMER_DEF_S kRmApplyTimer{
    .slot = RSVP_TIMER_RM_APPLY, .ms = 1000, .refused = "Fail to create RM apply service timer\r\n"};

uint32_t RSVP_CreateRmApplyServiceTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->route.applyTimer != 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "Timer exists when create apply service timer.\r\n");
    return RSVP_StartTimer(&local->route.applyTimer, kRmApplyTimer, local);
}

static constexpr RSVP_TIMER_DEF_S kSocketRegisterTimer{
    .slot = RSVP_TIMER_SOCKET_REGISTER, .ms = 2000, .refused = "Failed to create socket register timer."};

uint32_t RSVP_StartSocketRegisterTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->socket.sockRegisterTimer != 0)
        return RSVP_ASSERT("socket register timer runs already");
    return RSVP_StartTimer(&local->socket.sockRegisterTimer, kSocketRegisterTimer, local);
}

uint32_t RSVP_ProcSocketRegisterTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->socket.sockRegisterTimer == 0)
        return RSVP_OK;
    local->socket.sockRegisterTimer = 0;
    uint32_t ret = RSVP_HA_Rsvp0SocketRegister(local);
    if (ret == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Failed to handle socket register timer[uiRet = %u].", ret);
    return RSVP_StartSocketRegisterTimer(local);
}

uint32_t RSVP_ProcQueryTEDBVersionTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : RSVP_QueryTEDBVersion(local);
}

// Path state blocks

#define LEAF_FMT "lsp(destAdr:0x%x, srcAdr:0x%x, tunlId:%d, lspId:%d LeafAddr:0x%x)"
#define LEAF_ARGS(key) (key).destination, (key).sender, (key).tunnelId, (key).lspId, (key).subLsp.leafDest
#define LSP_FMT "lsp(dest addr:0x%x, src addr:0x%x, tunnel id:%d, lsp id:%d)"
#define LSP_ARGS(key) (key).destination, (key).sender, (key).tunnelId, (key).lspId

// How long an ingress waits for its LSP: the more LSPs there are, the longer.
static uint32_t IngressReportMs(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kPsbsPerMinute = 5000;
    static constexpr uint32_t kMinuteMs = 60000;
    static constexpr uint32_t kSpreadMs = 30000;
    static constexpr uint32_t kGmplsMs = 900000;
    uint64_t psbs = uint64_t{local->model.PsbCount} + local->model.p2mpPsbCount;
    uint64_t ms = (psbs / kPsbsPerMinute + 1) * kMinuteMs + RSVP_Random(kSpreadMs);
    if ((psb->leafKey.flags & RSVP_SESSION_GMPLS) != 0)
        ms += kGmplsMs;
    return RSVP_PeriodMs(ms);
}

static constexpr RSVP_TIMER_DEF_S kIngressReportTimer{.slot = RSVP_TIMER_INGRESS_REPORT, .refused = RSVP_CALLER_LOGS};
static constexpr RSVP_TIMER_DEF_S kPreCaptureTimer{.slot = RSVP_TIMER_PRE_CAPTURE, .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_StartIngressReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kCaptureMs = 10000; // time that a capture needs at least to begin
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (psb->ingressReportTimer != 0)
        return RSVP_OK;

    uint32_t ms = IngressReportMs(psb, local);
    const RSVP_TIMER_DEF_S *def = &kIngressReportTimer;
    if (RSVP_IsDiagnosingThisLsp(psb, nullptr, local) != 0) {
        uint64_t warningMs = RSVP_PreWarningMs(local->intake.CurrRefrIntv);
        if (warningMs + kCaptureMs < ms) {
            def = &kPreCaptureTimer;
            ms -= static_cast<uint32_t>(warningMs);
        } else {
            RSVP_ProcCreatePreTimeOutForCapPkt(psb, local);
        }
    }
    uint32_t ret = RSVP_StartRecordTimer(&psb->ingressReportTimer, *def, {ms}, psb, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, LEAF_FMT " fail to create IngressRetran timer\r\n", LEAF_ARGS(psb->leafKey));
    RSVP_TRACE(RSVP_DBG_TIMER, LEAF_FMT " create Ingress Report timer.", LEAF_ARGS(psb->leafKey));
    return ret;
}

uint32_t RSVP_ProcPreCapPktIngressReportTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto *psb = static_cast<RSVP_PSB_S *>(param);
    RSVP_TRACE(RSVP_DBG_TIMER, "Pre CapPkt ingress report timer " LSP_FMT, LSP_ARGS(psb->leafKey));
    uint32_t ms = RSVP_PeriodMs(RSVP_PreWarningMs(local->intake.CurrRefrIntv));
    psb->ingressReportTimer = 0;
    if (RSVP_StartRecordTimer(&psb->ingressReportTimer, kIngressReportTimer, {ms}, psb, local) == RSVP_OK) {
        RSVP_ProcCreatePreTimeOutForCapPkt(psb, local);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_ERROR, LSP_FMT " fail to create formal ingress report timer:%u.", LSP_ARGS(psb->leafKey), ms);
    return RSVP_TimerDefaultProc(0, RSVP_TIMER_INGRESS_REPORT, psb, local); // as if it had expired
}

void RSVP_StopIngressReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || psb->ingressReportTimer == 0)
        return;
    RSVP_StopRecordTimer(&psb->ingressReportTimer, local); // the block itself is the parameter
    RSVP_ProcStopCreateTimerForCapPkt(psb, local);
}

static constexpr RSVP_TIMER_DEF_S kSoftPreemptTimer{.slot = RSVP_TIMER_SOFT_PREEMPT,
                                                    .area = RSVP_MEM_ACTION,
                                                    .noMemory = "Malloc mem for soft-preemption timer fail.",
                                                    .refused = "Create soft-preemption timer fail."};

uint32_t RSVP_StartSoftPreemptTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (psb->softPreemptTimer != 0)
        RSVP_TRACE(RSVP_DBG_TIMER, "Soft-preemption Timer is already started.");
    uint32_t ret =
        RSVP_StartTimer(&psb->softPreemptTimer, kSoftPreemptTimer, {local->lsp.softPreemptTime}, psb->leafKey, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

void RSVP_StopSoftPreemptTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || psb->softPreemptTimer == 0)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "PSB Delete soft-preemption Timer(" RSVP_LEAF_FMT ")", RSVP_LEAF_ARGS(psb->leafKey));
    RSVP_StopTimer(&psb->softPreemptTimer, local);
}

void RSVP_StopGshutDelTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || psb->shutdownTimer == 0)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "PSB Delete graceful shutdown delete Timer(" RSVP_LEAF_FMT ")",
               RSVP_LEAF_ARGS(psb->leafKey));
    RSVP_StopTimer(&psb->shutdownTimer, local);
}

// Message caches

uint32_t RSVP_StopCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    if (cache->timer == 0)
        return RSVP_OK;
    RSVP_StopRecordTimer(&cache->timer, local); // the cache itself is the parameter
    RSVP_ProcCacheRefreshForCapPkt(cache, local);
    return RSVP_OK;
}

// Neighbours

static constexpr RSVP_TIMER_DEF_S kQueryNodeIdTimer{.slot = RSVP_TIMER_QUERY_NODE_ID,
                                                    .ms = 60000,
                                                    .isPeriodic = true,
                                                    .ifRunning = RSVP_TIMER_REFRESH,
                                                    .option = RSVP_TIMER_OPTION_NONE,
                                                    .noMemory = "malloc memory fail.",
                                                    .refused = "Query NodeId timer create failed.\r\n"};

uint32_t RSVP_CreateQueryNodeIdTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({nbr, local}) ? RSVP_ERR
                                      : RSVP_StartTimer(&nbr->nodeIdQueryTimer, kQueryNodeIdTimer, nbr->key, local);
}

void RSVP_StopGrTimersOnNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return;
    for (TimerId *timer : {&nbr->gr.grPathTimer, &nbr->gr.recoveryPathTimer, &nbr->gr.restartTimer,
                           &nbr->gr.recoveryTimer, &nbr->gr.antiShakeTimer})
        RSVP_StopTimer(timer, local);
}

static constexpr RSVP_TIMER_DEF_S kCleanBfdNbrTimer{.slot = RSVP_TIMER_CLEAN_BFD_NBR,
                                                    .ms = 60000,
                                                    .area = RSVP_MEM_SIGNAL,
                                                    .noMemory = "malloc memory fail.",
                                                    .refused = "Bfd For Rsvp timer create failed.\r\n"};

uint32_t RSVP_CreateBfdForRsvpCleanTimer(RSVP_BFD_TEMP_NBR_S *temp, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({temp, local}) ? RSVP_ERR
                                       : RSVP_StartTimer(&temp->cleanTimer, kCleanBfdNbrTimer, temp->key, local);
}

uint32_t RSVP_ProcCleanBfdNbrTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "RSVP Pro Clean Bfd Nbr Timer.");
    auto key = RSVP_TakeTimerParam<RSVP_NBR_KEY_S>(param, local);
    RSVP_BFD_TEMP_NBR_S *temp = RSVP_TreeFind(local->bfd.tempNbrTree, key);
    if (!temp)
        return RSVP_OK;
    RSVP_TreeRemove(local->bfd.tempNbrTree, temp);
    RSVP_Free(&temp, local);
    RSVP_TRACE(RSVP_DBG_TIMER, "RSVP Pro Clean Bfd Nbr Timer del one Nbr.");
    return RSVP_OK;
}

// Sockets

static constexpr RSVP_TIMER_DEF_S kSocketCreateTimer{.slot = RSVP_TIMER_SOCKET_CREATE,
                                                     .ms = 10000,
                                                     .noMemory = "malloc memory failed.",
                                                     .refused = "creat socket delay timer failed."};

uint32_t RSVP_StartSocketDelayCreateTimer(RSVP_SOCKET_CB_S *socket, uint32_t sockHandle, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({socket, local})
               ? RSVP_ERR
               : RSVP_StartTimer(&socket->delayCreateTimer, kSocketCreateTimer, sockHandle, local);
}

void RSVP_StopSocketDelayCreateTimer(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}) || socket->delayCreateTimer == 0)
        return;
    if (RSVP_StopTimer(&socket->delayCreateTimer, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "delete socket delay timer failed.");
}

uint32_t RSVP_ProcSocketDelayCreateTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto sockHandle = RSVP_TakeTimerParam<uint32_t>(param, local);
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(sockHandle, local);
    if (!socket)
        return RSVP_FAIL("Error: When processing create ack msg, can not find socketCb(handle=0x%x).", sockHandle);
    socket->delayCreateTimer = 0;
    if (socket->sockState != RSVP_MSOCK_CREATING) // nobody waits for it any more
        return RSVP_OK;
    if (RSVP_SendMsgToSock(RSVP_SOCK_OP_CREATE, socket, local) == RSVP_OK)
        return RSVP_OK;
    return RSVP_StartSocketDelayCreateTimer(socket, sockHandle, local);
}

// Sessions of the socket service's rate control

static constexpr RSVP_TIMER_DEF_S kInetSessionDeleteTimer{
    .slot = RSVP_TIMER_INET_SESSION_DELETE, .ms = 2000, .area = RSVP_MEM_SIGNAL, .noMemory = "malloc memory fail."};

uint32_t RSVP_CreateDelayDeleteInetSessionTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({session, local})
               ? RSVP_ERR
               : RSVP_StartTimer(&session->delayDelTimer, kInetSessionDeleteTimer, session->key, local);
}

void RSVP_DeleteDelayDeleteInetSessionTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({session, local}) && session->delayDelTimer != 0)
        RSVP_StopTimer(&session->delayDelTimer, local);
}

uint32_t RSVP_ProcDelayDeleteInetSessionTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    uint32_t options = RSVP_SOCK_OPT_INET_SESS;
    RSVP_SetSessionCarFlag(&options, local);
    const auto key = RSVP_TakeTimerParam<RSVP_INET_SESSION_KEY_S>(param, local);
    RSVP_TRACE(RSVP_DBG_TIMER, "Proc delay delete inet session timer: 0x%x, 0x%x, %i, %u", key.localAddr, key.peerAddr,
               static_cast<int32_t>(key.socketId), key.pipeId);
    RSVP_INET_SESSION_S *session = RSVP_TreeFind(local->reliable.inetSessionTree, key);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Not found inet session entry: 0x%x, 0x%x, %i, %u", key.localAddr, key.peerAddr,
                   static_cast<int32_t>(key.socketId), key.pipeId);
        return RSVP_OK;
    }
    session->delayDelTimer = 0;
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(key.socketId, local);
    if (!socket) { // its options went with it, and nobody would answer
        RSVP_DeleteInetSession(session, local);
        return RSVP_OK;
    }
    // While it cannot be sent, the service goes on with the rate: tried again.
    if (RSVP_SendInetSessOptMsg(socket, key.localAddr, key.peerAddr, RSVP_INET_SESS_DELETE, options, local) != RSVP_OK)
        return RSVP_CreateDelayDeleteInetSessionTimer(session, local);
    RSVP_DeleteSessionCarDelayTimer(session, local);
    session->isDeleted = 1;
    return RSVP_OK;
}

void RSVP_DeleteSessionCarDelayTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]delete session car delay timer begin.");
    if (session->delayTimer == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]session car delay timer is null.");
        return;
    }
    RSVP_StopTimer(&session->delayTimer, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]delete session car delay timer end.");
}

// Displays that wait for path computation

static constexpr RSVP_TIMER_DEF_S kRroCalcTimer{.slot = RSVP_TIMER_RRO_CALC,
                                                .ms = 60000,
                                                .ifRunning = RSVP_TIMER_REPLACE,
                                                .area = RSVP_MEM_SIGNAL,
                                                .noMemory = "RRO path timer malloc failed"};

uint32_t RSVP_CreateRROReorderTimer(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_StartTimer(&request->timer, kRroCalcTimer, request->sequence, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

// Diagnosis

static constexpr RSVP_TIMER_DEF_S kOrluAbilityTimer{
    .slot = RSVP_TIMER_ORLU_ABILITY, .ms = 1000, .ifRunning = RSVP_TIMER_REPLACE, .option = RSVP_TIMER_OPTION_NONE};

uint32_t RSVP_StartOrluAbilityRefreshTimer(uint32_t ability, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !local->distributed.orlu)
        return RSVP_ERR;
    if (RSVP_IsSlave(local)) {
        RSVP_TRACE(RSVP_DBG_TIMER, "Orlu Ability: slave not start refresh time.");
        return RSVP_OK;
    }
    RSVP_ORLU_ABILITY_TIMER_S param{ability, psb->leafKey};
    uint32_t ret = RSVP_StartTimer(&local->distributed.orlu->abilityTimer, kOrluAbilityTimer, param, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

void RSVP_StopOrluAbilityRefreshTimer(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}) && local->distributed.orlu)
        RSVP_StopTimer(&local->distributed.orlu->abilityTimer, local);
}

static constexpr RSVP_TIMER_DEF_S kDelFixDixPeerTimer{.slot = RSVP_TIMER_DEL_FIX_DIX_PEER,
                                                      .ms = 180000,
                                                      .ifRunning = RSVP_TIMER_REPLACE,
                                                      .option = RSVP_TIMER_OPTION_NONE};

uint32_t RSVP_StartDelFixDixPeerTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return RSVP_ERR;
    return RSVP_StartTimer(&local->distributed.orlu->delFixPeerTimer, kDelFixDixPeerTimer, local);
}

void RSVP_StopDelFixDixPeerTimer(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}) && local->distributed.orlu)
        RSVP_StopTimer(&local->distributed.orlu->delFixPeerTimer, local);
}

static constexpr RSVP_TIMER_DEF_S kScanDixPeerTimer{
    .slot = RSVP_TIMER_SCAN_DIX_PEER, .ms = 60000, .option = RSVP_TIMER_OPTION_NONE};

uint32_t RSVP_StartScanDixPeerTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return RSVP_ERR;
    return RSVP_StartTimer(&local->distributed.orlu->scanTimer, kScanDixPeerTimer, local);
}
