// The instance's own data of agreeing with the peers after a switchover.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_peer.h"

struct RSVP_LOCAL_SMOOTH_S {
    RSVP_SMOOTH_RUN_S temActive;
    RSVP_SMOOTH_RUN_S temPassive;
    RSVP_SMOOTH_RUN_S lscActive;
    RSVP_SMOOTH_RUN_S ifm; // 1 HA_SMOOTH_NONE .. 5 HA_SMOOTH_DONE
    CpuTick ifmStartTick;
    CpuTick ifmEndTick;
    uint8_t SendDiSmooth;                // 1 while the state is sent again to the other instances
    RSVP_TEM_VFY_ENTRY_S *temVerifyRing; // RSVP_TEM_VFY_CYCLES, owned; null without memory
    uint8_t temVerifyIndex;              // of the current one

    // With the tunnel manager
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
