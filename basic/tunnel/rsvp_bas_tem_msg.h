// The numbers of the tunnel manager's protocol: message types, TLV types, and the operations of its reliable channel.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"

enum : uint8_t { // message types
    RSVP_TEM_REQUEST = 1,
    RSVP_TEM_REPORT = 2,
    RSVP_TEM_FRR_BIND = 3, // requests and their answers
    RSVP_TEM_FRR_UNBIND = 4,
    RSVP_TEM_TUNNEL_INFO = 5,
    RSVP_TEM_NULL = 6,
    RSVP_TEM_NOTIFY_SERVICE = 7,
    RSVP_TEM_REGISTER = 8,
    RSVP_TEM_SMOOTH_REQUEST = 9,
    RSVP_TEM_BATCH_BEGIN = 10,
    RSVP_TEM_BATCH_END = 11,
    RSVP_TEM_BATCH_UPDATE = 12,
    RSVP_TEM_VERIFY_REQUEST = 13,
    RSVP_TEM_SERVICE_NOTIFY = 14,
    RSVP_TEM_FRR_STATE = 18,
    RSVP_TEM_DIAG_REPORT = 19,
};
// Those that are answered by a message of the same type and number.
constexpr bool RSVP_IsTemControl(uint8_t msgType)
{
    return (msgType >= RSVP_TEM_REGISTER && msgType <= RSVP_TEM_BATCH_END) || msgType == RSVP_TEM_VERIFY_REQUEST;
}

enum : uint16_t { // TLV types
    TLV_TEM_RSVPI_INVALID = 0,
    TLV_TEM_RSVPI_SESSION_ATTR = 2,
    TEM_RSVPI_DSTE_BANDWIDTH = 3,
    TLV_TEM_RSVPI_ERO_HOP = 4,
    TLV_TEM_RSVPI_FAST_REROUTE = 5,
    TLV_TEM_RSVPI_RRO_HOP = 6, // in a request: record the route
    TLV_TEM_RSVPI_REQUEST_CREATE = 7,
    TLV_TEM_RSVPI_REQUEST_RESVTEAR = 8,
    TLV_TEM_RSVPI_REQUEST_PATHTEAR = 9,
    TLV_TEM_RSVPI_REQUEST_RESV = 10,
    TLV_TEM_RSVPI_P2P_REQUEST_PATHERR = 11,
    TLV_TEM_RSVPI_PATH_REPORT = 12,
    TLV_TEM_RSVPI_PATHERR_REPORT = 13,
    TLV_TEM_RSVPI_PATHTEAR_REPORT = 14,
    TLV_TEM_RSVPI_RESV_REPORT = 15,
    TLV_TEM_RSVPI_RESVERR_REPORT = 16,
    TLV_TEM_RSVPI_RESVTEAR_REPORT = 17,
    TLV_TEM_RSVPI_CONNECT_CONFIRM = 18,
    TLV_TEM_RSVPI_REQUEST_REGISTER = 19,
    TLV_TEM_RSVPI_BIND_AUTO = 20,
    TLV_TEM_RSVPI_BIND_EXISTING = 21,
    TLV_TEM_RSVPI_BIND_RESPONSE = 22,
    TLV_TEM_RSVPI_UNBIND = 23,
    TLV_TEM_RSVPI_BYPASS_INFO = 24,
    TLV_TEM_RSVPI_AUTO_LIMIT_END = 25,
    TEM_RSVPI_BYPASS_PROTECTED_INTERFACE = 26,
    TLV_TEM_RSVPI_EXCLUDE_ADDR = 27,
    TLV_TEM_RSVPI_BATCH_BEGIN_ACK = 29,
    TLV_TEM_RSVPI_BATCH_END = 30,
    TLV_TEM_RSVPI_BATCH_END_ACK = 31,
    TLV_TEM_RSVPI_BATCH_CREATE = 32,
    TLV_TEM_RSVPI_BATCH_PATH = 33,
    TLV_TEM_RSVPI_BATCH_RESV = 34,
    TLV_TEM_RSVPI_REQUEST_ACK = 36, // of a smooth or verification request
    TLV_TEM_RSVPI_MISORDER = 37,
    TLV_TEM_RSVPI_VERIFY_EVENT = 38,
    TLV_TEM_RSVPI_REQUEST_RESERVED = 41,
    TLV_TEM_RSVPI_ABNORMAL_DELETION = 42,
    TLV_TEM_RSVPI_BYPASS_SESSION = 43,
    TLV_TEM_RSVPI_SUB_GROUP = 44,
    TLV_TEM_RSVPI_S2L_SUB_LSP = 45,
    TLV_TEM_RSVPI_NOTIFY_REPORT = 47,
    TLV_TEM_RSVPI_LABEL_REQUEST = 48,
    TLV_TEM_RSVPI_PROTECTION = 49,
    TLV_TEM_RSVPI_POLICY = 50,
    TLV_TEM_RSVPI_POLICY_ATTR = 51,
    TLV_TEM_RSVPI_LOCAL_LABEL = 52, // in a report: the upstream label
    TLV_TEM_RSVPI_REMOTE_LABEL = 53,
    TLV_TEM_RSVPI_ADMIN_STATUS = 54,
    TLV_TEM_RSVPI_NOTIFY_REQUEST = 55,
    TLV_TEM_RSVPI_CTL_INFO = 56,
    TLV_TEM_RSVPI_EXCLUDE_BYPASS = 57,
    TLV_TEM_RSVPI_FRR_BANDWIDTH = 64,
    TLV_TEM_RSVPI_FRR_STATE = 65,
    TLV_TEM_RSVPI_SRLG = 66,
    TLV_TEM_RSVPI_GEN_ERO = 67,
    TLV_TEM_RSVPI_ERO_LABEL = 68,
    TLV_TEM_RSVPI_ERO_PATH_KEY = 69,
    TLV_TEM_RSVPI_SUGGESTED_LABEL = 70,
    TLV_TEM_RSVPI_BANDWIDTH_EXT = 71,
    TLV_TEM_RSVPI_PATH_CHECK = 72,
    TLV_TEM_RSVPI_XRO_HOP = 73,
    TLV_TEM_RSVPI_DIAG_REPORT = 74,
    TLV_TEM_RSVPI_SOCK_DIAG = 75,
    TLV_TEM_RSVPI_LSP_STATE = 76,
    TLV_TEM_RSVPI_DIAGNOSE_INFO = 77,
    TLV_TEM_RSVPI_TRAFFIC_OPER = 78,
    TLV_TEM_RSVPI_SERVICE_PRIORITY = 79,
    TLV_TEM_RSVPI_CONTROL = 80,           // never sent: names the operation of a control or null message
    TLV_TEM_RSVPI_FRR_CFG_BANDWIDTH = 81, // in a bind request: the bandwidth of an automatic bypass
};

