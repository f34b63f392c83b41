#include "core/path/rsvp_cor_path_send.h"

#include <algorithm>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "core/capture/rsvp_cor_trksrc_ability.h"
#include "core/detour/rsvp_cor_detour_resv.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_path_detour.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_gmpls.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_perr.h"
#include "core/resv/rsvp_cor_resv_mtu.h"
#include "core/resv/rsvp_cor_resv_rro.h"
#include "core/smooth/rsvp_cor_ha_smooth_ver.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_peer.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_type_trans.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_sch_temrsvpi_lsp.h"

static constexpr RSVP_SOURCE_S kSource{1084, "rsvp_cor_path_send"};

// The path MTU

static uint32_t InterfaceMtu(const RSVP_IFENTRY_S *ifEntry, const RSVP_LOCAL_DATA_S *local)
{
    if (local->interface.MtuIndependent && ifEntry->MplsMtu != 0)
        return ifEntry->MplsMtu;
    return RSVP_SmallerMtu(ifEntry->IfMtu, ifEntry->MplsMtu);
}

uint32_t RSVP_GetPathFinalMtu(const RSVP_PSB_S *psb, uint32_t *mtu, const RSVP_PSB_NBR_NODE_S *detourNode,
                              RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kDefaultMtu = 1500;
    if (RSVP_AnyNull({psb, mtu, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    *mtu = kDefaultMtu;
    if (!RSVP_HasObject(psb->lsp->pathObjects, RSVP_HAS_ADSPEC))
        return RSVP_OK;
    uint32_t ifIndex = detourNode ? detourNode->IfIndex : RSVP_DownstreamSide(psb).ifIndex;
    const RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(ifIndex, local);
    if (!outIf)
        return RSVP_FAIL("Invalid OutIfIndex:%u.", ifIndex);

    uint32_t smallest = RSVP_SmallerMtu(InterfaceMtu(outIf, local), psb->pathMtu);
    if (psb->frrInfo && RSVP_IsFacilityProtected(psb))
        smallest = RSVP_SmallerMtu(smallest, psb->frrInfo->bypassMtu);
    bool isPassingDetour = detourNode && (detourNode->FrrRole & RSVP_ROLE_DETOUR_XC) != 0;
    smallest = RSVP_SmallerMtu(smallest, isPassingDetour ? RSVP_GetDetourUpPsbNbrNodeMinMtu(psb, detourNode, local)
                                                         : RSVP_GetMainUpPsbNbrNodeMinMtu(psb, local));
    if (smallest != 0)
        *mtu = smallest;
    return RSVP_OK;
}

// Objects

bool RSVP_CarryObject(RSVP_COMM_MSG_S *msg, const RSVP_OBJECT_SET_S &held, uint32_t object)
{
    if (!RSVP_HasObject(held, object))
        return false;
    RSVP_MarkPresent(msg, object);
    return true;
}

uint32_t RSVP_AddUnknownObjInPathMsg(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}))
        return RSVP_ERR;
    if (RSVP_SListSize(psb->pathUnknownList) == 0)
        return RSVP_FAIL("Unknown obj info is null in Psb!");
    return RSVP_CopyUnknownObjs(&msg->unknownList, &msg->mask, psb->pathUnknownList, local) == RSVP_OK ? RSVP_OK
                                                                                                       : RSVP_ERR;
}

