// Timers behind the health errors: one line per kind in ten minutes, and how long the label controller has refused
// messages.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_StartOrluHealthLogTimer(const uint32_t *kind, RSVP_LOCAL_DATA_S *local);
void RSVP_StopOrluHealthLogTimer(const uint32_t *kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluHealthLogTimer(void *param, RSVP_LOCAL_DATA_S *local);

enum : uint32_t {            // component types: which limit a flow-control timer watches
    RSVP_FLOWCTRL_ONCE = 0,  // 20 seconds at one time
    RSVP_FLOWCTRL_TOTAL = 1, // 359 seconds within ten minutes
};
// Parameter of both timers, and the information of the health errors that they store.
struct RSVP_FLOWCTRL_PEER_S {
    uint32_t componentType; // RSVP_FLOWCTRL_
    uint32_t pid;
};
inline constexpr uint32_t RSVP_COMPONENT_NAME_SIZE = 12;

TimerId RSVP_GetOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local);
void RSVP_SetOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, TimerId timer, RSVP_LOCAL_DATA_S *local);
void RSVP_StartOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local);
void RSVP_StopOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local);
void RSVP_StartOrluHealthFCSTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local);
// 'name' has RSVP_COMPONENT_NAME_SIZE characters; longer names are cut.
void RSVP_GetOrluHealthFlowCtrlComponetStrName(uint32_t componentType, char *name, uint32_t *kind,
                                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluHealthFlowCtrlLogTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluHealthFCSTimer(void *param, RSVP_LOCAL_DATA_S *local);
