// The neighbour side's pass over a Resv: the keys, and where the part of each sender lies in the packet, so that each
// can be cached by itself. A ResvTear uses the same record and the same walks over its flow descriptors.
#pragma once
#include "include/rsvp_type_msg.h"

// 'objects' and 'length' are what follows the common header. 'info' is zeroed, its leading offset points at the objects
// and its next free entry at the pool; free it with RSVP_FREEResvDecodeInfo, also after a refusal.
uint32_t RSVP_DecodeResvMsgPart(const uint8_t *objects, int32_t length, RSVP_RESV_DECODE_INFO_S *info,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// One object up to STYLE.
uint32_t RSVP_DecodeResvObj(RSVP_OBJ_HEAD_S head, RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                            const uint8_t *body, RSVP_LOCAL_DATA_S *local);

// The flow descriptors, from the first FLOWSPEC on. Without 'packet' the one being processed tells the message type.
uint32_t RSVP_DecodeFfStyleFlowDescListPart(const RSVP_PKT_INFO_S *packet, const uint8_t *objects, int32_t length,
                                            RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeSeStyleFlowDescListPart(const RSVP_PKT_INFO_S *packet, const uint8_t *objects, int32_t length,
                                            RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                                            RSVP_LOCAL_DATA_S *local);
// Opens the entry of a sender that no FLOWSPEC stands in front of, at its position in the packet.
uint32_t RSVP_DecodeFfFilterSpecWithNoFlowSpec(uint32_t flowSpecCount, uint32_t position, RSVP_RESV_DECODE_INFO_S *info,
                                               RSVP_RESV_FLOW_INFO_S **current, RSVP_LOCAL_DATA_S *local);
