// The diagnosis report to the tunnel manager: its copy for the channel, and its encoder. The result of the diagnosis
// comes first; a capture result, the state of the LSP and its route follow as sub-TLVs where there are any.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_diag.h"

#include <algorithm>

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi_diag"};

// Copy

template <class Part> static uint32_t CopyPart(Part **copy, const Part &part, RSVP_LOCAL_DATA_S *local)
{
    *copy = RSVP_New<Part>(RSVP_MEM_MMGR, local);
    if (RSVP_AnyNull({*copy}))
        return RSVP_ERR;
    **copy = part;
    return RSVP_OK;
}

uint32_t RSVP_MmgrFillSockDiagResultForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_SOCK_DIAG_S &sockDiag,
                                           RSVP_LOCAL_DATA_S *local)
{
    return CopyPart(&copy->sockDiag, sockDiag, local);
}

uint32_t RSVP_MmgrFillLspStateForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_LSP_STATE_S &lspState,
                                     RSVP_LOCAL_DATA_S *local)
{
    return CopyPart(&copy->lspState, lspState, local);
}

static bool HasHops(const RSVP_TEM_HOP_LIST_S &hops)
{
    if (hops.count == 0)
        RSVP_ASSERT("a diagnosed route without hops");
    return hops.count != 0;
}

uint32_t RSVP_MmgrFillRroHopForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_HOP_LIST_S &hops,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (!HasHops(hops))
        return RSVP_ERR;
    copy->hops = RSVP_NewRoute<RSVP_TEM_HOP_LIST_S>(RSVP_MEM_MMGR, hops.count, local);
    if (RSVP_AnyNull({copy->hops}))
        return RSVP_ERR;
    std::copy_n(hops.entries, hops.count, copy->hops->entries);
    return RSVP_OK;
}

void RSVP_MmgrFreeDiagReportInnerMem(RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return;
    RSVP_Free(&report->sockDiag, local);
    RSVP_Free(&report->lspState, local);
    RSVP_Free(&report->hops, local);
}

uint32_t RSVP_MmgrFillDiagReportForMem(RSVP_TEM_DIAG_REPORT_S *copy, const RSVP_TEM_DIAG_REPORT_S *report,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({copy, report, local}))
        return RSVP_ERR;
    *copy = {.result = report->result};
    if ((report->sockDiag && RSVP_MmgrFillSockDiagResultForMem(copy, *report->sockDiag, local) != RSVP_OK) ||
        (report->lspState && RSVP_MmgrFillLspStateForMem(copy, *report->lspState, local) != RSVP_OK) ||
        (report->hops && RSVP_MmgrFillRroHopForMem(copy, *report->hops, local) != RSVP_OK)) {
        RSVP_MmgrFreeDiagReportInnerMem(copy, local);
        return RSVP_ERR;
    }
    return RSVP_OK;
}

// Encoder

void RSVP_HTONDiagReportErrorInfo(RSVP_WRITER_S &io, const RSVP_TEM_DIAG_RESULT_S &result)
{
    WIRE_U8(result.adapterType);
    WIRE_U8(result.modifyType);
    WIRE_U8(result.isFlap);
    WIRE_SKIP(1);
    WIRE_U32(result.errorId);
    WIRE_U32(result.detail);
    RSVP_WireP2pLspKey(io, result.lspKey);
    WIRE_U32(result.lsrId);
    WIRE_U32(result.ifAddr);
    WIRE_U32(result.errorId);
    WIRE_BYTES(result.time.bytes);
}

void RSVP_HTONSockDiagReport(RSVP_WRITER_S &io, const RSVP_TEM_SOCK_DIAG_S &sockDiag)
{
    for (uint32_t value : sockDiag.values)
        WIRE_U32(value);
    for (const Systime &time : sockDiag.times)
        WIRE_BYTES(time.bytes);
}

void RSVP_HTONLspState(RSVP_WRITER_S &io, const RSVP_TEM_LSP_STATE_S &lspState)
{
    WIRE_U32(lspState.lsrId);
    WIRE_U8(lspState.lsrRole);
    WIRE_U8(lspState.state);
    WIRE_SKIP(2);
}

void RSVP_HTONRroHop(RSVP_WRITER_S &io, const RSVP_TEM_HOP_LIST_S &hops, RSVP_LOCAL_DATA_S *local)
{
    WIRE_U32(hops.count);
    for (uint32_t i = 0; i < hops.count; i++) {
        RSVP_WireTemHop(io, hops.entries[i]);
        RSVP_TRACE(RSVP_DBG_PKTCAP, "stHopIpAddr.uiIP4Addr[%x].", hops.entries[i].address);
    }
}

void RSVP_EncTlvDiagReport(RSVP_WRITER_S &out, const RSVP_TEM_DIAG_REPORT_S &report, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kHourByte = 4;
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_DIAG_REPORT);
    RSVP_HTONDiagReportErrorInfo(out, report.result);
    if (report.sockDiag) {
        auto part = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_SOCK_DIAG);
        RSVP_HTONSockDiagReport(out, *report.sockDiag);
        RSVP_TRACE(RSVP_DBG_PKTCAP, "enc rsvpi Sock Detec LdmInHour[%u].", report.sockDiag->times[0].bytes[kHourByte]);
    }
    if (report.lspState) {
        auto part = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_LSP_STATE);
        RSVP_HTONLspState(out, *report.lspState);
    }
    if (report.hops) {
        auto part = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_RRO_HOP);
        RSVP_HTONRroHop(out, *report.hops, local);
    }
}

uint32_t RSVP_CalcDiagReportSize(const RSVP_TEM_DIAG_REPORT_S &report, RSVP_LOCAL_DATA_S *local)
{
    if (report.hops && !HasHops(*report.hops))
        return 0;
    auto write = [&](RSVP_WRITER_S &out) { RSVP_EncTlvDiagReport(out, report, local); };
    return RSVP_PEER_HEAD_SIZE + RSVP_TemDryRun(write, local);
}

uint32_t RSVP_EncodeDiagReportMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    const auto &report = RSVP_TemRecord<RSVP_TEM_DIAG_REPORT_S>(msg.data);
    if (RSVP_CalcDiagReportSize(report, local) == 0)
        return RSVP_TEM_NOTHING_TO_SEND;
    auto write = [&](RSVP_WRITER_S &out) { RSVP_EncTlvDiagReport(out, report, local); };
    return RSVP_PackTemMsg(msg, mode, RSVP_DBG_PATH, write, local);
}
