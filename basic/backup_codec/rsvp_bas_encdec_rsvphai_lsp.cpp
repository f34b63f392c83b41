#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_lsp.h"

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_session.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1004, "rsvp_bas_encdec_rsvphai_lsp"};

// The record

RSVP_HA_LSP_S *RSVP_HA_NewHaLsp(RSVP_LOCAL_DATA_S *local)
{
    auto *lsp = RSVP_New<RSVP_HA_LSP_S>(RSVP_MEM_BACKUP, local);
    if (lsp && RSVP_HA_InitPsbInfo(&lsp->info, local) != RSVP_OK)
        RSVP_Free(&lsp, local);
    return lsp;
}

void RSVP_HA_FreeHaLsp(RSVP_HA_LSP_S **lspRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_LSP_S *lsp = *lspRef;
    if (!lsp)
        return;
    RSVP_HA_FreePsbInfo(&lsp->info, local);
    RSVP_FreeAll(lsp->detourXcList, local);
    while (RSVP_HA_PSB_NBR_NODE_S *node = RSVP_SListFirst(lsp->nbrNodeList)) {
        RSVP_SListRemove(lsp->nbrNodeList, node);
        RSVP_HA_FreePsbNbrNode(&node, local);
    }
    RSVP_Free(lspRef, local);
}

// The session

static void WireSession(auto &io, auto &session)
{
    WIRE_U32(session.key.destination);
    WIRE_U32(session.key.tunnelExtId);
    WIRE_U16(session.key.tunnelId);
    WIRE_U8(session.style);
}
static void WireP2pSession(auto &io, auto &session)
{
    WireSession(io, session);
    WIRE_U8(session.key.flags);
}
static void WireP2mpSession(auto &io, auto &session)
{
    WireSession(io, session);
    WIRE_SKIP(1);
}
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_P2PSession, RSVP_HA_EncTlv_P2PSession, RSVP_Ha_DecTlv_Session, RSVP_HA_SESSION_S,
                     RSVP_HAI_SUB_P2P_SESSION, WireP2pSession)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_P2MPSession, RSVP_HA_EncTlv_P2MPSession, RSVP_Ha_DecTlv_P2MPSession,
                     RSVP_HA_SESSION_S, RSVP_HAI_SUB_P2MP_SESSION, WireP2mpSession)

static void ReadSession(const RSVP_PEER_TLV_S &part, RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_SESSION_S session{};
    if (part.type == RSVP_HAI_SUB_P2P_SESSION) {
        session.key.cType = RSVP_SESSION_P2P;
        RSVP_Ha_DecTlv_Session(part, session);
    } else {
        session.key.cType = RSVP_SESSION_P2MP;
        RSVP_Ha_DecTlv_P2MPSession(part, session);
    }
    lsp->sessionKey = session.key;
    lsp->style = session.style;
    RSVP_DbgSetSession(&lsp->sessionKey, local);
}

// The LSP

static void CheckMainDownstream(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_KEY_S &key = psb.mainXc->downKey;
    if (key.nbrAddr != 0 && !RSVP_GetPsbDownStreamNbrNode(&psb, &key, local))
        RSVP_ASSERT("the first hop of a detour is no downstream neighbour");
}

static void PutLsp(auto &io, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_TLV_LSP);
    const RSVP_HA_SESSION_S session{psb.lsp->session->key, psb.lsp->session->style.style};
    if (RSVP_IsP2mp(&psb))
        RSVP_PutHai<RSVP_HA_CalcTlv_P2MPSession, RSVP_HA_EncTlv_P2MPSession>(io, session);
    else
        RSVP_PutHai<RSVP_HA_CalcTlv_P2PSession, RSVP_HA_EncTlv_P2PSession>(io, session);
    RSVP_PutHai<RSVP_HA_CalcTlv_Psb, RSVP_HA_EncTlv_Psb>(io, psb, local);
    RSVP_PutHai<RSVP_HA_CalcTlv_Rsb, RSVP_HA_EncTlv_Rsb>(io, psb, local);
    if (psb.mainXc) {
        CheckMainDownstream(psb, local);
        RSVP_PutHai<RSVP_HA_CalcTlv_MainXC, RSVP_HA_EncTlv_MainXC>(io, *psb.mainXc);
    }
    for (const RSVP_DETOUR_XC_S &xc : psb.detourXcTree)
        RSVP_PutHai<RSVP_HA_CalcTlv_DetourXC, RSVP_HA_EncTlv_DetourXC>(io, xc);
    for (const RSVP_PSB_NBR_NODE_S &node : psb.upNbrTree)
        RSVP_PutHai<RSVP_HA_CalcTlv_PsbNbrNode, RSVP_HA_EncTlv_PsbNbrNode>(io, node, local);
    for (const RSVP_PSB_NBR_NODE_S &node : psb.stDownStreamNbrTree)
        RSVP_PutHai<RSVP_HA_CalcTlv_PsbNbrNode, RSVP_HA_EncTlv_PsbNbrNode>(io, node, local);
}

