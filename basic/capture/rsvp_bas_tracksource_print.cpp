#include "basic/capture/rsvp_bas_tracksource_print.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_walk.h"
#include "core/config/rsvp_cor_cfg.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_trksrc.h"
#include "platform/log.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1227, "rsvp_bas_tracksource_print"};

// A record of whole lines: the one that does not fit is left out, and so is all that follows in its walk.
struct RECORD_S {
    static constexpr size_t kSize = 3000;
    static constexpr size_t kSpare = 100;
    char text[kSize];
    size_t length;
};

[[gnu::format(printf, 2, 3)]] static bool AddLine(RECORD_S &record, const char *format, ...)
{
    char line[512];
    va_list args;
    va_start(args, format);
    const int written = vsnprintf(line, sizeof(line), format, args);
    va_end(args);
    const size_t length = written > 0 ? std::strlen(line) : 0;
    if (record.length + length + RECORD_S::kSpare >= RECORD_S::kSize)
        return false;
    std::memcpy(record.text + record.length, line, length + 1);
    record.length += length;
    return true;
}

static void Write(RECORD_S &record, const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09731012;
    SSP_DiagLog(local->RsvpCid, kLogId, "%s%u%u%s", "RSVP", info->uiInlabel, info->uiInIfindex,
                static_cast<const char *>(record.text));
    record = {};
}

// The peers of track source

void RSVP_RecordTrackDropNbrInfo(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}) || local->capture.trkSrcSwitch != 1)
        return;
    RECORD_S record{};
    for (const RSVP_TRKSRC_PEER_S &peer : local->capture.trkSrcPeerTree)
        if (!AddLine(record,
                     "Record TrkSrc Nbr info [LocalAddr=0x%x][NbrAddr=0x%x][localTrcSrcF=%d][upPeerTrcSrcFlag=%u]"
                     "[RcvPathObjFailF=%u].",
                     peer.key.localAddr, peer.key.nbrAddr, RSVP_ORLU_CmdIsOpen(local) == 1, peer.hasAbility,
                     peer.isIncompatible))
            break;
    if (record.length == 0)
        AddLine(record, "[TrkSrc Nbr info = NULL].");
    Write(record, info, local);
    RSVP_TRACE(RSVP_DBG_PATH, "[TRACK SOURCE]Record track source nbr.");
}

// A PSB

static void AddPsb(RECORD_S &record, const RSVP_PSB_S *psb)
{
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    AddLine(record,
            "Record Psb info [LspID=%u][TunnelID=%u][IngressAddr=0x%x][EgressAddr=0x%x][TunnelExtId=0x%x]"
            "[PsbReserveState=%u][S2LLsrRole=%u][PsbUpTime=%u][FastRerouteInUseFlag=%u][PsbReserveState=%u]"
            "[Phop=0x%x][Nhop=0x%x].",
            key.lspId, key.tunnelId, key.sender, key.destination, key.tunnelExtId, psb->PsbReserveState, psb->LsrRole,
            psb->upTime, psb->FastRerouteInUseFlag, psb->PsbReserveState, psb->PrevHopAddr, psb->NextHopAddr);
    if (const RSVP_IN_BRANCH_S *in = psb->inBranch)
        AddLine(record, "[InBranchIfIndex=%u][InBranchNbrAddr=0x%x][InBranchState=%u].", in->key.ifIndex,
                in->key.nbrAddr, in->state);
    else
        AddLine(record, "[InBranchIfIndex = NULL].");
    if (const RSVP_OUT_BRANCH_S *out = psb->outBranch)
        AddLine(record, "[OutBranchLabel=%u][OutBranchIfIndex=%u][OutBranchNbrAddr=0x%x][OutBranchState=%u].",
                out->key.label, out->key.ifIndex, out->key.nbrAddr, out->state);
    else
        AddLine(record, "[OutBranch = NULL].");
    if (const RSVP_IN_SUBGROUP_S *in = psb->inSubGroup)
        AddLine(record, "[InSubGroupSubGroupID=%u][InSubGroupGroupOrignatorID=0x%x][InSubGroupGroupFlag=%u].",
                in->key.subGroupId, in->key.subGroupOrigId, in->key.flags);
    else
        AddLine(record, "[InSubGroup = NULL].");
    if (const RSVP_OUT_SUBGROUP_S *out = psb->outSubGroup)
        AddLine(record, "[OutSubGroupSubGroupID=%u][OutSubGroupGroupOrignatorID=0x%x][OutSubGroupGroupFlag=%u].",
                out->key.subGroupId, out->key.subGroupOrigId, out->key.flags);
    else
        AddLine(record, "[OutSubGroup = NULL].");
}

