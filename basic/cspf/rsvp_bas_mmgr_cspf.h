// The reliable channel to path computation.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

enum : uint32_t { // operations
    RSVP_TECI_QUERY_ROUTE = 1,
    RSVP_TECI_QUERY_HOP = 2,
    RSVP_TECI_DELETE_QUERY_ROUTE = 13,
};
enum : uint32_t { // services
    RSVP_CSPF_SERVICE_WITHDRAW = 0,
    RSVP_CSPF_SERVICE_BYPASS_CHECK = 1,
    RSVP_CSPF_SERVICE_NODE_ID = 2,
    RSVP_CSPF_SERVICE_ROUTE = 3,
    RSVP_CSPF_SERVICE_TEDB_VERSION = 4,
    RSVP_CSPF_SERVICE_NP_IN_USE = 5, // is the node protection in use?
    RSVP_CSPF_SERVICE_FRR_UPGRADE = 6,
    RSVP_CSPF_SERVICE_DETOUR_PATH = 7,
    RSVP_CSPF_SERVICE_DETOUR_MP = 8,
    RSVP_CSPF_SERVICE_DETOUR_FINAL_PATH = 9,
    RSVP_CSPF_SERVICE_RRO_REORDER = 10,
};
// One queued request; it never goes on the wire.
struct RSVP_TECI_USERDATA_S {
    uint32_t service;    // RSVP_CSPF_SERVICE_
    uint8_t protectType; // RSVP_PROTECT_ that a detour or an upgrade is computed for
    RSVP_PSB_S *psb;     // that asked; not owned, and perhaps gone: look it up by the key
    RSVP_S2L_LEAF_KEY_S key;
    RSVP_NBR_KEY_S upKey;   // upstream node of a detour; the neighbour whose node identifier is asked for
    RSVP_NBR_KEY_S downKey; // downstream node of a detour's final path
};

uint32_t RSVP_CreateCspfReliabilityInstance(RSVP_LOCAL_DATA_S *local);

// Queues a copy of the request. Its bytes are written when it is sent, from what the PSB holds then. RSVP_NO_MEMORY
// without a channel or an entry; any other failure is the channel's refusal. Logs nothing.
uint32_t RSVP_QueueCspfRequest(uint32_t operation, const RSVP_TECI_USERDATA_S &request, RSVP_LOCAL_DATA_S *local);
// A copy that belongs to the channel, to name queued requests with; null without a channel or without memory.
RSVP_TECI_USERDATA_S *RSVP_NewCspfEntry(const RSVP_TECI_USERDATA_S &request, RSVP_LOCAL_DATA_S *local);
// Asks for the version of the TE database; nothing on the slave.
uint32_t RSVP_QueryTEDBVersion(RSVP_LOCAL_DATA_S *local);

// The PSB that asked; null when it has gone, also when another one has taken its key.
RSVP_PSB_S *RSVP_GetPsbFromTeciUserdata(const RSVP_TECI_USERDATA_S *request, RSVP_LOCAL_DATA_S *local);

// The order of requests. Session C-Type and sender take no part, and no two withdrawals are equal.
int32_t RSVP_CspfUserdataCompare(MmgrInst *inst, const void *a, const void *b);
int32_t RSVP_CompareUserdata(const RSVP_TECI_USERDATA_S *a, const RSVP_TECI_USERDATA_S *b); // of one service, for PSBs
int32_t RSVP_CompareDetourFinalPathUserdata(const RSVP_TECI_USERDATA_S *a, const RSVP_TECI_USERDATA_S *b);

// Further callbacks of the channel
uint32_t RSVP_MsgUniteForCspf(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                              RSVP_LOCAL_DATA_S *local);
void RSVP_CspfMmgrMsgFreeproc(MmgrInst *inst, uint32_t op, void *data, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MsgPackForCspf(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *buffer, uint32_t size,
                             uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MsgPackForCspfExt(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local); // what is no query
uint32_t RSVP_TlvPackForCspf(MmgrInst *inst, uint32_t op, void *data, uint32_t number, uint8_t *position, uint32_t room,
                             uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsNeedResendForCspf(MmgrInst *inst, uint32_t op, void *data, uint32_t *intervalMs,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetSeqTypeByOperTypeForCspf(MmgrInst *inst, uint32_t op, const uint32_t *hint, uint32_t *type,
                                          uint32_t *marked, RSVP_LOCAL_DATA_S *local);
