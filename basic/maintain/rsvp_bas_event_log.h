// Events that would flood the log: counted, and reported once in a period.
#pragma once
#include "include/rsvp_fwd.h"

// A message from a peer component that nobody takes, or that is broken.
void RSVP_EventLogRcvErrMsg(uint32_t code, uint32_t senderCid, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyEvtLogTree(RSVP_LOCAL_DATA_S *local);

// 'tag' has 8 bytes, the first is the kind of the record. Longer texts are cut to 127 characters.
uint32_t RSVP_RecoredBlackBox(RSVP_LOCAL_DATA_S *local, const uint8_t *tag, const char *text);
int32_t RSVP_CompareEventLogKey(const RSVP_EVENT_LOG_KEY_S *a, const RSVP_EVENT_LOG_KEY_S *b);

// An LSP that went down, with its RSVP_LASTERR_; nothing for one that was never up.
void RSVP_SendLspErrEventLog(const RSVP_PSB_S *psb, uint32_t lastError, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what was wrong with a received RSVP packet
    RSVP_BAD_PKT_LABEL = 1,
    RSVP_BAD_PKT_DECODE = 2,
    RSVP_BAD_PKT_CHECKSUM = 3, // or another field of the common header, or the interface
    RSVP_BAD_PKT_AUTH = 4,
};
void RSVP_EventLogRcvErrProtPack(uint32_t msgType, uint32_t code, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
