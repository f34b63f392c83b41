// The private object by which a Path tells that its LSP can be diagnosed. Once a router downstream has refused it, the
// ingress leaves it out for as long as the LSP exists.
#pragma once
#include "include/rsvp_fwd.h"

#define RSVP_ORLU_FMT "(session id = %u,ingressLsrId = 0x%x, egressLsrId = 0x%x, lspId = %u,flag = %u)"
#define RSVP_ORLU_ARGS(psb)                                                                                            \
    (psb)->leafKey.tunnelId, (psb)->leafKey.tunnelExtId, (psb)->leafKey.destination, (psb)->leafKey.lspId,             \
        (psb)->orluFlags

// A PSB that is created anew passes RSVP_ORLU_LEFT_OUT to its successor through the Path's orluControl.
void RSVP_FillOrluFlagForPathMsgInPsb(const RSVP_PSB_S *oldPsb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_FillOrluAbilityInPsb(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateOrluAbilityInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes,
                                 RSVP_LOCAL_DATA_S *local);
// The standby takes the flag over from the orluFlags in a backup record.
void RSVP_HA_Update_Psb_OrluFlag(RSVP_PSB_S *psb, uint8_t backedUpFlags, RSVP_LOCAL_DATA_S *local);
