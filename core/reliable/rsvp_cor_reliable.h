// Reliable delivery: acknowledgements and retransmission.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_RetransTreeDestroy(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_StartReTranIdTimer(RSVP_RETRAN_ID_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
// Forgets the waiting messages of every identifier that was sent to the neighbour.
void RSVP_DeleteSrefreshRetransNode(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

// Gives a packet that is to be sent its message identifier, if it needs one. 'nbr' and 'cache' may be null.
void RSVP_CheckIsNeedCreateMsgId(RSVP_PKT_INFO_S *pkt, RSVP_NBR_S *nbr, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgGlobalReliable(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
