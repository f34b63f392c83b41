// RSVP objects in decoded form. A decoded message and the state that is kept of it hold the same records, so a feature
// copies an object from one to the other by assignment. Numbers are native; bandwidths are IEEE floats in bytes per
// second.
#pragma once
#include <cstdint>

// Which objects a message or a record holds: one bit each. The top byte of a value selects the word.
enum RSVP_HAS_OBJECT : uint32_t {
    RSVP_HAS_SESSION = 0x00000001,
    RSVP_HAS_HOP = 0x00000002,
    RSVP_HAS_INTEGRITY = 0x00000004,
    RSVP_HAS_TIME_VALUES = 0x00000008,
    RSVP_HAS_ERROR_SPEC = 0x00000010,
    RSVP_HAS_RESV_CONFIRM = 0x00000040,
    RSVP_HAS_STYLE = 0x00000080,
    RSVP_HAS_FLOWSPEC = 0x00000100,
    RSVP_HAS_FILTER_SPEC = 0x00000200,
    RSVP_HAS_SENDER_TEMPLATE = 0x00000400,
    RSVP_HAS_SENDER_TSPEC = 0x00000800,
    RSVP_HAS_ADSPEC = 0x00001000,
    RSVP_HAS_UNKNOWN = 0x00002000, // unknown objects to forward
    RSVP_HAS_LABEL_REQUEST = 0x00004000,
    RSVP_HAS_SESSION_ATTRIBUTE = 0x00008000,
    RSVP_HAS_FAST_REROUTE = 0x00010000,
    RSVP_HAS_ERO = 0x00020000,
    RSVP_HAS_RRO = 0x00040000,
    RSVP_HAS_LABEL = 0x00080000,
    RSVP_HAS_CLASSTYPE = 0x00100000, // CLASSTYPE or the extended class type
    RSVP_HAS_HELLO = 0x00200000,
    RSVP_HAS_RESTART_CAP = 0x00400000,
    RSVP_HAS_CAPABILITY = 0x00800000,

    RSVP_HAS_RECOVERY_LABEL = 0x01000001,
    RSVP_HAS_S2L_SUB_LSP = 0x01000010,
    RSVP_HAS_MESSAGE_ID = 0x01000020,
    RSVP_HAS_MESSAGE_ID_ACK = 0x01000040,
    RSVP_HAS_MESSAGE_ID_NACK = 0x01000080,
    RSVP_HAS_MESSAGE_ID_LIST = 0x01000100,
    RSVP_HAS_DETOUR = 0x01000200,
    RSVP_HAS_POLICY_DATA = 0x01000400,
    RSVP_HAS_PROTECTION = 0x01000800,
    RSVP_HAS_UPSTREAM_LABEL = 0x01001000,
    RSVP_HAS_NOTIFY_REQUEST = 0x01002000,
    RSVP_HAS_ADMIN_STATUS = 0x01004000,
    RSVP_HAS_CHALLENGE = 0x01008000,
    RSVP_HAS_DIFFSERV = 0x01010000,
    RSVP_HAS_LSP_TYPE = 0x01020000, // private, either form
    RSVP_HAS_DOWN_REASON = 0x01040000,
    RSVP_HAS_LABEL_SET = 0x01080000,
    RSVP_HAS_PATH_CHECK = 0x01100000, // private, for BFD
    RSVP_HAS_LSP_ATTRIBUTES = 0x01200000,
    RSVP_HAS_XRO = 0x01400000,
    RSVP_HAS_DIAGNOSE = 0x01800000, // diagnosis ability in a Path, diagnosis information in a PathTear

    RSVP_HAS_TRAFFIC_OPERATION = 0x02000001, // private, P2MP
    RSVP_HAS_NEIGHBOUR_INFO = 0x02000004,    // private, track source
};

struct RSVP_OBJECT_SET_S {
    uint32_t words[4];
};
constexpr bool RSVP_HasObject(const RSVP_OBJECT_SET_S &set, uint32_t object)
{
    return (set.words[object >> 24 & 3] & object & 0xFFFFFF) != 0;
}
constexpr void RSVP_SetObject(RSVP_OBJECT_SET_S &set, uint32_t object)
{
    set.words[object >> 24 & 3] |= object & 0xFFFFFF;
}
constexpr void RSVP_ClearObject(RSVP_OBJECT_SET_S &set, uint32_t object)
{
    set.words[object >> 24 & 3] &= ~(object & 0xFFFFFF);
}

struct RSVP_HOP_S {
    uint8_t cType; // 1, or 3 with an interface-identification TLV
    uint8_t zero;
    uint16_t tlvType;
    uint32_t address;
    uint32_t lih;        // logical interface handle
    uint32_t tlvAddress; // of the data link; GMPLS only
};

