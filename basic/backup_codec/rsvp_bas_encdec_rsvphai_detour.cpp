#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_detour.h"

#include "basic/detour/rsvp_bas_detour.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1004, "rsvp_bas_encdec_rsvphai_detour"};

static void WireNbrKey(auto &io, auto &key)
{
    WIRE_U32(key.localAddr);
    WIRE_U32(key.nbrAddr);
}

// An element for one of the lists, with its line in the log when there is no memory.
template <class Elem> static Elem *NewElement(RSVP_LOCAL_DATA_S *local)
{
    auto *elem = RSVP_New<Elem>(RSVP_MEM_DETOUR, local);
    if (!elem)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
    return elem;
}

// The main cross-connect

static constexpr uint8_t kHighestDetourState = 4;

static void WireMainXc(auto &io, auto &mainXc)
{
    WireNbrKey(io, mainXc.downKey);
    WIRE_U8(mainXc.DetourState);
    WIRE_SKIP(1);
    WIRE_U8(mainXc.DetourUpgradeProtectType);
    WIRE_U8(mainXc.nameLength);
}

static void PutMainXc(auto &io, const RSVP_MAIN_XC_INFO_S &mainXc)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_MAIN_XC);
    WireMainXc(io, mainXc);
    if (mainXc.name)
        RSVP_WireBytes(io, "name", mainXc.name, mainXc.nameLength);
    else
        WIRE_SKIP(mainXc.nameLength);
    WIRE_SKIP(RSVP_HaiPadding(mainXc.nameLength));
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_MainXC, RSVP_HA_EncTlv_MainXC, PutMainXc, const RSVP_MAIN_XC_INFO_S &)

uint32_t RSVP_HA_DecTlv_MainXC(const RSVP_PEER_TLV_S &tlv, RSVP_HA_MAIN_XC_S *mainXc, RSVP_LOCAL_DATA_S *local)
{
    RSVP_READER_S io = tlv.value;
    WireMainXc(io, *mainXc);
    if (!io.ok || RSVP_Left(io) != mainXc->nameLength + RSVP_HaiPadding(mainXc->nameLength)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "%s", RSVP_HAI_STRAY);
        return RSVP_HA_MALFORMED;
    }
    if (mainXc->DetourState > kHighestDetourState)
        mainXc->DetourState = 0;
    mainXc->name = static_cast<const char *>(static_cast<const void *>(io.next));
    mainXc->isPresent = true;
    return RSVP_OK;
}

// Detour cross-connects

static void WireDetourXc(auto &io, auto &xc)
{
    WIRE_U32(xc.XcIndex);
    WIRE_U32(xc.LabelToUpStream);
    WireNbrKey(io, xc.downKey);
    WireNbrKey(io, xc.toBeDelKey);
    WireNbrKey(io, xc.upKey);
}

static void PutDetourXc(auto &io, const RSVP_DETOUR_XC_S &xc)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_DETOUR_XC);
    WireDetourXc(io, xc);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_DetourXC, RSVP_HA_EncTlv_DetourXC, PutDetourXc, const RSVP_DETOUR_XC_S &)

uint32_t RSVP_HA_DecTlv_DetourXC(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_HA_DETOUR_XC_S> *list,
                                 RSVP_LOCAL_DATA_S *local)
{
    auto *xc = NewElement<RSVP_HA_DETOUR_XC_S>(local);
    if (!xc)
        return RSVP_NO_MEMORY;
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireDetourXc(io, *xc); });
    RSVP_SListPushBack(*list, xc);
    return RSVP_OK;
}

// Pairs

static void WireDetourPair(auto &io, auto &pair)
{
    WIRE_U32(pair.plr);
    WIRE_U32(pair.avoidNode);
}

static void PutDetourPair(auto &io, const RSVP_DETOUR_ENTRY_S &pair)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_DETOUR_PAIR);
    WireDetourPair(io, pair);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_DetourObj, RSVP_HA_EncTlv_DetourObj, PutDetourPair, const RSVP_DETOUR_ENTRY_S &)

uint32_t RSVP_HA_DecTlv_DetourObj(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_HA_DETOUR_PAIR_S> *list,
                                  RSVP_LOCAL_DATA_S *local)
{
    auto *elem = NewElement<RSVP_HA_DETOUR_PAIR_S>(local);
    if (!elem)
        return RSVP_NO_MEMORY;
    RSVP_ReadPadded(tlv.value, [&](auto &io) { WireDetourPair(io, elem->pair); });
    RSVP_SListPushBack(*list, elem);
    return RSVP_OK;
}

// Fixed parts of a node

