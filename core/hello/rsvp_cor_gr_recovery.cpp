// A RecoveryPath gives a restarted previous hop back the Path that it had sent, with the label that this router gave it
// (RFC 5063 4.5.1). rsvp_cor_gr_path decides when; the neighbour side sends it at once and keeps no cache of it.
#include "core/hello/rsvp_cor_gr_recovery.h"

#include <algorithm>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_obj.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1059, "rsvp_cor_gr_recovery"};

static RSVP_ERO_ENTRY_S HostHop(uint32_t address, uint8_t looseBit)
{
    return {.type = static_cast<uint8_t>(RSVP_SUBOBJ_IPV4 | looseBit), .address = address, .prefixLength = 32};
}

uint32_t RSVP_AddEroInPathMsg(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kStrict = 0;
    if (RSVP_AnyNull({msg, psb, local}))
        return RSVP_ERR;
    const RSVP_ERO_ENTRY_S own[] = {HostHop(psb->InIfAddr, kStrict), HostHop(local->LsrId, RSVP_SUBOBJ_LOOSE),
                                    HostHop(psb->OutIfAddr, kStrict)};
    const uint32_t ownCount = RSVP_IsEgress(psb) ? 2 : 3;
    const uint32_t keptCount = psb->ero ? psb->ero->count : 0;
    RSVP_S2L_DESC_NODE_S *s2l = RSVP_ListFirst(msg->path.s2lList);
    if (RSVP_AnyNull({s2l}))
        return RSVP_ERR;
    s2l->ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, ownCount + keptCount, local);
    if (!s2l->ero) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Memory alloc failure");
        return RSVP_NO_MEMORY;
    }
    RSVP_ERO_ENTRY_S *next = std::copy_n(own, ownCount, s2l->ero->entries);
    if (psb->ero)
        std::copy_n(psb->ero->entries, keptCount, next);
    RSVP_MarkPresent(msg, RSVP_HAS_ERO);
    return RSVP_OK;
}

static uint32_t AddRoutes(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AppendS2L(msg->path.s2lList, psb->leafKey.subLsp.leafDest, local))
        return RSVP_FAIL("Memory alloc failure");
    const bool hasEro = RSVP_HasObject(psb->pathObjects, RSVP_HAS_ERO) || psb->hasRecvEro != 0;
    if (uint32_t ret = hasEro ? RSVP_AddEroInPathMsg(msg, psb, local) : RSVP_OK; ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_GR, "Filling ERO In Path Msg is Failed(ErrCode = %u).", ret);
        return RSVP_ERR;
    }
    if (RSVP_HasObject(psb->pathObjects, RSVP_HAS_RRO) && psb->pathRro) {
        msg->path.rro = psb->pathRro;
        RSVP_MarkPresent(msg, RSVP_HAS_RRO);
    }
    return RSVP_OK;
}

uint32_t RSVP_FormRecoveryPathMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr bool kMtuAsReceived = false;
    if (RSVP_AnyNull({psb, msg, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    const bool isOverBypass = RSVP_IsBypassMpInUse(psb);
    const uint32_t ifIndex = isOverBypass ? psb->frrInfo->mpInIfIndex : psb->InIfIndex;
    const uint32_t localAddr = isOverBypass ? psb->frrInfo->mpLocalAddr : psb->InIfAddr;
    if (!RSVP_FindIfEntry(ifIndex, local)) {
        RSVP_TRACE(RSVP_DBG_GR, "Invalid OutIfIndex: %u.", ifIndex);
        return RSVP_ERR;
    }
    RSVP_AddressMsg(msg, {localAddr, psb->pathHop.address}, ifIndex);
    if (uint32_t ret = RSVP_FillStableInfoInPathMsg(psb, msg, kMtuAsReceived, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_GR, "Fill Stable Info In Recovery Path Msg Failed(ErrCode = %d).", ret);
        return RSVP_ERR;
    }

    RSVP_PATH_PART_S &path = msg->path;
    if (RSVP_HasObject(psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE)) {
        path.fastReroute = psb->lsp->fastReroute;
        RSVP_MarkPresent(msg, RSVP_HAS_FAST_REROUTE);
    }
    RSVP_GetSenderTemplateByPsb(psb, &path.senderTemplate, RSVP_TO_UPSTREAM, local);
    path.hop = {.cType = RSVP_CTYPE_IPV4, .address = localAddr, .lih = psb->pathHop.lih};
    path.recoveryLabel = psb->LabelToUpStream;
    for (uint32_t object : {RSVP_HAS_SENDER_TEMPLATE, RSVP_HAS_HOP, RSVP_HAS_RECOVERY_LABEL})
        RSVP_MarkPresent(msg, object);
    return AddRoutes(msg, psb, local);
}

uint32_t RSVP_SndRecoveryPathTransMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_MSG_OWNER msg = RSVP_NewMsg(RSVP_MSG_RECOVERY_PATH, local);
    if (!msg)
        return RSVP_FAIL("Malloc failed.");
    if (uint32_t ret = RSVP_FormRecoveryPathMsg(psb, msg.get(), local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR]: Failed to form recovery path message(ErrCode = %u)(" RSVP_S2L_FMT ").", ret,
                   RSVP_LEAF_ARGS(psb->leafKey));
        return ret;
    }
    uint16_t length = 0;
    const uint32_t ret = RSVP_EncodePacket(msg.get(), &length, local);
    msg->path.rro = nullptr; // the PSB's own
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_GR,
                   "[RSVP_GR]: Failed to encode recovery path message(ErrCode = %u)(" RSVP_S2L_FMT ").\r\n", ret,
                   RSVP_LEAF_ARGS(psb->leafKey));
        return ret;
    }
    RSVP_DI_TRANS_MSG_S trans;
    RSVP_DI_CoreBuildTransMsgTemplate(&trans, psb, nullptr, local->frame.packetBuffer, RSVP_TRANS_RECOVERY_PATH, length,
                                      local);
    RSVP_TRACE(RSVP_DBG_GR, "Send RecoveryPath msg to nm.");
    return RSVP_SendTransMsgToNm(&trans, local);
}