enum : uint8_t { // the low byte of the option vector
    RSVP_STYLE_FF = 0x0A,
    RSVP_STYLE_WF = 0x11,
    RSVP_STYLE_SE = 0x12,
};
struct RSVP_STYLE_S {
    uint8_t flags;
    uint8_t style;       // 0 while no Resv has come
    uint16_t optionHigh; // the rest of the option vector
};

// Integrated-services parameters with their headers, as the object body has them.
struct RSVP_SERVICE_HEAD_S {
    uint8_t service;
    uint8_t flags;
    uint16_t words; // length after this header, in 32-bit words
};
struct RSVP_PARAM_HEAD_S {
    uint8_t param;
    uint8_t flags;
    uint16_t words;
};
struct RSVP_TOKEN_BUCKET_S {
    RSVP_SERVICE_HEAD_S message; // service is the version here
    RSVP_SERVICE_HEAD_S service; // 1 in a SENDER_TSPEC; 5 controlled load, 2 guaranteed in a FLOWSPEC
    RSVP_PARAM_HEAD_S param;
    float rate;
    float size; // bytes
    float peakRate;
    uint32_t minPolicedUnit; // bytes
    uint32_t maxPacketSize;  // bytes
};
struct RSVP_ETHERNET_TSPEC_S {
    uint16_t switchingGranularity;
    uint16_t mtu;
    uint16_t tlvType;
    uint16_t tlvLength;
    uint8_t profile;
    uint8_t index;
    uint16_t reserved;
    float cir;
    float cbs;
    float eir;
    float ebs;
};
enum : uint8_t { // C-Types of SENDER_TSPEC and FLOWSPEC
    RSVP_TSPEC_INTSERV = 2,
    RSVP_TSPEC_ETHERNET = 6,
};
struct RSVP_SENDER_TSPEC_S {
    uint8_t cType; // chooses the form below
    uint8_t zero[3];
    union {
        RSVP_TOKEN_BUCKET_S bucket;
        RSVP_ETHERNET_TSPEC_S ethernet;
    };
};
struct RSVP_FLOWSPEC_S {
    uint8_t cType; // chooses the form below
    uint8_t zero[3];
    union {
        RSVP_TOKEN_BUCKET_S bucket;
        RSVP_ETHERNET_TSPEC_S ethernet;
    };
    RSVP_PARAM_HEAD_S guaranteed; // the rest is there for guaranteed service only
    float guaranteedRate;
    uint32_t slack; // microseconds
};

struct RSVP_ADSPEC_PARAM_S {
    RSVP_PARAM_HEAD_S head;
    uint32_t value; // number or float, by the parameter
};
enum : uint32_t { // places in the general fragment
    RSVP_ADSPEC_HOPS = 0,
    RSVP_ADSPEC_BANDWIDTH = 1, // float
    RSVP_ADSPEC_LATENCY = 2,
    RSVP_ADSPEC_MTU = 3,
};
struct RSVP_ADSPEC_S {
    uint8_t version;
    uint8_t reserved;
    uint16_t words; // length after this header, in 32-bit words
    RSVP_SERVICE_HEAD_S general;
    RSVP_ADSPEC_PARAM_S generalParams[4];
    uint32_t hasGuaranteed;
    RSVP_SERVICE_HEAD_S guaranteed;
    RSVP_ADSPEC_PARAM_S guaranteedParams[4];
    uint32_t guaranteedMoreCount;
    RSVP_ADSPEC_PARAM_S guaranteedMore[4];
    uint32_t hasControlledLoad;
    RSVP_SERVICE_HEAD_S controlledLoad;
    uint32_t controlledLoadCount;
    RSVP_ADSPEC_PARAM_S controlledLoadParams[4];
};
static_assert(sizeof(RSVP_ADSPEC_S) == 160);

struct RSVP_LABEL_REQUEST_S {
    uint8_t cType;         // 1, or 4 generalized
    uint8_t encodingType;  // C-Type 4
    uint8_t switchingType; // C-Type 4
    uint8_t zero;
    uint16_t reserved; // C-Type 1
    uint16_t protocol; // L3PID, or G-PID for C-Type 4
};

// SESSION_ATTRIBUTE. The session name follows the record: nameLength bytes, not terminated, in room rounded up to a
// multiple of 4 and at least 4.
enum : uint8_t {
    RSVP_ATTR_LOCAL_PROTECTION = 0x01,
    RSVP_ATTR_LABEL_RECORDING = 0x02,
    RSVP_ATTR_SE_STYLE = 0x04,
    RSVP_ATTR_BANDWIDTH_PROTECTION = 0x08,
    RSVP_ATTR_NODE_PROTECTION = 0x10,
    RSVP_ATTR_REEVALUATION = 0x20,
    RSVP_ATTR_SOFT_PREEMPTION = 0x40,
};
struct RSVP_SESSION_ATTR_S {
    uint8_t cType; // 1 with affinities, 7 without, 0 when the Path had no such object
    uint8_t zero[3];
    uint32_t excludeAny;
    uint32_t includeAny;
    uint32_t includeAll;
    uint8_t setupPriority; // 0 is the highest
    uint8_t holdingPriority;
    uint8_t flags;
    uint8_t nameLength;
};
inline char *RSVP_SessionName(RSVP_SESSION_ATTR_S *attr)
{
    return static_cast<char *>(static_cast<void *>(attr + 1));
}
inline const char *RSVP_SessionName(const RSVP_SESSION_ATTR_S *attr)
{
    return static_cast<const char *>(static_cast<const void *>(attr + 1));
}

