// What is queued for the socket service: one entry per operation. The request is built from it only when the channel
// sends it, so it carries copies of all that the request needs.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // operations of the channel
    RSVP_SOCK_OP_CREATE = 1,
    RSVP_SOCK_OP_CLOSE = 2,
    RSVP_SOCK_OP_ATTACH = 3, // standby
    RSVP_SOCK_OP_DETACH = 4, // standby
    RSVP_SOCK_OP_OPTION = 5,
    RSVP_SOCK_OP_BIND = 6, // an interface to the global socket
    RSVP_SOCK_OP_UNBIND = 7,
    RSVP_SOCK_OP_REGISTER = 8,
    RSVP_SOCK_OP_SYNC_BACKUP = 9,   // there is a standby
    RSVP_SOCK_OP_SYNC_CONFIRM = 10, // the service has noted it
    RSVP_SOCK_OP_SYNC_SWITCH = 11,  // this copy takes over
};

enum : uint32_t { // pathAction
    RSVP_SOCK_PATH_ADD = 0,
    RSVP_SOCK_PATH_DELETE = 1,
    RSVP_SOCK_PATH_ADD_ACKED = 3, // sent once an add was acknowledged
};

// The entry is also the record of an option: 'optFlag' tells which of the groups below counts.
struct RSVP_SOCK_SEND_ENTRY_S {
    uint32_t oper;       // RSVP_SOCK_OP_
    uint32_t ipAddr;     // of the socket: operations 1 to 4, packet trace
    uint32_t sockHandle; // likewise
    uint32_t socketId;   // RSVP_NO_SOCKET for a create
    uint32_t pipeId;
    uint32_t optSn;   // sequence number of an option; tells options apart
    uint32_t optFlag; // RSVP_SOCK_OPT_ bits

    uint32_t traceHandle; // packet trace; 0 ends it
    uint32_t ifIndex;     // packet trace, path, micro-isolation CAR; bind and unbind

    uint32_t pathSrcAddr; // path
    uint32_t pathDestAddr;
    uint32_t pathAction; // RSVP_SOCK_PATH_

    uint32_t localAddr; // inet session and session CAR
    uint32_t peerAddr;
    uint32_t action;      // RSVP_INET_SESS_; of micro-isolation CAR RSVP_MICRO_CAR_
    uint32_t isWhiteList; // 1: of the white list of path sources

    uint8_t detectDirection; // capture: RSVP_CAPDIR_
    uint8_t detectStart;     // 1 start, 0 stop
    uint32_t detectSrcAddr;
    uint32_t detectDestAddr;
};
static_assert(sizeof(RSVP_SOCK_SEND_ENTRY_S) == 76);
