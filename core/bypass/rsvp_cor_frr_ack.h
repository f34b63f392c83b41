// The tunnel manager's answer to a bind request, and the completion of a binding.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

enum : uint32_t { // returnCode; any other is a refusal
    RSVP_BIND_GRANTED = 0,
    RSVP_BIND_AUTO_FAILED = 2,
    RSVP_BIND_AUTO_LIMIT = 3, // no further automatic bypass
};
struct RSVP_BIND_ACK_S {
    uint32_t returnCode;
    RSVP_SESSION_KEY_S session;
    RSVP_SENDER_TEMPLATE_KEY_S sender;
    RSVP_SESSION_KEY_S bypassKey;
    uint32_t bindingId;
};
void RSVP_ProcRequestBindAck(const RSVP_BIND_ACK_S *ack, uint32_t leafDest, RSVP_LOCAL_DATA_S *local);
// A request that named its bypass was granted.
void RSVP_ProcBypassBindResponse(RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the answer names the bypass of the slot, and that still fits the interface.
uint32_t RSVP_IsProcRequestBindAck(const RSVP_BIND_ACK_S *ack, const RSVP_BYPASS_INFO_S *slot, const RSVP_PSB_S *psb,
                                   RSVP_LOCAL_DATA_S *local);

// Binds the PSB to the bypass of the slot and tells all who must know. A failure leaves the old binding.
// The PSB stays, but the other sub-LSPs' work on the out-branch may free its 'tempBind', and the slot with it.
uint32_t RSVP_ProcUpdateFrrBinding(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local);
// Sends Path and Resv when the protection flags of this hop have changed.
void RSVP_NotifyFrrBindRROInfo2Nbr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Asks the label controller to bind, rebind or unbind the PSB's backup cross-connect. A refusal is counted.
uint32_t RSVP_SendFrrXcRequest(RSVP_PSB_S *psb, uint8_t xcRequest, RSVP_LOCAL_DATA_S *local);
// Another try for a binding with 'isXcPending'.
void RSVP_RetryFrrXcRequest(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
