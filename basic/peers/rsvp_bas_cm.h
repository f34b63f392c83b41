// Peer components: which there are, subscriptions to their status, the blocks of the router's RSVP instances, and the
// way to the socket service. scheduler/rsvp_sch_cm learns who they are, core/peers/rsvp_cor_ha_status how they fare.
#pragma once
#include "include/rsvp_fwd.h"

struct HAF_PARTNER_S;
struct RSVP_LOCAL_PEERS_S;
struct RSVP_PEER_S;

enum RSVP_COMP : uint32_t { // types of components
    RSVP_COMP_TEM = 23,
    RSVP_COMP_LSC = 24,
    RSVP_COMP_RSVP = 26,
    RSVP_COMP_CSPF = 30,
    RSVP_COMP_SOCKET = 101,
    RSVP_COMP_RM = 113,
    RSVP_COMP_GFD = 116,
    RSVP_COMP_IFM = 122,
    RSVP_COMP_DIX = 2047,
};

// The peers that one record of the local data describes.
struct RSVP_PEER_KIND_S {
    RSVP_COMP type;
    const char *name; // in logs
    RSVP_PEER_S RSVP_LOCAL_PEERS_S::*peer;
    uint32_t (*createChannel)(RSVP_LOCAL_DATA_S *local);
    uint32_t (*procStatus)(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
};
const RSVP_PEER_KIND_S *RSVP_FindPeerKind(uint32_t compType); // null for other components
// As if the supervisor had reported it gone.
void RSVP_LosePeer(const RSVP_PEER_KIND_S *kind, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreatMmgrLib(RSVP_LOCAL_DATA_S *local);

// The block of an RSVP instance; RSVP_EXISTS with the present one when it is there already.
uint32_t RSVP_HA_AddDiRsvpCmCb(uint32_t pid, uint32_t cid, RSVP_DI_RSVP_CB_S **out, RSVP_LOCAL_DATA_S *local);
// Frees the block, its channel and its statistics.
void RSVP_HA_DelDiRsvpCmCb(uint32_t pid, RSVP_LOCAL_DATA_S *local);
RSVP_DI_RSVP_CB_S *RSVP_HA_GetRsvpDiCb(uint32_t pid, RSVP_LOCAL_DATA_S *local);
RSVP_DI_PARTNER_STAT_S *RSVP_HA_GetPartnerStatInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local);
RSVP_DI_RSVP_CB_S *RSVP_HA_GetDiRsvpCmCb(uint32_t pid, RSVP_LOCAL_DATA_S *local); // asserts that a PID is given
// Unavailable, and in agreement with nobody but itself.
void RSVP_ResetInstanceState(RSVP_DI_RSVP_CB_S *instance, const RSVP_LOCAL_DATA_S *local);

enum : uint32_t {
    RSVP_SUBSCRIBE = 1,
    RSVP_UNSUBSCRIBE = 2,
};
// The slave follows the socket service alone.
void RSVP_HA_SubscribeCompStatus(uint32_t compType, uint32_t partnerId, uint32_t operation, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_SubscribeDiRsvpStatus(uint32_t operation, RSVP_LOCAL_DATA_S *local); // all other instances
void RSVP_HA_SubscribeAllCompStatus(uint32_t operation, RSVP_LOCAL_DATA_S *local);

// Finds the socket service and opens the channel to it: as the first instance, as any other one.
uint32_t RSVP_HA_Rsvp0SocketRegister(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RsvpDISocketRegister(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetSocketSvcType(RSVP_LOCAL_DATA_S *local);
// The service was found: opens the channel and subscribes. The service has gone or moves: ends the channel.
void RSVP_AttachSocketService(uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local);
void RSVP_DetachSocketService(RSVP_LOCAL_DATA_S *local);