uint32_t RSVP_FillStableInfoInPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, bool isMtuComputed,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, msg, local}) || RSVP_AnyNull({psb->lsp}) || RSVP_AnyNull({psb->lsp->session}))
        return RSVP_ERR;
    const RSVP_LSP_NODE_S *lsp = psb->lsp;
    RSVP_PATH_PART_S &path = msg->path;
    path.refreshPeriod = local->intake.refreshInterval;
    path.session = lsp->session->key;
    path.senderTspec = lsp->senderTspec;
    path.labelRequest = lsp->labelRequest;
    RSVP_MarkPresent(msg, RSVP_HAS_TIME_VALUES | RSVP_HAS_SESSION | RSVP_HAS_SENDER_TSPEC | RSVP_HAS_LABEL_REQUEST);

    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE)) {
        const RSVP_SESSION_ATTR_S *attr = RSVP_GetSessionAttrib(psb, local);
        if (RSVP_AnyNull({attr}))
            return RSVP_ERR;
        RSVP_CopySessionAttr(&path.sessionAttr.head, attr);
    }
    if (RSVP_CarryObject(msg, lsp->pathObjects, RSVP_HAS_CLASSTYPE))
        path.classType = lsp->classType;
    if (lsp->adspec && RSVP_CarryObject(msg, lsp->pathObjects, RSVP_HAS_ADSPEC)) {
        path.adspec = *lsp->adspec;
        uint32_t &mtu = path.adspec.generalParams[RSVP_ADSPEC_MTU].value;
        mtu = psb->pathMtu;
        if (isMtuComputed)
            RSVP_GetPathFinalMtu(psb, &mtu, nullptr, local);
    }
    if (RSVP_HasObject(psb->pathObjects, RSVP_HAS_UNKNOWN) && RSVP_AddUnknownObjInPathMsg(msg, psb, local) != RSVP_OK)
        return RSVP_ERR;
    if (lsp->protection && RSVP_CarryObject(msg, lsp->pathObjects, RSVP_HAS_PROTECTION))
        path.protection = *lsp->protection;
    if (RSVP_IsGmpls(psb) && lsp->gmpls)
        RSVP_AddGmplsInfoInPathMsg(msg, psb, local);
    return RSVP_OK;
}

uint32_t RSVP_FormPsbInfoInPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, msg, local}))
        return RSVP_ERR;
    RSVP_PATH_PART_S &path = msg->path;
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_LSP_TYPE)) {
        path.lspType = psb->lspType;
        path.isCompatLspType =
            RSVP_IsIngress(psb) ? (local->config.CapFlag & RSVP_CAP_CRC_CLASS) != 0 : psb->CrcCompatibleFlag != 0;
        RSVP_TRACE(RSVP_DBG_PATH, "[CRC enc] lsp type object:%u, crcCompatibleFlag:%u, lsr role %u", path.lspType,
                   path.isCompatLspType, psb->LsrRole);
    }
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_PATH_CHECK))
        path.pathCheck = {psb->pathCheckLeft, psb->pathCheckRight, static_cast<uint8_t>(psb->lspType)};
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_DIAGNOSE)) {
        path.orluAbility = psb->OrluAbility;
        path.orluControl = psb->orluFlags & RSVP_ORLU_LEFT_OUT;
        RSVP_TRACE(RSVP_DBG_PATH, "orlu ability object:%u, and form psb info in path msg, set don't carry orlu flag:%u",
                   path.orluAbility, path.orluControl);
    }
    RSVP_FormPktTrkSrcAbilityInPathMsg(psb, msg, local);
    return RSVP_OK;
}

