// Inspection of one point-to-point PSB with its routes, branches, neighbours and detours.
#include "basic/maintain/rsvp_bas_smp_inspect.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"

using OUT = RSVP_INSPECT_OUT_S;

#define DASHES "----------------------------------------------------------------------------"

// Routes

static void ShowRro(OUT &out, const char *header, const char *label, const RSVP_RRO_INFO_S *rro)
{
    if (!rro)
        return;
    RSVP_InspectLine(out, "%s", header);
    RSVP_InspectOne(out, label, rro->count);
    for (uint32_t i = 0; i < rro->count && !out.isFull; i++) {
        const RSVP_RRO_ENTRY_S &entry = rro->entries[i];
        RSVP_InspectPair(out, "Type", entry.type, "RROFlag", entry.flags);
        if (entry.type == RSVP_SUBOBJ_IPV4)
            RSVP_InspectPair(out, "RroInfoIpAddr", entry.address, "RroPrefixlen", entry.prefixLength);
        else if (entry.type == RSVP_SUBOBJ_LABEL)
            RSVP_InspectPair(out, "CType", entry.labelCType, "Label", entry.label);
        else if (entry.type == RSVP_SUBOBJ_SRLG)
            RSVP_InspectPair(out, "Count", entry.srlgCount & 0xFF, "Flag", entry.srlgFlags);
        RSVP_InspectLine(out, DASHES "\n");
    }
}

static void ShowEro(OUT &out, const char *header, const char *label, const RSVP_ERO_INFO_S *ero, bool isReceived)
{
    constexpr uint8_t kUpstream = 0x80;
    if (!ero)
        return;
    RSVP_InspectLine(out, "%s", header);
    RSVP_InspectOne(out, label, ero->count);
    for (uint32_t i = 0; i < ero->count && !out.isFull; i++) {
        const RSVP_ERO_ENTRY_S &entry = ero->entries[i];
        const uint32_t type = entry.type & ~uint32_t{RSVP_SUBOBJ_LOOSE};
        RSVP_InspectPair(out, "Type", entry.type, "IsRcv", isReceived);
        RSVP_InspectOne(out, "IsUpLabelFlag", type == RSVP_SUBOBJ_LABEL && (entry.labelFlags & kUpstream) != 0);
        if (type == RSVP_SUBOBJ_IPV4)
            RSVP_InspectPair(out, "EroIPAddr", entry.address, "EroPrefixlen", entry.prefixLength);
        else if (type == RSVP_SUBOBJ_LABEL)
            RSVP_InspectPair(out, "CType", entry.labelCType, "Label", entry.label);
        else if (type == RSVP_SUBOBJ_PATH_KEY)
            RSVP_InspectPair(out, "PathKey", entry.pathKey, "PceID", entry.pceId);
        RSVP_InspectLine(out, DASHES "\n");
    }
}

// Branches

static void ShowBranches(OUT &out, const RSVP_PSB_S &psb)
{
    if (const RSVP_IN_BRANCH_S *in = psb.inBranch) {
        RSVP_InspectLine(out, "\r\nInBranch:\n");
        RSVP_InspectPair(out, "InIfIndex", in->key.ifIndex, "InNbrAddr", in->key.nbrAddr);
        RSVP_InspectPair(out, "LabelFromUpstream", in->LabelFromUpstream, "State", in->state);
    }
    if (const RSVP_OUT_BRANCH_S *branch = psb.outBranch) {
        RSVP_InspectLine(out, "\r\nOutBranch:\n");
        RSVP_InspectPair(out, "OutIfIndex", branch->key.ifIndex, "OutNbrAddr", branch->key.nbrAddr);
        RSVP_InspectPair(out, "BranchKeyLabel", branch->key.label, "LabelToDownstream", branch->LabelToDownstream);
        RSVP_InspectPair(out, "State", branch->state, "FrrState", branch->ucFrrState);
        RSVP_InspectPair(out, "BindingId", branch->BindingId, "MTU", branch->mtu);
    }
}

// Neighbours

