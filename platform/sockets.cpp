// What components call: finds the service, translates the arguments and calls one method.
#include "platform/sockets.h"

#include <algorithm>
#include <cstring>

#include "platform/bytes.h"
#include "platform/sim/log.h"
#include "platform/sim/memory.h"
#include "platform/sim/registry.h"
#include "platform/sim/sockets.h"

// Null for a null 'app' as well as for a PID without a socket service, so the requests below need
// one test for both.
static SocketService *ServiceOf(const SOCK_APP_S *app)
{
    return app ? Registry::Find<SocketService>(IdKind::SocketService, app->sockPid) : nullptr;
}

static SocketService *ServiceOfPipe(uint32_t pipe)
{
    return Registry::Find<SocketService>(IdKind::Pipe, pipe);
}

// For calls that name nothing but the instance: the service of the router on which it runs.
static SocketService *ServiceOfCaller()
{
    // Without a running component there is no router to look up, and the result is null.
    const Component *caller = Loop::Current();
    return caller ? Registry::Find<SocketService>(IdKind::SocketService, caller->Home().Number()) : nullptr;
}

static std::span<const uint8_t> BytesOf(const void *data, uint32_t len)
{
    return {static_cast<const uint8_t *>(data), len};
}

uint32_t SOCK_AppRegisterWithTlv(const SOCK_APP_S *app, uint32_t sn, const void *block, uint32_t len)
{
    constexpr uint32_t kBlock = 52;
    SocketService *service = ServiceOf(app);
    // The size of the block is checked here, its content is passed on unread.
    if (!service || !block || len != kBlock)
        return WrongUse();
    service->Register(app->appCid, BytesOf(block, len), sn);
    return 0;
}

// A raw IPv4 socket for RSVP, whose handle is its address, with its six options.
static bool IsSound(uint32_t handle, uint32_t kind, const SOCK_CREATE_S *create, const SOCK_BUF_S *options)
{
    constexpr uint32_t kRaw = 3;
    constexpr uint8_t kIpv4 = 2;
    constexpr uint32_t kRsvp = 46;
    if (!create || !options || !options->data)
        return false;
    // The global socket has handle 0 but is created with the address SOCK_NONE, so 0 is translated
    // before the comparison. Any other handle must equal localAddr: 0x0A000001 goes with
    // 0x0A000001. The options must fill exactly 6 * 16 = 96 bytes.
    const uint32_t address = handle == 0 ? SOCK_NONE : handle;
    return kind == kRaw && create->family == kIpv4 && create->protocol == kRsvp && create->localAddr == address &&
           options->len == 6 * sizeof(SOCK_OPTION_S);
}

uint32_t SOCK_CreateSocketEx2(uint32_t handle, uint32_t kind, const SOCK_CREATE_S *create, const SOCK_BUF_S *options,
                              const SOCK_APP_S *app, uint32_t sn)
{
    SocketService *service = ServiceOf(app);
    if (!service || !IsSound(handle, kind, create, options))
        return WrongUse();
    service->Create(app->appCid, handle, sn);
    return 0;
}

uint32_t SOCK_CloseSocket2_fl(uint32_t handle, const SOCK_FD_S *fd, const SOCK_APP_S *app, uint32_t sn, Handle,
                              const char *, uint32_t)
{
    SocketService *service = ServiceOf(app);
    if (!service || !fd)
        return WrongUse();
    service->Close(app->appCid, *fd, handle, sn);
    return 0;
}

uint32_t SOCK_AttachSocket2(const SOCK_FD_S *fd, uint32_t handle, uint32_t mode, const SOCK_APP_S *app, uint32_t sn)
{
    SocketService *service = ServiceOf(app);
    // Modes above 1 are turned away here, so the else branch below means exactly mode 0.
    if (!service || !fd || mode > 1)
        return WrongUse();
    if (mode == 1)
        service->Attach(app->appCid, *fd, handle, sn);
    else
        service->Detach(app->appCid, *fd, handle, sn);
    return 0;
}

