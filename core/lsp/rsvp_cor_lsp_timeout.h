// Soft state that has timed out (RFC 2205 3.7): the neighbour side reports the receive cache, the core ends the LSP.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// 'type' is RSVP_STATE_PATH or RSVP_STATE_RESV. 'key' and 'hop' are those of the cache; they are copied, since the
// cache may go.
uint32_t RSVP_CoreProcTimeOutMsg(uint32_t type, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_NBR_KEY_S *hop,
                                 RSVP_LOCAL_DATA_S *local);

// The timeout in hand.
struct RSVP_TIMEOUT_CTX_S {
    uint32_t type;
    RSVP_S2L_LEAF_KEY_S key;
    RSVP_NBR_KEY_S hop;
    RSVP_LSP_NODE_S *lsp;
    RSVP_NBR_S *nbr; // of the hop; null when there is none
};
void RSVP_SetCoreProcTimeOutMsgDebugFilter(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordLspTimeout(RSVP_PSB_S *psb, uint32_t type, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// What timed out: a whole sub-group for the Path of a P2MP LSP, else a PSB. Both are null when it is gone.
uint32_t RSVP_GetPsbOrInSubGroup(const RSVP_TIMEOUT_CTX_S *ctx, RSVP_PSB_S **psb, RSVP_IN_SUBGROUP_S **inSubGroup,
                                 RSVP_LOCAL_DATA_S *local);
void RSVP_GetPsbWhenResvTimeOut(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PSB_S **psb, const RSVP_LSP_NODE_S *lsp,
                                RSVP_LOCAL_DATA_S *local);
void RSVP_GetInSubGroupWhenPathTimeOut(const RSVP_TIMEOUT_CTX_S *ctx, RSVP_IN_SUBGROUP_S **inSubGroup,
                                       RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the sub-group's Path comes over a bypass from the hop that timed out.
uint32_t RSVP_CheckSubGrpIsMpFrrInUse(const RSVP_TIMEOUT_CTX_S *ctx, const RSVP_IN_SUBGROUP_S *inSubGroup,
                                      RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the timeout was absorbed, RSVP_ERR when the LSP has to go.
uint32_t RSVP_DeletePsbNbrWhenTimeOut(const RSVP_TIMEOUT_CTX_S *ctx, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
