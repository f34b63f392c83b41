// The answers of path computation: their decoded form, and the decoders.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_key.h"

enum : uint8_t { // inclusion
    RSVP_CSPF_HOP_LOOSE = 1,
    RSVP_CSPF_HOP_STRICT = 2,
};
enum : uint8_t { // hopType
    RSVP_CSPF_HOP_EXPLICIT = 3,
    RSVP_CSPF_HOP_EXCLUDED = 4, // a node that the route avoids
};
enum : uint8_t {                    // incomingType; 0 says nothing
    RSVP_CSPF_HOP_OWN_INCOMING = 1, // the address by which the LSP enters this router
    RSVP_CSPF_HOP_INCOMING = 5,     // by which it enters any router
    RSVP_CSPF_HOP_OUTGOING = 6,
};
inline constexpr uint8_t RSVP_CSPF_ADDR_IPV4 = 1;
struct RSVP_CSPF_HOP_S {
    uint8_t inclusion;
    uint8_t hopType;
    uint8_t incomingType;
    uint8_t addressType;
    uint32_t address;
};

enum : int32_t {           // results of a computation; above 0 a path was found, any other is a failure
    RSVP_CSPF_PARTIAL = 4, // as far as this area goes
    RSVP_CSPF_FOUND = 1,
    RSVP_CSPF_NO_CHANGE = 0,
    RSVP_CSPF_NO_PATH = -1,
    RSVP_CSPF_NO_BANDWIDTH = -5,
    RSVP_CSPF_TOO_MANY_LINKS = -18,
    RSVP_CSPF_LOOPBACK_CONFLICT = -21, // errorParam is the address
};
enum : uint8_t {                // queryKind
    RSVP_CSPF_KIND_INQUIRY = 1, // nothing is signalled along the route: an upgrade is weighed, or an RRO put in order
    RSVP_CSPF_KIND_SIGNAL = 3,
};
enum : uint8_t { // subKind; 0 for the others
    RSVP_CSPF_SUBKIND_REORDER = 2,
    RSVP_CSPF_SUBKIND_DETOUR = 3,
    RSVP_CSPF_SUBKIND_FINAL_PATH = 4,
};
enum : uint8_t { // what the route of a detour avoids
    RSVP_CSPF_PROTECTS_NODE = 1,
    RSVP_CSPF_PROTECTS_LINK = 2,
};
// The answer to a route query.
struct RSVP_CSPF_ROUTE_RSP_S {
    int32_t result;
    uint32_t decodeResult; // RSVP_ERR when the answer could not be decoded
    RSVP_S2L_LEAF_KEY_S key;
    uint32_t transNo;
    uint16_t hopCount;
    RSVP_CSPF_HOP_S *hops; // owned; begins with the hops of this router
    uint16_t errorCode;    // these two go to the ingress with a failure
    uint32_t errorParam;
    uint32_t pathEnd;  // the address that the route was computed to
    uint8_t protects;  // RSVP_CSPF_PROTECTS_
    uint8_t queryKind; // these four as the request had them
    uint8_t subKind;
    uint8_t protectType; // RSVP_PROTECT_: the priority of an upgrade
    uint32_t reorderKey;
};

enum : uint8_t { // what a bypass tunnel gives the LSP; 0: nothing
    RSVP_CSPF_BYPASS_LINK = 0x01,
    RSVP_CSPF_BYPASS_NODE = 0x02,
    RSVP_CSPF_BYPASS_SRLG_DISJOINT = 0x04,
    RSVP_CSPF_BYPASS_AFFINITY = 0x08,
    RSVP_CSPF_BYPASS_UNKNOWN = 0xFF,
};
struct RSVP_CSPF_VERDICT_S {
    RSVP_SESSION_KEY_S bypassKey; // all 0 for a candidate that was announced and not judged
    uint8_t protection;           // RSVP_CSPF_BYPASS_
};
struct RSVP_CSPF_VERDICTS_S {
    uint32_t count;
    RSVP_CSPF_VERDICT_S entries[];
};

enum : uint8_t { // checkKind
    RSVP_CSPF_CHECK_BYPASS = 1,
    RSVP_CSPF_CHECK_DETOUR_MP = 2,
};
enum : uint16_t { // mergeResult
    RSVP_CSPF_IS_MP = 5,
    RSVP_CSPF_IS_NOT_MP = 6,
};
enum : uint32_t { // what the answer to a hop query holds
    RSVP_CSPF_HAS_KEY = 0x02,
    RSVP_CSPF_HAS_VERDICTS = 0x04,
    RSVP_CSPF_HAS_HOPS = 0x08,
    RSVP_CSPF_HAS_TEDB_VERSION = 0x10,
    RSVP_CSPF_HAS_NP_HOPS = 0x20, // the hops of a check whether node protection is in use
    RSVP_CSPF_HAS_MERGE_RESULT = 0x80,
};
// The answer to a hop query. It owns its lists, each null when it did not come; a handler may take them over.
struct RSVP_CSPF_HOP_RSP_S {
    RSVP_S2L_LEAF_KEY_S key;
    uint32_t transNo;
    RSVP_CSPF_VERDICTS_S *verdicts;
    RSVP_CHECK_RESULT_S *hops;
    RSVP_REORDERED_ROUTE_S *reorderedRoute;
    uint32_t tedbVersion;
    uint16_t mergeResult;
    uint8_t checkKind;
};

// Each takes the value of one container. What a record owns stays in it after a failure too.
uint32_t RSVP_DecTlvQueryRouteInfo(RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_READER_S in, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvQueryHopRsp(RSVP_CSPF_HOP_RSP_S *answer, RSVP_READER_S in, uint32_t *found,
                                RSVP_LOCAL_DATA_S *local);

// The TLVs of a route answer
uint32_t RSVP_DecTlvQueryLspInfo(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvQueryRoute(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_ROUTE_RSP_S *answer);
uint32_t RSVP_DecTeciQueryError(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvP2pLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvPathResult(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_LOCAL_DATA_S *local);

// and of a hop answer
uint32_t RSVP_DecTlvMainP2pLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvHopProperty(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvTEDBVersion(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvCheckBypass(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
// Fills the entry '*index' and advances it.
uint32_t RSVP_DecTlvCheckResult(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_VERDICTS_S *verdicts, uint32_t *index,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvCheckDetourMpResult(const RSVP_PEER_TLV_S &tlv, uint16_t *result, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvMainPathRroReorder(const RSVP_PEER_TLV_S &tlv, RSVP_CSPF_HOP_RSP_S *answer,
                                       RSVP_LOCAL_DATA_S *local);

// The key of every answer tells how busy path computation is, and with that how many upgrades may start per second.
uint32_t RSVP_AdjustFrrUpgradeRateByCspfRsp(uint8_t pacingCode, RSVP_LOCAL_DATA_S *local);
