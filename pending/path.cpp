// Neutral answers in place of Path processing.
#include "core/path/rsvp_cor_path_send.h"
#include "include/rsvp_pending.h"

uint32_t RSVP_SendPathMsgToNm(RSVP_PSB_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}