uint32_t SOCK_BindIf2(const SOCK_FD_S *fd, const SOCK_BIND_S *bind, uint32_t one, const SOCK_APP_S *app, uint32_t sn)
{
    SocketService *service = ServiceOf(app);
    // Of the bind structure ifIndex alone is passed on; the count 'one' must be 1 because one
    // structure is read.
    if (!service || !fd || !bind || one != 1)
        return WrongUse();
    service->Bind(app->appCid, *fd, bind->ifIndex, sn);
    return 0;
}

uint32_t SOCK_UnbindIf2(const SOCK_FD_S *fd, const SOCK_BIND_S *bind, uint32_t one, const SOCK_APP_S *app, uint32_t sn)
{
    SocketService *service = ServiceOf(app);
    if (!service || !fd || !bind || one != 1)
        return WrongUse();
    service->Unbind(app->appCid, *fd, bind->ifIndex, sn);
    return 0;
}

uint32_t SOCK_SyncEventNotify2(const SOCK_FD_S *fd, uint32_t event, const SOCK_APP_S *app, uint32_t sn)
{
    SocketService *service = ServiceOf(app);
    // 0 marks an event without an answer. None of the three answers has that value: event 0 gives
    // 17, event 7 gives 18 and event 9 gives 20. The socket in 'fd' must be named but is not
    // passed on.
    uint8_t answer = 0;
    if (event == 0)
        answer = SOCK_MSG_SYNC_CONFIRMED;
    else if (event == 7)
        answer = SOCK_MSG_BACKUP_NOTED;
    else if (event == 9)
        answer = SOCK_MSG_SWITCHED;
    if (!service || !fd || answer == 0)
        return WrongUse();
    service->Synchronise(app->appCid, answer, sn);
    return 0;
}

uint32_t SOCK_SetOption2(const SOCK_FD_S *fd, const SOCK_BUF_S *option, const SOCK_APP_S *app, uint32_t sn)
{
    constexpr uint32_t kHead = 12;
    SocketService *service = ServiceOf(app);
    if (!service || !fd || !option || !option->data || option->len < kHead)
        return WrongUse();
    const std::span<const uint8_t> bytes = BytesOf(option->data, option->len);
    // The length word lies in bytes 8 to 11 in native order and is copied out, since the data need
    // not be aligned. With len 16 it may be at most 4. The subtraction below cannot wrap, because
    // len has been tested against kHead.
    uint32_t length = 0; // behind the head, as the option says itself
    std::memcpy(&length, &bytes[8], sizeof(length));
    if (length > option->len - kHead)
        return WrongUse();
    service->SetOption(app->appCid, *fd, bytes, sn);
    return 0;
}

int SOCK_ParseMsg(const void *msg, SOCK_PARSED_S *out)
{
    const auto *at = static_cast<const uint8_t *>(msg);
    if (!msg || !out)
        return -1;
    // No buffer size is passed in, so the message must really have as many bytes as its first two
    // say. 28 is the end of the return code, which starts at byte 24.
    const uint32_t length = LoadBe16(at);
    if (length < 28)
        return -1;
    *out = {.type = at[3], .socketId = LoadBe32(at + 12), .handle = LoadBe32(at + 16)};
    // The assignment above has zeroed the fields it does not name, so after a path message pipeId,
    // returnCode, sequence and ifIndex are 0.
    if (out->type == SOCK_MSG_PATH)
        return 0;
    out->pipeId = LoadBe32(at + 20);
    out->returnCode = LoadBe32(at + 24);
    // Two optional words: a length of 28 leaves both 0, 32 brings the sequence number, 36 the
    // interface as well.
    out->sequence = length >= 32 ? LoadBe32(at + 28) : 0;
    out->ifIndex = length >= 36 ? LoadBe32(at + 32) : 0;
    return 0;
}

uint32_t SOCK_ResponseMsg(const void *msg, const SOCK_PARSED_S *parsed)
{
    // Tests its arguments and does nothing else; no service hears of the response.
    return msg && parsed ? 0 : WrongUse();
}

uint32_t RTF_PipeMsgProcessFuncRegister(uint32_t cid, PipeFn receiver)
{
    auto *component = Registry::Find<Component>(IdKind::Cid, cid);
    if (!component)
        return WrongUse();
    // A later call replaces the receiver, and null is stored like any other value.
    component->pipeReceiver = receiver;
    return 0;
}