static void WireNodeInfo(auto &io, auto &node)
{
    WireNbrKey(io, node.nbrKey);
    WIRE_U32(node.IfIndex);
    WIRE_U8(node.FrrRole);
    WIRE_U8(node.ResvState);
    WIRE_SKIP(2);
    WIRE_U32(node.IsMainXCIndex);
    WIRE_U32(node.DetourXCIndex);
}
static void WireUpDetour(auto &io, auto &info)
{
    WIRE_U32(info.SenderAddr);
    WIRE_U32(info.nmPid);
    WIRE_U32(info.resvSubGroupId);
    WIRE_U8(info.sendTtl);
    WIRE_U8(info.ipTtl);
    WIRE_SKIP(2);
    WIRE_U32(info.LabelToUpStream);
    WIRE_U32(info.PathMtu);
    WIRE_U32(info.InIfIndex);
    WIRE_U32(info.OutIfAddr);
}
static void WireDownDetour(auto &io, auto &info)
{
    WIRE_U32(info.OutIfIndex);
    WIRE_U32(info.NextHopAddr);
    WIRE_U32(info.OutIfAddr);
    WIRE_U32(info.nmPid);
    WIRE_U32(info.LabelFromDownStream);
    WIRE_U32(info.resvCount);
    WIRE_U32(info.resvInIfIndex);
    WIRE_U8(info.resvSendTtl);
    WIRE_U8(info.DetourXcFrist);
    WIRE_SKIP(2);
    WIRE_U32(info.RecvMtu);
}
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_PsbNbrNodeInfo, RSVP_HA_EncTlv_PsbNbrNodeInfo, RSVP_HA_DecTlv_PsbNbrNodeInfo,
                     RSVP_PSB_NBR_NODE_S, RSVP_HAI_SUB_NODE_INFO, WireNodeInfo)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_UpStreamDetourInfo, RSVP_HA_EncTlv_UpStreamDetourInfo,
                     RSVP_HA_DecTlv_UpStreamDetourInfo, RSVP_UPSTREAM_DETOUR_INFO_S, RSVP_HAI_SUB_UP_DETOUR_INFO,
                     WireUpDetour)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_DownStreamDetourInfo, RSVP_HA_EncTlv_DownStreamDetourInfo,
                     RSVP_HA_DecTlv_DownStreamDetourInfo, RSVP_DOWNSTREAM_DETOUR_INFO_S, RSVP_HAI_SUB_DOWN_DETOUR_INFO,
                     WireDownDetour)

// What came with the Path of a detour

static void PutUpDetour(auto &io, const RSVP_UPSTREAM_DETOUR_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_UP_DETOUR);
    RSVP_PutHai<RSVP_HA_CalcTlv_UpStreamDetourInfo, RSVP_HA_EncTlv_UpStreamDetourInfo>(io, info);
    if (info.ero)
        RSVP_PutHai<RSVP_HA_CalcTlv_Ero, RSVP_HA_EncTlv_Ero>(io, RSVP_HAI_SUB_RECEIVED_ERO, info.ero, local);
    if (info.rro)
        RSVP_PutHai<RSVP_HA_CalcTlv_Rro, RSVP_HA_EncTlv_Rro>(io, info.rro, local);
    RSVP_PutHai<RSVP_HA_CalcTlv_Hop, RSVP_HA_EncTlv_Hop>(io, info.hop);
    RSVP_PutHai<RSVP_HA_CalcTlv_TimeValues, RSVP_HA_EncTlv_TimeValues>(io, info.pathRefreshMs);
    if (info.sessionAttr)
        RSVP_PutHai<RSVP_HA_CalcTlv_SessionAttribute, RSVP_HA_EncTlv_SessionAttribute>(io, *info.sessionAttr);
    RSVP_PutHai<RSVP_HA_CalcTlv_SenderTspec, RSVP_HA_EncTlv_SenderTspec>(io, info.senderTspec);
    if (info.classType.count != 0)
        RSVP_PutHai<RSVP_HA_CalcTlv_ClassType, RSVP_HA_EncTlv_ClassType>(io, info.classType);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_UpStreamDetour, RSVP_HA_EncTlv_UpStreamDetour, PutUpDetour,
                  const RSVP_UPSTREAM_DETOUR_INFO_S &, local)

static constexpr const char *kRepeated = "Duplicate SubTLV.";

