// The reliable channel to the route manager.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/channel.h"

enum : uint32_t { // operations: message type << 16 | first TLV
    RSVP_RM_APPLY_SERVICE = 0xC0000,
    RSVP_RM_SUBSCRIBE = 0xE0020,
    RSVP_RM_UNSUBSCRIBE = 0xF0020,
    RSVP_RM_UPDATE_ACK = 0x80130020,
};

struct RSVP_RMI_ROUTE_S {
    uint32_t destination;
    uint32_t transNo; // an acknowledgement: of the update
};
enum : uint32_t { // keyKind
    RSVP_RMI_KEY_CONTROL = 0,
    RSVP_RMI_KEY_ROUTE = 1,
};
struct RSVP_RMI_USERDATA_S { // an entry of the channel
    uint32_t keyKind;
    RSVP_RMI_ROUTE_S route;
};

uint32_t RSVP_RM4CreateReliabilityInstance(RSVP_LOCAL_DATA_S *local);

// RSVP_ERR while the route manager is away.
uint32_t RSVP_SendCtrlMsgToRM4(uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendSubscribeRouteMsgToRM4(const RSVP_RMI_ROUTE_S &route, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when a request like 'key' waited for an answer with this number; it is then no longer repeated.
uint32_t RSVP_VerifyRmMsgTransactionNum(const RSVP_RMI_USERDATA_S &key, uint32_t transNo, uint32_t operation,
                                        RSVP_LOCAL_DATA_S *local);

// The callbacks that no row of the table can express
int32_t RSVP_RMICompareCallBack(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_RMIGetRspTransNo(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RMIMsgPackCallBack(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *buffer,
                                 uint32_t size, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RMIMsgExceedResendCountProc(MmgrInst *inst, uint32_t op, uint32_t count, const void *data,
                                          RSVP_LOCAL_DATA_S *local);
