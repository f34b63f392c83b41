// The messages by which two instances agree to register and to smooth. Each function takes a request and its response.
#pragma once
#include "include/rsvp_fwd.h"

using RSVP_DI_MSG_HANDLER = uint32_t(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
RSVP_DI_MSG_HANDLER RSVP_HA_ProcRsvpDiRegister, RSVP_HA_ProcRsvpDiSmoothRequest, RSVP_HA_ProcRsvpDiVerificationRequest,
    RSVP_HA_ProcRsvpDiBatchUpdateBegin, RSVP_HA_ProcRsvpDiBatchUpdateEnd;
// A message was missed, on either side: what the smoothing does then repairs it.
RSVP_DI_MSG_HANDLER RSVP_HA_ProcRsvpDiNotifyEvent, RSVP_HA_ProcRsvpDiNotifyEventAck;
