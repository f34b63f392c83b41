/*
 * Carries the reservation of a PSB to the standby and back into a record. RSVP_HA_CalcTlv_Rsb and
 * RSVP_HA_EncTlv_Rsb both run PutRsb, once over a sizer and once over a writer, so the same
 * conditions decide the announced size and the bytes. Reading goes the other way:
 * RSVP_HA_DecTlv_Rsb walks the sub-TLVs, ReadPart sends each to its reader, and RSVP_HA_DecTlv_Fsb
 * opens the nested filter block. What belongs to the branch lands in info->psb, what the LSP
 * shares in info->lsp. The PSB must not change between sizing and writing.
 */
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_rsb.h"

#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1163, "rsvp_bas_encdec_rsvphai_rsb"};

// One field list serves sizing, writing and reading; psb is const for the first two and writable
// for the last. The order of the lines is the layout, here four words or 16 bytes, so a new field
// may only go at the end.
static void WireRsbInfo(auto &io, auto &psb)
{
    WIRE_U32(psb.ResvInIfIndex);
    WIRE_U32(psb.OutIfAddr);
    WIRE_U32(psb.OutIfIndex);
    WIRE_U32(psb.InIfIndex);
}
// 16 bytes: sender at 0, lspId at 6, the rest skipped. Reading sets these two fields and leaves
// the others of the leaf key as they were.
static void WireFilterSpec(auto &io, auto &leafKey)
{
    WIRE_U32(leafKey.sender);
    WIRE_SKIP(2);
    WIRE_U16(leafKey.lspId);
    WIRE_SKIP(8);
}
static void WireLabel(auto &io, auto &label)
{
    WIRE_U32(label);
}
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_RsbInfo, RSVP_HA_EncTlv_RsbInfo, RSVP_Ha_DecTlv_RsbInfo, RSVP_PSB_S,
                     RSVP_HAI_SUB_RSB_INFO, WireRsbInfo)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_FilterSpec, RSVP_HA_EncTlv_FilterSpec, RSVP_HA_DecTlv_FilterSpec,
                     RSVP_S2L_LEAF_KEY_S, RSVP_HAI_SUB_FILTER_SPEC, WireFilterSpec)
RSVP_HAI_OBJECT_IMPL(RSVP_HA_CalcTlv_Label, RSVP_HA_EncTlv_Label, RSVP_HA_DecTlv_Label, uint32_t, RSVP_HAI_SUB_LABEL,
                     WireLabel)

// The filter spec and what belongs to it

static void PutFilterBlock(auto &io, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local)
{
    // The scope has to stay a named variable: what is put while it lives becomes the content of
    // the block.
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_FILTER_BLOCK);
    RSVP_PutHai<RSVP_HA_CalcTlv_FilterSpec, RSVP_HA_EncTlv_FilterSpec>(io, psb.leafKey);
    RSVP_PutHai<RSVP_HA_CalcTlv_Label, RSVP_HA_EncTlv_Label>(io, psb.LabelFromDownStream);
    if (psb.resvRro)
        RSVP_PutHai<RSVP_HA_CalcTlv_Rro, RSVP_HA_EncTlv_Rro>(io, psb.resvRro, local);
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_Fsb, RSVP_HA_EncTlv_Fsb, PutFilterBlock, const RSVP_PSB_S &, local)

static constexpr const char *kRepeated = "Duplicate SubTLV.";

// The filter spec tells the sender of the PSB, which a PLR may have created. The label is known from the PSB.
uint32_t RSVP_HA_DecTlv_Fsb(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    // Only the RRO has a rule. A second one is refused before its reader runs, so the list already
    // hung on resvRro is not overwritten. Nothing is required, so an empty block reads as RSVP_OK.
    static constexpr RSVP_HAI_RULE_S kRules[] = {{RSVP_HAI_SUB_RRO, false, kRepeated}};
    RSVP_HAI_PARTS_S parts{.in = tlv.value, .rules = kRules, .strayText = RSVP_HAI_STRAY_IN_OBJECT};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);) {
        if (part.type == RSVP_HAI_SUB_RRO) {
            // A failure stored here ends the walk at the next call of RSVP_NextHaiPart.
            parts.result = RSVP_HA_DecTlv_Rro(part, &info->psb->resvRro, local);
            RSVP_SetObject(info->psb->resvObjects, RSVP_HAS_RRO);
        } else if (part.type == RSVP_HAI_SUB_FILTER_SPEC) {
            RSVP_HA_DecTlv_FilterSpec(part, info->psb->leafKey);
        } else if (part.type != RSVP_HAI_SUB_LABEL) {
            RSVP_TRACE(RSVP_DBG_EVENT, "include unknown sub TLV type, Type = %u.", part.type);
        }
    }
    return parts.result;
}

// The container

