// Forms the periodic statistics as lists of "name=value". Messages and records of point-to-point and P2MP LSPs are
// added up; the counts of LSPs and of their protection are those of point-to-point LSPs alone.
#include "basic/maintain/rsvp_bas_maintain_stat.h"

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/display/rsvp_bas_smp_statistics.h"
#include "basic/maintain/rsvp_bas_census.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"
#include "platform/log.h"
#include "platform/text.h"

// Writes two reports to the diagnostic log: RSVP_WriteGlobalPktStatInfoLog covers LSPs, messages
// and retransmissions, and RSVP_WriteStatisticInfoLog the numbers of sessions, state blocks,
// caches and aged entries. Both start from a zeroed line, extend it with Append, end it with Close
// and then log it. Append relies on line->length marking the end of the text, so the steps must
// run in that order. RSVP_CountSessionForStatistics stands beside this path: it adds the LSPs of
// one session to counts that its caller owns.
struct STAT_VALUE_S {
    const char *name;
    uint32_t value;
};

// A length of 0 marks the start of the list, where no separator is due. The values 1 for "A" and 2
// for "B" give "A=1, B=2", and a later call goes on with ", ". The room left shrinks with the
// length, and what does not fit is cut.
static void Append(RSVP_STAT_LINE_S *line, std::initializer_list<STAT_VALUE_S> values)
{
    for (const STAT_VALUE_S &next : values)
        line->length +=
            static_cast<size_t>(snprintf_truncated_s(line->text + line->length, sizeof(line->text) - line->length,
                                                     "%s%s=%u", line->length == 0 ? "" : ", ", next.name, next.value));
}

static void Close(RSVP_STAT_LINE_S *line)
{
    // line->length is not raised here, so an Append after this would write over the full stop.
    // Closing has to be the last change to the line.
    strncat_s(line->text, sizeof(line->text), ".", 1);
}

// LSPs

static void CountLsp(const RSVP_PSB_S &psb, RSVP_P2P_COUNTS_S *count, RSVP_LOCAL_DATA_S *local)
{
    // An LSP that is not connected counts nowhere, not even among the protected ones.
    if (RSVP_IsPsbConnectSuccess(&psb) != 1)
        return;
    RSVP_IncCounterByLsrRole(&count->ingress, &count->transit, &count->egress, psb.LsrRole, local);
    if (!psb.frrInfo)
        return;
    // In use takes precedence over available, so an LSP counts at most once as PLR and once as MP.
    // The two pairs are independent: with RSVP_FRR_PLR_IN_USE and RSVP_FRR_MP_AVAILABLE set,
    // plrInUse and mpAvailable each go up by 1. Availability as PLR is read from RROFlag, the
    // other three states from FastRerouteInUseFlag.
    if ((psb.FastRerouteInUseFlag & RSVP_FRR_PLR_IN_USE) != 0)
        count->plrInUse++;
    else if ((psb.RROFlag & RSVP_RRO_PROTECTION_AVAILABLE) != 0)
        count->plrAvailable++;
    if ((psb.FastRerouteInUseFlag & RSVP_FRR_MP_IN_USE) != 0)
        count->mpInUse++;
    else if ((psb.FastRerouteInUseFlag & RSVP_FRR_MP_AVAILABLE) != 0)
        count->mpAvailable++;
}

void RSVP_CountSessionForStatistics(const RSVP_SESSIONENTRY_S *session, RSVP_P2P_COUNTS_S *count,
                                    RSVP_LOCAL_DATA_S *local)
{
    // The session key decides for the whole session, and GMPLS sessions are left out as well as
    // P2MP ones. The counts are added to, not set, so a caller can pass one structure through many
    // sessions but must start it from zero.
    if (session->key.cType == RSVP_SESSION_P2MP || (session->key.flags & RSVP_SESSION_GMPLS) != 0)
        return;
    for (const RSVP_LSP_NODE_S &lsp : session->lspTree)
        for (const RSVP_PSB_S &psb : lsp.psbTree)
            CountLsp(psb, count, local);
}

