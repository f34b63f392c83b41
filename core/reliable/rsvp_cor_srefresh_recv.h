// A received Srefresh (RFC 2961 5.3 and 5.4).
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_slist.h"

uint32_t RSVP_NmProcSrefreshMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Refreshes the state of each known identifier, and answers the others with NACKs.
uint32_t RSVP_ProcessMsgIdList(const RSVP_PKT_INFO_S *pkt, const RSVP_SLIST_S<RSVP_MSGID_LIST_NODE_S> *lists,
                               RSVP_LOCAL_DATA_S *local);
// 'entry' is one that 'nbr' has sent. It may be gone afterwards; the caller holds the neighbour.
uint32_t RSVP_RefreshOneMsgId(RSVP_MSGID_ENTRY_S *entry, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
