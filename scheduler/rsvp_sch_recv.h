// The receive entry: every message that reaches the instance comes in here, one at a time.
#pragma once
#include "include/rsvp_fwd.h"

struct MmgrInst;
using RSVP_MSG_HANDLER = uint32_t (*)(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
using RSVP_MMGR_VISITOR = uint32_t (*)(MmgrInst *inst, RSVP_LOCAL_DATA_S *local);

extern "C" uint32_t RSVP_RecvProc(uint8_t *msg, RSVP_LOCAL_DATA_S *local); // called by the host

uint32_t RSVP_ProcMsgByIntfType(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCtlMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);  // interface 3: peer components
uint32_t RSVP_ProcCtl2Msg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local); // interface 4

// Calls the handler for each packed sub-message. Each begins with its own 16-bit length, which lies inside the message.
uint32_t RSVP_IterProcMsg(const uint8_t *msg, RSVP_MSG_HANDLER handler, RSVP_LOCAL_DATA_S *local);

// Flow control: a peer takes messages again. Several channels may go to one peer.
uint32_t RSVP_ProcDecongestMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VisitMmgrInstanceByPid(uint32_t pid, RSVP_MMGR_VISITOR visit, RSVP_LOCAL_DATA_S *local);
MmgrInst *RSVP_GetMmgrInstanceByPid(uint32_t pid, RSVP_LOCAL_DATA_S *local);

// The system supervisor, and its CPU-overload levels 0 to 5 by which background jobs are paced
uint32_t RSVP_ProcSspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSspDbgMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecvCpuOverLoadMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_SetCpuOverLoad(uint8_t level, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_SetCpuOverLoadStart(RSVP_LOCAL_DATA_S *local);
