// Message counters of interfaces and caches, last records of caches, generic debug access, and the end of all records.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/calendar.h"
#include "platform/list.h"

void RSVP_InitGenDebugLib(RSVP_LOCAL_DATA_S *local);
void RSVP_DeinitGenDebugLib(RSVP_LOCAL_DATA_S *local);

// Messages of an interface by type, 255 for a bad one. Nothing without an interface entry.
void RSVP_RecodeInterfaceRecvPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceSendPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceSendPacketFailed(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceRetransPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_RecodeInterfaceRetransAckPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
// Of the last two, the part that counts by type.
void RSVP_IncreaseInterfaceRetransPktSendNum(uint32_t msgType, RSVP_IFENTRY_S *ifEntry);
void RSVP_IncreaseInterfaceRetransAckPktNum(uint32_t msgType, RSVP_IFENTRY_S *ifEntry);

// A message through a cache
void RSVP_RecodeLspPacketInfo(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordCacheUpdateTime(RSVP_CACHE_S *cache);

// What is kept of a cache that has gone.
struct RSVP_CACHE_LAST_RECORD_S {
    DLL_NODE listNode;
    uint32_t number; // one more than that of the record before it
    uint16_t tunnelId;
    uint16_t lspId;
    uint32_t tunnelExtId;
    uint32_t destination;
    uint8_t type;     // RSVP_CACHE_
    uint32_t ifIndex; // by which its messages came or left
    Systime releaseTime;
    uint64_t updateTimes[6]; // the cache's ring as it stood
};
void RSVP_RecordCacheLastRecord(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeCacheLastRecord(RSVP_LOCAL_DATA_S *local);

// Writes the markers between the health-check counters.
void RSVP_InitFlowStat(RSVP_LOCAL_DATA_S *local);
// Counters of all peer channels back to 0.
uint32_t RSVP_ClearTeStatistics(RSVP_LOCAL_DATA_S *local);
// The state of the peers, for the diagnostic log.
void RSVP_WriteAllCompCommunInfoLog(RSVP_LOCAL_DATA_S *local);

// Frees all that was kept for the operator, with its timers: events, alarms, errors, packets and messages. The stores
// stay ready for use.
void RSVP_FreeMaintainRecords(RSVP_LOCAL_DATA_S *local);