size_t RSVP_HA_CalcTlv_BackupLsp(const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DbgSetLsp(&psb.leafKey, local);
    return RSVP_SizeOfHai([&](auto &io) { PutLsp(io, psb, local); });
}

uint32_t RSVP_HA_CalcSize_UpdateLsp(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return static_cast<uint32_t>(RSVP_HA_CalcTlv_BackupLsp(*psb, local));
}

void RSVP_HA_EncTlv_BackupUpdateLsp(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DbgSetLsp(&psb->leafKey, local);
    PutLsp(out, *psb, local);
}

static uint32_t ReadPart(const RSVP_PEER_TLV_S &part, RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    switch (part.type) {
    case RSVP_HAI_SUB_P2P_SESSION:
    case RSVP_HAI_SUB_P2MP_SESSION:
        ReadSession(part, lsp, local);
        return RSVP_OK;
    case RSVP_HAI_SUB_PSB:
        return RSVP_HA_DecTlv_Psb(part, &lsp->info, local);
    case RSVP_HAI_SUB_RSB:
        return RSVP_HA_DecTlv_Rsb(part, &lsp->info, local);
    case RSVP_HAI_SUB_MAIN_XC:
        return RSVP_HA_DecTlv_MainXC(part, &lsp->mainXc, local);
    case RSVP_HAI_SUB_DETOUR_XC:
        return RSVP_HA_DecTlv_DetourXC(part, &lsp->detourXcList, local);
    case RSVP_HAI_SUB_NBR_NODE:
        return RSVP_HA_DecTlv_PsbNbrNode(part, &lsp->nbrNodeList, local);
    default:
        RSVP_TRACE(RSVP_DBG_EVENT, "Realbackup lsp include unknown TLV! Type = %u]", part.type);
        RSVP_CountUp(local->backup.slaveCnt.unknownTlv);
        return RSVP_OK;
    }
}

// A session of one kind after one of the other is a second one, too.
static bool IsSecondSession(const RSVP_PEER_TLV_S &part, const RSVP_HA_LSP_S *lsp)
{
    return (part.type == RSVP_HAI_SUB_P2P_SESSION || part.type == RSVP_HAI_SUB_P2MP_SESSION) &&
           lsp->sessionKey.cType != 0;
}

uint32_t RSVP_HA_DecTlv_BackupLsp(const RSVP_PEER_TLV_S &tlv, RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, local}))
        return RSVP_ERR;
    static constexpr RSVP_HAI_RULE_S kRules[] = {
        {RSVP_HAI_SUB_P2P_SESSION, false, "Realbackup lsp include duplicate p2p session TLV"},
        {RSVP_HAI_SUB_P2MP_SESSION, false, "Realbackup lsp include duplicate p2mp session TLV"},
        {RSVP_HAI_SUB_PSB, true, "Realbackup lsp include duplicate psb TLV"},
        {RSVP_HAI_SUB_RSB, true, "Realbackup lsp include duplicate rsb TLV"},
        {RSVP_HAI_SUB_MAIN_XC, false, "Duplicate main XC SubTLV."},
    };
    RSVP_HAI_PARTS_S parts{
        .in = tlv.value, .rules = kRules, .strayText = "Decode backup lsp failed: TLV length and TLV value mismatchs!"};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);) {
        if (IsSecondSession(part, lsp)) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Realbackup lsp include duplicate %s session TLV",
                       part.type == RSVP_HAI_SUB_P2P_SESSION ? "p2p" : "p2mp");
            return RSVP_HA_MALFORMED;
        }
        parts.result = ReadPart(part, lsp, local);
    }
    if (parts.result == RSVP_OK && lsp->sessionKey.cType == 0)
        parts.result = RSVP_HAI_MISSING;
    if (parts.result == RSVP_HAI_MISSING)
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode backup lsp failed: Missing sub TLV! Mask = %u",
                   static_cast<uint32_t>(parts.seen >> 1 & 6) | (lsp->sessionKey.cType != 0));
    return parts.result;
}

