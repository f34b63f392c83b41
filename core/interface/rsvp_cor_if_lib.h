// The client library of the interface manager verifies from time to time what RSVP holds: it has RSVP name all its
// subscriptions, asks the manager again, and hands back every answer. rsvp_cor_if_aging removes what was not confirmed.
#pragma once
#include <array>

#include "include/rsvp_fwd.h"

struct IFM_LIB_ITER_S;
struct RSVP_IFM_ITEM_S;

// Without the library the instance works on, and verifies nothing.
void RSVP_IFM_InitLib(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_LibRegisterConsumer(void *lib, RSVP_LOCAL_DATA_S *local);
void RSVP_IFM_UnInitLib(RSVP_LOCAL_DATA_S *local);

// Tells the library whether to verify, and returns that: the interface manager's switch, while periodic verification is
// configured.
uint8_t RSVP_IFM_UpdateVerifyCfg(RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_IFM_DIAGNOSE_SIZE = 8196;
uint32_t RSVP_IFM_LibGetDiagnoseInfo(char *text, uint32_t cursor, RSVP_LOCAL_DATA_S *local);

// Callbacks of the library
uint32_t RSVP_IFM_LibStartTimer(void *lib, void (*expired)(void *lib, void *param), uint32_t ms, void *param);
uint32_t RSVP_IFM_LibStopTimer(void *lib, uint32_t timer);
uint32_t RSVP_IFM_LibTimerCB(void *param, RSVP_LOCAL_DATA_S *local);
[[gnu::format(printf, 3, 4)]] void RSVP_IFM_LibDebug(void *lib, uint32_t level, const char *format, ...);
void RSVP_IFM_LibNotifyEvent(void *lib, uint32_t event, void *param);
void RSVP_IFM_LibResetIterator(void *lib, IFM_LIB_ITER_S *iterator);
uint32_t RSVP_IFM_LibBuildSubscribe(void *lib, IFM_LIB_ITER_S *iterator);
void RSVP_IFM_LibVerifyAppIfInfo(void *lib, uint32_t ifIndex, const void *key, const void *item);
void RSVP_IFM_LibVerifyIfEntryInfo(uint32_t ifIndex, const RSVP_IFM_ITEM_S *item, RSVP_LOCAL_DATA_S *local);

// Its events. A handler returns false to refuse the verification.
bool RSVP_IFM_LibProcVerStart(RSVP_LOCAL_DATA_S *local);
bool RSVP_IFM_LibProcVerSubscribeStart(RSVP_LOCAL_DATA_S *local);
bool RSVP_IFM_LibProcVerSubscribeEnd(RSVP_LOCAL_DATA_S *local);
bool RSVP_IFM_LibProcVerEnd(RSVP_LOCAL_DATA_S *local);
bool RSVP_IFM_LibProcVerAbort(RSVP_LOCAL_DATA_S *local);
extern const std::array<bool (*)(RSVP_LOCAL_DATA_S *), 5> g_astRsvpIfmLibTbl; // by IFM_LIB_EV_

// The subscriptions, in the order in which they are named. Each returns an IFM_LIB_BUILD_ and leaves in the iterator
// where the next call goes on.
uint32_t RSVP_IFM_LibBuildSubscribeByAddr(IFM_LIB_ITER_S *iterator, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_LibBuildSubscribeByPhyType(IFM_LIB_ITER_S *iterator, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_LibBuildSubscribeByIfIndex(IFM_LIB_ITER_S *iterator, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_LibBuildSubscribeByLoopbackIfIndex(IFM_LIB_ITER_S *iterator, RSVP_LOCAL_DATA_S *local);
// One key of the last two; returns the library's result.
uint32_t RSVP_BuildSubscribeByIfIndex(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BuildSubscribeByLoopbackIfIndex(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
