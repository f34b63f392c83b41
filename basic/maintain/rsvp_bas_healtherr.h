// Health errors: faults of the whole instance, by kind. Each is kept with its time for the displays and written to the
// diagnostic log. Kinds that could flood it have a timer (scheduler/rsvp_bas_timer_health): while it runs, further
// events are only counted, and at its end the line is written again with their number.
#pragma once
#include <array>

#include "include/rsvp_fwd.h"

enum : uint32_t {                          // kinds, and the information that their events come with
    RSVP_HEALTHERR_FLOWCTL_LSC_TOTAL = 16, // RSVP_FLOWCTRL_PEER_S
    RSVP_HEALTHERR_FLOWCTL_LSC_OCCUR = 17, // RSVP_FLOWCTRL_PEER_S
    RSVP_HEALTHERR_LSP_LIMIT = 35,         // uint32_t: LSPs that are up
    RSVP_HEALTHERR_SLOW_ROUTE_QUERY = 38,  // RSVP_S2L_LEAF_KEY_S; the answer took more than 14 s
    RSVP_HEALTHERR_UNKNOWN_COMPONENT = 55, // has no text
};
inline constexpr uint32_t RSVP_HEALTHERR_TEXT_SIZE = 512;
inline constexpr uint32_t RSVP_HEALTHERR_NAME_SIZE = 32;

// Writes the text of an event and adds its length.
using RSVP_HEALTHERR_TEXT = void(const void *info, const uint32_t *kind, char *text, uint32_t *length,
                                 RSVP_LOCAL_DATA_S *local);
struct RSVP_HEALTHERR_ROW_S {
    uint32_t kind;
    uint32_t hasTimer;
    char name[RSVP_HEALTHERR_NAME_SIZE];
    RSVP_HEALTHERR_TEXT *text;
};
extern const std::array<RSVP_HEALTHERR_ROW_S, 4> g_RsvpGetOrluHealthErrInfoTable;

RSVP_HEALTHERR_TEXT RSVP_OrluHealthErrCspfComputeLong;
RSVP_HEALTHERR_TEXT RSVP_OrluHealthErrRsvpLspNumExd;
RSVP_HEALTHERR_TEXT RSVP_OrluHealthFlowCtrlOccur;
RSVP_HEALTHERR_TEXT RSVP_OrluHealthFlowCtrlTotal;

void RSVP_CreateAndStoreOrluHealthErrInfo(const void *info, uint32_t kind, RSVP_LOCAL_DATA_S *local);
void RSVP_StoreOrluHealthErrorInfo(const void *info, const uint32_t *kind, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordOrluHealthLog(RSVP_ORLU_HEALTH_ERROR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyOrluHealthExceptionInfo(RSVP_LOCAL_DATA_S *local);

// Parts of them
RSVP_ORLU_HEALTH_ERROR_NODE_S *RSVP_CreateOrluHealthErrTreeNode(const uint32_t *kind, RSVP_LOCAL_DATA_S *local);
RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *RSVP_CreateOrluHealthErrDetailListNode(const void *info, const uint32_t *kind,
                                                                             RSVP_LOCAL_DATA_S *local);
void RSVP_IncOrluHealthErrDetailNodeSuppressedNum(RSVP_ORLU_HEALTH_ERROR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
// The newest text with the number of suppressed events; 'text' is left alone when there is none.
void RSVP_GetLastOrluHealthExceptionInfo(const RSVP_ORLU_HEALTH_ERROR_NODE_S *node, char *text, uint32_t size,
                                         RSVP_LOCAL_DATA_S *local);
// The same for one event.
void RSVP_GetOrluHealthExceptionInfo(const RSVP_ORLU_HEALTH_ERROR_NODE_S *node,
                                     const RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S *detail, char *text, uint32_t size,
                                     RSVP_LOCAL_DATA_S *local);
void RSVP_GetOrluHealthErrTableOrluTypeName(uint32_t kind, char *name, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetOrluHealthErrTableIfCreateTimer(uint32_t kind, RSVP_LOCAL_DATA_S *local);
RSVP_HEALTHERR_TEXT RSVP_GetOrluHealthErrTableFunc; // by the table; nothing for an unknown kind
int32_t RSVP_CompareOrluHealthErrorKey(const uint32_t *a, const uint32_t *b);
