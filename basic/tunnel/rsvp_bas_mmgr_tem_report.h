// What the tunnel manager is told about LSPs. Each sender queues a record on the channel and deletes nothing; RSVP_ERR
// while the tunnel manager is not ready.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

// 'msgType' is RSVP_TEM_REPORT.
uint32_t RSVP_ReliableSendTemPathMsg(RSVP_PSB_S *psb, uint32_t msgType, RSVP_LOCAL_DATA_S *local); // egress
uint32_t RSVP_ReliableSendTemResvMsg(RSVP_PSB_S *psb, uint32_t msgType, RSVP_LOCAL_DATA_S *local); // ingress: LSP up
uint32_t RSVP_ReliableSendTemConnConfEvent(const RSVP_PSB_S *psb, uint32_t value, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ReliableSendTemPathErrMsgByPsb(const RSVP_PSB_S *psb, const RSVP_ERROR_SPEC_S *error,
                                             RSVP_LOCAL_DATA_S *local);
// For a requested Path that has no PSB. 'refused' is the leaf to name; null selects the first.
uint32_t RSVP_ReliableSendTemPathErrMsgByPathMsg(const RSVP_COMM_MSG_S *path, const RSVP_S2L_DESC_NODE_S *refused,
                                                 const RSVP_COMM_MSG_S *pathErr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReliableSendTemResvTearMsg(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // ingress: LSP down
uint32_t RSVP_ReliableSendTemPathTearMsg(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReliableSendTemResvErrMsg(const RSVP_PSB_S *psb, const RSVP_ERROR_SPEC_S *error,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReliableSendTemNotifyMsg(const RSVP_COMM_MSG_S *notify, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// A GMPLS TE link under the LSP went down.
uint32_t RSVP_SendTemNotifyReroute(const RSVP_PSB_S *psb, uint32_t errorNode, RSVP_LOCAL_DATA_S *local);

// Facility backup. A bind asks for the bypass that the slot with this identifier names, or for an automatic one.
uint32_t RSVP_ReliableSendTemBindEvent(RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReliableSendTemUnBindEvent(uint32_t bindingId, RSVP_LOCAL_DATA_S *local);
inline constexpr uint32_t RSVP_TEM_FRR_IN_USE = 1;
uint32_t RSVP_ReliableSendTemFrrStateChangeEvent(uint32_t bindingId, uint32_t state, RSVP_LOCAL_DATA_S *local);

// The caller keeps the parts of 'report' (rsvp_bas_encdec_temrsvpi_diag.h).
uint32_t RSVP_ReliableSendTemDiagReportMsg(const RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local);

// What a Path or Resv report tells of the PSB; the caller has put the leaf key in. 'reportKind' is RSVP_MSG_PATH or
// RSVP_MSG_RESV. A failure leaves nothing to free.
uint32_t RSVP_MmgrFillSignalInfoForTem(RSVP_TEM_SIGNAL_INFO_S *info, const RSVP_PSB_S *psb, uint32_t reportKind,
                                       RSVP_LOCAL_DATA_S *local);
void RSVP_FillGmplsInfoForTem(RSVP_TEM_SIGNAL_INFO_S *info, const RSVP_PSB_S *psb, uint32_t reportKind,
                              RSVP_LOCAL_DATA_S *local);
void RSVP_MmgrFreeSignalInfoInnerMem(RSVP_TEM_SIGNAL_INFO_S *info, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // why a tunnel went down: the error value of its report
    RSVP_TUNNEL_DOWN_OTHER = 1,
    RSVP_TUNNEL_DOWN_NBR_LOST = 4,
    RSVP_TUNNEL_DOWN_PREEMPTED = 5,
    RSVP_TUNNEL_DOWN_TIMEOUT = 6,
    RSVP_TUNNEL_DOWN_BYPASS_LOST = 8,
};
void RSVP_GetTunnelDownReason(uint32_t *reason, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
