// The instance's own data of the label switching controller.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint8_t { // flowCtrlState: whether the label switching controller refuses messages
    RSVP_FLOWCTRL_NEVER = 0,
    RSVP_FLOWCTRL_ACTIVE = 1,
    RSVP_FLOWCTRL_ENDED = 2,
};

struct RSVP_LOCAL_LABEL_S {
    uint32_t TlvRsvpLsciTransNo; // transaction number of the message being packed
    TimerId registerTimer;       // slot 51
    uint32_t msgTypeCount[20];   // messages received, by type 1 to 20
    uint8_t flowCtrlState;       // RSVP_FLOWCTRL_NEVER ..
    uint32_t flowCtrlStart;      // second at which the flow control in force began
    uint32_t flowCtrlSeconds;    // summed up over the sampling period
    TimerId flowCtrlLogTimer;    // slot 91; runs while one flow control may still be short
    TimerId flowCtrlSampleTimer; // slot 92; the sampling period

    // Messages that were of no use; peers.lsc.msgCnt has the totals
    uint32_t unknownPreemptTlv;
    uint32_t unknownNotifyTlv;
    uint32_t unknownRegisterTlv;
    uint32_t answerWithoutSession; // answers to a reservation or connection
    uint32_t answerWithoutAction;
    uint32_t answerNotVerified;

    // Batch updates
    uint32_t absorbedReleases; // releases that a batch made needless

    // Requests that could not be queued
    uint32_t releaseFail;
    uint32_t deleteLeafFail;
    uint32_t frrUnbindFail;
    uint32_t frrUpdateFail;
    uint32_t frrRevertFail;
};
