// Messages of the socket service: answers to what the channel has sent, and notices. They become events of the state
// machines in rsvp_bas_socket.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

uint32_t RSVP_ProcSocketMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// 'verifyRet' is handed back for every type that is known.
uint32_t RSVP_ProcSocketMsgByMsgType(const uint8_t *msg, const SOCK_PARSED_S *parsed, uint32_t verifyRet,
                                     RSVP_LOCAL_DATA_S *local);

void RSVP_ProcSocketCreateMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSetInetSessionOptForSocketCreate(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketCreateAckMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketBindIfMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketUnBindIfMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketCloseMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketRegisterAckMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketAppSwitchEncAckMsg(uint32_t verifyRet, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSocketAttachMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local); // standby
void RSVP_ProcSocketDetachMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local); // standby
