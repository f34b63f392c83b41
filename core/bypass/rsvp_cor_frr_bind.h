// Binding an LSP to a bypass tunnel, and unbinding it.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// Starts the protection that a PSB asks for, when it has come up.
uint32_t RSVP_CoreProcUpPsbFrr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// One attempt. RSVP_OK also when none is needed or it has to wait.
uint32_t RSVP_StartFrrBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// An LSP that runs over the bypass is deleted. With 'isResvKept' no new Resv goes upstream.
uint32_t RSVP_UnbindByPsb(RSVP_PSB_S **psbRef, bool isResvKept, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteFrrInfoForPsbDelete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The tunnel manager's answer to a bind request.
struct RSVP_BIND_ACK_S {
    uint32_t returnCode; // 0 bound, 3 no further automatic bypass
    bool isBound;        // the return code lacks bit 0x02
    RSVP_SESSION_KEY_S session;
    RSVP_SENDER_TEMPLATE_KEY_S sender;
    RSVP_SESSION_KEY_S bypassKey;
    uint32_t bindingId;
};
void RSVP_ProcRequestBindAck(const RSVP_BIND_ACK_S *ack, uint32_t leafDest, RSVP_LOCAL_DATA_S *local);

// Path computation has judged the candidates. The lists of the answer may be taken over.
void RSVP_ProcCheckBypassResult(RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
