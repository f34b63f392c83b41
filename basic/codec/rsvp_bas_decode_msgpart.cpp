/*
 * Walks once over the objects of a received message and gathers into an RSVP_MSG_PART_S what is
 * needed ahead of the full decoding. RSVP_DecodeMsgPart dispatches by object class through
 * kPassTable, and the handlers share one PASS_S with the record, the presence marks and the
 * result. INTEGRITY, MESSAGE_ID and the acknowledgements are accepted only in front, so the first
 * key object closes that stage. The pass stops as soon as a handler calls End. Only then is the
 * sender of a Path compared with its session, which makes the order of the two objects
 * unimportant.
 */
#include "basic/codec/rsvp_bas_decode_msgpart.h"

#include "basic/codec/rsvp_bas_decode.h"
#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_auth.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/model/rsvp_bas_data_cache.h"

static constexpr RSVP_SOURCE_S kSource{1198, "rsvp_bas_decode_msgpart"};

// Shared by ACK and NACK, which differ only in the C-Type demanded and in the list. The node is
// allocated after length and C-Type have been checked, so a refused object leaves the list as it
// was and nothing has to be freed.
static uint32_t DecodeAck(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint8_t cType,
                          RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *list, RSVP_LOCAL_DATA_S *local)
{
    RSVP_MSGID_ACK_NODE_S fields{};
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    RSVP_WireMessageId(io, fields);
    WIRE_U32(fields.id);
    // Length goes before C-Type: a short object with a wrong C-Type is recorded once, as a length
    // error.
    if (!io.ok) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        return RSVP_FAIL("encounter invalid object length.");
    }
    if (head.cType != cType) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_CTYPE, local);
        return RSVP_ERR;
    }
    auto *node = RSVP_New<RSVP_MSGID_ACK_NODE_S>(RSVP_MEM_SREFRESH, local);
    if (!node)
        return RSVP_NO_MEMORY;
    *node = fields;
    RSVP_SListPushBack(*list, node);
    return RSVP_OK;
}

uint32_t RSVP_DecodeMsgIdAckObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *ackList,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, ackList, ctx, local}))
        return RSVP_ERR;
    // Either capability is enough for an ACK, while a NACK needs RSVP_CAP_SREFRESH. With
    // RSVP_CAP_RELIABLE alone an ACK is queued and a NACK is answered as an unknown C-Type.
    if ((local->config.CapFlag & (RSVP_CAP_SREFRESH | RSVP_CAP_RELIABLE)) == 0) {
        RSVP_AnswerObject(RSVP_ERR_UNKNOWN_CTYPE, RSVP_VALUE_IS_OBJECT, head, ctx, local);
        return RSVP_OK; // passed over: nothing here waits for it
    }
    uint32_t result = DecodeAck(body, head, RSVP_MESSAGE_ID_ACK, ackList, local);
    if (result == RSVP_NO_MEMORY)
        RSVP_TRACE(RSVP_DBG_SREFRESH, "RSVP_SREF:Malloc msgid ack obj failed!");
    // Marked only when a node was queued. An object passed over above returns RSVP_OK too, so the
    // mask is what tells the two apart.
    if (result == RSVP_OK)
        RSVP_MarkPresent(ctx, RSVP_HAS_MESSAGE_ID_ACK);
    return result;
}

uint32_t RSVP_DecodeMsgIdNAckObj(const uint8_t *body, RSVP_OBJ_HEAD_S head,
                                 RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *nackList, RSVP_DECODE_CTX_S *ctx,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, nackList, ctx, local}))
        return RSVP_ERR;
    if ((local->config.CapFlag & RSVP_CAP_SREFRESH) == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "not support srefresh msg");
        RSVP_AnswerObject(RSVP_ERR_UNKNOWN_CTYPE, RSVP_VALUE_IS_OBJECT, head, ctx, local);
        return RSVP_OK;
    }
    uint32_t result = DecodeAck(body, head, RSVP_MESSAGE_ID_NACK, nackList, local);
    if (result == RSVP_NO_MEMORY)
        RSVP_TRACE(RSVP_DBG_SREFRESH, "RSVP_SREF:Malloc msgid nack obj failed!");
    if (result == RSVP_OK)
        RSVP_MarkPresent(ctx, RSVP_HAS_MESSAGE_ID_NACK);
    return result;
}

