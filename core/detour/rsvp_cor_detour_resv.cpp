// The Resv of a detour (RFC 4090 7.1): from the MP, which hands out the label of the protected LSP, back to the PLR.
// Each upstream node has a resv send cache of its own on the neighbour side.
#include "core/detour/rsvp_cor_detour_resv.h"

#include <algorithm>
#include <span>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/interface/rsvp_cor_if_enable.h"
#include "core/resv/rsvp_cor_resv_mtu.h"
#include "core/resv/rsvp_cor_resv_obj.h"
#include "core/resv/rsvp_cor_resv_rro.h"
#include "core/resv/rsvp_cor_resv_send.h"
#include "core/smooth/rsvp_cor_ha_smooth_ver.h"
#include "include/rsvp_list.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_tree.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_trans.h"

static constexpr RSVP_SOURCE_S kSource{1139, "rsvp_cor_detour_resv"};

// The MTU

static uint32_t SmallestPathMtu(const RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, RSVP_NBR_KEY_S> &upNodes)
{
    uint32_t least = RSVP_NONE;
    for (const RSVP_PSB_NBR_NODE_S &node : upNodes)
        if (node.upDetour)
            least = std::min(least, node.upDetour->PathMtu);
    return least;
}

uint32_t RSVP_GetMainUpPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    return psb->mainXc ? SmallestPathMtu(psb->mainXc->MainFrrUpStreamNbr) : RSVP_NONE;
}

uint32_t RSVP_GetDetourUpPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, downNode, local}))
        return RSVP_ERR;
    const RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, downNode);
    return xc ? SmallestPathMtu(xc->upstreamTree) : 0;
}

uint32_t RSVP_GetDetourDownPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    uint32_t least = RSVP_NONE;
    for (const RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree) {
        if (!RSVP_IsDetourNode(&node) || !node.downDetour || node.ResvState != 1)
            continue;
        least = std::min(least, node.downDetour->RecvMtu);
        const RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(node.IfIndex, local);
        if (uint32_t ifMtu = outIf ? RSVP_EffectiveMtu(outIf, local) : 0; ifMtu != 0)
            least = std::min(least, ifMtu);
    }
    return least;
}

// The RRO

void RSVP_ConstructDetourResvRroByRroPolicy(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                            const RSVP_PSB_NBR_NODE_S *downNode, RSVP_RRO_ENTRY_S *entries,
                                            uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, entries, count, local}))
        return;
    std::span<const uint32_t> policies = local->resv.rroPolicy.transit;
    if (RSVP_IsEgress(psb))
        policies = local->resv.rroPolicy.egress;
    RSVP_TRACE(RSVP_DBG_RESV, "Get Policy(puiRroPolicyElem, uiRroPolicyNum %u)",
               static_cast<uint32_t>(policies.size()));
    bool isLabelRecorded = false;
    RSVP_DetourChkRecLabelInRro(upNode, psb, &isLabelRecorded, local);
    *count = 0;
    for (uint32_t policy : policies)
        RSVP_FillDetourResvRroByRroPolicy(policy, isLabelRecorded, entries, count, upNode, downNode, psb, local);
}

uint32_t RSVP_AddRroInDetourResvMsgByRroPolicy(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                               const RSVP_PSB_NBR_NODE_S *downNode, RSVP_RRO_INFO_S **out,
                                               RSVP_OBJECT_SET_S *objects, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, out, objects, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_RESV, "Rro Policy Add Rro In Detour Resv Msg.");
    *out = nullptr;
    bool isLabelRecorded = false;
    RSVP_DetourChkRecLabelInRro(upNode, psb, &isLabelRecorded, local);
    RSVP_TRACE(RSVP_DBG_RESV, "Get info about psb(Lsr Role %u, bRecordLabel %u)", psb->LsrRole, isLabelRecorded);

    bool hasOwnRoute = downNode && downNode->downDetour && downNode->downDetour->rro;
    const RSVP_RRO_INFO_S *received = hasOwnRoute ? downNode->downDetour->rro : psb->resvRro;
    const uint32_t receivedCount = received ? received->count : 0;
    RSVP_RRO_ENTRY_S own[RSVP_OWN_RRO_MAX] = {};
    uint32_t count = 0;
    RSVP_ConstructDetourResvRroByRroPolicy(psb, upNode, downNode, own, &count, local);
    RSVP_TRACE(RSVP_DBG_RESV, "Rro num info(uiRsbRroNodeNum %u, uiFillRroNodeNum %u)", receivedCount, count);
    if (count + receivedCount == 0)
        return RSVP_OK;
    RSVP_SetObject(*objects, RSVP_HAS_RRO);
    return RSVP_AssembleResvRro(out, own, count, received, local);
}

