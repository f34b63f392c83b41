#include "basic/capture/rsvp_bas_pktcap_log.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "basic/maintain/rsvp_bas_names.h"
#include "core/config/rsvp_cor_cfg.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_orlu.h"
#include "platform/log.h"

static constexpr RSVP_SOURCE_S kSource{1149, "rsvp_bas_pktcap_log"};

// clang-format off
const uint32_t g_auiRsvpOrluRootCauseIndex[RSVP_ROOT_CAUSES] = {
    0x0003, 0x0004, 0x0006, 0x000D, 0x000E, 0x0104, 0x0107, 0x0204, 0x0205,
    0x0301, 0x0302, 0x0303, 0x0503, 0x0502, 0x0601, 0x0807, 0x0809,
};
const char *const g_apcRsvpOrluRootCauseDesc[RSVP_ROOT_CAUSES] = {
    "RSVP PATH IP conflicts, conflict IP(%s), ",
    "CSPF calculate path invalid, incoming interface(%s).",
    "CSPF calculate path fail, outgoing interface(%s).",
    "OutIf has no RSVP ability, outgoing interface(%s).",
    "Outgoing interface to next hop(%s) in routing table don't conform with the outgoing interface that PATH ERO "
    "indicate.",
    "RSVP RESV IP conflicts, conflict IP(%s), ",
    "label from downstream RESV conflict with local, outgoing interface(%s).",
    "BFD session for RSVP neighbor(%s) went down.",
    "HELLO refresh time out for neighbor(%s), ",
    "PATH refresh time out for neighbor(%s), ",
    "RESV refresh time out for neighbor(%s), ",
    "Ingress create time out, next hop(%s), ",
    "The outbound interface(%s) bandwidth is insufficient, and LSP bandwidth was preempted",
    "The local protection of outbound interface(%s) became unavailable when traffic switched to the bypass tunnel.",
    "Authentication failed for message from neighbor(%s).",
    "The interface(%s) went down.",
    "The interface(%s) had disabled RSVP ability.",
};
// clang-format on
static constexpr const char *kDiagTypes[] = {"EstablishAbormal", "Flap"};
static constexpr RSVP_NUMBER_NAME_S kMessages[] = {{RSVP_CAPMSG_PATH, "PATH"},
                                                   {RSVP_CAPMSG_RESV, "RESV"},
                                                   {RSVP_CAPMSG_HELLO, "HELLO"},
                                                   {RSVP_CAPMSG_SREFRESH, "SREFRESH"}};

uint32_t RSVP_GetRootCauseIndex(uint32_t code, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ROOT_CAUSES;
    const uint32_t *end = std::end(g_auiRsvpOrluRootCauseIndex);
    const uint32_t *found = std::find(std::begin(g_auiRsvpOrluRootCauseIndex), end, code);
    return static_cast<uint32_t>(found - g_auiRsvpOrluRootCauseIndex);
}

// A text that grows to the end of its buffer, and is always terminated.
struct LINE_S {
    char *text;
    uint32_t size;
    uint32_t length;
};

[[gnu::format(printf, 2, 3)]] static void Append(LINE_S &line, const char *format, ...)
{
    va_list args;
    va_start(args, format);
    const int written = vsnprintf(line.text + line.length, line.size - line.length, format, args);
    va_end(args);
    if (written > 0)
        line.length = std::min(line.length + static_cast<uint32_t>(written), line.size - 1);
}

struct DOTTED_S {
    char text[16];

    explicit DOTTED_S(uint32_t address) { snprintf(text, sizeof(text), RSVP_DOTTED_FMT, RSVP_DOTTED_ARGS(address)); }
};