enum : uint8_t { // flags of FAST_REROUTE
    RSVP_FRR_ONE_TO_ONE = 1,
    RSVP_FRR_FACILITY = 2,
};
struct RSVP_FAST_REROUTE_S {
    uint8_t setupPriority;
    uint8_t holdingPriority;
    uint8_t hopLimit;
    uint8_t flags;
    float bandwidth;
    uint32_t includeAny;
    uint32_t excludeAny;
    uint32_t includeAll;
};

struct RSVP_CLASSTYPE_S {
    uint8_t count;     // class types with a bandwidth; 0 for an LSP without
    uint8_t classType; // the highest of them
    uint16_t reserved;
    float bandwidth[8]; // per class type
};

struct RSVP_PROTECTION_S {
    uint8_t protectionFlags;
    uint8_t lspFlags; // LSP protection type
    uint8_t reserved;
    uint8_t linkFlags;
    uint8_t cType; // 1 or 2
    uint8_t zero[3];
    uint32_t second; // C-Type 2
};

struct RSVP_BW_EXT_S {
    uint32_t pir;
    uint32_t cbs;
    uint32_t pbs;
};

// POLICY_DATA of a GMPLS LSP: one policy element with up to three attributes. An attribute's length counts its 4-byte
// header; type 0 means that it is absent.
enum : uint8_t { // attribute types
    RSVP_POLICY_OPTION = 1,
    RSVP_POLICY_PASSWORD = 2,
    RSVP_POLICY_THIRD = 4,
};
struct RSVP_POLICY_ATTR_S {
    uint16_t length;
    uint8_t type;
    uint8_t flag;
};
struct RSVP_POLICY_DATA_S {
    uint16_t elementType;
    uint16_t elementLength;
    uint16_t dataOffset;
    uint16_t reserved;
    RSVP_POLICY_ATTR_S option;
    uint8_t optionValue[20];
    RSVP_POLICY_ATTR_S password;
    char *passwordText;      // owned; a secret: wiped before it is freed
    uint8_t isPasswordPlain; // 1: as a neighbour sent it; 0: as it was configured, encrypted until it is sent
    RSVP_POLICY_ATTR_S third;
    uint16_t thirdWords[2];
    uint8_t thirdValue[16];
};

struct RSVP_LSP_ATTR_INFO_S {
    uint32_t attrFlags; // first word of the Attribute Flags TLV; flag 0 is 0x80000000
    uint16_t length;    // of the object, its 4-byte header included
    uint8_t classNum;
    uint8_t cType;
    uint8_t *body; // owned; length - 4 bytes, null when only the flags are held
};
inline constexpr uint32_t RSVP_ATTR_FLAG_ENTROPY_LABEL = 0x00400000;

struct RSVP_DOWN_REASON_S {
    uint32_t lsrId; // of the router that recorded it
    uint32_t ifAddr;
    uint32_t code;      // 0x05000000 with the unified error identifier in bytes 2 and 0; 0 while none
    uint32_t lastError; // this instance's own number
};

struct RSVP_ERROR_SPEC_S {
    uint32_t node; // that found the error
    uint8_t flags; // 0x04: the path state has been removed
    uint8_t code;
    uint16_t value;
};

struct RSVP_MESSAGE_ID_S {
    uint8_t flags;  // 0x01: an acknowledgement is wanted
    uint32_t epoch; // 24 bits
    uint32_t id;
};

struct RSVP_LABEL_S {
    uint8_t cType; // 1 with 20 bits, 2 generalized
    uint32_t label;
};
inline constexpr uint32_t RSVP_LABEL_MAX = 0xFFFFF; // 20 bits, whatever the C-Type

struct RSVP_PATH_CHECK_S { // BFD discriminators and type
    uint32_t left;
    uint32_t right;
    uint8_t type;
};

// CHALLENGE of the integrity handshake.
struct RSVP_CHALLENGE_S {
    uint8_t keyId[6];
    uint8_t cookie[8];
    uint16_t reserved;
};

// INTEGRITY with its digest.
struct RSVP_INTEGRITY_S {
    uint8_t flags; // 0x80: this side answers challenges
    uint8_t reserved;
    uint8_t keyId[6];
    uint8_t sequence[8];  // 64 bits, most significant byte first
    uint8_t digest[64];   // the rest after the digest is zero
    uint8_t digestLength; // 1 to 64
};
