// Everything that passes between the core and the neighbour side. The two may live in different instances, so each
// operation here finds the instance that must act: this one is called at once, another one is sent a message.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_trans.h"

// The core to the neighbour side

extern const uint32_t g_aenRsvpCore2NmDiTransMsgDirectionDef[RSVP_TRANS_TYPES];

// Zeroes and fills 'trans' for an encoded packet, which begins with its IP header. 'node' may be null, except for the
// RSVP_TRANS_DETOUR_ types. The result carries no leaf: a Path needs RSVP_SetTransLeaf afterwards.
uint32_t RSVP_DI_CoreBuildTransMsgTemplate(RSVP_DI_TRANS_MSG_S *trans, const RSVP_PSB_S *psb,
                                           const RSVP_PSB_NBR_NODE_S *node, uint8_t *packet, uint32_t transType,
                                           uint16_t length, RSVP_LOCAL_DATA_S *local);
// Names the S2L destination of a Path or path send-cache update; the session's destination for point-to-point.
void RSVP_SetTransLeaf(RSVP_DI_TRANS_MSG_S *trans, uint32_t leafDest, RSVP_LOCAL_DATA_S *local);
// RSVP_TRANS_UNCHANGED for a Resv that equals the one sent last: nothing was sent, and nothing failed.
uint32_t RSVP_SendTransMsgToNm(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

// Asks the neighbour side to drop a cache. 'type' is an RSVP_CACHE_ type, not resv receive. A null 'node' selects the
// PSB's own hop, a null 'inSubGroup' its own sender.
uint32_t RSVP_SendRemoveCacheToNm(uint32_t type, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node,
                                  const RSVP_IN_SUBGROUP_S *inSubGroup, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendRemovePathRecvCacheToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// RSVP_ROLE_MAIN_XC, RSVP_ROLE_DETOUR_XC or RSVP_ROLE_MAIN.
uint32_t RSVP_GetNbrRoleByFrrRole(uint32_t frrRole, RSVP_LOCAL_DATA_S *local);

// Tells the neighbour side in instance 'nmPid' that the core has taken the message that came with 'cacheCounter'.
// 'kind' is RSVP_STATE_PATH or RSVP_STATE_RESV.
uint32_t RSVP_DI_SendNotifyRsp(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t cacheCounter,
                               uint32_t nmPid, RSVP_LOCAL_DATA_S *local);
// Has the neighbour side hand the next refresh of the Path to the core, as if that had not taken it yet.
uint32_t RSVP_DI_ReopenPath(const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t nmPid, RSVP_LOCAL_DATA_S *local);
// Has the Path of a path receive cache handed to the core once more, as a new one.
uint32_t RSVP_DI_ReplayPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// The neighbour side to the core

uint32_t RSVP_SendTransMsgToCore(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
// Of a detour, or of an LSP that asks for some.
bool RSVP_IsPathOfOneToOneBackup(const RSVP_COMM_MSG_S &msg);
// The instance whose core handles a received Path or PathTear.
uint32_t RSVP_DI_LocateCoreInstance(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// Reports that the state of 'kind' from the neighbour has timed out.
uint32_t RSVP_DI_SendTimeOut(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_NBR_KEY_S *nbrKey,
                             uint32_t corePid, RSVP_LOCAL_DATA_S *local);

// Both sides

// Whether instance 'pid' is this one. A GMPLS LSP whose instance is unknown stays here.
bool RSVP_DI_IsHandledHere(uint32_t pid, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the instance is registered and has its channel.
uint32_t RSVP_CheckDiRsvpStatus(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
// 1 when the smoothing with every instance has ended, also that of this one with itself; the second also while they
// only age.
uint32_t RSVP_CheckIsDiSmoothFinished(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckIsDiSmoothFinishedOrAging(RSVP_LOCAL_DATA_S *local);
