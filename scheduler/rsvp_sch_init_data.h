// What construction puts into the local data and teardown takes out of it: memory handles, trees, defaults, identifier
// pools and buffers.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_InitDataHandle(RSVP_LOCAL_DATA_S *local);
void RSVP_DeInitDataHandle(RSVP_LOCAL_DATA_S *local);

// The order of every tree, and the link of every list.
uint32_t RSVP_InitTreesInLocal(RSVP_LOCAL_DATA_S *local);
void RSVP_InitIfTreesInLocal(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLocalTreeNbr(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLocalTreeFrr(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLocalTreeLogAlarm(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLocalTreeDbg(RSVP_LOCAL_DATA_S *local);

// Defaults of all settings. The configuration changes them later.
uint32_t RSVP_InitConfigInLocal(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLocalCfgInfo(RSVP_LOCAL_DATA_S *local);
void RSVP_InitLocalGr(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateIndexPool(RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteIndexPool(RSVP_LOCAL_DATA_S *local);
void RSVP_SetLspPoolStep(RSVP_LOCAL_DATA_S *local); // wider steps on large routers
uint32_t RSVP_CreatePipeDataPacket(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyPipeDataPacket(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateGlobalMem(RSVP_LOCAL_DATA_S *local);
void RSVP_FreeGlobalMem(RSVP_LOCAL_DATA_S *local);

// Diagnosis of LSPs that time out; made when it is first switched on.
uint32_t RSVP_InitOrluInfoInLocal(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DestroyOrluInfoInLocal(RSVP_LOCAL_DATA_S *local);

// Emptying the stores. Stop of work uses them too.
void RSVP_DestructGlobelTree(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyNodeIdNbrTree(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyIpAddrTree(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyIfTree(RSVP_LOCAL_DATA_S *local);
void RSVP_ReleaseLastRecordCacheList(RSVP_LOCAL_DATA_S *local);
