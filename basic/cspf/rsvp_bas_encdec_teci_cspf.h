// The frame of the requests to path computation. A message is a header and one or more requests of one operation; each
// request is a sub-request TLV and a container, which holds the message's transaction number and the TLVs of the query.
#pragma once
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/peers/rsvp_bas_peer_msg.h"

inline constexpr uint32_t RSVP_TECI_NOT_ENCODED = 1000; // what the request is about has gone; the channel drops it
inline constexpr uint32_t RSVP_TECI_SUB_REQUEST_SIZE = 16;
inline constexpr uint32_t RSVP_TECI_FRAME_SIZE = RSVP_PEER_HEAD_SIZE + RSVP_TECI_SUB_REQUEST_SIZE;
inline constexpr uint32_t RSVP_TECI_PRIORITY_SIZE = 8;
inline constexpr uint32_t RSVP_TECI_MAX_MSG_SIZE = 0xFFFF;

#define RSVP_TECI_NO_ROOM_FMT "Buffer length not enough(Wanted:%d, but got:%d)"
#define RSVP_TECI_FIXED_NO_ROOM_FMT "Buffer length no enough(Wanted:%d, but got:%d)."

// A query as its log line names it.
#define RSVP_TECI_LSP_FMT(lineBreak)                                                                                   \
    "(Engress=0x%x, TunnelId=%u, TunnelExtId=0x%x, SenderAddr=0x%x, LspId=%u," lineBreak                               \
    "LeafAddr=0x%x, SubGroupId=0x%x, SubGroupOrigId=0x%x)"
#define RSVP_TECI_LSP_ARGS(key)                                                                                        \
    (key).destination, (key).tunnelId, (key).tunnelExtId, (key).sender, (key).lspId, (key).subLsp.leafDest,            \
        (key).subLsp.subGroupId, (key).subLsp.subGroupOrigId

// A request with the records that it names, looked up when it is packed.
struct RSVP_TECI_QUERY_S {
    const RSVP_TECI_USERDATA_S *request;
    const RSVP_PSB_S *psb;
    const RSVP_PSB_NBR_NODE_S *upNode; // detours; null when the request names none
    const RSVP_PSB_NBR_NODE_S *downNode;
    bool hasCandidates; // bypass check
};
// Fills in the request and its PSB, which has its LSP node and session. RSVP_TECI_NOT_ENCODED when that has gone.
uint32_t RSVP_FindTeciQuery(const RSVP_CHANNEL_MSG_S &msg, RSVP_TECI_QUERY_S *query, RSVP_LOCAL_DATA_S *local);

// The container of a query: what writes it, and the size that is announced for it.
struct RSVP_TECI_BODY_S {
    uint32_t (*write)(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);
    uint32_t size;
};
// As the first request of a message, or as a further one. Nothing is written when the announced size does not fit; a
// first request then asks the channel for a larger buffer. A route query is filled up to that size with zeros.
uint32_t RSVP_PackTeciMsg(const RSVP_CHANNEL_MSG_S &msg, const RSVP_TECI_QUERY_S &query, RSVP_TECI_BODY_S body,
                          RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PackTeciPart(const RSVP_CHANNEL_MSG_S &msg, const RSVP_TECI_QUERY_S &query, RSVP_TECI_BODY_S body,
                           RSVP_LOCAL_DATA_S *local);

void RSVP_WriteTeciSubRequest(RSVP_WRITER_S &out);
// A container that is being written, with the number of the message in hand.
struct RSVP_TECI_CONTAINER_S : RSVP_PEER_SCOPE_S {
    RSVP_TECI_CONTAINER_S(RSVP_WRITER_S &io, uint16_t type, const RSVP_LOCAL_DATA_S *local);
};

extern const uint32_t g_RsvpComputePriTable[RSVP_CSPF_SERVICE_RRO_REORDER + 1]; // by service; 1 is served first
void RSVP_EncCSPFCompPriorityTlv(RSVP_WRITER_S &out, uint32_t service, RSVP_LOCAL_DATA_S *local);

void RSVP_EncTlvP2pKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key);
// This router is the sender of the bypass tunnel that is asked about.
void RSVP_EncTlvP2pKeyForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local);

// The withdrawal of a route query. It needs the key alone, in a form of its own.
uint32_t RSVP_EncCspfDelQueryRouteMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncCspfDelQueryRouteTlv(RSVP_WRITER_S &out, const RSVP_TECI_USERDATA_S &request,
                                      RSVP_LOCAL_DATA_S *local);
void RSVP_EncCspfP2PLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local);