// Deletions

static void WireP2pLspKey(auto &io, auto &key)
{
    WIRE_U16(key.tunnelId);
    WIRE_U16(key.lspId);
    WIRE_U32(key.destination);
    WIRE_U32(key.tunnelExtId);
    WIRE_U32(key.sender);
}
static void WireP2mpLspKey(auto &io, auto &key)
{
    WireP2pLspKey(io, key);
    WIRE_U16(key.subLsp.subGroupId);
    WIRE_SKIP(2);
    WIRE_U32(key.subLsp.subGroupOrigId);
    WIRE_U32(key.subLsp.leafDest);
}

static void PutP2pDeletion(auto &io, const RSVP_S2L_LEAF_KEY_S &key)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_TLV_LSP_DELETE);
    auto subTlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_P2P_LSP_KEY);
    WireP2pLspKey(io, key);
}
static void PutP2mpDeletion(auto &io, const RSVP_S2L_LEAF_KEY_S &key)
{
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_TLV_LSP_DELETE);
    auto subTlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_P2MP_LSP_KEY);
    WireP2mpLspKey(io, key);
}

uint32_t RSVP_HA_CalcSize_DelP2PLsp()
{
    return static_cast<uint32_t>(RSVP_SizeOfHai([](auto &io) { PutP2pDeletion(io, {}); }));
}

uint32_t RSVP_HA_CalcSize_DelP2MPLsp()
{
    return static_cast<uint32_t>(RSVP_SizeOfHai([](auto &io) { PutP2mpDeletion(io, {}); }));
}

void RSVP_HA_EncTlv_BackupDelP2PLsp(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key)
{
    PutP2pDeletion(out, key);
}

void RSVP_HA_EncTlv_BackupDelP2MPLsp(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key)
{
    PutP2mpDeletion(out, key);
}

void RSVP_HA_EncTlv_BackupDelLsp(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *)
{
    if (key->cType == RSVP_SESSION_P2MP)
        RSVP_HA_EncTlv_BackupDelP2MPLsp(out, *key);
    else
        RSVP_HA_EncTlv_BackupDelP2PLsp(out, *key);
}

void RSVP_HA_DecTlv_BackupDelP2PLsp(const RSVP_PEER_TLV_S &subTlv, RSVP_S2L_LEAF_KEY_S *key)
{
    RSVP_ReadPadded(subTlv.value, [&](auto &io) { WireP2pLspKey(io, *key); });
    key->cType = RSVP_SESSION_P2P;
    key->subLsp = {.leafDest = key->destination};
}

void RSVP_HA_DecTlv_BackupDelP2MPLsp(const RSVP_PEER_TLV_S &subTlv, RSVP_S2L_LEAF_KEY_S *key)
{
    RSVP_ReadPadded(subTlv.value, [&](auto &io) { WireP2mpLspKey(io, *key); });
    key->cType = RSVP_SESSION_P2MP;
}

uint32_t RSVP_HA_DecTlv_BackupDelLsp(const RSVP_PEER_TLV_S &tlv, RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    RSVP_READER_S in = tlv.value;
    RSVP_PEER_TLV_S subTlv{};
    if (!RSVP_NextPeerTlv(in, &subTlv) || RSVP_Left(in) != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Process realbackp delete lsp failed, DelLspTlv len: %uLspKeyTlv len: %u, LspKeyTlv type : %d",
                   tlv.length, subTlv.length, subTlv.type);
        return RSVP_HA_MALFORMED;
    }
    *key = {};
    if (subTlv.type == RSVP_HAI_SUB_P2P_LSP_KEY) {
        RSVP_HA_DecTlv_BackupDelP2PLsp(subTlv, key);
    } else if (subTlv.type == RSVP_HAI_SUB_P2MP_LSP_KEY) {
        RSVP_HA_DecTlv_BackupDelP2MPLsp(subTlv, key);
    } else {
        RSVP_TRACE(RSVP_DBG_EVENT, "Realbackup delete lsp include unknown TLV! Type = %u]", subTlv.type);
        RSVP_CountUp(local->backup.slaveCnt.unknownTlv);
        return RSVP_HA_MALFORMED;
    }
    return RSVP_OK;
}
