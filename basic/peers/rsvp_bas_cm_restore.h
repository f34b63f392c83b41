// The stored configuration, read back at start of work: every record goes to the handler that takes it live. The peers
// come first and at once, so that their channels exist before anything needs them; a background job reads the rest and
// answers the start order when it has finished.
#pragma once
#include <initializer_list>

#include "include/rsvp_fwd.h"

struct CMF_DB_FETCH_S;

inline constexpr uint32_t RSVP_RESTORE_VIEWS = 25;

// One class of records. 'record' has the length of the row.
using RSVP_CFG_HANDLER = uint32_t (*)(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
struct RSVP_RESTORE_VIEW_S {
    uint32_t classId;
    uint16_t length;
    uint16_t isDefault; // 1: left to RSVP_HA_RestoreRecordForDefault
    RSVP_CFG_HANDLER handler;
};
extern const RSVP_RESTORE_VIEW_S g_rsvpRestoreViews[RSVP_RESTORE_VIEWS]; // in the order of reading

// RSVP_OK: the job runs, and answers the supervisor when it ends. Otherwise nothing runs and the caller answers.
uint32_t RSVP_HA_RestoreConfig(RSVP_LOCAL_DATA_S *local);

// Identifiers of the peers, by type of component
uint32_t RSVP_RestorePidByPID(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RestorePidByLRPID(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RestorePidByPIDForComp(uint32_t compType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RestorePidByIFPIDForComp(uint32_t ifIndex, uint32_t compType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RestorePidByLRPIDForComp(uint32_t compType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RestorePidByLocPIDForComp(uint32_t compType, RSVP_LOCAL_DATA_S *local);
// The instance that manages the interface, or RSVP_NO_PID.
uint32_t RSVP_HA_CMFGetRsvpPidByIf(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// Applies one record as if it had just been set.
uint32_t RSVP_HA_RestoreRecord(uint32_t db, uint32_t classId, const uint8_t *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RestoreRecordForDefault(uint32_t db, uint32_t classId, const uint8_t *record,
                                         RSVP_LOCAL_DATA_S *local);
// Selects the stored records of a class whose words have these values.
struct RSVP_DB_WORD_S {
    uint8_t field; // word of the record, counted from 0
    uint32_t value;
};
uint32_t RSVP_BeginSelect(uint32_t db, uint32_t classId, std::initializer_list<RSVP_DB_WORD_S> conditions,
                          uint32_t *select);
// Room for 'recordNum' records; the caller frees fetch->data.
uint32_t RSVP_InitCfgRecoveryBuf(CMF_DB_FETCH_S *fetch, uint16_t recordLen, uint16_t recordNum,
                                 RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_IsCfgRestoreJobExist(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartRestoreIfPidAndViewsJob(RSVP_LOCAL_DATA_S *local);
void RSVP_AbortRestoreJob(RSVP_LOCAL_DATA_S *local); // the start of work fails; nothing when none is under way
uint32_t RSVP_BkgdRestoreIfPidAndView(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// One slice of each phase: who manages the interfaces, then the views one after the other.
uint32_t RSVP_BkgdRestoreIfPid(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdRestoreView(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
