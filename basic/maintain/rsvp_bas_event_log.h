// Events for the platform's event and diagnostic logs. Those that could flood a log are held back: errors are counted
// for 30 minutes, LSPs that went down are collected for 10 s, aged objects for 500 ms.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_maintain.h"

// A message from a peer component that nobody takes, or that is broken.
inline constexpr uint32_t RSVP_BAD_PEER_MSG = 1; // its code
void RSVP_EventLogRcvErrMsg(uint32_t code, uint32_t senderCid, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what was wrong with a received RSVP packet
    RSVP_BAD_PKT_LABEL = 1,
    RSVP_BAD_PKT_DECODE = 2,
    RSVP_BAD_PKT_CHECKSUM = 3, // or another field of the common header, or the interface
    RSVP_BAD_PKT_AUTH = 4,
};
void RSVP_EventLogRcvErrProtPack(uint32_t msgType, uint32_t code, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// An identifier pool refused. 'kind' is RSVP_EVENTLOG_ID_POOL, 'poolResult' what the pool answered.
inline constexpr uint32_t RSVP_ID_TYPE_FRR_BIND = 1;
void RSVP_EventLogAllocIdErr(uint32_t kind, uint32_t idType, uint32_t poolResult, RSVP_LOCAL_DATA_S *local);
void RSVP_SendIdPoolEventLog(const char *idType, uint32_t poolResult, RSVP_LOCAL_DATA_S *local); // at once

enum : uint32_t { // what happened to an LSP
    RSVP_LSP_EVENT_PSB_TIMEOUT = 1,
    RSVP_LSP_EVENT_RSB_TIMEOUT = 2,
    RSVP_LSP_EVENT_FRR_INUSE_UNBIND = 3,
    RSVP_LSP_EVENT_PATH_LOOP = 4,
    RSVP_LSP_EVENT_RESV_LOOP = 5,
};
// 'loopAddr' and 'rro' are for the loops; otherwise 0 and null.
uint32_t RSVP_EventLogRcdLspLastERR(uint32_t event, uint32_t ifIndex, const RSVP_S2L_LEAF_KEY_S *key, uint32_t loopAddr,
                                    const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);

// Parts of these. The first returns 1 when the period runs and 'key' is filled.
uint32_t RSVP_InitAndCreateTimerForLogAllocIdErr(uint32_t kind, uint32_t idType, RSVP_EVENT_LOG_KEY_S *key,
                                                 RSVP_LOCAL_DATA_S *local);
RSVP_EVENT_LOG_NODE_S *RSVP_GetEventLogNodeByErrType(uint32_t event, RSVP_LOCAL_DATA_S *local);
void RSVP_EventLogRcdLspLastERRLoop(RSVP_EVENT_LOG_LSP_ERR_S *error, const RSVP_RRO_INFO_S *rro,
                                    RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareEventLogKey(const RSVP_EVENT_LOG_KEY_S *a, const RSVP_EVENT_LOG_KEY_S *b);

// The period ends: one record for each entry.
uint32_t RSVP_ProcEventLogRestrainTmr(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLogRestrainOutPut(const RSVP_EVENT_LOG_NODE_S *node, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLogRestrainLoopErr(const RSVP_EVENT_LOG_NODE_S *node, RSVP_LOCAL_DATA_S *local);

// An LSP that went down, with its RSVP_LASTERR_; nothing for one that was never up.
void RSVP_SendLspErrEventLog(const RSVP_PSB_S *psb, uint32_t lastError, RSVP_LOCAL_DATA_S *local);
// Starts the 10 s after which lspDownList and lspDownPathList are written, unless they run already.
uint32_t RSVP_StartLspDownLogTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_GetPsbSurvivalTime(const RSVP_PSB_S *psb, uint32_t *seconds, RSVP_LOCAL_DATA_S *local);
void RSVP_BuildLspErrEventLogParam(const RSVP_PSB_S *psb, RSVP_LSP_DOWN_LOG_S *record, uint32_t lastError,
                                   uint32_t seconds, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcEventLogRestrainExtTmr(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcEvtLogLspDown(RSVP_LOCAL_DATA_S *local);
void RSVP_ProcEvtLogLspDownPath(RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // kinds of objects that age after a backup or a smoothing
    RSVP_AGED_PSB = 0,
    RSVP_AGED_CACHE = 1,
    RSVP_AGED_NBR = 2,
    RSVP_AGED_BYPASS = 3,
};
// 'data' and 'reason' may be null.
void RSVP_RecordObjAgingLog(uint32_t kind, uint32_t currentVersion, uint32_t objectVersion, const char *data,
                            const char *reason, RSVP_LOCAL_DATA_S *local);
// The same with the description of an LSP, which 'name' begins, or of a bypass tunnel.
struct RSVP_AGED_VERSIONS_S {
    uint32_t current;
    uint32_t ofObject;
};
void RSVP_RecordAgedPsb(const char *name, const RSVP_S2L_LEAF_KEY_S &key, const RSVP_AGED_VERSIONS_S &versions,
                        const char *reason, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordAgedBypass(const RSVP_SESSION_KEY_S &key, const RSVP_AGED_VERSIONS_S &versions, const char *reason,
                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcObjAgingLogTimer(void *param, RSVP_LOCAL_DATA_S *local);
extern const char *const g_apcRsvpSmoothObjName[];

// Drops all that is held back, and stops its timers.
void RSVP_DestroyEvtLogTree(RSVP_LOCAL_DATA_S *local);

// The GR helper of a neighbour ends its recovery; 'cause' is the input of its state machine.
void RSVP_EventLogGrRecoveryExit(uint32_t cause, const uint32_t *nbrAddr, RSVP_LOCAL_DATA_S *local);
extern const char *const g_apcRsvpLogExitGrHelpReason[];

enum : uint32_t {
    RSVP_EVENT_BYPASS_BOUND = 0x0906100D,
    RSVP_EVENT_BYPASS_UNBOUND = 0x0906000E,
};
// Of several equal events in a row only the first is written.
void RSVP_SendBypassBindingEventLog(RSVP_PSB_S *psb, uint32_t eventId, RSVP_LOCAL_DATA_S *local);

// Names of states, for the logs of other features.
const char *RSVP_EventLogGetHelloState(uint32_t state, RSVP_LOCAL_DATA_S *local);
void RSVP_ParseActiveSmoothStateString(uint32_t state, char *text, uint32_t size);
void RSVP_ParsePassiveSmoothStateString(uint32_t state, char *text, uint32_t size);