// Reads into a local record and copies it at the end, so a refused object leaves the caller's
// integrity unchanged. A C-Type other than 1 sets no mark and therefore does not make a later
// object a duplicate.
uint32_t RSVP_DecodeIntegrityObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_INTEGRITY_S *integrity,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, integrity, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_INTEGRITY))
        return RSVP_REFUSE(RSVP_DROP, "Duplicated received object.(ObjType = Integrity)");
    if (head.cType != 1) {
        (void)RSVP_Refuse(RSVP_UNKNOWN_CTYPE, head, ctx, local);
        return RSVP_OK; // passed over: whoever demands integrity will miss it
    }

    RSVP_INTEGRITY_S fields{};
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U8(fields.flags);
    RSVP_WireReserved<1>(io);
    WIRE_BYTES(fields.keyId);
    WIRE_BYTES(fields.sequence);
    if (!io.ok)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    // What remains behind the fixed fields is the digest. In the layout of RFC 2747 an object of
    // 36 bytes has 4 of head, 16 of fixed fields and 16 of digest.
    size_t digestLength = RSVP_Left(io);
    if (digestLength == 0 || digestLength > sizeof(fields.digest) || digestLength % 4 != 0)
        return RSVP_ERR;
    RSVP_WireBytes(io, "digest", fields.digest, digestLength);
    fields.digestLength = static_cast<uint8_t>(digestLength);
    *integrity = fields;
    RSVP_MarkPresent(ctx, RSVP_HAS_INTEGRITY);
    return RSVP_OK;
}

uint32_t RSVP_TryGetOrluAbilityFromMsg(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_MSG_PART_S *part,
                                       RSVP_LOCAL_DATA_S *local)
{
    // The result of the ability decoder is dropped, so a bad ability does not cost the message,
    // and its mark stays in 'own' instead of reaching the mask of the part.
    if (RSVP_AnyNull({body, part, local}))
        return RSVP_ERR;
    RSVP_DECODE_CTX_S own{}; // a later ability replaces an earlier one
    if (head.classNum == RSVP_CLASS_PRIVATE)
        (void)RSVP_DecOrluAbilityObj(body, head, &part->orluAbility, &own, local);
    return RSVP_OK;
}

// A Path whose sender is not its ingress has been sent by a point of local repair: this router is the merge point.
void RSVP_UpdateMPFrrInuseFlagForPathMsg(RSVP_MSG_PART_S *part, uint32_t msgType, uint32_t sender,
                                         RSVP_LOCAL_DATA_S *local)
{
    // Needs the SESSION in the record, since the sender is compared with its extended tunnel id.
    // An equal sender leaves the mark alone, a different unicast one sets it.
    if (RSVP_AnyNull({part, local}) || msgType != RSVP_MSG_PATH)
        return;
    if (!RSVP_IsUnicast(sender)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "send ip addr of SENDER_TEMPLATE is wrong, ip addr=%d.", sender);
        return;
    }
    if (sender == part->session.tunnelExtId || part->session.tunnelExtId == 0) // 0 names no ingress (RFC 3209 4.6.1.1)
        return;
    part->isFrrInUse = 1;
    RSVP_TRACE(RSVP_DBG_PATH, "MP node is frr inuse, MP SENDER_TEMPLATE sender addr=%d.", sender);
}

void RSVP_CheckMpFlagFromPathMsg(const uint8_t *rroBody, uint8_t *isFrrInUse, RSVP_LOCAL_DATA_S *local)
{
    // An IPv4 subobject has its type at 0, length at 1, address at 2 to 5, prefix length at 6 and
    // flags at 7. No length is passed in, so the caller must have made sure of these 8 bytes. Only
    // the first subobject is looked at, by RFC 3209 the hop that was added last.
    static constexpr size_t kFlagsAt = 7;
    if (RSVP_AnyNull({rroBody, isFrrInUse, local}))
        return;
    if (rroBody[0] != RSVP_SUBOBJ_IPV4 || (rroBody[kFlagsAt] & RSVP_RRO_PROTECTION_IN_USE) == 0)
        return;
    *isFrrInUse = 1;
    RSVP_TRACE(RSVP_DBG_OBJECT, "Mp node in rro from path msg!");
}

