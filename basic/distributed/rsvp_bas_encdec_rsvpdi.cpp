// Decoders of the TLVs between instances, for core/hello.
#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"

#include "basic/hello/rsvp_bas_gr.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"

uint32_t RSVP_HA_DecInsId(const RSVP_PEER_TLV_S *tlv, RSVP_DI_INSTANCE_ID_S *id, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, id, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [id](auto &io) {
        WIRE_U32(id->head);
        WIRE_U16(id->number);
        WIRE_SKIP(2);
        WIRE_U32(id->pid);
    });
    return RSVP_OK;
}

uint32_t RSVP_DecTlv_RsvpdiUpdateNbr(const RSVP_PEER_TLV_S *tlv, RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, update, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [update](auto &io) {
        WIRE_U32(update->key.localAddr);
        WIRE_U32(update->key.nbrAddr);
        WIRE_U32(update->nodeId);
    });
    return RSVP_OK;
}

uint32_t RSVP_DecTlv_NotifyGrAction(const RSVP_PEER_TLV_S *tlv, RSVP_GR_ACTION_NOTIFY_S *notify,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, notify, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [notify](auto &io) {
        WIRE_U32(notify->localAddr);
        WIRE_U32(notify->nbrAddr);
        WIRE_U8(notify->action);
        WIRE_U8(notify->flags);
    });
    return RSVP_OK;
}
