// Who takes the expiries of each timer slot.
#include "core/detour/rsvp_cor_detour_frr.h"
#include "core/detour/rsvp_cor_detour_timer.h"
#include "include/rsvp_table.h"
#include "scheduler/rsvp_sch_timer.h"

// clang-format off
#define RSVP_TIMER_ROWS(ROW)                                                                                           \
    ROW(CACHE,                 RSVP_ProcCacheTimer) \
    ROW(DI_CLEANUP,            RSVP_HA_ProcRsvpDiCleanUpTimer) \
    ROW(RETRANS_ID,            RSVP_ProcReTranIdTimer) \
    ROW(PREEMPT,               RSVP_ProcPreemptTimer) \
    ROW(SOFT_STATE_REFRESH,    RSVP_ProcSoftStateRefreshTimer) \
    ROW(SREFRESH,              RSVP_ProcSrefreshTimer) \
    ROW(GR_RESTART,            RSVP_ProcRestartTimer) \
    ROW(GR_RECOVERY,           RSVP_ProcRecoveryTimer) \
    ROW(SEND_GR_PATH,          RSVP_ProcSendGrPathTimer) \
    ROW(SEND_RECOVERY_PATH,    RSVP_ProcSendRecoveryPathTimer) \
    ROW(AUTH_LIFE,             RSVP_ProcessAuthLifeCleanupTimer) \
    ROW(CHALLENGE,             RSVP_ProcessICCleanupTimer) \
    ROW(HELLO,                 RSVP_ProcessHelloTimerOut) \
    ROW(INGRESS_REPORT,        RSVP_ProcIngressReportTimer) \
    ROW(CMPT_RECONNECT,        RSVP_HA_ProcCompReconnectTimer) \
    ROW(QUERY_NODE_ID,         RSVP_ProcQueryNodeIdTimer) \
    ROW(RECALL_BINDING,        RSVP_ProcRecallBindingTimer) \
    ROW(SMOOTH_DELAY,          RSVP_ProcSmoothDelayTimer) \
    ROW(EVENT_LOG,             RSVP_ProcEventLogRestrainTmr) \
    ROW(EVENT_LOG_EXT,         RSVP_ProcEventLogRestrainExtTmr) \
    ROW(VERIFY,                RSVP_ProcVerifyTimerCallBack) \
    ROW(BATCH_BACKUP_START,    RSVP_ProcSendBBStartTimer) \
    ROW(ANTI_SHAKE,            RSVP_ProcAntiShakeTimer) \
    ROW(GLOBAL_REFRESH,        RSVP_ProcGlobalRefreshTimer) \
    ROW(FRR,                   RSVP_ProcFrrTimer) \
    ROW(FLOW_RELEASE,          RSVP_ProcJobTrigFlowRelTimer) \
    ROW(GLOBAL_PULSE,          RSVP_ProcGlobalPulseTimer) \
    ROW(REQUERY_ROUTE,         RSVP_ProcReQueryRouteTimer) \
    ROW(SOCKET_CREATE,         RSVP_ProcSocketDelayCreateTimer) \
    ROW(ROUTE_AGING,           RSVP_ProcRouteAgingTimer) \
    ROW(RM_APPLY,              RSVP_ProcRmApplyServiceTimer) \
    ROW(SIGNAL_RESEND,         RSVP_ProcSignalResendTimer) \
    ROW(LSC_REGISTER,          RSVP_ProcResendRegisterTimer) \
    ROW(SOFT_PREEMPT,          RSVP_ProcSoftPreemptTimer) \
    ROW(SOCKET_REGISTER,       RSVP_ProcSocketRegisterTimer) \
    ROW(QUERY_TEDB,            RSVP_ProcQueryTEDBVersionTimer) \
    ROW(SEND_ALARM,            RSVP_ProcSendAlarmTimer) \
    ROW(CLEAN_BFD_NBR,         RSVP_ProcCleanBfdNbrTimer) \
    ROW(LOG_STATISTIC,         RSVP_ProcLogStatisticTimer) \
    ROW(PLR_REPORT,            RSVP_ProcPLRReportTimer) \
    ROW(DETOUR_RETRY,          RSVP_ProcDetourRetryTimer) \
    ROW(DETOUR_RECOVER,        RSVP_ProcDetourFrrSwitchRecoverTimer) \
    ROW(DETOUR_DELETE,         RSVP_ProcDetourToBeDelTimer) \
    ROW(SPARE_ONCE,            RSVP_ProcLmtOnceTimer) \
    ROW(SPARE_PERIOD,          RSVP_ProcLmtPeriodTimer) \
    ROW(OBJ_AGING_LOG,         RSVP_ProcObjAgingLogTimer) \
    ROW(PROMPT_PRIMARY,        RSVP_ProcGlogalProptPriDelayTimer) \
    ROW(DELAY_SIGNAL,          RSVP_ProcDelaySendSigMsgTimer) \
    ROW(TOKEN_EXCEED,          RSVP_ProcTokenExceedTimer) \
    ROW(SPARE_RESV,            RSVP_ProcLmtResvTimer) \
    ROW(RRO_CALC,              RSVP_ProcRROCalcTimer) \
    ROW(NBR_DELETE,            RSVP_ProNbrDelayDelTimer) \
    ROW(VERIFY_DELAY,          RSVP_ProcVerifyDelayTimer) \
    ROW(ORLU_ABILITY,          RSVP_ProOrluAbilityRefreshTimer) \
    ROW(DEL_FIX_DIX_PEER,      RSVP_ProDelFixDixPeerTimer) \
    ROW(PRE_WARN,              RSVP_ProcPreWarnTimer) \
    ROW(PRE_CAPTURE,           RSVP_ProcPreCapPktIngressReportTimer) \
    ROW(CAPTURE,               RSVP_ProcOrluCapPktTimer) \
    ROW(RE_EVAL_RESET,         RSVP_ProcReEvalResetTimer) \
    ROW(HEALTH_LOG,            RSVP_ProcOrluHealthLogTimer) \
    ROW(INET_SESSION_DELETE,   RSVP_ProcDelayDeleteInetSessionTimer) \
    ROW(GSHUT_DELETE,          RSVP_ProcGshutDelTimer) \
    ROW(SCAN_DIX_PEER,         RSVP_ProScanDixPeerTimer) \
    ROW(ACTION_MONITOR,        RSVP_ProcTcActionMonitorTimer) \
    ROW(BYPASS_UPGRADE,        RSVP_ProcBypassUpgradeTimer) \
    ROW(BYPASS_UPGRADE_RATE,   RSVP_ProcBypassUpgradeRateTimer) \
    ROW(IFM_LIB,               RSVP_IFM_LibTimerCB) \
    ROW(BYPASS_ATTR_IF,        RSVP_ProcBypassAttrOnInterfaceChgTimer) \
    ROW(ADDR_CONFLICT,         RSVP_ProcAddrConflictAlarmTimer) \
    ROW(BLACK_GAP,             RSVP_ProcBlackGapTimer) \
    ROW(TRKSRC_ABILITY,        RSVP_ProTrkSrcAbilityRefreshTimer) \
    ROW(HEALTH_FLOW_LOG,       RSVP_ProcOrluHealthFlowCtrlLogTimer) \
    ROW(HEALTH_FLOW_SAMPLE,    RSVP_ProcOrluHealthFCSTimer) \
    ROW(SOCK_PATH_DELETE,      RSVP_ProcDelayDelSockPathTimer) \
    ROW(SESSION_CAR,           RSVP_ProcSessionCarDelayTimer)
// clang-format on

// The handlers stand with their features.
#define DECLARE(slot, handler) uint32_t handler(void *, RSVP_LOCAL_DATA_S *);
RSVP_TIMER_ROWS(DECLARE)

#define ROW_AT(slot, handler) {RSVP_TIMER_##slot, handler},
static constexpr RSVP_ROW_AT_S<RSVP_TIMER_HANDLER> kRows[] = {RSVP_TIMER_ROWS(ROW_AT)};
constinit const std::array<RSVP_TIMER_HANDLER, RSVP_TIMER_SLOTS> g_astRsvpTimerTable =
    RSVP_BuildTable<RSVP_TIMER_SLOTS>(kRows);