static void Show(OUT &out, const RSVP_UPSTREAM_DETOUR_INFO_S &detour)
{
    RSVP_InspectLine(out, "\r\nUpStreamDetourInfo:\n");
    RSVP_InspectPair(out, "SenderAddr", detour.SenderAddr, "OutIfAddr", detour.OutIfAddr);
    RSVP_InspectPair(out, "LabelToUpStream", detour.LabelToUpStream, "PathMtu", detour.PathMtu);
    RSVP_InspectPair(out, "InIfIndex", detour.InIfIndex, "DetourInfoCnt", detour.DetourInfoCnt);
    RSVP_InspectPair(out, "PHopAddr", detour.hop.address, "PHopLih", detour.hop.lih);
    ShowRro(out, "\r\nUpStreamDetourPathRroInfo:\n", "UpStreamDetourPathRroNum", detour.rro);
    ShowEro(out, "\r\nUpStreamDetourRecEroInfo:\n", "UpStreamDetourRecEroNum", detour.ero, true);
}

static void Show(OUT &out, const RSVP_DOWNSTREAM_DETOUR_INFO_S &detour)
{
    RSVP_InspectLine(out, "\r\nDownStreamDetourInfo:\n");
    RSVP_InspectPair(out, "OutIfIndex", detour.OutIfIndex, "OutIfAddr", detour.OutIfAddr);
    RSVP_InspectPair(out, "NextHopAddr", detour.NextHopAddr, "LabelFromDownStream", detour.LabelFromDownStream);
    RSVP_InspectPair(out, "DetourXcFrist", detour.DetourXcFrist, "DetourInfoCnt", detour.DetourInfoCnt);
    RSVP_InspectOne(out, "RecvMtu", detour.RecvMtu);
    ShowRro(out, "\r\nDownStreamDetourResvRroInfo:\n", "DownStreamDetourResvRroNum", detour.rro);
    ShowEro(out, "\r\nDownStreamDetourSendEroInfo:\n", "DownStreamDetourSendEroNum", detour.ero, false);
}

static void ShowNodes(OUT &out, const RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, RSVP_NBR_KEY_S> &tree)
{
    for (const RSVP_PSB_NBR_NODE_S &node : tree) {
        if (out.isFull)
            return;
        RSVP_InspectLine(out, DASHES "\r\n\n");
        RSVP_InspectPair(out, "LocalAddr", node.nbrKey.localAddr, "NbrAddr", node.nbrKey.nbrAddr);
        RSVP_InspectPair(out, "IfIndex", node.IfIndex, "FrrRole", node.FrrRole);
        RSVP_InspectOne(out, "ResvState", node.ResvState);
        RSVP_InspectPair(out, "IsMainXCIndex", node.IsMainXCIndex, "DetourXCIndex", node.DetourXCIndex);
        if (node.upDetour)
            Show(out, *node.upDetour);
        if (node.downDetour)
            Show(out, *node.downDetour);
    }
}

// Cross-connects of detours

static void ShowMainXc(OUT &out, const RSVP_MAIN_XC_INFO_S &xc)
{
    RSVP_InspectLine(out, "\r\nMainXc:\n");
    RSVP_InspectPair(out, "DownStreamNbrLocalAddr", xc.downKey.localAddr, "DownStreamNbrNbrAddr", xc.downKey.nbrAddr);
    RSVP_InspectPair(out, "DetourState", xc.DetourState, "ResvState", xc.ResvState);
    RSVP_InspectPair(out, "DetourUpgradeProtectType", xc.DetourUpgradeProtectType, "ReCalcInterval", xc.ReCalcInterval);
    if (RSVP_TreeFirst(xc.MainFrrUpStreamNbr))
        RSVP_InspectLine(out, "\r\nMainFrrUpStreamNbr:\n");
    ShowNodes(out, xc.MainFrrUpStreamNbr);
}

