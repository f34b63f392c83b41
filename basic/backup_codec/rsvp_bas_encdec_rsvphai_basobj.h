// The objects of Path and Resv messages as the standby gets them. Each has a size, a writer and a reader; the
// containers in rsvp_bas_encdec_rsvphai_psb, _rsb and _detour say which of them stand where.
#pragma once
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_tlv.h"
#include "include/rsvp_slist.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_route.h"

// Of one fixed layout

struct RSVP_HA_DATA_LINKS_S { // the kinds: 1 for an address, 0 for none
    uint32_t inKind;
    uint32_t inAddr;
    uint32_t outKind;
    uint32_t outAddr;
};
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_Hop, RSVP_HA_EncTlv_Hop, RSVP_HA_DecTlv_Hop, RSVP_HOP_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_TimeValues, RSVP_HA_EncTlv_TimeValues, RSVP_HA_DecTlv_TimeValues, uint32_t);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_SenderTspec, RSVP_HA_EncTlv_SenderTspec, RSVP_HA_DecTlv_IsTspec, RSVP_SENDER_TSPEC_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_Flowspec, RSVP_HA_EncTlv_Flowspec, RSVP_HA_DecTlv_Flowspec, RSVP_FLOWSPEC_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_ResvConf, RSVP_HA_EncTlv_ResvConf, RSVP_HA_DecTlv_ResvConf, uint32_t);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_FastReroute, RSVP_HA_EncTlv_FastReroute, RSVP_HA_DecTlv_FastRoute, RSVP_FAST_REROUTE_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_BwExtInfo, RSVP_HA_EncTlv_BwExtInfo, RSVP_HA_DecTlv_BwExtInfo, RSVP_BW_EXT_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_P2mpLeafAdminStatus, RSVP_HA_EncTlv_P2mpLeafAdminStatus,
                RSVP_HA_DecTlv_P2mpLeafAdminStatus, uint32_t);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_P2mpLeafTrafficOper, RSVP_HA_EncTlv_P2mpLeafTrafficOper,
                RSVP_HA_DecTlv_P2mpLeafTrafficOper, uint32_t);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_ProtectionInfo, RSVP_HA_GMPLS_EncTlv_Protection, RSVP_HA_GMPLS_DecTlv_Protection,
                RSVP_PROTECTION_S);
RSVP_HAI_OBJECT(RSVP_HA_GMPLS_CalcTlv_IfDateLinkId, RSVP_HA_GMPLS_EncTlv_IfDateLinkId,
                RSVP_HA_GMPLS_DecTlv_IfDateLinkId, RSVP_HA_DATA_LINKS_S);
RSVP_HAI_OBJECT(RSVP_HA_GMPLS_CalcTlv_NotifyRequest, RSVP_HA_GMPLS_EncTlv_NotifyRequest,
                RSVP_HA_GMPLS_DecTlv_NotifyRequest, uint32_t);
RSVP_HAI_OBJECT(RSVP_HA_GMPLS_CalcTlv_AdminStatus, RSVP_HA_GMPLS_EncTlv_AdminStatus, RSVP_HA_GMPLS_DecTlv_AdminStatus,
                uint32_t);

// These readers refuse what the records of an LSP cannot hold.

size_t RSVP_HA_CalcTlv_Adspec(const RSVP_ADSPEC_S &adspec);
void RSVP_HA_EncTlv_Adspec(RSVP_WRITER_S &out, const RSVP_ADSPEC_S &adspec);
uint32_t RSVP_HA_DecTlv_Adspec(const RSVP_PEER_TLV_S &tlv, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local);