// This router's subobjects, then the received ones (RFC 3209 4.4.3).
uint32_t RSVP_AddRroInPathMsg(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}))
        return RSVP_ERR;
    if (!RSVP_HasObject(psb->pathObjects, RSVP_HAS_RRO))
        RSVP_ASSERT("the PSB records no route");
    bool isLabelRecorded = RSVP_ChkRecLabelInRro(psb, local);
    RSVP_RRO_ENTRY_S own[RSVP_OWN_RRO_MAX] = {};
    uint32_t ownCount = 0;
    if (RSVP_AddOutIfRroMsgs(psb, &msg->mask, own, &ownCount, false, nullptr, local) != RSVP_OK)
        return RSVP_FAIL("Add outgoing interface rro failed");
    if (RSVP_AddLsrIdRroMsg(psb, own, &msg->mask, isLabelRecorded, &ownCount, nullptr, true, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Add lsrid rro failed");

    const RSVP_RRO_INFO_S *received = nullptr;
    if (!RSVP_IsIngress(psb)) {
        if (RSVP_AddInIfRroMsg(psb, own, &msg->mask, isLabelRecorded, &ownCount, local) != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_ERROR, "Add incoming interface rro failed");
        received = psb->pathRro;
        if (!received)
            RSVP_CountUp(local->path.missingRro);
    }
    uint32_t ret = RSVP_AssembleResvRro(&msg->path.rro, own, ownCount, received, local);
    RSVP_MarkObject(msg->mask, RSVP_HAS_RRO, ret == RSVP_OK);
    return ret;
}

// What this router or its ERO has dealt with concerns nobody downstream (RFC 4874 3.2).
static void UnmarkSettledEntry(RSVP_XRO_ENTRY_S &entry, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    if (entry.type != RSVP_SUBOBJ_IPV4)
        return;
    if (RSVP_IsLocalAddr(entry.address, local)) {
        RSVP_TRACE(RSVP_DBG_PATH, "Remove local address 0x%x from xro in path message.", entry.address);
        entry.isSent = 0;
    } else if (RSVP_EroHasAddress(ero, entry.address)) {
        RSVP_TRACE(RSVP_DBG_PATH, "Remove ero address 0x%x from xro in path message.", entry.address);
        entry.isSent = 0;
    }
}

void RSVP_AddXroInPathMsg(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}) || RSVP_AnyNull({psb->xro}))
        return;
    RSVP_XRO_INFO_S *kept = psb->xro;
    uint32_t count = 0;
    for (uint32_t i = 0; i < kept->count; i++) {
        UnmarkSettledEntry(kept->entries[i], psb->ero, local);
        count += kept->entries[i].isSent != 0;
    }
    if (count == 0) {
        RSVP_TRACE(RSVP_DBG_PATH, "No xro info in send message");
        kept->isSent = 0;
        return;
    }
    auto *xro = RSVP_NewRoute<RSVP_XRO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
    if (!xro) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Memory shortage.");
        return;
    }
    xro->isSent = 1;
    std::copy_if(kept->entries, kept->entries + kept->count, xro->entries,
                 [](const RSVP_XRO_ENTRY_S &entry) { return entry.isSent != 0; });
    msg->path.xro = xro;
    RSVP_MarkPresent(msg, RSVP_HAS_XRO);
}

static uint32_t FillS2L(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_DESC_NODE_S *s2l = RSVP_ListFirst(msg->path.s2lList);
    if (RSVP_AnyNull({s2l}))
        return RSVP_ERR;
    if (RSVP_IsP2mp(psb)) {
        s2l->adminStatus = psb->pathAdminStatus;
        s2l->trafficOper = psb->trafficOper;
    }
    if (!RSVP_HasObject(psb->pathObjects, RSVP_HAS_ERO))
        RSVP_ASSERT("a Path without an ERO");
    const RSVP_ERO_INFO_S *ero = RSVP_IsBypassInUse(psb) ? psb->frrInfo->route : psb->ero;
    if (!ero || ero->count == 0)
        return RSVP_OK;
    s2l->ero = RSVP_CopyEro(ero, ero->count, local);
    if (!s2l->ero)
        return RSVP_ERR;
    RSVP_MarkPresent(msg, RSVP_HAS_ERO);
    return RSVP_OK;
}

// The message

static uint32_t CheckWayOut(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (psb->pathIpTtl < 2)
        return RSVP_FAIL("IP TTL is less than One(IP_TTL = %u)(" RSVP_S2L_FMT ").", psb->pathIpTtl,
                         RSVP_LEAF_ARGS(psb->leafKey));
    uint32_t ifIndex = RSVP_DownstreamSide(psb).ifIndex;
    const RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(ifIndex, local);
    if (!outIf)
        return RSVP_FAIL("Invalid OutIfIndex:%u.", ifIndex);
    if (!RSVP_IsP2mp(psb) || (local->config.P2mpTeState && outIf->p2mpState))
        return RSVP_OK;

    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP send PathErr Msg because global or interface p2mpte is disabled.");
    if (local->config.P2mpTeState)
        RSVP_RecordP2mpError(RSVP_LASTERR_IF_NOT_SUPPORT_P2MP, &psb->leafKey, ifIndex, local);
    RSVP_SendPathErrMsgByPsb(psb, RSVP_ERR_UNKNOWN_CLASS, RSVP_ERRVAL_NONE, 0, local);
    return RSVP_ERR;
}

