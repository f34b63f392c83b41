// The Path of a detour, by the path-specific method (RFC 4090 6.1.2, 6.3): SESSION and SENDER_TEMPLATE are those of the
// protected LSP, a DETOUR object tells it apart, and it never carries FAST_REROUTE. The PLR forms it from its PSB, a
// transit from what came with the detour. The neighbour side refreshes it.
#include "core/detour/rsvp_cor_detour_path.h"

#include <algorithm>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/capture/rsvp_cor_trksrc_ability.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_obj.h"
#include "core/resv/rsvp_cor_resv_rro.h"
#include "core/smooth/rsvp_cor_ha_smooth_ver.h"
#include "include/rsvp_count.h"
#include "include/rsvp_list.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_type_trans.h"

static constexpr RSVP_SOURCE_S kSource{1139, "rsvp_cor_detour_path"};

void RSVP_UpdateDetourSessionName(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->sessionAttr, psb->mainXc}))
        return;
    RSVP_MAIN_XC_INFO_S *mainXc = psb->mainXc;
    const uint8_t length = psb->sessionAttr->nameLength;
    RSVP_Free(&mainXc->name, local);
    mainXc->nameLength = 0;
    mainXc->name = RSVP_NewArray<char>(RSVP_MEM_DETOUR, size_t{length} + 1, local);
    if (RSVP_AnyNull({mainXc->name}))
        return;
    std::copy_n(RSVP_SessionName(psb->sessionAttr), length, mainXc->name);
    mainXc->nameLength = length;
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP update detour lsp name:%s.", mainXc->name);
}

// The RRO

void RSVP_DetourChkRecLabelInRro(const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_S *psb, bool *isRecorded,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, isRecorded, local}))
        return;
    const RSVP_SESSION_ATTR_S *attr = nullptr;
    if (upNode && upNode->upDetour && upNode->ResvState == 1)
        attr = upNode->upDetour->sessionAttr;
    else if (!upNode && psb->mainXc)
        attr = psb->sessionAttr;
    if (attr && (attr->flags & RSVP_ATTR_LABEL_RECORDING) != 0)
        *isRecorded = true;
}

uint32_t RSVP_AddRroInDetourPathMsg(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, downNode, local}) || !RSVP_HasObject(psb->pathObjects, RSVP_HAS_RRO))
        return RSVP_ERR;
    bool isLabelRecorded = !upNode && RSVP_ChkRecLabelInRro(psb, local);
    if (upNode)
        RSVP_DetourChkRecLabelInRro(upNode, psb, &isLabelRecorded, local);

    RSVP_RRO_ENTRY_S own[RSVP_OWN_RRO_MAX] = {};
    uint32_t count = 0;
    if (RSVP_AddOutIfRroMsgs(psb, &msg->mask, own, &count, upNode != nullptr, downNode, local) != RSVP_OK)
        return RSVP_FAIL("Add outgoing interface rro failed");
    if (RSVP_AddLsrIdRroMsg(psb, own, &msg->mask, isLabelRecorded, &count, upNode, false, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Add lsrid rro failed");

    const RSVP_RRO_INFO_S *received = nullptr;
    uint32_t ret = RSVP_OK;
    if (upNode) {
        ret = RSVP_AddDetourInIfRroMsg(upNode, own, isLabelRecorded, &count, local);
        received = upNode->upDetour->rro;
        if (!received)
            RSVP_CountUp(local->path.missingRro);
    } else if (RSVP_IsInMainXc(downNode) && !RSVP_IsIngress(psb)) {
        ret = RSVP_AddInIfRroMsg(psb, own, &msg->mask, isLabelRecorded, &count, local);
        received = psb->pathRro;
    }
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Add incoming interface rro failed");
    return RSVP_AssembleResvRro(&msg->path.rro, own, count, received, local);
}

// The message

void RSVP_AddressDetourDownstream(RSVP_COMM_MSG_S *msg, RSVP_HOP_S *hop, const RSVP_PSB_S *psb,
                                  const RSVP_PSB_NBR_NODE_S *downNode, uint8_t sendTtl, uint8_t ipTtl)
{
    *hop = {.cType = RSVP_CTYPE_IPV4, .address = downNode->nbrKey.localAddr, .lih = downNode->IfIndex};
    RSVP_MarkPresent(msg, RSVP_HAS_HOP);
    RSVP_AddressMsg(msg, {psb->leafKey.sender, psb->leafKey.destination}, downNode->IfIndex);
    msg->head.sendTtl = sendTtl;
    msg->ipTtl = ipTtl;
}

static void AddPrivateObjects(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_LSP_TYPE)) {
        msg->path.lspType = psb->lspType;
        RSVP_TRACE(RSVP_DBG_PATH, "lsp type object:%u", psb->lspType);
    }
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_PATH_CHECK))
        msg->path.pathCheck = {psb->pathCheckLeft, psb->pathCheckRight, static_cast<uint8_t>(psb->lspType)};
    RSVP_FormPktTrkSrcAbilityInDetourPathMsg(psb, msg, downNode, local);
}

