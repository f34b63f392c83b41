// PathTear, ResvTear, PathErr and ResvErr of a detour. They carry no DETOUR object: the neighbour knows the detour by
// the hop that they come from. Nothing of the PSB changes here.
#include "core/detour/rsvp_cor_detour_tear.h"

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "core/detour/rsvp_cor_detour_resv.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "core/path/rsvp_cor_perr.h"
#include "core/path/rsvp_cor_ptear.h"
#include "core/path/rsvp_cor_ptear_queue.h"
#include "core/resv/rsvp_cor_rerr.h"
#include "core/resv/rsvp_cor_resv_obj.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_list.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_type_trans.h"

static constexpr RSVP_SOURCE_S kSource{1139, "rsvp_cor_detour_tear"};

// The packet that has just been encoded.
static uint32_t SendTo(const RSVP_PSB_NBR_NODE_S *node, const RSVP_PSB_S *psb, uint32_t transType, uint16_t length,
                       RSVP_LOCAL_DATA_S *local)
{
    RSVP_DI_TRANS_MSG_S trans;
    RSVP_DI_CoreBuildTransMsgTemplate(&trans, psb, node, local->frame.packetBuffer, transType, length, local);
    return RSVP_SendTransMsgToNm(&trans, local);
}

// PathTear

uint32_t RSVP_FormDetourPathTearMsg(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                    const RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, msg, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Form Detour Pathtear Msg.");
    if (RSVP_IsEgress(psb))
        return RSVP_ASSERT("the egress sends no PathTear");
    RSVP_PATHTEAR_PART_S &tear = msg->pathTear;
    tear.session = psb->lsp->session->key;
    tear.senderTemplate = RSVP_DetourSender(psb);
    RSVP_MarkPresent(msg, RSVP_HAS_SESSION | RSVP_HAS_SENDER_TEMPLATE | RSVP_HAS_SENDER_TSPEC);

    const RSVP_UPSTREAM_DETOUR_INFO_S *received = upNode ? upNode->upDetour : nullptr;
    if (!received) {
        RSVP_FillTSpecForDetourPath(psb, &tear.senderTspec, local);
        RSVP_AddressDetourDownstream(msg, &tear.hop, psb, downNode, UINT8_MAX, UINT8_MAX);
        return RSVP_OK;
    }
    tear.senderTspec = received->senderTspec;
    RSVP_AddressDetourDownstream(msg, &tear.hop, psb, downNode, received->sendTtl, received->ipTtl);
    RSVP_CountDown(msg->head.sendTtl);
    RSVP_CountDown(msg->ipTtl);
    return RSVP_OK;
}

