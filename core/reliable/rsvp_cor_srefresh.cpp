// Message identifiers (RFC 2961 section 4).
#include "core/reliable/rsvp_cor_srefresh.h"

#include "basic/model/rsvp_bas_data_srefresh.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_srefresh.h"

static constexpr RSVP_SOURCE_S kSource{1092, "rsvp_cor_srefresh"};

uint32_t RSVP_CheckMsgId(const RSVP_MSGID_ENTRY_S *stored, const RSVP_MESSAGE_ID_S *received, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({stored, received, local}))
        return RSVP_ERR;
    if (stored->epoch != received->epoch)
        return RSVP_OK;
    const int32_t order = RSVP_CompareMsgId(&stored->msgId, &received->id);
    if (order > 0)
        return RSVP_FAIL("Discard out of order message, (LocalMsgId=0x%x, RecvMsgId=0x%x, Epoch=0x%x)", stored->msgId,
                         received->id, received->epoch);
    if (order < 0)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_SREFRESH, "Msgid Equal, (MsgId=0x%x, Epoch=0x%x).", received->id, received->epoch);
    return RSVP_EXISTS;
}