static bool AddUpNode(RECORD_S &record, const RSVP_PSB_NBR_NODE_S &node)
{
    if (!AddLine(record,
                 "Record UpStreamNbr info [LocalAddr=0x%x], [NbrAddr=0x%x][IsMainXCIndex=%u][DetourXCIndex=%u].",
                 node.nbrKey.localAddr, node.nbrKey.nbrAddr, node.IsMainXCIndex, node.DetourXCIndex))
        return false;
    const RSVP_UPSTREAM_DETOUR_INFO_S *detour = node.upDetour;
    return detour ? AddLine(record, "[LabelToUpStream=%u][InIfIndex=%u][Phop=0x%x].", detour->LabelToUpStream,
                            detour->InIfIndex, detour->hop.address)
                  : AddLine(record, "[UpStreamDetourInfo = NULL].");
}

static bool AddDownNode(RECORD_S &record, const RSVP_PSB_NBR_NODE_S &node)
{
    if (!AddLine(record,
                 "Record DownStreamNbr info [LocalAddr=0x%x][NbrAddr=0x%x][IsMainXCIndex=%u][DetourXCIndex=%u].",
                 node.nbrKey.localAddr, node.nbrKey.nbrAddr, node.IsMainXCIndex, node.DetourXCIndex))
        return false;
    const RSVP_DOWNSTREAM_DETOUR_INFO_S *detour = node.downDetour;
    return detour
               ? AddLine(record, "Record DownStreamNbr info [OutIfIndex=%u][LabelFromDownStream=%u][NextHopAddr=%u].",
                         detour->OutIfIndex, detour->LabelFromDownStream, detour->NextHopAddr)
               : AddLine(record, "[DownStreamDetourInfo = NULL].");
}

static void AddCaches(RECORD_S &record, const char *kind, const auto &caches, const RSVP_PSB_S *psb)
{
    const RSVP_S2L_LEAF_KEY_S &lsp = psb->leafKey;
    for (const RSVP_CACHE_S &cache : caches) {
        const RSVP_SENDER_TEMPLATE_KEY_S &sender = cache.key.sender;
        const bool isOfPsb = sender.lspId == lsp.lspId && sender.sender == lsp.sender &&
                             sender.subGroupId == lsp.subLsp.subGroupId &&
                             sender.subGroupOrigId == lsp.subLsp.subGroupOrigId;
        if (isOfPsb && !AddLine(record,
                                "Record %s info [FilterSpecCType=%u][LspID=%u][SubGroupID=%u][SubGroupOrignatorID=0x%x]"
                                "[SenderAddr=0x%x][Hop=0x%x].",
                                kind, sender.cType, sender.lspId, sender.subGroupId, sender.subGroupOrigId,
                                sender.sender, cache.key.hop.address))
            return;
    }
}

