// The last errors of each kind, and why LSPs went down.
#pragma once
#include <span>

#include "include/rsvp_fwd.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_list.h"
#include "platform/calendar.h"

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
struct RSVP_LASTERR_LIST_S {
    RSVP_LIST_S<RSVP_LASTERR_NODE_S> records; // owned; of one kind, newest first
};

void RSVP_InitLastError(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLastErrorForPathErr(RSVP_LOCAL_DATA_S *local); // these three fill in the names
void RSVP_InitLastErrorForOtherErr(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLastErrorForOrlu(RSVP_LOCAL_DATA_S *local);
// Frees the records; the names stay.
void RSVP_FREELastError(RSVP_LOCAL_DATA_S *local);

// 'lastError' is an RSVP_LASTERR_; 'text' may be null, and one that does not fit the record is dropped whole.
void RSVP_RecordLspLastError(uint32_t lastError, uint32_t ifIndex, const RSVP_S2L_LEAF_KEY_S *key, const char *text,
                             RSVP_LOCAL_DATA_S *local);

// For an error that concerns no LSP.
void RSVP_RecordLastError(uint32_t lastError, const char *text, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// For an interface on which P2MP is off.
void RSVP_RecordP2mpError(uint32_t lastError, const RSVP_S2L_LEAF_KEY_S *key, uint32_t ifIndex,
                          RSVP_LOCAL_DATA_S *local);

// The class under which a display lists the error, 0 to 7.
uint32_t RSVP_GetMainErrType(uint32_t lastError);

// A down reason has its category in bits 16 to 23 and its index in bits 0 to 7. Returns 0 for one without a last error.
uint32_t RSVP_GetLastErrorIdByDownReason(uint32_t category, uint32_t index, RSVP_LOCAL_DATA_S *local);
inline constexpr uint32_t RSVP_DOWN_CATEGORIES = 13;
extern const std::span<const uint32_t> g_RsvpLastErrTable[RSVP_DOWN_CATEGORIES]; // these maps, in their order:
extern const uint32_t g_RsvpPathErrMap[19];
extern const uint32_t g_RsvpResvErrMap[11];
extern const uint32_t g_RsvpNbrErrMap[6];
extern const uint32_t g_RsvpTimerErrMap[5];
extern const uint32_t g_RsvpHaErrMap[7];
extern const uint32_t g_RsvpLspmErrMap[8];
extern const uint32_t g_RsvpAuthErrMap[3];
extern const uint32_t g_RsvpDsteErrMap[2];
extern const uint32_t g_RsvpBkgdErrMap[15];
extern const uint32_t g_RsvpAgingErrMap[4];
extern const uint32_t g_RsvpFrrErrMap[7];
extern const uint32_t g_RsvpMsgErrMap[5];
extern const uint32_t g_RsvpOtherErrMap[11];
