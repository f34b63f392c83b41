// Where the peer components are, as the configuration framework tells it: live, and read back at start of work.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_wire.h"

struct RSVP_DEPLOY_REC_S {
    uint32_t type; // RSVP_COMP_
    uint32_t pid;
    uint32_t group;
    uint32_t lrId;
    uint32_t vrId;
    uint32_t ifIndex; // of the records that tell who manages an interface; 0: who is the first instance
};

inline constexpr size_t RSVP_PID_REC_SIZE = 20;    // what is read of the records, which may be longer
inline constexpr size_t RSVP_DEPLOY_REC_SIZE = 24; // those by location or logical router tell no interface

void RSVP_WirePidRec(auto &io, auto &record)
{
    WIRE_U32(record.type);
    WIRE_U32(record.group);
    WIRE_U32(record.lrId);
    WIRE_U32(record.vrId);
    WIRE_U32(record.pid);
}
void RSVP_WireDeployRec(auto &io, auto &record)
{
    WIRE_U32(record.type);
    WIRE_U32(record.pid);
    WIRE_U32(record.group);
    WIRE_U32(record.lrId);
    WIRE_U32(record.vrId);
    WIRE_U32(record.ifIndex);
}

inline RSVP_DEPLOY_REC_S RSVP_ReadPidRec(const uint8_t *bytes)
{
    RSVP_DEPLOY_REC_S record = {};
    RSVP_READER_S in = {bytes, bytes + RSVP_PID_REC_SIZE, true};
    RSVP_WirePidRec(in, record);
    return record;
}
inline RSVP_DEPLOY_REC_S RSVP_ReadDeployRec(const uint8_t *bytes)
{
    RSVP_DEPLOY_REC_S record = {};
    RSVP_READER_S in = {bytes, bytes + RSVP_DEPLOY_REC_SIZE, true};
    RSVP_WireDeployRec(in, record);
    return record;
}

// Configuration handlers. Operations 0 and 1 add, 2 deletes, others change nothing.
uint32_t RSVP_ProcPidTable(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDeployByLocPidTable(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDeployByLrPidTable(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPidByIfNotifyMsgFromCmd(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPidByIfNotifyMsgFromRestore(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local);

void RSVP_ProcPidAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcPidDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcPidByLocAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcPidByLocDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcPidByLrAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcPidByLrDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcGfdBfdDelete(RSVP_LOCAL_DATA_S *local); // BFD is reached through fault detection, so both go
void RSVP_ProcPidByIfNotifyMsgWithIfIndex(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcPidByIfNotifyMsgWithoutIfIndex(const RSVP_DEPLOY_REC_S *record, uint32_t isRestore,
                                             RSVP_LOCAL_DATA_S *local);
