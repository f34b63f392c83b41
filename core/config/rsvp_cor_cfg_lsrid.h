// The LSR-ID: the address by which this router is known to its peers, with a socket of its own. The label-advertise
// record brings it, along with what an egress advertises.
#pragma once
#include "include/rsvp_fwd.h"

// Label-advertise record, live and stored
uint32_t RSVP_CfgDamLabelAdvertiseFromCmd(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgDamLabelAdvertiseFromRestore(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_CreateOrSetDamLabelAdvertise(const uint8_t *record, uint32_t isRestore, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteDamLabelAdvertise(uint32_t isRestore, RSVP_LOCAL_DATA_S *local);
void RSVP_CfgLabelAdvertise(uint32_t labelType, RSVP_LOCAL_DATA_S *local);

// A new LSR-ID, or the same one once more; 'isRestore' 1 while the stored configuration is read.
uint32_t RSVP_ProcCfgLsrId(uint32_t lsrId, uint32_t isRestore, RSVP_LOCAL_DATA_S *local);
// What a change means for the former address, whose record may be null.
void RSVP_ProcLsrIdChg(RSVP_ADDR_S *oldAddr, uint32_t isRestore, uint32_t oldLsrId, uint32_t newLsrId,
                       RSVP_LOCAL_DATA_S *local);
// And for hellos and LSPs. On the slave it is only marked: a new master catches up on it.
uint32_t RSVP_LsrIdChgProc(uint32_t newLsrId, uint32_t oldLsrId, RSVP_LOCAL_DATA_S *local);

// Parts of them. The first two may free the record.
void RSVP_ProcSocketWhenLsrIdChg(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcDistributeIpAddr(uint32_t oldLsrId, RSVP_LOCAL_DATA_S *local);
RSVP_ADDR_S *RSVP_CreateLsrIdIpAddr(uint32_t lsrId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLsrIdIpAddr(RSVP_ADDR_S *addr, uint32_t lsrId, RSVP_LOCAL_DATA_S *local);
