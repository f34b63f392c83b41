// The reliable channel to the interface manager. A request is repeated until RSVP_VerificationIfmMsg confirms it.
#pragma once
#include "include/rsvp_fwd.h"

struct MmgrInst;

uint32_t RSVP_HA_CreateMmgrIfmInstance(RSVP_LOCAL_DATA_S *local);

// A request that the channel refuses returns RSVP_ERR. Those by address or type need the registration: until then they
// queue nothing and succeed.
uint32_t RSVP_SendIfmRegisterTommgr(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendIfmSubscribeIfInfoTommgr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendIfmUnSubscribeIfInfoTommgr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_QueryInterfaceInfo(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SubsIfInfoByIpAddr(uint32_t address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UnsubsIfInfoByIpAddr(uint32_t address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SubsIfInfoByPhyType(uint32_t phyType, RSVP_LOCAL_DATA_S *local);

// The request of this IFM_MSG_ operation and key has been answered. RSVP_ERR when none waits.
uint32_t RSVP_VerificationIfmMsg(uint32_t operation, uint32_t key, uint16_t keyType, RSVP_LOCAL_DATA_S *local);
// The manager is still at work: the oldest request is repeated later.
uint32_t RSVP_ProcIfmKeepAlive(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel, besides those that its table of operations defines
int32_t RSVP_IfmiMmgrCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_IfmiPackMsgCallback(MmgrInst *inst, uint32_t operation, void *data, uint32_t number, uint8_t *buffer,
                                  uint32_t size, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IfmiPackTlvCallback(MmgrInst *inst, uint32_t operation, void *data, uint32_t number, uint8_t *position,
                                  uint32_t room, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IfmiGetIsNeedPackTlvCallback(MmgrInst *inst, const void *data, uint32_t operation, const void *candidate,
                                           uint32_t candidateOp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IfmiMsgGetMsgSnCallback(MmgrInst *inst, uint32_t operation, const void *data, uint32_t *number,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IfmiMmgrKeekliveProc(MmgrInst *inst, uint32_t timerType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IfmiSendSnError(MmgrInst *inst, uint32_t type, uint32_t number, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IfmiMsgExceedResendCountProc(MmgrInst *inst, uint32_t operation, uint32_t count, const void *data,
                                           RSVP_LOCAL_DATA_S *local);
void RSVP_IfmiMmgrPrintCallback(MmgrInst *inst, uint32_t operation, const void *data, RSVP_LOCAL_DATA_S *local);
