// Why an LSP went down: recorded in its PSB before it is given up, and reported towards its ingress.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_lasterr.h"

void RSVP_RecordLspDownReason(RSVP_PSB_S *psb, uint32_t lastError, uint32_t ifAddr, RSVP_LOCAL_DATA_S *local);
// The identifier that all routers share; 0 when the error has none.
void RSVP_TransferLocalLastErrorToUniLastError(uint32_t lastError, uint32_t *uniError, RSVP_LOCAL_DATA_S *local);
void RSVP_GetUniRsvpErrIdEx(uint32_t lastError, uint32_t *uniError, RSVP_LOCAL_DATA_S *local);
// Such an identifier as the code of a down reason.
constexpr uint32_t RSVP_DownReasonCode(uint32_t uniError)
{
    return 0x05000000 | (uniError >> 8 & 0xFF) << 16 | (uniError & 0xFF);
}
// The same of the PSB's own last error, which operators of this router read; of a reason from elsewhere, its code.
uint32_t RSVP_OwnDownReasonCode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Records a health error when the route query that was just answered took more than 14 s.
uint32_t RSVP_CheckAndRecordQueryRouteErr(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

extern const uint32_t g_auiRsvpLastErrorToUniLastErrorTransTab[RSVP_LASTERR_COUNT];