uint32_t RSVP_HA_DecTlv_UpStreamDetour(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_HAI_RULE_S kRules[] = {
        {RSVP_HAI_SUB_UP_DETOUR_INFO, false, "realbackup include UpStream detour node info SubTLV."},
        {RSVP_HAI_SUB_RECEIVED_ERO, false, "backup UpStreamDetour include duplicate recv ero."},
        {RSVP_HAI_SUB_RRO, false, kRepeated},
        {RSVP_HAI_SUB_HOP, false, kRepeated},
        {RSVP_HAI_SUB_TIME_VALUES, false, kRepeated},
        {RSVP_HAI_SUB_SESSION_ATTRIBUTE, false, kRepeated},
        {RSVP_HAI_SUB_SENDER_TSPEC, false, kRepeated},
        {RSVP_HAI_SUB_CLASS_TYPE, false, kRepeated},
    };
    auto *info = NewElement<RSVP_UPSTREAM_DETOUR_INFO_S>(local);
    if (!info)
        return RSVP_NO_MEMORY;
    RSVP_InitUpStreamDetourInfo(info);
    node->upDetour = info;

    RSVP_HAI_PARTS_S parts{.in = tlv.value, .rules = kRules};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);) {
        if (part.type == RSVP_HAI_SUB_UP_DETOUR_INFO)
            RSVP_HA_DecTlv_UpStreamDetourInfo(part, *info);
        else if (part.type == RSVP_HAI_SUB_RECEIVED_ERO)
            parts.result = RSVP_HA_DecTlv_Ero(part, &info->ero, local);
        else if (part.type == RSVP_HAI_SUB_RRO)
            parts.result = RSVP_HA_DecTlv_Rro(part, &info->rro, local);
        else if (part.type == RSVP_HAI_SUB_HOP)
            RSVP_HA_DecTlv_Hop(part, info->hop);
        else if (part.type == RSVP_HAI_SUB_TIME_VALUES)
            RSVP_HA_DecTlv_TimeValues(part, info->pathRefreshMs);
        else if (part.type == RSVP_HAI_SUB_SESSION_ATTRIBUTE)
            parts.result = RSVP_HA_DecTlv_SessionAttribute(part, &info->sessionAttr, local);
        else if (part.type == RSVP_HAI_SUB_SENDER_TSPEC)
            RSVP_HA_DecTlv_IsTspec(part, info->senderTspec);
        else if (part.type == RSVP_HAI_SUB_CLASS_TYPE)
            parts.result = RSVP_HA_DecTlv_ClassType(part, &info->classType, local);
        else
            RSVP_TRACE(RSVP_DBG_EVENT, "backup UpStreamDetour include unknown sub TLV! Type = %u]", part.type);
    }
    return parts.result;
}

// The downstream hop of a detour

static void PutDownDetour(auto &io, const RSVP_DOWNSTREAM_DETOUR_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_DOWN_DETOUR);
    RSVP_PutHai<RSVP_HA_CalcTlv_DownStreamDetourInfo, RSVP_HA_EncTlv_DownStreamDetourInfo>(io, info);
    if (info.ero)
        RSVP_PutHai<RSVP_HA_CalcTlv_Ero, RSVP_HA_EncTlv_Ero>(io, RSVP_HAI_SUB_SENT_ERO, info.ero, local);
    if (info.rro)
        RSVP_PutHai<RSVP_HA_CalcTlv_Rro, RSVP_HA_EncTlv_Rro>(io, info.rro, local);
    RSVP_PutHai<RSVP_HA_CalcTlv_TimeValues, RSVP_HA_EncTlv_TimeValues>(io, info.resvRefreshMs);
    RSVP_PutHai<RSVP_HA_CalcTlv_Flowspec, RSVP_HA_EncTlv_Flowspec>(io, info.flowSpec);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_DownStreamDetour, RSVP_HA_EncTlv_DownStreamDetour, PutDownDetour,
                  const RSVP_DOWNSTREAM_DETOUR_INFO_S &, local)

uint32_t RSVP_HA_DecTlv_DownStreamDetour(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_NBR_NODE_S *node,
                                         RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_HAI_RULE_S kRules[] = {
        {RSVP_HAI_SUB_DOWN_DETOUR_INFO, false, "realbackup include DownStream detour node info SubTLV."},
        {RSVP_HAI_SUB_SENT_ERO, false, "backup psb include duplicate send ero."},
        {RSVP_HAI_SUB_RRO, false, kRepeated},
        {RSVP_HAI_SUB_TIME_VALUES, false, kRepeated},
        {RSVP_HAI_SUB_FLOWSPEC, false, kRepeated},
    };
    auto *info = NewElement<RSVP_DOWNSTREAM_DETOUR_INFO_S>(local);
    if (!info)
        return RSVP_NO_MEMORY;
    RSVP_InitDownStreamDetourInfo(info);
    node->downDetour = info;

    RSVP_HAI_PARTS_S parts{.in = tlv.value, .rules = kRules};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);) {
        if (part.type == RSVP_HAI_SUB_DOWN_DETOUR_INFO)
            RSVP_HA_DecTlv_DownStreamDetourInfo(part, *info);
        else if (part.type == RSVP_HAI_SUB_SENT_ERO)
            parts.result = RSVP_HA_DecTlv_Ero(part, &info->ero, local);
        else if (part.type == RSVP_HAI_SUB_RRO)
            parts.result = RSVP_HA_DecTlv_Rro(part, &info->rro, local);
        else if (part.type == RSVP_HAI_SUB_TIME_VALUES)
            RSVP_HA_DecTlv_TimeValues(part, info->resvRefreshMs);
        else if (part.type == RSVP_HAI_SUB_FLOWSPEC)
            RSVP_HA_DecTlv_Flowspec(part, info->flowSpec);
        else
            RSVP_TRACE(RSVP_DBG_EVENT, "backup DownStreamDetour include unknown sub TLV! Type = %u]", part.type);
    }
    return parts.result;
}

