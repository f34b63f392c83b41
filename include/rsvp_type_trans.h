// What passes between the neighbour side and the core, which may live in different instances: a header that names the
// LSP and the hop, and one encoded RSVP message. The same fields are read differently in the two directions, so use the
// accessors below for the interface indexes.
#pragma once
#include "include/rsvp_type_key.h"

enum : uint16_t { // trans types; 1 to 7 are the RSVP message types
    RSVP_TRANS_PATH = 1,
    RSVP_TRANS_RESV = 2,
    RSVP_TRANS_PATHERR = 3,
    RSVP_TRANS_RESVERR = 4,
    RSVP_TRANS_PATHTEAR = 5,
    RSVP_TRANS_RESVTEAR = 6,
    RSVP_TRANS_RESVCONF = 7,
    RSVP_TRANS_RECOVERY_PATH = 16,
    RSVP_TRANS_MARKED_PATH = 17, // a Path that marks its send cache
    RSVP_TRANS_NOTIFY = 18,
    RSVP_TRANS_PATH_CACHE = 19, // changes the path send cache
    RSVP_TRANS_RESV_CACHE = 20, // changes the resv send cache
    // The following exist only as arguments of the template builder; the record carries the plain type.
    RSVP_TRANS_DETOUR_RESV = 21,
    RSVP_TRANS_DETOUR_RESVTEAR = 22,
    RSVP_TRANS_DETOUR_PATH = 23,
    RSVP_TRANS_DETOUR_PATHTEAR = 24,
    RSVP_TRANS_DETOUR_PATHERR = 25,
    RSVP_TRANS_DETOUR_RESVERR = 26,
    RSVP_TRANS_TYPES = 27,
    // Between the neighbour sides of two instances; see core/distributed/rsvp_cor_di_repair.h.
    RSVP_TRANS_ASKED_PATH = 32,
    RSVP_TRANS_KNOWN_PATH = 33,
    RSVP_TRANS_UNKNOWN_PATH = 34,
};
inline constexpr uint32_t RSVP_TRANS_HAS_FRR_TUNNEL = 0x80; // flags: the message goes over a bypass
inline constexpr uint8_t RSVP_TRANS_DETACH = 0x01;          // detach: keep the path send cache, but do not refresh it
inline constexpr uint32_t RSVP_TRANS_UNCHANGED = 250;       // result: the Resv equals the stored one and was not sent

inline constexpr uint32_t RSVP_PATH_NOT_TAKEN = 0; // in place of a Path's counter, which is never 0: take the mark back

enum : uint32_t { // the soft state that a time-out or the core's answer is about
    RSVP_STATE_PATH = 1,
    RSVP_STATE_RESV = 2,
};

// "To neighbour" is what the core builds, "to core" what the neighbour side builds.
struct RSVP_DI_TRANS_MSG_S {
    uint32_t ifIndex;        // to neighbour: by which the message leaves; to core: kept, all ones unless set
    uint32_t corePid;        // the core instance that built the message, or that must process it
    uint32_t otherIfIndex;   // to neighbour: the LSP's other side, all ones for one neighbour node; to core: arrival
    uint32_t hopAddr;        // of the neighbour to which the message goes, or from which it came
    uint32_t localAddr;      // towards that neighbour; 0: GMPLS, or to be taken from the interface
    RSVP_S2L_LEAF_KEY_S key; // sender and sub-group are those of the message's direction
    uint32_t subGroupOrigId; // to neighbour: of the PSB's own key
    uint16_t reserved;
    uint16_t subGroupId;         // to neighbour: of the PSB's own key
    uint32_t resvSubGroupId;     // to neighbour
    uint32_t resvSubGroupOrigId; // to neighbour: the core instance that built the message
    uint16_t transType;
    uint16_t packetLength;
    uint32_t resvRefreshMs; // to neighbour, over a bypass: period of the last Resv
    uint8_t *packet;        // not owned: in the encoding buffer, the receive cache or the received message
    uint32_t leafCount;     // to neighbour: entries of the instance's leaf list, for a Path and its cache changes
    uint32_t frrTunnelId;   // to neighbour: the bypass's 'bypassFtid'; valid with RSVP_TRANS_HAS_FRR_TUNNEL
    uint32_t flags;         // to neighbour
    uint32_t cacheCounter;  // to core: comes back in the answer, so that it finds its cache
    uint8_t isSamePath;     // to core: 1 for an unchanged Path that is passed once more
    uint8_t detach;         // to neighbour: RSVP_TRANS_DETACH
    uint16_t reserved2;
};

inline uint32_t RSVP_TransLeavingIf(const RSVP_DI_TRANS_MSG_S *toNeighbour)
{
    return toNeighbour->ifIndex;
}
inline uint32_t RSVP_TransArrivalIf(const RSVP_DI_TRANS_MSG_S *toCore)
{
    return toCore->otherIfIndex;
}
