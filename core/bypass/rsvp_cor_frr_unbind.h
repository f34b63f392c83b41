// Taking LSPs off their bypass: one PSB, or those of a whole bypass in the slices of a job.
#pragma once
#include "include/rsvp_fwd.h"

// An LSP that runs over the bypass is deleted, and '*psbRef' cleared. With 'isResvKept' no new Resv goes upstream.
uint32_t RSVP_UnbindByPsb(RSVP_PSB_S **psbRef, bool isResvKept, RSVP_LOCAL_DATA_S *local);
// The backup cross-connect is removed with the last binding of the out-branch; otherwise it passes to 'heir'.
void RSVP_NotifyLscUnbindPsb(bool isLast, RSVP_PSB_S *psb, RSVP_PSB_S *heir, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteFrrInfoForPsbDelete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// An LSP in use loses its bandwidth protection when the bypass is overbooked.
void RSVP_ProcUpdateProtTypeWhenFrrInuse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The nodes of a bypass that are marked to be unbound or deleted. '*count' is the work done in this slice. Both return
// RSVP_BKGD_COMPLETE or RSVP_BKGD_CONTINUE; a node may be gone afterwards, the bypass never.
uint32_t RSVP_RemoveFrrBind(RSVP_BYPASS_TUNNEL_S *bypass, uint32_t *count, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UnBindByBypassProtIf(RSVP_BYPASS_PROT_IF_INFO_S *node, uint32_t *count, uint16_t bypassState,
                                   RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);

// An automatic bypass that is no longer wanted.
struct RSVP_AUTO_UNBIND_S {
    uint32_t count;  // work done in this slice
    bool isOnlyP2mp; // P2P LSPs keep it
    bool isAllClear; // result: no LSP and no slot had to stay
    bool hasNoP2p;   // result: none stayed for being P2P
};
// RSVP_FRR_STEP_DONE or RSVP_FRR_STEP_MORE.
uint32_t RSVP_ProcAutoBypassUnbind(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_AUTO_UNBIND_S *run, RSVP_LOCAL_DATA_S *local);
// Its two steps for one interface: RSVP_OK or RSVP_FRR_STEP_MORE.
uint32_t RSVP_UnbindBypassPsbFromProtTree(RSVP_BYPASS_PROT_IF_INFO_S *node, RSVP_AUTO_UNBIND_S *run,
                                          RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ClearBypassInfoAfterUnbind(RSVP_BYPASS_TUNNEL_S *bypass, uint32_t ifIndex, RSVP_AUTO_UNBIND_S *run,
                                         RSVP_LOCAL_DATA_S *local);
