// The numbers of the RSVP wire format: message types, object classes and C-Types, and the set in which records keep
// which objects they hold. Published in RFC 2205, 2210, 2747, 2961, 3209, 3473, 4090, 4124, 4420, 4875, 5063 and 6003;
// classes that no RFC names are this system's own.
#pragma once
#include <cstdint>

enum : uint8_t { // message types
    RSVP_MSG_PATH = 1,
    RSVP_MSG_RESV = 2,
    RSVP_MSG_PATHERR = 3,
    RSVP_MSG_RESVERR = 4,
    RSVP_MSG_PATHTEAR = 5,
    RSVP_MSG_RESVTEAR = 6,
    RSVP_MSG_RESVCONF = 7,
    RSVP_MSG_BUNDLE = 12, // only received
    RSVP_MSG_ACK = 13,
    RSVP_MSG_SREFRESH = 15,
    RSVP_MSG_HELLO = 20,
    RSVP_MSG_NOTIFY = 21, // only received
    RSVP_MSG_CHALLENGE = 25,
    RSVP_MSG_RESPONSE = 26,
    RSVP_MSG_RECOVERY_PATH = 30,
    RSVP_MSG_BATCH_PATH = 255, // never on the wire: a Path of a tunnel-manager batch update until the queue stamps it
};

enum : uint8_t { // object classes
    RSVP_CLASS_NULL = 0,
    RSVP_CLASS_SESSION = 1,
    RSVP_CLASS_HOP = 3,
    RSVP_CLASS_INTEGRITY = 4,
    RSVP_CLASS_TIME_VALUES = 5,
    RSVP_CLASS_ERROR_SPEC = 6,
    RSVP_CLASS_SCOPE = 7,
    RSVP_CLASS_STYLE = 8,
    RSVP_CLASS_FLOWSPEC = 9,
    RSVP_CLASS_FILTER_SPEC = 10,
    RSVP_CLASS_SENDER_TEMPLATE = 11,
    RSVP_CLASS_SENDER_TSPEC = 12,
    RSVP_CLASS_ADSPEC = 13,
    RSVP_CLASS_POLICY_DATA = 14,
    RSVP_CLASS_RESV_CONFIRM = 15,
    RSVP_CLASS_LABEL = 16,
    RSVP_CLASS_LABEL_REQUEST = 19,
    RSVP_CLASS_ERO = 20,
    RSVP_CLASS_RRO = 21,
    RSVP_CLASS_HELLO = 22,
    RSVP_CLASS_MESSAGE_ID = 23,
    RSVP_CLASS_MESSAGE_ID_ACK = 24,
    RSVP_CLASS_MESSAGE_ID_LIST = 25,
    RSVP_CLASS_RECOVERY_LABEL = 34,
    RSVP_CLASS_UPSTREAM_LABEL = 35,
    RSVP_CLASS_PROTECTION = 37,
    RSVP_CLASS_S2L_SUB_LSP = 50,
    RSVP_CLASS_DETOUR = 63,
    RSVP_CLASS_CHALLENGE = 64,
    RSVP_CLASS_DIFFSERV = 65,
    RSVP_CLASS_CLASSTYPE = 66,
    RSVP_CLASS_EXT_CLASSTYPE = 124,
    RSVP_CLASS_SUGGESTED_LABEL = 129,
    RSVP_CLASS_LABEL_SET = 130, // acceptable labels
    RSVP_CLASS_RESTART_CAP = 131,
    RSVP_CLASS_CAPABILITY = 132,
    RSVP_CLASS_NBR_INFO = 191, // own: neighbour information of the track-source function
    RSVP_CLASS_NOTIFY_REQUEST = 195,
    RSVP_CLASS_ADMIN_STATUS = 196,
    RSVP_CLASS_LSP_ATTRIBUTES = 197,
    RSVP_CLASS_LSP_TYPE = 199, // own
    RSVP_CLASS_SERO = 200,
    RSVP_CLASS_SRRO = 201,
    RSVP_CLASS_FAST_REROUTE = 205,
    RSVP_CLASS_SESSION_ATTRIBUTE = 207,
    RSVP_CLASS_XRO = 232,
    RSVP_CLASS_DOWN_REASON = 252, // own
    RSVP_CLASS_PATH_CHECK = 254,  // own: BFD path check
    RSVP_CLASS_PRIVATE = 255,     // own: told apart by C-Type
};