// The leaves of a tree differ in their MTU, and the standby has no other place for it.
static RSVP_FLOWSPEC_S FlowSpecOf(const RSVP_PSB_S &psb)
{
    // Works on a copy, because the original is shared by the whole LSP. With 1500 in the LSP's
    // flow spec and a resvMtu of 1400, this leaf sends 1400 and RSVP_HA_DecTlv_Rsb puts 1400 into
    // resvMtu. A resvMtu of 0 leaves the 1500 in place.
    RSVP_FLOWSPEC_S flowSpec = psb.lsp->flowSpec;
    if (flowSpec.cType == RSVP_TSPEC_INTSERV && psb.resvMtu != 0)
        flowSpec.bucket.maxPacketSize = psb.resvMtu;
    return flowSpec;
}

// Uses lsp.gmpls without a check; PutRsb calls it only when the record is there. The flags looked
// at are those of the LSP, not of the PSB.
static void PutGmplsInfo(auto &io, const RSVP_LSP_NODE_S &lsp)
{
    if (RSVP_HasObject(lsp.resvObjects, RSVP_HAS_NOTIFY_REQUEST))
        RSVP_PutHai<RSVP_HA_GMPLS_CalcTlv_NotifyRequest, RSVP_HA_GMPLS_EncTlv_NotifyRequest>(io,
                                                                                             lsp.gmpls->resvNotifyAddr);
    if (RSVP_HasObject(lsp.resvObjects, RSVP_HAS_ADMIN_STATUS))
        RSVP_PutHai<RSVP_HA_GMPLS_CalcTlv_AdminStatus, RSVP_HA_GMPLS_EncTlv_AdminStatus>(io,
                                                                                         lsp.gmpls->resvAdminStatus);
}

static void PutRsb(auto &io, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local)
{
    // The RSB info, flow spec, hop, time values and filter block are put without a condition,
    // since kRsbRules requires them on the other side. Making one of them conditional would turn
    // its absence into RSVP_HAI_MISSING there.
    auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_RSB);
    RSVP_PutHai<RSVP_HA_CalcTlv_RsbInfo, RSVP_HA_EncTlv_RsbInfo>(io, psb);
    RSVP_PutHai<RSVP_HA_CalcTlv_Flowspec, RSVP_HA_EncTlv_Flowspec>(io, FlowSpecOf(psb));
    RSVP_PutHai<RSVP_HA_CalcTlv_Hop, RSVP_HA_EncTlv_Hop>(io, psb.resvHop);
    RSVP_PutHai<RSVP_HA_CalcTlv_TimeValues, RSVP_HA_EncTlv_TimeValues>(io, psb.resvRefreshMs);
    if (RSVP_HasObject(psb.resvObjects, RSVP_HAS_RESV_CONFIRM))
        RSVP_PutHai<RSVP_HA_CalcTlv_ResvConf, RSVP_HA_EncTlv_ResvConf>(io, psb.confirmReceiver);
    RSVP_PutHai<RSVP_HA_CalcTlv_Fsb, RSVP_HA_EncTlv_Fsb>(io, psb, local);
    // The admin status of a leaf is kept in its PSB and has a sub-TLV type of its own. That of a
    // GMPLS LSP comes from the LSP node through PutGmplsInfo.
    if (RSVP_IsP2mp(&psb) && RSVP_HasObject(psb.resvObjects, RSVP_HAS_ADMIN_STATUS))
        RSVP_PutHai<RSVP_HA_CalcTlv_P2mpLeafAdminStatus, RSVP_HA_EncTlv_P2mpLeafAdminStatus>(io, psb.resvAdminStatus);
    if (RSVP_IsGmpls(&psb) && psb.lsp->gmpls)
        PutGmplsInfo(io, *psb.lsp);
    // One sub-TLV for each object. The type has no entry in kRsbRules, so the reader lets it come
    // any number of times.
    if (RSVP_HasObject(psb.resvObjects, RSVP_HAS_UNKNOWN))
        for (const RSVP_UNKNOWN_OBJ_S &object : psb.resvUnknownList)
            RSVP_PutHai<RSVP_HA_CalcTlv_UnknownObj, RSVP_HA_EncTlv_UnknownObj>(io, object);
    // Ends the function for a reservation without attributes, so a new part has to be put before
    // this line.
    if (!psb.resvLspAttr)
        return;
    RSVP_PutHai<RSVP_HA_CalcTlv_LspAttributesObj, RSVP_HA_EncTlv_LspAttributes>(io, *psb.resvLspAttr);
    if (!psb.resvLspAttr->body)
        RSVP_TRACE(RSVP_DBG_ERROR, "Attributes data null.\r\n");
}

RSVP_HAI_PUT_IMPL(RSVP_HA_CalcTlv_Rsb, RSVP_HA_EncTlv_Rsb, PutRsb, const RSVP_PSB_S &, local)

// Reading