uint32_t RSVP_FormPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, msg, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Form path msg.");
    if (CheckWayOut(psb, local) != RSVP_OK)
        return RSVP_ERR;
    uint32_t ret = RSVP_FillStableInfoInPathMsg(psb, msg, true, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Filling Stable Info In Path Msg is Failed(ErrCode = %u)(" RSVP_S2L_FMT ").", ret,
                         RSVP_LEAF_ARGS(psb->leafKey));

    RSVP_PATH_PART_S &path = msg->path;
    if (RSVP_CarryObject(msg, psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE))
        path.fastReroute = psb->lsp->fastReroute;
    RSVP_GetSenderTemplateByPsb(psb, &path.senderTemplate, RSVP_TO_DOWNSTREAM, local);
    RSVP_MarkPresent(msg, RSVP_HAS_SENDER_TEMPLATE);
    if (FillS2L(msg, psb, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_HasObject(psb->pathObjects, RSVP_HAS_XRO) && psb->xro && psb->xro->isSent)
        RSVP_AddXroInPathMsg(msg, psb, local);
    ret = RSVP_HasObject(psb->pathObjects, RSVP_HAS_RRO) ? RSVP_AddRroInPathMsg(msg, psb, local) : RSVP_OK;
    if (ret != RSVP_OK)
        return RSVP_FAIL("Filling RRO In Path Msg is Failed(ErrCode = %u)(" RSVP_S2L_FMT ").", ret,
                         RSVP_LEAF_ARGS(psb->leafKey));
    if (RSVP_CarryObject(msg, psb->pathObjects, RSVP_HAS_RECOVERY_LABEL))
        path.recoveryLabel = psb->recoveryLabel;
    RSVP_FormPsbInfoInPathMsg(psb, msg, local);

    RSVP_AddressDownstream(msg, &path.hop, psb, local);
    if (psb->FastRerouteInUseFlag & RSVP_FRR_MP_IN_USE)
        msg->head.sendTtl = msg->ipTtl;
    return RSVP_OK;
}

// Sending

// A Path that exceeds the link's MTU is sent all the same.
static void NoteOversize(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *outIf, uint16_t length, RSVP_LOCAL_DATA_S *local)
{
    if (length > outIf->IfMtu)
        RSVP_RecordPathFault(RSVP_LASTERR_ERR_RRO_MTU, outIf->IfIndex, psb->leafKey, local,
                             "Path RRO maybe too long[PktLen:%u] mtu[%u].", length, outIf->IfMtu);
}

uint32_t RSVP_CheckNoWayBack(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const bool mayTurnBack = RSVP_IsPlrInUse(psb) || RSVP_IsMpInUse(psb) || RSVP_IsGmpls(psb);
    const uint32_t outIfIndex = RSVP_DownstreamSide(psb).ifIndex;
    if (mayTurnBack || outIfIndex != RSVP_UpstreamSide(psb).ifIndex)
        return RSVP_OK;
    RSVP_CountUp(local->path.sameInOutIf);
    return RSVP_FAIL("InIf is same to OutIf(ifindex = %u), but Not MpInuse or PlrInuse, send path failed"
                     "\r\n" RSVP_PSB_FMT,
                     outIfIndex, RSVP_PSB_ARGS(psb));
}