// The flow descriptor

// What the sender announced, in the service that its ADSPEC offers (RFC 2210 3.2).
static RSVP_FLOWSPEC_S FlowSpecOf(const RSVP_TOKEN_BUCKET_S &tspec, const RSVP_LSP_NODE_S *lsp)
{
    constexpr uint8_t kGuaranteed = 2;
    constexpr uint8_t kControlledLoad = 5;
    constexpr uint8_t kRspecParam = 130;
    RSVP_FLOWSPEC_S flowSpec{.cType = RSVP_TSPEC_INTSERV, .bucket = tspec};
    const RSVP_ADSPEC_S *adspec = RSVP_HasObject(lsp->pathObjects, RSVP_HAS_ADSPEC) ? lsp->adspec : nullptr;
    if (!adspec || adspec->hasControlledLoad) {
        flowSpec.bucket.message.words = 7;
        flowSpec.bucket.service = {.service = kControlledLoad, .words = 6};
    } else if (adspec->hasGuaranteed) {
        flowSpec.bucket.message.words = 10;
        flowSpec.bucket.service = {.service = kGuaranteed, .words = 9};
        flowSpec.guaranteed = {.param = kRspecParam, .words = 2};
        flowSpec.guaranteedRate = tspec.rate;
    }
    return flowSpec;
}

static RSVP_FLOWSPEC_S FlowSpecFor(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                   const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    bool isReceived = RSVP_IsInDetourXc(upNode) && downNode && downNode->downDetour && downNode->ResvState == 1;
    RSVP_FLOWSPEC_S flowSpec =
        isReceived ? downNode->downDetour->flowSpec : FlowSpecOf(upNode->upDetour->senderTspec.bucket, psb->lsp);
    uint32_t &mtu = flowSpec.bucket.maxPacketSize;
    if (RSVP_IsInMainXc(upNode))
        mtu = RSVP_GetResvFinalMtu(psb, local);
    else if (RSVP_IsInDetourXc(upNode))
        mtu = RSVP_GetDetourDownPsbNbrNodeMinMtu(psb, local);
    RSVP_TRACE(RSVP_DBG_FRR, "Set MaxPktSize to %u!\r\n", mtu);
    return flowSpec;
}

uint32_t RSVP_AddDetourResvMsgFlowDesc(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                       const RSVP_PSB_NBR_NODE_S *downNode, RSVP_OBJECT_SET_S *objects,
                                       RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, objects, flowList, local}) || RSVP_AnyNull({psb->lsp, upNode->upDetour}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_RESV, "rsvp add flow description\r\n");
    RSVP_FLOW_DESC_NODE_S *flow = RSVP_AppendFlowDesc(flowList, FlowSpecFor(psb, upNode, downNode, local), local);
    if (!flow)
        return RSVP_NO_MEMORY;
    RSVP_FILTER_SPEC_NODE_S *filter = RSVP_AppendFilterSpec(flow, local);
    RSVP_S2L_FLOW_NODE_S *s2l = filter ? RSVP_AppendS2LFlowNode(filter, psb->leafKey.subLsp.leafDest, local) : nullptr;
    if (!s2l)
        return RSVP_ERR;
    RSVP_GetSenderTemplateFromS2LLeafKey(&psb->leafKey, &filter->filterSpec);
    filter->filterSpec.sender = upNode->upDetour->SenderAddr;
    filter->label = {RSVP_LABEL_MPLS, upNode->upDetour->LabelToUpStream};
    RSVP_SetObject(*objects, RSVP_HAS_FLOWSPEC | RSVP_HAS_FILTER_SPEC | RSVP_HAS_LABEL);

    uint32_t ret = RSVP_AddRroInDetourResvMsgByRroPolicy(psb, upNode, downNode, &s2l->rro, objects, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Failed to Add Rro in Resv Msg.[ErrCode:%u]", ret);
    ret = RSVP_AddResvMsgLspAttributesObj(psb, objects, &filter->lspAttributes, local);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Add Lsp Attributes in Resv msg failed![ErrCode:%u]\r\n", ret);
}

// The message

RSVP_HOP_S RSVP_DetourHopToUpstream(const RSVP_PSB_NBR_NODE_S *upNode)
{
    uint32_t lih = upNode->upDetour ? upNode->upDetour->hop.lih : 0;
    return {.cType = RSVP_CTYPE_IPV4, .address = upNode->nbrKey.localAddr, .lih = lih};
}

