// PathTear messages on the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcPathTearMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransPathTearMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

// Judges a decoded PathTear by the path receive cache that it names, and tells its core instance.
// RSVP_NM_NOT_FROM_PHOP for a tear from anywhere but the previous hop, RSVP_ERR for one that is out of order.
inline constexpr uint32_t RSVP_NM_NOT_FROM_PHOP = 8;
uint32_t RSVP_ProcMsgIdWithCache(const RSVP_PKT_INFO_S *pkt, const RSVP_COMM_MSG_S *msg, uint32_t *corePid,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendPathTearMsgToCore(const RSVP_S2L_LEAF_KEY_S *key, uint32_t corePid, const RSVP_PKT_INFO_S *pkt,
                                    RSVP_LOCAL_DATA_S *local);
// A PLR may still repeat its tear over the bypass when the LSP has long been signalled again without one.
bool RSVP_NmIsOlderThanLsp(const RSVP_COMM_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
