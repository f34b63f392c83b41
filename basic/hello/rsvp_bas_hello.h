// Hello messages (RFC 3209 5.2, RFC 3473 9): formed and sent, decoded and judged. The sessions behind them are in
// core/hello/rsvp_cor_hello.
#pragma once
#include "include/rsvp_object.h"

enum : uint32_t { // what is sent
    RSVP_HELLO_SEND_REQUEST = 1,
    RSVP_HELLO_SEND_ACK = 2,
    RSVP_HELLO_SEND_DISABLE = 3, // a REQUEST that takes back this side's instance: no more hellos will follow
};

// 'isFar' 1: the neighbour is not directly connected. Of the hello record only the last C-Type sent is changed, and
// only when the Hello has left.
uint32_t RSVP_SendHelloMsg(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t outIfIndex,
                           RSVP_NBR_HELLO_INFO_S *hello, uint32_t mode, uint32_t isFar, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmSendHelloMsg(const RSVP_COMM_MSG_S *msg, uint16_t length, RSVP_LOCAL_DATA_S *local); // as it is encoded

uint32_t RSVP_EncHelloMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRestartCapObjProc(const uint32_t *times, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local); // restart and recovery time, ms
uint32_t RSVP_EncCapabilityObjProc(const uint32_t *flags, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);

// Into a record that is prepared for a Hello. The record holds the objects that were accepted; only a missing HELLO or
// a length that cannot be refuses the message.
uint32_t RSVP_DecodeHelloMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeHelloMsgObject(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local); // any of them
uint32_t RSVP_DecodeHelloObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeRestartCapObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeCapabilityObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeHelloMsgExt(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local); // whatever is neither of hello nor of graceful restart

// Whether a decoded Hello may be processed: hellos must be on at the interface or, between LSR-IDs, graceful restart.
uint32_t RSVP_ValidateHelloMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