uint32_t RSVP_CheckPlrFlagFromMsg(uint32_t msgType, const RSVP_SESSION_KEY_S *session,
                                  const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *isFrrInUse,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, sender, isFrrInUse, local}))
        return RSVP_ERR;
    RSVP_CACHE_KEY_S key{*sender, {}}; // from whichever hop
    RSVP_CACHE_S *cache = nullptr;
    uint32_t result = RSVP_OK;
    // The direction of the message picks the cache. ResvConf, ResvErr and PathTear travel
    // downstream like a received Path, while the second group travels upstream, towards the sender
    // of a Path that went out from here.
    switch (msgType) {
    case RSVP_MSG_RESVCONF:
    case RSVP_MSG_RESVERR:
    case RSVP_MSG_PATHTEAR:
        result = RSVP_GetCache(session, &key, nullptr, RSVP_CACHE_PATH_RECV, &cache, local);
        if (result == RSVP_OK)
            break;
        // The message came over the bypass and names its sender, the cache names the ingress.
        key.sender.sender = session->tunnelExtId;
        result = RSVP_GetCache(session, &key, nullptr, RSVP_CACHE_PATH_RECV, &cache, local);
        // A hit under the ingress address is proof enough, so the entry's own isFrrInUse is not
        // asked. With extended tunnel id A and a message naming sender B, the lookup for B fails,
        // the one for A succeeds and the mark becomes 1.
        if (result == RSVP_OK)
            *isFrrInUse = 1;
        return result;
    case RSVP_MSG_RESV:
    case RSVP_MSG_PATHERR:
    case RSVP_MSG_RESVTEAR:
    case RSVP_MSG_NOTIFY:
        result = RSVP_GetCache(session, &key, nullptr, RSVP_CACHE_PATH_SEND, &cache, local);
        break;
    default:
        break;
    }
    // The null test covers the message types that had no lookup; they return RSVP_OK with the mark
    // unchanged.
    if (cache && cache->isFrrInUse == 1)
        *isFrrInUse = 1;
    return result;
}

// One pass over a message. A handler that has all that the message type needs ends it.
struct PASS_S {
    uint32_t msgType;
    // The caller's record, filled in place, so it may be partly filled when the message is
    // refused.
    RSVP_MSG_PART_S *part;
    RSVP_DECODE_CTX_S ctx;
    bool hasKeys;    // behind the first key object nothing of integrity or refresh reduction may follow
    uint32_t sender; // of a Path, 0 until it is known
    // What RSVP_DecodeMsgPart returns. It keeps its initial zero unless a handler calls End or the
    // walk meets a bad head.
    uint32_t result;
};
using PASS_HANDLER = uint32_t(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local);

// Keeps the outcome beside the walk. RSVP_DecodeMsgPart does not look at the walk's own result, so
// an error that a handler returned directly would be lost; a handler returns RSVP_OK or goes
// through here.
static uint32_t End(PASS_S *pass, uint32_t result)
{
    pass->result = result;
    return RSVP_STOP_WALK;
}

static uint32_t PassSession(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    if (head.cType != RSVP_SESSION_P2P && head.cType != RSVP_SESSION_P2MP) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Nm drop this msg(msg type=%u) because invalid session object ctype!",
                   pass->msgType);
        return End(pass, RSVP_MSG_REFUSED);
    }
    // Reached for a second SESSION only when no sender stood behind the first, because PassSender
    // ends the pass of a Notify.
    if (pass->msgType == RSVP_MSG_NOTIFY && RSVP_IsPresent(&pass->ctx, RSVP_HAS_SESSION))
        return End(pass, RSVP_OK); // a Notify names many, the first one places it
    pass->hasKeys = true;
    if (RSVP_DecodeSessionObj(body, head, &pass->part->session, &pass->ctx, local) != RSVP_OK)
        return End(pass, RSVP_MSG_REFUSED);
    return RSVP_OK;
}

