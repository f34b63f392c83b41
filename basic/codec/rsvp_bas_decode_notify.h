// Decoding of a Notify (RFC 3473 section 4.3): in part for the neighbour side, which finds the LSP, and whole for the
// core side. Of the sessions that a Notify lists only the first one is taken.
#pragma once
#include <cstdint>

#include "include/rsvp_fwd.h"

// 'objects' and 'length' are what follows the common header. A bad object ends the message there, without an error:
// what stands in front of it is in the record.
uint32_t RSVP_DecodeNotifyMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                  RSVP_LOCAL_DATA_S *local);
// 'packet' begins with its IP header. With a bad object too, the message must tell its session, sender and error.
uint32_t RSVP_DecodeNotifyMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// 'objects' and 'length' reach from the first SESSION to the end of the message. Adds the bytes that belong to it to
// 'taken'.
uint32_t RSVP_DecodeNotifySessionListPart(const uint8_t *objects, int32_t length, RSVP_NOTIFY_PART_S *notify,
                                          RSVP_DECODE_CTX_S *ctx, uint16_t *taken, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeNotifySessionList(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                      RSVP_DECODE_CTX_S *ctx, uint16_t *taken, RSVP_LOCAL_DATA_S *local);
