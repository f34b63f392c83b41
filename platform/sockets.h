// The socket service of a router: raw sockets for signalling packets, the pipes that join them to a component, and the
// message buffers that travel on the pipes. Requests are answered later by a message that repeats their sequence
// number 'sn'. Structures are native; what arrives as a message is big-endian.
#pragma once
#include "platform/types.h"

struct MBUF_S; // one contiguous packet with control words

inline constexpr uint32_t SOCK_NONE = 0xFFFFFFFF;       // no socket, no pipe, no interface; as address: global socket
inline constexpr uint32_t SOCK_RECV_OK = 0xFFFFF100;    // SOCK_RecvMbuf_fl: one packet was delivered
inline constexpr uint32_t SOCK_RECV_ERROR = 0xFFFFFFFF; // SOCK_RecvMbuf_fl: no such pipe
inline constexpr uint32_t SOCK_NO_MBUF = 0xFFFFF106;    // SOCK_MBufAlloc_fl: no such socket, or no memory
inline constexpr uint32_t MBUF_EXCEPTION_DISCARD = 12;  // the packet is thrown away instead of sent

struct SOCK_FD_S {
    uint32_t socketId;
    uint32_t pipeId;
};
struct SOCK_APP_S { // who asks, and which socket service
    uint32_t appCid;
    uint32_t sockPid;
};
struct SOCK_BUF_S {
    const void *data;
    uint32_t len;
};

struct SOCK_CREATE_S {
    uint32_t virtualRouter;
    uint8_t zero1[5];
    uint8_t family; // 2: IPv4
    uint8_t zero2[2];
    uint32_t localAddr; // SOCK_NONE: the instance's global socket
    uint8_t zero3[248];
    uint32_t protocol; // 46
};
static_assert(sizeof(SOCK_CREATE_S) == 268);

struct SOCK_OPTION_S { // six of these go with a create
    uint32_t level;
    uint32_t name;
    uint32_t length;
    uint32_t value;
};

struct SOCK_BIND_S {
    uint32_t ifIndex;
    uint8_t rest[288];
};
static_assert(sizeof(SOCK_BIND_S) == 292);

enum : uint32_t { // types of the service's answers and notices
    SOCK_MSG_CREATED = 0,
    SOCK_MSG_CREATE_FAILED = 1,
    SOCK_MSG_OPTION = 2,
    SOCK_MSG_BOUND = 4,
    SOCK_MSG_UNBOUND = 5,
    SOCK_MSG_CLOSED = 7,
    SOCK_MSG_REGISTERED = 15,
    SOCK_MSG_SYNC_CONFIRMED = 17,
    SOCK_MSG_BACKUP_NOTED = 18,
    SOCK_MSG_SWITCHED = 20, // the caller is the active copy now
    SOCK_MSG_ATTACHED = 21,
    SOCK_MSG_DETACHED = 24,
    SOCK_MSG_REQUEST = 25, // wants SOCK_ResponseMsg
    SOCK_MSG_PATH = 26,
    SOCK_MSG_CAPTURE = 0x65, // never given to SOCK_ParseMsg
};
struct SOCK_PARSED_S {
    uint32_t type;
    uint32_t socketId;
    uint32_t pipeId;
    uint32_t handle; // the socket's local address, 0 for the global socket
    uint32_t returnCode;
    uint32_t sequence;
    uint32_t zero;
    uint32_t ifIndex;
    uint32_t rest[12];
};
static_assert(sizeof(SOCK_PARSED_S) == 80);

struct SOCK_RECV_S { // what is known of a received packet; the words of control kind 0 are the same
    uint32_t zero1[3];
    uint32_t ifIndex; // where it came in
    uint32_t zero2[11];
    uint32_t traceSequence;
    uint32_t traceHandle; // 0: not traced
    uint32_t zero3;
};
static_assert(sizeof(SOCK_RECV_S) == 72);

struct SOCK_CTRL_S { // how a packet is to be sent
    uint32_t flags;  // 1: 'sendKind' counts
    uint32_t zero1[2];
    uint8_t sendKind; // 3: through the bypass tunnel below, to its merge point 'nextHop'
    uint8_t zero2[3];
    uint32_t bypassTunnel; // the tunnel manager's identifier
    uint32_t zero3;
    uint32_t source;
    uint32_t nextHop;
    uint32_t zero4;
    uint32_t outIfIndex; // SOCK_NONE: routed by 'nextHop'
    uint32_t zero5[5];
    uint32_t traceSequence;
    uint32_t traceHandle;
    uint32_t zero6;
};
static_assert(sizeof(SOCK_CTRL_S) == 72);

struct MBUF_CAPTURE_S { // control kind 21
    uint8_t zero1[8];
    uint8_t flags; // 0x10: a sent packet is to be captured
    uint8_t zero2;
    uint16_t zero3;
    uint8_t zero4[8];
    uint32_t socketId;
};
static_assert(sizeof(MBUF_CAPTURE_S) == 24);

enum : uint32_t { // kinds of MBUF_GetControlInfo
    MBUF_CTRL_RECV = 0,
    MBUF_CTRL_CAPTURE = 21,
};

