// The global record: RSVP on or off for the instance, and every setting that holds for all of it. Also manual peers.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_bfd.h"
#include "include/rsvp_wire.h"

// The record as the configuration framework keeps it. 'bfd' and 'rroPolicy' are read by their features.
struct RSVP_GLOBAL_CFG_REC_S {
    uint32_t isDownReasonSet; // 1: sendDownReason applies
    uint32_t hello;
    uint32_t gracefulRestart;
    uint32_t srefresh;
    uint32_t egressResv;
    uint32_t restartTime;  // s
    uint32_t recoveryTime; // s
    uint16_t helloLostCount;
    uint16_t helloInterval;     // s
    uint16_t maxChallenge;      // without a response
    uint16_t challengeInterval; // ms
    uint16_t refreshInterval;   // s
    uint16_t keepMultiplier;
    uint32_t retransDelta;
    uint32_t retransInterval; // ms
    uint32_t bwCompatible;
    uint32_t rroPolicy[5];
    uint32_t sessionAttrNoAffinity;
    uint32_t sendDownReason;
    uint32_t bfd;
    RSVP_BFD_PARAM_S bfdParam;
    uint32_t softPreemptTime; // s
    uint32_t reliable;
    uint8_t gracefulShutdown;
    uint16_t gshutDeleteTime; // s
    uint8_t detour;
    uint8_t crcClass; // CRC-compatible class numbers
};
void RSVP_WireGlobalCfg(auto &io, auto &record)
{
    WIRE_SKIP(4);
    WIRE_U32(record.isDownReasonSet);
    WIRE_U32(record.hello);
    WIRE_U32(record.gracefulRestart);
    WIRE_U32(record.srefresh);
    WIRE_U32(record.egressResv);
    WIRE_SKIP(4);
    WIRE_U32(record.restartTime);
    WIRE_U32(record.recoveryTime);
    WIRE_U16(record.helloLostCount);
    WIRE_U16(record.helloInterval);
    WIRE_U16(record.maxChallenge);
    WIRE_U16(record.challengeInterval);
    WIRE_U16(record.refreshInterval);
    WIRE_U16(record.keepMultiplier);
    WIRE_U32(record.retransDelta);
    WIRE_U32(record.retransInterval);
    WIRE_U32(record.bwCompatible);
    for (auto &word : record.rroPolicy)
        WIRE_U32(word);
    WIRE_U32(record.sessionAttrNoAffinity);
    WIRE_U32(record.sendDownReason);
    WIRE_U32(record.bfd);
    WIRE_U32(record.bfdParam.uiInterval0);
    WIRE_U32(record.bfdParam.uiInterval1);
    WIRE_U32(record.bfdParam.uiMultiplier);
    WIRE_U32(record.softPreemptTime);
    WIRE_U8(record.bfdParam.ucProcessPst);
    WIRE_U8(record.bfdParam.uiTosExp);
    WIRE_U32(record.reliable);
    WIRE_U8(record.gracefulShutdown);
    WIRE_U16(record.gshutDeleteTime);
    WIRE_U8(record.detour);
    WIRE_U8(record.crcClass);
}
RSVP_GLOBAL_CFG_REC_S RSVP_ReadGlobalCfg(const uint8_t *record);

// The record, live and stored.
uint32_t RSVP_ProcGlobalConfigFromCmd(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGlobalConfigFromRestore(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// Its steps.
uint32_t RSVP_ProcGlobalOpCodeCreate(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGlobalCfgExt(const uint8_t *record, uint32_t isRestore, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGlobalOpCodeDelete(RSVP_LOCAL_DATA_S *local);

// The period that the instance announces and uses, ms.
void RSVP_CfgGlobalRefreshInterval(uint32_t interval, uint32_t isRestore, RSVP_LOCAL_DATA_S *local);
void RSVP_RefreshPathAgingTimeForAllRsvpSocket(RSVP_LOCAL_DATA_S *local);

// CRC-compatible class numbers. A change sends every Path of this ingress once more, in the background.
uint32_t RSVP_CfgGlobalCrcCompatible(uint32_t isCompatible, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateRefreshPathForCrcClassnumJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgRefreshPathForCrcClassnumJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// A manual peer with its keys.
uint32_t RSVP_ProcNbrConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
