// What the label controller has to connect before an LSP is up here.
#pragma once
#include "include/rsvp_fwd.h"

// Each adds its RSVP_TC_CONNECT_… bit to 'connectType' when this PSB has to ask. Otherwise the PSB joins the state of
// its branch: it waits with it, or is connected at once.
uint32_t RSVP_ConnectLabelCheck(RSVP_PSB_S *psb, uint8_t *connectType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ConnectBandwidthCheck(RSVP_PSB_S *psb, uint8_t *connectType, RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_XC_INDEX_MAIN = 0; // the LSP itself, not one of its detours
// Creates the connect action, which blocks the session until the controller answers.
uint32_t RSVP_ConnectResource(RSVP_SESSIONENTRY_S *session, RSVP_PSB_S *psb, uint32_t xcIndex,
                              const RSVP_PSB_NBR_NODE_S *downNode, uint8_t connectType, RSVP_LOCAL_DATA_S *local);
