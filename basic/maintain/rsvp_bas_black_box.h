// The black box: the last 256 notable events of the instance as short texts, in memory only.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/avl.h"
#include "platform/calendar.h"

inline constexpr uint32_t RSVP_BLACK_BOX_CAPACITY = 256;
inline constexpr uint8_t RSVP_BLACK_BOX_TAG[8] = {1}; // the usual one

// Sequence numbers name the slots of the ring: the oldest record is the one after the last written.
struct RSVP_BLACK_BOX_RECORD_S {
    AVL3_NODE treeNode;
    uint32_t sequence; // 2 to 257
    uint32_t number;   // among all events ever written, from 1
    uint8_t kind;      // first byte of the tag
    Systime time;
    uint8_t tag[sizeof(RSVP_BLACK_BOX_TAG)];
    char text[128];
};

void RSVP_InitBlackBoxInfo(RSVP_LOCAL_DATA_S *local);
void RSVP_DeInitBlackBoxInfo(RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareBlackBoxKey(const uint32_t *a, const uint32_t *b);

// A text that does not fit the record is cut. 0, or RSVP_BLACK_BOX_NOT_STORED.
inline constexpr uint32_t RSVP_BLACK_BOX_NOT_STORED = 1;
uint32_t RSVP_RecoredBlackBox(RSVP_LOCAL_DATA_S *local, const uint8_t *tag, const char *text);
// A text longer than 'size', that of the caller's buffer, leaves a record without text.
uint32_t RSVP_RecoredBlackBoxSafe(RSVP_LOCAL_DATA_S *local, const uint8_t *tag, const char *text, uint32_t size);

// Writes four words of a record in corrupted memory to the diagnostic log.
void RSVP_RecoredMemErrDiagLog(const uint32_t words[4], RSVP_LOCAL_DATA_S *local);
