/*
 * Brings the standby's copy up to date from one message, handing its objects in order of arrival
 * to the handler for their type. ApplyTlv tries its own types first and leaves the others to
 * RSVP_HA_ProcRealBackupMsgExt, where unknown ones end up too. Besides the result returned, a
 * message leaves its traces in local->backup.apply: counters of what went wrong, and a flag that
 * keeps the aging after a batch from starting.
 */
#include "core/backup/rsvp_cor_ha_apply.h"

#include "basic/backup/rsvp_bas_ha_alm.h"
#include "basic/backup/rsvp_bas_ha_loopback.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/capture/rsvp_bas_ha_tracksource.h"
#include "core/backup/rsvp_cor_ha_apply_bypass.h"
#include "core/backup/rsvp_cor_ha_apply_global.h"
#include "core/backup/rsvp_cor_ha_apply_if.h"
#include "core/backup/rsvp_cor_ha_apply_lsp.h"
#include "core/backup/rsvp_cor_ha_apply_nbr.h"
#include "core/backup/rsvp_cor_ha_apply_sock.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1068, "rsvp_cor_ha_apply"};

uint32_t RSVP_HA_ProcRealBackupMsgExt(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    switch (tlv.type) {
    case RSVP_HAI_TLV_TRACK_PEER:
        return RSVP_HA_RcvBackupTrkSrcPeer(&tlv, local);
    case RSVP_HAI_TLV_TRACK_PEER_DELETE:
        return RSVP_HA_RcvBackupDelTrkSrcPeer(&tlv, local);
    case RSVP_HAI_TLV_SLOT_ALARM:
        return RSVP_HA_RcvBackupSlotLspAlm(&tlv, local);
    case RSVP_HAI_TLV_SOCK_PATH:
        return RSVP_HA_RcvRealBackupSocketPathMsg(tlv, local);
    case RSVP_HAI_TLV_SOCK_PATH_DELETE:
        return RSVP_HA_RcvRealBackupDelSocketPathMsg(tlv, local);
    case RSVP_HAI_TLV_LOOPBACK:
        return RSVP_HA_RcvBackupLoopback(&tlv, local);
    default:
        // An unknown type is answered with RSVP_OK, so it does not disturb the rest of the
        // message. It has a counter of its own, which the losses reported at the start of an aging
        // do not include.
        RSVP_TRACE(RSVP_DBG_EVENT, "[Unknown Object found in real-backup message! Type = %u]", tlv.type);
        RSVP_CountUp(local->backup.apply.unknownTlvs);
        return RSVP_OK;
    }
}

static uint32_t ApplyTlv(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    switch (tlv.type) {
    case RSVP_HAI_TLV_LSP:
        return RSVP_HA_RcvRealBackupUpdateLspMsg(tlv, local);
    case RSVP_HAI_TLV_LSP_DELETE:
        return RSVP_HA_RcvRealBackupDelLspMsg(tlv, local);
    case RSVP_HAI_TLV_NBR:
        return RSVP_HA_RcvRealBackUpNbrMsg(tlv, local);
    case RSVP_HAI_TLV_NBR_DELETE:
        return RSVP_HA_RcvRealBackupDelNbrMsg(tlv, local);
    case RSVP_HAI_TLV_IF:
        return RSVP_HA_RcvRealBackupIfEntry(tlv, local);
    case RSVP_HAI_TLV_BYPASS:
        return RSVP_HA_RcvRealBackupBypTunnlMsg(tlv, local);
    case RSVP_HAI_TLV_BYPASS_DELETE:
        return RSVP_HA_RcvRealBackupDelBypMsg(tlv, local);
    case RSVP_HAI_TLV_SOCKET:
        return RSVP_HA_RcvRealBackupSocketMsg(tlv, local);
    case RSVP_HAI_TLV_GLOBAL:
        return RSVP_HA_RcvRealGlobalDataBackupMsg(tlv, local);
    case RSVP_HAI_TLV_P2MP_TE:
        return RSVP_HA_RcvRealBkpUpdateP2mpTe(tlv, local);
    case RSVP_HAI_TLV_ADDR:
        return RSVP_HA_RcvRealBkpUpdateAddr(tlv, local);
    case RSVP_HAI_TLV_PATH_WL:
        return RSVP_HA_RcvBackupPathWl(tlv, local);
    case RSVP_HAI_TLV_PATH_WL_DELETE:
        return RSVP_HA_RcvBackupPathWlDel(tlv, local);
    case RSVP_HAI_TLV_ALARM:
        return RSVP_HA_RcvRealBackupAlarmMsg(&tlv, local);
    default:
        return RSVP_HA_ProcRealBackupMsgExt(tlv, local);
    }
}

uint32_t RSVP_HA_ProcRealBackupMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    if (!tlvs.ok) {
        RSVP_TRACE(RSVP_DBG_ERROR, "ERR: Decode BackUp Msg(msg length = %u) failed(ErrCode = %u).\r\n", head.length,
                   RSVP_HA_MALFORMED);
        return RSVP_HA_MALFORMED;
    }

    RSVP_LOCAL_APPLY_S &apply = local->backup.apply;
    uint32_t ret = RSVP_OK;
    // 'ret' holds the result of the latest object only, so a malformed one has to be remembered
    // apart: when the second of three cannot be read, the third is still applied and the answer is
    // RSVP_HA_MALFORMED.
    bool hasMalformed = false;
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv);) {
        ret = ApplyTlv(tlv, local);
        // Counted before the result is looked at, so objects that failed are included.
        if (head.type == RSVP_HAI_BATCH)
            RSVP_CountUp(apply.batchTlvs);
        if (ret != RSVP_HA_MALFORMED && ret != RSVP_NO_MEMORY)
            continue;
        RSVP_TRACE(RSVP_DBG_EVENT, "ERR: Decode BackUp Msg failed! RetCode = %d\r\n", ret);
        // The message counts as one failure, however many objects were still to come. The flag is
        // set whether or not it belonged to a batch.
        if (ret == RSVP_NO_MEMORY) {
            RSVP_CountUp(apply.failedMsgs);
            apply.isBatchBroken = true;
            return ret;
        }
        RSVP_CountUp(apply.malformedTlvs);
        hasMalformed = true;
    }
    // The loop also ends when the reader fails, and this tells such a break from the regular end.
    // Objects applied before it stay applied, and RSVP_ERR takes precedence over a malformed
    // object.
    if (!tlvs.ok) {
        RSVP_TRACE(RSVP_DBG_EVENT, "TotalLength = %d ,BodyLength = %u, It is not the same.",
                   head.length - RSVP_PEER_HEAD_SIZE - static_cast<int>(RSVP_Left(tlvs)),
                   head.length - RSVP_PEER_HEAD_SIZE);
        return RSVP_ERR;
    }
    return hasMalformed ? uint32_t{RSVP_HA_MALFORMED} : ret;
}
