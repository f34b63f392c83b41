// Small steps that the files of Path processing share: copies of objects between a message and what is kept of it, and
// the record of a refusal.
#pragma once
#include "include/rsvp_result.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_route.h"

// An S2L sub-LSP in a log line, from its leaf key.
#define RSVP_LEAF_ID_FMT RSVP_LSP_ID_FMT ", leaf addr:0x%x"
#define RSVP_LEAF_ID_ARGS(key) RSVP_LSP_ID_ARGS(key), (key).subLsp.leafDest

// The key that a Path gives its S2L sub-LSP; 's2l' may be null.
RSVP_S2L_LEAF_KEY_S RSVP_LeafKeyOfPath(const RSVP_COMM_MSG_S *path, const RSVP_S2L_DESC_NODE_S *s2l,
                                       RSVP_LOCAL_DATA_S *local);
// This router's address and the previous hop's.
inline RSVP_NBR_KEY_S RSVP_UpNbrKeyOfPath(const RSVP_COMM_MSG_S *path)
{
    return {path->inIfAddr, path->path.hop.address};
}
uint32_t RSVP_UpstreamLabelOfPath(const RSVP_COMM_MSG_S *path); // RSVP_NONE without the object
// Then the previous hop has lost the GMPLS LSP and sets it up anew, and so does this router.
bool RSVP_HasOtherUpstreamLabel(const RSVP_COMM_MSG_S *path, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// 'to' has room for the name of 'from'.
void RSVP_CopySessionAttr(RSVP_SESSION_ATTR_S *to, const RSVP_SESSION_ATTR_S *from);
// '*kept' becomes the Path's SESSION_ATTRIBUTE, or the default when it has none. The old one stands when memory is
// short.
uint32_t RSVP_ReplaceSessionAttr(RSVP_SESSION_ATTR_S **kept, const RSVP_COMM_MSG_S *path, RSVP_LOCAL_DATA_S *local);
// The same for the XRO of a PSB, with its mark. 'xro' may be null.
uint32_t RSVP_ReplacePsbXro(RSVP_PSB_S *psb, const RSVP_XRO_INFO_S *xro, RSVP_LOCAL_DATA_S *local);
// The private objects of a Path that creates a PSB or a detour
void RSVP_FillPathCheckInPsb(const RSVP_COMM_MSG_S *path, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_FillLspTypeInPsb(const RSVP_COMM_MSG_S *path, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Keeps the Send_TTL of a Path as both TTLs. True when they differ from those kept, or in the Path from each other.
bool RSVP_UpdateTtls(uint8_t *sendTtl, uint8_t *ipTtl, const RSVP_COMM_MSG_S *path);

// Keeps the MTU of a Path's ADSPEC, when it has one. True when it differs.
bool RSVP_UpdatePathMtu(uint32_t *mtu, const RSVP_COMM_MSG_S *path);
// Keeps an optional object in a record that is allocated on first use.
template <class Record> uint32_t RSVP_KeepRecord(Record **kept, const Record &received, RSVP_LOCAL_DATA_S *local)
{
    if (!*kept)
        *kept = RSVP_New<Record>(RSVP_MEM_SIGNAL, local);
    if (!*kept)
        return RSVP_NO_MEMORY;
    **kept = received;
    return RSVP_OK;
}

// Appends a descriptor to a message that is being formed; null when memory is short.
RSVP_S2L_DESC_NODE_S *RSVP_AppendS2L(RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList, uint32_t destination,
                                     RSVP_LOCAL_DATA_S *local);
// RSVP_HOP and the headers of a Path or PathTear that the PSB sends downstream.
void RSVP_AddressDownstream(RSVP_COMM_MSG_S *msg, RSVP_HOP_S *hop, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// A message of a repaired LSP is sent into the bypass tunnel.
void RSVP_MarkTransForBypass(RSVP_DI_TRANS_MSG_S *trans, const RSVP_PSB_S *psb);

// A time stamp of the performance test, for a message.
void RSVP_PerfLogMsg(const char *event, const RSVP_SESSION_KEY_S &session, uint16_t lspId, RSVP_LOCAL_DATA_S *local);
// Records a last error with its text, which is cut to what the record holds. Returns RSVP_ERR.
[[gnu::format(printf, 5, 6)]] uint32_t RSVP_RecordPathFault(uint32_t lastError, uint32_t ifIndex,
                                                            const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local,
                                                            const char *format, ...);
