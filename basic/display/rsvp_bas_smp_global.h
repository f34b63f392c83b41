// Displays of the whole instance: settings, backup and smoothing, sockets.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/calendar.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_GR_S;
struct RSVP_SHW_SOCKET_S;
struct RSVP_SHW_SOCK_PATH_S;

void RSVP_DisplayGr(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local); // graceful restart
void RSVP_DisplayRsvpTe(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayRsvpDistInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayRsvpLocalInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayDefPara(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_KcDispStatus(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local); // the keychain library answers
RSVP_SHW_GR_S RSVP_FillGrDisplayInfo(const RSVP_LOCAL_DATA_S *local);

// Backup and smoothing; the two with "Di" have a record for each other instance.
void RSVP_HA_DisplayHAMsgStatistics(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DisplayHADiMsgStatistics(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DisplayHAPerformanceStatistics(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DisplayHADiPerformanceStatistics(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
CpuTick RSVP_Epalsed_CpuTick(CpuTick begin, CpuTick end); // 0 for a phase that has begun again and not ended

void RSVP_ProcQueryTeRsvpSocket(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTeRsvpSocketForAll(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTeRsvpSocketForSpecific(RSVP_DISPLAY_S &display, uint32_t address, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTeRsvpSockPath(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTeRsvpSockPathForOneSocket(RSVP_DISPLAY_S &display, uint32_t address, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_SOCKET_S RSVP_FillTeRsvpSocket(RSVP_SOCKET_CB_S &socket, RSVP_LOCAL_DATA_S *local);
void RSVP_DebugSockTraceInfo(const RSVP_SOCKET_CB_S &socket, RSVP_LOCAL_DATA_S *local); // its last events, to the log
RSVP_SHW_SOCK_PATH_S RSVP_FillTeRsvpSockPath(const RSVP_SOCKET_PATH_NODE_S &path, uint32_t address,
                                             RSVP_LOCAL_DATA_S *local);