// The node

static void PutPairs(auto &io, const auto &pairTree)
{
    for (const RSVP_DETOUR_PAIR_S &pair : pairTree)
        RSVP_PutHai<RSVP_HA_CalcTlv_DetourObj, RSVP_HA_EncTlv_DetourObj>(io, pair.key);
}

static void PutNode(auto &io, const RSVP_PSB_NBR_NODE_S &node, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_NBR_NODE);
    RSVP_PutHai<RSVP_HA_CalcTlv_PsbNbrNodeInfo, RSVP_HA_EncTlv_PsbNbrNodeInfo>(io, node);
    if (node.upDetour)
        RSVP_PutHai<RSVP_HA_CalcTlv_UpStreamDetour, RSVP_HA_EncTlv_UpStreamDetour>(io, *node.upDetour, local);
    if (node.downDetour)
        RSVP_PutHai<RSVP_HA_CalcTlv_DownStreamDetour, RSVP_HA_EncTlv_DownStreamDetour>(io, *node.downDetour, local);
    if (node.downDetour)
        PutPairs(io, node.downDetour->pairTree);
    else if (node.upDetour)
        PutPairs(io, node.upDetour->pairTree);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_PsbNbrNode, RSVP_HA_EncTlv_PsbNbrNode, PutNode, const RSVP_PSB_NBR_NODE_S &, local)

RSVP_HA_PSB_NBR_NODE_S *RSVP_HA_InitPsbNbrNode(RSVP_LOCAL_DATA_S *local)
{
    return NewElement<RSVP_HA_PSB_NBR_NODE_S>(local);
}

void RSVP_HA_FreePsbNbrNode(RSVP_HA_PSB_NBR_NODE_S **nodeRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_PSB_NBR_NODE_S *node = *nodeRef;
    if (node->node.upDetour)
        node->node.upDetour->resvSubGroupId = 0; // another LSP may have it
    RSVP_FreeUpStreamDetourInfo(&node->node.upDetour, local);
    RSVP_FreeDownStreamDetourInfo(&node->node.downDetour, local);
    RSVP_FreeAll(node->pairList, local);
    RSVP_Free(nodeRef, local);
}

uint32_t RSVP_HA_DecTlv_PsbNbrNode(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_HA_PSB_NBR_NODE_S> *list,
                                   RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_HAI_RULE_S kRules[] = {
        {RSVP_HAI_SUB_NODE_INFO, false, "realbackup include PSB nbr node info SubTLV."},
        {RSVP_HAI_SUB_UP_DETOUR, false, "realbackup include UpStream detour node info SubTLV."},
        {RSVP_HAI_SUB_DOWN_DETOUR, false, "realbackup include DownStream detour node info SubTLV."},
    };
    RSVP_HA_PSB_NBR_NODE_S *node = RSVP_HA_InitPsbNbrNode(local);
    if (!node)
        return RSVP_NO_MEMORY;
    RSVP_HAI_PARTS_S parts{.in = tlv.value, .rules = kRules};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);) {
        if (part.type == RSVP_HAI_SUB_NODE_INFO)
            RSVP_HA_DecTlv_PsbNbrNodeInfo(part, node->node);
        else if (part.type == RSVP_HAI_SUB_UP_DETOUR)
            parts.result = RSVP_HA_DecTlv_UpStreamDetour(part, &node->node, local);
        else if (part.type == RSVP_HAI_SUB_DOWN_DETOUR)
            parts.result = RSVP_HA_DecTlv_DownStreamDetour(part, &node->node, local);
        else if (part.type == RSVP_HAI_SUB_DETOUR_PAIR)
            parts.result = RSVP_HA_DecTlv_DetourObj(part, &node->pairList, local);
        else
            RSVP_TRACE(RSVP_DBG_EVENT, "backup PsbNbrNode include unknown sub TLV! Type = %u]", part.type);
    }
    if (parts.result == RSVP_OK)
        RSVP_SListPushBack(*list, node);
    else
        RSVP_HA_FreePsbNbrNode(&node, local);
    return parts.result;
}