uint32_t RSVP_FormDetourResvMsg(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, msg, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_RESV, "RSVP form detour resv msg\r\n");
    if (RSVP_BeginResvMsg(psb, upNode->IfIndex, RSVP_DetourHopToUpstream(upNode), msg, local) != RSVP_OK)
        return RSVP_ERR;
    uint32_t ret = RSVP_AddDetourResvMsgFlowDesc(psb, upNode, downNode, &msg->mask, &msg->resv.flowList, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Add FlowDesc in Detour Resv msg failed![ErrCode:%u]\r\n", ret);
    RSVP_AddressMsg(msg, upNode->nbrKey, upNode->IfIndex);
    return RSVP_AddResvMsgUnknownObj(&psb->resvUnknownList, &msg->mask, msg, local);
}

struct RESV_NAMES_S { // of the message in the lines of a failure
    const char *title;
    const char *name;
};
static constexpr RESV_NAMES_S kSentNames{"Detour Resv", "detour resv"};
static constexpr RESV_NAMES_S kRenewedNames{"Resv", "resv"};

static uint32_t HandOver(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *downNode,
                         uint32_t transType, const RESV_NAMES_S &names, RSVP_LOCAL_DATA_S *local)
{
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESV, local);
    if (!msg)
        return RSVP_FAIL("Malloc failed.");
    if (uint32_t ret = RSVP_FormDetourResvMsg(psb, upNode, downNode, msg.get(), local); ret != RSVP_OK)
        return RSVP_FAIL("Form %s Msg failed![ErrCode:%u]\r\n", names.title, ret);
    uint16_t length = 0;
    if (RSVP_EncodePacket(msg.get(), &length, local) != RSVP_OK)
        return RSVP_FAIL("Encode pkt failed when send %s to nm!\r\n", names.name);
    if (RSVP_TakeResvSubGroupId(&upNode->upDetour->resvSubGroupId, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_DI_TRANS_MSG_S trans;
    RSVP_DI_CoreBuildTransMsgTemplate(&trans, psb, upNode, local->frame.packetBuffer, transType, length, local);
    return RSVP_SendTransMsgToNm(&trans, local);
}

static uint32_t SendResv(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *downNode,
                         uint32_t transType, const RESV_NAMES_S &names, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = HandOver(psb, upNode, downNode, transType, names, local);
    if (ret == RSVP_OK || ret == RSVP_TRANS_UNCHANGED)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Send %s trans msg to nm failed!\r\n" RSVP_PSB_FMT, names.name, RSVP_PSB_ARGS(psb));
    return ret;
}

uint32_t RSVP_SendS2LDetourResvMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send Detour Resv Msg.");
    if (upNode->ResvState != 1)
        return RSVP_OK;
    if (downNode && downNode->ResvState != 1) // the hop that it replaces carries the traffic until it answers
        if (RSVP_PSB_NBR_NODE_S *replaced = RSVP_GetTobedelNbrNodeByUpStream(psb, upNode, local))
            downNode = replaced;
    uint32_t ret = SendResv(psb, upNode, downNode, RSVP_TRANS_DETOUR_RESV, kSentNames, local);
    RSVP_HA_UpdateLspDiSmoothVer(psb, upNode, RSVP_DI_VER_RESV_ACTIVE, local);
    return ret;
}

void RSVP_BatchSendS2LDetourResvMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !psb->mainXc || !RSVP_IsOneToOneProtected(psb))
        return;
    for (RSVP_PSB_NBR_NODE_S &upNode : psb->mainXc->MainFrrUpStreamNbr)
        RSVP_SendS2LDetourResvMsg(psb, &upNode, nullptr, local);
}

uint32_t RSVP_ConnectDetourUpstream(RSVP_PSB_S *psb, const RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    upNode->ResvState = 1;
    if (RSVP_AnyNull({upNode->upDetour}))
        return RSVP_ERR;
    upNode->upDetour->LabelToUpStream = xc->LabelToUpStream;
    return RSVP_SendS2LDetourResvMsg(psb, upNode, downNode, local);
}

uint32_t RSVP_SendDetourResvCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, uint32_t transType,
                                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, local}))
        return RSVP_ERR;
    const RSVP_PSB_NBR_NODE_S *downNode = RSVP_GetDownStreamNbrNodeByUpStream(psb, upNode, local);
    if (!downNode)
        return RSVP_OK;
    if (downNode->ResvState != 1 || upNode->ResvState != 1) {
        RSVP_TRACE(RSVP_DBG_RESV, "LSP is not up then need not to send Resv Msg!\r\n");
        return RSVP_OK;
    }
    return SendResv(psb, upNode, downNode, transType, kRenewedNames, local);
}
