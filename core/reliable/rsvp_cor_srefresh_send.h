// Summary refresh of the state that this router sends (RFC 2961 section 5), and its switch.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// Whether both ends speak it. 'nbr' may be null.
bool RSVP_IsSrefreshUsable(const RSVP_NBR_S *nbr, const RSVP_LOCAL_DATA_S *local);

// Identifiers

// Gives a Path or Resv the identifier of its send cache, which gets one if it has none.
uint32_t RSVP_CreateMsgIdForSrfMsg(RSVP_PKT_INFO_S *pkt, RSVP_CACHE_S *cache, RSVP_NBR_S *nbr,
                                   RSVP_LOCAL_DATA_S *local);
// That of the session's first Resv towards the hop that has one; null without.
RSVP_MSGID_ENTRY_S *RSVP_GetSessionMsgIdBySpecificHop(uint32_t hopAddr, uint32_t localAddr,
                                                      const RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
// Counts a repeated send. After four without an Ack the identifier counts as acknowledged.
void RSVP_ProcSrfMsgAsAcked(RSVP_MSGID_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);

// A neighbour's timer starts its job once per refresh period.

uint32_t RSVP_StartSrefreshTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSrefreshTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartSefreshBkgdJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
RSVP_JOB_CB_S *RSVP_FindSrefreshBkgdJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSrefresh(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// Its runs, with summary refresh and without.
uint32_t RSVP_BkgdSrefresh(const RSVP_NBR_S *nbr, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdDelSrefresh(const RSVP_NBR_S *nbr, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// One Srefresh. 'list' stays the caller's. The second sends what has been encoded into the packet buffer.
uint32_t RSVP_CreateSrefreshMsg(const RSVP_NBR_S *nbr, RSVP_MSGID_LIST_NODE_S *list, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendSrefreshMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// The switch. While it is on, the core hands over all state once a day.

uint32_t RSVP_CfgGlobalSrefresh(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EnableSrefresh(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DisableSrefresh(RSVP_LOCAL_DATA_S *local);