inline constexpr uint32_t RSVP_TEM_OP_BATCH_UPDATE = RSVP_PeerOp(RSVP_TEM_BATCH_UPDATE, 0);

enum : uint32_t { // sequence types of the channel
    RSVP_TEM_SEQ_CONTROL = 1,
    RSVP_TEM_SEQ_BATCH_SENT = 2,
    RSVP_TEM_SEQ_SENT = 3,
    RSVP_TEM_SEQ_BATCH_RECEIVED = 4,
    RSVP_TEM_SEQ_RECEIVED = 5,
};
inline constexpr uint32_t RSVP_TEM_HINT_RECEIVED = 4; // a null message with this hint came from the tunnel manager

// Results of the codec, besides those of rsvp_result.h.
inline constexpr uint32_t RSVP_TEM_MALFORMED = 21;
inline constexpr uint32_t RSVP_TEM_TOO_SHORT = 104; // the buffer
inline constexpr uint32_t RSVP_TEM_NOTHING_TO_SEND = 250;

// Refuses a value with a line in the error category, as RSVP_FAIL does.
#define RSVP_TEM_REFUSE(...) ((void)RSVP_FAIL(__VA_ARGS__), RSVP_TEM_MALFORMED)

// The first word of a value, zero-filled when the value is shorter.
inline uint32_t RSVP_ReadTemWord(const RSVP_READER_S &value)
{
    uint32_t word;
    RSVP_ReadPadded(value, [&](auto &io) { WIRE_U32(word); });
    return word;
}

// A bandwidth TLV begins with one bit per class type; an entry for each bit follows.
inline constexpr uint8_t RSVP_TEM_CLASS_TYPES = 8;
void RSVP_WireTemClassTypeMask(auto &io, auto &mask)
{
    WIRE_U8(mask);
    WIRE_SKIP(3);
}
inline constexpr float RSVP_BYTES_PER_KBIT = 125; // the tunnel manager counts kbit/s, RSVP bytes per second