uint32_t RSVP_FillLogSocketDetectResult(const RSVP_ROOT_CAUSE_S *cause, char *text, uint32_t size,
                                        RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kHighestResult = 10;
    if (RSVP_AnyNull({cause, text, local}) || size == 0)
        return 0;
    const RSVP_CAP_RESULT_S &capture = cause->capture;
    const uint32_t result = capture.result & RSVP_CAPRESULT_MASK;
    const uint32_t msgType = capture.result >> RSVP_CAPRESULT_MSG_SHIFT & 0x4F;
    const char *when = (capture.result & RSVP_CAPRESULT_SENT) != 0 ? "sending" : "receiving";
    RSVP_TRACE(RSVP_DBG_PKTCAP,
               "rsvp cap pkt result: msg[%u]when[%s]result[%u]stay[%u]err[%u]suberr[%u]comp[%x]recent[%u]", msgType,
               when, result, capture.stayTime, capture.sockError, capture.sockSubError, capture.sockComponent,
               capture.recentErrPkt);
    if (result == 0)
        return 0;
    const char *msg = RSVP_NameOf(kMessages, msgType, nullptr);
    if (!msg || result > kHighestResult || capture.recentErrPkt > 1) {
        RSVP_ASSERT("capture result 0x%x, recent error packet %u", capture.result, capture.recentErrPkt);
        return 0;
    }
    const DOTTED_S device(cause->lsrId);
    const char *recent = capture.recentErrPkt != 0 ? "has" : "hasn't";
    LINE_S line{text, size, 0};
    switch (result) {
    case RSVP_CAPRESULT_DISCARDED:
        Append(line,
               " Socket discard packet(RSVP %s) at device(%s) when %s, socket componet ID[%x] socket error code[%u] "
               "socket sub error code[%u]",
               msg, device.text, when, capture.sockComponent, capture.sockError, capture.sockSubError);
        break;
    case RSVP_CAPRESULT_PROCESSED:
        Append(line,
               " Socket process packet(RSVP %s) successfully at device(%s) when %s, packet in socket time[%u]ms, RSVP "
               "%s received error packet in the last ten minutes. ",
               msg, device.text, when, capture.stayTime, recent);
        break;
    case RSVP_CAPRESULT_NOTHING:
        Append(line,
               " Socket don't receive a RSVP packet(%s) relevant to LSP at device(%s) when %s, other packet in socket "
               "time[%u]ms, RSVP %s received error packet in the last ten minutes. ",
               msg, device.text, when, capture.stayTime, recent);
        break;
    default:
        Append(line, " Socket detection failed[ErrorID(%u)].", capture.sockError);
    }
    return line.length;
}

static void AppendDescription(LINE_S &line, uint32_t index, uint32_t address)
{
    const char *format = g_apcRsvpOrluRootCauseDesc[index];
    const char *place = std::strstr(format, "%s");
    Append(line, "%.*s%s%s", static_cast<int>(place - format), format, DOTTED_S(address).text, place + 2);
}

void RSVP_FillOrluDiagLog(char *text, uint32_t size, const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({text, cause, local}) || size == 0)
        return;
    text[0] = '\0';
    const uint32_t index = RSVP_GetRootCauseIndex((cause->kind >> 16 << 8 | (cause->kind & 0xFFFF)) & 0xFFFF, local);
    if (index >= RSVP_ROOT_CAUSES || cause->isFlap >= std::size(kDiagTypes))
        return;
    LINE_S line{text, size, 0};
    Append(line, "[RSVP] DiagType[%s] ErrorNode[%s] ", kDiagTypes[cause->isFlap], DOTTED_S(cause->lsrId).text);
    AppendDescription(line, index, cause->address);
    if (cause->hops && cause->hopCount != 0) {
        Append(line, "Message path:");
        for (uint32_t i = 0; i < cause->hopCount; i++)
            Append(line, i + 1 < cause->hopCount ? "%s " : "%s.", DOTTED_S(cause->hops[i]).text);
    }
    RSVP_FillLogSocketDetectResult(cause, text + line.length, size - line.length, local);
}

void RSVP_RecordOrluLog(const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09061071;
    constexpr uint32_t kWindowSec = 60;
    constexpr uint32_t kLinesPerWindow = 10; // less one: the window begins at 1
    if (RSVP_AnyNull({cause, local}) || !local->distributed.orlu || RSVP_ORLU_CmdIsOpen(local) != 1)
        return;
    RSVP_ORLU_INFO_S &orlu = *local->distributed.orlu;
    const uint32_t now = QOD_SecondNow();
    if (now - orlu.diagLogStart > kWindowSec) {
        orlu.diagLogStart = now;
        orlu.diagLogCount = 1;
    } else if (orlu.diagLogCount >= kLinesPerWindow) {
        return;
    }
    char text[512];
    RSVP_FillOrluDiagLog(text, sizeof(text), cause, local);
    orlu.diagLogCount++;
    const RSVP_S2L_LEAF_KEY_S &key = cause->key;
    SSP_DiagLog(local->RsvpCid, kLogId, "%_T_4%u%_T_4%u%s%s", &key.sender, key.tunnelId, &key.destination, key.lspId,
                key.cType == RSVP_SESSION_P2MP ? "P2MP" : "P2P", text);
}