static uint32_t PassHop(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    pass->hasKeys = true;
    if (RSVP_DecodeHopObj(body, head, &pass->part->hop, &pass->ctx, local) != RSVP_OK)
        return End(pass, RSVP_MSG_REFUSED);
    return RSVP_OK;
}

static uint32_t PassIntegrity(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    // The mask alone is not enough: an object that only reached PassOther leaves no mark but sets
    // hasKeys.
    if (pass->hasKeys || pass->ctx.mask.words[0] != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Nm drop this msg(msg type=%u) because first object is not Intergrity!",
                   pass->msgType);
        return End(pass, RSVP_MSG_REFUSED);
    }
    if (RSVP_DecodeIntegrityObj(body, head, &pass->part->integrity, &pass->ctx, local) != RSVP_OK)
        return End(pass, RSVP_MSG_REFUSED);
    return RSVP_OK;
}

// SENDER_TEMPLATE and FILTER_SPEC. Only a Path goes on behind it, up to its RECORD_ROUTE.
static uint32_t PassSender(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    RSVP_MSG_PART_S *part = pass->part;
    // In a Path a failed decode does not end the pass, so the RECORD_ROUTE behind it is still
    // looked at. The address is kept aside for the merge point test after the walk.
    if (pass->msgType == RSVP_MSG_PATH) {
        (void)RSVP_DecodeSenderTemplateObj(body, head, &part->senderTemplate, &pass->ctx, local);
        pass->sender = part->senderTemplate.sender;
        pass->hasKeys = true;
        RSVP_TRACE(RSVP_DBG_PATH, "Path msg SENDER_TEMPLATE sender addr=%d.", pass->sender);
        return RSVP_OK;
    }
    RSVP_SENDER_TEMPLATE_KEY_S &sender = part->senderTemplate;
    // A context of its own keeps the sender's mark out of part->mask. The lookup below uses
    // part->session, so the SESSION must have come first; its result does not change that of the
    // pass.
    RSVP_DECODE_CTX_S own{};
    if (RSVP_DecodeFilterSpecObj(body, head, &sender, &own, local) != RSVP_OK)
        return End(pass, RSVP_MSG_REFUSED);
    (void)RSVP_CheckPlrFlagFromMsg(pass->msgType, &part->session, &sender, &part->isFrrInUse, local);
    return End(pass, RSVP_OK);
}

static uint32_t PassRecordRoute(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    // 4 bytes of head and 8 of one IPv4 subobject, which is what RSVP_CheckMpFlagFromPathMsg needs
    // to read the flags in the last byte of that body.
    static constexpr uint16_t kLeastLength = 12; // with one hop
    if (pass->msgType != RSVP_MSG_PATH) {
        pass->hasKeys = true;
        return RSVP_OK;
    }
    if (head.length < kLeastLength)
        return End(pass, RSVP_MSG_REFUSED);
    RSVP_CheckMpFlagFromPathMsg(body, &pass->part->isFrrInUse, local);
    return End(pass, RSVP_OK);
}

static uint32_t PassMessageId(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    if (pass->hasKeys || !RSVP_IsLeading(&pass->ctx)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Nm drop this msg(msg type=%u) because invalid object before MsgId object!",
                   pass->msgType);
        return End(pass, RSVP_MSG_REFUSED);
    }
    // These types are let through without decoding or marking, so part->messageId stays untouched
    // and the pass goes on.
    switch (pass->msgType) {
    case RSVP_MSG_PATH:
    case RSVP_MSG_PATHTEAR:
    case RSVP_MSG_RESV:
    case RSVP_MSG_RESVTEAR:
    case RSVP_MSG_RESVERR:
    case RSVP_MSG_PATHERR:
    case RSVP_MSG_RESVCONF:
        return RSVP_OK; // read by the pass of that message type
    default:
        break;
    }
    uint32_t result = RSVP_DecodeMsgIdObj(body, head, &pass->part->messageId, &pass->ctx, local);
    // A Challenge or Response goes on, as its CHALLENGE is still to come. For the rest, a Notify
    // among them, the pass ends with the decoder's own result and a SESSION behind is not read.
    if (pass->msgType != RSVP_MSG_CHALLENGE && pass->msgType != RSVP_MSG_RESPONSE)
        return End(pass, result);
    return result == RSVP_OK ? RSVP_OK : End(pass, RSVP_MSG_REFUSED);
}