enum : uint8_t { // C-Types; those of sessions and senders stand in rsvp_type_key.h, the plain IPv4 or only form is 1
    RSVP_CTYPE_IPV4 = 1,
    RSVP_HOP_IF_ID = 3,             // RSVP_HOP with an interface TLV
    RSVP_TSPEC_INTSERV = 2,         // SENDER_TSPEC, FLOWSPEC and ADSPEC: integrated services
    RSVP_TSPEC_ETHERNET = 6,        // SENDER_TSPEC and FLOWSPEC
    RSVP_LABEL_MPLS = 1,            // 20 bits
    RSVP_LABEL_GENERALIZED = 2,     // LABEL and UPSTREAM_LABEL
    RSVP_LABEL_REQUEST_PLAIN = 1,   // without label range
    RSVP_LABEL_REQUEST_ATM = 2,
    RSVP_LABEL_REQUEST_FRAME_RELAY = 3,
    RSVP_LABEL_REQUEST_GMPLS = 4,
    RSVP_HELLO_REQUEST = 1,
    RSVP_HELLO_ACK = 2,
    RSVP_MESSAGE_ID_ACK = 1,
    RSVP_MESSAGE_ID_NACK = 2,
    RSVP_SECONDARY_ROUTE = 2,       // SERO and SRRO
    RSVP_DETOUR_IPV4 = 7,
    RSVP_ATTRIBUTE_AFFINITY = 1,    // SESSION_ATTRIBUTE with resource affinities
    RSVP_ATTRIBUTE_PLAIN = 7,
    RSVP_NBR_INFO_CTYPE = 191,
    RSVP_DOWN_REASON_CTYPE = 197,
    RSVP_LSP_TYPE_CTYPE = 199,
    RSVP_PRIVATE_LSP_TYPE = 253,    // class 255: LSP type, compatible form
    RSVP_PRIVATE_TRAFFIC_OPER = 254, // class 255: P2MP traffic operation
    RSVP_PRIVATE_ORLU = 255,        // class 255: ORLU ability in a Path, diagnose information in a PathTear
};

enum : uint8_t { // types of route subobjects; in an explicit route 0x80 is added for a loose hop
    RSVP_SUBOBJ_IPV4 = 1,
    RSVP_SUBOBJ_LABEL = 3,
    RSVP_SUBOBJ_SRLG = 34,
    RSVP_SUBOBJ_PATH_KEY = 64,
    RSVP_SUBOBJ_LOOSE = 0x80,
};

