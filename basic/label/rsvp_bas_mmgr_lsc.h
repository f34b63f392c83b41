// Requests to the label switching controller (LSC), which owns labels, cross-connects and bandwidth. A request is a
// small entry on the reliable channel (rsvp_bas_mmgr_lsc_channel); its bytes are written when the channel can send.
// Except for the registration, nothing is queued while the LSC is not ready. Each sender returns 0 when it queued.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_lsp.h"

struct RSVP_LSCI_EVENT_KEY_S;

enum : uint32_t { // operations of the channel: a message type, or type << 16 | first TLV, with bit 31 for a response
    RSVP_LSC_REGISTER = 2,
    RSVP_LSC_RESERVE = 3,
    RSVP_LSC_CONNECT = 4,
    RSVP_LSC_RELEASE = 5, // of the RSVP_XC_ parts
    RSVP_LSC_FRR = 6,     // with one of the RSVP_LSC_FRR_ below; queued as RSVP_LscFrrOp()
    RSVP_LSC_PREEMPT = 7, // only received
    RSVP_LSC_UPDATE = 9,
    RSVP_LSC_DELETE_LEAF = 10,
    RSVP_LSC_SMOOTH_REQUEST = 11, // these two are RSVP's answers
    RSVP_LSC_BATCH_REQUEST = 12,
    RSVP_LSC_BATCH_BEGIN = 13,
    RSVP_LSC_BATCH_END = 14,
    RSVP_LSC_BATCH_UPDATE = 15,
    RSVP_LSC_NULL = 20,
    RSVP_LSC_MISORDER = 0x13003B,
    RSVP_LSC_REGISTER_ERROR = 0x13003F,
    RSVP_LSC_TRACK_SOURCE = 0x1300BC,
    RSVP_LSC_REGISTER_ACK = 0x80020000,
    RSVP_LSC_LSP_ERROR_ACK = 0x8013002D,
    RSVP_LSC_MISORDER_ACK = 0x8013003B,
    RSVP_LSC_BATCH_MISORDER_ACK = 0xC013003B,
    RSVP_LSC_REGISTER_ERROR_ACK = 0x8013003F,
    RSVP_LSC_TOKEN_EXCEED_ACK = 0x80130095,
    RSVP_LSC_TRACK_SOURCE_ACK = 0x801300BC,
    RSVP_LSC_NULL_ACK = 0x80140000,
};
enum : uint8_t { // what a fast-reroute request asks for
    RSVP_LSC_FRR_BIND = 1,
    RSVP_LSC_FRR_UNBIND = 2,
    RSVP_LSC_FRR_SWITCH = 3,        // traffic onto the bypass
    RSVP_LSC_FRR_UPDATE = 4,        // another binding; in a batch: bound and not in use
    RSVP_LSC_FRR_REVERT = 5,        // traffic back from the bypass, which stays bound
    RSVP_LSC_FRR_PARTLY_IN_USE = 6, // batches only: not every PSB of the P2MP out-branch has switched
};
constexpr uint32_t RSVP_LscFrrOp(uint8_t frrRequest)
{
    return RSVP_LSC_FRR << 16 | frrRequest;
}
enum : uint32_t { // kinds of an update
    RSVP_LSC_UPDATE_PLAIN = 0,
    RSVP_LSC_UPDATE_BY_OTHER_PSB = 1, // the PSB is being deleted: another one of its out-branch carries the update
    RSVP_LSC_UPDATE_TRAFFIC_OPER = 2, // the in-segment is sent as well
};
enum : uint32_t {             // sequence types of the channel
    RSVP_LSC_SEQ_REQUEST = 1, // what is answered
    RSVP_LSC_SEQ_BATCH = 2,
    RSVP_LSC_SEQ_REALTIME = 3, // what is not answered
    RSVP_LSC_SEQ_RECEIVED = 4,
};

