// The log at run time: debug context and conditions, debug output, file log, trace buffer. See include/rsvp_log.h for
// the macros.
#pragma once
#include "include/rsvp_fwd.h"

extern char g_acRSVPCurrentFileName[512]; // path of the file log, built with the first line

// What the message in hand belongs to. Told by whoever learns it, so that debug conditions can tell messages apart.
void RSVP_DbgSetSession(const RSVP_SESSION_KEY_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_DbgSetLsp(const RSVP_S2L_LEAF_KEY_S *leafKey, RSVP_LOCAL_DATA_S *local); // also the leaf of a P2MP LSP
void RSVP_DbgSetLspId(uint16_t lspId, RSVP_LOCAL_DATA_S *local);
void RSVP_DbgSetS2lDest(uint32_t leafDest, RSVP_LOCAL_DATA_S *local);
void RSVP_DbgSetNbr(uint32_t nbrAddr, RSVP_LOCAL_DATA_S *local);
void RSVP_DbgClearContext(RSVP_LOCAL_DATA_S *local); // after every message, timer and pipe event

// 0: the output passes the conditions; RSVP_ERR: it is held back.
uint32_t RSVP_DbgCheckAllCond(uint32_t mask, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DbgCheckOneCond(uint32_t mask, const RSVP_DBG_COND_S *cond, RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareDebugSwtKey(const RSVP_DEBUG_COND_KEY_S *a, const RSVP_DEBUG_COND_KEY_S *b);
void RSVP_DestroyDbgCondTree(RSVP_LOCAL_DATA_S *local);

// Rewrites the text that goes with each debug output and names the message in hand.
void RSVP_DbgGetConditionStr(uint32_t mask, RSVP_LOCAL_DATA_S *local);

// Hands the text that stands in the log buffer to the debug output.
void RSVP_DbgOutput(uint32_t mask, RSVP_LOCAL_DATA_S *local);

// The file log: one line, while g_rsvpLogEnable is set. 'local' may be missing.
[[gnu::format(printf, 6, 7)]] void RSVP_LogInfo(RSVP_LOCAL_DATA_S *local, uint32_t level, const char *function,
                                                const char *file, uint32_t line, const char *format, ...);

// Events of peers and sockets, kept in memory for whoever inspects it after a fault.
[[gnu::format(printf, 2, 3)]] void RSVP_TraceInfoToBuf(RSVP_LOCAL_DATA_S *local, const char *format, ...);
