// The reservation of a PSB as the standby gets it.
#pragma once
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_psb.h"

// Header included; holds for the writer only while the PSB stays unchanged.
size_t RSVP_HA_CalcTlv_Rsb(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_Rsb(RSVP_WRITER_S &out, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
// info->psb must exist. Besides RSVP_OK it answers RSVP_HAI_MISSING, RSVP_HA_MALFORMED or the
// failure of a part's reader.
uint32_t RSVP_HA_DecTlv_Rsb(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);

RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_RsbInfo, RSVP_HA_EncTlv_RsbInfo, RSVP_Ha_DecTlv_RsbInfo, RSVP_PSB_S);
// Only sender and lspId travel; the other fields of the key keep their values on reading.
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_FilterSpec, RSVP_HA_EncTlv_FilterSpec, RSVP_HA_DecTlv_FilterSpec, RSVP_S2L_LEAF_KEY_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_Label, RSVP_HA_EncTlv_Label, RSVP_HA_DecTlv_Label, uint32_t);
size_t RSVP_HA_CalcTlv_Fsb(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_Fsb(RSVP_WRITER_S &out, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_Fsb(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local);