// Which objects a record holds: one bit each. The word's index stands in the top byte of an object's identifier, the bit
// in the other three.
struct RSVP_OBJ_MASK_S {
    uint32_t words[4];
};
enum : uint32_t {
    RSVP_HAS_SESSION = 0x1,
    RSVP_HAS_HOP = 0x2,
    RSVP_HAS_INTEGRITY = 0x4,
    RSVP_HAS_TIME_VALUES = 0x8,
    RSVP_HAS_ERROR_SPEC = 0x10,
    RSVP_HAS_RESV_CONFIRM = 0x40,
    RSVP_HAS_STYLE = 0x80,
    RSVP_HAS_FLOWSPEC = 0x100,
    RSVP_HAS_FILTER_SPEC = 0x200,
    RSVP_HAS_SENDER_TEMPLATE = 0x400,
    RSVP_HAS_SENDER_TSPEC = 0x800,
    RSVP_HAS_ADSPEC = 0x1000,
    RSVP_HAS_UNKNOWN = 0x2000, // unknown objects kept for forwarding
    RSVP_HAS_LABEL_REQUEST = 0x4000,
    RSVP_HAS_SESSION_ATTRIBUTE = 0x8000,
    RSVP_HAS_FAST_REROUTE = 0x10000,
    RSVP_HAS_ERO = 0x20000,
    RSVP_HAS_RRO = 0x40000,
    RSVP_HAS_LABEL = 0x80000,
    RSVP_HAS_CLASSTYPE = 0x100000, // CLASSTYPE or extended class type
    RSVP_HAS_HELLO = 0x200000,
    RSVP_HAS_RESTART_CAP = 0x400000,
    RSVP_HAS_CAPABILITY = 0x800000,
    RSVP_HAS_RECOVERY_LABEL = 0x1000001,
    RSVP_HAS_S2L_SUB_LSP = 0x1000010,
    RSVP_HAS_MESSAGE_ID = 0x1000020,
    RSVP_HAS_MESSAGE_ID_ACK = 0x1000040,
    RSVP_HAS_MESSAGE_ID_NACK = 0x1000080,
    RSVP_HAS_MESSAGE_ID_LIST = 0x1000100,
    RSVP_HAS_DETOUR = 0x1000200,
    RSVP_HAS_POLICY_DATA = 0x1000400,
    RSVP_HAS_PROTECTION = 0x1000800,
    RSVP_HAS_UPSTREAM_LABEL = 0x1001000,
    RSVP_HAS_NOTIFY_REQUEST = 0x1002000,
    RSVP_HAS_ADMIN_STATUS = 0x1004000,
    RSVP_HAS_CHALLENGE = 0x1008000,
    RSVP_HAS_DIFFSERV = 0x1010000,
    RSVP_HAS_LSP_TYPE = 0x1020000, // either form
    RSVP_HAS_DOWN_REASON = 0x1040000,
    RSVP_HAS_LABEL_SET = 0x1080000,
    RSVP_HAS_PATH_CHECK = 0x1100000,
    RSVP_HAS_LSP_ATTRIBUTES = 0x1200000,
    RSVP_HAS_XRO = 0x1400000,
    RSVP_HAS_ORLU = 0x1800000, // ORLU ability of a Path, diagnose information of a PathTear
    RSVP_HAS_TRAFFIC_OPER = 0x2000001,
    RSVP_HAS_NBR_INFO = 0x2000004,
};
enum : uint32_t { // combinations of the first word that messages need
    RSVP_PATH_MANDATORY = RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_TIME_VALUES | RSVP_HAS_SENDER_TEMPLATE |
                          RSVP_HAS_SENDER_TSPEC | RSVP_HAS_LABEL_REQUEST,
    RSVP_RESVERR_MANDATORY =
        RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_ERROR_SPEC | RSVP_HAS_STYLE | RSVP_HAS_FILTER_SPEC,
};

constexpr bool RSVP_HasObject(const RSVP_OBJ_MASK_S &mask, uint32_t object)
{
    return (mask.words[object >> 24 & 3] & object & 0xFFFFFF) != 0;
}
constexpr void RSVP_MarkObject(RSVP_OBJ_MASK_S &mask, uint32_t object)
{
    mask.words[object >> 24 & 3] |= object & 0xFFFFFF;
}
constexpr void RSVP_UnmarkObject(RSVP_OBJ_MASK_S &mask, uint32_t object)
{
    mask.words[object >> 24 & 3] &= ~(object & 0xFFFFFF);
}

// The same for whatever holds such a set as 'mask': a decoded message, a decode context, a filter-spec node.
bool RSVP_IsPresent(const auto *holder, uint32_t object)
{
    return RSVP_HasObject(holder->mask, object);
}
void RSVP_MarkPresent(auto *holder, uint32_t object)
{
    RSVP_MarkObject(holder->mask, object);
}

// The first four bytes of every object.
struct RSVP_OBJ_HEAD_S {
    uint16_t length; // in bytes, with these four
    uint8_t classNum;
    uint8_t cType;
};

// An address that can name a node: its first octet is 1 to 223 and not 127.
constexpr bool RSVP_IsUnicast(uint32_t address)
{
    uint32_t first = address >> 24;
    return first >= 1 && first <= 223 && first != 127;
}
