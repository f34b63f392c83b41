// The one point through which every RSVP packet leaves the instance.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

// RSVP_OK also for a packet that is held back: while a job runs that must not send, and beyond the budget of one that
// may send little. The packet stays the caller's. 'pkt' gets the interface by which a packet from the LSR-ID leaves.
uint32_t RSVP_SendSockMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Whether the next packet of the running job would be beyond its budget.
bool RSVP_IsJobBudgetSpent(const RSVP_LOCAL_DATA_S *local);

// How the outcome is traced.
enum : uint32_t {
    RSVP_SEND_DONE = 0,
    RSVP_SEND_FAILED = 1,
    RSVP_SEND_CONGESTED = 2,
    RSVP_SEND_NO_SOCKET = 3, // or no buffer
};
// The packet trace that a packet belongs to: of its socket or of its interface.
struct RSVP_PKT_TRACE_PAIR_S {
    uint32_t handle;    // 0: not traced
    uint32_t *sequence; // of the next packet
};

// Its steps
uint32_t RSVP_CheckMbufMallocOverLenth(uint16_t length);
// Replaces a socket that is not ready by that of the interface's main address, if that one is.
void RSVP_GetIfEntryMainSocketCB(uint32_t outIfIndex, RSVP_SOCKET_CB_S **socket, uint32_t *status,
                                 RSVP_LOCAL_DATA_S *local);
void RSVP_FillCtrlInfo(SOCK_CTRL_S *ctrl, const RSVP_PKT_INFO_S *pkt, const RSVP_PKT_TRACE_PAIR_S &trace,
                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AllocMbufToken(const SOCK_FD_S *fd, RSVP_SOCKET_CB_S *socket, MBUF_S *buf, uint32_t msgType,
                             uint32_t *status, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetMbufSndCapFlag(MBUF_S *buf, const RSVP_PKT_INFO_S *pkt, const SOCK_FD_S *fd, RSVP_LOCAL_DATA_S *local);
// The buffer is gone afterwards, whatever the result.
uint32_t RSVP_MBufSend(MBUF_S *buf, uint32_t pipeId, const SOCK_CTRL_S *ctrl, RSVP_LOCAL_DATA_S *local);
