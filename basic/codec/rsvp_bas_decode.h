// Decoders of the objects of a flow descriptor, of which a message carries as many as it has descriptors, and of two
// that only one kind of message has.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_DecodeFilterSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SENDER_TEMPLATE_KEY_S *filterSpec,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeFlowSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_FLOWSPEC_S *flowSpec,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// What a guaranteed service adds to the token bucket. 'in' stands after that.
uint32_t RSVP_CheckServIdWhenGuaranteeSrv(RSVP_READER_S *in, RSVP_FLOWSPEC_S *flowSpec, RSVP_LOCAL_DATA_S *local);

// ACCEPTABLE_LABEL_SET of a PathErr. 'sets' has an entry for each action; objects of one action add up in theirs.
uint32_t RSVP_DecodeLabelSetObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_SET_S *sets,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// Diagnose information of a PathTear; in a Path the same object is the ORLU ability.
uint32_t RSVP_DecDiagnoseInfoObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint8_t *diagnoseFlag,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