uint32_t ZIB_PipeOpen(uint32_t cid, uint32_t sockPid, uint32_t socketId)
{
    auto *service = Registry::Find<SocketService>(IdKind::SocketService, sockPid);
    // The result is a pipe number, so an unknown service is reported as SOCK_NONE and not as an
    // error code.
    return service ? service->OpenPipe(cid, socketId) : SOCK_NONE;
}

uint32_t ZIB_PipeClose(uint32_t pipe)
{
    SocketService *service = ServiceOfPipe(pipe);
    if (!service)
        return WrongUse();
    service->ClosePipe(pipe, true);
    return 0;
}

uint32_t ZIB_PipeCloseLocal(uint32_t pipe)
{
    // A pipe that no longer exists is no error here, while ZIB_PipeClose treats it as wrong use.
    if (SocketService *service = ServiceOfPipe(pipe))
        service->ClosePipe(pipe, false);
    return 0;
}

uint32_t ZIB_PipeOpenRsp(uint32_t, uint32_t)
{
    return 0; // the service opens pipes of its own only when a scenario asks, and none of them carries traffic
}

uint32_t ZIB_PipeCloseRsp(uint32_t)
{
    return 0;
}

uint32_t ZIB_PipeTokenSet(uint32_t pipe, const uint32_t param[3])
{
    if (!param)
        return WrongUse();
    // Null parameters are the one wrong use; for an unknown pipe the tokens are dropped and the
    // result is still 0.
    if (SocketService *service = ServiceOfPipe(pipe))
        service->SetTokens(pipe, param);
    return 0;
}

uint32_t QOD_PipePTInit(void *, const uint32_t param[4])
{
    if (!param)
        return WrongUse();
    // No pipe is named, so the four words go to the service of the running component's router.
    // Outside a component they are dropped without an error.
    if (SocketService *service = ServiceOfCaller())
        service->Keep("tokens", {param, 4});
    return 0;
}

uint32_t ZIB_PipeLowPrioSchAreaSchNumUpdate(uint32_t cid, uint32_t area, uint32_t number)
{
    // The component must exist, but it does not choose the service: that is the one of the router
    // whose component is running now.
    if (!Registry::Find<Component>(IdKind::Cid, cid))
        return WrongUse();
    const uint32_t param[] = {cid, area, number};
    if (SocketService *service = ServiceOfCaller())
        service->Keep("low priority", param);
    return 0;
}

uint32_t MBUF_TokenAlloc_fl(uint32_t pipe, MBUF_S *buf, Handle, const char *, uint32_t)
{
    SocketService *service = ServiceOfPipe(pipe);
    if (!service || !buf)
        return WrongUse();
    // The steps of sending (token, copy, control words, send) each ask for a failure of their own.
    // A nonzero one becomes the result of this call, and no token is asked for.
    const uint32_t failure = service->TakeSendFailure(SocketService::SendStep::Token);
    return failure != 0 ? failure : service->AskToken(pipe, false);
}

uint32_t DMS_PipeHighPrioTokenAlloc(uint32_t pipe, uint32_t *count)
{
    SocketService *service = ServiceOfPipe(pipe);
    return service && count ? service->AskToken(pipe, true) : WrongUse();
}

uint32_t SOCK_RecvMbuf_fl(uint32_t pipe, uint32_t, MBUF_S **out, SOCK_RECV_S *info, uint32_t *handle, void *,
                          const char *file, uint32_t line)
{
    // Cleared before the other arguments are tested, so the caller finds null here after a wrong
    // call too.
    if (out)
        *out = nullptr;
    SocketService *service = ServiceOfPipe(pipe);
    if (!service || !out || !info || !handle)
        return SOCK_RECV_ERROR;
    const uint32_t ret = service->Read(pipe, out, handle);
    // Whether a packet came is told by the pointer, not by the code in ret. Without one, 'info'
    // stays as it was. With one, the buffer takes the file and line of the receiver.
    if (*out) {
        *info = (*out)->recv;
        (*out)->file = file;
        (*out)->line = line;
    }
    return ret;
}