// One name below carries a whole item that has no number: with plrAvailable at 5 the text reads
// "RFSB Count: -, PLR AvailLsps=5".
static void FillLspCounts(RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local)
{
    // Taken once, so that the sum and the protection figures come from the same count.
    const RSVP_P2P_COUNTS_S count = RSVP_CountLsps(local).p2p;
    uint32_t lsps = count.ingress + count.transit + count.egress;
    // clang-format off
    Append(line, {
        {"LSP Count",                    lsps},
        {"PSB Count",                    local->model.totalPsbCount},
        {"RSB Count",                    lsps},
        {"RFSB Count: -, PLR AvailLsps", count.plrAvailable},
        {"PLR InuseLsps",                count.plrInUse},
        {"MP AvailLsps",                 count.mpAvailable},
        {"MP InuseLsps",                 count.mpInUse},
    });
    // clang-format on
}

// Messages

#define TRAFFIC(counter) (local->intake.p2pCount.counter + local->intake.p2mpCount.counter)
// clang-format off
#define MESSAGES(name, counter) \
    {"Send" name "Counter", TRAFFIC(sent.counter)}, {"Rec" name "Counter", TRAFFIC(received.counter)}
// "Retrans" stands for messages sent again and "Rep" for those of them acknowledged.
// RETRANSMISSIONS("Path", path) gives RetransPathCounter and RepPathCounter; 3 from p2pCount and 2
// from p2mpCount are shown as 5. The macros need a variable 'local' where they are used.
#define RETRANSMISSIONS(name, counter) \
    {"Retrans" name "Counter", TRAFFIC(retransSent.counter)}, {"Rep" name "Counter", TRAFFIC(retransAcked.counter)}

void RSVP_FillPktCntStatInfo(RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local)
{
    // "Ack" counts the acknowledgements of hello, while Ack messages appear as "AckMsg". The items
    // with a constant 0 are not measured; they just hold their place in the list.
    Append(line, {
        {"PSB CleanupTimeOutCounter", TRAFFIC(pathTimeout)},
        {"RSB CleanupTimeOutCounter", TRAFFIC(resvTimeout)},
        MESSAGES("Packet",            total),
        MESSAGES("CreatePath",        newPath),
        MESSAGES("RefreshPath",       refreshPath),
        MESSAGES("CreateResv",        newResv),
        MESSAGES("RefreshResv",       refreshResv),
        MESSAGES("ResvConf",          resvConf),
        MESSAGES("Hello",             helloRequest),
        MESSAGES("Ack",               helloAck),
        MESSAGES("PathErr",           pathErr),
        MESSAGES("ResvErr",           resvErr),
        MESSAGES("PathTear",          pathTear),
        MESSAGES("ResvTear",          resvTear),
        MESSAGES("Srefresh",          srefresh),
        MESSAGES("AckMsg",            ack),
        MESSAGES("ChallengeMsg",      challenge),
        MESSAGES("ResponseMsg",       response),
        MESSAGES("ErrMsg",            other),
        MESSAGES("RecoveryPathMsg",   recoveryPath),
        {"SendGRPathMsgCounter",      TRAFFIC(sent.grPath)},
        {"RecGRPathMsgCounter",       0},
        MESSAGES("NotifyMsg",         notify),
        {"ResourceReqFaultCounter",   0},
        {"RSVP neighbor count",       local->model.NbrCount},
        {"Bfd session count",         local->bfd.bfdSessionCount},
    });
}

