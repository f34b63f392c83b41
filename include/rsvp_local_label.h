// The instance's own data of the label switching controller.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/timer.h"

struct RSVP_LOCAL_LABEL_S {
    uint32_t TlvRsvpLsciTransNo; // transaction number of the message being packed
    TimerId registerTimer;       // slot 51
    uint32_t msgTypeCount[20];   // messages received, by type 1 to 20
    uint8_t flowCtrlState;       // 0, 1 or 2
    uint32_t flowCtrlStart;      // second at which the flow control in force began
    uint32_t flowCtrlSeconds;    // summed up over the sampling period

    // Requests that could not be queued
    uint32_t releaseFail;
    uint32_t deleteLeafFail;
    uint32_t frrUnbindFail;
    uint32_t frrUpdateFail;
    uint32_t frrRevertFail;
};
