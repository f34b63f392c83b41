#include "basic/codec/rsvp_bas_decode_msg.h"

#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"

static constexpr RSVP_SOURCE_S kSource{1009, "rsvp_bas_decode_msg"};

bool RSVP_OpenInto(const uint8_t *packet, uint32_t length, uint8_t msgType, RSVP_COMM_MSG_S *msg,
                   RSVP_READER_S *objects)
{
    static constexpr size_t kIpTtlAt = 8;
    static constexpr ptrdiff_t kSendTtlAt = -4; // of the common header, from the first object
    msg->head.msgType = msgType;
    if (!RSVP_OpenMessage(packet, length, objects))
        return false;
    msg->ipTtl = packet[kIpTtlAt];
    msg->ipHeadLength = (packet[0] & 0x0Fu) * 4;
    msg->head.sendTtl = objects->next[kSendTtlAt];
    return true;
}

void RSVP_ReadIpAddresses(const uint8_t *packet, RSVP_COMM_MSG_S *msg)
{
    static constexpr size_t kAddressesAt = 12;
    RSVP_READER_S io{packet + kAddressesAt, packet + kAddressesAt + 8, true};
    WIRE_U32(msg->srcAddr);
    WIRE_U32(msg->dstAddr);
}

bool RSVP_IsKnownClass(uint8_t classNum)
{
    switch (classNum) {
    case RSVP_CLASS_NULL:
    case RSVP_CLASS_SESSION:
    case RSVP_CLASS_HOP:
    case RSVP_CLASS_INTEGRITY:
    case RSVP_CLASS_TIME_VALUES:
    case RSVP_CLASS_ERROR_SPEC:
    case RSVP_CLASS_SCOPE:
    case RSVP_CLASS_STYLE:
    case RSVP_CLASS_FLOWSPEC:
    case RSVP_CLASS_FILTER_SPEC:
    case RSVP_CLASS_SENDER_TEMPLATE:
    case RSVP_CLASS_SENDER_TSPEC:
    case RSVP_CLASS_ADSPEC:
    case RSVP_CLASS_POLICY_DATA:
    case RSVP_CLASS_RESV_CONFIRM:
    case RSVP_CLASS_LABEL:
    case RSVP_CLASS_LABEL_REQUEST:
    case RSVP_CLASS_ERO:
    case RSVP_CLASS_RRO:
    case RSVP_CLASS_HELLO:
    case RSVP_CLASS_MESSAGE_ID:
    case RSVP_CLASS_MESSAGE_ID_ACK:
    case RSVP_CLASS_MESSAGE_ID_LIST:
    case RSVP_CLASS_RECOVERY_LABEL:
    case RSVP_CLASS_UPSTREAM_LABEL:
    case RSVP_CLASS_PROTECTION:
    case RSVP_CLASS_DETOUR:
    case RSVP_CLASS_CHALLENGE:
    case RSVP_CLASS_DIFFSERV:
    case RSVP_CLASS_CLASSTYPE:
    case RSVP_CLASS_EXT_CLASSTYPE:
    case RSVP_CLASS_SUGGESTED_LABEL:
    case RSVP_CLASS_RESTART_CAP:
    case RSVP_CLASS_CAPABILITY:
    case RSVP_CLASS_NOTIFY_REQUEST:
    case RSVP_CLASS_ADMIN_STATUS:
    case RSVP_CLASS_FAST_REROUTE:
    case RSVP_CLASS_SESSION_ATTRIBUTE:
        return true;
    default:
        return false;
    }
}

uint32_t RSVP_DecodeLeadingMsgId(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_MESSAGE_ID_S *messageId,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsLeading(ctx) ? RSVP_DecodeMsgIdObj(body, head, messageId, ctx, local) : RSVP_STOP_WALK;
}

uint32_t RSVP_DecodeSessionOfLeaves(RSVP_OBJECT_S object, RSVP_SESSION_KEY_S *session,
                                    RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *leaves, RSVP_DECODE_CTX_S *ctx,
                                    RSVP_LOCAL_DATA_S *local)
{
    uint32_t result = RSVP_DecodeSessionObj(object.body, object.head, session, ctx, local);
    if (result == RSVP_OK && !RSVP_IsPresent(ctx, RSVP_HAS_S2L_SUB_LSP))
        RSVP_ListFirst(*leaves)->destination = session->destination;
    return result;
}

uint32_t RSVP_DecodeNextLeaf(RSVP_OBJECT_S object, RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *leaves, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_DESC_NODE_S *leaf = RSVP_ListFirst(*leaves);
    if (RSVP_IsPresent(ctx, RSVP_HAS_S2L_SUB_LSP)) {
        leaf = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
        if (!leaf)
            return RSVP_NO_MEMORY;
        RSVP_ListPushBack(*leaves, leaf);
    }
    return RSVP_P2MP_DecSubLspObj(object.body, object.head, &leaf->destination, ctx, local);
}

uint32_t RSVP_FindFlowDescriptors(RSVP_READER_S *behindStyle, RSVP_OBJECT_S *last, uint32_t msgType,
                                  uint8_t badHeadKind, RSVP_LOCAL_DATA_S *local)
{
    static constexpr char kNothing[] = "wrong buffer len, len=%d";
    auto left = [&] { return static_cast<int32_t>(RSVP_Left(*behindStyle)); };
    if (RSVP_Left(*behindStyle) < sizeof(RSVP_OBJ_HEAD_S))
        return RSVP_FAIL(kNothing, left());

    RSVP_READER_S in = *behindStyle;
    RSVP_STEP step = RSVP_STEP_END;
    while ((step = RSVP_NextObject(in, *last)) == RSVP_STEP_PART) {
        bool isEmpty = last->head.length == sizeof(RSVP_OBJ_HEAD_S); // no decoder looks at it
        if (!isEmpty && (last->head.classNum == RSVP_CLASS_FLOWSPEC ||
                         (last->head.classNum == RSVP_CLASS_FILTER_SPEC && msgType == RSVP_MSG_RESVTEAR)))
            return RSVP_OK;
        *behindStyle = in;
    }
    if (step == RSVP_STEP_BAD) {
        RSVP_RecordRcvPacket(badHeadKind, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "invalid obj length: %u, packet current length:%d.\r\n", last->head.length, left());
    } else {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        RSVP_TRACE(RSVP_DBG_ERROR, kNothing, left());
    }
    return RSVP_MSG_REFUSED;
}
