// What the sub-TLVs of the backup messages have in common: their numbers, how one is sized, written and read from a
// single field list, and the walk over the sub-TLVs of a container.
//
// A value that is shorter than its layout reads as if zeros followed; what is longer is skipped. So a new field at the
// end of a value, and a new sub-TLV, harm no older standby.
#pragma once
#include <span>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"

// What the readers answer, besides RSVP_HA_MALFORMED, when a part that must be there has not come.
inline constexpr uint32_t RSVP_HAI_MISSING = 20;

enum : uint16_t {
    // of an LSP
    RSVP_HAI_SUB_P2P_SESSION = 1,
    RSVP_HAI_SUB_PSB = 20,
    RSVP_HAI_SUB_RSB = 21,
    RSVP_HAI_SUB_P2MP_SESSION = 47,
    RSVP_HAI_SUB_MAIN_XC = 67,
    RSVP_HAI_SUB_DETOUR_XC = 68,
    RSVP_HAI_SUB_NBR_NODE = 69,
    // of a deletion
    RSVP_HAI_SUB_P2P_LSP_KEY = 2,
    RSVP_HAI_SUB_P2MP_LSP_KEY = 48,

    // objects of a Path or Resv
    RSVP_HAI_SUB_SENDER_TEMPLATE = 3,
    RSVP_HAI_SUB_HOP = 4,
    RSVP_HAI_SUB_TIME_VALUES = 5,
    RSVP_HAI_SUB_FLOWSPEC = 6,
    RSVP_HAI_SUB_SENDER_TSPEC = 7,
    RSVP_HAI_SUB_ADSPEC = 8,
    RSVP_HAI_SUB_FILTER_BLOCK = 9,
    RSVP_HAI_SUB_FILTER_SPEC = 13,
    RSVP_HAI_SUB_LABEL = 14,
    RSVP_HAI_SUB_FAST_REROUTE = 15,
    RSVP_HAI_SUB_LABEL_REQUEST = 33,
    RSVP_HAI_SUB_SESSION_ATTRIBUTE = 34,
    RSVP_HAI_SUB_UNKNOWN_OBJECT = 35,
    RSVP_HAI_SUB_CLASS_TYPE = 36,
    RSVP_HAI_SUB_RESV_CONFIRM = 37,
    RSVP_HAI_SUB_LEAF_ADMIN_STATUS = 52,
    RSVP_HAI_SUB_PROTECTION = 62,
    RSVP_HAI_SUB_NOTIFY_REQUEST = 63,
    RSVP_HAI_SUB_ADMIN_STATUS = 64,
    RSVP_HAI_SUB_PATH_CHECK = 76,
    RSVP_HAI_SUB_LSP_ATTRIBUTES = 77,
    RSVP_HAI_SUB_ATTRIBUTE_OBJECT = 78,
    RSVP_HAI_SUB_ORLU_ABILITY = 82,
    RSVP_HAI_SUB_TRAFFIC_OPERATION = 85,

    // routes, and their hops
    RSVP_HAI_SUB_ERO = 16,
    RSVP_HAI_SUB_RECEIVED_ERO = 17,
    RSVP_HAI_SUB_SENT_ERO = 18,
    RSVP_HAI_SUB_RRO = 19,
    RSVP_HAI_SUB_XRO = 79,
    RSVP_HAI_SUB_RE_EVALUATION_ERO = 84,
    RSVP_HAI_SUB_ERO_ADDRESS = 10,
    RSVP_HAI_SUB_ERO_LABEL = 59,
    RSVP_HAI_SUB_ERO_PATH_KEY = 60,
    RSVP_HAI_SUB_RRO_ADDRESS = 11,
    RSVP_HAI_SUB_RRO_LABEL = 12,
    RSVP_HAI_SUB_RRO_SRLG = 58,
    RSVP_HAI_SUB_XRO_ADDRESS = 80,
    RSVP_HAI_SUB_XRO_HEAD = 81,

    // what this system keeps beside them
    RSVP_HAI_SUB_LSP_INFO = 22,
    RSVP_HAI_SUB_FRR_INFO = 23,
    RSVP_HAI_SUB_RSB_INFO = 24,
    RSVP_HAI_SUB_SUB_LSP_KEY = 49,
    RSVP_HAI_SUB_FRR_OUT_BRANCH = 50,
    RSVP_HAI_SUB_DATA_LINKS = 61,
    RSVP_HAI_SUB_BANDWIDTH_EXT = 66,
    RSVP_HAI_SUB_NODE_INFO = 70,
    RSVP_HAI_SUB_UP_DETOUR = 71,
    RSVP_HAI_SUB_UP_DETOUR_INFO = 72,
    RSVP_HAI_SUB_DOWN_DETOUR = 73,
    RSVP_HAI_SUB_DOWN_DETOUR_INFO = 74,
    RSVP_HAI_SUB_DETOUR_PAIR = 75,
    RSVP_HAI_SUB_CSPF_ROUTE = 83,
    RSVP_HAI_SUB_SERVICE_PRIORITY = 86,
    RSVP_HAI_SUB_REPAIR_STATE = 100,
};

