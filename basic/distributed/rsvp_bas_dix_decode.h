// Reads diagnosis information of other routers.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_wire.h"

struct RSVP_DIX_RECORD_S {
    uint32_t type;
    uint32_t length;     // of the value
    RSVP_READER_S value; // cut to that length
};
RSVP_READER_S RSVP_DixRecords(const uint8_t *msg, uint32_t length); // those of a whole message
// RSVP_STEP_END when what is left cannot hold a record with a value, RSVP_STEP_BAD when the record is longer than that.
RSVP_STEP RSVP_NextDixRecord(RSVP_READER_S &in, RSVP_DIX_RECORD_S &record);

uint32_t RSVP_GetDiagInfoSendAddr(const uint8_t *msg, uint32_t length, uint32_t *sender, RSVP_LOCAL_DATA_S *local);
// The LSP records of a message whose component and digest are right.
uint32_t RSVP_DecDixDiagInfoMsg(const uint8_t *msg, uint32_t length, RSVP_READER_S *lspRecords,
                                RSVP_LOCAL_DATA_S *local);

// A root cause record into a cleared root cause, from which a failure leaves nothing to free.
uint32_t RSVP_DecRootCauseTLVForDixMsg(RSVP_READER_S in, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
// Its parts
uint32_t RSVP_DecBasicRootCauseTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecLspPathTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecCapPktResultTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecDiagRroTLVForDixMsg(RSVP_READER_S value, RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecRootCauseTLVForDixMsgForDefault(const RSVP_DIX_RECORD_S *record, RSVP_ROOT_CAUSE_S *cause,
                                                 RSVP_LOCAL_DATA_S *local);