// What the PLR and a transit send alike.
static uint32_t Complete(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                         RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PATH_PART_S &path = msg->path;
    RSVP_S2L_DESC_NODE_S *s2l = RSVP_ListFirst(path.s2lList);
    const RSVP_DOWNSTREAM_DETOUR_INFO_S *hop = downNode->downDetour;
    if (RSVP_AnyNull({s2l, hop}))
        return RSVP_ERR;
    uint8_t sendTtl = upNode ? upNode->upDetour->sendTtl : psb->pathSendTtl;
    uint8_t ipTtl = upNode ? upNode->upDetour->ipTtl : psb->pathIpTtl;
    RSVP_CountDown(sendTtl);
    if (ipTtl < 2)
        return RSVP_FAIL("IP TTL is less than One(IP_TTL = %u)(" RSVP_S2L_FMT ").", ipTtl,
                         RSVP_LEAF_ARGS(psb->leafKey));
    RSVP_AddressDetourDownstream(msg, &path.hop, psb, downNode, sendTtl, --ipTtl);
    msg->inIfIndex = psb->InIfIndex;

    RSVP_DB_FillDetourInfoInPathMsg(downNode, msg, local);
    s2l->ero = hop->ero ? RSVP_CopyEro(hop->ero, hop->ero->count, local) : nullptr;
    if (!path.detour || (hop->ero && !s2l->ero)) // without its DETOUR object it would pass for the LSP itself
        return RSVP_NO_MEMORY;
    RSVP_MarkObject(msg->mask, RSVP_HAS_ERO, s2l->ero != nullptr);
    path.senderTemplate = RSVP_DetourSender(psb);
    RSVP_MarkPresent(msg, RSVP_HAS_SENDER_TEMPLATE);

    if (RSVP_IsPresent(msg, RSVP_HAS_ADSPEC))
        RSVP_GetPathFinalMtu(psb, &path.adspec.generalParams[RSVP_ADSPEC_MTU].value, downNode, local);
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_RECOVERY_LABEL))
        path.recoveryLabel = hop->LabelFromDownStream;
    AddPrivateObjects(psb, downNode, msg, local);
    return RSVP_AddRroInDetourPathMsg(msg, psb, upNode, downNode, local);
}

// The detour has the priorities and affinities that the FAST_REROUTE object asks for.
static void TakeBackupAttributes(const RSVP_PSB_S *psb, RSVP_SESSION_ATTR_ROOM_S *attr)
{
    const RSVP_FAST_REROUTE_S &wanted = psb->lsp->fastReroute;
    attr->head.excludeAny = wanted.excludeAny;
    attr->head.includeAny = wanted.includeAny;
    attr->head.includeAll = wanted.includeAll;
    attr->head.setupPriority = wanted.setupPriority;
    attr->head.holdingPriority = wanted.holdingPriority;
    attr->head.nameLength = psb->mainXc->nameLength;
    *std::copy_n(psb->mainXc->name, psb->mainXc->nameLength, attr->name) = '\0';
}

