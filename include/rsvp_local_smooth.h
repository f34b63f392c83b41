// The instance's own data of agreeing with the peers after a switchover.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_peer.h"

enum : uint32_t { // what became of the clean-up of stale LSPs, by neighbour or by LSP
    RSVP_CLEANUP_PSEUDO_NBR = 0,
    RSVP_CLEANUP_NO_INTERFACE,
    RSVP_CLEANUP_OTHER_INSTANCE, // the neighbour is not of the instance in question
    RSVP_CLEANUP_NO_INTERVAL,
    RSVP_CLEANUP_NO_TIMER_MEMORY,
    RSVP_CLEANUP_NO_TIMER,
    RSVP_CLEANUP_RUNS_ALREADY,
    RSVP_CLEANUP_NO_INSTANCE,
    RSVP_CLEANUP_NO_LSP,
    RSVP_CLEANUP_ONLY_DOWNSTREAM,
    RSVP_CLEANUP_NO_JOB_MEMORY,
    RSVP_CLEANUP_NO_JOB,
    RSVP_CLEANUP_NBR_GONE_BY_TIMER,
    RSVP_CLEANUP_NBR_GONE_BY_JOB,
    RSVP_CLEANUP_PSB_RESTARTING,
    RSVP_CLEANUP_PSB_DELETED,
    RSVP_CLEANUP_RSB_RESTARTING,
    RSVP_CLEANUP_RSB_DELETED,
    RSVP_CLEANUP_COUNTS,
};

struct RSVP_LOCAL_SMOOTH_S {
    RSVP_SMOOTH_RUN_S temActive;
    RSVP_SMOOTH_RUN_S temPassive;
    RSVP_SMOOTH_RUN_S lscActive;
    RSVP_SMOOTH_RUN_S ifm; // 1 HA_SMOOTH_NONE .. 5 HA_SMOOTH_DONE
    CpuTick ifmStartTick;
    CpuTick ifmEndTick;
    uint8_t SendDiSmooth;    // 1 while the state is sent again to the other instances
    bool isOwnSmoothingOwed; // after a switchover it could not start; each pulse tries again
    uint32_t cleanUps[RSVP_CLEANUP_COUNTS];
    RSVP_TEM_VFY_ENTRY_S *temVerifyRing; // RSVP_TEM_VFY_CYCLES, owned; null without memory
    uint8_t temVerifyIndex;              // of the current one

    // With the tunnel manager
    RSVP_VERIFY_TIME_S temVerifyTime;
    uint32_t temBatchSent[2];   // since it acknowledged the begin; the first counts LSPs
    uint32_t temBatchReceived;  // items since its own begin
    uint32_t temBatchStartFail; // batches that the channel refused
    CpuTick temBatchStartTick;
    CpuTick temBatchEndTick; // withdrawn, or its end acknowledged
    CpuTick temAgingStartTick;
    CpuTick temAgingCancelTick;
    uint32_t temAgedTotal; // ingress PSBs that two of its batches in a row missed; never reset
    uint32_t temAgedCount; // the same, for the communication counters
    uint32_t temBadEndAck; // answers with an unexpected TLV
    uint32_t temBadSmoothAck;
    uint32_t temBadVerifyAck;
    uint32_t temUnknownNotifyTlv;

    // With the label controller
    uint32_t lscBatchSent[4];  // since it acknowledged the begin; the first counts LSPs
    uint32_t lscBatchMsgCount; // this and the two ticks start anew with each of its requests
    CpuTick lscBeginAckTick;
    CpuTick lscCancelTick;
};
