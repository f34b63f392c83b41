// What inspection items share: lines of text that go to the platform's inspect service.
#pragma once
#include "include/rsvp_local.h"
#include "platform/inspect.h"

struct RSVP_DISPLAY_S;

void RSVP_DisplayInspectInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_INSPECT_ITEMS = 10;
extern const RSVP_INSPECT_PROC_S g_astRsvpInspectProcTbl[RSVP_INSPECT_ITEMS];

// One output. Nothing more is written once it is full.
struct RSVP_INSPECT_OUT_S {
    CMF_RSP **rsp;
    uint32_t output;
    RSVP_INSPECT_FILL_CTX_S ctx;
    RSVP_LOCAL_DATA_S *local;
    bool isFull;
};
RSVP_INSPECT_OUT_S RSVP_InspectOpen(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectClose(RSVP_INSPECT_OUT_S &out); // 0, the answer of every item

[[gnu::format(printf, 2, 3)]] void RSVP_InspectLine(RSVP_INSPECT_OUT_S &out, const char *format, ...);
void RSVP_InspectOne(RSVP_INSPECT_OUT_S &out, const char *label, uint32_t value);
void RSVP_InspectPair(RSVP_INSPECT_OUT_S &out, const char *label, uint32_t value, const char *label2, uint32_t value2);
void RSVP_InspectTimer(RSVP_INSPECT_OUT_S &out, const char *label, TimerId timer); // what remains of it

// The items
uint32_t RSVP_InspectGetHelp(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetPThis(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetInetSession(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetRsvpPathSrcWlCb(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetNbrInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetIfSlotInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetJobInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetP2pPsbInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetIpAddrInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InspectGetConflictAlarmInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                          RSVP_LOCAL_DATA_S *local);
