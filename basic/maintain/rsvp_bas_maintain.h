// Black box, generic debug access, statistics and last records of caches.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitBlackBoxInfo(RSVP_LOCAL_DATA_S *local);
void RSVP_DeInitBlackBoxInfo(RSVP_LOCAL_DATA_S *local);
void RSVP_InitGenDebugLib(RSVP_LOCAL_DATA_S *local);
void RSVP_DeinitGenDebugLib(RSVP_LOCAL_DATA_S *local);
void RSVP_InitFlowStat(RSVP_LOCAL_DATA_S *local);
void RSVP_FreeCacheLastRecord(RSVP_LOCAL_DATA_S *local);

// Writes four words of a record that corrupted memory to the diagnostic log.
void RSVP_RecoredMemErrDiagLog(const uint32_t words[4], RSVP_LOCAL_DATA_S *local);
// Keeps identity and last times of a cache that goes.
void RSVP_RecordCacheLastRecord(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Counters of all peer channels back to 0.
uint32_t RSVP_ClearTeStatistics(RSVP_LOCAL_DATA_S *local);

// Summaries for the diagnostic log: messages and retransmissions, state of the peers, records of the main stores.
void RSVP_WriteGlobalPktStatInfoLog(RSVP_LOCAL_DATA_S *local);
void RSVP_WriteAllCompCommunInfoLog(RSVP_LOCAL_DATA_S *local);
void RSVP_WriteStatisticInfoLog(RSVP_LOCAL_DATA_S *local);
// Messages of an interface by type, 255 for a bad one. Nothing without an interface entry.
void RSVP_RecodeInterfaceRecvPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceSendPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceSendPacketFailed(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceRetransPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceRetransAckPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
// A message through a cache
void RSVP_RecodeLspPacketInfo(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordCacheUpdateTime(RSVP_CACHE_S *cache);