void RSVP_PrintRsvpInfoByPsb(const RSVP_PSB_S *psb, const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, info, local}))
        return;
    RECORD_S record{};
    AddPsb(record, psb);
    Write(record, info, local);
    for (const RSVP_PSB_NBR_NODE_S &node : psb->upNbrTree)
        if (!AddUpNode(record, node))
            break;
    Write(record, info, local);
    for (const RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree)
        if (!AddDownNode(record, node))
            break;
    Write(record, info, local);
    if (const RSVP_SESSIONENTRY_S *session = psb->lsp ? psb->lsp->session : nullptr) {
        AddCaches(record, "SndPathCache", session->pathSendTree, psb);
        AddCaches(record, "SndResvCache", session->resvSendTree, psb);
        AddCaches(record, "RcvPathCache", session->pathRecvTree, psb);
        AddCaches(record, "RcvResvCache", session->resvRecvTree, psb);
    }
    Write(record, info, local);
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_TRACE(RSVP_DBG_HELLO,
               "[TRACK SOURCE]Record Psb info [usLspID=%u][usTunnelID=%u][stIngressAddr=0x%x]"
               "[stEgressAddr=0x%x].",
               key.lspId, key.tunnelId, key.sender, key.destination);
}

// Looking for it

struct SEARCH_S {
    RSVP_TRKSRC_INFO_S info;
    bool isUpstream; // of the router that has dropped the packets: they leave here with the label
    bool isFound;
};

static bool HasBranch(const RSVP_PSB_S *psb, const SEARCH_S &search)
{
    const RSVP_TRKSRC_INFO_S &info = search.info;
    if (search.isUpstream)
        return psb->outBranch && psb->outBranch->key.label == info.uiInlabel &&
               psb->outBranch->key.nbrAddr == info.nextHop;
    return psb->inBranch && psb->inBranch->labelToUpstream == info.uiInlabel;
}

static bool HasDetour(const RSVP_PSB_S *psb, const SEARCH_S &search)
{
    const RSVP_TRKSRC_INFO_S &info = search.info;
    for (const RSVP_PSB_NBR_NODE_S &node : search.isUpstream ? psb->stDownStreamNbrTree : psb->upNbrTree) {
        if (search.isUpstream && node.downDetour && node.downDetour->LabelFromDownStream == info.uiInlabel &&
            node.downDetour->NextHopAddr == info.nextHop)
            return true;
        if (!search.isUpstream && node.upDetour && node.upDetour->LabelToUpStream == info.uiInlabel)
            return true;
    }
    return false;
}

static void FindByKey(SEARCH_S *search, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_TRKSRC_INFO_S &info = search->info;
    RSVP_SESSION_KEY_S key{.destination = info.destination, .tunnelId = info.tunnelId, .tunnelExtId = info.tunnelExtId};
    if (info.lspType == RSVP_TRKSRC_P2P || info.lspType == RSVP_TRKSRC_P2MP)
        key.cType = info.lspType == RSVP_TRKSRC_P2P ? RSVP_SESSION_P2P : RSVP_SESSION_P2MP;
    const RSVP_SESSIONENTRY_S *session = key.cType != 0 ? RSVP_TreeFind(local->model.sessionTree, key) : nullptr;
    if (!session)
        return;
    const RSVP_LSP_NODE_S *lsp = RSVP_TreeFind(session->lspTree, info.lspId);
    if (lsp) {
        for (const RSVP_PSB_S &psb : lsp->psbTree) {
            if (!HasBranch(&psb, *search))
                continue;
            RSVP_PrintRsvpInfoByPsb(&psb, &info, local);
            search->isFound = true;
            return;
        }
    }
    RSVP_TRACE(RSVP_DBG_ERROR, "[TRACK SOURCE]Not find Psb by key.");
}

static const char *ResultOf(const SEARCH_S &search)
{
    static constexpr const char *kResults[2][2][2] = {
        // by side, by whether the question named an LSP, by whether this router has one
        {{"DownStream Lsc and DownStream Rsvp both not find lsp.",
          "DownStream Lsc not find a lsp but DownStream Rsvp find lsp."},
         {"DownStream Lsc find a lsp but DownStream Rsvp not find lsp.",
          "DownStream lsc and DownStream Rsvp both find lsp."}},
        {{"DownStream Rsvp and UpStream Rsvp both not find lsp.",
          "DownStream Rsvp does not find a lsp but UpStream Rsvp find lsp."},
         {"DownStream Rsvp find a lsp but UpStream Rsvp not find lsp.",
          "DownStream Rsvp and UpStream Rsvp both find lsp."}},
    };
    return kResults[search.isUpstream][search.info.lspType != RSVP_TRKSRC_NO_LSP][search.isFound];
}