enum : uint32_t { // first word of every entry
    RSVP_LSCI_KEY_CONTROL = 0,
    RSVP_LSCI_KEY_LSP = 1,
    RSVP_LSCI_KEY_BATCH = 2,
    RSVP_LSCI_KEY_TRACK_SOURCE = 4,
};
// The entry of a request, a control message or a response. That of a release, a delete or a revert is followed by its
// encoded TLV, since the PSB may be gone by the time it is sent.
struct RSVP_LSCI_USERDATA_S {
    uint32_t keyKind;
    uint32_t transNo; // responses: of the LSC's message
    RSVP_S2L_LEAF_KEY_S leafKey;
    uint32_t xcIndex;                   // 0 for the main cross-connect, else that of a detour
    RSVP_NBR_KEY_S nbrKey;              // downstream; 0 at the egress
    RSVP_OUT_BRANCH_KEY_S outBranchKey; // updates
    uint16_t usXcFlag;                  // releases: RSVP_XC_
    uint16_t result;                    // answers to a smooth or batch request
    uint16_t bodyLength;                // of the TLV that follows
    uint8_t frrRequest;                 // RSVP_LSC_FRR_
    uint8_t updateKind;                 // RSVP_LSC_UPDATE_
};
inline const uint8_t *RSVP_LsciStoredTlv(const RSVP_LSCI_USERDATA_S *entry)
{
    return static_cast<const uint8_t *>(static_cast<const void *>(entry + 1));
}
// The entry of RSVP_LSC_BATCH_UPDATE. With nothing but its kind set it begins at the first PSB.
struct RSVP_LSCI_BATCH_S {
    uint32_t keyKind;           // RSVP_LSCI_KEY_BATCH
    RSVP_S2L_LEAF_KEY_S resume; // the next message begins with this PSB, or the next one after it
    bool isMoreToSend;
};
// How the entries of track source begin.
struct RSVP_LSCI_TRACK_SOURCE_KEY_S {
    uint32_t keyKind; // RSVP_LSCI_KEY_TRACK_SOURCE
    uint32_t transNo; // acknowledgements: of the LSC's message
    uint32_t inLabel;
};

bool RSVP_IsLscReady(const RSVP_LOCAL_DATA_S *local); // the channel exists and the registration was accepted

// 'request' is RSVP_LSC_RESERVE, _CONNECT, _RELEASE, _FRR or _DELETE_LEAF. 'downNode' names the hop; null at the
// egress.
uint32_t RSVP_SendLscMsgTommgr(RSVP_PSB_S *psb, uint32_t request, uint16_t xcFlags, uint8_t frrRequest,
                               uint32_t xcIndex, const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_LsciSendUpdateMsgTommgr(RSVP_PSB_S *psb, uint32_t updateKind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_LsciSendUpdateDetourLspMsgTommgr(RSVP_PSB_S *psb, uint32_t xcIndex, const RSVP_PSB_NBR_NODE_S *downNode,
                                               RSVP_LOCAL_DATA_S *local);
// The same for the backup of the LSP when its node is about to be deleted: encoded at once.
uint32_t RSVP_LsciSendLastDetourUpdate(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_RegisterToLsc(RSVP_LOCAL_DATA_S *local);
// 'operation' is RSVP_LSC_BATCH_BEGIN or RSVP_LSC_BATCH_END.
uint32_t RSVP_LsciSendBatchCtrlTommgr(uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_ClearLscSmoothCtlMsg(RSVP_LOCAL_DATA_S *local); // withdraws both
// 'operation' is RSVP_LSC_SMOOTH_REQUEST or RSVP_LSC_BATCH_REQUEST; 'transNo' is that of the LSC's request.
uint32_t RSVP_SendLscRspMsgTommgr(uint32_t operation, uint16_t result, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
// 'seqType' is RSVP_LSC_SEQ_BATCH or RSVP_LSC_SEQ_REALTIME.
void RSVP_LsciSendNotifyMisorderAck(uint32_t seqType, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
// One acknowledgement for a whole event, with the last LSP that it named.
void RSVP_LsciSendNotifyLspErrorAck(const RSVP_LSCI_EVENT_KEY_S &key, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
void RSVP_LsciSendNotifyTokenExceedAck(const RSVP_LSCI_EVENT_KEY_S &key, uint32_t transNo, RSVP_LOCAL_DATA_S *local);

// 0 when a request with this number waited for the answer; it is then no longer repeated. 'psb' is needed for a
// reservation and a connection only.
uint32_t RSVP_VerificationLsciTrans(uint32_t operation, const RSVP_PSB_S *psb, uint32_t transNo,
                                    RSVP_LOCAL_DATA_S *local);

// What the release of a P2MP PSB may take away of its out-branch: 1 only the bandwidth, 1 only the label.
uint32_t RSVP_JudgeWhetherReleaseOutBwOnly(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_JudgeWhetherOutlabelOnlyInOutbranch(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
