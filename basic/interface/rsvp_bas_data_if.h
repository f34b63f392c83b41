// Interface entries with their addresses. The interface code fills them from the interface manager's reports.
#pragma once
#include "include/rsvp_fwd.h"

// RSVP_EXISTS with the entry when there is one already.
uint32_t RSVP_CreateIfEntry(uint32_t ifIndex, RSVP_IFENTRY_S **out, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InitIfEntry(RSVP_IFENTRY_S *ifEntry, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
RSVP_IFENTRY_S *RSVP_FindIfEntry(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// What is counted for the interface, made when there is none yet. Null without the interface or without memory.
RSVP_IFENTRY_STAT_INFO_S *RSVP_GetIfentryStatInfoByIfIndex(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetIfEntryByAddr(uint32_t address, RSVP_IFENTRY_S **out, RSVP_LOCAL_DATA_S *local);
// The one way to change the RSVP_IF_TASK_ bits; 'set' wins. The standby counts the jobs that a switchover would have to
// start.
void RSVP_ChangeIfTasks(RSVP_IFENTRY_S *ifEntry, uint32_t set, uint32_t clear, RSVP_LOCAL_DATA_S *local);
// Deletes the entry unless something still needs it. RSVP_OK in both cases.
uint32_t RSVP_DeleteIfEntryByPointer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// Frees the entry whatever needs it, and in this copy alone. Its addresses stay.
void RSVP_FreeIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

// This router's own: the LSR-ID, or a local address whose socket is not being closed.
bool RSVP_IsLocalAddr(uint32_t address, const RSVP_LOCAL_DATA_S *local);
// A new address record: its socket is closed and in no tree. The caller links it. Null when memory is short.
RSVP_ADDR_S *RSVP_NewAddr(uint32_t address, uint32_t prefixLen, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// Frees a local address or the identifier of a TE link, with everything that waits for its socket.
void RSVP_DeleteAddr(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);

// Loopbacks, as the interface manager reports their addresses
uint32_t RSVP_ProcLoopbackIfEntry(uint32_t ifIndex, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLoopbackIfEntry(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLoopbackIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddLoopbackIpAddr(RSVP_IFENTRY_S *ifEntry, const RSVP_IFM_ADDR_S *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteLoopbackIfEntry(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// The most decoded messages that may wait in all session queues together, by the size of the board.
void RSVP_SetMaxMsgNumLimit(RSVP_LOCAL_DATA_S *local);
