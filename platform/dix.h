// Remote peer exchange: carries diagnosis data between the signalling components of different routers.
#pragma once
#include "platform/types.h"

inline constexpr uint32_t DIX_SERVICE_RSVP = 26;
inline constexpr uint32_t DIX_MAX_DATA = 2048;

struct DIX_PEER_S {
    uint32_t local; // router addresses
    uint32_t peer;
    uint32_t zero;
};
enum : uint32_t {           // types of received messages
    DIX_MSG_ADVERTISED = 0, // value 0, or 2 when no router owns the address
    DIX_MSG_WITHDRAWN = 1,
    DIX_MSG_PEER_STATE = 2, // value 1: the peer can receive
    DIX_MSG_DATA = 4,       // 'local' and 'peer' are both the sender
};
struct DIX_MSG_S {
    uint32_t type;
    uint32_t local;
    uint32_t peer;
    uint32_t value; // for data its length
    const void *data;
};

// The handle is one block of 'memory' and is released with ZIB_Free_F.
void *DIXLIB_Init(uint32_t self, uint32_t dixPid, Handle memory);
uint32_t DIXLIB_AdvertiseServiceOnPeer(void *lib, uint32_t service, const DIX_PEER_S *peer);
uint32_t DIXLIB_WithdrawServiceOnPeer(void *lib, uint32_t service, const DIX_PEER_S *peer);
uint32_t DIXLIB_SendDataThroughPeer(void *lib, uint32_t service, const DIX_PEER_S *peer, const void *data,
                                    uint32_t len);
uint32_t DIXLIB_ParseMsg(const void *msg, DIX_MSG_S *out);
uint32_t DIXLIB_SendNotifyServiceStateAck(void *lib, const void *msg);