static uint32_t HandOver(RSVP_PSB_S *psb, uint32_t outIfIndex, uint16_t transType, uint16_t length,
                         RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *outIf = RSVP_FindIfEntry(outIfIndex, local);
    if (outIf)
        NoteOversize(psb, outIf, length, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Get IfEntry failed for check rro mtu by index :%u", outIfIndex);
    RSVP_DbgSetLsp(&psb->leafKey, local);

    RSVP_DI_TRANS_MSG_S trans;
    RSVP_DI_CoreBuildTransMsgTemplate(&trans, psb, nullptr, local->frame.packetBuffer, transType, length, local);
    RSVP_SetTransLeaf(&trans, psb->leafKey.subLsp.leafDest, local);
    RSVP_MarkTransForBypass(&trans, psb);
    if (RSVP_CheckNoWayBack(psb, local) != RSVP_OK)
        return RSVP_ERR;
    if (outIf) {
        RSVP_SetDiTransMsgFlag(outIf, &trans, psb, transType, local);
        if (outIf->ownerPid != RSVP_NO_PID) // the interface may have passed to it since the route was found
            psb->downNmPid = outIf->ownerPid;
    }
    RSVP_TRACE(RSVP_DBG_PATH, "Send path msg to NM.\r\n" RSVP_PSB_FMT, RSVP_PSB_ARGS(psb));
    return RSVP_SendTransMsgToNm(&trans, local);
}

uint32_t RSVP_SendPathMsgToNmWithMsgType(RSVP_PSB_S *psb, uint16_t transType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (RSVP_DownstreamSide(psb).ifIndex == RSVP_NONE && !RSVP_IsGmpls(psb))
        return RSVP_OK;
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_PATH, local);
    if (!msg || !RSVP_AppendS2L(msg->path.s2lList, psb->leafKey.subLsp.leafDest, local))
        return RSVP_FAIL("Malloc failed.");
    if (RSVP_FormPathMsg(psb, msg.get(), local) != RSVP_OK) {
        RSVP_CountUp(local->path.pathFormFail);
        return RSVP_FAIL("Form path msg failed!");
    }
    uint16_t length = 0;
    if (RSVP_EncodePacket(msg.get(), &length, local) != RSVP_OK) {
        RSVP_CountUp(local->path.pathEncodeFail);
        return RSVP_FAIL("Encode pkt failed!");
    }
    return HandOver(psb, msg->outIfIndex, transType, length, local);
}

uint32_t RSVP_SendPathMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    bool isRecovery = RSVP_HasObject(psb->pathObjects, RSVP_HAS_RECOVERY_LABEL);
    return RSVP_SendPathMsgToNmWithMsgType(psb, isRecovery ? RSVP_TRANS_MARKED_PATH : RSVP_TRANS_PATH, local);
}

uint32_t RSVP_SendPathCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (RSVP_IsGmpls(psb) && !psb->outBranch) // its upstream label went with the reservation
        return RSVP_OK;
    return RSVP_SendPathMsgToNmWithMsgType(psb, RSVP_TRANS_PATH_CACHE, local);
}

// The outgoing interface belongs to another instance, which cannot be reached.
static bool IsOwnerMissing(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (psb->downNmPid == local->RsvpPid || psb->downNmPid == RSVP_NONE)
        return false;
    const RSVP_DI_RSVP_CB_S *owner = RSVP_HA_GetRsvpDiCb(psb->downNmPid, local);
    return !owner || !owner->inst || owner->cmptState != RSVP_CMPT_REGISTERED;
}

uint32_t RSVP_SendPathMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if ((psb->PsbReserveState & RSVP_PSB_RESERVED) == 0) {
        RSVP_TRACE(RSVP_DBG_PATH, "LSP is not checked then need not to send Path Msg!");
        return RSVP_OK;
    }
    if (RSVP_IsEgress(psb)) {
        uint32_t ret = RSVP_ReliableSendTemPathMsg(psb, RSVP_TEM_REPORT, local);
        RSVP_FormAndProcTemResvMsg(psb, local);
        return ret;
    }
    if (RSVP_SendPathMsgToNm(psb, local) != RSVP_OK && RSVP_IsIngress(psb) && IsOwnerMissing(psb, local)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Report Path err because dist peer not exist.");
        RSVP_RecordLspDownReason(psb, RSVP_LASTERR_PROC_FAIL, psb->OutIfAddr, local);
        RSVP_SendPathErrMsgByPsb(psb, RSVP_ERR_ROUTING, RSVP_ROUTING_NO_ROUTE, 0, local);
    }
    RSVP_HA_UpdateLspDiSmoothVer(psb, nullptr, RSVP_DI_VER_PATH_ACTIVE, local);
    return RSVP_OK;
}
