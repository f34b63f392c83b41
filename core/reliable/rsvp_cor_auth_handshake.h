// The integrity handshake (RFC 2747 4.3). 'isRemote': the neighbour is more than one hop away.
#pragma once
#include "include/rsvp_fwd.h"

// Challenging. The first does both of the next, unless a Challenge is outstanding.
void RSVP_StartHandshake(RSVP_NBR_S *nbr, const RSVP_CFG_AUTH_S *auth, bool isRemote, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmFormAndSendChallengeMsg(RSVP_NBR_S *nbr, const RSVP_CFG_AUTH_S *auth, bool isRemote,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartICCleanupTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessICCleanupTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcResponseMsg(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);

// Being challenged. The second answers the Challenge that the receive state has kept.
uint32_t RSVP_NmProcChallengeMsg(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmFormAndSendRespMsg(const RSVP_NBR_S *nbr, bool isRemote, RSVP_LOCAL_DATA_S *local);

// Sends what has been encoded into the packet buffer.
uint32_t RSVP_SendAuthPktMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// The neighbour's node identifier is known now, or known to be missing: sends what has waited for it.
void RSVP_ContinueAuthProcess(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
