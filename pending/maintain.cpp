// Neutral answers in place of logs, alarms, last errors and inspection.
#include "basic/maintain/rsvp_bas_maintain_errpkt.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_RecordErrorPacket(uint32_t, uint32_t, uint32_t, uint32_t, const uint8_t *, uint32_t,
                                         RSVP_LOCAL_DATA_S *)
{
    // nobody keeps them yet
}
