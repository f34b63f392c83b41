// An LSP, or one S2L sub-LSP of a tree, on its way to the standby: all that a new master needs of it to form the same
// packets. Only for PSBs that are in an LSP node and a session.
#pragma once
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_detour.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_rsb.h"

// What was read. RSVP_HA_FreeHaLsp frees what the apply has not taken over.
struct RSVP_HA_LSP_S {
    RSVP_SESSION_KEY_S sessionKey;
    uint8_t style; // option vector of the session's STYLE; 0 while no Resv has come
    RSVP_HA_PSB_INFO_S info;
    RSVP_HA_MAIN_XC_S mainXc; // names the message that it was read from
    RSVP_SLIST_S<RSVP_HA_DETOUR_XC_S> detourXcList;
    RSVP_SLIST_S<RSVP_HA_PSB_NBR_NODE_S> nbrNodeList; // upstream first
};
RSVP_HA_LSP_S *RSVP_HA_NewHaLsp(RSVP_LOCAL_DATA_S *local); // null when memory is short
void RSVP_HA_FreeHaLsp(RSVP_HA_LSP_S **lspRef, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_BackupLsp(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CalcSize_UpdateLsp(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // the same; above 65535: never
void RSVP_HA_EncTlv_BackupUpdateLsp(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_BackupLsp(const RSVP_PEER_TLV_S &tlv, RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local);

struct RSVP_HA_SESSION_S { // of either kind
    RSVP_SESSION_KEY_S key;
    uint8_t style;
};
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_P2PSession, RSVP_HA_EncTlv_P2PSession, RSVP_Ha_DecTlv_Session, RSVP_HA_SESSION_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_P2MPSession, RSVP_HA_EncTlv_P2MPSession, RSVP_Ha_DecTlv_P2MPSession, RSVP_HA_SESSION_S);

// Deletions

uint32_t RSVP_HA_CalcSize_DelP2PLsp();
uint32_t RSVP_HA_CalcSize_DelP2MPLsp();
void RSVP_HA_EncTlv_BackupDelLsp(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_BackupDelP2PLsp(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key);
void RSVP_HA_EncTlv_BackupDelP2MPLsp(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key);
uint32_t RSVP_HA_DecTlv_BackupDelLsp(const RSVP_PEER_TLV_S &tlv, RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DecTlv_BackupDelP2PLsp(const RSVP_PEER_TLV_S &subTlv, RSVP_S2L_LEAF_KEY_S *key);
void RSVP_HA_DecTlv_BackupDelP2MPLsp(const RSVP_PEER_TLV_S &subTlv, RSVP_S2L_LEAF_KEY_S *key);
