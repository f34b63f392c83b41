// What goes to another instance of the router. The answer is RSVP_ERR, and nothing is queued, unless it is registered.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_GR_ACTION_NOTIFY_S;
struct RSVP_RESV_SEND_KEY_S;

// What the two sides tell each other when they live in different instances; see rsvp_cor_di_trans.h.
uint32_t RSVP_SendCoreTransMsgTommgr(const RSVP_DI_TRANS_MSG_S *trans, uint32_t nmPid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendNmTransMsgTommgr(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendNotifyProtoTommgr(const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t kind, uint32_t nmPid,
                                    uint32_t cacheCounter, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendRemoveCacheTommgr(uint32_t type, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr,
                                    const RSVP_RESV_SEND_KEY_S *resvSendKey, uint32_t nmPid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendTimeOutTommgr(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_NBR_KEY_S *nbrKey,
                                uint32_t corePid, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_SendGrActionNotifyMsgTommgr(const RSVP_GR_ACTION_NOTIFY_S *notify, uint32_t pid,
                                          RSVP_LOCAL_DATA_S *local);

// Bytes of the entry that carries a message for the neighbour side.
uint32_t RSVP_GetCoreToNmTransMsgLen(uint32_t *size, const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
