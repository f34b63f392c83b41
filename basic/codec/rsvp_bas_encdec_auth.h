// INTEGRITY and CHALLENGE (RFC 2747), and the two messages of the integrity handshake.
#pragma once
#include "include/rsvp_type_msg.h"

// 'digestLength' bytes of the digest are written, 1 to 64; the digest of the finished packet takes their place later.
uint32_t RSVP_EncIntegrityObjProc(const RSVP_INTEGRITY_S *integrity, uint8_t *place, uint16_t *length,
                                  uint32_t digestLength, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncChallengeObjProc(const RSVP_CHALLENGE_S *challenge, uint8_t *place, uint32_t room, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncChallengeMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncResponseMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeChallengeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CHALLENGE_S *challenge,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