static void ShowDetourXcs(OUT &out, const RSVP_TREE_S<RSVP_DETOUR_XC_S, uint32_t> &tree)
{
    if (RSVP_TreeFirst(tree))
        RSVP_InspectLine(out, "\r\nDetourXc:\n");
    for (const RSVP_DETOUR_XC_S &xc : tree) {
        RSVP_InspectPair(out, "DownStreamNbrLocalAddr", xc.downKey.localAddr, "DownStreamNbrNodeKeyNbrAddr",
                         xc.downKey.nbrAddr);
        RSVP_InspectPair(out, "ToBeDelNbrLocalAddr", xc.toBeDelKey.localAddr, "ToBeDelNbrNodeKeyNbrAddr",
                         xc.toBeDelKey.nbrAddr);
        RSVP_InspectPair(out, "ChosenUpStreamNbrLocalAddr", xc.upKey.localAddr, "ChosenUpStreamNbrNbrAddr",
                         xc.upKey.nbrAddr);
        RSVP_InspectPair(out, "XcIndex", xc.XcIndex, "LabelToUpStream", xc.LabelToUpStream);
        RSVP_InspectPair(out, "DetourRefCount", xc.DetourRefCount, "ucResvState", xc.ucResvState);
        if (RSVP_TreeFirst(xc.upstreamTree))
            RSVP_InspectLine(out, "\r\nDetourUpStreamNbr:\n");
        ShowNodes(out, xc.upstreamTree);
    }
}

// The PSB

static void Show(OUT &out, const RSVP_PSB_S &psb)
{
    const RSVP_S2L_LEAF_KEY_S &key = psb.leafKey;
    RSVP_InspectOne(out, "SessionCType", key.cType);
    RSVP_InspectPair(out, "IngressAddr", key.sender, "EgressAddr", key.destination);
    RSVP_InspectPair(out, "TunnelID", key.tunnelId, "LspID", key.lspId);
    RSVP_InspectPair(out, "InIfIndex", psb.InIfIndex, "OutIfIndex", psb.OutIfIndex);
    RSVP_InspectPair(out, "PrevHopAddr", psb.PrevHopAddr, "NextHopAddr", psb.NextHopAddr);
    RSVP_InspectPair(out, "InIfAddr", psb.InIfAddr, "OutIfAddr", psb.OutIfAddr);
    RSVP_InspectPair(out, "ResvInIfIndex", psb.ResvInIfIndex, "LsrRole", psb.LsrRole);
    RSVP_InspectPair(out, "LabelFromDownStream", psb.LabelFromDownStream, "LabelToUpStream", psb.LabelToUpStream);
    RSVP_InspectPair(out, "FastRerouteInUseFlag", psb.FastRerouteInUseFlag, "RROFlag", psb.RROFlag);
    RSVP_InspectPair(out, "PsbReserveState", psb.PsbReserveState, "SoftPreempted", psb.SoftPreempted);
    RSVP_InspectPair(out, "DetourXcIndex", psb.lastXcIndex, "OrluAbility", psb.OrluAbility);
    RSVP_InspectPair(out, "FrrType", RSVP_BackupMethod(psb.lsp), "CrcCompatibleFlag", psb.CrcCompatibleFlag);
    ShowRro(out, "\r\nPathRroInfo:\n", "PathRroNum", psb.pathRro);
    ShowRro(out, "\r\nResvRroInfo:\n", "ResvRroNum", psb.resvRro);
    ShowBranches(out, psb);
    RSVP_InspectLine(out, "\r\nUpStreamNbr:\n");
    ShowNodes(out, psb.upNbrTree);
    RSVP_InspectLine(out, "\r\nDownStreamNbr:\n");
    ShowNodes(out, psb.stDownStreamNbrTree);
    if (psb.mainXc)
        ShowMainXc(out, *psb.mainXc);
    ShowDetourXcs(out, psb.detourXcTree);
}

uint32_t RSVP_InspectGetP2pPsbInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                   RSVP_LOCAL_DATA_S *local)
{
    OUT out = RSVP_InspectOpen(rsp, param, local);
    if (APP_CMF_IsExistQueryParam(param, local) != 1)
        return RSVP_InspectClose(out);
    const RSVP_SESSION_KEY_S key{.cType = RSVP_SESSION_P2P,
                                 .destination = param->second,
                                 .tunnelId = static_cast<uint16_t>(param->third),
                                 .tunnelExtId = param->first};
    const RSVP_SESSIONENTRY_S *session = RSVP_TreeFind(local->model.sessionTree, key);
    const RSVP_LSP_NODE_S *lsp =
        session ? RSVP_TreeFind(session->lspTree, static_cast<uint16_t>(param->fourth)) : nullptr;
    const RSVP_PSB_S *psb =
        lsp ? RSVP_TreeFind(lsp->psbTree, RSVP_S2L_SUB_LSP_KEY_S{.leafDest = key.destination}) : nullptr;
    if (psb)
        Show(out, *psb);
    return RSVP_InspectClose(out);
}
