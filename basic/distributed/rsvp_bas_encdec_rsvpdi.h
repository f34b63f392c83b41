// The TLVs in which the instances of a router tell each other about neighbours. A value that is too short reads as if
// it were padded with zeros.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

struct RSVP_GR_ACTION_NOTIFY_S;
struct RSVP_PEER_TLV_S;

inline constexpr uint32_t RSVP_DI_UPDATE_NBR = 6; // operation on the channel to the first instance
enum : uint16_t {                                 // TLV types
    RSVP_DI_TLV_INSTANCE = 1,
    RSVP_NBR_UPDATE_ADD = 12,
    RSVP_NBR_UPDATE_DELETE = 13,
};

struct RSVP_DI_INSTANCE_ID_S { // the sender of a message
    uint32_t head;
    uint16_t number;
    uint32_t pid;
};
uint32_t RSVP_HA_DecInsId(const RSVP_PEER_TLV_S *tlv, RSVP_DI_INSTANCE_ID_S *id, RSVP_LOCAL_DATA_S *local);

struct RSVP_NBR_UPDATE_S { // an interface neighbour with a known node identifier has come or gone
    uint32_t pid;          // of the instance that reports it
    RSVP_NBR_KEY_S key;
    uint32_t nodeId;
    uint32_t operation; // RSVP_NBR_UPDATE_
};
// Fills the key and the node identifier.
uint32_t RSVP_DecTlv_RsvpdiUpdateNbr(const RSVP_PEER_TLV_S *tlv, RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecTlv_NotifyGrAction(const RSVP_PEER_TLV_S *tlv, RSVP_GR_ACTION_NOTIFY_S *notify,
                                    RSVP_LOCAL_DATA_S *local);
