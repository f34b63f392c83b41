// Client library of the interface manager: builds the messages that ask it for interfaces and addresses, reads what it
// acknowledges, and verifies from time to time that the component still holds what the manager knows.
// Heads, keys, type lists and items are big-endian byte images.
#pragma once
#include "platform/types.h"

struct HAF_PARTNER_S; // platform/supervisor.h

inline constexpr uint32_t IFM_NO_ROOM = 6; // the message stays as it was
inline constexpr uint32_t IFM_NO_INTERFACE = 0xFFFFFFFF;
inline constexpr uint8_t IFM_FLAG_ANSWER = 0x80;

enum : uint8_t { // byte 3 of a message
    IFM_MSG_SUBSCRIBE = 6,
    IFM_MSG_UNSUBSCRIBE = 7,
    IFM_MSG_BATCH_UPDATE = 8,
    IFM_MSG_KEEPALIVE = 9,
    IFM_MSG_UPDATE = 10,
    IFM_MSG_QUERY = 11,
    IFM_MSG_REGISTER = 13,
};
enum : uint16_t { // keys
    IFM_KEY_IF_INDEX = 5001,
    IFM_KEY_PHY_TYPE = 5004,
    IFM_KEY_ADDRESS = 5008,
};
enum : uint16_t { // items of information
    IFM_INFO_MTU = 5,
    IFM_INFO_IPV4_STATE = 6,
    IFM_INFO_ADDRESSES = 10,
    IFM_INFO_VRF = 16,
    IFM_INFO_TE_LINK_STATE = 1110,
    IFM_INFO_TE_LINK_PEER = 1113,
    IFM_INFO_TE_LINK_ID = 1114,
    IFM_INFO_TE_CONTROL_IF = 1119,
    IFM_INFO_PHY_STATE = 2001,
};

// 'head16' holds the transaction number and three identity words. A head takes 24 bytes and 4 for each type. A body
// appends one key to the message that starts at 'buf'; it is called again for each further key.
uint32_t IFM_BuildRegisterMsg(const void *head16, uint32_t six, void *buf, uint32_t len);
uint32_t IFM_BuildSubscribeMsgHead(const void *head16, const void *types, uint32_t count, void *buf, uint32_t len);
uint32_t IFM_BuildQueryMsgHead(const void *head16, const void *types, uint32_t count, void *buf, uint32_t len);
uint32_t IFM_BuildUnsubscribeMsgHead(const void *head16, const void *types, uint32_t count, void *buf, uint32_t len);
uint32_t IFM_BuildSubscribeMsgBody(const void *key, void *buf, uint32_t len);
uint32_t IFM_BuildQueryMsgBody(const void *key, void *buf, uint32_t len);
uint32_t IFM_BuildUnsubscribeMsgBody(const void *key, void *buf, uint32_t len);
// The keys stay inside the message: 8 bytes apart for interface indexes, 16 for addresses.
uint32_t IFM_ParseUnsubscribeMsg(const void *msg, const void **keys, uint16_t *count);

// Verification: the library announces a run, has the component name all its subscriptions again, and hands it every
// answer of the manager.
enum : uint32_t { // events that the component is notified of
    IFM_LIB_EV_START = 0,
    IFM_LIB_EV_SUBSCRIBE_START = 1,
    IFM_LIB_EV_SUBSCRIBE_END = 2,
    IFM_LIB_EV_END = 3,
    IFM_LIB_EV_ABORT = 4,
};
enum : uint32_t { // answers of 'buildSubscribe'
    IFM_LIB_BUILD_MORE = 0,
    IFM_LIB_BUILD_FAILED = 1,
    IFM_LIB_BUILD_DONE = 2,
};
inline constexpr uint32_t IFM_LIB_NOT_MINE = 3; // IFM_LIB_MsgProc: the message is for the component

using IFM_LIB_EXPIRED = void (*)(void *lib, void *param);
struct IFM_LIB_PARAM_S {
    uint32_t pid;
    Handle memory;
    RSVP_LOCAL_DATA_S *local;
    uint32_t (*startTimer)(void *lib, IFM_LIB_EXPIRED expired, uint32_t ms, void *param); // periodic; 0 on failure
    const void *zero1;
    uint32_t (*stopTimer)(void *lib, uint32_t timer);
    const void *zero2;
    void (*debug)(void *lib, uint32_t level, const char *format, ...);
};
struct IFM_LIB_ITER_S { // where the next 'buildSubscribe' goes on; the component's own meaning
    uint32_t subType;
    uint32_t ifIndex;
};
struct IFM_LIB_CONSUMER_S {
    void (*resetIterator)(void *lib, IFM_LIB_ITER_S *it);
    uint32_t (*buildSubscribe)(void *lib, IFM_LIB_ITER_S *it);
    void (*notifyEvent)(void *lib, uint32_t event, void *param); // answered with IFM_LIB_NotifyEventResult
    void (*applyInfo)(void *lib, uint32_t ifIndex, const void *key, const void *item);
};

void *IFM_LIB_Init(const IFM_LIB_PARAM_S *param);
void IFM_LIB_UnInit(void **handle); // clears the pointer, calls nothing back
uint32_t IFM_LIB_RegisterConsumer(void *handle, const IFM_LIB_CONSUMER_S *consumer);
RSVP_LOCAL_DATA_S *IFM_LIB_GetAppLocal(void *handle);
uint32_t IFM_LIB_MsgProc(void *handle, const void *msg); // 0 handled here, IFM_LIB_NOT_MINE
uint32_t IFM_LIB_AppendSubscribe(void *handle, const void *key, const void *types, uint32_t count); // 0, IFM_NO_ROOM
void IFM_LIB_NotifyEventResult(void *handle, uint32_t event, uint32_t result, void *param);
void IFM_LIB_NotifyIfmCompState(void *handle, const HAF_PARTNER_S *partner);
void IFM_LIB_UpdateVerifyCfg(void *handle, const uint8_t cfg[16]); // byte 0: verification on or off
uint32_t IFM_LIB_GetDiagnoseInfo(void *handle, char *out, uint32_t size, uint32_t first); // 2 all, 0 more, 1 failure
