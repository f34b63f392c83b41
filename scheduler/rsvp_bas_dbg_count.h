// What displays and logs count and name: RSVP messages of the whole instance, blocks of a neighbour, texts of the
// states of backup and smoothing.
#pragma once
#include "include/rsvp_fwd.h"

// Messages by type; a Bundle counts itself and each message in it.
void RSVP_IncrP2pPktRcvNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_IncrP2mpPktRcvNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local);
// 'cache' is the path send cache from which a Path goes, or null.
void RSVP_IncrP2pPktSndNo(uint32_t msgType, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_IncrP2mpPktSndNo(uint32_t msgType, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_IncrP2pRetransSndNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_IncrP2mpRetransSndNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_IncrP2pRetransAckNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local);
void RSVP_IncrP2mpRetransAckNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local);

// Blocks that come from the neighbour, and connected reservations that come from it.
void RSVP_GetPsbNumber(const RSVP_NBR_S *nbr, uint32_t *count, RSVP_LOCAL_DATA_S *local);
void RSVP_GetRsbNumber(const RSVP_NBR_S *nbr, uint32_t *count, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // how displays show the state of the backup
    RSVP_BACKUP_NORMAL = 1,
    RSVP_BACKUP_INIT = 2,
    RSVP_BACKUP_STALE = 5,
    RSVP_BACKUP_WAIT_BATCH_BAK_ACK = 15,
    RSVP_BACKUP_WAIT_END_ACK = 17,
    RSVP_BACKUP_BATCH_BAK = 39,
    RSVP_BACKUP_REQ_VERIFY = 45,
    RSVP_BACKUP_VERIFY = 47,
    RSVP_BACKUP_PROTECT = 53,
    RSVP_BACKUP_NOT_PROTECT = 54,
};
inline constexpr uint32_t RSVP_STATE_TEXT_SIZE = 32; // of the buffer for a state's text
void RSVP_GetBackupCommState(uint32_t nsrState, uint32_t *code, RSVP_LOCAL_DATA_S *local); // unchanged for state 0
void RSVP_ParseHaNsrSmthStateString(uint32_t code, char *text);
void RSVP_ParseActiveSmthStateString(uint32_t state, char *text);