// Nothing is written for the C-Types that no LSP here can have.
size_t RSVP_HA_CalcTlv_LabelRequest(const RSVP_LABEL_REQUEST_S &request);
void RSVP_HA_EncTlv_LabelRequest(RSVP_WRITER_S &out, const RSVP_LABEL_REQUEST_S &request);
uint32_t RSVP_HA_DecTlv_LabelRequest(const RSVP_PEER_TLV_S &tlv, RSVP_LABEL_REQUEST_S *request,
                                     RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_ClassType(const RSVP_CLASSTYPE_S &classType);
void RSVP_HA_EncTlv_ClassType(RSVP_WRITER_S &out, const RSVP_CLASSTYPE_S &classType);
uint32_t RSVP_HA_DecTlv_ClassType(const RSVP_PEER_TLV_S &tlv, RSVP_CLASSTYPE_S *classType, RSVP_LOCAL_DATA_S *local);

// Of any length. The readers put a new record into '*out', which the caller owns; the old one is the caller's matter.

size_t RSVP_HA_CalcTlv_SessionAttribute(const RSVP_SESSION_ATTR_S &attr);
void RSVP_HA_EncTlv_SessionAttribute(RSVP_WRITER_S &out, const RSVP_SESSION_ATTR_S &attr);
uint32_t RSVP_HA_DecTlv_SessionAttribute(const RSVP_PEER_TLV_S &tlv, RSVP_SESSION_ATTR_S **out,
                                         RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_UnknownObj(const RSVP_UNKNOWN_OBJ_S &object);
void RSVP_HA_EncTlv_UnknownObj(RSVP_WRITER_S &out, const RSVP_UNKNOWN_OBJ_S &object);
uint32_t RSVP_HA_DecTlv_UnknownObj(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *list,
                                   RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_LspAttributesObj(const RSVP_LSP_ATTR_INFO_S &attr);
void RSVP_HA_EncTlv_LspAttributes(RSVP_WRITER_S &out, const RSVP_LSP_ATTR_INFO_S &attr);
void RSVP_HA_EncTlv_AttributesTlvSubObj(RSVP_WRITER_S &out, const RSVP_LSP_ATTR_INFO_S &attr);
uint32_t RSVP_HA_DecTlv_LspAttributes(const RSVP_PEER_TLV_S &tlv, RSVP_LSP_ATTR_INFO_S **out, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_AttributesTlvObj(const RSVP_PEER_TLV_S &tlv, RSVP_LSP_ATTR_INFO_S *attr,
                                         RSVP_LOCAL_DATA_S *local);

// Routes. A hop of an unknown type is left out and the rest kept. A null route is written as an empty one, which reads
// as null again.

// 'type': RSVP_HAI_SUB_ERO or one of the three that a PSB has beside it.
size_t RSVP_HA_CalcTlv_Ero(uint16_t type, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_Ero(RSVP_WRITER_S &out, uint16_t type, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_Ero(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_INFO_S **out, RSVP_LOCAL_DATA_S *local);
size_t RSVP_HA_CalcTlv_EroSubObj(const RSVP_ERO_ENTRY_S &entry, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_EroSubObj(RSVP_WRITER_S &out, const RSVP_ERO_ENTRY_S &entry, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DecTlv_EroSubobj(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_ENTRY_S &entry);
void RSVP_HA_DecTlv_EroLabelSubobj(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_ENTRY_S &entry);
void RSVP_HA_DecTlv_EroPathKeySubobj(const RSVP_PEER_TLV_S &tlv, RSVP_ERO_ENTRY_S &entry);

size_t RSVP_HA_CalcTlv_Rro(const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_Rro(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_Rro(const RSVP_PEER_TLV_S &tlv, RSVP_RRO_INFO_S **out, RSVP_LOCAL_DATA_S *local);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_IpAddrSubobj, RSVP_HA_EncTlv_IpAddrSubobj, RSVP_HA_DecTlv_IpAddrSubobj,
                RSVP_RRO_ENTRY_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_LabelSubobj, RSVP_HA_EncTlv_LabelSubobj, RSVP_HA_DecTlv_LabelSubobj, RSVP_RRO_ENTRY_S);
size_t RSVP_HA_CalcTlv_SrlgSubobj(const RSVP_RRO_ENTRY_S &entry);
void RSVP_HA_EncTlv_SrlgSubobj(RSVP_WRITER_S &out, const RSVP_RRO_ENTRY_S &entry);
uint32_t RSVP_HA_DecTlv_RroSrlgSubobj(const RSVP_PEER_TLV_S &tlv, RSVP_RRO_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_Xro(const RSVP_XRO_INFO_S *xro, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_Xro(RSVP_WRITER_S &out, const RSVP_XRO_INFO_S *xro, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_Xro(const RSVP_PEER_TLV_S &tlv, RSVP_XRO_INFO_S **out, RSVP_LOCAL_DATA_S *local);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_XroSubObj, RSVP_HA_EncTlv_XroSubObj, RSVP_HA_DecTlv_XroSubobj, RSVP_XRO_ENTRY_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_XroExtend, RSVP_HA_EncTlv_XroExtend, RSVP_HA_DecTlv_XroExtend, uint8_t);
