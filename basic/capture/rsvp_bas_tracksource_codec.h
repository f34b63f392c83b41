// What routers tell each other for track source: the neighbour-information object. In a Path it says that the sender
// can receive a trace; in a Hello it asks to go on with one.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_object.h"

inline constexpr uint32_t RSVP_VENDOR_CODE = 32473; // the same in all routers that are to understand each other
inline constexpr uint8_t RSVP_TRKSRC_ABLE = 2;      // trackSourceAbility of a message

// Written when the record is marked with it and there is something to tell; 'length' stays otherwise.
uint32_t RSVP_EncNbrInfoTrkSrcObjProc(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local);
void RSVP_EncPktTrkSrcAbilityTlvProc(RSVP_WRITER_S &io);
void RSVP_EncPktTrkSrcReqTlvProc(RSVP_WRITER_S &out, const RSVP_TRKSRC_INFO_S &info);

// A bad object never refuses the message: always RSVP_OK. Only the first good one counts.
uint32_t RSVP_DecNbrInfoTrkSrcObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecPktTrkSrcAbilityTlv(RSVP_READER_S value, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// Keeps the request until the end of its Hello; the next one is kept 30 seconds after one was taken.
uint32_t RSVP_DecPktTrkSrcReqTlvProc(RSVP_READER_S value, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
