// On the standby: the PSB of an LSP that the master has. It was read into a record of its own, which becomes the PSB
// once what the master does not send has been worked out.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HA_PSB_INFO_S;

// The caller holds the node. A PSB with the same key is deleted first. After a failure '*out' may be in the node.
uint32_t RSVP_HA_UpdatePsb(RSVP_PSB_S **out, RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_GetS2LLspKey4UpdatePsb(const RSVP_SESSION_KEY_S &session, const RSVP_HA_PSB_INFO_S &info,
                                        RSVP_S2L_LEAF_KEY_S *key);

// Its steps
void RSVP_HA_FillStableInfoInPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_Update_Psb_LspInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_FillOptionalInfoInPsb(RSVP_PSB_S *psb, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_FillLspAttributesInfoInPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdatePsbFrrInfo(RSVP_PSB_S *psb, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
// The new master selects another bypass for it.
void RSVP_HA_DropBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_UpdateAddPsbToNewByp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The new master goes on under the identifier by which the neighbour side knows the Resv. '*id' becomes 0, and the next
// Resv takes another one, when an LSP that has gone on the master still has it here.
void RSVP_HA_ReserveResvSubGroupId(uint32_t *id, RSVP_LOCAL_DATA_S *local);

// Takes the PSB off the service priorities of its downstream neighbours.
void RSVP_SlaveDeleteSrvPriPsbNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
