// Packets from the pipe of the socket service: read in small batches, so that other messages get their turn, checked as
// IP packets and handed to the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_WAITING_PACKET_S;
struct SOCK_RECV_S;

void RSVP_PipeRecv(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local);

// Its steps. The first reads one packet: RSVP_OK whatever becomes of it, RSVP_ERR when there was none to read.
uint32_t RSVP_PipeDataProc(uint32_t pipe, uint32_t handle, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSocketData(uint8_t *packet, uint32_t length, const SOCK_RECV_S *info, RSVP_LOCAL_DATA_S *local);
// A PLR's Path that comes back from the instance that has its LSP.
uint32_t RSVP_ProcKnownPath(uint8_t *packet, uint32_t length, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// A packet that has waited until its sender could be judged.
uint32_t RSVP_ProcWaitingPacket(RSVP_WAITING_PACKET_S *waiting, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckSocketData(const uint8_t *packet, uint32_t length, const SOCK_RECV_S *info,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillPktInfo(RSVP_PKT_INFO_S *pkt, uint8_t *packet, uint32_t length, const SOCK_RECV_S *info);