static uint32_t PassAck(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    if (pass->hasKeys || !RSVP_IsLeading(&pass->ctx)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Nm drop this msg(msg type=%u) because invalid object before MsgIdAck object!",
                   pass->msgType);
        return End(pass, RSVP_MSG_REFUSED);
    }
    // Stands for a C-Type that is neither ACK nor NACK. A message may carry several of these
    // objects, since success lets the walk go on. Lack of memory is also turned into
    // RSVP_MSG_REFUSED, and nodes queued earlier stay in the part.
    uint32_t result = RSVP_ERR;
    if (head.cType == RSVP_MESSAGE_ID_ACK) {
        result = RSVP_DecodeMsgIdAckObj(body, head, &pass->part->ackList, &pass->ctx, local);
    } else if (head.cType == RSVP_MESSAGE_ID_NACK) {
        result = RSVP_DecodeMsgIdNAckObj(body, head, &pass->part->nackList, &pass->ctx, local);
    } else {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_CTYPE, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "Invalid ACK object(msg type = %u, Object CType = %d).", pass->msgType, head.cType);
    }
    return result == RSVP_OK ? RSVP_OK : End(pass, RSVP_MSG_REFUSED);
}

static uint32_t PassChallenge(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    return End(pass, RSVP_DecodeChallengeObj(body, head, &pass->part->challenge, &pass->ctx, local));
}

// Takes the classes without a row. Such an object counts as one of the message's own, so an
// INTEGRITY or MESSAGE_ID behind it is refused.
static uint32_t PassOther(const uint8_t *body, RSVP_OBJ_HEAD_S head, PASS_S *pass, RSVP_LOCAL_DATA_S *local)
{
    (void)RSVP_TryGetOrluAbilityFromMsg(body, head, pass->part, local);
    pass->hasKeys = true;
    return RSVP_OK;
}

// clang-format off
#define ROW(object, handler) {RSVP_CLASS_##object, RSVP_EACH, 0, handler}
static constexpr RSVP_OBJ_ROW_S<PASS_HANDLER> kPassRows[] = {
    ROW(SESSION,         PassSession),
    ROW(HOP,             PassHop),
    ROW(INTEGRITY,       PassIntegrity),
    ROW(FILTER_SPEC,     PassSender),
    ROW(SENDER_TEMPLATE, PassSender),
    ROW(RRO,             PassRecordRoute),
    ROW(MESSAGE_ID,      PassMessageId),
    ROW(MESSAGE_ID_ACK,  PassAck),
    ROW(CHALLENGE,       PassChallenge),
};
#undef ROW
// clang-format on
static constexpr auto kPassTable = RSVP_BuildObjTable(kPassRows, "part", PassOther);

uint32_t RSVP_DecodeMsgPart(uint32_t msgType, const uint8_t *objects, int32_t length, RSVP_MSG_PART_S *part,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, part, local}))
        return RSVP_ERR;
    PASS_S pass{.msgType = msgType, .part = part};
    // A Path with SESSION, HOP, SENDER_TEMPLATE and RRO ends in PassRecordRoute, a Resv at its
    // first FILTER_SPEC.
    RSVP_WALK_S walk = RSVP_WalkObjects(
        RSVP_ObjectArea(objects, length), kPassTable, &pass.ctx, local,
        [&](PASS_HANDLER *handler, RSVP_OBJECT_S object) { return handler(object.body, object.head, &pass, local); });
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        pass.result = RSVP_MSG_REFUSED;
    }
    // Runs for a refused message too, and the mask then tells what had been decoded up to that
    // point.
    RSVP_UpdateMPFrrInuseFlagForPathMsg(part, msgType, pass.sender, local);
    part->mask = pass.ctx.mask;
    return pass.result;
}