static constexpr RSVP_HAI_RULE_S kRsbRules[] = {
    {RSVP_HAI_SUB_RSB_INFO, true, kRepeated},
    {RSVP_HAI_SUB_FLOWSPEC, true, kRepeated},
    {RSVP_HAI_SUB_FILTER_BLOCK, true, kRepeated},
    {RSVP_HAI_SUB_TIME_VALUES, true, kRepeated},
    {RSVP_HAI_SUB_HOP, true, kRepeated},
    {RSVP_HAI_SUB_RESV_CONFIRM, false, kRepeated},
    {RSVP_HAI_SUB_LSP_ATTRIBUTES, false, kRepeated},
};

// Picks the reader by type alone, so the parts may come in any order. Readers without a result are
// joined to RSVP_OK by the comma operator. The object flags are set here from the parts that come.
static uint32_t ReadPart(const RSVP_PEER_TLV_S &part, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = info->psb;
    switch (part.type) {
    case RSVP_HAI_SUB_RSB_INFO:
        return RSVP_Ha_DecTlv_RsbInfo(part, *psb), RSVP_OK;
    case RSVP_HAI_SUB_FLOWSPEC:
        return RSVP_HA_DecTlv_Flowspec(part, info->lsp.flowSpec), RSVP_OK;
    case RSVP_HAI_SUB_HOP:
        RSVP_SetObject(psb->resvObjects, RSVP_HAS_HOP);
        return RSVP_HA_DecTlv_Hop(part, psb->resvHop), RSVP_OK;
    case RSVP_HAI_SUB_TIME_VALUES:
        RSVP_SetObject(psb->resvObjects, RSVP_HAS_TIME_VALUES);
        return RSVP_HA_DecTlv_TimeValues(part, psb->resvRefreshMs), RSVP_OK;
    case RSVP_HAI_SUB_FILTER_BLOCK:
        return RSVP_HA_DecTlv_Fsb(part, info, local);
    case RSVP_HAI_SUB_RESV_CONFIRM:
        RSVP_SetObject(psb->resvObjects, RSVP_HAS_RESV_CONFIRM);
        return RSVP_HA_DecTlv_ResvConf(part, psb->confirmReceiver), RSVP_OK;
    case RSVP_HAI_SUB_LEAF_ADMIN_STATUS:
        RSVP_SetObject(psb->resvObjects, RSVP_HAS_ADMIN_STATUS);
        return RSVP_HA_DecTlv_P2mpLeafAdminStatus(part, psb->resvAdminStatus), RSVP_OK;
    case RSVP_HAI_SUB_NOTIFY_REQUEST:
    case RSVP_HAI_SUB_ADMIN_STATUS:
        // The argument true says that the word came with the Resv; it goes to the LSP node and not
        // to the PSB.
        return RSVP_HA_DecTlv_GmplsWord(part, true, &info->lsp, local);
    case RSVP_HAI_SUB_UNKNOWN_OBJECT:
        RSVP_SetObject(psb->resvObjects, RSVP_HAS_UNKNOWN);
        return RSVP_HA_DecTlv_UnknownObj(part, &psb->resvUnknownList, local);
    case RSVP_HAI_SUB_LSP_ATTRIBUTES:
        RSVP_TRACE(RSVP_DBG_EVENT, "Decode lsp attributes.");
        return RSVP_HA_DecTlv_LspAttributes(part, &psb->resvLspAttr, local);
    default:
        // An unknown type is logged and passed over, so that a newer sender can add parts without
        // failing the whole reservation.
        RSVP_TRACE(RSVP_DBG_EVENT, "backup rsb include unknown sub TLV, Type = %u]", part.type);
        return RSVP_OK;
    }
}

// Needs info->psb to be there already. After a failure the parts read so far stay in info, for
// RSVP_HA_FreePsbInfo.
uint32_t RSVP_HA_DecTlv_Rsb(const RSVP_PEER_TLV_S &tlv, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HAI_PARTS_S parts{.in = tlv.value, .rules = kRsbRules};
    for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);)
        parts.result = ReadPart(part, info, local);
    // The logged mask is the object flags of the PSB, not parts.seen. RSB info, flow spec and
    // filter block set no flag of their own in it, so it can't tell which of those is missing.
    if (parts.result == RSVP_HAI_MISSING)
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode TLV failed: Missing sub TLV! Mask = %u", info->psb->resvObjects.words[0]);
    // Waits for the end of the walk, as the flow spec may come at any place. It undoes FlowSpecOf:
    // the packet size that came in the LSP's flow spec is kept as the MTU of this leaf.
    const RSVP_FLOWSPEC_S &flowSpec = info->lsp.flowSpec;
    if (flowSpec.cType == RSVP_TSPEC_INTSERV)
        info->psb->resvMtu = flowSpec.bucket.maxPacketSize;
    return parts.result;
}
