// The TLVs that describe a cross-connect to the label switching controller, and where their values come from.
// RSVP_EncTlv… writes a whole TLV; RSVP_FillTlv… fills its value, which the caller has cleared. A value that cannot be
// filled is written as zeros, so that the TLVs around it keep their places.
#pragma once
#include "basic/label/rsvp_bas_encdec_lsci_tlv.h"
#include "include/rsvp_fwd.h"

// One cross-connect of a PSB.
struct RSVP_LSCI_XC_S {
    RSVP_PSB_S *psb;
    uint32_t xcIndex;                    // 0 for the main cross-connect, else that of a detour
    const RSVP_PSB_NBR_NODE_S *downNode; // null at the egress
};

bool RSVP_IsTrafficOperActive(const RSVP_PSB_S *psb); // never at the ingress

// Nothing is written for a detour cross-connect that does not exist.
uint32_t RSVP_EncTlvMplsInLspInfo(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LSCI_DIRECTION direction,
                                  RSVP_LOCAL_DATA_S *local);
void RSVP_FillTlvMplsInLspInfo(RSVP_PSB_S *psb, RSVP_LSCI_DIRECTION direction, RSVP_LSCI_IN_SEGMENT_S *segment,
                               RSVP_LOCAL_DATA_S *local);
void RSVP_SetMplsInLspInfoInsegmentFlag(RSVP_PSB_S *psb, RSVP_LSCI_IN_SEGMENT_S *segment);
uint32_t RSVP_FillTlvMplsInDetourLspInfo(const RSVP_PSB_S *psb, const RSVP_DETOUR_XC_S *detourXc,
                                         RSVP_LSCI_IN_SEGMENT_S *segment, RSVP_LOCAL_DATA_S *local);

// 'xcFlags' are the RSVP_XC_ parts of a release, else 0.
uint32_t RSVP_EncTlvMplsOutLspInfo(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LSCI_DIRECTION direction,
                                   uint16_t xcFlags, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillTlvMplsOutLspInfo(RSVP_PSB_S *psb, RSVP_LSCI_DIRECTION direction, uint16_t xcFlags,
                                    RSVP_LSCI_OUT_SEGMENT_S *segment, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillTlvMplsOutDetourLspInfo(const RSVP_DOWNSTREAM_DETOUR_INFO_S *detour, RSVP_LSCI_OUT_SEGMENT_S *segment,
                                          RSVP_LOCAL_DATA_S *local);

// The forward segment and, for a GMPLS LSP, the reverse one on the same link.
void RSVP_EncUpstreamSegments(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local);
void RSVP_EncDownstreamSegments(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, uint16_t xcFlags,
                                RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncTlvDsteBw(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillTlvDsteBw(const RSVP_LSCI_XC_S &xc, const RSVP_SESSION_ATTR_S *attr, RSVP_LSCI_DSTE_BW_S *dste);
void RSVP_EncTlvSubDsteBw(RSVP_WRITER_S &out, const RSVP_CLASSTYPE_S &classType, bool isSoftPreempted);

void RSVP_EncTlvFrrInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint8_t frrRequest);
void RSVP_FillTlvFrrInfo(const RSVP_PSB_S *psb, uint8_t frrRequest, RSVP_LSCI_FRR_INFO_S *info);

uint8_t RSVP_GetLspCrcErrFlag(const RSVP_PSB_S *psb);
void RSVP_EncTlvCrcErrLspInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// These two write nothing for an LSP without a bandwidth extension, or without the entropy-label capability.
void RSVP_EncTlvBwExt(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvLscAttributeFlag(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvLscGmplsLabelRequest(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvLscGmplsSuggestLabel(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