#define MAC_FMT "%x-%x-%x-%x-%x-%x"
#define MAC_ARGS(mac) (mac)[0], (mac)[1], (mac)[2], (mac)[3], (mac)[4], (mac)[5]

static void WriteResult(const SEARCH_S &search, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_TRKSRC_INFO_S &info = search.info;
    RECORD_S record{};
    if (search.isUpstream)
        AddLine(record,
                "Record DownStream Rsvp Msg info [inlabel=%u][inifindex=%u][SrcMac=" MAC_FMT "][DstMac=" MAC_FMT
                "][FeiPid=%u][Sn=%u][LsrID=%u][NextHopIp=0x%x][PrevtHopIp=0x%x][lsptype=%u].",
                info.uiInlabel, info.uiInIfindex, MAC_ARGS(info.srcMac), MAC_ARGS(info.dstMac), info.feiPid,
                info.sequence, info.lsrId, info.nextHop, info.prevHop, info.lspType);
    else
        AddLine(record, "Record DownStream Rsvp Msg info [Label=%u][InIfIndex=%u].", info.uiInlabel, info.uiInIfindex);
    AddLine(record, "%s", ResultOf(search));
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]%s", ResultOf(search));
    Write(record, &info, local);
}

static uint32_t Visit(RSVP_PSB_S *psb, void *arg, RSVP_LOCAL_DATA_S *local)
{
    auto *search = static_cast<SEARCH_S *>(arg);
    if (!search->isFound && (HasBranch(psb, *search) || HasDetour(psb, *search))) {
        RSVP_PrintRsvpInfoByPsb(psb, &search->info, local);
        search->isFound = true;
    }
    return 1;
}

uint32_t RSVP_BkgdFindTrackSourcePsb(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kPsbsPerRun = 1000;
    if (RSVP_AnyNull({job, local}) || RSVP_AnyNull({job->data}))
        return RSVP_BKGD_COMPLETE;
    const auto *search = static_cast<const SEARCH_S *>(job->data);
    if (RSVP_WalkPsbSlice(&job->resumeLeaf, kPsbsPerRun, Visit, job->data, local) == RSVP_BKGD_CONTINUE &&
        !search->isFound)
        return RSVP_BKGD_CONTINUE;
    WriteResult(*search, local);
    return RSVP_BKGD_COMPLETE;
}

static constexpr RSVP_JOB_DEF_S kSearchJob{.jobType = RSVP_JOBTYPE_LOWEST};

static void Print(const RSVP_TRKSRC_INFO_S *info, bool isUpstream, RSVP_LOCAL_DATA_S *local)
{
    SEARCH_S search{.info = *info, .isUpstream = isUpstream};
    if (info->lspType != RSVP_TRKSRC_NO_LSP)
        FindByKey(&search, local);
    if (search.isFound) {
        WriteResult(search, local);
        return;
    }
    auto *data = RSVP_New<SEARCH_S>(RSVP_MEM_JOB, local);
    if (!data)
        return;
    *data = search;
    RSVP_StartJob(kSearchJob, {.kind = RSVP_JOB_TRKSRC_SEARCH, .data = data}, local); // one that runs goes on alone
}

void RSVP_PrintDownStreamRSVPInfoByLspKey(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}) || RSVP_ORLU_CmdIsOpen(local) != 1)
        return;
    RSVP_RecordTrackDropNbrInfo(info, local);
    Print(info, /*isUpstream=*/false, local);
}

void RSVP_PrintUpStreamRSVPInfoByLspKey(const RSVP_TRKSRC_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({info, local}) && RSVP_ORLU_CmdIsOpen(local) == 1)
        Print(info, /*isUpstream=*/true, local);
}
