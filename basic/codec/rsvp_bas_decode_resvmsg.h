// Decoding of a whole Resv for the core side, and of a ResvConf, which the neighbour side hands on in decoded form.
#pragma once
#include <cstdint>

#include "include/rsvp_fwd.h"

// 'packet' begins with its IP header. A zeroed record is filled. RSVP_MSG_REFUSED when the Resv is to be dropped; its
// sender is told when ctx->isAnswered says so.
uint32_t RSVP_DecodeResvMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                            RSVP_LOCAL_DATA_S *local);

// Fills a record prepared for a ResvConf.
uint32_t RSVP_DecodeResvConfMsg(const RSVP_PKT_INFO_S *packet, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
