// LSPs that the label controller has preempted: torn down at once, or after a grace period (RFC 5712).
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LSCI_LSP_KEY_S;

uint32_t RSVP_ProcLscP2pPreemptMsg(const RSVP_LSCI_LSP_KEY_S *preempted, RSVP_LOCAL_DATA_S *local);
// Preempts the leaves behind one outgoing interface.
uint32_t RSVP_ProcLscP2mpPreemptMsg(uint32_t outIfIndex, const RSVP_LSCI_LSP_KEY_S *preempted,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PreemptP2mpLsp(uint32_t outIfIndex, RSVP_LSP_NODE_S *lsp, const RSVP_LSCI_LSP_KEY_S *preempted,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSoftPreemptLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // may delete the PSB
uint32_t RSVP_ProcSoftPreemptTimer(void *param, RSVP_LOCAL_DATA_S *local);
