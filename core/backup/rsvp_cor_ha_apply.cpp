#include "core/backup/rsvp_cor_ha_apply.h"

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_tlv.h"
#include "core/backup/rsvp_cor_ha_apply_lsp.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1068, "rsvp_cor_ha_apply"};

static constexpr uint8_t kBatchUpdate = 2; // message type

static uint32_t ApplyTlv(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    switch (tlv.type) {
    case 26:
        return RSVP_HA_RcvRealBackupUpdateLspMsg(tlv, local);
    case 27:
        return RSVP_HA_RcvRealBackupDelLspMsg(tlv, local);
    default:
        RSVP_TRACE(RSVP_DBG_EVENT, "[Unknown Object found in real-backup message! Type = %u]", tlv.type);
        RSVP_CountUp(local->backup.apply.unknownTlvs);
        return RSVP_OK;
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
                   RSVP_HAI_MALFORMED);
        return RSVP_HAI_MALFORMED;
    }

    RSVP_LOCAL_APPLY_S &apply = local->backup.apply;
    uint32_t ret = RSVP_OK;
    bool hasMalformed = false;
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(tlvs, &tlv);) {
        ret = ApplyTlv(tlv, local);
        if (head.type == kBatchUpdate)
            RSVP_CountUp(apply.batchTlvs);
        if (ret != RSVP_HAI_MALFORMED && ret != RSVP_NO_MEMORY)
            continue;
        RSVP_TRACE(RSVP_DBG_EVENT, "ERR: Decode BackUp Msg failed! RetCode = %d\r\n", ret);
        if (ret == RSVP_NO_MEMORY) {
            RSVP_CountUp(apply.failedMsgs);
            apply.isBatchBroken = true;
            return ret;
        }
        RSVP_CountUp(apply.malformedTlvs);
        hasMalformed = true;
    }
    if (!tlvs.ok) {
        RSVP_TRACE(RSVP_DBG_EVENT, "TotalLength = %d ,BodyLength = %u, It is not the same.",
                   head.length - RSVP_PEER_HEAD_SIZE - static_cast<int>(RSVP_Left(tlvs)),
                   head.length - RSVP_PEER_HEAD_SIZE);
        return RSVP_ERR;
    }
    return hasMalformed ? uint32_t{RSVP_HAI_MALFORMED} : ret;
}