void RSVP_FillPktTransCntStatInfo(RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local)
{
    // Hello, Ack, Challenge and Response have no pair here, just as the interface statistics keep
    // no retransmission counters for them.
    Append(line, {
        RETRANSMISSIONS("Packet",          total),
        RETRANSMISSIONS("Path",            path),
        RETRANSMISSIONS("Resv",            resv),
        RETRANSMISSIONS("ResvConf",        resvConf),
        RETRANSMISSIONS("PathErr",         pathErr),
        RETRANSMISSIONS("ResvErr",         resvErr),
        RETRANSMISSIONS("PathTear",        pathTear),
        RETRANSMISSIONS("ResvTear",        resvTear),
        RETRANSMISSIONS("Srefresh",        srefresh),
        RETRANSMISSIONS("RecoveryPathMsg", recoveryPath),
        RETRANSMISSIONS("GRPathMsg",       grPath),
        RETRANSMISSIONS("NotifyMsg",       notify),
    });
}
// clang-format on
#undef RETRANSMISSIONS
#undef MESSAGES
#undef TRAFFIC

void RSVP_WriteStatInfoLog(const RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09061066;
    // The text is passed as an argument and not as the format, so a percent sign in it would be
    // printed as it stands.
    SSP_DiagLog(local->RsvpCid, kLogId, "%s", line->text);
}

void RSVP_WriteGlobalPktStatInfoLog(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    // The line must start zeroed, because Append reads its length to find its place and to decide
    // on the separator. The order of the calls below is the order of the items in the log.
    RSVP_STAT_LINE_S line{};
    FillLspCounts(&line, local);
    RSVP_FillPktCntStatInfo(&line, local);
    RSVP_FillPktTransCntStatInfo(&line, local);
    Append(&line, {{"WaitProcMsgCount", local->lsp.queuedMsgCount}, {"DropMsgCount", local->lsp.refusedMsgCount}});
    Close(&line);
    RSVP_WriteStatInfoLog(&line, local);
}

void RSVP_WriteStatisticInfoLog(RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09731004;
    if (RSVP_AnyNull({local}))
        return;
    // Sessions, PSBs and caches are shown with their P2MP counterparts added: a SessionCount of 40
    // and a p2mpSessionCount of 2 give 42. The GMPLS and aging figures are single counters.
    const RSVP_LOCAL_MODEL_S &model = local->model;
    const RSVP_LOCAL_BACKUP_S &backup = local->backup;
    RSVP_STAT_LINE_S line{};
    // clang-format off
    Append(&line, {
        {"IfCount",                model.IfCount},
        {"NbrCount",               model.NbrCount},
        {"SessionCount",           model.SessionCount + model.p2mpSessionCount},
        {"PsbCount",               model.PsbCount + model.p2mpPsbCount},
        {"GmplsSessionCount",      model.GmplsSessionCount},
        {"GmplsPsbCount",          model.GmplsPsbCount},
        {"PathRcvCacheCount",      model.PathRcvCacheCount + model.p2mpPathRcvCacheCount},
        {"PathSndCacheCount",      model.PathSndCacheCount + model.p2mpPathSndCacheCount},
        {"ResvRcvCacheCount",      model.ResvRcvCacheCount + model.p2mpResvRcvCacheCount},
        {"ResvSndCacheCount",      model.ResvSndCacheCount + model.p2mpResvSndCacheCount},
        {"SndPathCacheAgingCount", local->intake.SndPathCacheAgingCount},
        {"SndResvCacheAgingCount", local->intake.SndResvCacheAgingCount},
        {"PsbAgingCount",          model.PsbAgingCount},
        {"RsbAgingCount",          model.RsbAgingCount},
        {"LspAgingCount",          model.LspAgingCount},
        {"NsrIfAgingCount",        backup.NsrIfAgingCount},
        {"NsrNbrAgingCount",       backup.NsrNbrAgingCount},
        {"NsrSocketAgingCount",    backup.NsrSocketAgingCount},
        {"NsrBypassTnlAgingCount", backup.NsrBypassTnlAgingCount},
        {"NsrLspAgingCount",       backup.NsrLspAgingCount},
        {"InnerSmoothCleanPsbCnt", 0},
        {"InnerSmoothCleanRsbCnt", 0},
    });
    // clang-format on
    Close(&line);
    // This report has a log ID of its own and a further argument in front, so it does not go
    // through RSVP_WriteStatInfoLog.
    SSP_DiagLog(local->RsvpCid, kLogId, "%s%s", "RSVP", line.text);
}
