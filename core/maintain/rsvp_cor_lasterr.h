// The last errors of each kind, and why LSPs went down.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_lasterr.h"
#include "platform/calendar.h"
#include "platform/list.h"

inline constexpr uint32_t RSVP_LASTERR_TEXT_SIZE = 64;

// One error. The latest of all is local->maintain.lastErrNode, its RSVP_LASTERR_ local->maintain.lastErrId.
struct RSVP_LASTERR_NODE_S {
    DLL_NODE listNode;
    Systime time;
    uint32_t ifIndex; // all ones: none
    uint16_t tunnelId;
    uint16_t lspId;
    uint32_t sender;
    uint32_t destination; // or P2MP identifier
    uint8_t cType;        // 0 when the error concerns no LSP
    uint16_t subGroupId;
    uint32_t leafDest;
    char text[RSVP_LASTERR_TEXT_SIZE];
};

void RSVP_InitLastError(RSVP_LOCAL_DATA_S *local);
void RSVP_FREELastError(RSVP_LOCAL_DATA_S *local);

// 'lastError' is an RSVP_LASTERR_; 'text' may be null, and one that does not fit the record is dropped whole.
void RSVP_RecordLspLastError(uint32_t lastError, uint32_t ifIndex, const RSVP_S2L_LEAF_KEY_S *key, const char *text,
                             RSVP_LOCAL_DATA_S *local);

// For an error that concerns no LSP.
void RSVP_RecordLastError(uint32_t lastError, const char *text, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// For an interface on which P2MP is off.
void RSVP_RecordP2mpError(uint32_t lastError, const RSVP_S2L_LEAF_KEY_S *key, uint32_t ifIndex,
                          RSVP_LOCAL_DATA_S *local);