uint32_t RSVP_SendDetourPathTearMsg(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, downNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send Detour Pathtear Msg.");
    RSVP_MSG_OWNER msg = RSVP_NewPathTear(received, local);
    if (!msg)
        return RSVP_FAIL("Malloc failed.");
    if (uint32_t ret = RSVP_FormDetourPathTearMsg(psb, upNode, downNode, msg.get(), local); ret != RSVP_OK)
        return RSVP_FAIL("Form PathTear Msg Failed(ErrCode = %d).", ret);
    uint16_t length = 0;
    if (RSVP_EncodePathTear(msg.get(), psb, !received, &length, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_ForgetQueuedResvs(psb, downNode, local);
    return SendTo(downNode, psb, RSVP_TRANS_DETOUR_PATHTEAR, length, local);
}

// ResvTear

uint32_t RSVP_FormDetourResvTearMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, const RSVP_PSB_NBR_NODE_S *upNode,
                                    const RSVP_PSB_NBR_NODE_S *downNode, const RSVP_COMM_MSG_S *received,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, upNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Form Detour Resvtear Msg.");
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(upNode->IfIndex, local);
    if (!ifEntry || ifEntry->IfState != 1)
        return RSVP_FAIL("RSVP_GET_IFENTRY [ifindex:0x%x] fail [ErrCode:%u]\r\n", upNode->IfIndex, RSVP_ERR);

    RSVP_RESVTEAR_PART_S &tear = msg->resvTear;
    tear.session = psb->lsp->session->key;
    tear.hop = RSVP_DetourHopToUpstream(upNode);
    tear.style = psb->lsp->session->style;
    RSVP_MarkPresent(msg, RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_STYLE);
    RSVP_AddressMsg(msg, upNode->nbrKey, upNode->IfIndex);
    uint32_t ret = RSVP_AddDetourResvMsgFlowDesc(psb, upNode, downNode, &msg->mask, &tear.flowList, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Add FlowDesc in Detour Resvtear msg failed![ErrCode:%u]\r\n", ret);
    return received ? RSVP_AddResvMsgUnknownObj(&received->unknownList, &msg->mask, msg, local) : RSVP_OK;
}

static uint32_t SendResvTear(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                             const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RESVTEAR, local);
    if (!msg)
        return RSVP_FAIL("Malloc failed.");
    uint16_t length = 0;
    if (RSVP_FormDetourResvTearMsg(psb, msg.get(), upNode, downNode, received, local) != RSVP_OK ||
        RSVP_EncodePacket(msg.get(), &length, local) != RSVP_OK)
        return RSVP_ERR;
    if (received && !RSVP_IsEgress(psb))
        RSVP_RecordMsg(RSVP_MSG_RESVTEAR, RSVP_MSG_RECORD_PASSIVE, &psb->leafKey, msg.get(),
                       received->resvTear.hop.address, local);
    else
        RSVP_RecordOwnMsg(RSVP_MSG_RESVTEAR, psb, msg.get(), local);
    return SendTo(upNode, psb, RSVP_TRANS_DETOUR_RESVTEAR, length, local);
}

uint32_t RSVP_SendDetourResvTearMsg(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send Detour Resvtear Msg.");
    uint32_t ret = SendResvTear(received, psb, upNode, downNode, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Send detour resvtear msg to nm failed!\r\n" RSVP_PSB_FMT, RSVP_PSB_ARGS(psb));
    return ret;
}

// PathErr

uint32_t RSVP_SendDetourPathErrMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *errorNode,
                                   uint8_t code, uint16_t value, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({upNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send Detour Patherr Msg.");
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATHERR, local);
    if (!msg)
        return RSVP_FAIL("Malloc failed.");
    RSVP_FormDetourPathErrMsg(msg.get(), psb, upNode, errorNode, code, value, local);
    uint16_t length = 0;
    if (uint32_t ret = RSVP_EncodePacket(msg.get(), &length, local); ret != RSVP_OK)
        return RSVP_FAIL("Encode Detour PathErrMsg packet failed(ErrCode = %u).\r\n", ret);
    RSVP_RecordOwnMsg(RSVP_MSG_PATHERR, psb, msg.get(), local);
    return SendTo(upNode, psb, RSVP_TRANS_DETOUR_PATHERR, length, local);
}

uint32_t RSVP_SendDetourPathErrMsgToNm(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({received, upNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send Detour Patherr Msg to NM.");
    RSVP_MSG_OWNER msg = RSVP_CopyPathErr(received, received->pathErr.errorSpec, local);
    if (!msg)
        return RSVP_ERR;
    msg->pathErr.senderTemplate = RSVP_DetourSender(psb);
    RSVP_AddressMsg(msg.get(), upNode->nbrKey, upNode->IfIndex);
    uint16_t length = 0;
    if (uint32_t ret = RSVP_EncodePacket(msg.get(), &length, local); ret != RSVP_OK)
        return RSVP_FAIL("Encode PathErrMsg packet failed(ErrCode = %u)(" RSVP_S2L_FMT ").\r\n", ret,
                         RSVP_LEAF_ARGS(psb->leafKey));
    RSVP_RecordMsg(RSVP_MSG_PATHERR, RSVP_MSG_RECORD_PASSIVE, &psb->leafKey, msg.get(), received->srcAddr, local);
    return SendTo(upNode, psb, RSVP_TRANS_DETOUR_PATHERR, length, local);
}

// ResvErr

uint32_t RSVP_SendDetourResvErrMsgByRerrMsg(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                            const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, received, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send Detour Resverr by RerrMsg.");
    const RSVP_RESV_PART_S &part = received->resv;
    const RSVP_FLOW_DESC_NODE_S *refused = RSVP_ListFirst(part.flowList);
    if (!refused || !RSVP_ListFirst(refused->filterList))
        return RSVP_ASSERT("a ResvErr without a filter spec");

    RSVP_MSG_OWNER msg = RSVP_NewResvErr(part.session, part.style, part.errorSpec, local);
    RSVP_FLOW_DESC_NODE_S *flow = msg ? RSVP_AppendFlowDesc(&msg->resv.flowList, refused->flowSpec, local) : nullptr;
    RSVP_FILTER_SPEC_NODE_S *filter = flow ? RSVP_AppendFilterSpec(flow, local) : nullptr;
    if (!filter || RSVP_AddResvMsgUnknownObj(&received->unknownList, &msg->mask, msg.get(), local) != RSVP_OK)
        return RSVP_ERR;
    filter->filterSpec = RSVP_DetourSender(psb);
    msg->resv.hop = {.cType = RSVP_CTYPE_IPV4, .address = downNode->nbrKey.localAddr, .lih = downNode->IfIndex};
    RSVP_AddressMsg(msg.get(), downNode->nbrKey, downNode->IfIndex);
    RSVP_RecordMsg(RSVP_MSG_RESVERR, RSVP_MSG_RECORD_PASSIVE, &psb->leafKey, msg.get(), part.hop.address, local);
    RSVP_SendResvErrMsgToNm(msg.get(), nullptr, local);
    return RSVP_OK;
}