uint32_t RSVP_PLRFormDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, msg, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "PLR form detour path msg.\r\n");
    const RSVP_NBR_KEY_S &key = downNode->nbrKey;
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&key.localAddr, &key.nbrAddr, local);
    if (!nbr)
        return RSVP_FAIL("Can not get nbr:0x%x 0x%x.", key.localAddr, key.nbrAddr);
    if (!RSVP_FindIfEntry(nbr->ifIndex, local))
        return RSVP_FAIL("Invalid OutIfIndex:%u.", nbr->ifIndex);

    if (RSVP_FillStableInfoInPathMsg(psb, msg, false, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_FreeUnknownObjs(&msg->unknownList, local);
    RSVP_ClearObject(msg->mask, RSVP_HAS_UNKNOWN);
    if (psb->mainXc && RSVP_IsPresent(msg, RSVP_HAS_SESSION_ATTRIBUTE))
        TakeBackupAttributes(psb, &msg->path.sessionAttr);
    uint32_t ret = Complete(psb, nullptr, downNode, msg, local);
    if (RSVP_IsGmpls(psb) || RSVP_IsP2mp(psb))
        msg->dstAddr = psb->NextHopAddr;
    return ret;
}

uint32_t RSVP_FillDetourStableInfoInPathMsg(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                            const RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({upNode, downNode, msg, local}) || RSVP_AnyNull({upNode->upDetour}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    const RSVP_LSP_NODE_S *lsp = psb->lsp;
    const RSVP_UPSTREAM_DETOUR_INFO_S *received = upNode->upDetour;
    RSVP_PATH_PART_S &path = msg->path;
    path.refreshPeriod = local->intake.refreshInterval;
    path.session = lsp->session->key;
    path.senderTspec = received->senderTspec;
    path.labelRequest = lsp->labelRequest;
    RSVP_MarkPresent(msg, RSVP_HAS_TIME_VALUES | RSVP_HAS_SESSION | RSVP_HAS_SENDER_TSPEC | RSVP_HAS_LABEL_REQUEST);

    if (received->sessionAttr && received->sessionAttr->cType != 0 &&
        RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE))
        RSVP_CopySessionAttr(&path.sessionAttr.head, received->sessionAttr);
    if (RSVP_CarryObject(msg, lsp->pathObjects, RSVP_HAS_CLASSTYPE))
        path.classType = received->classType;
    if (lsp->adspec && RSVP_CarryObject(msg, lsp->pathObjects, RSVP_HAS_ADSPEC))
        path.adspec = *lsp->adspec;
    return RSVP_OK;
}

uint32_t RSVP_FormDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_FillDetourStableInfoInPathMsg(psb, upNode, downNode, msg, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Detour form path msg.\r\n");
    return Complete(psb, upNode, downNode, msg, local);
}

// Sending

static uint32_t SendPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                         uint32_t transType, RSVP_LOCAL_DATA_S *local)
{
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
    if (!msg)
        return RSVP_FAIL("Malloc failed.");
    if (!RSVP_AppendS2L(msg->path.s2lList, psb->leafKey.subLsp.leafDest, local))
        return RSVP_NO_MEMORY;
    uint32_t ret = upNode ? RSVP_FormDetourPathMsg(psb, upNode, downNode, msg.get(), local)
                          : RSVP_PLRFormDetourPathMsg(psb, downNode, msg.get(), local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Form path msg failed!");
        RSVP_CountUp(local->path.pathFormFail);
        return ret;
    }
    uint16_t length = 0;
    if (ret = RSVP_EncodePacket(msg.get(), &length, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Encode pkt failed!");
        RSVP_CountUp(local->path.pathEncodeFail);
        return ret;
    }

    RSVP_DI_TRANS_MSG_S trans;
    RSVP_DI_CoreBuildTransMsgTemplate(&trans, psb, downNode, local->frame.packetBuffer, transType, length, local);
    RSVP_SetTransLeaf(&trans, psb->leafKey.destination, local);
    RSVP_TRACE(RSVP_DBG_PATH, "Send path msg to NM.\r\n" RSVP_PSB_FMT, RSVP_PSB_ARGS(psb));
    return RSVP_SendTransMsgToNm(&trans, local);
}

uint32_t RSVP_SendDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Send detour path msg.");
    bool isBegunHere = downNode->downDetour && !downNode->downDetour->DetourXcFrist && RSVP_IsInMainXc(downNode);
    uint32_t ret = SendPath(psb, isBegunHere ? nullptr : upNode, downNode, RSVP_TRANS_DETOUR_PATH, local);
    RSVP_HA_UpdateLspDiSmoothVer(psb, downNode, RSVP_DI_VER_PATH_ACTIVE, local);
    return ret;
}

uint32_t RSVP_ResendDetourPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_SendDetourPathMsg(psb, RSVP_GetUpStreamNbrNodeByDownStream(psb, downNode, local), downNode, local);
}

uint32_t RSVP_SendDetourPathCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, uint32_t transType,
                                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    if (downNode->IfIndex == RSVP_NONE && !RSVP_IsGmpls(psb))
        return RSVP_OK;
    return SendPath(psb, RSVP_GetUpStreamNbrNodeByDownStream(psb, downNode, local), downNode, transType, local);
}
