// The component host: identity, environment and messages of the component that is running.
#pragma once
#include "platform/types.h"

// Zeroed record owned by the host, which hands it to every later entry; null when memory fails or one exists.
RSVP_LOCAL_DATA_S *ZIB_CompLocalCreate(uint32_t cid, uint32_t size);

enum : uint32_t { // identifiers of ZIB_GetEnvValue
    ZIB_ENV_LOCATION = 0,
    ZIB_ENV_DATABASE = 2,
    ZIB_ENV_LOGICAL_ROUTER = 5,
    ZIB_ENV_VIRTUAL_ROUTER = 6,
};
uint32_t ZIB_GetEnvValue(uint32_t id, uint32_t *out); // 10000 and 'out' untouched when not configured
uint32_t ZIB_GetCommonRootPath(char *buf, uint32_t size);
uint32_t ZIB_CpupUseRateGet();                               // percent
uint32_t ZIB_GetSlotMemUse(uint32_t *used, uint32_t *total); // kilobytes

// Records and logs a broken assumption, never stops. Always 10000.
[[gnu::format(printf, 3, 4), gnu::cold]] uint32_t ZIB_Assert(const char *file, uint32_t line, const char *format = "",
                                                             ...);

// A message is a pointer to its payload, aligned for any type and zeroed at first. The host owns it from ZIB_SEND_MSG
// on, also when sending fails, and frees received ones after the receive entry has returned.
uint8_t *ZIB_MsgAlloc_F(uint32_t owner, uint32_t len, const char *file, uint32_t line);
uint8_t *DMS_MsgAllocWithCategory(uint32_t owner, uint32_t len, uint32_t category);
void DMS_MsgFree(uint8_t *msg); // only for a message that was not sent
uint32_t ZIB_SEND_MSG(uint32_t dest, uint32_t option, uint16_t channel, uint8_t *msg, uint32_t len);

uint32_t DMS_MsgLenGet(const uint8_t *msg);
void DMS_MsgLenSet(uint8_t *msg, uint32_t len);
uint32_t DMS_MsgSendCidGet(const uint8_t *msg);
uint32_t DMS_MsgRecvCidGet(const uint8_t *msg);
void DMS_MsgRecvCidSet(uint8_t *msg, uint32_t cid);
uint8_t DMS_ZIB_MSG_GET_INTF(const uint8_t *msg); // 255 when the message has none
uint8_t DMS_ZIB_MSG_GET_SUB_INTF(const uint8_t *msg);
void DMS_ZIB_MSG_SET_INTF(uint8_t *msg, uint8_t interface);
void DMS_ZIB_MSG_SET_SUB_INTF(uint8_t *msg, uint8_t subInterface);

enum : uint32_t { // what DMS_MsgRecvIidGet tells of a received message
    DMS_IID_ORDINARY = 0,
    DMS_IID_TIMER = 3,
    DMS_IID_FLOW_RELEASE = 7,
    DMS_IID_PIPE = 8,
};
uint32_t DMS_MsgRecvIidGet(const uint8_t *msg);