// Requests. 0: accepted, the answer tells the outcome.
uint32_t SOCK_AppRegisterWithTlv(const SOCK_APP_S *app, uint32_t sn, const void *block, uint32_t len);
uint32_t SOCK_CreateSocketEx2(uint32_t handle, uint32_t kind, const SOCK_CREATE_S *create, const SOCK_BUF_S *options,
                              const SOCK_APP_S *app, uint32_t sn);
uint32_t SOCK_CloseSocket2_fl(uint32_t handle, const SOCK_FD_S *fd, const SOCK_APP_S *app, uint32_t sn, Handle memory,
                              const char *file, uint32_t line);
// Mode 1: the standby joins an existing socket; 0: it leaves.
uint32_t SOCK_AttachSocket2(const SOCK_FD_S *fd, uint32_t handle, uint32_t mode, const SOCK_APP_S *app, uint32_t sn);
// The interface feeds this global socket, or no longer.
uint32_t SOCK_BindIf2(const SOCK_FD_S *fd, const SOCK_BIND_S *bind, uint32_t one, const SOCK_APP_S *app, uint32_t sn);
uint32_t SOCK_UnbindIf2(const SOCK_FD_S *fd, const SOCK_BIND_S *bind, uint32_t one, const SOCK_APP_S *app, uint32_t sn);
uint32_t SOCK_SyncEventNotify2(const SOCK_FD_S *fd, uint32_t event, const SOCK_APP_S *app, uint32_t sn);
uint32_t SOCK_SetOption2(const SOCK_FD_S *fd, const SOCK_BUF_S *option, const SOCK_APP_S *app, uint32_t sn);

// Reads one message of the service. Negative: shorter than it says, or than its type needs.
int SOCK_ParseMsg(const void *msg, SOCK_PARSED_S *out);
uint32_t SOCK_ResponseMsg(const void *msg, const SOCK_PARSED_S *parsed);

// Pipes: each joins one copy of the component to one socket.
enum : uint8_t { // control messages, type in byte 0
    ZIB_PIPE_MSG_OPEN = 1,
    ZIB_PIPE_MSG_CLOSE = 2,
    ZIB_PIPE_MSG_OPEN_RSP = 3,
    ZIB_PIPE_MSG_CLOSE_RSP = 4,
    ZIB_PIPE_MSG_CONGESTION_OVER = 5,
    ZIB_PIPE_MSG_ACCEPT = 6,
};
using PipeFn = void (*)(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RTF_PipeMsgProcessFuncRegister(uint32_t cid, PipeFn receiver);
uint32_t ZIB_PipeOpen(uint32_t cid, uint32_t sockPid, uint32_t socketId); // the new pipe, whatever the answer will say
uint32_t ZIB_PipeClose(uint32_t pipe);
uint32_t ZIB_PipeCloseLocal(uint32_t pipe); // without an answer
uint32_t ZIB_PipeOpenRsp(uint32_t pipe, uint32_t one);
uint32_t ZIB_PipeCloseRsp(uint32_t pipe);
uint32_t ZIB_PipeTokenSet(uint32_t pipe, const uint32_t param[3]);
uint32_t QOD_PipePTInit(void *tokenHandle, const uint32_t param[4]);
uint32_t ZIB_PipeLowPrioSchAreaSchNumUpdate(uint32_t cid, uint32_t area, uint32_t number);

// A token is a permission to send; nothing is returned or leaked. ZIB_CONGESTED when the pipe takes no more.
uint32_t MBUF_TokenAlloc_fl(uint32_t pipe, MBUF_S *buf, Handle memory, const char *file, uint32_t line);
uint32_t DMS_PipeHighPrioTokenAlloc(uint32_t pipe, uint32_t *count); // also under congestion

// Message buffers.
uint32_t SOCK_RecvMbuf_fl(uint32_t pipe, uint32_t zero, MBUF_S **out, SOCK_RECV_S *info, uint32_t *handle,
                          void *scratch, const char *file, uint32_t line);
void *MBUF_GetControlInfo(MBUF_S *buf, uint32_t kind); // null for an unknown kind
uint32_t MBUF_GetTotalDataLength(const MBUF_S *buf);
uint8_t *MBUF_MakeMemoryContinuous_fl(MBUF_S *buf, uint32_t offset, uint32_t len, uint32_t module, const char *file,
                                      uint32_t line); // null when that passes the end
uint32_t SOCK_MBufAlloc_fl(const SOCK_FD_S *fd, uint32_t len, MBUF_S **out, Handle memory, const char *file,
                           uint32_t line); // zeroed
uint32_t MBUF_CopyDataFromBufferToMBuf(MBUF_S *buf, uint32_t offset, uint32_t len, const void *data, Handle memory);
uint32_t MBUF_SetExceptionId(MBUF_S *buf, uint32_t id);
uint32_t MBUF_SetStackDebugInfo_fl(MBUF_S *buf, uint32_t cid, const char *file, uint32_t line);
uint32_t SOCK_SetMbufCtlInfo_fl(MBUF_S *buf, const SOCK_CTRL_S *ctrl, Handle memory, const char *file, uint32_t line);
// Takes the buffer over in every case, also when it fails. A packet lost later is no error.
uint32_t MBUF_Send_fl(uint32_t pipe, MBUF_S *buf, void *pipeData, const char *file, uint32_t line);
void MBUF_Destroy_fl(MBUF_S *buf, const char *file, uint32_t line); // null is ignored
