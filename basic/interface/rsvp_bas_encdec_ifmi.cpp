// The client library lays the messages out: a header with the types of information, then one key after another.
#include "basic/interface/rsvp_bas_encdec_ifmi.h"

#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/bytes.h"

static constexpr RSVP_SOURCE_S kSource{1013, "rsvp_bas_encdec_ifmi"};

static constexpr uint16_t kHeaderSize = 24; // without the types of information
static constexpr uint32_t kTypeSize = 4;
static constexpr uint32_t kIdentitySize = 16; // the transaction number and three words that are always 0

struct BUILDERS_S {
    uint32_t (*header)(const void *identity, const void *types, uint32_t count, void *buffer, uint32_t size);
    uint32_t (*key)(const void *key, void *buffer, uint32_t size);
};
static constexpr BUILDERS_S kSubscribe{IFM_BuildSubscribeMsgHead, IFM_BuildSubscribeMsgBody};
static constexpr BUILDERS_S kQuery{IFM_BuildQueryMsgHead, IFM_BuildQueryMsgBody};
static constexpr BUILDERS_S kUnsubscribe{IFM_BuildUnsubscribeMsgHead, IFM_BuildUnsubscribeMsgBody};

struct REQUEST_NAMES_S { // in the log, when the header or the key is refused
    const char *header;
    const char *key;
};

static RSVP_IFM_KEY_IMAGE_S KeyOf(const RSVP_CHANNEL_MSG_S &msg, const RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFM_KEY_S key = static_cast<const RSVP_IFM_USERDATA_S *>(msg.data)->key;
    key.vrId = local->VrId;
    return RSVP_IfmKeyImage(key);
}

static uint32_t EncodeRequest(const BUILDERS_S &build, const RSVP_IFM_TYPES_S &types, REQUEST_NAMES_S names,
                              const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.data, msg.buffer, msg.length, local}))
        return RSVP_ERR;
    const RSVP_IFM_KEY_IMAGE_S key = KeyOf(msg, local);
    const auto length = static_cast<uint16_t>(kHeaderSize + types.count * kTypeSize + key.length);
    if (msg.size < length)
        return RSVP_NO_ROOM;

    uint8_t identity[kIdentitySize] = {};
    StoreBe32(identity, msg.number);
    if (uint32_t ret = build.header(identity, types.bytes, types.count, msg.buffer, msg.size)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to build IFM %s message header(ErrCode = %u).\r\n", names.header, ret);
        return RSVP_CALLBACK_NO;
    }
    if (uint32_t ret = build.key(key.bytes, msg.buffer, msg.size)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to build IFM %s message body(ErrCode = %u).", names.key, ret);
        return RSVP_CALLBACK_NO;
    }
    *msg.length = length;
    return RSVP_OK;
}

uint32_t RSVP_EncIfmRegisterMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kClientType = 6;
    constexpr uint8_t kIdentity[kIdentitySize] = {};
    if (RSVP_AnyNull({msg.buffer, msg.length, local}))
        return RSVP_ERR;
    if (msg.size < kHeaderSize)
        return RSVP_NO_ROOM;
    if (uint32_t ret = IFM_BuildRegisterMsg(kIdentity, kClientType, msg.buffer, kHeaderSize)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Build ifm register Msg failed(ErrCode = %u).\r\n", ret);
        return RSVP_CALLBACK_NO;
    }
    *msg.length = kHeaderSize;
    RSVP_TRACE(RSVP_DBG_OBJECT, "Send register msg to IFM.\r\n");
    return RSVP_OK;
}

uint32_t RSVP_EncIfmSubscribeByAddrMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeRequest(kSubscribe, RSVP_IfmTypesOfKey(IFM_KEY_ADDRESS), {"subscribe by addr", "subscribe byaddr"},
                         msg, local);
}

uint32_t RSVP_EncIfmSubscribeOrQueryByIfIdxMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeRequest(msg.op == IFM_MSG_QUERY ? kQuery : kSubscribe, RSVP_IfmTypesOfKey(IFM_KEY_IF_INDEX),
                         {"subscribe/query", "subscribe/query"}, msg, local);
}

uint32_t RSVP_EncIfmSubscribeByPhyType(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeRequest(kSubscribe, RSVP_IfmTypesOfKey(IFM_KEY_PHY_TYPE),
                         {"subscribe by phy type", "subscribe phy type"}, msg, local);
}

uint32_t RSVP_EncIfmUnSubscribeByIfIdxMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeRequest(kUnsubscribe, RSVP_IfmTypesOfKey(IFM_KEY_IF_INDEX), {"subscribe", "subscriber"}, msg, local);
}

uint32_t RSVP_EncIfmUnSubscribeByAddrMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeRequest(kUnsubscribe, RSVP_IfmTypes({IFM_INFO_IPV4_STATE, IFM_INFO_ADDRESSES}),
                         {"unsubscribe by addr", "unsubscribe by addr"}, msg, local);
}

uint32_t RSVP_EncIfmUnSubscribeByPhyType(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeRequest(kUnsubscribe, RSVP_IfmTypesOfKey(IFM_KEY_PHY_TYPE), {"subscribe", "subscriber"}, msg, local);
}

uint32_t RSVP_EncIfmSubscribeOrQueryMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.data}))
        return RSVP_ERR;
    switch (static_cast<const RSVP_IFM_USERDATA_S *>(msg.data)->key.type) {
    case IFM_KEY_ADDRESS:
        return RSVP_EncIfmSubscribeByAddrMsg(msg, local);
    case IFM_KEY_PHY_TYPE:
        return RSVP_EncIfmSubscribeByPhyType(msg, local);
    default:
        return RSVP_EncIfmSubscribeOrQueryByIfIdxMsg(msg, local);
    }
}

uint32_t RSVP_EncIfmUnSubscribeMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.data}))
        return RSVP_ERR;
    switch (static_cast<const RSVP_IFM_USERDATA_S *>(msg.data)->key.type) {
    case IFM_KEY_ADDRESS:
        return RSVP_EncIfmUnSubscribeByAddrMsg(msg, local);
    case IFM_KEY_PHY_TYPE:
        return RSVP_EncIfmUnSubscribeByPhyType(msg, local);
    default:
        return RSVP_EncIfmUnSubscribeByIfIdxMsg(msg, local);
    }
}

// The library appends to the whole message, whose start the pack callback has noted.
static uint32_t AppendKey(const BUILDERS_S &build, const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.data, msg.length, local}))
        return RSVP_ERR;
    const RSVP_IFM_KEY_IMAGE_S key = KeyOf(msg, local);
    if (msg.size < key.length)
        return RSVP_NO_ROOM;
    if (uint32_t ret = build.key(key.bytes, local->interface.ifmPackStart, local->interface.IfmTotalLen)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to build IFM subscriber message body(ErrCode = %u).", ret);
        return RSVP_CALLBACK_NO;
    }
    *msg.length = key.length;
    return RSVP_OK;
}

uint32_t RSVP_EncIfmSubscribeMsgTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendKey(kSubscribe, msg, local);
}

uint32_t RSVP_EncIfmUnSubscribeMsgTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return AppendKey(kUnsubscribe, msg, local);
}