void *MBUF_GetControlInfo(MBUF_S *buf, uint32_t kind)
{
    if (!buf)
        return nullptr;
    // Both results point into the buffer itself: writing through them changes it, and they end
    // with it.
    if (kind == MBUF_CTRL_RECV)
        return &buf->recv;
    return kind == MBUF_CTRL_CAPTURE ? &buf->capture : nullptr;
}

uint32_t MBUF_GetTotalDataLength(const MBUF_S *buf)
{
    return buf ? static_cast<uint32_t>(buf->bytes.size()) : 0;
}

static bool IsInside(const MBUF_S *buf, uint32_t offset, uint32_t len)
{
    // The sum is taken in 64 bits so that it cannot wrap: offset 0xFFFFFFFF with len 2 gives
    // 0x100000001, not 1. A range of length 0 at the very end still counts as inside.
    return buf && uint64_t{offset} + len <= buf->bytes.size();
}

uint8_t *MBUF_MakeMemoryContinuous_fl(MBUF_S *buf, uint32_t offset, uint32_t len, uint32_t, const char *, uint32_t)
{
    // The bytes lie in one vector already, so nothing moves and the result points straight into
    // the buffer.
    return IsInside(buf, offset, len) ? buf->bytes.data() + offset : nullptr;
}

uint32_t SOCK_MBufAlloc_fl(const SOCK_FD_S *fd, uint32_t len, MBUF_S **out, Handle, const char *file, uint32_t line)
{
    if (!out)
        return WrongUse();
    *out = nullptr;
    auto *service = fd ? Registry::Find<SocketService>(IdKind::Socket, fd->socketId) : nullptr;
    const Component *caller = Loop::Current();
    // Lengths from 1 to 65535 are accepted. A planned lack of memory hits the component that is
    // running; outside a component none is applied. These cases share one code, and 'out' is null
    // after each.
    if (!service || len == 0 || len > 0xFFFF || (caller && IsAllocationToFail(caller->Cid())))
        return SOCK_NO_MBUF;
    *out = service->NewBuffer(std::vector<uint8_t>(len), file, line);
    return 0;
}

uint32_t MBUF_CopyDataFromBufferToMBuf(MBUF_S *buf, uint32_t offset, uint32_t len, const void *data, Handle)
{
    if (!data || !IsInside(buf, offset, len))
        return WrongUse();
    // A failure leaves the bytes untouched, and the buffer still belongs to the caller.
    if (const uint32_t failure = buf->service->TakeSendFailure(SocketService::SendStep::Copy))
        return failure;
    std::copy_n(static_cast<const uint8_t *>(data), len, buf->bytes.begin() + offset);
    return 0;
}

uint32_t MBUF_SetExceptionId(MBUF_S *buf, uint32_t id)
{
    if (!buf)
        return WrongUse();
    buf->exceptionId = id;
    return 0;
}

uint32_t MBUF_SetStackDebugInfo_fl(MBUF_S *buf, uint32_t, const char *, uint32_t)
{
    return buf ? 0 : WrongUse();
}

uint32_t SOCK_SetMbufCtlInfo_fl(MBUF_S *buf, const SOCK_CTRL_S *ctrl, Handle, const char *, uint32_t)
{
    if (!buf || !ctrl)
        return WrongUse();
    // Stored before the failure is asked for, so the buffer holds the new control words even when
    // the result is nonzero.
    buf->ctrl = *ctrl;
    return buf->service->TakeSendFailure(SocketService::SendStep::Control);
}

uint32_t MBUF_Send_fl(uint32_t pipe, MBUF_S *buf, void *, const char *, uint32_t)
{
    if (!buf)
        return WrongUse();
    // The failure comes from the buffer's own service, because the pipe may be unknown. From here
    // each path frees the buffer or hands it to Send, so the caller must not touch it again,
    // whatever the result.
    if (const uint32_t failure = buf->service->TakeSendFailure(SocketService::SendStep::Send)) {
        buf->service->FreeBuffer(buf);
        return failure;
    }
    if (SocketService *service = ServiceOfPipe(pipe))
        return service->Send(pipe, buf);
    buf->service->FreeBuffer(buf);
    return WrongUse();
}

void MBUF_Destroy_fl(MBUF_S *buf, const char *, uint32_t)
{
    if (buf)
        buf->service->FreeBuffer(buf);
}
