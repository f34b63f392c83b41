// The diagnosis report: why an LSP of this ingress failed or went down.
#pragma once
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "platform/calendar.h"

struct RSVP_TEM_DIAG_RESULT_S {
    uint8_t adapterType;
    uint8_t modifyType;
    uint8_t isFlap;   // 0: the LSP failed while it was set up
    uint32_t errorId; // the root cause
    uint32_t detail;  // 0: none
    RSVP_P2P_LSP_KEY_S lspKey;
    uint32_t lsrId; // of the router that found the cause
    uint32_t ifAddr;
    Systime time;
};
struct RSVP_TEM_SOCK_DIAG_S { // what a packet capture found
    uint32_t values[6];
    Systime times[4];
};
struct RSVP_TEM_LSP_STATE_S {
    uint32_t lsrId;
    uint8_t lsrRole;
    uint8_t state;
};
struct RSVP_TEM_HOP_LIST_S { // made by RSVP_NewRoute
    uint32_t count;
    RSVP_TEM_HOP_S entries[];
};
struct RSVP_TEM_DIAG_REPORT_S {
    RSVP_TEM_DIAG_RESULT_S result;
    RSVP_TEM_SOCK_DIAG_S *sockDiag; // owned; null when there is none, as the next two
    RSVP_TEM_LSP_STATE_S *lspState;
    RSVP_TEM_HOP_LIST_S *hops;
};

// A deep copy; a failure leaves nothing in it. A list without hops is refused.
uint32_t RSVP_MmgrFillDiagReportForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_DIAG_REPORT_S *report,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrFillSockDiagResultForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_SOCK_DIAG_S &sockDiag,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrFillLspStateForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_LSP_STATE_S &lspState,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MmgrFillRroHopForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_HOP_LIST_S &hops,
                                   RSVP_LOCAL_DATA_S *local);
void RSVP_MmgrFreeDiagReportInnerMem(RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncodeDiagReportMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
// Of the whole message; 0 for a list without hops.
uint32_t RSVP_CalcDiagReportSize(const RSVP_TEM_DIAG_REPORT_S &report, RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvDiagReport(RSVP_WRITER_S &out, const RSVP_TEM_DIAG_REPORT_S &report, RSVP_LOCAL_DATA_S *local);
// The values of its parts, in network byte order.
void RSVP_HTONDiagReportErrorInfo(RSVP_WRITER_S &io, const RSVP_TEM_DIAG_RESULT_S &result);
void RSVP_HTONSockDiagReport(RSVP_WRITER_S &io, const RSVP_TEM_SOCK_DIAG_S &sockDiag);
void RSVP_HTONLspState(RSVP_WRITER_S &io, const RSVP_TEM_LSP_STATE_S &lspState);
void RSVP_HTONRroHop(RSVP_WRITER_S &io, const RSVP_TEM_HOP_LIST_S &hops, RSVP_LOCAL_DATA_S *local);
