// Debug categories and their conditions, as operators switch them.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_dbg.h"

struct RSVP_DEBUG_SWITCH_REQ_S {
    uint32_t category; // one RSVP_DBG_ bit, or RSVP_DBG_ALL
    uint32_t operation;
    uint32_t ingress; // 0 stands for any, as in the next four
    uint32_t egress;
    uint16_t sessionId;
    uint16_t lspId;
    uint32_t nbrAddr;
    uint8_t hasSessionId;
};

// Actions
uint32_t RSVP_ProcDebugSwitchReq(const void *atom, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDebugAllReq(const void *atom, RSVP_LOCAL_DATA_S *local);      // clears everything
uint32_t RSVP_ProcDebugAllSwtIdReq(const void *atom, RSVP_LOCAL_DATA_S *local); // clears one category
uint32_t RSVP_ProcTeConvPerformance(const void *atom, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_SetDebugBitmap(const RSVP_DEBUG_SWITCH_REQ_S &request, RSVP_LOCAL_DATA_S *local);
void RSVP_SetOneDebugBitmap(const RSVP_DEBUG_SWITCH_REQ_S &request, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateDbgSwtBitmap(uint32_t category, RSVP_LOCAL_DATA_S *local); // on while it has an active condition
uint32_t RSVP_AddOneNodeToDbgTree(const RSVP_DBG_COND_S &cond, RSVP_LOCAL_DATA_S *local);
// For a request that names all categories: the condition of one of them, whether it names an LSP, and its undoing.
RSVP_DEBUG_COND_KEY_S RSVP_JudgeFilterAndSetSwtKey(uint32_t category, const RSVP_DEBUG_SWITCH_REQ_S &request);
bool RSVP_SetDebugALLSwt(const RSVP_DEBUG_SWITCH_REQ_S &request);
void RSVP_ProcUndoSwtIdBySessionFilter(uint32_t category, const RSVP_DEBUG_SWITCH_REQ_S &request,
                                       RSVP_LOCAL_DATA_S *local);
// 'debugId' names a category as the platform does.
uint32_t RSVP_ProcUndoOneSwtId(uint32_t debugId, RSVP_LOCAL_DATA_S *local);
