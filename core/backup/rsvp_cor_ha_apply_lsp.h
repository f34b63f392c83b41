// On the standby: the LSPs that the master has, and their deletion. An LSP replaces the copy that was there; one that
// cannot be built leaves none behind, and comes again with its next change or with the next verification.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HA_LSP_S;
struct RSVP_HA_PSB_INFO_S;
struct RSVP_PEER_TLV_S;

uint32_t RSVP_HA_RcvRealBackupUpdateLspMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvRealBackupDelLspMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);

void RSVP_HA_UpdateLsp(RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DelP2PLsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local); // of any kind

// Its steps
uint32_t RSVP_HA_UpdateSession(RSVP_SESSIONENTRY_S **out, const RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_UpdateDsteBandWidth(RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateLspNode(RSVP_LSP_NODE_S **out, RSVP_SESSIONENTRY_S *session, RSVP_HA_PSB_INFO_S *info,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateGmplsLspInfo(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_UpdateBandwidthExt(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_UpdateGmplsProtection(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
