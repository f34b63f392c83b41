// The PSB as the standby gets it. It is read into records of the data model, so writer and reader name the same fields.
// Its reservation is in rsvp_bas_encdec_rsvphai_rsb.
#pragma once
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_basobj.h"
#include "include/rsvp_type_psb.h"

struct RSVP_HA_BRANCH_LABELS_S { // of the PSB's branches; all ones when none
    uint32_t fromUpstream;       // GMPLS
    uint32_t toDownstream;
};

// What was read. None of it is linked anywhere: the apply takes over what it needs, RSVP_HA_FreePsbInfo frees the rest.
struct RSVP_HA_PSB_INFO_S {
    RSVP_PSB_S *psb;     // owned
    RSVP_LSP_NODE_S lsp; // what the PSB shares with others of its LSP; its objects are owned
    RSVP_HA_BRANCH_LABELS_S labels;
    uint32_t bindingId; // of the binding, until the branch takes it: another PSB may still have it
    bool hasSubLspKey;
};
uint32_t RSVP_HA_InitPsbInfo(RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_FreePsbInfo(RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_Psb(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_Psb(RSVP_WRITER_S &out, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_Psb(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlvPsb(const RSVP_PEER_TLV_S &part, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_PsbExt(const RSVP_PEER_TLV_S &part, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_LspInfo(const RSVP_PSB_S &psb);
void RSVP_HA_EncTlv_LspInfo(RSVP_WRITER_S &out, const RSVP_PSB_S &psb);
void RSVP_HA_EncTlv_LspPathInfo(RSVP_WRITER_S &out, const RSVP_PSB_S &psb); // its value
uint32_t RSVP_Ha_DecTlv_LspInfo(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_SenderTemplate(const RSVP_LSP_NODE_S &lsp);
void RSVP_HA_EncTlv_SenderTemplate(RSVP_WRITER_S &out, const RSVP_LSP_NODE_S &lsp);
void RSVP_HA_DecTlv_SenderTemplate(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_SubLsyKey(const RSVP_PSB_S &psb);
void RSVP_HA_EncTlv_SubLspKey(RSVP_WRITER_S &out, const RSVP_PSB_S &psb);
void RSVP_HA_DecTlv_SubLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info);

// The binding: two sub-TLVs, the second for the out-branch. That one can only be read after the first.
size_t RSVP_HA_CalcTlv_FrrInfo(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_FrrInfo(RSVP_WRITER_S &out, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_FrrInfo(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DecBasicFrrInfo(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_S *psb);
uint32_t RSVP_HA_DecTlv_FrrInfo4OutBr(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_S *psb);

RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_BfdDiscrInfo, RSVP_HA_EncTlv_BfdDiscrInfo, RSVP_HA_DecTlv_BfdDiscr, RSVP_PSB_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_OrluAbility, RSVP_HA_EncTlv_OrluAbility, RSVP_HA_DecTlv_OrluAbility, uint8_t);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_CspfRoute, RSVP_HA_EncTlv_CspfRoute, RSVP_HA_DecTlv_CspfRoute, uint8_t);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_SrvPri, RSVP_HA_EncTlv_SrvPri, RSVP_HA_DecTlv_SrvPri, uint8_t);
// What a repair has left behind, and the uptime in seconds. An older standby skips it.
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_RepairState, RSVP_HA_EncTlv_RepairState, RSVP_HA_DecTlv_RepairState, RSVP_PSB_S);

size_t RSVP_HA_CalcTlv_GmplsInfo(const RSVP_PSB_S &psb);
void RSVP_HA_EncTlv_GmplsInfo(RSVP_WRITER_S &out, const RSVP_PSB_S &psb);
// One of the two words of a GMPLS LSP that came with its Path or its Resv. Makes the record for them when it is the
// first.
uint32_t RSVP_HA_DecTlv_GmplsWord(const RSVP_PEER_TLV_S &part, bool isOfResv, RSVP_LSP_NODE_S *lsp,
                                  RSVP_LOCAL_DATA_S *local);
