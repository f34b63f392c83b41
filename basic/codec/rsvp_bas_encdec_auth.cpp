#include "basic/codec/rsvp_bas_encdec_auth.h"

#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encode.h"

static constexpr RSVP_SOURCE_S kSource{1010, "rsvp_bas_encdec_auth"};

uint32_t RSVP_EncIntegrityObjProc(const RSVP_INTEGRITY_S *integrity, uint8_t *place, uint16_t *length,
                                  uint32_t digestLength, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({integrity, place, length, local}) || digestLength > sizeof(integrity->digest))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_INTEGRITY, 1);
    WIRE_U8(integrity->flags);
    RSVP_WireReserved<1>(io);
    WIRE_BYTES(integrity->keyId);
    WIRE_BYTES(integrity->sequence);
    RSVP_WireBytes(io, "digest", integrity->digest, digestLength);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncChallengeObjProc(const RSVP_CHALLENGE_S *challenge, uint8_t *place, uint32_t room, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kLength = 20;
    if (RSVP_AnyNull({challenge, place, length, local}) || room < kLength)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_CHALLENGE, 1);
    RSVP_WireChallenge(io, *challenge);
    return RSVP_CloseObject(io, place, length);
}

static uint32_t EncodeHandshake(RSVP_COMM_MSG_S *msg, const RSVP_CHALLENGE_S *challenge, uint8_t *packet,
                                uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    uint8_t *objects = packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD;
    if (RSVP_IsPresent(msg, RSVP_HAS_CHALLENGE) &&
        RSVP_EncChallengeObjProc(challenge, objects, RSVP_OBJECTS_MAX, length, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_FinishPacket(msg, packet, length, local);
}

uint32_t RSVP_EncChallengeMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    return EncodeHandshake(msg, &msg->challenge, packet, length, local);
}

uint32_t RSVP_EncResponseMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    return EncodeHandshake(msg, &msg->response, packet, length, local);
}

uint32_t RSVP_DecodeChallengeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CHALLENGE_S *challenge,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kLength = 20;
    if (RSVP_AnyNull({body, challenge, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_CHALLENGE))
        return RSVP_REFUSE(RSVP_DROP, "Duplicated received object.(ObjType = Challenge)");
    if (head.cType != 1) {
        (void)RSVP_Refuse(RSVP_UNKNOWN_CTYPE, head, ctx, local);
        return RSVP_OK; // passed over: the message is not refused for it
    }
    if (head.length < kLength)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    RSVP_READER_S io{body, body + kLength - sizeof(head), true};
    RSVP_WireChallenge(io, *challenge);
    challenge->reserved = 0;
    RSVP_MarkPresent(ctx, RSVP_HAS_CHALLENGE);
    return RSVP_OK;
}