// Writing and sizing. A container is one function for both:
//   static void PutDetour(auto &io, const RSVP_DETOUR_S &detour)
//   {
//       auto tlv = RSVP_BeginHaiTlv(io, RSVP_HAI_SUB_…);
//       RSVP_PutHai<RSVP_HA_CalcTlv_Hop, RSVP_HA_EncTlv_Hop>(io, detour.hop);
//   }

struct [[maybe_unused]] RSVP_HAI_SIZE_SCOPE_S {
};
inline RSVP_HAI_SIZE_SCOPE_S RSVP_BeginHaiTlv(RSVP_SIZER_S &sizer, uint16_t)
{
    sizer.size += RSVP_PEER_TLV_HEAD_SIZE;
    return {};
}
inline RSVP_PEER_SCOPE_S RSVP_BeginHaiTlv(RSVP_WRITER_S &out, uint16_t type)
{
    return RSVP_BeginPeerTlv(out, type);
}

template <auto Size, auto Write> void RSVP_PutHai(RSVP_SIZER_S &sizer, const auto &...record)
{
    sizer.size += Size(record...);
}
template <auto Size, auto Write> void RSVP_PutHai(RSVP_WRITER_S &out, const auto &...record)
{
    Write(out, record...);
}

// The size of what 'put(io)' writes, header included.
size_t RSVP_SizeOfHai(auto put)
{
    RSVP_SIZER_S sizer{};
    put(sizer);
    return sizer.size;
}

// The three operations of an object with one fixed layout.
#define RSVP_HAI_OBJECT(Size, Write, Read, Record)                                                                     \
    size_t Size(const Record &record);                                                                                 \
    void Write(RSVP_WRITER_S &out, const Record &record);                                                              \
    void Read(const RSVP_PEER_TLV_S &tlv, Record &record)
#define RSVP_HAI_OBJECT_IMPL(Size, Write, Read, Record, type, Wire)                                                    \
    size_t Size(const Record &record)                                                                                  \
    {                                                                                                                  \
        RSVP_SIZER_S sizer{RSVP_PEER_TLV_HEAD_SIZE};                                                                   \
        Wire(sizer, record);                                                                                           \
        return sizer.size;                                                                                             \
    }                                                                                                                  \
    void Write(RSVP_WRITER_S &out, const Record &record)                                                               \
    {                                                                                                                  \
        auto tlv = RSVP_BeginPeerTlv(out, type);                                                                       \
        Wire(out, record);                                                                                             \
    }                                                                                                                  \
    void Read(const RSVP_PEER_TLV_S &tlv, Record &record)                                                              \
    {                                                                                                                  \
        RSVP_ReadPadded(tlv.value, [&](auto &io) { Wire(io, record); });                                               \
    }

// Size and writer of what 'Put(io, record)' puts. An instance that it needs besides is named at the end.
#define RSVP_HAI_PUT_IMPL(Size, Write, Put, Record, ...)                                                               \
    size_t Size(Record record __VA_OPT__(, RSVP_LOCAL_DATA_S *) __VA_ARGS__)                                           \
    {                                                                                                                  \
        return RSVP_SizeOfHai([&](auto &io) { Put(io, record __VA_OPT__(, ) __VA_ARGS__); });                          \
    }                                                                                                                  \
    void Write(RSVP_WRITER_S &out, Record record __VA_OPT__(, RSVP_LOCAL_DATA_S *) __VA_ARGS__)                        \
    {                                                                                                                  \
        Put(out, record __VA_OPT__(, ) __VA_ARGS__);                                                                   \
    }

// Texts are filled up to whole words.
constexpr size_t RSVP_HaiPadding(size_t length)
{
    return (4 - length % 4) % 4;
}

// Reading a container
//   RSVP_HAI_PARTS_S parts{.in = tlv.value, .rules = kRules};
//   for (RSVP_PEER_TLV_S part; RSVP_NextHaiPart(parts, &part, local);)
//       parts.result = ReadPart(part, record, local);
//   return parts.result;

struct RSVP_HAI_RULE_S {
    uint16_t type;
    bool isRequired;
    const char *repeated; // what is logged of a second one, which is refused; null when there may be several
};
inline constexpr const char *RSVP_HAI_STRAY = "Decode TLV failed: TLV length and TLV value mismatchs!";
inline constexpr const char *RSVP_HAI_STRAY_IN_OBJECT = "Decode TLV fails: TLV length and TLV value mismatchs!";
struct RSVP_HAI_PARTS_S {
    RSVP_READER_S in;
    std::span<const RSVP_HAI_RULE_S> rules; // at most 64
    const char *strayText = RSVP_HAI_STRAY; // logged of bytes after the last sub-TLV
    uint64_t seen;                          // by place in the rules
    uint32_t result;                        // RSVP_OK; anything else ends the walk
};
// False at the end, which is RSVP_HAI_MISSING when a required one has not come.
bool RSVP_NextHaiPart(RSVP_HAI_PARTS_S &parts, RSVP_PEER_TLV_S *part, RSVP_LOCAL_DATA_S *local);
// The sub-TLVs in the value, whatever they are; a rest that cannot be one does not count.
uint32_t RSVP_HA_CalcSubTlvNum(const RSVP_PEER_TLV_S &tlv);
